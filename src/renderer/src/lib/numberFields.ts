// The browser's number fields take Latin digits, a point and a sign, and drop all else before any code sees it. So what is typed is
// noted here as it was written, and the field holds the number that this means, as in a cell: 1.234,5 is 1234.5.

import { latinNumerals } from '../../../common/digits'
import { writtenNumber } from '../../../common/writtenNumbers'

interface Entry {
  written: string
  /** What the field shows of it. */
  shown: string
}

/** What stands in the field with the keyboard, as far as it was typed there without a break. */
let entry: Entry | null = null
/** What is being written into it. */
let next: (Entry & { before: Entry; field: HTMLInputElement }) | null = null

/** What a field takes. */
const IN_FIELD = /^-?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?$/i
/** The first number of a pasted text: 2,5 of "2,5 cm", -500 of "-$500 each". The next cell or line has another. */
const NUMBER = /([+-]?)[^\d.,\p{L}+-]*((?:\d|(?<!\p{L})[.,]\d)(?:[\d.,'’\p{Zs}]*\d)?(?:e[+-]?\d+)?)/iu

/** From now on any digits and signs arrive, typed or pasted, in every number field of the window. */
export function startNumberFields(): void {
  window.addEventListener('beforeinput', write, true)
  window.addEventListener('input', hear, true)
  window.addEventListener('focusin', () => {
    entry = next = null
  })
}

function write(event: InputEvent): void {
  const { target: field, data } = event
  if (!data || !event.cancelable || !(field instanceof HTMLInputElement) || field.type !== 'number') return
  settle() // the browser tells of no sign that the field refuses
  const before =
    entry && valueIn(entry) === field.value ? entry : { written: field.value, shown: field.value }
  const latin = latinNumerals(data.replaceAll('،', ','))
  const isSign = latin.length === 1
  const shown = isSign ? signOf(latin, before.written) : numberIn(latin)
  next = { written: isSign ? latin : shown, shown, before, field }
  if (shown === data) return
  event.preventDefault()
  event.stopImmediatePropagation()
  if (shown) insert(shown)
}

function hear({ target, inputType }: Event & { inputType?: string }): void {
  if (target !== next?.field) return
  if (inputType) settle()
  else entry = next = null // a stepper, which is announced as if its value were typed
}

/** Looks where that has gone, and has the field hold the number that stands there now. */
function settle(): void {
  if (!next) return
  const { before, field, ...added } = next
  next = null
  const written = before.written + added.written
  // At the end, in place of all, or nowhere, as a second point.
  const places = [{ written, shown: before.shown + added.shown }, added, { written, shown: before.shown }]
  const found = places.find(place => valueIn(place) === field.value) ?? null
  entry = found
  const number = found && writtenNumber(written)
  if (number === null || found === added || number === Number(valueIn(found!))) return
  entry = { written, shown: String(number) }
  // Signs of other keyboards are written by a command, and none runs within another.
  queueMicrotask(() => {
    field.select()
    insert(String(number))
  })
}

/** The only insertion that those who listen take for typing. */
const insert = (text: string) => document.execCommand('insertText', false, text)

/** The value of a field that shows this. */
const valueIn = ({ shown }: Entry) => (IN_FIELD.test(shown) ? shown.replace(/\.$/, '') : '')

/** What the field takes of a single character. */
function signOf(char: string, before: string): string {
  if (/[\d.+-]/.test(char)) return char
  if (char === ',') return '.'
  return /e/i.test(char) && /\d$/.test(before) ? char : ''
}

function numberIn(text: string): string {
  if (IN_FIELD.test(text)) return text
  const [, sign, digits] = NUMBER.exec(text) ?? []
  // A telephone number has no business here: blanks part thousands.
  return digits ? String(writtenNumber(sign + digits, true) ?? Number.parseFloat(sign + digits)) : ''
}
