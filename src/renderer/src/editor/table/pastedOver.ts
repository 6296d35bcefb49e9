// Cells that are pasted over others write only what differs into them. So a list that is brought over again, with a figure
// corrected, leaves the rest alone, and what was said about a figure stays on the new one.
import { Fragment, type Mark, type Node as PmNode } from '@tiptap/pm/model'
import { Selection, type Transaction } from '@tiptap/pm/state'
import type { TableRect } from '@tiptap/pm/tables'
import { setAttrs } from '../schema/attrsStep'
import { cellsIn, type GridCell } from './commands/grid'
import { gridFrom } from './commands/widths'

/** A step for each cell of a long list would hold up the page. */
const MOST_STEPS = 500

const isComment = ({ type }: Mark) => type.name === 'comment'

/** As it is without the comments on it. */
const uncommented = (content: Fragment): Fragment =>
  Fragment.fromArray(
    content.content.map(node =>
      node.mark(node.marks.filter(mark => !isComment(mark))).copy(uncommented(node.content)),
    ),
  )

function commentsIn(node: PmNode): readonly Mark[] {
  let found: readonly Mark[] = []
  node.descendants(({ marks }) => {
    for (const mark of marks) if (isComment(mark)) found = mark.addToSet(found)
  })
  return found
}

const isSameSlot = (a: GridCell, b: GridCell) =>
  a.row === b.row &&
  a.col === b.col &&
  a.node.attrs.colspan === b.node.attrs.colspan &&
  a.node.attrs.rowspan === b.node.attrs.rowspan

/** Writes the cells that `pasted` has into those that stand there. False where these are not the same ones, as in a table that grows, or too many. */
function writeInto(tr: Transaction, before: TableRect, pasted: Transaction): boolean {
  const old = cellsIn(before)
  const made = cellsIn(gridFrom(pasted, before.tableStart))
  if (old.length !== made.length || !old.every((cell, i) => isSameSlot(cell, made[i]))) return false
  const differing = [...old.entries()].filter(
    ([i, { node }]) => !uncommented(node.content).eq(made[i].node.content),
  )
  if (differing.length > MOST_STEPS) return false
  for (const [i, { node, pos }] of differing.reverse()) {
    const { content } = made[i].node
    const [line, written] = [node.firstChild!, content.firstChild!]
    const isOneLine = node.childCount === 1 && content.childCount === 1 && line.isTextblock
    if (isOneLine && line.sameMarkup(written))
      tr.replaceWith(pos + 2, pos + 2 + line.content.size, written.content)
    else tr.replaceWith(pos + 1, pos + node.nodeSize - 1, content)
  }
  const written = cellsIn(gridFrom(tr, before.tableStart))
  setAttrs(
    tr,
    written.map((cell, i) => ({ ...cell, attrs: made[i].node.attrs })),
    ({ attrs }) => attrs,
  )
  return true
}

/** Comments whose words have gone stay on all that their cell says by now. */
function keepComments(tr: Transaction, before: TableRect): void {
  const commented = cellsIn(before).flatMap(cell => commentsIn(cell.node).map(mark => ({ ...cell, mark })))
  if (!commented.length) return
  const left = commentsIn(tr.doc)
  const now = cellsIn(gridFrom(tr, before.tableStart))
  for (const { row, col, mark } of commented) {
    const cell = now.find(one => one.row === row && one.col === col)
    if (cell && !mark.isInSet(left)) tr.addMark(cell.pos + 1, cell.pos + cell.node.nodeSize - 1, mark)
  }
}

/** What is left of `pasted`, which replaces whole cells of the table. `tr` has the text as it was before. */
export function pastedOver(tr: Transaction, before: TableRect, pasted: Transaction): Transaction {
  const isWritten = writeInto(tr, before, pasted)
  const written = isWritten ? tr.setSelection(Selection.fromJSON(tr.doc, pasted.selection.toJSON())) : pasted
  keepComments(written, before)
  return written.scrollIntoView()
}
