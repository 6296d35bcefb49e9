// Lists: where the headings, the records and the totals of a list stand. Sorting, filtering, typing, pasting and
// inserting all ask here.

import { isDateFormat } from 'numfmt'
import { colName, inRange, overlaps, sameRange, union } from '../address'
import type { Evaluator } from '../evaluator'
import { rewriteFormulas } from '../positions'
import { type CellPosition, type CellRange, MAX_COLS, type TableDef } from '../records'
import { formulaRefs, moveFormula, rewriteRefs } from '../references'
import {
  currentRegion,
  filledIn,
  hasHeader,
  holdsPeriods,
  isFilled,
  type StoredCell,
  storedIn,
} from '../regions'
import type { Sheet, Workbook } from '../workbook'
import { withoutSums } from './sumsBeside'
import { dataRows, ownsFilter, structuredRange } from './tables'

export interface List {
  /** A title above the headings, and totals below the records, are none of them. */
  records: CellRange
  /** Whether the row above the records names their columns. */
  hasHeadings: boolean
  /** Its headings are texts over texts: only the title above them tells what they are. */
  isUnsure?: true
  table?: [id: string, def: TableDef]
  /** Whether the sheet's filter is that of this list. */
  isFiltered: boolean
}

/** The records with their headings. */
export const wholeList = ({ records, hasHeadings }: List): CellRange =>
  hasHeadings ? { ...records, top: records.top - 1 } : records

export function listOfTable(sheet: Sheet, table: [string, TableDef]): List {
  const [, def] = table
  return { records: dataRows(def), hasHeadings: def.header, table, isFiltered: ownsFilter(sheet, def.range) }
}

/** The list around a cell: its table, or the block of filled cells without title and totals. */
export function listAt(book: Workbook, sheet: Sheet, calc: Evaluator, r: number, c: number): List {
  const table = sheet.tableAt(r, c)
  return table ? listOfTable(sheet, table) : listIn(book, sheet, calc, blockAt(sheet, r, c))
}

/** The filled cells around a cell. Under a filter an empty row does not end them. */
export function blockAt(sheet: Sheet, r: number, c: number): CellRange {
  const region = currentRegion(sheet, r, c)
  const filter = sheet.field('filter')?.range
  if (!filter || !inRange(filter, r, c)) return region
  return union(region, { ...filter, bottom: Math.min(filter.bottom, sheet.usedEnd().row) })
}

/** The list in a block of cells that may also hold its title and its totals. */
export function listIn(book: Workbook, sheet: Sheet, calc: Evaluator, filled: CellRange): List {
  const filter = sheet.field('filter')?.range
  const isFiltered = !!filter && inRange(filled, filter.top, filter.left) && filter.top < filled.bottom
  const columns = withoutSums(book, sheet, filled, isFiltered ? filter.right : filled.left)
  const block = isFiltered ? columns : underTotals(book, sheet, columns)
  const headings = isFiltered ? { r: filter.top } : headingsIn(book, sheet, calc, block)
  const hasHeadings = headings.r !== null
  const records = headings.r === null ? block : { ...block, top: headings.r + 1 }
  return {
    ...(headings.isUnsure && { isUnsure: true }),
    records: withoutTotals(book, sheet, records),
    hasHeadings,
    isFiltered,
  }
}

// Headings

interface Headings {
  r: number | null
  isUnsure?: boolean
}

/** Rows at the top of a block that may be titles. */
const MOST_TITLES = 5
/** Rows that headings take at most. */
const MOST_HEADINGS = 4

/** The first row that is no title: titles fill few of the cells, headings most of them. */
function firstFull(sheet: Sheet, block: CellRange): number {
  const { top, left, bottom, right } = block
  const rows = Array.from({ length: Math.min(MOST_TITLES + 1, bottom - top + 1) }, (_, i) => top + i)
  const counts = rows.map(r => filledIn(sheet, { ...block, top: r, bottom: r }).length)
  const most = Math.max(...counts)
  return left < right ? top + counts.findIndex(count => 2 * count > most) : top
}

