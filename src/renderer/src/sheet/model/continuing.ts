// Continuing: new rows get the formulas, the formats and the rules that the records around them share, and inserted lines
// look like their neighbours.

import type * as Y from 'yjs'
import { tr } from '../../i18n/words'
import { inRange, key, overlaps, union } from './address'
import { condRuleOn, validationOn } from './anchoredRules'
import { beginningFormula, movedBeginning } from './beginning'
import type { Evaluator } from './evaluator'
import { pastBegun } from './lists/begunRows'
import { allColumns, OWN_RECORD } from './lists/columnsBeside'
import { followFirst, setRecords } from './lists/growth'
import { listOfTable } from './lists/lists'
import { isMovedOn, isTotalBelow, readElsewhere } from './lists/sums'
import { dataRows } from './lists/tables'
import { sameValue } from './plain'
import {
  type CellRange,
  type CellRecord,
  type CellStyle,
  type ColProps,
  MAX_COLS,
  MAX_ROWS,
  type RowProps,
  type TableDef,
} from './records'
import { moveFormula, readsOnlyRows, rewriteRefs, withOtherRow } from './references'
import { filledIn, isFilled, storedIn } from './regions'
import type { Shift } from './shift'
import { lookForNumber, lookOfNext, lookOfWritten } from './text/entry'
import { copied } from './together/carried'
import type { Sheet, Workbook } from './workbook'

type Columns = Pick<CellRange, 'left' | 'right'>

/** Records on each side of a new one that tell what it gets. */
export const SHARING = 5

/** So many records with the very same formula are no chance. */
const MOST_ALIKE = 3

/** The row above (-1) or below (1) in a column. Those that were inserted at the same time, and are still empty, do not count. */
const rowBeside = (sheet: Sheet, records: CellRange, c: number, r: number, step: -1 | 1): number =>
  isFilled(sheet.cell(r + step, c)) ? r + step : pastBegun(sheet, r + step, step, records)

/** Those of the list, the nearest first. */
function neighbours(sheet: Sheet, records: CellRange, c: number, first: number, last: number): number[] {
  const rows: number[] = []
  const take = (r: number) => {
    if (r >= records.top && r <= records.bottom) rows.push(r)
    return r
  }
  let [above, below] = [first, last]
  for (let i = 1; i <= SHARING; i++) {
    if (above > records.top) above = take(rowBeside(sheet, records, c, above, -1))
    if (below < records.bottom) below = take(rowBeside(sheet, records, c, below, 1))
  }
  return rows
}

/** The value that comes most often, and at least so often; of equal ones, the first. */
function usual<V>(values: readonly V[], least: number): V | undefined {
  const count = (value: V) => values.filter(other => sameValue(other, value)).length
  const most = Math.max(least, ...values.map(count))
  return values.find(value => count(value) === most)
}

/**
 * The formula of a balance that passes over new rows: the one below them goes on from the one above. So it reads in the row
 * `first`, however few others there are.
 */
function passingOver(
  sheet: Sheet,
  c: number,
  first: number,
  before: number,
  after: number,
): string | undefined {
  const f = first > 0 ? sheet.cell(after, c)?.f : undefined
  if (!f || !isFilled(sheet.cell(before, c))) return
  let goesOn = false
  let isOwn = false
  rewriteRefs(f, reference => {
    const { context, range } = reference
    const { top, bottom, left, right, $top } = range
    if (context?.length || $top || top !== bottom) return reference
    goesOn ||= top === before && left === c && right === c
    isOwn ||= top === after
    return reference
  })
  if (!goesOn || !isOwn) return
  return moveFormula(withOtherRow(f, sheet.name, before, after - 1), first - after, 0)
}

/**
 * Whether a formula among the records sums up several of them, and the ones beside it have none like it: it is that of their group.
 * What reads its own record as well, as its share of them all, is no such sum.
 */
