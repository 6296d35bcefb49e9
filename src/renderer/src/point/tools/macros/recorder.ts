// The recorder: notes presses on the ribbon, keys on the slide and what is typed there.

import { TYPING_EVENTS, typedText } from '../../../lib/typedText'
import { ALL_BUTTONS, type ClickStep, fieldStepOf, keyStepOf, type MacroStep, pressOf } from '../../../macros'
import { OPEN_TEXT } from './openText'

/** On the ribbon a key presses a button, and that press is the step. */
const OWN_KEYS = 'input, textarea, select, [contenteditable], .modal-backdrop, .ribbon, [data-macro-control]'
const DROP_DOWN = '.rb-panel .popover-root > .rb:not(.popover *, [data-macro-control] *)'

const isInside = ({ target }: Event, selector: string) =>
  target instanceof Element && !!target.closest(selector)

export class PointMacroRecorder {
  readonly #steps: MacroStep[] = []
  readonly #listening = new AbortController()
  /** The press that opened a drop-down is a step only once something is picked there. */
  #opening: ClickStep | null = null

  constructor() {
    const { signal } = this.#listening
    // On their way down: a press may close its menu, or choose another tab.
    window.addEventListener('keydown', this.#onKey, { capture: true, signal })
    window.addEventListener('click', this.#onClick, { capture: true, signal })
    window.addEventListener('click', this.#afterClick, { signal })
    window.addEventListener('change', this.#onChange, { capture: true, signal })
    for (const type of TYPING_EVENTS) window.addEventListener(type, this.#onTyping, { signal })
  }

  /** Stops, and answers the steps to keep. */
  finish(): MacroStep[] {
    this.#listening.abort()
    return this.#steps
  }

  #onKey = (event: KeyboardEvent): void => {
    if (event.isComposing || (isInside(event, OWN_KEYS) && !isInside(event, OPEN_TEXT))) return
    const step = keyStepOf(event)
    if (step) this.#steps.push(step)
  }

  #onTyping = (event: Event): void => {
    const text = isInside(event, OPEN_TEXT) && typedText(event)
    if (!text) return
    const last = this.#steps.at(-1)
    if (last?.kind === 'text') last.text += text
    else this.#steps.push({ kind: 'text', text })
  }

  #onChange = ({ target }: Event): void => {
    const step = fieldStepOf(target)
    if (step) this.#steps.push(step)
  }

  #onClick = (event: MouseEvent): void => {
    const step = event.target instanceof Element ? pressOf(event.target, ALL_BUTTONS) : null
    if (!step?.label) return
    if (step.menu && this.#opening) this.#steps.push(this.#opening)
    this.#opening = null
    this.#steps.push(step)
  }

  /** A pen's first press picks it and opens nothing: that one does not come back up. */
  #afterClick = (event: MouseEvent): void => {
    const last = this.#steps.at(-1)
    if (last?.kind !== 'click' || !isInside(event, DROP_DOWN)) return
    this.#opening = last
    this.#steps.pop()
  }
}
