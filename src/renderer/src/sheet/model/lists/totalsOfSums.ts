// Totals of groups: one that names the sums of its groups, SUM(F9,F14) or F9+F14, names that of a new group, too, and a
// SUBTOTAL down to the last group goes on to the end of the new one.

import { cellName, colName, inRange, key, overlaps } from '../address'
import { type CellRange, MAX_ROWS } from '../records'
import { type FormulaReference, formulaRefs, rewriteRefs } from '../references'
import { currentRegion, filledIn, type StoredCell, storedIn } from '../regions'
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

/**
 * The total with the sum in row `r` among those that it names, in the order of the rows; null where it does not belong there.
 * `isNew` tells the rows that were written with it.
 */
function withSum(
  book: Workbook,
  sheet: Sheet,
  total: number,
  r: number,
  c: number,
  isNew: (row: number) => boolean,
): string | null {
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
    !isNew(row) && !named.some(({ top }) => top === row) && !!summedAbove(book, sheet, row, c)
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
  const isNew = (row: number) => row >= written.top && row <= written.bottom
  for (const [r, c] of storedIn(sheet, written)) {
    if (!summedAbove(book, sheet, r, c)) continue
    if (!totals.has(c)) totals.set(c, totalsIn(c))
    for (const total of totals.get(c)!) {
      if (total <= r || isNew(total)) continue // what was written together knows its sums
      const f = withSum(book, sheet, total, r, c, isNew) ?? withGroup(book, sheet, total, r, c)
      if (f) sheet.cells.set(key(total, c), { ...sheet.cell(total, c), f })
    }
  }
}

/** What is left of a total without some cells of another sheet; null where it names none of them, or nothing else. */
function withoutSums(
  book: Workbook,
  sheet: Sheet,
  [r, c, { f }]: StoredCell,
  isSum: (reference: FormulaReference) => boolean,
): string | null {
  if (!f || !NAMED_ONE_BY_ONE.test(rewriteRefs(f, () => 'A1'))) return null
  const rest = rewriteRefs(f, reference => (isSum(reference) ? '' : reference))
    .replace(/[+,;]\s*(?=[+,;)]|$)/g, '')
    .replace(/([=(]\s*)[+,;]/, '$1')
  const named = rest === f ? [] : rangesOf(book, sheet, r, c, rest)
  const isOther = ({ top, left }: CellRange) => left === c && !!summedAbove(book, sheet, top, c)
  return named.length && named.every(isOther) ? rest : null
}

/** After groups were cut from another sheet: once a total counts their sums where they stand now, the one that they left does no longer. */
export function leaveTotals(book: Workbook, from: Sheet, to: Sheet, written: CellRange): void {
  const isCounted = (r: number, c: number) =>
    storedIn(to, { top: r + 1, left: c, bottom: MAX_ROWS - 1, right: c }).some(
      ([total, , { f }]) =>
        !!f &&
        (NAMED_ONE_BY_ONE.test(f) || SUBTOTAL.test(f)) &&
        rangesOf(book, to, total, c, f).some(range => inRange(range, r, c)),
    )
  const sums = new Set(
    storedIn(to, written).flatMap(([r, c]) =>
      summedAbove(book, to, r, c) && isCounted(r, c) ? key(r, c) : [],
    ),
  )
  if (!sums.size) return
  const isSum = ({ context = [], range: { top, left, bottom, right } }: FormulaReference) =>
    book.sheetByName(context[0] ?? '') === to &&
    top === bottom &&
    left === right &&
    sums.has(key(Number(top), Number(left)))
  const end = from.usedEnd()
  for (const total of storedIn(from, { top: 0, left: 0, bottom: end.row, right: end.col })) {
    const [r, c, cell] = total
    const f = cell.f?.includes('!') ? withoutSums(book, from, total, isSum) : null
    if (f) from.cells.set(key(r, c), { ...cell, f })
  }
}
