/*
 * Runs an undo history against real Yjs documents held in memory, each standing for one device.
 * Devices exchange their state by encoded updates, so edits made between two exchanges are
 * concurrent and Yjs has to settle them. A timeout of 0 keeps the changes from being merged, so
 * that one undo answers to one change. What is in a document before its history is created is no
 * step, and this sets how far back undo can lead. The tests go from single conflicts to random
 * edits on up to three devices.
 */
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { random } from '../testing/random'
import { UndoManager } from '.'

/** Both write the key twice while apart. The value of the greater client stands. */
function afterBothWrote(otherClient: number) {
  // Yjs draws client IDs at random, so they are set here to fix who wins: 5 beats 1 but gives way
  // to 9.
  const [here, there] = [5, otherClient].map(clientID => Object.assign(new Y.Doc(), { clientID }))
  const meet = () => {
    // The second update already contains what the first brought, so both devices hold the same
    // state afterwards. The 'server' origin sets these updates apart from the user's own edits,
    // which have none.
    Y.applyUpdate(there, Y.encodeStateAsUpdate(here), 'server')
    Y.applyUpdate(here, Y.encodeStateAsUpdate(there), 'server')
    return [here, there].map(ydoc => ydoc.getMap().get('shape'))
  }
  here.getMap().set('shape', 'old')
  meet()
  // Created after 'old' is written, so undo can bring 'old' back but not take it away.
  const history = new UndoManager(here.getMap(), { captureTimeout: 0 })
  for (const step of [1, 2]) {
    here.getMap().set('shape', `mine ${step}`)
    there.getMap().set('shape', `theirs ${step}`)
  }
  meet()
  return { history, meet, there }
}

test('undo goes back past the values that gave way, and redo forth', () => {
  const { history, meet } = afterBothWrote(1)
  for (const [way, value] of [
    ['undo', 'mine 1'],
    ['undo', 'old'],
    ['redo', 'mine 1'],
    ['redo', 'mine 2'],
  ] as const) {
    history[way]()
    expect(meet()).toEqual([value, value])
  }
  expect([history.undoStack.length, history.redoStack.length]).toEqual([2, 0])
})

test('a value of the other device that stands is not undone', () => {
  const won = afterBothWrote(9)
  won.history.undo()
  expect(won.meet()).toEqual(['theirs 2', 'theirs 2'])

  // Here the other device has the smaller client, but it writes after having seen 'mine 2'. That
  // is no conflict, so 'later' stands whatever the IDs are.
  const later = afterBothWrote(1)
  later.there.getMap().set('shape', 'later')
  later.meet()
  later.history.undo()
  expect(later.meet()).toEqual(['later', 'later'])
})

test('of a step that others have left nothing of, undo tells, and takes back no other one in its place', () => {
  const [here, there] = [new Y.Doc(), new Y.Doc()]
  const [text, other] = [here, there].map(ydoc => ydoc.getText())
  const meet = () => {
    for (const [from, to] of [
      [here, there],
      [there, here],
    ])
      Y.applyUpdate(to, Y.encodeStateAsUpdate(from), 'server')
  }
  let skipped = 0
  const history = new UndoManager(text, { captureTimeout: 0, onSkipped: () => skipped++ })
  text.insert(0, 'one')
  text.insert(3, 'x')
  text.insert(4, 'two')
  here.transact(() => {
    text.insert(0, '-')
    text.delete(0, 1) // in the end it has changed nothing
  })
  meet()
  other.delete(3, 1)
  other.insert(0, 'theirs ')
  meet()
  // The first undo passes over the empty '-' step without a report and takes 'two'. The second
  // finds 'x' already deleted by the other device, so it changes nothing and reports once. The
  // third takes 'one'.
  for (const [left, times] of [
    ['theirs one', 0],
    ['theirs one', 1],
    ['theirs ', 1],
  ] as const) {
    history.undo()
    expect([text.toString(), skipped]).toEqual([left, times])
  }
})

test('as many redos as undos lead back to where these began, whatever others have taken away meanwhile', () => {
  const [here, there] = [new Y.Doc(), new Y.Doc()]
  const [text, other] = [here, there].map(ydoc => ydoc.getText())
  const meet = () => {
    Y.applyUpdate(there, Y.encodeStateAsUpdate(here), 'server')
    Y.applyUpdate(here, Y.encodeStateAsUpdate(there), 'server')
  }
  const history = new UndoManager(text, { captureTimeout: 0, onSkipped: () => undefined })
  const press = (way: 'undo' | 'redo', times: number) => {
    for (let i = 0; i < times; i++) history[way]()
    return text.toString()
  }
  for (const word of ['one ', 'two ', 'three ']) text.insert(text.length, word)
  meet()
  other.insert(0, 'theirs ')
  // From 'theirs one two three ' this cuts 'three ' at 15, and the next line cuts 'one ' at 7. Of
  // this user's three words only 'two ' is left.
  other.delete(other.length - 6, 6)
  other.delete(7, 4)
  meet()
  text.delete(0, 7)
  const start = history.mark()
  expect(press('undo', 1)).toBe('theirs two ')
  // Of these three undos only the one for 'two ' shows in the text. Those for 'three ' and 'one '
  // still use up a press each, which is why three redos lead back again.
  expect(press('undo', 3)).toBe('theirs ')
  expect(press('redo', 3)).toBe('theirs two ')
  expect(press('redo', 1)).toBe('two ')
  expect(press('undo', 4)).toBe('theirs ')
  expect(history.goBackTo(start)).toBe(true)
  expect([text.toString(), history.undoStack.length, history.redoStack.length]).toEqual(['two ', 4, 0])
})

