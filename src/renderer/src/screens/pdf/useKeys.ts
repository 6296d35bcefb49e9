// The screen's shortcuts. A dialog has all keys for itself, and so has the field that a text is edited in.

import { chordsOf } from '../../lib/chords'
import { useWindowEvent } from './useWindowEvent'

/** `keys` by chord; an entry may be missing. */
export function useKeys(keys: Readonly<Record<string, (() => unknown) | false>>): void {
  useWindowEvent('keydown', event => {
    if (document.querySelector('[aria-modal="true"]')) return
    const run = chordsOf(event)
      .map(chord => keys[chord])
      .find(Boolean)
    if (!run) return
    event.preventDefault()
    run()
  })
}
