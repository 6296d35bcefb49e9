// The keys of a ribbon's panel: Tab goes from group to group, with a stop at each field that one types in, and the arrow
// keys move inside a group as its controls stand on screen.

import type { KeyboardEvent } from 'react'
import { focusables } from '../focus'
import { neighbour } from '../gridKeys'
import { besideText } from '../regions'
import { isChord } from './menuFocus'

const FIELD = 'input:not([type="checkbox"], [type="radio"], [type="color"]), textarea'

const controlsOf = (group: HTMLElement) => focusables(group).filter(control => !control.closest('.popover'))

function enter(control: HTMLElement | undefined): void {
  control?.focus()
  if (control instanceof HTMLInputElement) control.select()
}

const TAKEN_WITHIN = 300 // ms
const IN_DOCUMENT = '[data-region="document"]'

/** The value of the field that was left runs a command, which takes the focus into the text only a frame later. */
function enterToStay(control: HTMLElement | undefined): void {
  enter(control)
  if (!control || control.closest(IN_DOCUMENT)) return
  const staying = new AbortController()
  const listen = { signal: staying.signal, capture: true }
  const leave = () => staying.abort()
  const takeBack = ({ target }: FocusEvent) => (target as Element).closest(IN_DOCUMENT) && control.focus()
  document.addEventListener('focusin', takeBack, listen)
  document.addEventListener('pointerdown', leave, listen)
  document.addEventListener('keydown', ({ key }) => key.length > 1 && key !== 'Shift' && leave(), listen)
  setTimeout(leave, TAKEN_WITHIN)
}

/** The arrow keys stay with a field's value, but for the sideways ones over a text that is selected whole. */
function isOwnKey(field: HTMLElement, key: string): boolean {
  if (!field.matches(FIELD)) return false
  if (key === 'ArrowUp' || key === 'ArrowDown') return true
  const { value } = field as HTMLInputElement
  return !!value && getSelection()?.toString() !== value
}

/** After a field the next one of its group, as in a form; else the nearest group. Its other controls are no stops. */
function nextStop(group: HTMLElement, control: HTMLElement, by: 1 | -1): HTMLElement | undefined {
  const fields = controlsOf(group).filter(each => each.matches(FIELD))
  const field = control.matches(FIELD) && fields[fields.indexOf(control) + by]
  if (field) return field
  const groups = [...group.parentElement!.querySelectorAll<HTMLElement>(':scope > .rb-group')]
  for (let at = groups.indexOf(group) + by; groups[at]; at += by) {
    const [first] = controlsOf(groups[at])
    if (first) return first
  }
  const panel = group.closest('.rb-panel')!
  const side = by > 0 ? Node.DOCUMENT_POSITION_FOLLOWING : Node.DOCUMENT_POSITION_PRECEDING
  const outside = besideText(focusables(document.body)).filter(
    control => !panel.contains(control) && panel.compareDocumentPosition(control) & side,
  )
  return outside.at(by > 0 ? 0 : -1)
}

function moveInside(group: HTMLElement, control: HTMLElement, key: string): void {
  const controls = controlsOf(group)
  const at = controls.indexOf(control)
  const boxes = controls.map(each => each.getBoundingClientRect())
  const next = neighbour(boxes, at, key)
  if (next !== at) enter(controls[next])
  // At the end of a row the next one begins: a list, whose own keys are up and down, may be all of its row.
  else if (/Left|Right/.test(key))
    enter(controls[at + ((key === 'ArrowRight') === (getComputedStyle(group).direction !== 'rtl') ? 1 : -1)])
  else if (key === 'ArrowUp')
    group.closest('.ribbon')?.querySelector<HTMLElement>('.rb-tabs > [aria-selected="true"]')?.focus()
}

export function ribbonKeys(event: KeyboardEvent<HTMLElement>): void {
  const { key, shiftKey } = event
  const control = event.target as HTMLElement
  const group = control.closest<HTMLElement>('.rb-group')
  if (!group || event.defaultPrevented || isChord(event) || control.closest('.popover')) return
  const isArrow = key.startsWith('Arrow') && !shiftKey && !isOwnKey(control, key)
  // A closed list would take the first digit of a size, and its command the focus: the others would go into the text.
  if (control instanceof HTMLSelectElement && key.length === 1 && key !== ' ') control.showPicker()
  if (key !== 'Tab' && !isArrow) return
  event.preventDefault()
  if (key === 'Tab') enterToStay(nextStop(group, control, shiftKey ? -1 : 1))
  // A closed list would take the next value at once, and its command the focus away.
  else if (control instanceof HTMLSelectElement && /Up|Down/.test(key)) control.showPicker()
  else moveInside(group, control, key)
}
