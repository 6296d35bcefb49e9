// @vitest-environment happy-dom
import { afterEach, expect, test } from 'vitest'
import type { NodeJson } from '../../schema'
import { closeEditors, openEditor, paragraph, words } from '../../testing/editors'
import { type GoToKind, goToItem } from './goToItem'
import { resultsFor } from './results'

// Runs the pane's search and Go To against small documents in real editors. The search cases
// compare the text between the returned positions, as well as the returned match, with what is
// expected. The Go To cases pass in a fixed page map and compare the caret afterwards.
afterEach(closeEditors)

const heading = (text: string): NodeJson => ({ type: 'heading', attrs: { level: 1 }, content: [words(text)] })
/**
 * Takes up one position but adds no text, so a match across it spans more positions than letters.
 */
const MARK: NodeJson = { type: 'bookmark', attrs: { name: 'here' } }

test.each<[string, NodeJson, string, string[]]>([
  ['around a bookmark', paragraph('a wo', MARK, 'rd b'), 'WORD', ['word']],
  ['with signs as other programs set them', paragraph('I don’t co\u00adoperate'), "don't co", ['don’t co']],
  ['after a letter whose lower case is longer', paragraph('İİİ word 😀 word'), 'word', ['word', 'word']],
  [
    'over formats, in a quote',
    { type: 'blockquote', content: [paragraph(words('ك', 'bold'), 'تاب')] },
    'كتاب',
    ['كتاب'],
  ],
  ['no more than 200 times', paragraph('aa'.repeat(250)), 'aa', Array(200).fill('aa')],
])('a result selects exactly its match %s', (_name, block, query, matches) => {
  // The paragraph ahead takes 7 positions, so results still counted from their own block would
  // select the wrong text.
  const { doc } = openEditor([paragraph('first'), block]).state
  const results = resultsFor(query)(doc)
  expect(results.map(({ from, to }) => doc.textBetween(from, to, '', ''))).toEqual(matches)
  expect(results.map(({ match }) => match)).toEqual(matches)
})

// Headings at 0, 4, 8 and 19; the caret stands in the text at 12, which page 3 cuts at 15.
const PAGES = new Map([
  [0, 1],
  [4, 2],
  [8, 2],
  [12, 2],
  [15, 3],
  [19, 3],
])

test.each<[GoToKind, string, number | false]>([
  ['page', '٢', 5],
  ['page', '+1', 15],
  ['page', '+0', 5],
  ['page', '4', false],
  ['page', '', false],
  ['heading', '', 1],
  ['heading', '+1', 20],
  ['heading', '-1', 5],
  ['heading', '-3', false],
  ['heading', '2.5', false],
  ['table', '1', false],
  ['bookmark', 'here', 17],
  ['bookmark', 'Here', false],
])('Go To %s "%s"', (kind, value, caret) => {
  const editor = openEditor([
    heading('h1'),
    heading('h2'),
    heading('h3'),
    paragraph('text', MARK),
    heading('h4'),
  ])
  // After the first letter of "text": on page 2, and under the third heading.
  editor.commands.setTextSelection(14)
  // A failed jump yields false itself, so one column can hold either the caret or false.
  expect(goToItem(editor, kind, value, PAGES) && editor.state.selection.from).toBe(caret)
})
