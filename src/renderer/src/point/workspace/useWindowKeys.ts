// The keys of the whole window, and where the keyboard goes when nothing has it.

import { useEffect } from 'react'
import { watchSteps } from '../../lib/typedSteps'
import { type Controller, runKeys } from '../commands'

const inDialog = () => !!document.querySelector('.modal-backdrop')

export function useWindowKeys(controller: Controller): void {
  useEffect(() => {
    const { windowKeys } = controller.lists
    const first = windowKeys.filter(({ exclusive }) => exclusive)
    const last = windowKeys.filter(({ exclusive }) => !exclusive)
    // A press on a bar, or a menu that closed, leaves the focus nowhere.
    const comeHome = () => {
      if (document.activeElement === document.body && !inDialog()) controller.focus()
    }
    const beforeKey = (event: KeyboardEvent) => {
      comeHome() // a letter typed right after the press
      if (!inDialog() && runKeys(first, controller, event)) event.stopPropagation()
    }
    const afterKey = (event: KeyboardEvent) => {
      if (!event.defaultPrevented && !inDialog()) runKeys(last, controller, event)
    }
    const listening = new AbortController()
    const { signal } = listening
    watchSteps(() => controller.deck.endTyping(), signal)
    window.addEventListener('keydown', beforeKey, { signal, capture: true })
    window.addEventListener('keydown', afterKey, { signal })
    // A disabled button has no click.
    for (const type of ['click', 'pointerup', 'keyup'])
      window.addEventListener(type, () => setTimeout(comeHome), { signal })
    return () => listening.abort()
  }, [controller])
}
