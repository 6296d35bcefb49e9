// What is typed in a card outlasts the leaving of its document, unless its user lets it go.
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { offerOrphan, orphansOf } from '../../lib/orphans'
import type { Dialogs } from '../../ui'
import { settleCards } from './lettingGo'

// After the name come the dialog's answer, whether the document may be left, how many cards remain
// and what was put back. Null means staying, so the card must survive.
test.each([
  ['stays here', null, false, 1, []],
  ['brings them back', 'keep', true, 0, ['three plums and four nuts']],
  ['lets them go', 'leave', true, 0, []],
])('whoever leaves a document with words in a card and %s', async (_what, answer, mayLeave, left, back) => {
  const ydoc = new Y.Doc()
  const orphans = orphansOf(ydoc)
  orphans.subscribe(() => undefined)
  const returned: string[] = []
  offerOrphan(ydoc, { message: '', text: 'three plums', putBack: text => void returned.push(text) })
  const [{ id }] = orphans.get()
  // What goes back must be these words, not the text that the card was offered with.
  orphans.change(id, { words: 'three plums and four nuts' })
  const dialogs = { choose: async () => answer } as unknown as Dialogs
  expect(await settleCards(ydoc, dialogs)).toBe(mayLeave)
  expect(orphans.get()).toHaveLength(left)
  expect(returned).toEqual(back)
})

test('nobody is asked about words that stand in a version as well, until he has changed them', async () => {
  const ydoc = new Y.Doc()
  const orphans = orphansOf(ydoc)
  orphans.subscribe(() => undefined)
  offerOrphan(ydoc, { message: '', text: 'three plums', putBack: () => undefined, isInVersion: true })
  // Null would forbid leaving if the dialog were asked, so the true below shows that the card was
  // passed over.
  const dialogs = { choose: async () => null } as unknown as Dialogs
  expect(await settleCards(ydoc, dialogs)).toBe(true)
  // Passing over the card did not remove it. Now its words differ from its text, so the version no
  // longer covers them.
  orphans.change(orphans.get()[0].id, { words: 'four plums' })
  expect(await settleCards(ydoc, dialogs)).toBe(false)
})
