/*
 * Sends texts, each both as key and as value, from one document to another, and checks that they
 * arrive unchanged and stand in the update as plain UTF-8.
 */
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import './yjsShortTexts'

test('texts of every kind are written as UTF-8 and come back', () => {
  const texts = ['', '12,3', '\u007f\u0080', 'abé', 'قلم', 'a😀', 'x'.repeat(32), 'x'.repeat(33)]
  const [written, read] = [new Y.Doc(), new Y.Doc()]
  for (const text of texts) written.getMap().set(text, { v: text })
  const update = Y.encodeStateAsUpdate(written)
  Y.applyUpdate(read, update)
  expect(read.getMap().toJSON()).toEqual(written.getMap().toJSON())
  for (const text of texts) expect(Buffer.from(update).includes(text)).toBe(true)
})
