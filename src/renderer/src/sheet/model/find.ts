// Find: cells that hold a text, and the text replaced as if the cell were typed again.

import { reader, replaced as replacedIn, searchFor } from '../../lib/textSearch'
import { unkey } from './address'
import { hasCondFormats } from './cellLook'
import type { Evaluator } from './evaluator'
import { inFormulaText } from './formulaSearch'
import { hidesFormula } from './protection'
import type { CellKey, CellRecord, CellValue } from './records'
import { NUMBERS, shownSearch } from './shownSearch'
import { FORMULA_STEP, finish, STEP, type Steps, sortSteps } from './slices'
import { formatOf, shownFormat } from './text/cellText'
import { cellToEntry, decimalUnder, entryToCell } from './text/entry'
import { formattedText, mayShowInNumber } from './text/formats'
import { orderOf } from './text/typedDates'
import { fieldReader, mannersOf } from './text/typedFields'
import type { Sheet, Workbook } from './workbook'

export interface FindOptions {
  matchCase: boolean
  /** The whole text must be equal. */
  whole: boolean
  /** Searches the text of formulas in place of what they show. */
  inFormulas: boolean
  allSheets: boolean
  /** The sheet searched without `allSheets`. */
  sheet: Sheet
}

export interface FindHit {
  sheetId: string
  r: number
  c: number
}

/** Sheet by sheet in workbook order, each by row and then by column. */
export function findAll(book: Workbook, calc: Evaluator, text: string, opts: FindOptions): FindHit[] {
  return finish(findSteps(book, calc, text, opts))
}

export function* findSteps(
  book: Workbook,
  calc: Evaluator,
  text: string,
  opts: FindOptions,
): Steps<FindHit[]> {
  let all: FindHit[] = []
  for (const sheet of opts.allSheets ? book.sheets() : [opts.sheet]) {
    const isFound = cellFinder(sheet, calc, text, opts)
    if (!isFound) return all
    const hits: FindHit[] = []
    let count = 0
    // The map inside the shared one: its own walks cannot be interrupted, or are several times slower.
    for (const [k, item] of sheet.cells._map) {
      if (++count % FORMULA_STEP === 0) yield
      if (item.deleted || !isFound(item.content.getContent()[item.length - 1], k)) continue
      const [r, c] = unkey(k)
      hits.push({ sheetId: sheet.id, r, c })
    }
    all = all.concat(yield* sortSteps(hits, (a, b) => a.r - b.r || a.c - b.c))
  }
  return all
}

/** The test of one stored cell. A million pass it, so only those without a value of their own ask the evaluator. */
function cellFinder(
  sheet: Sheet,
  calc: Evaluator,
  typed: string,
  { matchCase, whole, inFormulas }: FindOptions,
): ((cell: CellRecord, k: CellKey) => boolean) | null {
  const search = shownSearch(typed, { matchCase, isWhole: whole })
  if (!search) return null
  const { text } = reader(NUMBERS)(typed)
  const holds = (value: CellValue, format: string | undefined) => {
    const shown = formattedText(value, format)
    return typeof value === 'number' ? search.isInNumber(shown) : search.isIn(shown)
  }
  const { isIn: isInFormula } = inFormulaText(search)
  const possible = new Map<string | undefined, boolean>()
  const mayBeIn = (code: string | undefined) =>
    possible.get(code) ?? possible.set(code, mayShowInNumber(text, code || undefined)).get(code)
  const hasRules = hasCondFormats(sheet)
  return (cell, k) => {
    const { f, v, s } = cell
    if (f && inFormulas && !hidesFormula(sheet, cell)) return isInFormula(f)
    if (hasRules) return holds(calc.value(sheet, ...unkey(k)), shownFormat(sheet, calc, ...unkey(k)))
    if (f || v === undefined) return holds(calc.value(sheet, ...unkey(k)), formatOf(sheet, cell))
    return (typeof v !== 'number' || !!mayBeIn(s?.fmt)) && holds(v, s?.fmt)
  }
}