function isGroupSum(sheet: Sheet, r: number, c: number): boolean {
  const f = sheet.cell(r, c)!.f!
  let isSum = false
  rewriteRefs(f, reference => {
    const { top, bottom, $top, $bottom } = reference.range
    isSum ||= !reference.context?.length && !$top && !$bottom && Number(top) < Number(bottom)
    return reference
  })
  const isOfAll = isSum && withOtherRow(f, sheet.name, r, r + 1) === f
  return isOfAll && !isMovedOn(sheet, r, c, f, -1) && !isMovedOn(sheet, r, c, f, 1)
}

/** The formula that each record has for itself, as it reads in the new row `first`. */
export function sharedFormula(
  sheet: Sheet,
  records: CellRange,
  c: number,
  first: number,
  last: number,
  least = 1,
): string | undefined {
  const before = rowBeside(sheet, records, c, first, -1)
  const after = rowBeside(sheet, records, c, last, 1)
  const passing = passingOver(sheet, c, first, before, after)
  if (passing) return passing
  const rows = neighbours(sheet, records, c, first, last)
  const filled = rows.filter(r => isFilled(sheet.cell(r, c)))
  const withFormula = filled.filter(r => sheet.cell(r, c)!.f && !isGroupSum(sheet, r, c))
  if (2 * withFormula.length <= filled.length || withFormula.length < Math.min(2, rows.length)) return
  const [nearest] = withFormula
  const f = sheet.cell(nearest, c)!.f!
  // One that names the same cells in every row is the column's only where the records around all have it.
  const isFixed = moveFormula(f, 1, 0) === f && !OWN_RECORD.test(f)
  if (isFixed && !(rows.length >= MOST_ALIKE && rows.every(r => sheet.cell(r, c)?.f === f))) return
  const own = (r: number) => sheet.cell(r, c)!.f!
  // A balance beside inserted rows still goes on from the record on their other side.
  const closedUp = (r: number) => {
    if (r === after) return withOtherRow(own(r), sheet.name, before, after - 1)
    return r === before ? withOtherRow(own(r), sheet.name, after, before + 1) : own(r)
  }
  const inFirst = (read: (r: number) => string, among = withFormula) =>
    among.map(read).filter(text => !text.includes('#REF!'))
  const asMoved = (r: number) => moveFormula(own(r), first - r, 0)
  const moved = inFirst(asMoved)
  const alike = Math.max(2, least)
  // Formulas that have nothing in common, as links to the sums of groups elsewhere, tell nothing of the next one. Of two,
  // the first may only begin differently, as that of a balance does.
  const readsOwnRow = withOtherRow(f, sheet.name, nearest, nearest + 1) !== f
  const mayDiffer = withFormula.length === 1 || (withFormula.length < MOST_ALIKE && readsOwnRow)
  const goesOn = (r: number) => [-1, 1].some(step => withOtherRow(own(r), sheet.name, r + step, r) !== own(r))
  const shared =
    usual(moved, alike) ??
    usual(
      inFirst(r => moveFormula(closedUp(r), first - r, 0)),
      alike,
    ) ??
    // All may read one and the same cell, such as a rate, without a $.
    usual(
      inFirst(r => withOtherRow(own(r), sheet.name, r, first)),
      alike,
    ) ??
    (mayDiffer
      ? (usual(inFirst(asMoved, withFormula.filter(goesOn)), least) ?? usual(moved, least))
      : undefined)
  const isInterrupted =
    !!shared &&
    (goesOnFromNone(sheet, records, c, withOtherRow(shared, sheet.name, first - 1, before), before) ||
      goesOnFromNone(
        sheet,
        records,
        c,
        withOtherRow(moveFormula(shared, last - first, 0), sheet.name, last + 1, after),
        after,
      ))
  const isFirst = first <= records.top && !isFilled(sheet.cell(after, c))
  const isTooEarly = !!shared && readsRowsBefore(shared, Math.min(records.top, first), isFirst)
  return isInterrupted || isTooEarly ? undefined : shared
}

