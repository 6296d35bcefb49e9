// Presses on the ribbon as steps: what was pressed, and pressing it again in either language.

import type { ClickStep } from './records'

const TABS = '.rb-tabs [role="tab"]'
/** What counts as an entry of a drop-down: its lines, or the tiles of its galleries too. */
const MENU_ITEMS = '.rb-panel .popover .menu-item'
export const ALL_BUTTONS = '.rb-panel .popover button'
/** The button of a folded group is none: its controls can be pressed without it. */
const BUTTONS = '.rb-panel button:not(.popover *, .rb-fold)'
const PRESS_MS = 60 // for the interface to open a menu or a tab
/** Buttons follow the selection a moment later, so one that is missing or disabled is looked for again. */
const LOOKS = 5

/** What has no Arabic label is named by the user's own words, which no language changes. */
const labelOf = (control: HTMLElement) =>
  control.dataset.ar ?? control.getAttribute('aria-label') ?? control.textContent?.trim() ?? ''

const findAll = (selector: string, label: string) =>
  [...document.querySelectorAll<HTMLButtonElement>(selector)].filter(control => labelOf(control) === label)

const pause = () => new Promise(resolve => setTimeout(resolve, PRESS_MS))

/** Null for a press on anything but a button or a menu item of the ribbon, and on the controls of recording. */
export function pressOf(target: Element, entries = MENU_ITEMS): ClickStep | null {
  if (target.closest('[data-macro-control]')) return null
  const item = target.closest<HTMLButtonElement>(entries)
  const control = item ?? target.closest<HTMLButtonElement>(BUTTONS)
  if (!control) return null
  const tab = document.querySelector<HTMLElement>(`${TABS}[aria-selected="true"]`)
  const label = labelOf(control)
  const nth = findAll(item ? entries : BUTTONS, label).indexOf(control)
  return {
    kind: 'click',
    tab: tab ? labelOf(tab) : '',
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

/** False when the control is not there, or disabled. */
export async function pressRibbon(
  { tab, label, menu, nth = 0 }: ClickStep,
  entries = MENU_ITEMS,
): Promise<boolean> {
  const named = findAll(TABS, tab).at(0)
  const isShown = named?.getAttribute('aria-selected') === 'true' && document.querySelector('.rb-panel')
  if (named && !named.disabled && !isShown) await press(named)
  for (let look = 0; look < LOOKS; look++) {
    const control = findAll(menu ? entries : BUTTONS, label).at(nth)
    if (control && !control.disabled) {
      await press(control)
      return true
    }
    await pause()
  }
  return false
}
