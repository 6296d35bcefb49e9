// Which page every position is on.
import type { CellCut } from '../model/cut'
import type { FlowItem } from '../model/flow'
import { endOf } from './cells'
import { isRest, opensPage, type Standing } from './standing'

/**
 * The page of every block and of every cut, by position in ascending order. The cells of a cut row go on side by side, so
 * what follows the text of one stands on the earlier page again, up to the end of the row.
 */
export function pageByPos(standing: readonly Standing[]): Map<number, number> {
  const begun = new Map<number, number>()
  const after = new Map<number, number>()
  for (const one of standing) {
    const { piece, page, place, above } = one
    const split = above && isRest(one) && opensPage(one) ? endOf(above.piece) : undefined
    if (isRest(one) && !split) continue
    const places = split?.kind === 'cells' ? split.cells.map(({ pos }) => piece.item.pos + pos) : [place]
    for (const pos of places) if (!begun.has(pos)) begun.set(pos, page.start.page)
    const cut = above?.piece.to?.split
    if (split?.kind !== 'cells' || cut?.kind !== 'cells') continue
    const { cellEnds, rowEnds } = endsIn(piece.item, cut.cells, cut.held?.cut)
    for (const pos of cellEnds) if (!after.has(pos)) after.set(pos, above!.page.start.page)
    for (const pos of rowEnds) after.set(pos, page.start.page)
  }
  return after.size ? new Map([...after, ...begun].sort(([a], [b]) => a - b)) : begun
}

interface Ends {
  cellEnds: number[]
  rowEnds: number[]
}

/** Where the cut cells of a block end, and the rows through which they are cut; `row` where merged cells hold several. */
function endsIn(item: FlowItem, cells: readonly CellCut[], row?: number): Ends {
  // Places of cuts count from the block, whose content begins at 1.
  const endAt = (at: number) => item.pos + at + item.node.nodeAt(at - 1)!.nodeSize
  const rowOfLast = item.node.resolve(cells.at(-1)!.cell - 1).before() + 1
  const inner = cells.flatMap(cell => (cell.inner ? endsIn(item, cell.inner) : []))
  return {
    cellEnds: [...inner.flatMap(ends => ends.cellEnds), ...cells.map(({ cell }) => endAt(cell))],
    rowEnds: [...inner.flatMap(ends => ends.rowEnds), endAt(row ?? rowOfLast)],
  }
}
