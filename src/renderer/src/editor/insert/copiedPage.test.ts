// @vitest-environment happy-dom
import { generateHTML } from '@tiptap/core'
import { afterEach, expect, test } from 'vitest'
import { withDirections } from '../paragraph'
import { type DocumentJson, schemaExtensions } from '../schema'
import { closeEditors, openEditor, paragraph } from '../testing/editors'
import { docWith, EVERY_KIND } from '../testing/everyKind'
import { placeOf } from '../testing/plainEditor'
import { CLIPBOARD_TYPE } from './clipboard'
import { copyFromPage } from './copiedPage'

afterEach(closeEditors)

/** The text node that says so. */
function wordIn(page: Element, word: string): Node {
  const words = document.createTreeWalker(page, NodeFilter.SHOW_TEXT)
  // The word has to be the whole text of a text node, since the walk ends only on an exact match.
  while (words.nextNode()?.textContent !== word);
  return words.currentNode
}

/** What the clipboard holds of two words and all between them: copied from a page that shows the document, and from an editor. */
function copies(doc: DocumentJson, from: string, to: string) {
  const page = document.createElement('div')
  page.innerHTML = generateHTML(withDirections(doc), schemaExtensions())
  // The selection below needs nodes that stand in the document. This also takes away the page of
  // the test before.
  document.body.replaceChildren(page)
  window.getSelection()!.setBaseAndExtent(wordIn(page, from), 0, wordIn(page, to), to.length)
  const editor = openEditor(doc.content)
  const [shown, own] = [new DataTransfer(), new DataTransfer()]
  copyFromPage(editor, page, editor.state.doc, shown)
  // Both selections run from the first letter of one word to behind the last letter of the other,
  // so the two results can be compared.
  editor.commands.setTextSelection({ from: placeOf(editor, from), to: placeOf(editor, to) + to.length })
  editor.view.dom.dispatchEvent(new ClipboardEvent('copy', { clipboardData: own, cancelable: true }))
  // Only the JSON is compared, not the HTML or the plain text beside it.
  return [shown, own].map(data => data.getData(CLIPBOARD_TYPE))
}

test.each(EVERY_KIND)(
  'what is copied from a page that only shows a document is as from an editor: %s',
  kind => {
    const [shown, own] = copies(docWith(kind), 'first', 'last')
    expect(shown).toEqual(own)
  },
)

const rows = ['a1 b1', 'a2 b2', 'a3 b3'].map(row => ({
  type: 'tableRow',
  content: row.split(' ').map(text => ({ type: 'tableCell', content: [paragraph(text)] })),
}))

// From b1 to a2 the marked text covers the end of the first row and the start of the second, yet
// a1 and b2 are expected too. The third row stays out.
test.each([
  ['a2', 'a2', ['a2']],
  ['a2', 'b2', ['a2', 'b2']],
  ['b1', 'a2', ['a1', 'b1', 'a2', 'b2']],
])('cells go with the rest of their rows, as a page marks them: %s to %s', (from, to, words) => {
  const [shown] = copies({ type: 'doc', content: [{ type: 'table', content: rows }] }, from, to)
  // Takes the words behind each "text" key, in the order of the document; "type":"text" does not
  // match, as no colon follows it.
  expect(shown.match(/(?<="text":")\w+/g)).toEqual(words)
})
