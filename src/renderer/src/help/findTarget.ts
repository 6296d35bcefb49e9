// Finds the control of a ribbon that a help step, a lesson or a menu entry names.

export interface ControlTarget {
  selector?: string
  /** The label of a button in the shown panel, in Arabic. */
  button?: string
  /** The label that the button has in its other state. */
  otherwise?: string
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
    const found = document.querySelector<HTMLElement>(`.rb-tabs [role="tab"]${labelled(tab)}`)
    const isShown = found?.getAttribute('aria-selected') === 'true' && document.querySelector('.rb-panel')
    if (!isShown) found?.click() // it also unfolds the ribbon
  }
  if (target?.selector) return shownFor(document.querySelector(target.selector))
  if (!target?.button) return null
  const labels = [target.button, target.otherwise ?? target.button].map(labelled)
  // A group often has the name of its first button.
  return shownFor(document.querySelector(`.rb-panel :is(${labels.join()}):not(.rb-group)`))
}

/** In a narrow window the button that opens the control's group stands for it. */
const shownFor = (control: HTMLElement | null) =>
  control?.closest('[data-fit="folded"]:not([data-open])')?.querySelector<HTMLElement>('.rb-fold') ?? control

/** The selector of a control, the same in every interface language. */
export const labelled = (label: string): string => `[data-ar="${label.replace(/["\\]/g, '\\$&')}"]`
