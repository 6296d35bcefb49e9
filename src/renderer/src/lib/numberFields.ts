// The browser's number fields drop the digits of Arabic keyboards and decimal commas before any code sees them.

import { latinNumerals } from '../../../common/digits'

/** A number that is being typed with a comma: what the field holds of it, and whether the comma parts thousands. */
interface Typed {
  field: HTMLInputElement
  text: string
  isGrouped: boolean
}
let typed: Typed | undefined

const WITH_THOUSANDS = /^[+-]?[1-9]\d{0,2}(?:,\d{3})+(?:\.\d*)?$/
/** What a pasted amount has besides: its currency, blanks and line ends. */
const AROUND = /[^\d.,e+-]|e(?![+-]?\d)/gi
const THREE_DECIMALS = /^[+-]?[1-9]\d{0,2}\.\d{3}$/

/** From now on both arrive, typed or pasted, in every number field of the window. As in a cell, 1,5 is 1.5 and 1,500 1500. */
export function startNumberFields(): void {
  window.addEventListener('beforeinput', retype, true)
  window.addEventListener('input', groupThousands, true)
}

function retype(event: InputEvent): void {
  const { target, data } = event
  if (!data || !event.cancelable || !(target instanceof HTMLInputElement) || target.type !== 'number') return
  if (data.includes('.')) typed = undefined
  // The Arabic sign of thousands has that one meaning.
  const latin = latinNumerals(data.replaceAll('٬', ''))
  const numerals = latin.includes(',') ? latin.replace(AROUND, '') : latin
  // Before a comma that is none of thousands, points are: 1.234,50.
  const text = WITH_THOUSANDS.test(numerals)
    ? numerals.replaceAll(',', '')
    : numerals.replace(/\.(?=.*,)/g, '').replace(',', '.')
  if (text === data) return
  event.preventDefault()
  event.stopImmediatePropagation()
  if (!text) return
  if (numerals === ',') {
    if (typed?.isGrouped && typed.field === target && typed.text === target.value) return
    typed = { field: target, text: `${target.value}.`, isGrouped: false }
  }
  document.execCommand('insertText', false, text) // keeps the field's own undo
}

/** Only the third digit behind a comma tells that it parts thousands. */
function groupThousands(event: Event): void {
  const before = typed
  if (!before || before.field !== event.target || (event as InputEvent).data === '.') return
  const { field, text, isGrouped } = before
  if (!field.value.startsWith(text)) typed = undefined
  else if (!isGrouped && THREE_DECIMALS.test(field.value)) {
    const whole = field.value.replace('.', '')
    typed = { field, text: whole, isGrouped: true }
    // An Arabic digit is written by a command, and none runs within another.
    queueMicrotask(() => {
      field.select()
      document.execCommand('insertText', false, whole)
    })
  }
}
