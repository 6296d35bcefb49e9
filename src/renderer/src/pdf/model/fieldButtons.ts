// Buttons of a form that have no look of their own: readers draw their captions, and the marks of boxes that are ticked.

import type { PDFContext, PDFDict } from '@cantoo/pdf-lib'
import { inherited } from './document'
import { dictIn, key, nameOf, numberIn, textOf } from './objects'

const ONE_OF_SEVERAL = 1 << 15
const HAS_CAPTION = 1 << 16
const TICK = '✔'
/** By how a box names its mark. */
const MARKS: Record<string, string> = { 4: TICK, 8: '✘', l: '●', u: '◆', n: '■', H: '★' }

export interface ButtonText {
  text: string
  state?: string // of a box to tick: the name under which it shows its mark
}

/** Nothing for a button with a picture, and for one of several: which of these is chosen, only looks could tell. */
export function textOfButton(context: PDFContext, field: PDFDict): ButtonText | undefined {
  const flags = numberIn(context, inherited(context, field, 'Ff')) ?? 0
  const style = dictIn(context, field, 'MK')
  const text = textOf(context, style?.get(key('CA'))) ?? ''
  if (flags & HAS_CAPTION) return style?.has(key('I')) ? undefined : { text }
  if (flags & ONE_OF_SEVERAL) return undefined
  const states = [field.get(key('AS')), inherited(context, field, 'V')].map(state => nameOf(context, state))
  return { text: MARKS[text] ?? TICK, state: states.find(state => state && state !== 'Off') ?? 'Yes' }
}
