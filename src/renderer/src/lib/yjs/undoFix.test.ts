/*
 * Deletes and brings back letters and whole paragraphs in turn, and checks that undo restores
 * their order. The first test compares a second device, which is sent only what it lacks; the
 * others run short scripts of steps on one document.
 */
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import '.'

test('a paragraph that undo brings back twice reads the same on both devices', () => {
  const here = Object.assign(new Y.Doc(), { clientID: 1 })
  const there = Object.assign(new Y.Doc(), { clientID: 2 })
  const sync = () => Y.applyUpdate(there, Y.encodeStateAsUpdate(here, Y.encodeStateVector(there)))
  const body = here.getXmlFragment('default')
  // Looked up anew each time, because undo brings a deleted paragraph back as a new object.
  const text = () => (body.get(0) as Y.XmlElement).get(0) as Y.XmlText
  const history = new Y.UndoManager(body, { captureTimeout: 0 })

  const paragraph = new Y.XmlElement('paragraph')
  paragraph.insert(0, [new Y.XmlText()])
  body.insert(0, [paragraph])
  text().insert(0, 'abcd')
  text().delete(1, 3)
  history.undo()
  // Parts the run that undo has just brought back: "abcd" becomes "abXcd".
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
  // Made after the paragraph was inserted, so that no undo can take the paragraph itself away.
  const history = new Y.UndoManager(body, { captureTimeout: 0 })
  const acts: Record<string, (step: string) => unknown> = {
    '+': step => text().insert(Number(step[1]), step.slice(2)),
    '-': step => text().delete(Number(step[1]), Number(step[3])),
    x: () => body.delete(0, 1),
    u: () => history.undo(),
    r: () => history.redo(),
  }
  // The second script goes through "ab", "acdb", "acd", "acdb", no paragraph, and "acdb" again.
  for (const step of steps.split(' ')) acts[step[0]](step)
  expect(text().toString()).toBe(expected)
})
