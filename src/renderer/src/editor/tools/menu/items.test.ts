// @vitest-environment happy-dom
import { NodeSelection } from '@tiptap/pm/state'
import { afterEach, expect, test } from 'vitest'
import type { ContextMenuRequest, EditorContext } from '../../actions'
import type { NodeJson } from '../../schema'
import { openEditor } from '../../testing/clients'
import { select } from '../../testing/edits'
import { menuItems } from './items'

/**
 * Checks what menuItems offers in given states of a real editor, without rendering a menu. A test
 * opens a document, sets the selection or the editability, and compares the labels and flags that
 * come back. The editor is a shared variable that is destroyed after each test, so a test has to
 * call open before anything else.
 */
const PICTURE: NodeJson = { type: 'image', attrs: { src: 'data:image/png;base64,AA==' } }
const p = (...content: NodeJson[]): NodeJson => ({ type: 'paragraph', content })

let editor: ReturnType<typeof openEditor>
const open = (...content: NodeJson[]) => {
  editor = openEditor({ type: 'doc', content })
}
afterEach(() => editor.destroy())

/**
 * The default suggestions mean that the dictionary has answered with nothing; waiting for it must
 * be asked for with null. The actions are empty, so only entries that manage with the editor alone
 * can be run.
 */
const items = (request: Partial<ContextMenuRequest> = {}, suggestions: string[] | null = []) =>
  menuItems({ editor, actions: {} } as unknown as EditorContext, { x: 0, y: 0, ...request }, suggestions)
const labels = (...given: Parameters<typeof items>) =>
  items(...given).map(item => (item.kind === 'line' ? '-' : item.label))

test('spelling stands above the clipboard, and a suggestion replaces the word', () => {
  open(p({ type: 'text', text: 'a mispeling' }))
  select(editor, 3)
  // Text starts at position 1 in the paragraph, so 'a ' takes 1 to 3 and the nine letters of the
  // word end at 12.
  const spell = { word: 'mispeling', at: { from: 3, to: 12 } }
  expect(labels({ spell }, null).slice(0, 4)).toEqual(['…', 'تجاهل الكل', 'إضافة إلى القاموس', '-'])
  expect(labels({ spell })[0]).toBe('لا توجد اقتراحات')
  const [first] = items({ spell }, ['misspelling', 'b', 'c', 'd', 'e', 'f', 'g'])
  // Seven suggestions are cut to six, which puts the next entry at index 6.
  expect(labels({ spell }, ['1', '2', '3', '4', '5', '6', '7']).indexOf('تجاهل الكل')).toBe(6)
  if (first.kind === 'command') first.run()
  expect(editor.getText()).toBe('a misspelling')
})

test('a document that is only read offers copying', () => {
  open(p({ type: 'text', text: 'words' }))
  select(editor, 1, 4)
  editor.setEditable(false)
  const found = items({ spell: { word: 'x', at: { from: 1, to: 2 } } })
  // Matching an array also checks its length: the spelling entries are absent although the request
  // names a word.
  expect(found).toMatchObject([
    { label: 'قص', disabled: true },
    { label: 'نسخ', disabled: false },
  ])
})

test('a selected picture offers the ways that text runs around it', () => {
  open(p(PICTURE), { type: 'blockquote', content: [p(PICTURE)] })
  // Positions count node borders. The first picture is at 1 and its paragraph ends at 3; the quote
  // opens at 3, its paragraph at 4, and the second picture is at 5.
  const pick = (pos: number) => {
    const { doc, tr } = editor.state
    editor.view.dispatch(tr.setSelection(NodeSelection.create(doc, pos)))
  }
  pick(1)
  // The heading and seven ways. Inside the quote, only staying in line with the text remains.
  expect(labels({ layoutOnly: true })).toHaveLength(8)
  expect(items({ layoutOnly: true })[1]).toMatchObject({ label: 'مع النص', checked: true })
  pick(5)
  expect(labels({ layoutOnly: true })).toEqual(['التفاف النص', 'مع النص'])
  // A text cursor selects no picture, so a request for the layout alone finds nothing.
  select(editor, 1)
  expect(labels({ layoutOnly: true })).toEqual([])
})