/**
 * Whether a formula reads several rows that begin above the records, as an average of the last days would in the first ones;
 * with `alsoOne` a single row is enough, as for the difference to the day before.
 */
function readsRowsBefore(formula: string, first: number, alsoOne: boolean): boolean {
  let isBefore = false
  rewriteRefs(formula, reference => {
    const { top, bottom, $top } = reference.range
    const isRow = typeof top === 'number' && typeof bottom === 'number' && (alsoOne || top < bottom)
    isBefore ||= !reference.context?.length && isRow && !$top && top < first
    return reference
  })
  return isBefore
}

/** Whether a formula of column `c` goes on from the record in row `r`, as a balance does, while that has none itself. */
function goesOnFromNone(sheet: Sheet, records: CellRange, c: number, formula: string, r: number): boolean {
  if (r < records.top || r > records.bottom || isFilled(sheet.cell(r, c))) return false
  const isRecord = filledIn(sheet, { ...records, top: r, bottom: r }).length > 0
  let isRead = false
  rewriteRefs(formula, reference => {
    const { context, range } = reference
    isRead ||=
      !context?.length && range.left === c && range.right === c && range.top === r && range.bottom === r
    return reference
  })
  return isRecord && isRead
}

export function sharedStyle(
  sheet: Sheet,
  records: CellRange,
  c: number,
  first: number,
  last: number,
  least = 1,
): CellStyle | undefined {
  const styles = neighbours(sheet, records, c, first, last).map(r => sheet.cell(r, c)?.s ?? null)
  return usual(styles, least) ?? undefined
}

/** The formula of a new record. What the same one beside it lacks of deleted rows, it lacks, too: others may bring these back. */
function formulaBeside(sheet: Sheet, r: number, c: number, f: string): Pick<CellRecord, 'f' | 'whole'> {
  for (const step of [-1, 1]) {
    const beside = sheet.cell(r + step, c)
    const { f: same, whole } = (beside?.whole && copied(beside, sheet, -step, 0)) || {}
    if (whole && same === f) return { f, whole }
  }
  return { f }
}

/** Gives the empty cells of new rows, in some of the columns or in all, what at least so many of the records around them share. */
export function continueColumns(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  records: CellRange,
  first: number,
  last: number,
  least = 1,
  isMeant: (c: number) => boolean = () => true,
): void {
  if (records.bottom < records.top) return
  const own = { top: Math.min(first, records.top) - 1, bottom: Math.max(last, records.bottom) + 1 }
  const like =
    first > records.top
      ? rowBeside(sheet, records, records.left, first, -1)
      : rowBeside(sheet, records, records.left, last, 1)
  book.transact(() => {
    for (const c of allColumns(sheet, records, like).filter(isMeant)) {
      const alike = c < records.left || c > records.right ? Math.max(2, least) : least
      const s = sharedStyle(sheet, records, c, first, last, alike)
      const f = sharedFormula(sheet, records, c, first, last, alike)
      if (!s && !f) continue
      const linked = (formula: string) => readElsewhere(book, sheet, own, formula)
      const isLinked = !!f && [f, moveFormula(f, last - first, 0)].some(formula => linked(formula).length > 0)
      const endsAt = (formula: string) => linked(formula).some(cell => isTotalBelow(book, calc, ...cell))
      const namesOf = (formula: string) =>
        linked(formula).map(([on, row, col]) => `${on.id} ${key(row, col)}`)
      const besides = isLinked
        ? [rowBeside(sheet, records, c, first, -1), rowBeside(sheet, records, c, last, 1)].map(r =>
            namesOf(sheet.cell(r, c)?.f ?? ''),
          )
        : []
      /** What the record above or below is linked to, but not both, belongs to that one alone. */
      const isTaken = (formula: string) =>
        besides.every(names => names.length) &&
        namesOf(formula).some(name => besides.filter(names => names.includes(name)).length === 1)
      for (let r = first; r <= last; r++) {
        const cell = sheet.cell(r, c)
        if (sheet.mergeAt(r, c)) continue
        const shared = f && !isFilled(cell) && !cell?.pic && moveFormula(f, r - first, 0)
        const formula = shared && !(isLinked && (endsAt(shared) || isTaken(shared))) && shared
        const number = typeof cell?.v === 'number' && !cell.f ? cell.v : null
        const style =
          cell?.s ?? (s && number !== null ? lookOfNext(sheet, r, c, lookOfWritten(s, number), number) : s)
        if (style === cell?.s && !formula) continue
        const own = formula && formulaBeside(sheet, r, c, formula)
        sheet.cells.set(key(r, c), { ...cell, ...(style && { s: style }), ...own })
      }
      if (!f) continue
      runThrough(sheet, calc, records, c, f, first, last)
      linkBeside(sheet, records, c, first, -1)
      linkBeside(sheet, records, c, last, 1)
    }
    continueLevel(sheet, records, first, last)
    continueRules(book, sheet, records, first, last)
  })
}

