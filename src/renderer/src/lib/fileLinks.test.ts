/*
 * Checks how a path's extension decides whether a file belongs to another app, and how older forms
 * of `behind` in kept links are read.
 */
import { expect, test } from 'vitest'
import type { DocKind } from './apps'
import { type Behind, cleanLinks, isForeign } from './fileLinks'

// Neither 'pdf' nor 'q3' is a home of any kind of document, so both are false.
test.each<[string, DocKind, boolean]>([
  ['/home/a/Budget.XLSX', 'point', true],
  ['/home/a/talk.pptx', 'sheet', true],
  ['/home/a/talk.pptx', 'point', false],
  ['/home/a/talk.pdf', 'point', false],
  ['/home/a/Budget.Q3', 'sheet', false],
])('%s as the file of a %s belongs to another app: %s', (path, kind, expected) => {
  expect(isForeign(path, kind)).toBe(expected)
})

test.each<[object, Behind | undefined]>([
  [{}, undefined],
  [{ behind: true }, 'others'],
  [{ behind: true, apart: true }, 'declined'],
  [{ behind: 'left' }, 'left'],
])('a kept link with %j lacks changes: %s', (kept, expected) => {
  expect(cleanLinks({ a: { id: 'x', ...kept } }).a.behind).toBe(expected)
})
