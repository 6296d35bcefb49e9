// Formulas that cells from another workbook bring along: they count from their new place, as in a copy inside a workbook.

import { cellsOf, onlyTable, parseHtml } from '../../../lib/clipboard'
import { FUNCTION_NAMES } from '../../calc'
import { key, parseRange } from '../../model/address'
import { rowsInView } from '../../model/clipboard'
import type { CellRange, CellRecord } from '../../model/records'
import { moveFormula, needsOnlyCells } from '../../model/references'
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
  const records = new Map(writes.keys.map((k, i) => [k, writes.records[i]]))
  const resultless = (k: string): CellRecord => ({ ...records.get(k), v: undefined })
  const brought = new Set<string>()
  let hasResults = false
  for (const [i, row] of rows.entries()) {
    if (i % STEP === STEP - 1) yield i / rows.length
    row.forEach((cell, j) => {
      const { gridmontFormula } = cell.dataset
      const k = key(places[i], range.left + j)
      if (gridmontFormula === undefined || !records.has(k)) return
      const [, place = '', formula] = BROUGHT.exec(gridmontFormula) ?? []
      const from = parseRange(place)
      if (from && formula && needsOnlyCells(formula, isFunction)) {
        brought.add(place)
        const moved = moveFormula(formula, places[i] - from.top, range.left + j - from.left)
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
