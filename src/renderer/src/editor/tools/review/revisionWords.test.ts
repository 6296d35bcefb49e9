/*
 * Checks how revisionText names insertions by their text and block. The doc can be undefined,
 * since only format revisions make it read the document.
 */
import { expect, test } from 'vitest'
import type { Revision } from '../../review'
import { revisionText } from './revisionWords'

test.each<[string, string, Revision['block']]>([
  ['words', ' words ', undefined],
  ['(مسافة)', ' ', undefined],
  ['¶', '\n', undefined],
  ['صف في جدول', '', 'row'],
])('a revision is called "%s"', (name, text, block) => {
  const revision: Revision = { kind: 'ins', author: 'A', date: '', from: 1, to: 2, text, block }
  expect(revisionText(undefined as never, revision)).toBe(name)
})