/** The row right above the records. Frozen rows tell where headings end, also where they are dates or take several rows. */
function headingsIn(book: Workbook, sheet: Sheet, calc: Evaluator, block: CellRange): Headings {
  const { top, bottom } = block
  const first = firstFull(sheet, block)
  const frozen = (sheet.field('freezeRows') ?? 0) - 1
  if (frozen >= first && frozen < bottom && frozen < first + MOST_HEADINGS) {
    const { hasAmount } = recordTest(book, sheet, { ...block, top: frozen + 1 })
    const others = Array.from({ length: frozen - first }, (_, i) => first + 1 + i)
    if (!others.some(r => hasAmount(r))) return { r: frozen }
  }
  if (first > top && first < bottom) {
    if (hasHeader(sheet, calc, { ...block, top: first })) return { r: lastHeading(sheet, calc, block, first) }
    const cells = filledIn(sheet, { ...block, top: first, bottom: first })
    if (cells.every(([, , { f, v }]) => !f && typeof v === 'string')) return { r: first, isUnsure: true }
  }
  return { r: hasHeader(sheet, calc, block) ? lastHeading(sheet, calc, block, top) : null }
}

/**
 * Headings may take several rows: formulas alone, above rows that somebody typed, belong to them, as the weekdays under
 * dates do, and typed days or years where only one of the rows names the first column.
 */
function lastHeading(sheet: Sheet, calc: Evaluator, block: CellRange, first: number): number {
  const { left, bottom } = block
  const isTyped = (r: number) => filledIn(sheet, { ...block, top: r, bottom: r }).some(([, , { f }]) => !f)
  const isNamed = (r: number) => isFilled(sheet.cell(r, left))
  const isHeading = (r: number) =>
    !isTyped(r) || (!(isNamed(first) && isNamed(r)) && holdsPeriods(sheet, calc, { ...block, top: r }))
  const last = Math.min(bottom - 1, first + MOST_HEADINGS - 1)
  let r = first
  while (r < last && isHeading(r + 1)) r++
  return isTyped(r + 1) ? r : first
}

// Records

/** What was typed into a cell. What is worked out from others tells nothing of its row. */
function typedKind(book: Workbook, sheet: Sheet, [r, c, { f, v, s }]: StoredCell): string | null {
  if (f) return rangesOf(book, sheet, r, c, f).length ? null : 'number'
  if (typeof v === 'number') return isDateFormat(s?.fmt ?? 'General') ? 'date' : 'number'
  return v === undefined || v === null ? null : typeof v
}

/** The kinds of what was typed into the columns of a list, of the last row that has something there. */
function kindsIn(book: Workbook, sheet: Sheet, rows: CellRange): Map<number, string> {
  const kinds = new Map<number, string>()
  for (const cell of storedIn(sheet, rows)) {
    const kind = typedKind(book, sheet, cell)
    if (kind) kinds.set(cell[1], kind)
  }
  return kinds
}

/** Records that tell what the columns of a list hold. */
export const SAMPLE = 10

/**
 * Tells of a row beside some records whether it is another one: it has an amount or a date where they have one, or two
 * texts. A note, a signature and the titles of the next list have less. Under a record that is all worked out, the same
 * formulas tell. Columns of `except` do not count.
 */
export function recordTest(book: Workbook, sheet: Sheet, records: CellRange) {
  const sample = { ...records, bottom: Math.min(records.bottom, records.top + SAMPLE - 1) }
  const usual = kindsIn(book, sheet, sample)
  const counts = (c: number, except?: CellRange) => !except || c < except.left || c > except.right
  const kindsOf = (r: number, except?: CellRange) =>
    [...kindsIn(book, sheet, { ...records, top: r, bottom: r })].filter(([c]) => counts(c, except))
  const isFilledDown = (r: number, except?: CellRange) =>
    !kindsOf(records.bottom).length &&
    storedIn(sheet, { ...records, top: r, bottom: r }).some(([, c, { f }]) => {
      const last = sheet.cell(records.bottom, c)?.f
      return !!f && !!last && counts(c, except) && moveFormula(last, r - records.bottom, 0) === f
    })
  const isAlike = ([c, kind]: [number, string]) => usual.get(c) === kind
  const isAmount = (entry: [number, string]) => entry[1] !== 'string' && isAlike(entry)
  const isOther = (kind: string | undefined) => kind !== undefined && kind !== 'string'
  return {
    hasAmount: (r: number) => kindsOf(r).some(isAmount),
    isRecord(r: number, except?: CellRange): boolean {
      const alike = kindsOf(r, except).filter(isAlike)
      const isTyped = alike.some(isAmount) || (!!alike.length && alike.length >= Math.min(2, usual.size))
      return isTyped || isFilledDown(r, except)
    },
    /** Whether a row has texts alone, also where the records have amounts or dates: headings, and no record of texts. */
    isHeading(r: number): boolean {
      const kinds = kindsOf(r)
      return kinds.every(([, kind]) => kind === 'string') && kinds.some(([c]) => isOther(usual.get(c)))
    },
    /** Of a record that lacks something yet, such as a name alone. */
    isBegun(r: number): boolean {
      const kinds = kindsOf(r)
      return !!kinds.length && kinds.every(isAlike)
    },
  }
}