/** A new record beside rows that are still to be filled goes on from the one behind them, until these are there. */
function linkBeside(sheet: Sheet, records: CellRange, c: number, r: number, step: -1 | 1): void {
  const { f, ...cell } = sheet.cell(r, c) ?? {}
  const beside = rowBeside(sheet, records, c, r, step)
  if (!f || beside === r + step || beside < records.top || !isFilled(sheet.cell(beside, c))) return
  const linked = withOtherRow(f, sheet.name, r + step, beside)
  if (linked !== f) sheet.cells.set(key(r, c), { ...cell, f: linked })
}

/** A record at the edge of a group belongs to it, and is folded with it. */
function continueLevel(sheet: Sheet, records: CellRange, first: number, last: number): void {
  const [nearest] = neighbours(sheet, records, records.left, first, last)
  const lvl = sheet.rows.get(String(nearest))?.lvl ?? 0
  for (let r = first; r <= last; r++) {
    const own = sheet.rows.get(String(r))
    if (lvl > (own?.lvl ?? 0)) sheet.rows.set(String(r), { ...own, lvl })
  }
}

/** Empty rows between a record and the next one. */
export const MOST_EMPTY = 100

/**
 * A running balance goes through new rows: the record beside them that went on from the one on their other side goes on
 * from the nearest of them. One that the balance began with hands that on to the furthest. `f` is the formula of the row
 * `first`; a balance counts down the list, or up where the newest records come first.
 */
export function runThrough(
  sheet: Sheet,
  calc: Evaluator,
  records: CellRange,
  c: number,
  f: string,
  first: number,
  last: number,
): void {
  const all = union(records, { ...records, top: first, bottom: last })
  for (const step of [1, -1] as const) {
    const filledFrom = (r: number, by: number) => {
      const end = r + by * MOST_EMPTY
      let row = r
      while (row !== end && row > 0 && !isFilled(sheet.cell(row, c))) row += by
      return row
    }
    const usualAt = (r: number) => moveFormula(f, r - first, 0)
    const [near, far] = step > 0 ? [last, first] : [first, last]
    const next = filledFrom(near + step, step)
    const { v: _, ...cell } = sheet.cell(next, c) ?? {}
    const own = cell.f ?? beginningFormula(sheet, calc, c, next, next + step)
    if (!own || sheet.cell(near, c)?.f !== usualAt(near)) continue
    const usual = usualAt(next)
    const goesOnFrom = (r: number) => withOtherRow(usual, sheet.name, next - step, r)
    // The first record may have none, as of a difference to the one before.
    const before = own === goesOnFrom(far - step) ? far - step : filledFrom(far - step, -step)
    if (own === goesOnFrom(near) || goesOnFrom(near) === goesOnFrom(next)) continue
    // The one after that may stand beyond the place that these rows were cut from.
    const second = filledFrom(next + step, step)
    if (own !== goesOnFrom(before)) {
      const isFirst =
        !sheet.cell(before, c)?.f &&
        sheet.cell(second, c)?.f === withOtherRow(usualAt(second), sheet.name, second - step, next)
      const beginning = isFirst ? movedBeginning(sheet, all, own, usual, next, far) : null
      if (beginning === null) continue
      sheet.cells.set(key(far, c), { ...sheet.cell(far, c), f: beginning })
    }
    sheet.cells.set(key(next, c), { ...cell, f: goesOnFrom(near) })
  }
}

