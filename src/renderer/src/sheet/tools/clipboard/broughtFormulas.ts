// Formulas that cells from another workbook bring along: they count from their new place, as in a copy inside a workbook.

import { beginsAt, cellsOf, onlyTable, parseHtml } from '../../../lib/clipboard'
import { FUNCTION_NAMES, POINTING } from '../../calc'
import { key, parseRange } from '../../model/address'
import { rowsInView } from '../../model/clipboard'
import type { CellRange, CellRecord } from '../../model/records'
import { moveFormula, moveWithin, needsOnlyCells } from '../../model/references'
import { STEP, type Steps } from '../../model/slices'
import { withPlainDates } from '../../model/text/storedOrder'
import type { DateOrder } from '../../model/text/typedDates'
import { type CellWrites, clean } from '../../model/workbook'

/** A cell's place, and its formula; without one, the place of the cell whose formula fills it. */
const BROUGHT = /^([A-Z]{1,3}\d{1,7})(=.+)?$/s

const FUNCTIONS = new Set(FUNCTION_NAMES)
const isFunction = (name: string) => FUNCTIONS.has(name.toUpperCase())

const ORDERS: readonly DateOrder[] = ['en-GB', 'en-US']

/**
 * How a formula reads in its new place; null where it would mean something else there. Cut ones go on naming the same cells, which
 * are here only if they were cut with them. Where rows were left out on the way, each surely finds those of its own row alone.
 */
function movingFrom(cut: CellRange | null, places: readonly number[]) {
  if (!cut)
    return (formula: string, rows: number, cols: number) =>
      needsOnlyCells(formula, isFunction) ? moveFormula(formula, rows, cols) : null
  const height = cut.bottom - cut.top + 1
  const isWhole = places.length === height && places[height - 1] === places[0] + height - 1
  const readsNamed = (name: string) => isFunction(name) && !POINTING.has(name.toUpperCase())
  return (formula: string, rows: number, cols: number, r: number) => {
    const block = isWhole ? cut : { ...cut, top: r, bottom: r }
    return needsOnlyCells(formula, readsNamed) ? moveWithin(formula, block, rows, cols) : null
  }
}

/**
 * Puts the formulas of a copied table in the place of their results, which are about to be written into the range. Those
 * that name other sheets, tables or names would mean something else here: `hasResults` tells that such stay results. `order`
 * is that of the dates in the formulas here.
 */
export function* formulaSteps(
  html: string,
  writes: CellWrites,
  range: CellRange,
  hidden: ReadonlySet<number>,
  order: DateOrder,
): Steps<{ writes: CellWrites; hasResults: boolean }> {
  const table = html.includes('data-gridmont-formula=') && onlyTable(parseHtml(html).body)
  if (!table) return { writes, hasResults: false }
  const rows = cellsOf(table)
  const orderThere = ORDERS.find(known => known === table.dataset.gridmontDates) ?? order
  const places = rowsInView(range.top, rows.length, hidden)
  const move = movingFrom(parseRange(table.dataset.gridmontCut ?? ''), places)
  const records = new Map(writes.keys.map((k, i) => [k, writes.records[i]]))
  const resultless = (k: string): CellRecord => ({ ...records.get(k), v: undefined })
  const brought = new Set<string>()
  let hasResults = false
  for (const [i, row] of rows.entries()) {
    if (i % STEP === STEP - 1) yield i / rows.length
    row.forEach((cell, j) => {
      const { gridmontFormula } = cell.dataset
      const k = key(places[i], range.left + j)
      if (gridmontFormula === undefined || !records.has(k) || !beginsAt(rows, i, j)) return
      const [, place = '', formula] = BROUGHT.exec(gridmontFormula) ?? []
      const from = parseRange(place)
      const moved =
        from && formula && move(formula, places[i] - from.top, range.left + j - from.left, from.top)
      if (moved) {
        brought.add(place)
        const f = withPlainDates(moved, orderThere, order)
        records.set(k, clean({ ...resultless(k), f }))
      } else if (brought.has(place)) {
        // It looks as the formula's own cell does.
        const { s: { fmt: _, ...s } = {}, ...record } = resultless(k)
        records.set(k, clean({ ...record, s }))
      } else if (formula || !place) hasResults = true
    })
  }
  return { writes: { ...writes, records: writes.keys.map(k => records.get(k) ?? null) }, hasResults }
}