// Totals

/** Rows under the records in which totals are looked for: totals, shares of them, taxes. */
export const MOST_TOTALS = 10

/** The cells of this sheet that a formula reads, which stands in a cell of it or of `on`. */
export function rangesOf(
  book: Workbook,
  sheet: Sheet,
  r: number,
  c: number,
  formula: string,
  on = sheet,
): CellRange[] {
  const ranges: CellRange[] = []
  rewriteRefs(formula, reference => {
    const { context = [], range } = reference
    const { top, left, bottom, right } = range
    const isHere = context.length
      ? context.length === 1 && context[0].toLowerCase() === sheet.name.toLowerCase()
      : on === sheet
    if (isHere && typeof top === 'number' && typeof left === 'number')
      ranges.push({ top, left, bottom: bottom ?? top, right: right ?? left })
    return reference
  })
  for (const { text, named } of formulaRefs(formula, true)) {
    const found = named && structuredRange(book, text, { sheet: on, r, c })
    if (found && found.sheet === sheet) ranges.push(found.range)
  }
  return ranges
}

/**
 * Whether a formula under the records sums them up: it reads several of them, whatever else it reads, and is not what the
 * row above has for itself, as a running total or an average of the last days is.
 */
export function isTotal(
  book: Workbook,
  sheet: Sheet,
  records: CellRange,
  r: number,
  c: number,
  formula: string,
): boolean {
  if (!formula.startsWith('=') || records.bottom < records.top) return false
  const isOne = records.top === records.bottom
  const read = rangesOf(book, sheet, r, c, formula)
  // The second balance reads the one record above it, and its own.
  if (isOne && read.some(({ top, bottom }) => top === r && bottom === r)) return false
  const summed = read.filter(range => overlaps(range, records) && (isOne || range.top < range.bottom))
  if (!summed.length || summed.some(range => range.bottom >= r)) return false
  const above = sheet.cell(r - 1, c)?.f
  if (!above || moveFormula(above, 1, 0) !== formula) return true
  // Totals that were filled down read the same records in each row, and not each other.
  const summedAbove = rangesOf(book, sheet, r - 1, c, above)
  return summed.some(range => range.bottom < r - 1 && summedAbove.some(other => sameRange(other, range)))
}

/** What a formula has that sums up cells of its own column: a long column of others need not be parsed. */
export const sumOfColumn = (c: number) => new RegExp(`(?<![A-Z])${colName(c)}\\$?\\d+:`, 'i')

/** Whether a total of the records stands in the row under them. */
export function hasTotals(book: Workbook, sheet: Sheet, records: CellRange, r: number): boolean {
  const cells = storedIn(sheet, { ...records, top: r, bottom: r })
  return cells.some(([, c, { f }]) => !!f && isTotal(book, sheet, records, r, c, f))
}

/** Whether the row holds formulas, and no number that somebody typed. */
function isWorkedOut(sheet: Sheet, records: CellRange, r: number): boolean {
  const cells = storedIn(sheet, { ...records, top: r, bottom: r })
  return cells.some(([, , { f }]) => f) && cells.every(([, , { f, v }]) => f || typeof v !== 'number')
}

/** Whether sums of groups stand among the records. They read the rows above them: no order but this one suits them. */
export function hasGroupTotals(book: Workbook, sheet: Sheet, records: CellRange): boolean {
  const tests = new Map<number, RegExp>()
  return storedIn(sheet, records).some(([r, c, { f }]) => {
    if (!f || r === records.top) return false
    if (!tests.has(c)) tests.set(c, sumOfColumn(c))
    const isSum = tests.get(c)!.test(f) && isTotal(book, sheet, { ...records, bottom: r - 1 }, r, c, f)
    return isSum && isWorkedOut(sheet, records, r)
  })
}

/** The block without the totals that stand above its headings. */
function underTotals(book: Workbook, sheet: Sheet, block: CellRange): CellRange {
  const sumsBelow = (r: number) =>
    isWorkedOut(sheet, block, r) &&
    storedIn(sheet, { ...block, top: r, bottom: r }).some(
      ([, c, { f }]) =>
        !!f &&
        rangesOf(book, sheet, r, c, f).some(
          ({ top, left, bottom, right }) => top > r && top < bottom && left <= c && right >= c,
        ),
    )
  let { top } = block
  while (top < block.bottom - 1 && top < block.top + MOST_TITLES && sumsBelow(top)) top++
  return { ...block, top }
}

