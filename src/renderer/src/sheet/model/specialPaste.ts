// Paste Special: parts of what was copied, calculated with what stands there, or linked to it.

import { cellRef, key, quoted } from './address'
import {
  type Clip,
  fixedValue,
  goingOn,
  type MaybeCell,
  passedOver,
  pasteColours,
  pasteEntryRules,
  placeOf,
  type Source,
  sourceOf,
  turning,
  withFormat,
} from './clipboard'
import { asItStands } from './copiedCells'
import type { Evaluator } from './evaluator'
import type { CellRange, CellRecord, CellValue } from './records'
import { finish, part, STEP, type Steps } from './slices'
import { copied } from './together/carried'
import { type CellWrites, clean, type Sheet, type Workbook } from './workbook'

/**
 * `link` goes before the others as long as the copied sheet is known. `op` counts for the kinds in
 * CALCULATED alone; with `formats` or `notes` it changes no value.
 */
export interface PasteOptions {
  what:
    | 'all'
    | 'formulas'
    | 'values'
    | 'formats'
    | 'notes'
    | 'validation'
    | 'noBorders'
    | 'widths'
    | 'formulasNumbers'
    | 'valuesNumbers'
  op: 'none' | 'add' | 'sub' | 'mul' | 'div'
  skipBlanks: boolean
  transpose: boolean
  link: boolean
}

/**
 * Both tables lack `none`, so `op` has to be checked before either is asked.
 */
const SIGNS: Readonly<Record<string, string>> = { add: '+', sub: '-', mul: '*', div: '/' }
const OPERATIONS: Readonly<Record<string, (x: number, y: number) => number>> = {
  add: (x, y) => x + y,
  sub: (x, y) => x - y,
  mul: (x, y) => x * y,
  div: (x, y) => x / y,
}
/**
 * The kinds that may bring colours along, and, apart from `formats`, entry rules.
 */
const LOOKS = new Set<PasteOptions['what']>(['all', 'noBorders', 'formats'])
const CALCULATED = new Set<PasteOptions['what']>(['all', 'values', 'formulas', 'valuesNumbers'])

/**
 * Runs the steps to their end in one go and calls the writer that they hand out.
 */
export const pasteSpecial = (...what: Parameters<typeof specialSteps>): CellRange =>
  finish(specialSteps(...what))()

/** The reading half of that; what it hands out writes. */
export function* specialSteps(
  book: Workbook,
  calc: Evaluator,
  copy: Clip,
  sheet: Sheet,
  at: CellRange,
  options: PasteOptions,
): Steps<() => CellRange> {
  const clip = asItStands(copy)
  // Reading the source takes the first 0.3 of the progress; the loop over the rows shares the
  // rest.
  const source = yield* part(sourceOf(book, calc, clip, options.transpose), 0, 0.3)
  const { height, width } = source
  const { rows, target } = placeOf(book, sheet, at, source, passedOver(sheet, calc, clip))
  const on = source.sheet ?? sheet
  const goOn = goingOn(clip, on, sheet, target)
  // Stays null unless rows and columns change places; the cells are then moved by `copied`.
  const turn = options.transpose ? turning(clip, source, sheet, rows) : null
  const writes: CellWrites = { sheet, keys: [], records: [] }
  for (const [i, r] of rows.entries()) {
    if (i % STEP === STEP - 1) yield 0.3 + (0.7 * i) / rows.length
    for (let c = target.left; c <= target.right; c++) {
      // A larger target repeats the source: with a width of 2, four target columns read 0, 1, 0,
      // 1.
      const column = (c - target.left) % width
      const from = source.at(i % height, column)
      // A formula is no blank, whatever its result; a cell with nothing but a look or a note is
      // one.
      if (options.skipBlanks && !from.cell?.f && from.cell?.v === undefined) continue
      const there = sheet.cell(r, c)
      let record: CellRecord | null
      if (options.link && source.sheet) {
        const prefix = source.sheet === sheet ? '' : quoted(source.sheet.name)
        record = { ...there, f: `=${prefix}${cellRef(from.r, from.c)}` }
      } else {
        const now = calc.value(sheet, r, c)
        // Such cells get no record at all, so they stay as they are. A number written under a
        // merged area would be out of sight.
        if (isOutside(now, from.value, options) || (options.op !== 'none' && isCoveredCell(sheet, r, c)))
          continue
        // `turn` gets the start of the repetition: with a height of 3, row index 4 gives 3. That
        // is an index into `rows`, while the column is one of the sheet.
        const copy =
          from.cell &&
          (turn?.(from.cell, from.held, i - (i % height), c - column) ??
            copied(goOn(from.cell, from), on, r - from.r, c - from.c, sheet))
        record = calculated(from.value, now, there, options) ?? specialRecord(from, there, options.what, copy)
      }
      // Keys and records belong together by position, so both lists must grow in the same pass.
      writes.keys.push(key(r, c))
      writes.records.push(clean(record))
    }
  }
  // Nothing is written until this is called, so steps that are given up halfway leave the book
  // untouched.
  return () =>
    book.transact(() => {
      book.setAllowedCells(writes)
      if (source.sheet && options.what === 'widths')
        pasteWidths(book, source, clip, sheet, target, options.transpose)
      // Where rows were passed over, `rows` is shorter than the target is high, and what is laid
      // over a whole range would not fit.
      const isBlock = rows.length === target.bottom - target.top + 1
      const hasLooks = isBlock && LOOKS.has(options.what) && !options.link && !options.transpose
      if (hasLooks) pasteColours(book, source, clip, sheet, target)
      const isWhole = hasLooks && options.what !== 'formats' && options.op === 'none'
      if (isWhole || options.what === 'validation')
        pasteEntryRules(book, source, clip, sheet, target, options.transpose)
      return target
    })
}

