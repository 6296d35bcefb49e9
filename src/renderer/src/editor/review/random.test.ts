// @vitest-environment happy-dom
// Random edits with tracking on: rejecting them all gives the old text, accepting them all gives the new one.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { type Selection, TextSelection } from '@tiptap/pm/state'
import { CellSelection } from '@tiptap/pm/tables'
import { expect, test } from 'vitest'
import type { DocumentJson, NodeJson } from '../schema'
import { openEditor, randomNumbers } from '../testing/clients'
import { cut, press, type } from '../testing/edits'
import { collectRevisions, resolveInto } from '.'

/**
 * Drives real editors through seeded random edits with change tracking on and checks what
 * resolving the revisions yields. One test compares the rejected document with the starting one
 * after each step, by block structure and text. The other runs the same edit in a second editor
 * without tracking, which is reset to the tracked editor's accepted document before each step, and
 * compares lines and caret. Resolving happens on transactions that are not dispatched, so
 * revisions pile up in the tracked editor from step to step.
 */
const p = (text: string): NodeJson => ({ type: 'paragraph', content: [{ type: 'text', text }] })
const cell = (text: string, attrs = {}): NodeJson => ({ type: 'tableCell', attrs, content: [p(text)] })
const row = (...content: NodeJson[]): NodeJson => ({ type: 'tableRow', content })
const item = (...content: NodeJson[]): NodeJson => ({ type: 'listItem', content })
/**
 * The table is three columns wide: 'top' covers two columns and 'side' reaches down into the
 * second row, which therefore holds only two cells of its own. Row and column edits thus meet
 * merged cells.
 */
const START: DocumentJson = {
  type: 'doc',
  content: [
    { type: 'heading', attrs: { level: 2 }, content: [{ type: 'text', text: 'Heading' }] },
    p('alpha beta gamma'),
    {
      type: 'table',
      content: [
        row(cell('top', { colspan: 2 }), cell('side', { rowspan: 2 })),
        row(cell('m1'), cell('m2')),
        row(cell('l1'), cell('l2'), cell('l3')),
      ],
    },
    {
      type: 'bulletList',
      content: [
        item(p('one')),
        item(p('two'), { type: 'bulletList', content: [item(p('nested'))] }),
        item(p('three')),
      ],
    },
    { type: 'codeBlock', content: [{ type: 'text', text: 'code line' }] },
    { type: 'textBox', content: [p('boxed')] },
    { type: 'horizontalRule' },
    p('omega'),
    { type: 'sectionBreak', attrs: { kind: 'continuous' } },
    p('two columns'),
    { type: 'columnBreak' },
    p('second column'),
    { type: 'sectionBreak', attrs: { kind: 'continuous', columns: '{"count":2}' } },
    { type: 'tableOfContents' },
    p('end'),
  ],
}

/** The document's shape and text, without looks. */
const shapeOf = (node: PmNode): unknown => {
  // Marks and attributes drop out here, so a changed heading level or colspan does not count as a
  // difference. The first block gives 'heading Heading'.
  if (node.isTextblock) return `${node.type.name} ${node.textContent}`
  if (node.isLeaf) return node.type.name
  const shapes = node.children.map(shapeOf)
  // The editor keeps an empty line at the end of every document.
  if (node.type.name === 'doc' && shapes.at(-1) === 'paragraph ') shapes.pop()
  return [node.type.name, ...shapes]
}
/**
 * Empty text blocks and the kind of block are left out, so two documents count as equal when their
 * non-empty lines agree in order.
 */
const linesOf = (doc: PmNode) => {
  const lines: string[] = []
  doc.descendants(node => {
    if (node.isTextblock && node.textContent) lines.push(node.textContent)
    return !node.isTextblock
  })
  return lines
}
/**
 * No separator is put between blocks, so the end of one line and the start of the next give the
 * same string.
 */
const textUpTo = (doc: PmNode, pos: number) => doc.textBetween(0, pos)
/**
 * Each call starts a new transaction from the current state and leaves the editor as it is. Its
 * mapping leads from the tracked document into the resolved one.
 */
