// Totals of groups: one that names the sums of its groups, SUM(F9,F14) or F9+F14, names that of a new group, too, and a
// SUBTOTAL down to the last group goes on to the end of the new one.

import { cellName, colName, inRange, key, overlaps } from '../address'
import { type CellRange, MAX_ROWS } from '../records'
import { formulaRefs, rewriteRefs } from '../references'
import { currentRegion, filledIn, storedIn } from '../regions'
import type { Sheet, Workbook } from '../workbook'
import { isSumOfOne, rangesOf } from './sums'

const SUM = /^=\s*(SUM|SUBTOTAL\s*\(\s*\d+)\b/i
const NAMED_ONE_BY_ONE =
  /^=\s*(?:SUM\(\s*\$?[A-Z]+\$?\d+(?:\s*[,;]\s*\$?[A-Z]+\$?\d+)*\s*\)|\$?[A-Z]+\$?\d+(?:\s*\+\s*\$?[A-Z]+\$?\d+)+)\s*$/i

const SUBTOTAL = /^=\s*SUBTOTAL\(\s*(?:10)?9\s*,\s*\$?[A-Z]+\$?\d+:\$?[A-Z]+\$?\d+\s*\)\s*$/i

/** What the cell adds up of the rows above it in its column; null for what is no sum of several rows. */
function summedAbove(book: Workbook, sheet: Sheet, r: number, c: number): CellRange[] | null {
  const f = sheet.cell(r, c)?.f
  // Only what names its own column needs to be parsed.
  if (!f || !SUM.test(f) || !new RegExp(`(?<![A-Z])${colName(c)}\\$?\\d`, 'i').test(f)) return null
  const ranges = rangesOf(book, sheet, r, c, f)
  const areAbove = ranges.every(({ left, right, bottom }) => left === c && right === c && bottom < r)
  const areRows = ranges.some(({ top, bottom }) => top < bottom) || isSumOfOne(f)
  return ranges.length && areAbove && areRows ? ranges : null
}

/** The total with the sum in row `r` among those that it names, in the order of the rows; null where it does not belong there. */
function withSum(book: Workbook, sheet: Sheet, total: number, r: number, c: number): string | null {
  const f = sheet.cell(total, c)?.f
  const own = summedAbove(book, sheet, r, c)
  if (!f || !own || !NAMED_ONE_BY_ONE.test(f)) return null
  const named = rangesOf(book, sheet, total, c, f)
  const isOther = ({ top, left }: CellRange) => {
    const others = left === c && top < total && top !== r ? summedAbove(book, sheet, top, c) : null
    const rows = [{ top, left, bottom: top, right: left }, ...(others ?? [])]
    return !!others && !rows.some(range => own.some(each => overlaps(each, range)))
  }
  if (!named.every(isOther)) return null
  const first = Math.min(...named.map(({ top }) => top))
  if (r < first && !inRange(currentRegion(sheet, total, c), r, c)) return null
  // One that names only some of the sums, as of the materials, is no total of all groups.
  const isLeftOut = (row: number) =>
    row !== r && !named.some(({ top }) => top === row) && !!summedAbove(book, sheet, row, c)
  const between = storedIn(sheet, { top: Math.min(r, first), left: c, bottom: total - 1, right: c })
  if (between.some(([row]) => isLeftOut(row))) return null
  const refs = formulaRefs(f, false)
  const before = named.filter(({ top }) => top < r).length
  const separator = f.includes('+') ? '+' : ','
  const { start, end } = refs[Math.max(0, before - 1)]
  const name = cellName(r, c)
  return before
    ? `${f.slice(0, end)}${separator}${name}${f.slice(end)}`
    : `${f.slice(0, start)}${name}${separator}${f.slice(start)}`
}

/** The total down to the last group, with the new one that ends in row `r` right below that; null for other totals. */
function withGroup(book: Workbook, sheet: Sheet, total: number, r: number, c: number): string | null {
  const f = sheet.cell(total, c)?.f
  const own = summedAbove(book, sheet, r, c)
  if (!f || !own || !SUBTOTAL.test(f)) return null
  const [{ bottom: last }] = rangesOf(book, sheet, total, c, f)
  const first = Math.min(...own.map(({ top }) => top))
  if (last >= first || !summedAbove(book, sheet, last, c)) return null
  if (filledIn(sheet, { top: last + 1, left: c, bottom: first - 1, right: c }).length) return null
  // The sum itself may be none that a SUBTOTAL passes over.
  const bottom = Math.max(...own.map(range => range.bottom))
  return rewriteRefs(f, reference => ({ ...reference, range: { ...reference.range, bottom } }))
}

/** After sums of groups were written: the totals below them that add up such groups add them up as well. */
export function joinTotals(book: Workbook, sheet: Sheet, written: CellRange): void {
  const totals = new Map<number, number[]>()
  const totalsIn = (c: number) => {
    const column = { top: written.top, left: c, bottom: MAX_ROWS - 1, right: c }
    const found = storedIn(sheet, column).filter(
      ([, , { f }]) => !!f && (NAMED_ONE_BY_ONE.test(f) || SUBTOTAL.test(f)),
    )
    return found.map(([r]) => r)
  }
  for (const [r, c] of storedIn(sheet, written)) {
    if (!summedAbove(book, sheet, r, c)) continue
    if (!totals.has(c)) totals.set(c, totalsIn(c))
    for (const total of totals.get(c)!) {
      if (total <= r) continue
      const f = withSum(book, sheet, total, r, c) ?? withGroup(book, sheet, total, r, c)
      if (f) sheet.cells.set(key(total, c), { ...sheet.cell(total, c), f })
    }
  }
}