/** Of a merged area, the first cell alone has a value. */
function isCoveredCell(sheet: Sheet, r: number, c: number): boolean {
  // The top left cell of the area is not covered: neither comparison holds for it.
  const area = sheet.mergeAt(r, c)
  return !!area && (area.top < r || area.left < c)
}

/** An operation leaves what it cannot calculate with: a "hemolysed" among results, and a result beside a gap. */
const isOutside = (x: CellValue, y: CellValue, { op, what }: PasteOptions): boolean =>
  op !== 'none' && CALCULATED.has(what) && x !== null && (typeof x !== 'number' || typeof y !== 'number')

/** The result of the operation, or null when it does not apply and the cell is pasted as it is. */
function calculated(
  y: CellValue,
  x: CellValue,
  there: MaybeCell,
  { op, what }: PasteOptions,
): CellRecord | null {
  // Null leads to a plain paste, as for a text put into an empty cell. A formula is wrapped
  // instead: =A1+2 times -3 becomes =(A1+2)*(-3).
  if (op === 'none' || !CALCULATED.has(what) || typeof y !== 'number') return null
  if (x !== null && typeof x !== 'number') return null
  // Whatever it reads may change later.
  if (there?.f) return { ...there, f: `=(${there.f.slice(1)})${SIGNS[op]}${y < 0 ? `(${y})` : y}` }
  // What stands there comes first, and an empty cell counts as 0: subtracting 4 from 10 gives 6,
  // and from a gap -4.
  const result = OPERATIONS[op](x ?? 0, y)
  // 6/0 and 0/0 are not finite; the formula shows the division error in their place.
  return Number.isFinite(result) ? { ...there, f: undefined, v: result } : { ...there, f: '=1/0' }
}

/**
 * `value` is the calculated value of the source, `cell` its record already moved to the new place.
 */
function specialRecord(
  { value }: ReturnType<Source['at']>,
  there: MaybeCell,
  what: PasteOptions['what'],
  cell: MaybeCell,
): CellRecord | null {
  const f = cell?.f
  switch (what) {
    case 'all':
      return cell ?? null
    case 'noBorders': {
      if (!cell) return null
      const { bt: _t, bb: _b, bl: _l, br: _r, ...s } = cell.s ?? {}
      return { ...cell, s }
    }
    case 'formulas':
      return { ...there, f, v: cell?.v }
    case 'formulasNumbers':
      return { ...there, f, v: cell?.v, s: withFormat(there?.s, cell) }
    case 'values':
      // `f` has to be named here, or the formula that stood there would come back with the spread.
      return { ...there, f: undefined, v: fixedValue(value) }
    case 'valuesNumbers':
      return { ...there, f: undefined, v: fixedValue(value), s: withFormat(there?.s, cell) }
    case 'formats':
      return { ...there, s: cell?.s }
    case 'notes':
      return { ...there, note: cell?.note }
    default:
      // `widths` and `validation` put back what stands there; their work is done when the writer
      // runs.
      return there ?? null
  }
}

function pasteWidths(
  book: Workbook,
  source: Source,
  clip: Clip,
  sheet: Sheet,
  target: CellRange,
  transpose: boolean,
): void {
  for (let c = target.left; c <= target.right; c++) {
    // Transposed, the target columns take the width of the first copied one.
    const from = clip.range.left + (transpose ? 0 : (c - target.left) % source.width)
    book.setColWidth(sheet, [c], source.sheet!.cols.get(String(from))?.w ?? null)
  }
}
