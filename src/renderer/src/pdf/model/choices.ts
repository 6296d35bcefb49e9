// What the lists of a form offer.

import { PDFArray, type PDFContext, type PDFDict } from '@cantoo/pdf-lib'
import { inherited } from './document'
import { nameOf, numberIn, resolved, textOf } from './objects'

const TAKES_ANY_TEXT = 1 << 18

/** What the field holds, and what it shows for it. */
export type Choice = readonly [value: string, shown: string]

/** Nothing for a field that is no list. */
export function choicesOf(context: PDFContext, field: PDFDict): Choice[] | undefined {
  const entry = (name: string) => inherited(context, field, name)
  if (nameOf(context, entry('FT')) !== 'Ch') return undefined
  const list = resolved(context, entry('Opt'))
  return (list instanceof PDFArray ? list.asArray() : []).map(item => {
    const pair = resolved(context, item)
    const [value, shown = value] = pair instanceof PDFArray ? pair.asArray() : [pair]
    return [textOf(context, value) ?? '', textOf(context, shown) ?? '']
  })
}

export function takes(context: PDFContext, field: PDFDict, text: string): boolean {
  const choices = choicesOf(context, field)
  if (!choices || (numberIn(context, inherited(context, field, 'Ff')) ?? 0) & TAKES_ANY_TEXT) return true
  return choices.some(choice => choice.includes(text))
}
