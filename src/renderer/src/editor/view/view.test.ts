// @vitest-environment happy-dom
import type { Editor } from '@tiptap/core'
import { expect, test } from 'vitest'
import { press } from '../testing/edits'
import { openEditor, placeOf } from '../testing/plainEditor'
import {
  expandCollapse,
  goTo,
  headingsOf,
  moveOutline,
  moveSection,
  outlineState,
  setOutline,
  setOutlineLevel,
  showSyllables,
  viewExtensions,
} from './index'

/** "1 Title" is a heading of level 1, "text" is body text. */
function outlineOf(...lines: string[]): Editor {
  const html = lines.map(line => {
    const [, level, text] = /^(?:(\d) )?(.*)$/.exec(line)!
    return level ? `<h${level}>${text}</h${level}>` : `<p>${text}</p>`
  })
  const editor = openEditor(html.join(''), viewExtensions)
  setOutline(editor, { on: true })
  return editor
}

/** Without the empty paragraph that a document which ends in a heading is given. */
const lines = (editor: Editor) =>
  editor.state.doc.children
    .filter(({ textContent }) => textContent)
    .map(({ type, attrs, textContent }) =>
      type.name === 'heading' ? `${attrs.level} ${textContent}` : textContent,
    )

function caretIn(editor: Editor, text: string, to = text) {
  editor.commands.setTextSelection({ from: placeOf(editor, text), to: placeOf(editor, to) + 1 })
}

function collapse(editor: Editor, text: string) {
  caretIn(editor, text)
  expandCollapse(editor, true)
}

const blocks = (editor: Editor) => Array.from(editor.view.dom.querySelectorAll<HTMLElement>('.ol-block'))
const hidden = (editor: Editor) =>
  blocks(editor)
    .filter(block => block.classList.contains('ol-hidden'))
    .map(block => block.textContent)

test('blocks are indented by level, and what lies under a collapsed heading is hidden', () => {
  const editor = outlineOf('1 A', 'a', '2 B', 'b', '1 C', 'c')
  expect(blocks(editor).map(block => block.style.getPropertyValue('--ol-indent').trim())).toEqual([
    '0',
    '1',
    '1',
    '2',
    '0',
    '1',
  ])
  expect(editor.view.dom.querySelectorAll('.ol-sym-parent')).toHaveLength(3)
  collapse(editor, 'A')
  expect(hidden(editor)).toEqual(['a', 'B', 'b'])
  editor.commands.insertContentAt(0, '<p>above</p>')
  expect(hidden(editor)).toEqual(['a', 'B', 'b'])
  const symbol = editor.view.dom.querySelector<HTMLElement>('.ol-collapsed .ol-symbol')!
  expect(symbol.dataset.pos).toBe(String(headingsOf(editor.state.doc)[0].pos))
  symbol.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, cancelable: true }))
  expect(hidden(editor)).toEqual([])
  setOutline(editor, { showLevel: 1 })
  expect(hidden(editor)).toEqual(['above', 'a', 'B', 'b', 'c'])
  setOutline(editor, { on: false })
  expect(blocks(editor)).toEqual([])
})

test('a collapsed heading takes the headings under it along when its level changes', () => {
  const editor = outlineOf('3 A', '4 B', 'text', '6 C', '1 D')
  collapse(editor, 'A')
  setOutlineLevel(editor, level => level - 1)
  expect(lines(editor)).toEqual(['2 A', '3 B', 'text', '5 C', '1 D'])
  setOutlineLevel(editor, 0)
  expect(lines(editor)).toEqual(['A', '3 B', 'text', '5 C', '1 D'])
  expect(outlineState(editor).collapsed).toEqual([])
  editor.commands.selectAll()
  setOutlineLevel(editor, level => (level ? Math.max(1, level - 1) : 6))
  expect(lines(editor)).toEqual(['6 A', '2 B', '6 text', '4 C', '1 D'])
})

test.each<[string, string[], string, string, boolean, string[]]>([
  ['a collapsed section moves whole', ['1 A', 'a', '1 B', 'b'], 'A', 'A', false, ['1 B', '1 A', 'a', 'b']],
  [
    'up past a collapsed section, not into it',
    ['1 A', '2 B', 'b', '1 C'],
    'A',
    'C',
    true,
    ['1 C', '1 A', '2 B', 'b'],
  ],
  ['down past a collapsed section', ['x', '1 A', 'a', '1 B'], 'A', 'x', false, ['1 A', 'a', 'x', '1 B']],
  ['not above the first block', ['1 A', 'a'], 'A', 'A', true, ['1 A', 'a']],
])('%s', (_name, before, collapsed, moved, up, after) => {
  const editor = outlineOf(...before)
  collapse(editor, collapsed)
  caretIn(editor, moved)
  moveOutline(editor, up)
  expect(lines(editor)).toEqual(after)
  const heading = headingsOf(editor.state.doc).find(({ text }) => text === collapsed)
  expect(outlineState(editor).collapsed).toEqual([heading?.pos])
  expect(editor.state.selection.$from.parent.textContent).toBe(moved)
})