/** What is replaced in: a text without the sign that keeps it one, a date as it was found where it can be typed so. */
function textOf(cell: CellRecord): string {
  const { f, v, s } = cell
  if (!f && typeof v === 'string') return v
  if (f || typeof v !== 'number' || !orderOf(s?.fmt)) return cellToEntry(cell)
  const shown = formattedText(v, s?.fmt)
  return entryToCell(shown, cell).v === v ? shown : cellToEntry(cell)
}

/** Replaces in the cells given, and types the results there; those that were texts are read as whole columns. */
export const replaceIn = (book: Workbook, ...what: Replacing): ReplacedCount =>
  typeReplaced(book, finish(replaceSteps(book, ...what)))

type Replacing = [
  calc: Evaluator,
  hits: readonly FindHit[],
  find: string,
  replace: string,
  options: Pick<FindOptions, 'matchCase' | 'whole'>,
]

export interface ReplacedCount {
  /** The number of cells that changed. */
  changed: number
  left: readonly LeftFormula[]
}

/** One that stays as it is, since it would name what does not exist. */
interface LeftFormula extends FindHit {
  f: string
}

/** A cell, and what is typed there. */
interface Replaced {
  sheet: Sheet
  r: number
  c: number
  was: CellRecord
  record: CellRecord
}

export interface ReplacePlan {
  replaced: readonly Replaced[]
  left: readonly LeftFormula[]
}

/** The reading half of that. */
export function* replaceSteps(
  book: Workbook,
  ...[calc, hits, find, replace, { matchCase, whole }]: Replacing
): Steps<ReplacePlan> {
  const replaced: Replaced[] = []
  const left: LeftFormula[] = []
  const search = searchFor(find, { ...NUMBERS, matchCase, isWhole: whole })
  if (!search) return { replaced, left }
  const formulaSearch = inFormulaText(search)
  const columns = new Map<string, { cell: CellRecord; sheet: Sheet; r: number; c: number; text: string }[]>()
  for (const [i, hit] of hits.entries()) {
    const { sheetId, r, c } = hit
    if (i % STEP === 0) yield i / hits.length / 2
    const sheet = book.sheet(sheetId)
    const cell = sheet?.cell(r, c)
    if (!sheet || !cell) continue
    const entry = textOf(cell)
    const { f, v } = cell
    const { text: changed, count } = replacedIn(entry, f ? formulaSearch : search, replace)
    // 1,000.50 stands for 1000.5, and for no amount with more digits that only shows so.
    const meant = () => entryToCell(find, cell, { decimal: decimalUnder(cell.s?.fmt) }).v
    const isAmount = !count && !f && typeof v === 'number' && meant() === v
    const text = isAmount ? replace : changed
    if (text === entry) continue
    if (f && text.startsWith('=') && calc.missing(text, sheet, r, c) > calc.missing(f, sheet, r, c)) {
      left.push({ ...hit, f })
      continue
    }
    const name = `${sheetId} ${c}`
    if (!columns.has(name)) columns.set(name, [])
    columns.get(name)!.push({ cell, sheet, r, c, text })
  }
  for (const changes of columns.values()) {
    const isText = ({ cell }: { cell: CellRecord }) => !cell.f && typeof cell.v === 'string'
    const cellOf = fieldReader(mannersOf(changes.filter(isText).map(({ text }) => [text])))
    for (const change of changes) {
      const { cell: was, sheet, r, c, text } = change
      const record = isText(change)
        ? cellOf(text, 0, was)
        : entryToCell(text, was, { decimal: decimalUnder(was.s?.fmt) })
      if (replaced.push({ sheet, r, c, was, record }) % STEP === 0)
        yield 0.5 + replaced.length / hits.length / 2
    }
  }
  return { replaced, left }
}

/** A protected cell does not change. */
export function typeReplaced(book: Workbook, { replaced, left }: ReplacePlan): ReplacedCount {
  return book.transact(() => {
    let changed = 0
    for (const { sheet, r, c, was, record } of replaced) {
      book.setCell(sheet, r, c, record, true)
      if (sheet.cell(r, c) !== was) changed++
    }
    return { changed, left }
  })
}