function withoutTotals(book: Workbook, sheet: Sheet, rows: CellRange): CellRange {
  const { top, bottom } = rows
  let end = bottom
  for (let r = bottom; r > top + 1 && r > bottom - MOST_TOTALS && isWorkedOut(sheet, rows, r); r--) {
    if (hasTotals(book, sheet, { ...rows, bottom: r - 1 }, r)) end = r - 1
  }
  return { ...rows, bottom: end }
}

/** Whether a formula sums up a single cell: the total of a list that has one record yet. */
export const isSumOfOne = (formula: string): boolean =>
  /^=(?:SUM|AVERAGE|COUNTA?|MAX|MIN|SUBTOTAL)\((?:\d+,)?(\$?[A-Z]+\$?\d+)(?::\1)?\)$/i.test(formula)

// Other records

/**
 * Gives the list more records at its end, or fewer: its table and its filter have them, and what read its records to
 * their end goes on doing so.
 */
export function setRecords(book: Workbook, sheet: Sheet, list: List, last: number): List {
  const { records, table, isFiltered } = list
  const count = last - records.bottom
  const grown = { ...list, records: { ...records, bottom: last } }
  if (table) {
    const [id, def] = table
    const range = { ...def.range, bottom: def.totals ? last + 1 : last }
    grown.table = [id, { ...def, range }]
    if (range.bottom !== def.range.bottom) sheet.tables.set(id, grown.table[1])
  }
  const filter = sheet.field('filter')
  if (isFiltered && filter)
    book.setSheet(sheet.id, { filter: { ...filter, range: { ...filter.range, bottom: last } } })
  followRecords(book, sheet, wholeList(list), records, count)
  return grown
}

/** Gives a table another range. What read all of its records goes on reading all of them. */
export function resizeTable(book: Workbook, sheet: Sheet, id: string, def: TableDef, range: CellRange): void {
  sheet.tables.set(id, { ...def, range })
  followRecords(book, sheet, def.range, dataRows(def), range.bottom - def.range.bottom)
}

/** Gives a table columns up to `right`. Its filter has them, too. */
export function setColumns(book: Workbook, sheet: Sheet, [id, def]: [string, TableDef], right: number): void {
  sheet.tables.set(id, { ...def, range: { ...def.range, right } })
  const filter = sheet.field('filter')
  if (filter && ownsFilter(sheet, def.range))
    book.setSheet(sheet.id, { filter: { ...filter, range: { ...filter.range, right } } })
}

/** Whether an empty cell, or the label of a sum, stands between a list and a cell beside it: then it is no record's. */
function standsApart(sheet: Sheet, { left, right }: CellRange, { r, c }: CellPosition): boolean {
  const [first, last] = c > right ? [right + 1, c - 1] : [c + 1, left - 1]
  for (let between = first; between <= last; between++) {
    const cell = sheet.cell(r, between)
    if (!isFilled(cell) || (!cell!.f && typeof cell!.v === 'string')) return true
  }
  return false
}

/**
 * Rewrites formulas after a list got more records at its end, or less: ranges over all records of its columns, or of
 * columns beside them, get as many, and so do those of the totals below, wherever they begin. A record's range that begins
 * or ends in its own row, as a running total does, stays as it is.
 */
