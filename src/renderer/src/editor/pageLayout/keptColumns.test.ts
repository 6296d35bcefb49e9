// @vitest-environment happy-dom
import type { Editor } from '@tiptap/core'
import { Slice } from '@tiptap/pm/model'
import { expect, onTestFinished, test } from 'vitest'
import { withoutSelection } from '../input/clipboard'
import { resolveAll } from '../review'
import type { NodeJson } from '../schema'
import { openEditor } from '../testing/clients'
import { cut, select } from '../testing/edits'
import { paragraph, placeOf } from '../testing/plainEditor'
import { KeptColumns } from './keptColumns'
import { cleanColumns, DEFAULT_LAYOUT, presetColumns } from './model'

const breakAfter = (preset: 'one' | 'two') => ({
  type: 'sectionBreak',
  attrs: { kind: 'continuous', columns: JSON.stringify(presetColumns(preset, 600)) },
})

/** The text is in one column but for "c" and "d". */
const THESIS = [
  paragraph('a'),
  paragraph('b'),
  breakAfter('one'),
  paragraph('c'),
  paragraph('d'),
  breakAfter('two'),
  paragraph('e'),
  paragraph('f'),
]

function open(content: NodeJson[], last: 'one' | 'two' = 'one'): Editor {
  const getLayout = () => ({ ...DEFAULT_LAYOUT, columns: presetColumns(last, 600) })
  const editor = openEditor({ type: 'doc', content }, [KeptColumns.configure({ getLayout })])
  onTestFinished(() => editor.destroy())
  return editor
}

/** Each text with the number of its columns. */
function columns({ state }: Editor): string {
  let count = 1
  const found: string[] = []
  for (const node of state.doc.children.toReversed()) {
    if (node.type.name === 'sectionBreak') count = cleanColumns(node.attrs.columns).count
    else if (node.textContent) found.unshift(node.textContent + count)
  }
  return found.join(' ')
}

test.each([
  ['b', 'c', 'a', 'b1 a1 c2 d2 e1 f1'],
  ['c', 'e', 'b', 'a1 c2 d2 b1 e1 f1'],
  ['d', 'f', 'b', 'a1 d2 e1 b1 c2 f1'],
])('cut from %s to %s and pasted before %s, all texts keep their columns', (from, to, before, found) => {
  const editor = open(THESIS)
  const paste = cut(editor, placeOf(editor, from), placeOf(editor, to))
  paste(placeOf(editor, before))
  expect(columns(editor)).toBe(found)
})

test('a chapter that is deleted with the break behind it leaves the one before as it was', () => {
  const editor = open(THESIS)
  select(editor, placeOf(editor, 'b'), placeOf(editor, 'c'))
  editor.commands.deleteSelection()
  expect(columns(editor)).toBe('a1 c2 d2 e1 f1')
})

test('a tracked move that is rejected leaves no break behind', () => {
  const editor = open(THESIS)
  Object.assign(editor.storage.trackChanges, { enabled: true, author: 'A' })
  const paste = cut(editor, placeOf(editor, 'c'), placeOf(editor, 'e'))
  paste(placeOf(editor, 'b'))
  expect(columns(editor)).toBe('a1 c2 d2 b1 c2 d2 e1 f1')
  resolveAll(editor, false)
  expect(editor.state.doc.childCount).toBe(THESIS.length)
  expect(columns(editor)).toBe('a1 b1 c2 d2 e1 f1')
})

test('a break that is cut alone gives its text the columns of what follows', () => {
  const editor = open(THESIS)
  const at = placeOf(editor, 'b') + 2
  editor.commands.setNodeSelection(at)
  editor.view.dispatch(withoutSelection(editor.state))
  expect(columns(editor)).toBe('a2 b2 c2 d2 e1 f1')
})

test('an article in two columns that is copied whole keeps them in a text of one column', () => {
  const article = open(
    [paragraph('x'), breakAfter('two'), paragraph('y'), breakAfter('one'), paragraph('z')],
    'two',
  )
  article.commands.selectAll()
  let slice = article.state.selection.content()
  article.view.someProp('transformCopied', change => {
    slice = change(slice, article.view)
  })
  const editor = open([paragraph('a'), paragraph('b')])
  select(editor, placeOf(editor, 'b'))
  const pasted = Slice.fromJSON(editor.schema, slice.toJSON())
  editor.view.dispatch(editor.state.tr.replaceSelection(pasted).setMeta('uiEvent', 'paste'))
  expect(columns(editor)).toBe('a1 x2 y1 z2 b1')
})
