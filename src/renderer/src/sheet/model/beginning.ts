// Beginnings: the first record of a running balance. Its number may be typed, as in the statements of banks, or go on from an
// opening balance that stands outside the list.

import { union } from './address'
import type { Evaluator } from './evaluator'
import type { CellRange } from './records'
import { readsAnyOf, rewriteRefs } from './references'
import { isFilled } from './regions'
import { round15 } from './text/entry'
import type { Sheet } from './workbook'

const written = (number: number) => (number < 0 ? `(${number})` : String(number))

/** Formulas that are read through others. */
const DEEPEST = 5

/**
 * The formula with numbers in place of its cells: in the midst of a change, the evaluator does not know yet where they
 * stand. #REF! where it reads anything else.
 */
function inNumbers(sheet: Sheet, formula: string, depth = 0): string {
  return rewriteRefs(formula, ({ context, range: { top, left, bottom, right } }) => {
    if (context?.length || typeof top !== 'number' || typeof left !== 'number') return null
    if (top !== bottom || left !== right) return null
    const cell = sheet.cell(top, left)
    if (!isFilled(cell)) return '0'
    if (cell!.f) return depth < DEEPEST ? `(${inNumbers(sheet, cell!.f, depth + 1).slice(1)})` : null
    return typeof cell!.v === 'number' ? written(cell!.v) : null
  })
}

/**
 * The number typed in row `r`, said as the other records count: an opening, and what its own record adds. So it counts on
 * wherever the record goes, and so does whatever takes its place. `next` is the row whose formula goes on from it. Null
 * where there is no such formula.
 */
export function beginningFormula(
  sheet: Sheet,
  calc: Evaluator,
  c: number,
  r: number,
  next: number,
): string | null {
  const { v: typed, f: own } = sheet.cell(r, c) ?? {}
  const f = next < 0 ? undefined : sheet.cell(next, c)?.f
  if (typeof typed !== 'number' || own || !f) return null
  let goesOn = false
  const from = (opening: number) =>
    rewriteRefs(f, reference => {
      const { top, bottom, left, right, $top } = reference.range
      if (top === next && bottom === next)
        return { ...reference, range: { ...reference.range, top: r, bottom: r } }
      if (top !== r || bottom !== r || left !== c || right !== c) return $top ? reference : null
      goesOn = true
      return written(opening)
    })
  const balance = (formula: string) => calc.evalAt(inNumbers(sheet, formula), sheet, r, c)
  const added = balance(from(0))
  if (!goesOn || typeof added !== 'number') return null
  const formula = from(round15(typed - added))
  const counted = balance(formula)
  return typeof counted === 'number' && Math.abs(counted - typed) < 1e-6 ? formula : null
}

/** The records with the columns beside them that the formula of row `r` reads there. */
function withColumnsRead(records: CellRange, formula: string, r: number): CellRange {
  let whole = records
  rewriteRefs(formula, reference => {
    const { top, bottom, left, right, $top } = reference.range
    const isOwn = !reference.context?.length && !$top && top === r && bottom === r
    if (isOwn && typeof left === 'number' && typeof right === 'number')
      whole = union(whole, { top, bottom, left, right })
    return reference
  })
  return whole
}

/**
 * The formula in row `from` with which a running column begins, as it reads in row `to`. Whatever it reads outside the records, in
 * place of the row above, is the opening balance, and stays the same. Null where it reads other records, or the opening balance
 * without its own record. `usual` is how the others would read in row `from`.
 */
export function movedBeginning(
  sheet: Sheet,
  records: CellRange,
  formula: string,
  usual: string,
  from: number,
  to: number,
): string | null {
  const list = withColumnsRead(records, usual, from)
  let [readsOwn, readsOthers, hasOpening] = [false, false, false]
  const moved = rewriteRefs(formula, reference => {
    const { range } = reference
    const isListed = readsAnyOf(reference, sheet.name, list)
    const isOwn = isListed && range.top === from && range.bottom === from && !range.$top && !range.$bottom
    readsOwn ||= isOwn
    readsOthers ||= isListed && !isOwn
    hasOpening ||= !isListed
    return isOwn ? { ...reference, range: { ...range, top: to, bottom: to } } : reference
  })
  return readsOthers || (hasOpening && !readsOwn) ? null : moved
}