/** Whether all cells that a formula reads stand in these columns. */
function readsOnlyColumns(formula: string, { left: first, right: last }: Columns): boolean {
  let isOnly = true
  rewriteRefs(formula, reference => {
    const { left, right } = reference.range
    isOnly &&= (left ?? 0) >= first && (right ?? MAX_COLS - 1) <= last
    return reference
  })
  return isOnly
}

/**
 * Deletes these rows, in their order, or the cells that some columns have in them. A running balance goes on over them: the
 * record beside them that went on from one of them counts as the furthest of them did.
 */
export function closingUp(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  rows: readonly number[],
  remove: () => boolean,
  { left, right }: Columns = { left: 0, right: MAX_COLS - 1 },
): boolean {
  const gone = new Set(rows)
  const formulas: [r: number, c: number, f: string][] = []
  /** `next` read `near`; `far` stands at the other end of the rows that go between them. */
  const goOn = (next: number, near: number, far: number, before: number) => {
    const step = next - near
    for (const [, c, { f }] of storedIn(sheet, { top: next, bottom: next, left, right })) {
      const own = sheet.cell(far, c)?.f ?? beginningFormula(sheet, calc, c, far, far + step)
      if (!f || !own || withOtherRow(f, sheet.name, near, next) === f) continue
      const isUsual =
        f === moveFormula(own, next - far, 0) || sheet.cell(next + step, c)?.f === moveFormula(f, step, 0)
      // Where the last one to go went on itself, whatever else it read, the record beside counts as it did.
      const [kept, at] = withOtherRow(own, sheet.name, far - step, far) === own ? [own, far] : [f, next]
      const ends = [at - step, at].sort((a, b) => a - b)
      const to = step > 0 ? far - before : next - before
      if (isUsual && readsOnlyRows(kept, ends[0], ends[1]) && readsOnlyColumns(kept, { left, right }))
        formulas.push([to, c, moveFormula(kept, to - at, 0)])
    }
  }
  for (const [before, r] of rows.entries()) {
    if (gone.has(r - 1)) continue
    let next = r
    while (gone.has(next)) next++
    goOn(next, next - 1, r, before)
    if (r > 0) goOn(r - 1, r, next - 1, before)
  }
  return book.transact(() => {
    if (!remove()) return false
    for (const [r, c, f] of formulas) sheet.cells.set(key(r, c), { ...sheet.cell(r, c), f })
    return true
  })
}

/**
 * After rows, or the cells of some columns, were inserted above a table's first record, or between the last one and the
 * totals: they are records of it, which formulas over all records read.
 */
export function followInserted(
  book: Workbook,
  sheet: Sheet,
  { at, count }: Pick<Shift, 'at' | 'count'>,
  { left, right }: Columns = { left: 0, right: MAX_COLS - 1 },
): void {
  for (const table of [...(sheet.peek('tables')?.entries() ?? [])]) {
    const list = listOfTable(sheet, table)
    const { records } = list
    const { top, bottom } = records
    if (records.left < left || records.right > right) continue
    if (at === top && at + count <= bottom) followFirst(book, sheet, { ...records, top: at + count }, at)
    if (table[1].totals && at > top && at + count - 1 === bottom)
      setRecords(book, sheet, { ...list, records: { ...records, bottom: at - 1 } }, bottom)
  }
}

