// @vitest-environment happy-dom
import type { Editor } from '@tiptap/core'
import { expect, onTestFinished, test } from 'vitest'
import type { EditorActions } from '../../actions'
import { cleanColumns, DEFAULT_LAYOUT, type DocLayout, presetColumns } from '../../pageLayout'
import { resolveAll } from '../../review'
import type { NodeJson } from '../../schema'
import { merge, openClient, openEditor } from '../../testing/clients'
import { select, type } from '../../testing/edits'
import { paragraph, placeOf } from '../../testing/plainEditor'
import { HyphenWalk } from './hyphenWalk'
import { boundAt, marginRows, writeLastMargins } from './margins'
import { applyColumns, breakAtCursor, type ColumnTarget } from './sections'

/**
 * The break's attribute holds its columns as JSON text, the same form that `applyColumns` writes
 * and compares.
 */
const THREE = { type: 'sectionBreak', attrs: { columns: JSON.stringify(presetColumns('three', 600)) } }

/**
 * Registered right after opening, so the editor is destroyed even when an expectation fails.
 */
function open(...content: NodeJson[]): Editor {
  const editor = openEditor({ type: 'doc', content })
  onTestFinished(() => editor.destroy())
  return editor
}

/** Blocks by their text, section breaks by their number of columns, other breaks as "|". */
const sketch = ({ state }: Editor) =>
  state.doc.children
    .map(({ type, attrs, textContent, isTextblock }) =>
      type.name === 'sectionBreak'
        ? cleanColumns(attrs.columns).count
        : isTextblock
          ? textContent || '_'
          : '|',
    )
    .join(' ')

// Each row gives the target, the text where the selection starts, where it ends, the expected
// sketch and the column count left in the settings. All start from "a b 3 c d" with one column in
// the settings. From a to "before b", a break of 2 goes in behind a, and none before it, as
// nothing stands there. Forward from d, a break of 1 closes off c and the settings take the 2.
test.each<[ColumnTarget, string, string, string, number]>([
  ['section', 'b', '', 'a b 2 c d', 1],
  ['section', 'c', '', 'a b 3 c d', 2],
  ['section', 'b', 'c', 'a 3 b 3 c 2 d', 1],
  ['section', 'a', 'b', 'a b 2 c d', 1],
  ['section', 'c', 'd', 'a b 3 c d', 2],
  ['section', 'a', 'before b', 'a 2 b 3 c d', 1],
  ['section', 'b', 'before c', 'a 3 b 2 c d', 1],
  ['forward', 'a', '', 'a b 2 c d', 2],
  ['forward', 'b', '', 'a 3 b 2 c d', 2],
  ['forward', 'd', '', 'a b 3 c 1 d', 2],
  ['doc', 'c', '', 'a b 2 c d', 2],
])('two columns for "%s" from %s to %j', (to, from, end, blocks, last) => {
  const editor = open(paragraph('a'), paragraph('b'), THREE, paragraph('c'), paragraph('d'))
  const isBefore = end.startsWith('before ')
  // The last letter of the end names the block, for "c" and "before c" alike. "before" stops in
  // front of that letter, so the selection reaches into the block without covering any of its
  // text. An empty end stays empty and leaves a caret.
  const selectedTo = end && placeOf(editor, end.at(-1)!) + (isBefore ? 0 : 1)
  select(editor, placeOf(editor, from), selectedTo || undefined)
  const layout = { ...DEFAULT_LAYOUT }
  // Changes the copy made above, so the shared default stays as it is for the other rows and the
  // result can be read from `layout`.
  const setLayout = (patch: Partial<DocLayout>) => void Object.assign(layout, patch)
  applyColumns(editor, { layout, setLayout }, presetColumns('two', 600), to)
  expect([sketch(editor), layout.columns.count]).toEqual([blocks, last])
})

test('columns are no tracked change: rejecting all leaves every text in its own', () => {
  const editor = open(paragraph('a'), paragraph('b'))
  Object.assign(editor.storage.trackChanges, { enabled: true, author: 'A' })
  // Selecting b, the last text, sends the 2 to the settings and puts a break of 1 before it to
  // hold the columns of a.
  select(editor, placeOf(editor, 'b'), placeOf(editor, 'b') + 1)
  const layout = { ...DEFAULT_LAYOUT }
  const setLayout = (patch: Partial<DocLayout>) => void Object.assign(layout, patch)
  applyColumns(editor, { layout, setLayout }, presetColumns('two', 600), 'section')
  resolveAll(editor, false)
  // Had the break been tracked, rejecting would remove it, and a would fall into the two columns
  // of the settings.
  expect([sketch(editor), layout.columns.count]).toEqual(['a 1 b', 2])
})

