// Finds the control of a ribbon that a help step, a lesson or a menu entry names.

import { tr } from '../i18n'

export interface ControlTarget {
  selector?: string
  /** The label of a button in the shown panel, in Arabic. */
  button?: string
}

export interface TargetStep {
  /** The label of the ribbon's tab, in Arabic. It is selected on the way. */
  tab?: string
  target?: ControlTarget
}

/**
 * Null when the control is not there. After another tab was selected that is so until the ribbon has drawn it: ask again
 * with the target alone.
 */
export function findTarget({ tab, target }: TargetStep): HTMLElement | null {
  if (tab) {
    const name = tr(tab)
    const tabs = document.querySelectorAll<HTMLElement>('.rb-tabs [role="tab"]')
    const found = [...tabs].find(({ textContent }) => textContent?.trim() === name)
    if (found && found.getAttribute('aria-selected') !== 'true') found.click()
  }
  if (target?.selector) return document.querySelector(target.selector)
  if (!target?.button) return null
  return document.querySelector(`.rb-panel [aria-label="${CSS.escape(tr(target.button))}"]`)
}
