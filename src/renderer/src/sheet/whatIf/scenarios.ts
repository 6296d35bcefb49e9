// Scenarios: named sets of entries for a few cells of a sheet, shown in those cells or compared on a new sheet.

import { type Cleaner, listOf, NEEDED, number, recordWith, text } from '../../../../common/cleaning'
import { tr } from '../../i18n'
import { type Calc, isError, overrideKey } from '../calc'
import { cellName, key } from '../model/address'
import { scenarioCells } from '../model/positions'
import type { CellRecord, CellStyle, CellValue, SheetScenario } from '../model/records'
import { addResultSheet, sheetNameOf } from '../model/resultSheets'
import { formatOf } from '../model/text/cellText'
import { entryToCell } from '../model/text/entry'
import type { Sheet, Workbook } from '../model/workbook'

const HEADING: CellStyle = { b: true, fill: '#d9e1f2' }
const NOTE = 'عمود القيم الحالية يمثل قيم الخلايا المتغيرة وقت إنشاء هذا التقرير.'

const entry: Cleaner<string> = value => text(value) ?? String(number(value) ?? '')

const scenario = recordWith<SheetScenario>(
  { name: entry, cells: text, values: listOf(entry), comment: text },
  { cells: NEEDED, name: '', values: [] },
)

/** Drops what names no changing cells; fills in the rest. */
export const cleanScenarios = (value: unknown): SheetScenario[] => listOf(scenario)(value) ?? []

/** What its cells would hold once it is shown. Of a cell that is named twice, the later entry counts. */
function entriesOf(sheet: Sheet, { cells, values }: SheetScenario) {
  const entries = scenarioCells(cells).map(([r, c], i) => ({
    r,
    c,
    record: entryToCell(values[i] ?? '', sheet.cell(r, c)),
  }))
  return [...new Map(entries.map(entry => [key(entry.r, entry.c), entry])).values()]
}

export function showScenario(book: Workbook, sheet: Sheet, scenario: SheetScenario): void {
  const entries = entriesOf(sheet, scenario)
  book.transact(() => {
    for (const { r, c, record } of entries) book.setCell(sheet, r, c, record)
  })
}

/** The workbook as it would be with the scenario shown. */
function underScenario(calc: Calc, sheet: Sheet, scenario: SheetScenario): Calc {
  const entries = entriesOf(sheet, scenario)
  const values = new Map<string, CellValue>(
    entries.map(({ r, c, record }) => [overrideKey(sheet, r, c), record.v ?? null]),
  )
  const formulas = entries.filter(({ record }) => record.f)
  // One formula may read another: each round settles at least one more.
  for (let round = 0, isSettled = false; round < formulas.length && !isSettled; round++) {
    isSettled = true
    for (const { r, c, record } of formulas) {
      const at = overrideKey(sheet, r, c)
      const before = values.get(at)
      // A formula that reads its own cell finds 0 there.
      const result = calc.withValues(values.set(at, 0)).evalAt(record.f!, sheet, r, c) ?? 0
      values.set(at, result)
      if (result !== before) isSettled = false
    }
  }
  return calc.withValues(values)
}

type Line = (CellRecord | null)[]

function summaryLines(calc: Calc, sheet: Sheet, list: readonly SheetScenario[], resultText: string): Line[] {
  const named = list.flatMap(scenario => scenarioCells(scenario.cells))
  const changing = [...new Map(named.map(cell => [key(...cell), cell])).values()]
  const results = scenarioCells(resultText)
  const cells = [...changing, ...results]
  const readAll = (view: Calc) => cells.map(([r, c]) => view.value(sheet, r, c))
  const columns = [readAll(calc), ...list.map(scenario => readAll(underScenario(calc, sheet, scenario)))]
  const lines = cells.map(([r, c], i): Line => {
    const fmt = formatOf(sheet, sheet.cell(r, c))
    const records = columns.map(({ [i]: value }) => ({
      v: isError(value) ? value.message : (value ?? undefined),
      ...(fmt && { s: { fmt } }),
    }))
    return [{ v: `${sheet.name}!${cellName(r, c)}` }, ...records]
  })
  return [
    [{ v: tr('ملخص السيناريو'), s: { b: true, size: 14 } }],
    [],
    [null, ...[tr('القيم الحالية:'), ...list.map(({ name }) => name)].map(v => ({ v, s: HEADING }))],
    [{ v: tr('الخلايا المتغيرة:'), s: { b: true } }],
    ...lines.slice(0, changing.length),
    ...(results.length ? [[{ v: tr('خلايا النتائج:'), s: { b: true } }]] : []),
    ...lines.slice(changing.length),
    [],
    [{ v: tr(NOTE), s: { i: true, color: '#555555' } }],
  ]
}

/** Adds a sheet of plain values after the scenarios' sheet, and gives its id. */
export function scenarioSummary(
  book: Workbook,
  calc: Calc,
  sheet: Sheet,
  list: readonly SheetScenario[],
  resultText: string,
): string {
  const lines = summaryLines(calc, sheet, list, resultText)
  return book.transact(() => {
    const summary = addResultSheet(book, 'after', sheet, n =>
      sheetNameOf(tr('ملخص السيناريو'), n > 1 ? `${n}` : ''),
    )
    lines.forEach((line, r) => {
      for (const [c, record] of line.entries()) book.setCell(summary, r, c, record)
    })
    book.setColWidth(summary, [0], 170)
    book.setColWidth(summary, [1, ...list.map((_, i) => i + 2)], 110)
    return summary.id
  })
}
