// Macros: the recorded steps that a workbook keeps, and their words in the list of steps.

import { tr } from '../../i18n/words'
import { cellName } from './address'
import type { SheetMacro, SheetMacroStep } from './records'
import type { Workbook } from './workbook'

export function macrosOf(book: Workbook): Record<string, SheetMacro> {
  return book.prop('macros') ?? {}
}

/** Null deletes the macro of that name. */
export function saveMacro(book: Workbook, macro: SheetMacro | null, name: string): void {
  const { [name]: _, ...rest } = macrosOf(book)
  const next = macro ? { ...macrosOf(book), [name]: macro } : rest
  book.setProp('macros', Object.keys(next).length ? next : null)
}

export function stepText(step: SheetMacroStep, relative: boolean): string {
  const signed = (n: number) => (n < 0 ? String(n) : `+${n}`)
  const place = (r: number, c: number) => (relative ? `[${signed(r)}, ${signed(c)}]` : cellName(r, c))
  switch (step.kind) {
    case 'select': {
      const first = place(step.top, step.left)
      const one = step.top === step.bottom && step.left === step.right
      return `${tr('تحديد')} ${first}${one ? '' : `:${place(step.bottom, step.right)}`}`
    }
    case 'enter':
      return `${tr('كتابة')} «${step.text}»`
    case 'style':
      return `${tr('تنسيق')} ${Object.keys(step.change).join(', ')}`
    case 'clear':
      return tr('مسح')
    case 'insert':
      return tr('إدراج')
    case 'remove':
      return tr('حذف')
    default:
      return ''
  }
}
