// Selected parts: the cells that a user has chosen stay the ones that are selected, also where others come in between them.

import { BEFORE_DELIVERY } from '../../../../../common/sync/delivery'
import { cellSelection, followCell, type OpenListener, rangesOf } from '../../commands'
import type { SheetSelection } from '../../grid'
import { inRange } from '../../model/address'
import { type CellPosition, type CellRange, MAX_ROWS } from '../../model/records'
import { onMove } from '../../model/together/moves'
import type { Sheet } from '../../model/workbook'

/** In more parts than this nobody would find his cells again. */
export const MOST_PARTS = 200

/** `active` and `anchor` are null where their cells are gone; the active one stood at `last`. */
export function selectionIn(
  sheet: Sheet,
  parts: readonly CellRange[],
  { active, anchor, last }: { active: CellPosition | null; anchor: CellPosition | null; last: CellPosition },
  most = MOST_PARTS,
): SheetSelection {
  const main = parts.find(part => !active || inRange(part, active.r, active.c))
  // Whatever he does next is not meant for the cells that have come in here.
  if (!main || parts.length > most) {
    const { r, c } = active ?? last
    return cellSelection(sheet, r, c)
  }
  const first = active ?? { r: main.top, c: main.left }
  const areas = parts.filter(part => part !== main)
  return {
    active: first,
    anchor: anchor && inRange(main, anchor.r, anchor.c) ? anchor : first,
    range: main,
    ...(areas.length && { areas }),
  }
}

/** Whole columns are chosen as such, whatever they hold. */
const isOfRows = ({ top, bottom }: CellRange) => top < bottom && bottom - top < MAX_ROWS - 1

/** The range without some of its rows, which are in order. */
function without(range: CellRange, rows: readonly number[]): CellRange[] {
  if (!isOfRows(range)) return [range]
  const parts: CellRange[] = []
  let { top } = range
  for (const r of [...rows.filter(r => r >= top && r <= range.bottom), range.bottom + 1]) {
    if (r > top) parts.push({ ...range, top, bottom: r - 1 })
    top = r + 1
  }
  return parts
}

/** Rows that a filter hid among the selected ones are not selected when others bring them into sight. */
export const keepToSeenRows: OpenListener = ctl => {
  const { book, editing } = ctl
  const { ydoc } = book
  let unseen: { sheet: Sheet; rows: number[] } | null = null
  const mark = () => {
    const { sheet, sel } = ctl
    const ranges = rangesOf(sel).filter(isOfRows)
    const isAmong = (r: number) => ranges.some(({ top, bottom }) => r >= top && r <= bottom)
    const rows = ranges.length ? [...ctl.filteredOf()].filter(isAmong) : []
    unseen = rows.length ? { sheet, rows } : null
  }
  const stop = onMove(ydoc, (sheetId, move) => {
    if (unseen?.sheet.id !== sheetId) return
    const { c } = ctl.sel.active
    unseen.rows = unseen.rows.flatMap(r => followCell(move, { r, c })?.r ?? [])
  })
  const settle = () => {
    const { sheet, rows } = unseen ?? {}
    unseen = null
    if (!rows || ctl.sheet !== sheet) return
    const hidden = ctl.filteredOf()
    const shown = rows.filter(r => !hidden.has(r)).sort((a, b) => a - b)
    if (!shown.length) return
    const { sel } = ctl
    const parts = rangesOf(sel).flatMap(range => without(range, shown))
    const left = selectionIn(sheet, parts, { ...sel, last: sel.active })
    if (editing.edit?.sheetId === sheet.id) editing.change({ sel: left })
    ctl.set({ sel: left })
  }
  ydoc.on(BEFORE_DELIVERY, mark)
  ydoc.on('afterAllTransactions', settle)
  return () => {
    stop()
    ydoc.off(BEFORE_DELIVERY, mark)
    ydoc.off('afterAllTransactions', settle)
  }
}
