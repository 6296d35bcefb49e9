/*
 * Plays random edits on two devices that reach each other only through a `Replica`, and compares
 * the texts at the end. Updates wait in queues and are delivered at random moments, so both
 * devices often edit without knowing of the other's changes. Once the queues are empty, both
 * devices and a document loaded from the replica must hold the same text and marks.
 */
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Replica } from './replica'

const RUNS = Number(process.env.REPLICA_RUNS ?? 300)

/** Numbers below a limit that come again with the same seed. */
function randomNumbers(seed: number): (below: number) => number {
  let state = seed
  return below => {
    // Keeps 31 bits, so the division below gives a share under 1: a state of 0x40000000 with a
    // limit of 6 gives 3.
    state = (Math.imul(state, 1_103_515_245) + 12_345) & 0x7fffffff
    return Math.floor((state / 0x80000000) * below)
  }
}

/** Two devices in one paragraph: letters come and go, become bold and plain, and are undone. */
function play(seed: number): string[] {
  const random = randomNumbers(seed)
  const first = new Y.Doc()
  first.getXmlFragment('default').insert(0, [new Y.XmlText('some words')])
  const start = Y.encodeStateAsUpdate(first)
  const replica = new Replica(() => start)
  // In the order up, down of the first device, then up, down of the second. The other's down line
  // is `3 - 2 * i`: 3 for the first device, 1 for the second.
  const lines: (() => void)[][] = []
  const devices = [1, 2].map(clientID => {
    // Yjs orders inserts at one place by client id, so fixed ids help a seed to play out the same
    // way again.
    const ydoc = Object.assign(new Y.Doc(), { clientID })
    Y.applyUpdate(ydoc, start, 'server')
    const text = ydoc.getXmlFragment('default').get(0) as Y.XmlText
    // With no capture time, edits are not joined into one step of undoing.
    return { ydoc, text, history: new Y.UndoManager(text, { captureTimeout: 0 }) }
  })
  devices.forEach(({ ydoc }, i) => {
    const [up, down]: (() => void)[][] = [[], []]
    lines.push(up, down)
    ydoc.on('update', (update: Uint8Array, origin: unknown) => {
      // What came from the server is not sent back to it.
      if (origin === 'server') return
      up.push(() => {
        const { changes, freed } = replica.take(update)!
        for (const change of changes)
          lines[3 - 2 * i].push(() => Y.applyUpdate(devices[1 - i].ydoc, change, 'server'))
        // A line keeps its order, so no update has to wait for an earlier one.
        expect(freed).toEqual([])
      })
    })
  })
  const act = ({ text, history }: (typeof devices)[number]) => {
    const at = random(text.length + 1)
    const length = Math.min(1 + random(4), text.length - at)
    const what = random(6)
    if (what < 2) text.insert(at, 'abcdefgh'[random(8)])
    else if (what === 5) history.undo()
    else if (length && what === 2) text.delete(at, length)
    else if (length) text.format(at, length, { bold: random(2) ? {} : null })
  }
  for (let step = 0; step < 40; step++) {
    act(devices[random(2)])
    lines[random(4)].shift()?.()
  }
  // Delivering from an up line can fill a down line, so this goes on until all four are empty.
  while (lines.some(line => line.length)) lines[random(4)].shift()?.()

  const stored = new Y.Doc()
  // A state vector that names no client asks for the whole document.
  Y.applyUpdate(stored, replica.difference(new Uint8Array([0])))
  return [...devices.map(({ ydoc }) => ydoc), stored].map(ydoc => ydoc.getXmlFragment('default').toString())
}

test('all that one step changes reaches the other device, also where Yjs tidies the marks behind it', () => {
  for (let seed = 1; seed <= RUNS; seed++) {
    const [here, there, stored] = play(seed)
    // The seed stands on both sides so that a failure shows which run to repeat.
    expect([seed, there, stored]).toEqual([seed, here, here])
  }
})