test('undo brings a removed value back past one that can be redone no more', () => {
  const map = new Y.Doc().getMap()
  map.set('transition', 'fade')
  const history = new UndoManager(map, { captureTimeout: 0 })
  const depths: number[] = []
  map.delete('transition')
  map.set('transition', 'wipe')
  history.undo()
  map.set('notes', 'later')
  // Added only now, so the undo of 'wipe' is not recorded. The depths 1 and 2 show that the redo
  // stack began again from empty after 'notes' was set, and that it already holds the new item
  // when the event fires.
  history.on('stack-item-added', () => depths.push(history.redoStack.length))
  while (history.undo());
  expect(map.toJSON()).toEqual({ transition: 'fade' })
  expect(depths).toEqual([1, 2])
})

test('a value of someone else that came back by undo is no step of this user', () => {
  const [here, there] = [new Y.Doc(), new Y.Doc()]
  const set = (ydoc: Y.Doc, color: string) => {
    ydoc.getMap().set('color', color)
    // Sent at once after each write, so the colours follow one another and never conflict.
    Y.applyUpdate(ydoc === here ? there : here, Y.encodeStateAsUpdate(ydoc), 'server')
  }
  set(here, 'white')
  const history = new UndoManager(here.getMap(), { captureTimeout: 0 })
  set(here, 'red')
  set(there, 'green')
  set(here, 'blue')
  // The first undo takes back 'blue' and 'green' returns. The second is for 'red', which 'green'
  // had replaced, so it must leave 'green' alone even though this device's undo put it there.
  for (let i = 0; i < 2; i++) history.undo()
  expect(here.getMap().get('color')).toBe('green')
})

test('a paragraph that undo brings back twice reads the same on both devices', () => {
  const here = Object.assign(new Y.Doc(), { clientID: 1 })
  const there = Object.assign(new Y.Doc(), { clientID: 2 })
  const sync = () => Y.applyUpdate(there, Y.encodeStateAsUpdate(here, Y.encodeStateVector(there)))
  const body = here.getXmlFragment('default')
  // Looked up at each call, because after an undo the paragraph at index 0 need not be the object
  // that was first inserted.
  const text = () => (body.get(0) as Y.XmlElement).get(0) as Y.XmlText
  const history = new UndoManager(body, { captureTimeout: 0 })

  const paragraph = new Y.XmlElement('paragraph')
  paragraph.insert(0, [new Y.XmlText()])
  body.insert(0, [paragraph])
  text().insert(0, 'abcd')
  text().delete(1, 3)
  history.undo()
  // Lands between letters that an undo has just restored, so the second undo must bring back 'ab'
  // and 'cd' with the 'X' between them.
  text().insert(2, 'X')
  sync()
  body.delete(0, 1)
  history.undo()
  sync()
  expect(body.toString()).toBe('<paragraph>abXcd</paragraph>')
  expect(there.getXmlFragment('default').toString()).toBe(body.toString())
})

// "+1cd" inserts at 1, "-3,1" deletes one from 3, "x" deletes the whole paragraph, "u" undoes and "r" redoes.
test.each([
  ['between letters that came back together', '+0ab -1,1 +1cd -1,1 x u +2e u -0,2 u u', 'acd'],
  ['all, also one that has joined its neighbours', '+0ab +1cd -3,1 u x u', 'acdb'],
  ['and takes all away again, also those that were parted', '+0abc x u +2def u u', ''],
])('undo brings letters back %s', (_name, steps, expected) => {
  const body = new Y.Doc().getXmlFragment('default')
  const paragraph = new Y.XmlElement('paragraph')
  paragraph.insert(0, [new Y.XmlText()])
  body.insert(0, [paragraph])
  const text = () => (body.get(0) as Y.XmlElement).get(0) as Y.XmlText
  // Created after the paragraph is in place, so undoing every step empties the text but leaves a
  // paragraph for the last check to read.
  const history = new UndoManager(body, { captureTimeout: 0 })
  // The first character of a step picks the act. Positions and counts are read as one character,
  // so they can't go above 9.
  const acts: Record<string, (step: string) => unknown> = {
    '+': step => text().insert(Number(step[1]), step.slice(2)),
    '-': step => text().delete(Number(step[1]), Number(step[3])),
    x: () => body.delete(0, 1),
    u: () => history.undo(),
    r: () => history.redo(),
  }
  for (const step of steps.split(' ')) acts[step[0]](step)
  expect(text().toString()).toBe(expected)
})

