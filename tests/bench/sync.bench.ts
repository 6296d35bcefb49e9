// Documents: how fast an edit reaches others and the disk, under load and beside a very large document.

import { readFileSync } from 'node:fs'
import { cpus } from 'node:os'
import { Awareness } from 'y-protocols/awareness'
import * as Y from 'yjs'
import { openReader } from '../../server/src/db'
import { newFileId } from '../../src/renderer/src/lib/apps'
import { type SaveState, SyncClient } from '../../src/renderer/src/lib/syncClient'
import '../sync/pageSocket'
import { ServerProcess } from '../sync/serverProcess'

export interface Figure {
  name: string
  value: number
  unit: string
  wanted: string
}

const MIB = 1024 * 1024
/**
 * A shorter load can be asked for through the environment, but the comparison of thirds in `load`
 * needs at least three samples, one for each second.
 */
const LOAD_SECONDS = Number(process.env.BENCH_SECONDS ?? 60)
const ROOMS = 50
const TYPING_MS = 500
const LARGE_MIB = 100
const LARGE_SECONDS = 15

const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))
const median = (values: number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]
/**
 * Keeps one decimal: 12.34 becomes 123 and then 12.3.
 */
const rounded = (value: number) => Math.round(value * 10) / 10
const ignore = () => undefined

/**
 * The condition is tested before the first wait, so one that is already met costs nothing.
 * Otherwise it is tested about every 2 ms, which is also how finely a time taken with it can be
 * read.
 */
async function until(met: () => boolean, limitMs = 60_000): Promise<void> {
  for (const start = Date.now(); !met(); await wait(2)) {
    if (Date.now() - start > limitMs) throw new Error('it never came')
  }
}

/**
 * One simulated user: a document of its own with a client of its own. `save` mirrors the last
 * state that the client reported, and the waits in the benchmarks poll it.
 */
class Device {
  readonly ydoc = new Y.Doc()
  readonly text = this.ydoc.getText('text')
  save: SaveState = 'offline'
  readonly #client: SyncClient

  constructor(server: ServerProcess, token: string, docId: string) {
    const events = { onUnauthorized: ignore, onDocsChanged: ignore, onStatus: ignore }
    this.#client = new SyncClient(server.url, token, events, 'bench')
    this.#client.attach(docId, this.ydoc, new Awareness(this.ydoc), 'Bench', {
      onSaveState: save => {
        this.save = save
      },
    })
  }

  close() {
    // The client goes first, so that it is no longer attached when its document is destroyed.
    this.#client.destroy()
    this.ydoc.destroy()
  }
}

async function pair(server: ServerProcess, token: string, docId = newFileId()): Promise<[Device, Device]> {
  const one = new Device(server, token, docId)
  // The second device joins only when the first has its document saved, so the two do not race to
  // create it. Both are connected on return, and no later time includes that.
  await until(() => one.save === 'saved')
  const two = new Device(server, token, docId)
  await until(() => two.save === 'saved')
  return [one, two]
}

/** Milliseconds from a key pressed on one device to its letter on the other. */
async function reach([one, two]: [Device, Device]): Promise<number> {
  // The listener must be in place before the letter is typed. It takes the next update of any
  // origin, so calls on one pair may not overlap, and nobody else may type in that document. Both
  // devices live in this process and share its clock.
  const arrived = new Promise<number>(resolve => two.ydoc.once('update', () => resolve(performance.now())))
  const start = performance.now()
  one.text.insert(one.text.length, 'س')
  return (await arrived) - start
}