const resolved = (editor: Editor, accept: boolean) => resolveInto(editor.state.tr, accept, () => true)

const EDITS: Record<string, (editor: Editor, random: () => number) => unknown> = {
  type: editor => type(editor, 'xy'),
  delete: editor => editor.commands.deleteSelection(),
  // At the start of a text block the key is not pressed, and the step passes without an edit;
  // Delete does the same at the end of one.
  Backspace: editor => editor.state.selection.$from.parentOffset && press(editor, 'Backspace'),
  Delete: editor =>
    editor.state.selection.$to.pos < editor.state.selection.$to.end() && press(editor, 'Delete'),
  Enter: editor => press(editor, 'Enter'),
  bold: editor => editor.commands.toggleBold(),
  table: editor => editor.commands.insertTable({ rows: 2, cols: 2 }),
  box: editor => editor.commands.insertContent({ type: 'textBox', content: [p('new box')] }),
  addRow: editor => editor.commands.addRowAfter(),
  addColumn: editor => editor.commands.addColumnAfter(),
  deleteRow: editor => editor.commands.deleteRow(),
  deleteColumn: editor => editor.commands.deleteColumn(),
  pageBreak: editor => editor.commands.insertPageBreak(),
  move: (editor, random) => {
    const { from, to } = editor.state.selection
    // The target is a position in the document before the cut, and it is drawn even if the move is
    // then skipped.
    const target = Math.floor(random() * editor.state.doc.content.size)
    // Cells pasted over a merged one split it, and that just happens, as merging does.
    if (editor.state.selection.content().content.firstChild?.type.name === 'tableRow') return
    cut(editor, from, to)(target)
  },
}

/**
 * The order of the draws is part of the result: an additional call to random changes every later
 * choice for the same seed.
 */
function randomSelection({ state: { doc } }: Editor, random: () => number): Selection {
  const cells: number[] = []
  doc.descendants((node, pos) => {
    if (node.type.name === 'tableCell') cells.push(pos)
  })
  // With no table cell left this gives undefined, which inOneTable tests before a position is
  // resolved.
  const cellAt = () => cells[Math.floor(random() * cells.length)]
  const [one, other] = [cellAt(), cellAt()]
  const inOneTable = one !== undefined && doc.resolve(one).node(1) === doc.resolve(other).node(1)
  // Depth 2 before a cell means document, table, row: only cells of a top-level table qualify, not
  // those of a table inside a box or another cell.
  if (random() < 0.3 && inOneTable && doc.resolve(one).depth === 2 && doc.resolve(other).depth === 2) {
    return CellSelection.create(doc, one, other)
  }
  const from = doc.resolve(Math.floor(random() * doc.content.size))
  // A random position may lie between blocks, so the ends are moved to places where text can
  // stand. About six in ten of these selections are asked for as a caret.
  return TextSelection.between(
    from,
    random() < 0.6 ? from : doc.resolve(Math.floor(random() * doc.content.size)),
  )
}

test.each(Array.from({ length: 40 }, (_, i) => i + 1))(
  'rejecting everything gives the old document (%i)',
  seed => {
    const random = randomNumbers(seed)
    const editor = openEditor(START)
    Object.assign(editor.storage.trackChanges, { enabled: true, author: 'A' })
    // Taken once, before the first edit: after eight steps, rejecting must still lead all the way
    // back to this.
    const before = shapeOf(editor.state.doc)
    const log: string[] = []
    const names = Object.keys(EDITS)
    for (let step = 0; step < 8; step++) {
      const name = names[Math.floor(random() * names.length)]
      editor.view.dispatch(editor.state.tr.setSelection(randomSelection(editor, random)))
      // The log becomes the failure message, so a failing seed shows its edits and the selections
      // they started from.
      log.push(`${name} ${editor.state.selection.from} ${editor.state.selection.to}`)
      EDITS[name](editor, random)
      const [accepted, rejected] = [resolved(editor, true).doc, resolved(editor, false).doc]
      expect(shapeOf(rejected), log.join(', ')).toEqual(before)
      // Throws if a node's content breaks the schema, which the shape comparison alone would not
      // show.
      for (const doc of [editor.state.doc, accepted, rejected]) doc.check()
      expect([collectRevisions(accepted), collectRevisions(rejected)], log.join(', ')).toEqual([[], []])
    }
    editor.destroy()
  },
)

