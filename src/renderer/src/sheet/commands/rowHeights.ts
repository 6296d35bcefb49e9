// Row heights: rows that nobody has given a height are tall enough for all lines of what a step writes in them, and of the
// results that it changes there. Those of opened files are so from the start (`files/rowHeights.ts`).

import { LINES_MARGIN, lineCount, mayBreak, TALLEST, textHeight } from '../cellLook'
import { key, unkey } from '../model/address'
import type { CellKey, CellPosition } from '../model/records'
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

const isLow = (height: number, row: number) => height - LINES_MARGIN > row

/** The rows of cells whose texts may take several lines, or whose letters are too large for the height that came with a file. */
function rowsToFit(sheet: Sheet, keys: Iterable<CellKey>): Set<number> {
  const rows = new Set<number>()
  for (const k of keys) {
    const { v, s = {} } = sheet.cells.get(k) ?? {}
    const [r] = unkey(k)
    const { h, auto } = sheet.rows.get(String(r)) ?? {}
    if (h !== undefined && !auto) continue
    if (mayBreak(v, s) || (h !== undefined && isLow(textHeight('', s, 1), h))) rows.add(r)
    if (rows.size === MOST_FITTED) break
  }
  return rows
}

/** Above and below a result on screen that has changed, those of so many rows are looked at: they may have changed with it. */
const BESIDE = 500

function wrappedResults({ sheet, calc }: SheetController, changed: readonly CellPosition[]): CellKey[] {
  const wrapped = changed.filter(({ r, c }) => mayBreak('', sheet.cell(r, c)?.s))
  const { row } = sheet.usedEnd()
  const beside = [...new Map(wrapped.map(({ r, c }) => [c, r]))].flatMap(([c, at]) =>
    span(Math.max(0, at - BESIDE), Math.min(row, at + BESIDE)).flatMap(r => {
      const { f, s = {} } = sheet.cell(r, c) ?? {}
      if (!f || !mayBreak('', s)) return []
      const text = shownText(sheet, calc, r, c)
      const height = textHeight(text, s, lineCount(text, s, sheet.storedWidth(c)))
      return isLow(height, sheet.rowHeight(r)) ? key(r, c) : []
    }),
  )
  return [...wrapped.map(({ r, c }) => key(r, c)), ...beside]
}

/** The rows of a column with more texts of several lines stay as they are, whatever width it gets. */
const MOST_BROKEN = 2000

function brokenTexts(sheet: Sheet, c: number): CellKey[] {
  const keys: CellKey[] = []
  const { row } = sheet.usedEnd()
  for (let r = 0; r <= row; r++) {
    const { v, s } = sheet.cell(r, c) ?? {}
    if (mayBreak(v, s)) keys.push(key(r, c))
    if (keys.length > MOST_BROKEN) return []
  }
  return keys
}

/** After a step that has written cells, given columns another width and changed results on screen. */
export function followHeights(
  ctl: SheetController,
  written: ReadonlyMap<Sheet, Iterable<CellKey>>,
  resized: ReadonlyMap<Sheet, Iterable<number>>,
  changed: readonly CellPosition[],
): void {
  const { book } = ctl
  // Undo brings the heights back with the texts.
  if (book.undo.isReplay) return
  const results = wrappedResults(ctl, changed)
  for (const sheet of new Set([...written.keys(), ...resized.keys(), ctl.sheet])) {
    const texts = [...(resized.get(sheet) ?? [])].flatMap(c => brokenTexts(sheet, c))
    const keys = [...(written.get(sheet) ?? []), ...texts, ...(sheet === ctl.sheet ? results : [])]
    const { col } = sheet.usedEnd()
    const heights = [...rowsToFit(sheet, keys)].map(r => {
      const { height, isTall } = needOf(ctl, sheet, r, col)
      return [r, isTall && height > sheet.usualHeight ? Math.min(TALLEST, Math.round(height)) : null] as const
    })
    const others = heights.filter(([r, h]) => (sheet.rows.get(String(r))?.h ?? null) !== h)
    if (others.length) book.transact(() => others.forEach(([r, h]) => void book.fitRow(sheet, r, h)))
  }
}
