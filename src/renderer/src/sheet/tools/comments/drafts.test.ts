// @vitest-environment happy-dom
import { expect, onTestFinished, test } from 'vitest'
import type { AccountDb } from '../../../lib/accountDb'
import { Drafts } from '../../../lib/drafts'
import { orphansOf } from '../../../lib/orphans'
import { draftBox } from '../../model/threads'
import { screenOf } from '../../testing/screen'
import { twoWindows } from '../../testing/twoWindows'
import { followMoves } from '../entry'
import { followDrafts } from './drafts'

// Checks that unsent comments follow their cells when another window on the same book removes a
// row. Four rows get drafts, the first of them empty; the second window then deletes the second
// row, and `followDrafts` has to react in the first.
test('comments that were not sent stay with their records; that of a deleted one is offered', () => {
  const { here, there } = twoWindows([['tea'], ['soap'], ['salt'], ['rice']])
  const drafts = new Drafts({ change: async () => undefined } as unknown as AccountDb, 'list', async () => 0)
  const { ctl } = screenOf(here.book, { onOpen: [followMoves] })
  ctl.screen.drafts = drafts
  followDrafts(ctl)
  const orphans = orphansOf(here.book.ydoc)
  onTestFinished(orphans.subscribe(() => undefined))
  const box = (row: number) => draftBox(here.sheet.id, `${row},0`)
  for (const [row, text] of ['', 'Which soap?', 'Sea salt?', 'Brown?'].entries()) drafts.set(box(row), text)
  const other = screenOf(there.book)
  other.select('A2')
  other.cmd.remove('rows')
  // Box 1 lost its cell, so the texts of boxes 2 and 3 move up to 1 and 2, and box 3 is left
  // empty.
  expect([0, 1, 2, 3].map(row => drafts.get(box(row)))).toEqual(['', 'Sea salt?', 'Brown?', ''])
  // The caret is undefined because no focused field belongs to that draft.
  expect(orphans.get().map(({ text, caret }) => [text, caret])).toEqual([['Which soap?', undefined]])
})