async function edits(server: ServerProcess, token: string): Promise<Figure[]> {
  const docId = newFileId()
  const devices = await pair(server, token, docId)
  const times: number[] = []
  for (let i = 0; i < 300; i++) {
    times.push(await reach(devices))
    await wait(5)
  }
  // Reads the server's database file directly, so the times below end when the edit can be read
  // there and not when the server says so.
  const reader = openReader(server.file)
  const stored: number[] = []
  for (let i = 0; i < 10; i++) {
    // The random pause keeps the ten edits from falling into step with any regular rhythm of
    // writing.
    await wait(Math.random() * 600)
    const start = performance.now()
    await reach(devices)
    // Taken after the new letter is in, so the stored copy must contain that letter to match.
    const { length } = devices[0].text
    await until(() => {
      const copy = new Y.Doc()
      // The bytes 0, 0 are an empty Yjs update: without a stored state the copy has length 0, and
      // the wait goes on.
      Y.applyUpdate(copy, new Uint8Array(reader.q.docState.get(docId)?.state ?? [0, 0]))
      return copy.getText('text').length === length
    })
    stored.push(performance.now() - start)
  }
  reader.close()
  for (const device of devices) device.close()
  return [
    {
      name: 'an edit reaches a second device, median',
      value: rounded(median(times)),
      unit: 'ms',
      wanted: '< 20',
    },
    {
      name: 'an edit is on disk, longest of 10',
      value: Math.round(Math.max(...stored)),
      unit: 'ms',
      wanted: '< 1000',
    },
  ]
}

