// What is done on the ribbon as steps: pressing a button or filling in a field, and doing it again in either language.

import type { ClickStep, FieldStep } from './records'

const TABS = '.rb-tabs [role="tab"]'
/** What counts as an entry of a drop-down: its lines, or the tiles of its galleries too. */
const MENU_ITEMS = '.rb-panel .popover .menu-item'
export const ALL_BUTTONS = '.rb-panel .popover button'
/** The button of a folded group is none: its controls can be pressed without it. */
const BUTTONS = '.rb-panel button:not(.popover *, .rb-fold)'
const FIELDS = '.rb-panel :is(select, input[type="checkbox"], input[type="number"]):not(.popover *)'
const PRESS_MS = 60 // for the interface to open a menu or a tab
/** Buttons follow the selection a moment later, so one that is missing or disabled is looked for again. */
const LOOKS = 5

/** What has no Arabic label is named by the user's own words, which no language changes. */
const labelOf = (control: HTMLElement) =>
  control.dataset.ar ?? control.getAttribute('aria-label') ?? control.textContent?.trim() ?? ''

const findAll = <Control extends HTMLElement = HTMLButtonElement>(selector: string, label: string) =>
  [...document.querySelectorAll<Control>(selector)].filter(control => labelOf(control) === label)

const currentTab = () => {
  const tab = document.querySelector<HTMLElement>(`${TABS}[aria-selected="true"]`)
  return tab ? labelOf(tab) : ''
}

const pause = () => new Promise(resolve => setTimeout(resolve, PRESS_MS))

/** Null for a press on anything but a button or a menu item of the ribbon, and on the controls of recording. */
export function pressOf(target: Element, entries = MENU_ITEMS): ClickStep | null {
  if (target.closest('[data-macro-control]')) return null
  const item = target.closest<HTMLButtonElement>(entries)
  const control = item ?? target.closest<HTMLButtonElement>(BUTTONS)
  if (!control) return null
  const label = labelOf(control)
  const nth = findAll(item ? entries : BUTTONS, label).indexOf(control)
  return {
    kind: 'click',
    tab: currentTab(),
    label,
    ...(item && { menu: true }),
    ...(nth > 0 && { nth }),
  }
}

/** As by the pointer: a menu that a key opens would take the keyboard from the text. */
function press(control: HTMLElement): Promise<unknown> {
  control.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail: 1 }))
  return pause()
}

/** The control, once it is there and enabled. */
async function reach<Control extends HTMLButtonElement | Field>(
  { tab, label, nth = 0 }: ClickStep | FieldStep,
  selector: string,
): Promise<Control | undefined> {
  const named = findAll(TABS, tab).at(0)
  const isShown = named?.getAttribute('aria-selected') === 'true' && document.querySelector('.rb-panel')
  if (named && !named.disabled && !isShown) await press(named)
  for (let look = 0; look < LOOKS; look++) {
    const control = findAll<Control>(selector, label).at(nth)
    if (control && !control.disabled) return control
    await pause()
  }
  return undefined
}

/** False when the control is not there, or disabled. */
export async function pressRibbon(step: ClickStep, entries = MENU_ITEMS): Promise<boolean> {
  const control = await reach<HTMLButtonElement>(step, step.menu ? entries : BUTTONS)
  if (control) await press(control)
  return !!control
}

type Field = HTMLSelectElement | HTMLInputElement

const isTick = (field: Field): field is HTMLInputElement => field.type === 'checkbox'

/** For a "change" event. Null outside the ribbon's fields. */
export function fieldStepOf(target: EventTarget | null): FieldStep | null {
  const field = target instanceof Element && target.closest<Field>(FIELDS)
  if (!field || field.closest('[data-macro-control]')) return null
  const label = labelOf(field)
  const nth = findAll<Field>(FIELDS, label).indexOf(field)
  const value = isTick(field) ? String(field.checked) : field.value
  return { kind: 'field', tab: currentTab(), label, value, ...(nth > 0 && { nth }) }
}

/** False when the field is not there or disabled, or does not offer the value. */
export async function fillRibbon(step: FieldStep): Promise<boolean> {
  const field = await reach<Field>(step, FIELDS)
  if (!field) return false
  if (isTick(field)) {
    if (String(field.checked) !== step.value) await press(field)
    return true
  }
  // By the element's own setter: React keeps the one on the field to itself, and would hear of no change.
  Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value')?.set?.call(field, step.value)
  if (field.value !== step.value) return false
  for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }))
  await pause()
  return true
}
