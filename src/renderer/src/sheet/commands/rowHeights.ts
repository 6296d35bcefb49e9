// Row heights: rows that nobody has given a height are tall enough for all lines of what a step writes in them, and of the
// results that it changes there. Those of opened files are so from the start (`files/rowHeights.ts`).

import { LINES_MARGIN, lineCount, mayBreak, TALLEST, textHeight } from '../cellLook'
import { key, unkey } from '../model/address'
import type { CellKey, CellPosition, CellRecord } from '../model/records'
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
    if (!width) continue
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

/** What cells were before a step first wrote them. */
export type EarlierCells = ReadonlyMap<CellKey, { oldValue?: CellRecord }>

const isLow = (height: number, row: number) => height - LINES_MARGIN > row
const letterHeight = (cell?: CellRecord) => textHeight('', cell?.s ?? {}, 1)

/**
 * The rows of cells whose texts may take several lines, or did so before the step. In a row with the height of its file also of
 * those whose letters are too large for it, or were larger.
 */
function rowsToFit(sheet: Sheet, keys: Iterable<CellKey>, earlier?: EarlierCells): number[] {
  const rows = new Set<number>()
  for (const k of keys) {
    const [r] = unkey(k)
    const { h, auto } = sheet.rows.get(String(r)) ?? {}
    if (rows.has(r) || (h !== undefined && !auto)) continue
    const [now, was] = [sheet.cells.get(k), earlier?.get(k)?.oldValue]
    const isOther = () => isLow(letterHeight(now), h!) || isLow(letterHeight(was), letterHeight(now))
    if (mayBreak(now?.v, now?.s) || mayBreak(was?.v, was?.s) || (h !== undefined && isOther())) rows.add(r)
    if (rows.size === MOST_FITTED) break
  }
  return [...rows]
}

function* wrappedIn(sheet: Sheet, columns: Iterable<number>): Iterable<CellKey> {
  const { row, col } = sheet.usedEnd()
  // Whoever hides a column sees no row change with it.
  const used = [...columns].filter(c => c <= col && sheet.storedWidth(c) > 0)
  for (let r = 0; used.length && r <= row; r++)
    for (const c of used) {
      const cell = sheet.cell(r, c)
      if (cell && mayBreak(cell.v, cell.s)) yield key(r, c)
    }
}

/** Where a result on screen needs more lines, those of so many rows above and below may do so with it. */
const BESIDE = 500

function wrappedResults({ sheet, calc }: SheetController, changed: readonly CellPosition[]): CellKey[] {
  const isCut = ({ r, c }: CellPosition) => {
    const { f, s = {} } = sheet.cell(r, c) ?? {}
    const width = sheet.storedWidth(c)
    if (!f || !width || !mayBreak('', s)) return false
    const text = shownText(sheet, calc, r, c)
    return isLow(textHeight(text, s, lineCount(text, s, width)), sheet.rowHeight(r))
  }
  const { row } = sheet.usedEnd()
  const beside = [...new Map(changed.filter(isCut).map(({ r, c }) => [c, r]))].flatMap(([c, at]) =>
    span(Math.max(0, at - BESIDE), Math.min(row, at + BESIDE)).map(r => ({ r, c })),
  )
  const wrapped = changed.filter(({ r, c }) => mayBreak('', sheet.cell(r, c)?.s))
  return [...wrapped, ...beside.filter(isCut)].map(({ r, c }) => key(r, c))
}

export interface StepChanges {
  written: ReadonlyMap<Sheet, Iterable<CellKey>>
  earlier: ReadonlyMap<Sheet, EarlierCells>
  /** Columns that have another width, or are shown again. */
  resized: ReadonlyMap<Sheet, Iterable<number>>
  /** Other results on screen. */
  results: readonly CellPosition[]
}

export function followHeights(
  ctl: SheetController,
  { written, earlier, resized, results }: StepChanges,
): void {
  const { book } = ctl
  // Undo brings the heights back with the texts.
  if (book.undo.isReplay) return
  const changed = new Map([[ctl.sheet, wrappedResults(ctl, results)]])
  const fit = (sheet: Sheet) => {
    const keys = function* () {
      yield* written.get(sheet) ?? []
      yield* changed.get(sheet) ?? []
      yield* wrappedIn(sheet, resized.get(sheet) ?? [])
    }
    const { col } = sheet.usedEnd()
    const heights = rowsToFit(sheet, keys(), earlier.get(sheet)).map(r => {
      const { height, isTall } = needOf(ctl, sheet, r, col)
      return [r, isTall && height > sheet.usualHeight ? Math.min(TALLEST, Math.round(height)) : null] as const
    })
    const others = heights.filter(([r, h]) => (sheet.rows.get(String(r))?.h ?? null) !== h)
    if (others.length) book.transact(() => others.forEach(([r, h]) => void book.fitRow(sheet, r, h)))
  }
  new Set([...written.keys(), ...resized.keys(), ctl.sheet]).forEach(fit)
}
