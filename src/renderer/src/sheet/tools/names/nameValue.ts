// What a defined name stands for, in a few characters.

import { type Calc, Ref } from '../../calc'
import { cellCount } from '../../model/address'
import { formattedText } from '../../model/text/formats'
import type { Sheet } from '../../model/workbook'
import type { NameEntry } from './defineName'

const SHOWN = 6

export function nameValue(calc: Calc, active: Sheet, { name, ref, scope }: NameEntry): string {
  const sheet = (scope && calc.book.sheet(scope)) || active
  const value = calc.named(name, { sheet, row: 0, col: 0 })
  if (!(value instanceof Ref))
    return formattedText(calc.try(ref.startsWith('=') ? ref : `=${ref}`, sheet, 0, 0))
  const range = calc.book.clip(value.sheet, value.range)
  const width = range.right - range.left + 1
  const texts = Array.from({ length: Math.min(SHOWN, cellCount(range)) }, (_, i) =>
    formattedText(calc.value(value.sheet, range.top + Math.floor(i / width), range.left + (i % width))),
  )
  return `{${texts.join(';')}${cellCount(range) > SHOWN ? ';…' : ''}}`
}
