// Cells of one row end at different heights above a cut: what each leaves free makes them go on level.
import type { CellCut, SplitInfo } from '../model/cut'
import type { Piece } from '../pages/values'

/** How the end of a piece is drawn. */
export function endOf({ start, to }: Piece): SplitInfo | undefined {
  const split = to?.split
  if (split?.kind !== 'cells') return split
  const begun = start.cut?.split
  const before = begun?.kind === 'cells' ? { inner: begun.cells, next: start.cut!.after } : undefined
  return { ...split, cells: levelled(split.cells, to!.before, before) }
}

/** The innermost cells, each with its lead down to `bottom`. `begun` is the cut with which their page began. */
function levelled(
  cells: readonly CellCut[],
  bottom: number,
  begun?: Pick<CellCut, 'inner' | 'next'>,
): CellCut[] {
  return cells.flatMap(cell => {
    const started = begun?.inner?.find(other => other.cell === cell.cell)
    const risen = begun && started ? started.next - begun.next : 0
    const lead = Math.max(0, bottom - cell.at + risen)
    return cell.inner ? levelled(cell.inner, cell.at + lead, started) : { ...cell, lead }
  })
}
