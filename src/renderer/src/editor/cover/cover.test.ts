// @vitest-environment happy-dom
import type { Editor } from '@tiptap/core'
import { afterEach, expect, test } from 'vitest'
import type { NodeJson } from '../schema'
import { closeEditors, openEditor, paragraph } from '../testing/editors'
import { COVER_MARK, COVER_PAGES, coverEnd, fitCover, insertCover, removeCover } from '.'

// Every test opens editors of its own, some of them several; none may live on into the next test.
afterEach(closeEditors)

const BREAK: NodeJson = { type: 'pageBreak' }
/**
 * The bookmark is what makes this paragraph a cover; its text only shows in the results whether it
 * is still there.
 */
const marked = paragraph('cover', { type: 'bookmark', attrs: { name: COVER_MARK } })
const [one, two, empty] = [paragraph('one'), paragraph('two'), paragraph()]

/**
 * One string for each top-level block. A page break is "|", while an empty paragraph and a section
 * break both come out as ''.
 */
const blocks = ({ state }: Editor) =>
  state.doc.children.map(block => (block.type.name === 'pageBreak' ? '|' : block.textContent.trim()))

// Each case gives the blocks before and the strings left after. Whatever stands before the mark
// goes with the cover, as "one" does in the first case. A following page break goes too if nothing
// but empty lines lies between; without a break, those lines stay. A mark behind a page or section
// break is no cover, so nothing is removed, and a document is never left without a block.
test.each<[string, NodeJson[], string[]]>([
  ['takes its page break along', [one, marked, BREAK, two], ['two']],
  ['passes over empty lines before the break', [marked, empty, empty, BREAK, two], ['two']],
  ['keeps the text up to a later break', [marked, one, BREAK, two], ['one', '|', 'two']],
  ['ends at its mark when no break follows', [marked, empty, one], ['', 'one']],
  ['leaves a line to write in', [marked], ['']],
  ['spares the pages before a mark', [one, BREAK, marked, BREAK, two], ['one', '|', 'cover', '|', 'two']],
  ['spares them behind a section break', [one, { type: 'sectionBreak' }, marked], ['one', '', 'cover']],
])('removing a cover %s', (_name, content, left) => {
  const editor = openEditor(content)
  removeCover(editor)
  expect(blocks(editor)).toEqual(left)
})

test('one writes on behind the cover of an empty document, and another design takes its place', () => {
  const editor = openEditor([empty])
  insertCover(editor, 'banner', 931)
  editor.commands.insertContent('body')
  // This design fills six blocks, indexes 0 to 5, so its page break is at 6. The typed text comes
  // after it, which shows that the caret was left behind the cover.
  expect(blocks(editor).slice(6)).toEqual(['|', 'body'])
  // Five lines and a single break must remain: the six earlier lines went with their own break,
  // and the body was kept.
  insertCover(editor, 'formal', 931)
  expect(blocks(editor)).toEqual([
    'اسم الجهة',
    'عنوان المستند',
    'العنوان الفرعي',
    'إعداد: اسم الكاتب',
    'التاريخ',
    '|',
    'body',
  ])
})

test('a cover that was removed with tracking on is gone, though its words still show', () => {
  const editor = openEditor([marked, BREAK, one])
  // With tracking on, the removed words stay in the document, so the text cannot tell whether
  // there is a cover. `coverEnd` has to give 0 all the same.
  Object.assign(editor.storage.trackChanges, { enabled: true, author: 'A' })
  removeCover(editor)
  expect(blocks(editor)).toContain('cover')
  expect(coverEnd(editor.state.doc)).toBe(0)
})

test.each(COVER_PAGES)('the cover "$id" has its own distances on A4, and fits on A5', ({ id, lines }) => {
  // The cover is inserted for the height `was`, then fitted to `height`; with one argument both
  // are equal. Gives the space before and after each cover line as one sum, leaving out the page
  // break and the body.
  const distances = (height: number, was = height) => {
    const editor = openEditor([empty])
    insertCover(editor, id, was)
    editor.view.dispatch(fitCover(editor.state.tr, was, height))
    const { children } = editor.state.doc
    return children.slice(0, lines.length).map(({ attrs }) => attrs.spaceBefore + attrs.spaceAfter)
  }
  // A line of the design that names no distances counts as 0 before and 4 after, hence 4.
  expect(distances(931)).toEqual(lines.map(({ before = 0, after = 4 }) => before + after))
  // Also where the paper is chosen afterwards.
  expect(distances(931, 602)).toEqual(distances(931))
  // Fitting down from 931 must give the same as inserting at 602, just as growing from 602 gave
  // back the full distances above.
  expect(distances(602, 931)).toEqual(distances(602))
  // Each line adds 2.4 times its size to the distances: a size of 20 takes 48 of the 602.
  const heights = [...distances(602), ...lines.map(({ size }) => size * 2.4)]
  expect(heights.reduce((sum, height) => sum + height)).toBeLessThanOrEqual(602)
})