/** Two boxes or cells that a selection reaches across are merged differently when nothing is kept. */
function boxAt(doc: PmNode, pos: number): number {
  const $pos = doc.resolve(pos)
  // Climbs to the nearest isolating ancestor and gives the position before it, or 0 if there is
  // none. Two positions in the same cell therefore give equal numbers.
  let { depth } = $pos
  while (depth > 0 && !$pos.node(depth).type.spec.isolating) depth--
  return depth && $pos.before(depth)
}

test.each(Array.from({ length: 40 }, (_, i) => i + 1))(
  'accepting everything gives the new text (%i)',
  seed => {
    const random = randomNumbers(seed)
    // A code block has no paragraph mark that could be revised: what is joined with it stays a line of its own.
    const start = START
    const [tracked, plain] = [openEditor(start), openEditor(start)]
    Object.assign(tracked.storage.trackChanges, { enabled: true, author: 'A' })
    const log: string[] = []
    for (let step = 0; step < 8; step++) {
      const { doc } = tracked.state
      const accepted = resolved(tracked, true)
      // Each editor has its own schema instance, and nodes of one cannot be put into the other,
      // hence the way through JSON.
      const { content } = plain.schema.nodeFromJSON(accepted.doc.toJSON())
      plain.view.dispatch(plain.state.tr.replaceWith(0, plain.state.doc.content.size, content))
      // Only places that both documents have: not inside what is deleted already.
      const places: number[] = []
      for (let i = 0; i < 200 && places.length < 2; i++) {
        const { from } = TextSelection.near(doc.resolve(Math.floor(random() * doc.content.size)))
        // Content deleted on either side would make the place ambiguous in the accepted document,
        // so such a place is drawn again, up to 200 tries for both.
        const result = accepted.mapping.mapResult(from)
        if (!result.deletedBefore && !result.deletedAfter) places.push(from)
      }
      if (places.length < 2) break
      const [from, to] = random() < 0.5 ? [places[0], places[0]] : places.sort((a, b) => a - b)
      // The ends of a range lean inwards, so that what was dropped or put in at its edges stays
      // outside. A caret maps both ends the same way, or they could come apart.
      const [plainFrom, plainTo] = [
        accepted.mapping.map(from, 1),
        accepted.mapping.map(to, from === to ? 1 : -1),
      ]
      // Checked in both documents, since accepting can change which box a position falls in. The
      // step is skipped, not the seed.
      if (
        boxAt(doc, from) !== boxAt(doc, to) ||
        boxAt(plain.state.doc, plainFrom) !== boxAt(plain.state.doc, plainTo)
      )
        continue
      const name = ['type', 'delete', 'Enter'][Math.floor(random() * 3)]
      log.push(`${name} ${from} ${to}`)
      tracked.commands.setTextSelection({ from, to })
      plain.commands.setTextSelection({ from: plainFrom, to: plainTo })
      EDITS[name](tracked, random)
      EDITS[name](plain, random)
      const { doc: result, mapping } = resolved(tracked, true)
      expect(linesOf(result), log.join(', ')).toEqual(linesOf(plain.state.doc))
      // The caret is compared by the text before it, not by its position, as the two documents may
      // differ in empty lines.
      const caret = mapping.map(tracked.state.selection.head)
      expect(textUpTo(result, caret), log.join(', ')).toBe(
        textUpTo(plain.state.doc, plain.state.selection.head),
      )
    }
    tracked.destroy()
    plain.destroy()
  },
)
