// Five devices that edit one document over bad lines, while the server is restarted, broken and killed under them.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { Awareness } from 'y-protocols/awareness'
import * as Y from 'yjs'
import { openReader } from '../../server/src/db'
import type { WorkerName } from '../../server/src/workers'
import { newFileId } from '../../src/renderer/src/lib/apps'
import { type SaveState, SyncClient } from '../../src/renderer/src/lib/syncClient'
import { type Line, makeLine } from './line'
import { page } from './pageSocket'
import { ServerProcess } from './serverProcess'

const SEED = Number(process.env.SYNC_SEED ?? 7)
const STEPS = Number(process.env.SYNC_STEPS ?? 100)
const STORED_AFTER_MS = 1000
/** At these steps a thread of the server crashes. */
const BREAKS = new Map<number, WorkerName>([
  [20, 'server-rooms'],
  [45, 'server-documents'],
  [70, 'server-store'],
])

const ignore = () => undefined

let state = SEED
/** The same choices in every run of a seed. */
function pick(below: number): number {
  state = (Math.imul(state, 1_103_515_245) + 12_345) & 0x7fffffff
  return Math.floor((state / 0x80000000) * below)
}
const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

const docId = newFileId()
let server: ServerProcess
let token: string
const confirmed = new Set<string>()

class Device {
  line!: Line
  ydoc = new Y.Doc()
  save: SaveState = 'offline'
  savedAt = 0
  #client!: SyncClient
  #mine: string[] = []

  async open(): Promise<this> {
    this.line = await makeLine(() => server.port)
    this.#connect()
    return this
  }

  #connect() {
    const events = {
      onUnauthorized: () => expect.fail('refused'),
      onDocsChanged: ignore,
      onStatus: ignore,
    }
    this.#client = new SyncClient(this.line.url, token, events, 'user')
    this.#client.attach(docId, this.ydoc, new Awareness(this.ydoc), 'Shared', {
      onSaveState: save => {
        this.save = save
        if (save !== 'saved') return
        this.savedAt = Date.now()
        for (const mark of this.#mine) confirmed.add(mark)
      },
    })
  }

  edit(step: number) {
    const text = this.ydoc.getText('text')
    if (pick(4) === 0 && text.length) text.delete(pick(text.length), 1)
    else text.insert(pick(text.length + 1), `كلمة${step} `)
    const mark = `${step}-${this.ydoc.clientID}`
    this.ydoc.getMap('marks').set(mark, step)
    this.#mine.push(mark)
  }

  /** A device that is lost after its work was saved takes nothing with it. */
  replace() {
    this.close(false)
    this.ydoc = new Y.Doc()
    this.#mine = []
    this.save = 'offline'
    this.#connect()
  }

  close(line = true) {
    this.#client.destroy()
    this.ydoc.destroy()
    if (line) this.line.close()
  }

  get content() {
    return { text: this.ydoc.getText('text').toString(), marks: [...this.ydoc.getMap('marks').keys()].sort() }
  }
}

const devices: Device[] = []

beforeAll(async () => {
  server = await ServerProcess.create()
  token = (await server.register()).token
  for (let i = 0; i < 5; i++) devices.push(await new Device().open())
})
afterAll(async () => {
  for (const device of devices) device.close()
  await server.remove()
})

async function disturb(device: Device): Promise<void> {
  const event = pick(30)
  if (event === 0 || event === 1) {
    await server.stop(event ? 'SIGKILL' : 'SIGTERM')
    await server.start()
  } else if (event < 5) device.line.cut()
  else if (event < 9) device.line.delayMs = pick(2) * pick(80)
  else if (event < 12) page.dispatchEvent(new Event('online'))
  else if (event < 14 && device.save === 'saved' && Date.now() - device.savedAt > STORED_AFTER_MS)
    device.replace()
}

async function settled(): Promise<boolean> {
  for (let i = 0; i < 400; i++) {
    if (i % 20 === 0) page.dispatchEvent(new Event('online'))
    const [first, ...others] = devices.map(device => JSON.stringify(device.content))
    if (devices.every(device => device.save === 'saved') && others.every(other => other === first))
      return true
    await wait(50)
  }
  return false
}

test(`everything that was confirmed is on every device in the end (seed ${SEED})`, async () => {
  for (let step = 0; step < STEPS; step++) {
    const device = devices[pick(devices.length)]
    device.edit(step)
    const thread = BREAKS.get(step)
    if (thread) await server.breakThread(thread)
    await disturb(devices[pick(devices.length)])
    await wait(pick(60))
  }
  for (const { line } of devices) line.delayMs = 0
  expect(await settled()).toBe(true)
  const { content } = devices[0]
  expect(confirmed.size).toBeGreaterThan(STEPS / 2)
  expect([...confirmed].filter(mark => !content.marks.includes(mark))).toEqual([])

  await wait(STORED_AFTER_MS)
  await server.stop('SIGKILL')
  const reader = openReader(server.file)
  const stored = new Y.Doc()
  Y.applyUpdate(stored, new Uint8Array(reader.q.docState.get(docId)!.state!))
  reader.close()
  expect(stored.getText('text').toString()).toBe(content.text)
})
