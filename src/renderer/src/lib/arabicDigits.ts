// The browser's number fields drop the digits of Arabic keyboards before any code sees them.

import { latinNumerals } from '../../../common/digits'

/** From now on these digits, typed or pasted, arrive in every number field of the window. */
export function startArabicDigits(): void {
  window.addEventListener('beforeinput', retype, true)
}

function retype(event: InputEvent): void {
  const { target, data } = event
  if (!data || !event.cancelable || !(target instanceof HTMLInputElement) || target.type !== 'number') return
  const numerals = latinNumerals(data)
  if (numerals === data) return
  event.preventDefault()
  event.stopImmediatePropagation()
  document.execCommand('insertText', false, numerals) // keeps the field's own undo
}
