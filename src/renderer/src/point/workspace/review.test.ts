// @vitest-environment happy-dom
// The commands that find, comment and review, over a real deck.

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Controller, type Host, type PointCommands } from '../commands'
import { plainText, textOf } from '../model'
import { deckWith, el, slideOf } from '../testing/decks'
import { finderOf } from '../tools/find/finder'
import { LISTS } from './lists'

let editor: Controller
let cmd: PointCommands
/**
 * Both mocks are made once for the whole file and nothing here clears them between tests. That is
 * why the tests look at the last toast and set the form's answer themselves.
 */
const toast = vi.fn()
const form = vi.fn()

const comment = (id: string, done?: true) => ({ id, author: 'سارة', text: id, at: 1, done })
const cat = (id: string) => el(id, { text: textOf(['cat']) })
/**
 * View, slide and selected ids in one string: 'normal three c', or 'normal three' when nothing is
 * selected.
 */
const place = () => [editor.state.view, editor.state.currentId, ...editor.state.selected].join(' ')

beforeEach(() => {
  const { ydoc } = deckWith([
    slideOf('one', [cat('a'), cat('b')], { comments: [comment('open'), comment('settled', true)] }),
    slideOf('two'),
    slideOf('three', [cat('c')], { comments: [comment('old', true)] }),
  ])
  const host = { session: { user: { id: 'me' } }, docId: 'talk', toast, dialogs: { form } }
  editor = new Controller(ydoc, host as unknown as Host, LISTS)
  cmd = editor.cmd
})
afterEach(() => editor.close())

test('hits are gone through round the deck, also after the last one was used up', () => {
  const finder = finderOf(editor)
  cmd.setView('master')
  cmd.replace()
  finder.set({ query: 'CAT', by: 'dog' })
  finder.step(-1)
  // Stepping back goes round to the last hit, c on slide three, and leaves the master view to show
  // it. The query in capitals finds 'cat' too.
  expect(place()).toBe('normal three c')
  finder.replaceOne()
  // c was the last hit, so the index goes back to the first of the two that remain.
  expect(finder.state?.at).toBe(0)
  finder.replaceOne()
  expect(place()).toBe('normal one a')
  finder.replaceAll()
  // Three hits less the two replaced one by one leave a single one.
  expect(toast).toHaveBeenLastCalledWith('تم استبدال 1')
})

test('what the Slide Master shows on the slides is found there, and replaced with them', () => {
  editor.deck.putMaster([cat('footer')])
  const finder = finderOf(editor)
  cmd.replace()
  finder.set({ query: 'cat', by: 'dog' })
  finder.step(-1)
  // Going round, the footer lies between the last hit on the slides and the first, and it is shown
  // in the master view, where it can be edited.
  expect(editor.state).toMatchObject({ view: 'master', selected: ['footer'] })
  finder.step(1)
  expect(place()).toBe('normal one a')
  finder.replaceAll()
  // The footer, a, b and c.
  expect(toast).toHaveBeenLastCalledWith('تم استبدال 4')
  expect(finder.hits).toEqual([])
  cmd.undo()
  // One undo brings all four back, so replacing all is a single undo step, and the hits follow the
  // deck without a new search.
  expect(finder.hits).toHaveLength(4)
})

test('a new name that holds the old one is put in once at each place, hit after hit', () => {
  editor.deck.updateEl('one', 'a', { text: textOf(['cat, cat']) })
  const finder = finderOf(editor)
  cmd.replace()
  // The new text contains the query, so a replaced word still matches. The finder must not take it
  // again, or it would become 'cat-owl-owl'.
  finder.set({ query: 'cat', by: 'cat-owl' })
  const texts = () => editor.slides.flatMap(({ els }) => els.map(({ text }) => plainText(text)))
  // Four hits: two in a, one in b and one in c.
  for (let i = 0; i < 4; i++) finder.replaceOne()
  expect(texts()).toEqual(['cat-owl, cat-owl', 'cat-owl', 'cat-owl'])
  expect(place()).toBe('normal three c')
  cmd.undo()
  expect(texts()).toEqual(['cat-owl, cat-owl', 'cat-owl', 'cat'])
  // One hit is left after the undo. The second call finds nothing to do and must neither change
  // the text nor add an undo step.
  for (let i = 0; i < 2; i++) finder.replaceOne()
  expect(texts()).toEqual(['cat-owl, cat-owl', 'cat-owl', 'cat-owl'])
  for (let i = 0; i < 3; i++) cmd.undo()
  // Three undos take back three of the four replacements in force, so only the first word of a
  // stays replaced.
  expect(texts()).toEqual(['cat-owl, cat', 'cat', 'cat'])
  for (let i = 0; i < 3; i++) finder.replaceOne()
  expect(texts()).toEqual(['cat-owl, cat-owl', 'cat-owl', 'cat-owl'])
})

test('Replace Fonts takes both lists as they are shown', async () => {
  editor.deck.updateEl('one', 'a', { font: 'Georgia' })
  // Answers with the values that the two fields open with, like a user who confirms the form
  // untouched. Here they lead from Georgia to Segoe UI.
  form.mockImplementation(async (_title, [from, to]) => ({ from: from.value, to: to.value }))
  await cmd.replaceFonts()
  expect(editor.deck.element('one', 'a')?.font).toBe('Segoe UI')
})

test('comments are stepped through and deleted', () => {
  const left = () => editor.slides.map(({ comments }) => comments?.length)
  cmd.stepComment(-1)
  // From slide one, stepping back goes round to slide three, the last with a comment, and opens
  // the comments pane.
  expect([place(), cmd.panel]).toEqual(['normal three', 'comments'])
  cmd.deleteComments('done')
  // Settled comments go from the whole deck, not just the current slide. A slide left without
  // comments has no list at all, so its count is undefined, not 0.
  expect(left()).toEqual([1, undefined, undefined])
  cmd.stepComment(1)
  cmd.stepComment(1)
  // Only the open comment on slide one remains, so the second step comes round to it again.
  expect(place()).toBe('normal one')
  cmd.undo()
  cmd.deleteComments('slide')
  // The undo restored both settled comments. 'slide' then clears slide one alone, so the one on
  // slide three is still counted.
  expect(left()).toEqual([undefined, undefined, 1])
  cmd.deleteComments('all')
  cmd.stepComment(1)
  expect(toast).toHaveBeenLastCalledWith('لا توجد تعليقات في العرض')
})

test('alt text is stored trimmed, kept on cancelling and removed when blank', async () => {
  editor.select(['a'])
  // The answers run in turn on the same element: null, for a cancelled form, must keep what the
  // first answer stored.
  for (const [answer, stored] of [
    [{ alt: ' قطة ' }, 'قطة'],
    [null, 'قطة'],
    [{ alt: ' ' }, undefined],
  ]) {
    form.mockResolvedValue(answer)
    await cmd.altText()
    expect(cmd.selectedEl?.alt).toBe(stored)
  }
})
