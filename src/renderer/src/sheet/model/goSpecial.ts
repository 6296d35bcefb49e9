// Go To Special: the cells of an area that are of one kind.

import { inRange, key, overlaps, unkey } from './address'
import type { Evaluator } from './evaluator'
import type { CellPosition, CellRange, CellRecord, CellValue } from './records'
import { blocksOf, isFilled, storedIn } from './regions'
import { toText } from './values'
import type { Sheet } from './workbook'

/**
 * Which values count for constants and formulas; the other kinds do not look at it.
 */
export interface ValueTypes {
  numbers: boolean
  text: boolean
  logical: boolean
  errors: boolean
}

export type SpecialKind =
  | 'notes'
  | 'constants'
  | 'formulas'
  | 'blanks'
  | 'visible'
  | 'conditional'
  | 'validation'
  | 'rowDiff'
  | 'colDiff'

/**
 * An empty value matches nothing, even with all four types on. What is no number, text or logical
 * value counts as an error.
 */
export function typeMatches(value: CellValue, types: ValueTypes): boolean {
  if (value === null || value === undefined) return false
  if (typeof value === 'number') return types.numbers
  if (typeof value === 'string') return types.text
  if (typeof value === 'boolean') return types.logical
  return types.errors
}

interface Search {
  sheet: Sheet
  calc: Evaluator
  area: CellRange
  active: CellPosition
  types: ValueTypes
  hiddenRow: (r: number) => boolean
}

/**
 * A stored record may carry just a style or a note, so having no formula is not enough.
 */
const isConstant = (cell: CellRecord) => !cell.f && isFilled(cell)

// Kinds that only stored cells can be are found among those; the others need every cell of the area.
const STORED: { [K in SpecialKind]?: (search: Search, cell: CellRecord, r: number, c: number) => boolean } = {
  constants: ({ types }, cell) => isConstant(cell) && typeMatches(cell.v ?? null, types),
  // Judged by the calculated result, not by the formula's text: one that gives a number is picked
  // under `numbers`.
  formulas: ({ sheet, calc, types }, cell, r, c) => !!cell.f && typeMatches(calc.value(sheet, r, c), types),
}

/**
 * The outer function runs once for a search and prepares what it can; the inner one then runs for
 * every cell.
 */
const EVERY: { [K in SpecialKind]?: (search: Search) => (r: number, c: number) => boolean } = {
  blanks:
    ({ sheet }) =>
    (r, c) =>
      !isFilled(sheet.cell(r, c)),
  // Rows and columns are looked up once each, not again for every cell where they cross.
  visible: ({ sheet, area, hiddenRow }) => {
    const rows = new Set<number>()
    const cols = new Set<number>()
    for (let r = area.top; r <= area.bottom; r++) if (!hiddenRow(r)) rows.add(r)
    for (let c = area.left; c <= area.right; c++) if (sheet.colWidth(c) > 0) cols.add(c)
    return (r, c) => rows.has(r) && cols.has(c)
  },
  conditional: ({ sheet, area }) => inSome(sheet.field('cond'), area),
  validation: ({ sheet, area }) => inSome(sheet.field('validations'), area),
  // Each cell is compared with the one of its row in the active column. With 5, 5, 7 in a row and
  // the middle one active, the 7 is picked. `colDiff` does the same down the columns, against the
  // active row.
  rowDiff: search => (r, c) =>
    c !== search.active.c && textAt(search, r, c) !== textAt(search, r, search.active.c),
  colDiff: search => (r, c) =>
    r !== search.active.r && textAt(search, r, c) !== textAt(search, search.active.r, c),
}

function inSome(rules: readonly { range: CellRange }[] | undefined, area: CellRange) {
  // Ranges outside the area are dropped first, so a cell is tested only against those that can
  // hold it. Without rules no cell is picked.
  const ranges = (rules ?? []).map(rule => rule.range).filter(range => overlaps(range, area))
  return (r: number, c: number) => ranges.some(range => inRange(range, r, c))
}

function textAt({ sheet, calc }: Search, r: number, c: number): string {
  return toText(calc.value(sheet, r, c))
}

/** The blocks of the cells of `area`, cut to the used part of the sheet, that `kind` picks. */
export function goSpecial(
  sheet: Sheet,
  calc: Evaluator,
  area: CellRange,
  active: CellPosition,
  kind: SpecialKind,
  types: ValueTypes,
  hiddenRow: (r: number) => boolean,
): CellRange[] {
  const end = sheet.usedEnd()
  // Keeps whole columns affordable: with the last used row at 9, an area down to row 1,000,000
  // ends at 9. If the area starts beyond the used part, the loops below do not run and the result
  // has no cells. Blanks past the used end are therefore not reported.
  const used = { ...area, bottom: Math.min(area.bottom, end.row), right: Math.min(area.right, end.col) }
  const search: Search = { sheet, calc, area: used, active, types, hiddenRow }
  if (kind === 'notes') return blocksOf(noted(sheet, used))
  const stored = STORED[kind]
  if (stored)
    return blocksOf(
      storedIn(sheet, used).flatMap(([r, c, cell]) => (stored(search, cell, r, c) ? [[r, c]] : [])),
    )
  const test = EVERY[kind]?.(search)
  const found: [number, number][] = []
  if (test) {
    for (let r = used.top; r <= used.bottom; r++) {
      for (let c = used.left; c <= used.right; c++) if (test(r, c)) found.push([r, c])
    }
  }
  return blocksOf(found)
}

function noted(sheet: Sheet, area: CellRange): [number, number][] {
  // Notes come from two places, the cell's own record and the sheet's comments. Keys in a set make
  // a cell that has both count once.
  const found = new Set<string>()
  for (const [r, c, cell] of storedIn(sheet, area)) if (cell.note) found.add(key(r, c))
  for (const k of sheet.peek('comments')?.keys() ?? []) if (inRange(area, ...unkey(k))) found.add(k)
  return [...found].map(unkey)
}