// In a paragraph "ab", 1 is before the a, 2 between the letters and 3 behind the b. At 1 the break
// goes in front of the block, at 2 the paragraph is split, and at 3 a new line is made below for
// the typing.
test.each([
  [1, '| xab'],
  [2, 'a | xb'],
  [3, 'ab | x'],
])('a break at %i, and typing on', (caret, blocks) => {
  const editor = open(paragraph('ab'))
  select(editor, caret)
  breakAtCursor(editor, { type: 'columnBreak' })
  type(editor, 'x')
  expect(sketch(editor)).toBe(blocks)
})

test('a list goes on behind a break, and typing on', () => {
  const items = ['a', 'b'].map(word => ({ type: 'listItem', content: [paragraph(word)] }))
  const editor = open({ type: 'bulletList', content: items })
  select(editor, placeOf(editor, 'a') + 1)
  breakAtCursor(editor, { type: 'columnBreak' })
  type(editor, 'x')
  const blocks = editor.state.doc.children.map(({ type, textContent }) => type.name + textContent)
  // Only the first three blocks matter: the list is cut in two, and the x lands at the start of
  // the second half.
  expect(blocks.slice(0, 3)).toEqual(['bulletLista', 'columnBreak', 'bulletListxb'])
})

test('hyphens land in their words while another device writes, and a changed word is passed over', () => {
  const [here, there] = [openClient('a'), openClient('b')]
  onTestFinished(() => [here, there].forEach(client => void client.close()))
  const content = ['window', 'paper', 'wonderful'].map(word => paragraph(word))
  here.editor.commands.setContent({ type: 'doc', content })
  merge([here, there])
  // Created after the merge, because candidates keep their positions in the document as it is at
  // this moment.
  const walk = new HyphenWalk(here.editor, true)
  // `follow` returns the function that stops it, which is what runs when the test ends.
  onTestFinished(walk.follow(() => undefined))
  const [window, , wonderful] = walk.candidates

  walk.hyphenate(window, 3)
  select(there.editor, placeOf(there.editor, 'paper') + 5)
  type(there.editor, 'back')
  select(there.editor, placeOf(there.editor, 'wonderful'))
  type(there.editor, 'so ')
  merge([here, there])
  // "paper" has become "paperback". The letter that now touches it makes it another word, so the
  // walk goes on to index 2.
  expect(walk.next(1)).toBe(2)
  // "wonderful" began at 16. One soft hyphen, "back" and "so " move it by 1 + 4 + 3 to 24, so its
  // hyphen goes in at 30.
  walk.hyphenate(wonderful, 6)
  expect(sketch(here.editor)).toBe('win\u00addow paperback so wonder\u00adful')
})

test.each([
  ['كتاب', 'rtl', 'marginRight', 'marginLeft'],
  ['book', 'ltr', 'marginLeft', 'marginRight'],
] as const)(
  'a book that begins with "%s" has its inside margin where it is bound',
  (word, side, inside, outside) => {
    const layout = { ...DEFAULT_LAYOUT }
    const setLayout = (patch: Partial<DocLayout>) => void Object.assign(layout, patch)
    // `marginRows` reads only these three of the actions, hence the cast.
    const actions = { layout, setLayout, userId: 'writer' } as unknown as EditorActions
    const pick = (label: string) => {
      // The rows are built anew for every pick, so the second one sees the margins that were
      // stored in between.
      const row = marginRows({ editor: open(paragraph(word)), actions }).find(one => one.label === label)!
      row.run?.()
      return row.hint
    }
    // The hint names the inside margin first in both directions, as it is written from the
    // gallery's margins before they are turned: 120 px are 3.18 cm and 96 px are 2.54.
    expect(pick('معكوسة')).toMatch(/3.18.*2.54/)
    expect([layout[inside], layout[outside]]).toEqual([120, 96])
    // Turned back before storing, because the stored margins keep the inside one on the left, like
    // the gallery. Picking the row turns them again for a document that reads from the right.
    writeLastMargins('writer', boundAt(side, { ...layout, [inside]: 90, [outside]: 60 }))
    expect(pick('آخر إعداد مخصص')).toMatch(/2.38.*1.6/)
    expect([layout[inside], layout[outside]]).toEqual([90, 60])
  },
)
