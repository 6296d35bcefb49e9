// Values that show otherwise than they are: amounts and dates that a form's own scripts write in their way, such as 1,234.50 € for
// 1234.5, and words with looks of their own. Not every reader can draw them: here such a look is taken as it is.

import type { PDFContext, PDFDict } from '@cantoo/pdf-lib'
import { inherited } from './document'
import { lookOf } from './fieldGrounds'
import { asDict, decodeStream, key, toLatin1 } from './objects'
import { Scanner, type Value } from './scanner'

export const isFormatted = (context: PDFContext, field: PDFDict): boolean =>
  !!inherited(context, field, 'RV') || !!asDict(context, inherited(context, field, 'AA'))?.has(key('F'))

const DECIMALS = /[.,](\d\d?)\D*$/ // three figures may be thousands

/** Whether a field's look is of this value: some programs fill forms in without changing the looks. */
export function looksLike(context: PDFContext, field: PDFDict, value: string): boolean {
  const look = lookOf(context, field)
  const shown = look ? textOfLook(toLatin1(decodeStream(look.stream))) : ''
  const letters = (text: string) => text.replace(/\s/g, '')
  if (letters(shown) === letters(value)) return true
  const amount = Number(value.replace(',', '.'))
  const [, decimals = ''] = DECIMALS.exec(shown) ?? []
  const figures = (text: string) => text.replace(/\D/g, '')
  return Number.isFinite(amount) && figures(shown) === figures(amount.toFixed(decimals.length))
}

/** In the codes of its font, which are those of the letters in nearly all forms. */
function textOfLook(content: string): string {
  const scanner = new Scanner(content)
  let text = ''
  while (scanner.at < content.length) text += stringsIn(scanner.value())
  return text
}

function stringsIn(value: Value | undefined): string {
  if (Array.isArray(value)) return value.map(stringsIn).join('')
  return value && typeof value === 'object' && 'str' in value ? String.fromCharCode(...value.str) : ''
}
