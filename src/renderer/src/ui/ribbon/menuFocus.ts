// Keys of a menu that the pointer opened. The press left the focus in the text, so that a command acts on the selection
// there; the first key brings it into the menu.

import { focusables, goToTyped } from '../focus'

const PASSING = /^(Shift|Control|Alt|AltGraph|Meta|CapsLock|NumLock|GroupNext|GroupPrevious|F\d+)$/
const TEXT_FIELD = 'input:not([type="checkbox"], [type="radio"], [type="range"], [type="color"]), textarea'

export const isChord = (event: Pick<KeyboardEvent, 'ctrlKey' | 'metaKey' | 'altKey' | 'getModifierState'>) =>
  (event.ctrlKey || event.metaKey || event.altKey) && !event.getModifierState('AltGraph')

/** Answers whether the key belonged to the menu. A letter that a field of the menu can take is written there. */
export function bringFocusInto(panel: HTMLElement, event: KeyboardEvent): boolean {
  const { key } = event
  if (PASSING.test(key) || isChord(event)) return false
  event.stopImmediatePropagation()
  const writes = key.length === 1 || key === 'Process'
  const field = panel.querySelector<HTMLElement>(TEXT_FIELD)
  if (writes && field && key !== ' ') {
    field.focus()
    return true
  }
  event.preventDefault()
  const chosen = panel.querySelector<HTMLElement>('.menu-item.checked:enabled')
  const items = focusables(panel)
  if (writes && key !== ' ') goToTyped(panel, key)
  else (key === 'ArrowUp' || key === 'End' ? items.at(-1) : (chosen ?? items[0]))?.focus()
  return true
}
