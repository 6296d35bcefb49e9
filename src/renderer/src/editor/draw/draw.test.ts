// @vitest-environment happy-dom
import { afterEach, expect, test } from 'vitest'
import { closeEditors, openEditor, paragraph } from '../testing/editors'
import { anchorOn } from './place'

// Closes the editors that the test opened, so that none stays behind for the next.
afterEach(closeEditors)

test('a stroke hangs from the nearest paragraph of its page, never from a row of a generated table', () => {
  const row = { ...paragraph('row'), attrs: { gen: '{}' } }
  // They begin at 0, 5, 10 and 15.
  const editor = openEditor([paragraph('one'), paragraph('two'), row, paragraph('end')])
  const pageAt = (pos: number) => (pos < 10 ? 1 : pos < 15 ? 2 : 3)
  Object.assign(editor.storage, { pagination: { pages: 3, pageAt } })
  const anchors = [
    anchorOn(editor, 1, 1),
    anchorOn(editor, 1, 16),
    anchorOn(editor, 2, 11),
    anchorOn(editor, 3, 0),
  ]
  // An anchor is the block's start plus its size less one: 5 + 5 - 1 = 9 beats the nearer block at
  // 15, which is on page 3. Page 2 holds only the generated row, hence null.
  expect(anchors).toEqual([4, 9, null, 19])
})
