// The advanced filter's copy: the records of a list that meet a criteria range, written elsewhere as values.

import { type Calc, isError, Ref, toText } from '../calc'
import { rowsInView } from '../model/clipboard'
import { type Block, criteriaTest } from '../model/lists/criteria'
import { groupTotals } from '../model/lists/groupTotals'
import { type CellPosition, type CellRecord, MAX_COLS } from '../model/records'
import { formatOf } from '../model/text/cellText'
import { textKey } from '../model/text/sameText'
import type { Sheet, Workbook } from '../model/workbook'

/** A date that a formula gave stays one without the formula. */
function styleOf(sheet: Sheet, cell: CellRecord | undefined): CellRecord['s'] {
  const fmt = formatOf(sheet, cell)
  return fmt ? { fmt, ...cell?.s } : cell?.s
}

/** Past `hidden` rows of the target's sheet. Gives the number of rows copied, without the titles. */
export function advancedCopy(
  book: Workbook,
  calc: Calc,
  list: Block,
  criteria: Block | null,
  target: CellPosition & { sheet: Sheet },
  unique: boolean,
  hidden: ReadonlySet<number> = new Set(),
): number {
  const { top, left } = list.range
  const [titles = [], ...data] = calc.read(new Ref(list.sheet, list.range))
  const meets = criteria ? criteriaTest(calc, list, criteria) : () => true
  const totals = groupTotals(list.sheet, list.range)
  const seen = new Set<string>()
  const isNew = (text: string) => !seen.has(text) && !!seen.add(text)
  const kept = data.filter(
    (row, i) =>
      !totals.has(top + 1 + i) &&
      meets(top + 1 + i) &&
      (!unique || isNew(row.map(value => textKey(toText(value))).join('\0'))),
  )
  const places = rowsInView(target.r, kept.length + 1, hidden)
  const rows = [titles, ...kept].slice(0, places.length)
  const styles = [top, top + 1].map(r =>
    titles.map((_, j) => styleOf(list.sheet, list.sheet.cell(r, left + j))),
  )
  book.needRoom(rows.length * titles.length)
  book.transact(() => {
    rows.forEach((row, i) => {
      row.slice(0, MAX_COLS - target.c).forEach((v, j) => {
        const record = v === null || v === '' || isError(v) ? null : { v, s: styles[i ? 1 : 0][j] }
        book.setCell(target.sheet, places[i], target.c + j, record)
      })
    })
  })
  return rows.length - 1
}
