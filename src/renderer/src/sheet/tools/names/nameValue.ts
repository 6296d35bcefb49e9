// What a defined name stands for, in a few characters.

import { type Calc, Ref } from '../../calc'
import { cellCount } from '../../model/address'
import type { CellPosition } from '../../model/records'
import { countedFrom } from '../../model/references'
import { formattedText } from '../../model/text/formats'
import type { Sheet } from '../../model/workbook'
import type { NameEntry } from './defineName'

/**
 * Caps how many cells are read, so a name for a large range costs no more than a small one.
 */
const SHOWN = 6

/** Seen from the cell `at`. */
export function nameValue(
  calc: Calc,
  active: Sheet,
  { name, ref, scope }: NameEntry,
  { r, c }: CellPosition,
): string {
  const sheet = (scope && calc.book.sheet(scope)) || active
  const value = calc.named(name, { sheet, row: r, col: c })
  // A name that gives no reference, such as a constant or a sum, is calculated as a formula from
  // the given cell.
  if (!(value instanceof Ref)) {
    const formula = countedFrom(ref.startsWith('=') ? ref : `=${ref}`, r, c)
    return formattedText(calc.try(formula, sheet, r, c))
  }
  const range = calc.book.clip(value.sheet, value.range)
  const width = range.right - range.left + 1
  // Goes along the rows: in a range two columns wide, i = 3 is the second row's second cell. Eight
  // cells give six texts and then the ellipsis.
  const texts = Array.from({ length: Math.min(SHOWN, cellCount(range)) }, (_, i) =>
    formattedText(calc.value(value.sheet, range.top + Math.floor(i / width), range.left + (i % width))),
  )
  return `{${texts.join(';')}${cellCount(range) > SHOWN ? ';…' : ''}}`
}
