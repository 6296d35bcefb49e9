// @vitest-environment happy-dom
// Breaks of a received file stand within its paragraphs. What is tracked there comes back when the saved file is read.
import type { Editor } from '@tiptap/core'
import { expect, onTestFinished, test } from 'vitest'
import { resolvedDoc } from '../../../review'
import type { DocumentJson, NodeJson } from '../../../schema'
import { openEditor } from '../../../testing/clients'
import { cut } from '../../../testing/edits'
import { changed, p, wordFile, words } from '../../testing/wordFile'
import { readDocx } from '../read'

const end = (columns: number) =>
  `<w:sectPr><w:type w:val="continuous"/><w:cols w:num="${columns}"/></w:sectPr>`
const FILE = wordFile(
  p(words('one')),
  p(words('two'), end(1)),
  p(words('left')),
  p(`<w:r><w:br w:type="column"/></w:r>${words('right')}`),
  p('', end(2)),
  p(words('after')),
  p(`<w:r><w:br w:type="page"/></w:r>${words('last')}`),
)

/** Breaks by the number of their columns or a sign, lines by their words. */
const shown = ({ content }: DocumentJson) =>
  content
    .map(({ type, attrs, content = [] }: NodeJson) => {
      if (type === 'sectionBreak') return JSON.parse(attrs!.columns as string).count
      return type === 'paragraph' ? content.map(({ text }) => text).join('') : `/${type[0]}`
    })
    .join(' ')
const BEFORE = 'one two 1 left /c right 2 after /p last'

/** From the end of one word to the end of another. */
const behind = ({ state }: Editor, word: string) => {
  let place = -1
  state.doc.descendants((node, pos) => {
    if (node.text === word) place = pos + word.length
  })
  return place
}

test.each<[string, (editor: Editor) => void, string]>([
  [
    'all in between deleted',
    editor => void cut(editor, behind(editor, 'one'), behind(editor, 'last')),
    'one',
  ],
  [
    'a break deleted alone',
    editor => {
      const at = behind(editor, 'two') + 1
      editor.view.dispatch(editor.state.tr.delete(at, at + 1))
    },
    'one two left /c right 2 after /p last',
  ],
  [
    'columns moved',
    editor => cut(editor, behind(editor, 'one'), behind(editor, 'after'))(behind(editor, 'last')),
    'one /p last two 1 left /c right 2 after',
  ],
])('%s', async (_name, edit, after) => {
  const { content } = await readDocx(FILE)
  const editor = openEditor(content)
  onTestFinished(() => editor.destroy())
  Object.assign(editor.storage.trackChanges, { enabled: true, author: 'A' })
  edit(editor)
  const tracked = editor.getJSON() as DocumentJson
  expect([shown(resolvedDoc(tracked, false)), shown(resolvedDoc(tracked, true))]).toEqual([BEFORE, after])
  const { bytes } = await changed(FILE, doc => Object.assign(doc, tracked))
  const read = (await readDocx(bytes)).content
  expect([shown(resolvedDoc(read, false)), shown(resolvedDoc(read, true))]).toEqual([BEFORE, after])
})
