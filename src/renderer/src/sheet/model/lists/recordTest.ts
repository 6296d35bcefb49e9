// Records: what tells whether a row beside some records of a list is another one.

import { isDateFormat } from 'numfmt'
import type { CellRange } from '../records'
import { moveFormula } from '../references'
import { filledIn, isFilled, type StoredCell, storedIn } from '../regions'
import type { Sheet, Workbook } from '../workbook'
import { isTotal, rangesOf } from './sums'

/** A reference without a sheet. Formulas with one need not be parsed, which takes long in a long list. */
const READS_HERE = /(?<![!\w.$'"])\$?[A-Z]{1,3}\$?\d/

/** What was typed into a cell. What is worked out from others tells nothing of its row. */
function typedKind(book: Workbook, sheet: Sheet, [r, c, { f, v, s }]: StoredCell): string | null {
  if (f) return READS_HERE.test(f) || rangesOf(book, sheet, r, c, f).length ? null : 'number'
  if (typeof v === 'number') return isDateFormat(s?.fmt ?? 'General') ? 'date' : 'number'
  return v === undefined || v === null ? null : typeof v
}

/** The kinds of what was typed into the columns of some rows: of each the most frequent, so that a note among them tells nothing. */
function kindsIn(book: Workbook, sheet: Sheet, rows: CellRange): Map<number, string> {
  const typed = new Map<number, string[]>()
  for (const cell of storedIn(sheet, rows)) {
    const kind = typedKind(book, sheet, cell)
    if (kind) typed.set(cell[1], [...(typed.get(cell[1]) ?? []), kind])
  }
  const count = (kinds: string[], kind: string) => kinds.filter(other => other === kind).length
  const usual = (kinds: string[]) =>
    kinds.reduce((most, kind) => (count(kinds, kind) > count(kinds, most) ? kind : most))
  return new Map([...typed].map(([c, kinds]) => [c, usual(kinds)]))
}

/**
 * The columns in which amounts may come though none was typed yet: where formulas of some rows read an empty cell beside them, as in a
 * form, and where they have these formulas themselves, which a lump sum takes the place of.
 */
export function awaitedIn(book: Workbook, sheet: Sheet, rows: CellRange): ReadonlySet<number> {
  const columns = new Set<number>()
  for (const [r, c, { f }] of storedIn(sheet, rows)) {
    if (!f || !READS_HERE.test(f)) continue
    for (const { top, left, bottom, right } of rangesOf(book, sheet, r, c, f)) {
      if (top !== r || bottom !== r) continue
      columns.add(c)
      for (let col = Math.max(left, rows.left); col <= Math.min(right, rows.right); col++)
        if (!isFilled(sheet.cell(r, col))) columns.add(col)
    }
  }
  return columns
}

/** Records that tell what the columns of a list hold. */
export const SAMPLE = 10

export const rowsFrom = (first: number, last: number): number[] =>
  Array.from({ length: Math.max(0, last - first + 1) }, (_, i) => first + i)

/**
 * Tells of a row beside some records whether it is another one: it has an amount or a date where they have one, or two
 * texts. A note, a signature and the titles of the next list have less. So may a record whose amounts are worked out: the same
 * formulas tell of it, beside whatever else the last one has. Columns of `except` do not count. Where nothing was typed into a column yet, it may be `awaited`.
 */
export function recordTest(
  book: Workbook,
  sheet: Sheet,
  records: CellRange,
  awaited: ReadonlySet<number> = new Set(),
) {
  const sample = { ...records, bottom: Math.min(records.bottom, records.top + SAMPLE - 1) }
  const usual = kindsIn(book, sheet, sample)
  const counts = (c: number, except?: CellRange) => !except || c < except.left || c > except.right
  const kindsOf = (r: number, except?: CellRange) =>
    [...kindsIn(book, sheet, { ...records, top: r, bottom: r })].filter(([c]) => counts(c, except))
  const isFilledDown = (r: number, except?: CellRange) =>
    storedIn(sheet, { ...records, top: r, bottom: r }).some(([, c, { f }]) => {
      const last = sheet.cell(records.bottom, c)?.f
      return !!f && !!last && counts(c, except) && moveFormula(last, r - records.bottom, 0) === f
    })
  const isAlike = ([c, kind]: [number, string]) =>
    usual.has(c) ? usual.get(c) === kind : kind === 'number' && awaited.has(c)
  const isAmount = (entry: [number, string]) => entry[1] !== 'string' && isAlike(entry)
  const isRecord = (r: number, except?: CellRange): boolean => {
    const alike = kindsOf(r, except).filter(isAlike)
    const isTyped = alike.some(isAmount) || (!!alike.length && alike.length >= Math.min(2, usual.size))
    const hasAll = () =>
      kindsOf(records.bottom).every(([c, kind]) => alike.some(([own, its]) => own === c && its === kind))
    return isTyped || (isFilledDown(r, except) && hasAll())
  }
  /** Whether a row has something in the first column in which something was typed for all others, as counts and notes have not. */
  const beginsAlike = (r: number, except?: CellRange): boolean => {
    const typed = filledIn(sheet, sample).filter(([row, , { f }]) => !f && row !== r)
    const count = new Set(typed.map(([row]) => row)).size
    const columns = [...usual.keys()].filter(c => typed.filter(([, at]) => at === c).length === count)
    return count < 2 || !columns.length || kindsOf(r, except).some(([c]) => c === Math.min(...columns))
  }
  /** Whether the row adds up others. */
  const isSum = (r: number) =>
    storedIn(sheet, { ...records, top: r, bottom: r }).some(
      ([, c, { f }]) => !!f && isTotal(book, sheet, { ...records, top: 0, bottom: r - 1 }, r, c, f),
    )
  /** Whether records have more than one cell, as the sum of others has, too. */
  const areWide = (except: number) => {
    const rows = filledIn(sheet, sample).map(([r]) => r)
    const others = [...new Set(rows)].filter(r => r !== except && !isSum(r))
    return others.some(r => rows.indexOf(r) < rows.lastIndexOf(r))
  }
  /** "Others:" leads the next ones, as a bold text does, unless those above are bold, too. */
  const isLeading = (r: number) =>
    storedIn(sheet, { ...records, top: r, bottom: r }).some(
      ([, c, { v, s }]) => (s?.b && !sheet.cell(r - 1, c)?.s?.b) || /:\s*$/.test(String(v)),
    )
  return {
    isRecord,
    isLeading,
    /** Whether the row has a date where the records have one. */
    isDated: (r: number): boolean => kindsOf(r).some(entry => entry[1] === 'date' && isAlike(entry)),
    isSum,
    beginsAlike,
    /** A text alone, where records have more, names those below it. */
    isLoneTitle(r: number): boolean {
      const [first, ...others] = filledIn(sheet, { ...records, top: r, bottom: r })
      return !!first && !others.length && typeof first[2].v === 'string' && areWide(r)
    },
    /**
     * Of a record that lacks something yet, such as a name alone, or has a word where others have a formula, such as "included".
     */
    isBegun(r: number): boolean {
      const kinds = kindsOf(r)
      const others = kinds.filter(kind => !isAlike(kind))
      const worked = others.length ? awaitedIn(book, sheet, sample) : null
      const areWords = others.length < kinds.length && others.every(([c]) => worked?.has(c))
      return !!kinds.length && (!others.length || areWords) && !isLeading(r)
    },
  }
}