/** Inserted rows or columns look like the line `like`, and belong to the groups that they stand in. */
export function continueLines(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  { axis, at, count }: Shift,
  like: number | null,
): void {
  const lines = sheet[axis] as Y.Map<RowProps & ColProps>
  const levelOf = (i: number) => lines.get(String(i))?.lvl ?? 0
  const lvl = Math.min(levelOf(at - 1), levelOf(at + count))
  const isRow = axis === 'rows'
  const line = (i: number): CellRange =>
    isRow
      ? { top: i, bottom: i, left: 0, right: MAX_COLS - 1 }
      : { top: 0, bottom: MAX_ROWS - 1, left: i, right: i }
  const cells = like === null ? [] : storedIn(sheet, line(like))
  // As wide as its neighbour, until something longer is typed.
  const w = isRow || like === null ? undefined : sheet.cols.get(String(like))?.w
  book.transact(() => {
    for (let i = at; i < at + count; i++) {
      if (lvl || w)
        lines.set(String(i), { ...lines.get(String(i)), ...(lvl && { lvl }), ...(w && { w, auto: true }) })
      if (!book.hasRoom(cells.length * count)) continue
      for (const [r, c, { s }] of cells) {
        const [row, col] = isRow ? [i, c] : [r, i]
        // What a new column holds is its own: beside dates, an amount of 24500 would be a day of 1967.
        const look = s && (isRow ? s : lookForNumber(s))
        if (look && Object.keys(look).length && !sheet.mergeAt(row, col))
          sheet.cells.set(key(row, col), { ...sheet.cell(row, col), s: look })
      }
    }
    if (isRow) followInserted(book, sheet, { at, count })
    for (const def of sheet.peek('tables')?.values() ?? []) {
      const data = dataRows(def)
      if (isRow && at >= data.top && at + count - 1 <= data.bottom)
        continueColumns(book, sheet, calc, data, at, at + count - 1)
      if (!isRow && def.header && at > def.range.left && at + count - 1 <= def.range.right)
        nameColumns(sheet, def, at, count)
    }
  })
}

/** Formulas name a table's columns by their titles, so new ones need one each. */
function nameColumns(sheet: Sheet, { range }: TableDef, first: number, count: number): void {
  const { top, left, right } = range
  const titles = new Set<string>()
  for (let c = left; c <= right; c++) titles.add(String(sheet.cell(top, c)?.v ?? '').toLowerCase())
  for (let c = first, n = 1; c < first + count; c++) {
    while (titles.has(`${tr('العمود')}${n}`.toLowerCase())) n++
    const v = `${tr('العمود')}${n}`
    titles.add(v.toLowerCase())
    sheet.cells.set(key(top, c), { ...sheet.cell(top, c), v })
  }
}

/** A rule that ends with the records goes on in the new rows. One of a single record does not. */
function continueRules(book: Workbook, sheet: Sheet, data: CellRange, first: number, last: number): void {
  const like = first > data.top ? first - 1 : last + 1
  const grown = <R extends { range: CellRange }>(
    rules: readonly R[] | undefined,
    ruleOn: (rule: R, to: CellRange) => R,
  ) => {
    let isChanged = false
    const next = (rules ?? []).map(rule => {
      const { range } = rule
      const isColumn = range.top < range.bottom || data.top === data.bottom
      const isNear = range.bottom === first - 1 || range.top === last + 1
      if (
        !isColumn ||
        !isNear ||
        !inRange(range, like, Math.max(range.left, data.left)) ||
        !overlaps(range, { ...data, top: like, bottom: like })
      )
        return rule
      isChanged = true
      return ruleOn(rule, { ...range, top: Math.min(range.top, first), bottom: Math.max(range.bottom, last) })
    })
    return isChanged ? next : null
  }
  const validations = grown(sheet.field('validations'), validationOn)
  const cond = grown(sheet.field('cond'), condRuleOn)
  if (validations) book.setSheet(sheet.id, { validations })
  if (cond) book.setSheet(sheet.id, { cond })
}