/** Memory of the whole process, in MiB. */
const memoryOf = (server: ServerProcess) =>
  Number(/VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${server.pid}/status`, 'utf8'))?.[1]) / 1024

async function load(server: ServerProcess, token: string): Promise<Figure[]> {
  const rooms = await Promise.all(Array.from({ length: ROOMS }, () => pair(server, token)))
  const devices = rooms.flat()
  const typed = new Map<Device, number>()
  // The starts are spread over one typing interval: with 100 devices, device i begins 5 ms after
  // device i - 1. The server thus gets a steady 200 letters a second and not 100 at once twice a
  // second.
  const timers = devices.map((device, i) =>
    setTimeout(
      () => {
        // The interval joins the same list as the timeouts, so the one loop at the end stops both
        // kinds.
        timers.push(
          setInterval(() => {
            // Both devices of a room type at the very start of the text, so their letters compete
            // for the same place and the merge has to keep both.
            device.text.insert(0, 'س')
            typed.set(device, (typed.get(device) ?? 0) + 1)
          }, TYPING_MS) as NodeJS.Timeout,
        )
      },
      (i * TYPING_MS) / devices.length,
    ),
  )
  const memory: number[] = []
  for (let second = 0; second < LOAD_SECONDS; second++) {
    await wait(1000)
    // `memoryOf` reads the resident size from `/proc`, which exists on Linux; the kB there become
    // MiB.
    memory.push(memoryOf(server))
  }
  for (const timer of timers) clearInterval(timer)
  await until(() => devices.every(device => device.save === 'saved'))
  // `saved` speaks of a device's own edits; the extra moment lets the last letters reach its
  // partner before the texts are compared.
  await wait(200)
  let lost = 0
  let unequal = 0
  for (const [one, two] of rooms) {
    // Each device must have typed by now, or the sum is not a number. The last one types its first
    // letter after about a second.
    const all = typed.get(one)! + typed.get(two)!
    // The absolute difference also counts letters that arrived twice. Only the first device is
    // measured; the comparison below covers the second.
    lost += Math.abs(all - one.text.length)
    if (one.text.toString() !== two.text.toString()) unequal++
  }
  for (const device of devices) device.close()
  // With 60 samples the thirds are 20 long: samples 40 to 59 are set against 20 to 39. The first
  // third stays out, as memory still rises while the rooms warm up. A median of 110 MiB after 100
  // gives 110 %.
  const third = Math.floor(memory.length / 3)
  const growth = median(memory.slice(-third)) / median(memory.slice(third, 2 * third))
  const name = `100 devices in ${ROOMS} rooms, ${LOAD_SECONDS} s of typing`
  return [
    { name: `${name}: updates lost`, value: lost, unit: '', wanted: '0' },
    { name: `${name}: rooms that differ`, value: unequal, unit: '', wanted: '0' },
    { name: `${name}: memory at the end`, value: Math.round(memory.at(-1)!), unit: 'MiB', wanted: 'level' },
    {
      name: `${name}: memory, last third to middle third`,
      value: rounded(growth * 100),
      unit: '%',
      wanted: '< 110',
    },
  ]
}

async function besideLarge(server: ServerProcess, token: string): Promise<Figure[]> {
  const largeId = newFileId('point')
  const large = new Device(server, token, largeId)
  await until(() => large.save === 'saved')
  for (let i = 0; i < LARGE_MIB; i++) {
    // The apps keep pictures and videos as texts.
    const media = i % 2 ? new Uint8Array(MIB).fill(i) : { src: `${i % 10}`.repeat(MIB) }
    large.ydoc.getMap('media').set(`${i}`, media)
    // Gives the event loop a turn, so that the client can send between two pieces of a MiB each.
    await wait(1)
  }
  await until(() => large.save === 'saved')
  const devices = await pair(server, token)

  // A version is the most that a save can be: the whole state, written twice.
  let saves = 0
  let saving = true
  const saveAgain = async () => {
    while (saving) {
      // A new letter before each save makes every version differ from the last.
      large.text.insert(0, 'س')
      const answer = await fetch(`${server.url}/api/docs/${largeId}/versions`, {
        method: 'POST',
        headers: { Authorization: `Bearer ${token}` },
      })
      if (!answer.ok) throw new Error(`the save answered ${answer.status}`)
      saves++
    }
  }
  const saver = saveAgain()
  const smallId = newFileId()
  // Creates the small document and leaves it, so that it is on the server with no device on it
  // when the openings begin.
  for (const device of await pair(server, token, smallId)) device.close()
  const openings: number[] = []
  const openAgain = async () => {
    for (; saving; await wait(200)) {
      const start = performance.now()
      // A new device each time starts with an empty document, so the time covers connecting and
      // loading up to `saved`.
      const device = new Device(server, token, smallId)
      await until(() => device.save === 'saved')
      openings.push(performance.now() - start)
      device.close()
    }
  }
  const opener = openAgain()
  const times: number[] = []
  // The edits are timed on a third document, while the saves and the openings run beside them in
  // the same process.
  for (const start = Date.now(); Date.now() - start < LARGE_SECONDS * 1000; await wait(10)) {
    times.push(await reach(devices))
  }
  // Both loops look at this flag only between rounds, so each finishes the round it is in. `saves`
  // is final only after `saver` has ended, which is why the name is put together later.
  saving = false
  await opener
  await saver
  const reader = openReader(server.file)
  const size = reader.q.listVersions.all(largeId)[0].size / MIB
  reader.close()
  for (const device of [large, ...devices]) device.close()
  const name = `beside ${saves} saves of ${Math.round(size)} MiB`
  return [
    {
      name: `${name}: longest way of an edit`,
      value: rounded(Math.max(...times)),
      unit: 'ms',
      wanted: '< 100',
    },
    { name: `${name}: median`, value: rounded(median(times)), unit: 'ms', wanted: '< 20' },
    {
      name: `${name}: opening another document, median`,
      value: rounded(median(openings)),
      unit: 'ms',
      wanted: 'low',
    },
    { name: `${name}: longest`, value: Math.round(Math.max(...openings)), unit: 'ms', wanted: 'low' },
  ]
}

export async function run(): Promise<Figure[]> {
  const server = await ServerProcess.create()
  try {
    const { token } = await server.register()
    // The three parts run one after another on one server, so the load of one does not disturb the
    // times of the next.
    const figures = [
      ...(await edits(server, token)),
      ...(await load(server, token)),
      ...(await besideLarge(server, token)),
    ]
    const machine = `${cpus().length} × ${cpus()[0].model}`
    return figures.map(figure => ({ ...figure, name: `${figure.name} (${machine})` }))
  } finally {
    await server.remove()
  }
}