function followRecords(
  book: Workbook,
  sheet: Sheet,
  list: CellRange,
  data: CellRange,
  count: number,
  isMeant?: (on: Sheet, r: number, c: number) => boolean,
): void {
  const { top, left, bottom, right } = list
  if (!count || data.bottom + count < data.top) return
  const isFree = (first: number, last: number) =>
    !filledIn(sheet, { top: bottom + 1, bottom: bottom + count, left: first, right: last }).length
  const isBelow = (here: Sheet | null, at?: CellPosition) =>
    here === sheet && !!at && at.r > bottom + Math.max(0, count) && at.r <= bottom + count + MOST_TOTALS
  const follow = (formula: string, here: Sheet | null, at?: CellPosition, isRule?: boolean): string => {
    if (!formula.includes(String(data.bottom + 1)) && !formula.includes(String(bottom + 1))) return formula
    if (isMeant && !(here && at && isMeant(here, at.r, at.c))) return formula
    const isOne = data.top === data.bottom && isSumOfOne(formula)
    let isRead = false
    const next = rewriteRefs(formula, reference => {
      const { context = [], range } = reference
      const on = context.length ? context.length === 1 && book.sheetByName(context[0]) : here
      const isWhole =
        on === sheet &&
        (range.top === top || range.top === data.top || isBelow(here, at)) &&
        (range.bottom === bottom || range.bottom === data.bottom) &&
        (Number(range.top) < range.bottom || (isOne && isBelow(here, at)))
      const isSoFar = at?.r === range.bottom && !range.$bottom
      const isFromHere = at?.r === range.top && !range.$top && range.$bottom
      const isOwn =
        here === sheet && (isFromHere || (isSoFar && (range.$top || !standsApart(sheet, list, at!))))
      if (!isWhole || isOwn || (isRule && !(range.$top && range.$bottom))) return reference
      const [first, last] = [range.left ?? 0, range.right ?? MAX_COLS - 1]
      const isInside = first >= left && last <= right
      if (!isInside && !isFree(first, last)) return reference
      isRead ||= isInside
      return { ...reference, range: { ...range, bottom: range.bottom! + count } }
    })
    return isRead ? next : formula
  }
  const isNew = (r: number, c: number) =>
    r > data.bottom && r <= bottom + count && !standsApart(sheet, list, { r, c })
  rewriteFormulas(book, follow, (on, r, c) => on === sheet && isNew(r, c))
}

/** Formulas that knew nothing of the last records, those from the row `first` on, read them, too. `isMeant` picks them. */
export function followLast(
  book: Workbook,
  sheet: Sheet,
  list: List,
  first: number,
  isMeant: (on: Sheet, r: number, c: number) => boolean,
): void {
  const before = { ...list, records: { ...list.records, bottom: first - 1 } }
  const count = list.records.bottom - first + 1
  followRecords(book, sheet, wholeList(before), before.records, count, isMeant)
}

/** Whether a formula among the records sums up the group right above it, as an average of the last days does not. */
function isGroupTotal(
  sheet: Sheet,
  records: CellRange,
  last: number,
  { r, c }: CellPosition,
  formula: string,
): boolean {
  const isMoving = sheet.cell(r + 1, c)?.f === moveFormula(formula, 1, 0)
  return r === last + 1 && !isMoving && isWorkedOut(sheet, records, r)
}

/**
 * After the rows from `first` on became records above those of a list: what read its records from the first one on reads
 * them, too, as totals, charts and sums so far do. A record's own look at the next ones stays as it is.
 */
export function followFirst(book: Workbook, sheet: Sheet, records: CellRange, first: number): void {
  const { top, left, bottom, right } = records
  /** Whether nothing but its total stands below the first record. */
  const isOnly = (c: number, here: Sheet | null, at?: CellPosition) =>
    here === sheet &&
    !!at &&
    at.r > top &&
    at.r <= top + MOST_TOTALS &&
    !filledIn(sheet, { top: top + 1, left: c, bottom: at.r - 1, right: c }).length
  const follow = (formula: string, here: Sheet | null, at?: CellPosition, isRule?: boolean): string => {
    if (!formula.includes(String(top + 1))) return formula
    let isRead = false
    const next = rewriteRefs(formula, reference => {
      const { context = [], range } = reference
      const on = context.length ? context.length === 1 && book.sheetByName(context[0]) : here
      const isInside = (range.left ?? 0) >= left && (range.right ?? MAX_COLS - 1) <= right
      if (on !== sheet || !isInside || range.top !== top || typeof range.bottom !== 'number') return reference
      const isBeside = here === sheet && !!at && at.r >= top && at.r <= bottom
      const isOfRecord = isBeside && !standsApart(sheet, records, at)
      const isSoFar = isBeside && range.$top && !range.$bottom
      const isOfGroup = isBeside && isGroupTotal(sheet, records, range.bottom, at, formula)
      const isEnd = range.bottom >= bottom || isOfGroup
      const isLong = range.bottom > top && isEnd && (range.$top || isOfGroup || !(isOfRecord || isRule))
      const isWhole = isLong || (isSumOfOne(formula) && isOnly(range.left ?? 0, here, at))
      if (!isSoFar && !isWhole) return reference
      isRead = true
      return { ...reference, range: { ...range, top: first } }
    })
    return isRead ? next : formula
  }
  const isNew = (r: number, c: number) => r >= first && r < top && !standsApart(sheet, records, { r, c })
  rewriteFormulas(book, follow, (on, r, c) => on === sheet && isNew(r, c))
}
