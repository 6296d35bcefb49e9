// Row heights: rows that nobody has given a height are tall enough for all lines of what a step writes in them. Those of
// opened files are so from the start (`files/rowHeights.ts`).

import { lineCount, mayBreak, TALLEST, textHeight } from '../cellLook'
import { unkey } from '../model/address'
import type { CellKey } from '../model/records'
import type { Steps } from '../model/slices'
import { shownText } from '../model/text/cellText'
import type { Sheet } from '../model/workbook'
import type { SheetController } from './controller'
import { span } from './selection'

interface RowNeed {
  height: number
  /** Whether something needs more than a line of its letters, for which the layout has room by itself. */
  isTall: boolean
}

function needOf({ calc }: SheetController, sheet: Sheet, r: number, lastUsed: number): RowNeed {
  const need: RowNeed = { height: 0, isTall: false }
  for (let c = 0; c <= lastUsed; c++) {
    const cell = sheet.cell(r, c)
    if (!cell) continue
    const area = sheet.mergeAt(r, c)
    if (area && (area.top < area.bottom || area.left < c)) continue
    const width = span(c, area?.right ?? c).reduce((sum, col) => sum + sheet.storedWidth(col), 0)
    const [text, style] = [shownText(sheet, calc, r, c), cell.s ?? {}]
    const lines = lineCount(text, style, width)
    need.height = Math.max(need.height, textHeight(text, style, lines))
    need.isTall ||= lines > 1 || (!!style.rot && !!text)
  }
  return need
}

/** Null for the usual height. */
export function* fittedHeights(
  ctl: SheetController,
  sheet: Sheet,
  rows: readonly number[],
): Steps<(number | null)[]> {
  const { row, col } = sheet.usedEnd()
  const heights: (number | null)[] = []
  for (const r of rows) {
    const { height } = needOf(ctl, sheet, r, r <= row ? col : -1)
    heights.push(height > sheet.usualHeight ? height : null)
    yield heights.length / rows.length
  }
  return heights
}

/** More rows are not measured in one step. */
const MOST_FITTED = 20_000

/** The rows of written cells whose texts may take several lines. */
function brokenRows(sheet: Sheet, keys: Iterable<CellKey>): Set<number> {
  const rows = new Set<number>()
  for (const k of keys) {
    const { v, s } = sheet.cells.get(k) ?? {}
    if (!mayBreak(v, s)) continue
    const [r] = unkey(k)
    const { h, auto } = sheet.rows.get(String(r)) ?? {}
    if (h === undefined || auto) rows.add(r)
    if (rows.size === MOST_FITTED) break
  }
  return rows
}

export function followHeights(ctl: SheetController, written: ReadonlyMap<Sheet, Iterable<CellKey>>): void {
  const { book } = ctl
  // Undo brings the heights back with the texts.
  if (book.undo.isReplay) return
  for (const [sheet, keys] of written) {
    const { col } = sheet.usedEnd()
    const heights = [...brokenRows(sheet, keys)].map(r => {
      const { height, isTall } = needOf(ctl, sheet, r, col)
      return [r, isTall && height > sheet.usualHeight ? Math.min(TALLEST, Math.round(height)) : null] as const
    })
    const others = heights.filter(([r, h]) => (sheet.rows.get(String(r))?.h ?? null) !== h)
    if (others.length) book.transact(() => others.forEach(([r, h]) => void book.fitRow(sheet, r, h)))
  }
}
