// Pinned places: where cells stand by the time when a question about them is answered, or a choice made in what is open.

import type { SheetSelection } from '../grid/props'
import { key, overlaps, unkey } from '../model/address'
import { type CellPosition, type CellRange, MAX_ROWS } from '../model/records'
import { shiftRange } from '../model/shift'
import { forward, type Move, onMove } from '../model/together/moves'
import type { SheetController } from './controller'
import { cellRange } from './selection'

export function followCell(move: Move, { r, c }: CellPosition): CellPosition | null {
  const to = forward(move, key(r, c))
  if (to === null) return null
  const [row, col] = unkey(to)
  return { r: row, c: col }
}

/** When a list is sorted, one row of it goes with its record; more of them stay the block that they were. */
function followBlock(move: Move, block: CellRange): CellRange | null {
  if (move.kind === 'shift') return shiftRange(block, move)
  const { top, left, bottom } = block
  if (top !== bottom || !overlaps(move.range, block)) return block
  const at = followCell(move, { r: top, c: Math.max(left, move.range.left) })
  return at && { ...block, top: at.r, bottom: at.r }
}

/** Null for what is gone. */
export type PinnedBlocks = readonly (CellRange | null)[]

export const followBlocks = (blocks: PinnedBlocks, move: Move): PinnedBlocks =>
  blocks.map(block => block && followBlock(move, block))

export const wholeColumn = (c: number): CellRange => ({ top: 0, left: c, bottom: MAX_ROWS - 1, right: c })

/** Of the sheet shown. The result, called once, says where the cell is by then, if it still is. */
export function pinCell({ book, sheet }: SheetController, cell: CellPosition): () => CellPosition | null {
  let at: CellPosition | null = cell
  const stop = onMove(book.ydoc, (sheetId, move) => {
    if (at && sheetId === sheet.id) at = followCell(move, at)
  })
  return () => {
    stop()
    return book.sheet(sheet.id) === sheet ? at : null
  }
}

export const pinActiveCell = (ctl: SheetController): (() => CellPosition | null) =>
  pinCell(ctl, ctl.sel.active)

/** The same for all that is selected. */
export function pinSelection({ book, sheet, sel }: SheetController): () => SheetSelection | null {
  const { active, range, areas = [] } = sel
  let now: PinnedBlocks = [cellRange(active), range, ...areas]
  const stop = onMove(book.ydoc, (sheetId, move) => {
    if (sheetId === sheet.id) now = followBlocks(now, move)
  })
  return () => {
    stop()
    const [cell, ...blocks] = now
    const [main, ...others] = blocks.filter(block => block !== null)
    if (!main || book.sheet(sheet.id) !== sheet) return null
    const { top: r, left: c } = cell ?? main
    return { active: { r, c }, anchor: { r, c }, range: main, ...(others.length && { areas: others }) }
  }
}

export const tellGone = (ctl: SheetController): void =>
  ctl.toast('حُذفت هذه الخلايا على جهاز آخر، فلم يتغير شيء')

/**
 * The answer to a question about blocks of the sheet shown, and where they are by then. Null where it was given up, another sheet
 * is shown, or others have deleted all of them: the user is told of that.
 */
export async function askAbout<Answer>(
  ctl: SheetController,
  blocks: readonly CellRange[],
  question: Promise<Answer | null>,
): Promise<{ answer: Answer; now: PinnedBlocks } | null> {
  const { book, sheet } = ctl
  let now: PinnedBlocks = blocks
  const stop = onMove(book.ydoc, (sheetId, move) => {
    if (sheetId === sheet.id) now = followBlocks(now, move)
  })
  const answer = await question.finally(stop)
  if (!answer || ctl.closed || ctl.sheet !== sheet) return null
  if (now.some(Boolean)) return { answer, now }
  tellGone(ctl)
  return null
}