/**
 * A failure names its seed. To repeat seed 17 alone, set DEVICE_SEED to 17 and DEVICE_RUNS to 1.
 */
const RUNS = Number(process.env.DEVICE_RUNS ?? 60)
const FIRST = Number(process.env.DEVICE_SEED ?? 1)

/** A text of paragraphs, and settings of which some are maps. */
function changeAnything(ydoc: Y.Doc, next: (limit: number) => number, word: string): void {
  const body = ydoc.getXmlFragment('body')
  const settings = ydoc.getMap<unknown>('settings')
  const texts = body.toArray().map(paragraph => (paragraph as Y.XmlElement).get(0) as Y.XmlText)
  // Without paragraphs this is undefined, and the two acts on text then do nothing.
  const text = texts[next(texts.length || 1)]
  // Just two keys, so that devices often write to the same one.
  const key = `${next(2)}`
  const inner = settings.get(`map ${key}`)
  const acts = [
    () => text?.insert(next(text.length + 1), word),
    () => text?.length && text.delete(next(text.length), 1),
    () => body.length && body.delete(next(body.length), 1),
    () => {
      const paragraph = new Y.XmlElement('p')
      paragraph.insert(0, [new Y.XmlText(word)])
      body.insert(next(body.length + 1), [paragraph])
    },
    () => settings.set(key, word),
    () => settings.delete(key),
    () => settings.set(`map ${key}`, new Y.Map([['0', word]])),
    () => settings.delete(`map ${key}`),
    () => inner instanceof Y.Map && inner.set(`${next(2)}`, word),
    () => inner instanceof Y.Map && inner.delete(`${next(2)}`),
  ]
  // One act in one transaction, so a call adds at most one step to a history.
  ydoc.transact(acts[next(acts.length)])
}

test('undo of everything leads back to the beginning, redo to the end, and all devices see the same', () => {
  for (let seed = FIRST; seed < FIRST + RUNS; seed++) {
    const next = random(seed)
    // The seed also sets the number of devices: seed 3 runs one, seed 1 two and seed 2 three.
    const docs = [5, 9, 2].slice(0, 1 + (seed % 3)).map(clientID => Object.assign(new Y.Doc(), { clientID }))
    const seenBy = (ydoc: Y.Doc) => [ydoc.getXmlFragment('body').toString(), ydoc.getMap('settings').toJSON()]
    const meet = () => {
      for (const from of [...docs, ...docs])
        for (const to of docs)
          Y.applyUpdate(to, Y.encodeStateAsUpdate(from, Y.encodeStateVector(to)), 'server')
    }
    for (let i = 0; i < 4; i++) changeAnything(docs[0], next, `old${i}`)
    meet()
    const histories = docs.map(
      ydoc => new UndoManager([ydoc.getXmlFragment('body'), ydoc.getMap('settings')], { captureTimeout: 0 }),
    )
    const [first] = histories
    // Strings and plain objects, not live types, so later edits can't alter what is compared.
    const [start] = docs.map(seenBy)
    for (let i = 0; i < 40; i++) {
      const at = next(docs.length)
      if (next(3)) changeAnything(docs[at], next, `${at}`)
      else histories[at][next(3) ? 'undo' : 'redo']()
      if (!next(4)) meet()
    }
    meet()
    // Redoes what the random undos left open, so that the end is taken with nothing more to redo.
    while (first.redo());
    const [end] = docs.map(seenBy)
    while (first.undo());
    // Holds for a single device only. With several, the changes of the others stay in the document
    // when this one undoes its own, so there only agreement between the devices is checked.
    if (docs.length === 1) expect(seenBy(docs[0]), `seed ${seed}`).toEqual(start)
    while (first.redo());
    if (docs.length === 1) expect(seenBy(docs[0]), `seed ${seed}`).toEqual(end)
    meet()
    for (const ydoc of docs) expect(seenBy(ydoc), `seed ${seed}`).toEqual(seenBy(docs[0]))
  }
})

test('a connection that comes back without news leaves each step as it was', () => {
  const ydoc = new Y.Doc()
  const history = new UndoManager(ydoc.getText(), { captureTimeout: 0 })
  ydoc.getText().insert(0, 'word')
  const [step] = history.undoStack
  // An empty transaction marked as remote. The origin alone must not count as news; the update
  // applied below, which brings text, must.
  Y.transact(ydoc, () => undefined, 'server', false)
  expect(history.hasHeardSince(step)).toBe(false)
  const other = new Y.Doc()
  other.getText().insert(0, 'news')
  Y.applyUpdate(ydoc, Y.encodeStateAsUpdate(other), 'server')
  expect(history.hasHeardSince(step)).toBe(true)
})
