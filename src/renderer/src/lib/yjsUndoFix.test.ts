/*
 * Brings the same letters back twice by undo on one Yjs document, copies its state to a second one
 * and compares both texts.
 */
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import './yjsUndoFix'

test('a paragraph that undo brings back twice reads the same on both devices', () => {
  const here = Object.assign(new Y.Doc(), { clientID: 1 })
  const there = Object.assign(new Y.Doc(), { clientID: 2 })
  const sync = () => Y.applyUpdate(there, Y.encodeStateAsUpdate(here, Y.encodeStateVector(there)))
  const body = here.getXmlFragment('default')
  const text = () => (body.get(0) as Y.XmlElement).get(0) as Y.XmlText
  // Zero keeps each edit a step of its own, so the first undo takes back only the deletion: 'a'
  // becomes 'abcd' again.
  const history = new Y.UndoManager(body, { captureTimeout: 0 })

  const paragraph = new Y.XmlElement('paragraph')
  paragraph.insert(0, [new Y.XmlText()])
  body.insert(0, [paragraph])
  text().insert(0, 'abcd')
  text().delete(1, 3)
  history.undo()
  text().insert(2, 'X')
  sync()
  body.delete(0, 1)
  history.undo()
  sync()
  expect(body.toString()).toBe('<paragraph>abXcd</paragraph>')
  expect(there.getXmlFragment('default').toString()).toBe(body.toString())
})
