// @vitest-environment happy-dom
import type { Editor } from '@tiptap/core'
import { TextSelection } from '@tiptap/pm/state'
import { afterEach, expect, test } from 'vitest'
import type { NodeJson } from '../schema'
import { applyNamedStyle, currentStyleId } from '../styles'
import { closeEditors, openEditor, paragraph } from '../testing/editors'
import { setOutlineLevel } from '../view/sections'

afterEach(closeEditors)

const item = (text: string): NodeJson => ({ type: 'listItem', content: [paragraph(text)] })
const cell = (text: string): NodeJson => ({ type: 'tableCell', content: [paragraph(text)] })
/**
 * The texts must differ, since `lines` keys by them. The two empty paragraphs are the third and
 * the tenth line, counted from zero, which is why the cases call them "2" and "9".
 */
const DOC: NodeJson[] = [
  paragraph('One'),
  paragraph({ type: 'bookmark', attrs: { name: '_Ref1' } }, 'Two'),
  paragraph(),
  paragraph('Three'),
  { type: 'bulletList', content: [item('Four'), item('Five')] },
  { type: 'table', content: [{ type: 'tableRow', content: [cell('Six'), cell('Seven')] }] },
  paragraph('Eight'),
  paragraph(),
]

/** Every line by its words, or its number where it has none, with all that it and the blocks around it have. */
function lines({ state: { doc } }: Editor): Map<string, string> {
  const found = new Map<string, string>()
  doc.descendants(({ type, attrs, isTextblock, textContent }, pos) => {
    // Only the names of outer blocks go in, without the direct parent: none for a top-level line,
    // `doc` and `bulletList` for "Four". Wrapping a line in a list or quotation therefore changes
    // its entry even if its own attributes stay.
    const $pos = doc.resolve(pos)
    const around = Array.from({ length: $pos.depth }, (_, depth) => $pos.node(depth).type.name)
    // Each line adds one entry, so the size so far is the index of an empty line. The map keeps
    // document order, on which `placeOf` relies.
    if (isTextblock) found.set(textContent || `${found.size}`, JSON.stringify([around, type.name, attrs]))
  })
  return found
}

/** "Two|" is the end of that line, "|Two" its start, "^Two" the start behind its bookmark. */
function placeOf(editor: Editor, mark: string): number {
  const index = [...lines(editor).keys()].indexOf(mark.replace(/[|^]/, ''))
  const places: number[] = []
  editor.state.doc.descendants((node, pos) => {
    // "One" opens the document at 0 and has size 5: its start is 1, just inside the paragraph, and
    // its end is 4, just before the closing boundary.
    if (node.isTextblock) places.push(mark.endsWith('|') ? pos + node.nodeSize - 1 : pos + 1)
  })
  return places[index] + (mark.startsWith('^') ? 1 : 0)
}

const ANYWHERE: Record<string, (editor: Editor) => unknown> = {
  alignment: ({ commands }) => commands.setTextAlign('center'),
  shading: ({ commands }) => commands.setBlockAttr({ shading: '#ffff00' }),
  'a style': editor => applyNamedStyle(editor, 'h3'),
}
/**
 * Kept apart because numbering skips an empty line between others, while the looks in `TEXT` reach
 * it. An empty line selected alone does get a number.
 */
const NUMBERS: typeof ANYWHERE = {
  numbers: ({ commands }) => commands.toggleOrderedList(),
  'a list style': ({ commands }) => commands.setListStyle('orderedList', 'roman'),
}
const TEXT: typeof ANYWHERE = {
  ...ANYWHERE,
  'a quotation': ({ commands }) => commands.toggleBlockquote(),
  'an indent': ({ commands }) => commands.changeIndent(48),
  'an outline level': editor => setOutlineLevel(editor, 2),
}
const OUTSIDE_LISTS = { ...TEXT, ...NUMBERS }
/**
 * The items are in a bullet list already, so this toggle takes the selected one out of it.
 */
const IN_LISTS: typeof ANYWHERE = {
  ...ANYWHERE,
  'no bullets': ({ commands }) => commands.toggleBulletList(),
}

// A line that the selection merely touches, at its end or before its first letter, must stay as it
// was. A bookmark alone in the selection does not count as words either, hence "^Two".
test.each<[string, string, string, string[], typeof ANYWHERE]>([
  ['one line, up to the next', '|One', '^Two', ['One'], OUTSIDE_LISTS],
  ['one line, backwards', '|Two', '|One', ['One'], OUTSIDE_LISTS],
  ['one line, from the end of the one above', 'One|', 'Two|', ['Two'], OUTSIDE_LISTS],
  ['one line, up to an empty one', '^Two', '|2', ['Two'], OUTSIDE_LISTS],
  ['an empty line', '|2', '|Three', ['2'], OUTSIDE_LISTS],
  ['an empty line between others', '|One', '|Three', ['One', 'Two', '2'], TEXT],
  ['lines above an empty one', '|One', '|Three', ['One', 'Two'], NUMBERS],
  ['the end of a line alone', 'One|', '|Two', ['One'], OUTSIDE_LISTS],
  ['a caret in an empty line', '|2', '|2', ['2'], OUTSIDE_LISTS],
  ['the last line with words', '|Eight', '|9', ['Eight'], OUTSIDE_LISTS],
  ['a line above a list', '|Three', '|Four', ['Three'], OUTSIDE_LISTS],
  ['an item', '|Four', '|Five', ['Four'], IN_LISTS],
  ['an item and a table', '|Five', '|Eight', ['Five', 'Six', 'Seven'], ANYWHERE],
])('of %s, only what is highlighted gets a look', (_name, anchor, head, expected, commands) => {
  for (const [name, run] of Object.entries(commands)) {
    // A new document for every command, so that no look is left over from the one before.
    const editor = openEditor(DOC)
    const { doc, tr } = editor.state
    const ends = [anchor, head].map(mark => placeOf(editor, mark))
    editor.view.dispatch(tr.setSelection(TextSelection.create(doc, ends[0], ends[1])))
    const before = lines(editor)
    const { $anchor, $head } = editor.state.selection
    run(editor)
    const changed = [...lines(editor)].filter(([line, looks]) => before.get(line) !== looks)
    // The command's name stands on both sides so that a failure shows which one it was.
    expect([name, ...changed.map(([line]) => line)]).toEqual([name, ...expected])
    // The next key finds the same selection.
    const { selection } = editor.state
    // Compared by text, as wrapping a line in a list or quotation shifts the positions.
    expect([selection.$anchor.parent.textContent, selection.$head.parent.textContent]).toEqual([
      $anchor.parent.textContent,
      $head.parent.textContent,
    ])
    if (name === 'a style') expect(currentStyleId(editor)).toBe('h3')
  }
})