test('what the shown levels leave out goes with its heading, and never moves or changes alone', () => {
  const editor = outlineOf('1 A', 'a', '2 B', 'b', '1 C', 'c')
  setOutline(editor, { showLevel: 1 })
  caretIn(editor, 'A')
  moveOutline(editor, false)
  const moved = ['1 C', 'c', '1 A', 'a', '2 B', 'b']
  expect(lines(editor)).toEqual(moved)
  caretIn(editor, 'b')
  moveOutline(editor, true)
  setOutlineLevel(editor, 1)
  expect(lines(editor)).toEqual(moved)
  caretIn(editor, 'A')
  moveOutline(editor, true)
  setOutlineLevel(editor, 2)
  expect(lines(editor)).toEqual(['2 A', 'a', '3 B', 'b', '1 C', 'c'])
})

test('text that becomes a heading in the outline has the size of its style', () => {
  const editor = outlineOf('<span style="font-size: 11pt; color: #ff0000">A</span>')
  caretIn(editor, 'A')
  setOutlineLevel(editor, 1)
  expect(editor.state.doc.firstChild!.firstChild!.marks[0].attrs).toMatchObject({
    fontSize: null,
    color: '#ff0000',
  })
})

test('a section is dropped before another heading, never into itself', () => {
  const editor = outlineOf('1 A', 'a', '2 B', '1 C', 'c')
  const [a, b, c] = headingsOf(editor.state.doc)
  moveSection(editor, a, b.pos)
  expect(lines(editor)).toEqual(['1 A', 'a', '2 B', '1 C', 'c'])
  moveSection(editor, c, a.pos)
  expect(lines(editor)).toEqual(['1 C', 'c', '1 A', 'a', '2 B'])
  expect(editor.state.selection.$from.parent.textContent).toBe('C')
  moveSection(editor, headingsOf(editor.state.doc)[0], null)
  expect(lines(editor)).toEqual(['1 A', 'a', '2 B', '1 C', 'c'])
  goTo(editor, editor.state.doc.content.size)
  expect(editor.state.selection.$from.parent.textContent).toBe('c')
})

test('the last section of a chapter leaves the next one its new page', () => {
  const [chapter, section] = [1, 2].map(level => (text: string) => ({
    type: 'heading',
    attrs: { level },
    content: [{ type: 'text', text }],
  }))
  const newPage = { type: 'pageBreak' }
  const next = [newPage, chapter('B'), section('c')]
  const content = [chapter('A'), section('a'), section('b'), ...next]
  const onePageEach = [chapter('A'), newPage, section('a'), newPage, section('b'), ...next]
  const moved = (heading: string, before: string, isUp = false, given = content) => {
    const editor = openEditor('', viewExtensions)
    editor.commands.setContent({ type: 'doc', content: given })
    const [from, to] = [heading, before].map(
      word => headingsOf(editor.state.doc).find(({ text }) => text === word)!,
    )
    if (isUp) {
      setOutline(editor, { on: true, collapsed: [to.pos, from.pos] })
      editor.commands.setTextSelection(from.pos + 1)
      moveOutline(editor, true)
    } else moveSection(editor, from, to.pos)
    return editor.state.doc.children.map(({ textContent }) => textContent || '|').join(' ')
  }
  expect(moved('b', 'c')).toMatch(/^A a \| B b c/)
  expect(moved('b', 'a')).toMatch(/^A b a \| B c/)
  expect(moved('b', 'B')).toMatch(/^A a b \| B c/)
  expect(moved('b', 'a', true)).toMatch(/^A b a \| B c/)
  expect(moved('b', 'a', false, onePageEach)).toMatch(/^A \| b \| a \| B c/)
  expect(moved('b', 'a', true, onePageEach)).toMatch(/^A \| b \| a \| B c/)
})

test('dots stand between the syllables of long English words, also of those just typed', () => {
  const editor = openEditor('<p>university the مدرسة</p>', viewExtensions)
  const syllables = () => editor.view.dom.textContent
  showSyllables(editor, true)
  expect(syllables()).toBe('uni·ver·si·ty the مدرسة')
  editor.commands.insertContentAt(1, 'computer ')
  expect(syllables()).toBe('com·put·er uni·ver·si·ty the مدرسة')
  expect(editor.getText()).not.toContain('·')
  showSyllables(editor, false)
  expect(syllables()).not.toContain('·')
})

test('behind a heading that hides its text, Enter begins the next heading, past that text', () => {
  const editor = outlineOf('1 A', 'a', '2 B', 'b', '1 C', 'c')
  const enter = (text: string, typed: string) => {
    editor.commands.setTextSelection(placeOf(editor, text) + text.length)
    press(editor, 'Enter')
    editor.commands.insertContent(typed)
  }
  collapse(editor, 'B')
  enter('B', 'new')
  expect(lines(editor)).toEqual(['1 A', 'a', '2 B', 'b', '2 new', '1 C', 'c'])
  setOutline(editor, { showLevel: 1 })
  enter('A', 'next')
  enter('C', 'last')
  expect(lines(editor).filter(line => /^1/.test(line))).toEqual(['1 A', '1 next', '1 C', '1 last'])
  expect(lines(editor).slice(-2)).toEqual(['c', '1 last'])
  setOutline(editor, { showLevel: 7, collapsed: [] })
  enter('A', 'seen')
  expect(lines(editor).slice(0, 3)).toEqual(['1 A', 'seen', 'a'])
})
