// The forecast sheet: a series, its forecast and the bounds of that as live formulas, in a table beside a chart.

import { tr, trWith } from '../../i18n'
import { type Calc, paceOf, series } from '../calc'
import { createTable } from '../model/lists/tableEdits'
import type { CellRange, CellRecord } from '../model/records'
import { addResultSheet } from '../model/resultSheets'
import { formatOf, shownText } from '../model/text/cellText'
import { round15 } from '../model/text/entry'
import type { Sheet, Workbook } from '../model/workbook'
import { addObject } from '../objects'

/** The pairs of numbers in two columns, in the order of their times. */
export interface History {
  timeline: number[]
  values: number[]
  /** The usual gap between two times. */
  step: number
  headings: [time: string, value: string]
  timeFormat?: string
  valueFormat?: string
}

export interface ForecastSettings {
  /** The last time that is foretold. */
  end: number
  /** A fraction. */
  confidence: number
  chart: 'line' | 'column'
}

export const FORECAST_LINES = ['التوقع', 'حد الثقة الأدنى', 'حد الثقة الأعلى']
const MOST_STEPS = 2000

/** Room for a bold heading and the filter's button beside it. */
const columnWidth = (heading: string) => Math.min(400, Math.max(120, 7 * heading.length + 24))

/** Of a region's first two columns, or of others of it. */
export function historyOf(
  calc: Calc,
  sheet: Sheet,
  { top, left, bottom }: CellRange,
  [times, amounts] = [left, left + 1],
): History {
  // A text beside a time stands for a value that is missing.
  const hasHeadings =
    typeof calc.value(sheet, top, amounts) === 'string' && typeof calc.value(sheet, top, times) !== 'number'
  const first = hasHeadings ? top + 1 : top
  const column = (c: number) =>
    Array.from({ length: bottom - first + 1 }, (_, i) => calc.value(sheet, first + i, c))
  const { t, y, step } = series(column(times), column(amounts))
  return {
    timeline: t,
    values: y,
    step,
    headings: hasHeadings
      ? [shownText(sheet, calc, top, times), shownText(sheet, calc, top, amounts)]
      : [tr('الخط الزمني'), tr('القيم')],
    timeFormat: formatOf(sheet, sheet.cell(first, times)),
    valueFormat: formatOf(sheet, sheet.cell(first, amounts)),
  }
}

/** The times after the history, up to `end`; at least one. */
export function forecastTimes({ timeline, step }: History, end: number): number[] {
  const { stepsTo, timeAfter } = paceOf({ t: timeline, step })
  const length = Math.min(MOST_STEPS, Math.max(1, Math.round(stepsTo(end))))
  return Array.from({ length }, (_, i) => round15(timeAfter(i + 1)))
}

const formatted = (record: CellRecord, fmt: string | undefined): CellRecord =>
  fmt ? { ...record, s: { fmt } } : record

function forecastRows(history: History, { end, confidence }: ForecastSettings): CellRecord[][] {
  const { timeline, values, headings, timeFormat, valueFormat } = history
  const lastRow = timeline.length + 1
  const titles = [...headings, ...FORECAST_LINES.map(line => `${tr(line)}(${headings[1]})`)]
  const known = timeline.map((v, i) => [
    formatted({ v }, timeFormat),
    formatted({ v: values[i] }, valueFormat),
  ])
  // The three lines begin at the last value that is known.
  known.at(-1)?.push(...FORECAST_LINES.map(() => formatted({ f: `=B${lastRow}` }, valueFormat)))
  const foretold = forecastTimes(history, end).map((v, i) => {
    const row = lastRow + 1 + i
    const given = `A${row},$B$2:$B$${lastRow},$A$2:$A$${lastRow}`
    const margin = `FORECAST.ETS.CONFINT(${given},${round15(confidence)},1,1)`
    const formulas = [`=FORECAST.ETS(${given},1,1)`, `=C${row}-${margin}`, `=C${row}+${margin}`]
    return [
      formatted({ v }, timeFormat),
      {},
      ...formulas.map(f => formatted({ f }, valueFormat ?? '#,##0.00')),
    ]
  })
  return [titles.map(v => ({ v })), ...known, ...foretold]
}

/** Adds it before `here`, and gives its id. */
export function makeForecastSheet(
  book: Workbook,
  here: Sheet,
  history: History,
  settings: ForecastSettings,
): string {
  const rows = forecastRows(history, settings)
  book.needRoom(rows.length * 2)
  return book.transact(() => {
    const sheet = addResultSheet(book, 'before', here, n => trWith('ورقة{0} توقعات', n > 1 ? n : ''))
    rows.forEach((row, r) => {
      for (const [c, record] of row.entries()) book.setCell(sheet, r, c, record)
    })
    createTable(book, sheet, { top: 0, left: 0, bottom: rows.length - 1, right: 4 }, true)
    for (const [c, { v }] of rows[0]!.entries()) book.setColWidth(sheet, [c], columnWidth(String(v)))
    addObject(book, sheet, {
      kind: 'chart',
      chart: { type: settings.chart, title: '', range: `A1:E${rows.length}`, legend: 'bottom' },
      anchor: { r: 0, c: 6, dx: 0, dy: 0 },
      w: 520,
      h: 300,
    })
    return sheet.id
  })
}
