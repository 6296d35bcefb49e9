// The recorder: notes text and keys in one editor, and presses on the ribbon.
import type { Editor } from '@tiptap/core'
import { keyStepOf } from '../../macros/keys'
import type { MacroStep } from '../../macros/records'
import { fieldStepOf, pressOf } from '../../macros/ribbon'
import { isComposing, watchTyping } from '../input'

/** The button whose menu holds the command that ends a recording. */
const OWN_BUTTON = 'وحدات الماكرو'

export class MacroRecorder {
  readonly steps: MacroStep[] = []
  paused = false
  private readonly listening = new AbortController()

  constructor({ view }: Editor) {
    const { signal } = this.listening
    const onKeyDown = (event: KeyboardEvent) => {
      if (view.dom.contains(event.target as Node) && !event.isComposing && !isComposing(view))
        this.add(keyStepOf(event))
    }
    const onClick = ({ target }: MouseEvent) => this.add(target instanceof Element ? pressOf(target) : null)
    // On their way down: a press may close its menu, or choose another tab.
    window.addEventListener('keydown', onKeyDown, { capture: true, signal })
    window.addEventListener('click', onClick, { capture: true, signal })
    window.addEventListener('change', ({ target }) => this.add(fieldStepOf(target)), {
      capture: true,
      signal,
    })
    watchTyping(view, text => this.add({ kind: 'text', text }), signal)
  }

  stop(): void {
    this.listening.abort()
  }

  /** Stops, and answers the steps to keep. */
  finish(): MacroStep[] {
    this.stop()
    return this.steps.filter(step => step.kind !== 'click' || (step.label && step.label !== OWN_BUTTON))
  }

  private add(step: MacroStep | null): void {
    if (!step || this.paused) return
    const last = this.steps.at(-1)
    if (step.kind === 'text' && last?.kind === 'text') last.text += step.text
    else this.steps.push(step)
  }
}
