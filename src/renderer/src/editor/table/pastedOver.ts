// Cells that are pasted over others leave those alone that say the same already. So a list that is brought over again, with a
// figure corrected, changes that figure.
import { Fragment, type Node as PmNode } from '@tiptap/pm/model'
import { Selection, type Transaction } from '@tiptap/pm/state'
import { CellSelection, type TableRect } from '@tiptap/pm/tables'
import { typedOverIn } from '../input/typedOver'
import { withoutRevisions } from '../schema'
import { setAttrs } from '../schema/attrsStep'
import { cellsIn, type GridCell } from './commands/grid'
import { gridFrom } from './commands/widths'

/** As it is without the comments on it. */
const uncommented = (content: Fragment): Fragment =>
  Fragment.fromArray(
    content.content.map(node =>
      node.mark(node.marks.filter(({ type }) => type.name !== 'comment')).copy(uncommented(node.content)),
    ),
  )

const saysAlready = (there: Fragment, pasted: Fragment) =>
  there.eq(pasted) || withoutRevisions(uncommented(there)).eq(pasted)

const isSameSlot = (a: GridCell, b: GridCell) =>
  a.row === b.row &&
  a.col === b.col &&
  a.node.attrs.colspan === b.node.attrs.colspan &&
  a.node.attrs.rowspan === b.node.attrs.rowspan

/** What is left of `pasted`, which replaces all cells that it reaches and begins where `tr` has come to. */
export function pastedOver(tr: Transaction, before: TableRect, pasted: Transaction): Transaction {
  const { table, tableStart, map } = before
  const old = cellsIn(before)
  const grid = gridFrom(pasted, tableStart)
  const made = cellsIn(grid)
  // Other columns or spans make another table of it, in which nobody can tell what the remarks would be about.
  if (grid.map.width !== map.width || !old.every((cell, i) => isSameSlot(cell, made[i]))) {
    for (const step of pasted.steps) tr.step(step)
    tr.setSelection(Selection.fromJSON(tr.doc, pasted.selection.toJSON()))
    return typedOverIn(tr, []).scrollIntoView()
  }

  const back = tr.mapping.invert()
  tr.insert(tableStart + table.content.size, grid.table.children.slice(table.childCount))
  const changed = old.flatMap((cell, i) =>
    saysAlready(cell.node.content, made[i].node.content) ? [] : [{ ...cell, next: made[i].node }],
  )
  // A step for each cell would copy a long table thousands of times.
  const runs: { from: number; to: number; cells: PmNode[] }[] = []
  for (const { pos, node, next } of changed) {
    if (runs.at(-1)?.to !== pos) runs.push({ from: pos, to: pos, cells: [] })
    const run = runs.at(-1)!
    run.to += node.nodeSize
    run.cells.push(next)
  }
  for (const { from, to, cells } of runs.toReversed()) tr.replaceWith(from, to, cells)
  const now = cellsIn(gridFrom(tr, tableStart))
  const attrs = new Map(now.map(({ pos }, i) => [pos, made[i].node.attrs]))
  setAttrs(tr, now, ({ pos }) => attrs.get(pos)!)

  const { $anchorCell, $headCell } = pasted.selection as CellSelection
  const placeOf = (cell: number) => now[made.findIndex(({ pos }) => pos === cell)].pos
  tr.setSelection(CellSelection.create(tr.doc, placeOf($anchorCell.pos), placeOf($headCell.pos)))
  // Where more of a row differs, it may be about something else.
  const corrected = changed.filter(({ row }, i) => changed[i - 1]?.row !== row && changed[i + 1]?.row !== row)
  const words = corrected.map(({ pos, node }) => ({
    from: back.map(pos + 1),
    to: back.map(pos + node.nodeSize - 1),
  }))
  return typedOverIn(tr, words).scrollIntoView()
}
