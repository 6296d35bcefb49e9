// The grid's key map: the first listed binding that matches a press acts.

import { chordsOf } from '../../lib/chords'
import type { SheetController } from './controller'
import type { Modifier } from './entries'

/**
 * An ignored modifier is passed on as not held, so with Shift ignored a press gives the same
 * chords with or without it. Ignoring Ctrl drops the Meta key too.
 */
function chordsWithout(event: KeyboardEvent, ignores: readonly Modifier[] = []): string[] {
  const held = (modifier: Modifier, down: boolean) => down && !ignores.includes(modifier)
  return chordsOf({
    key: event.key,
    code: event.code,
    ctrlKey: held('Ctrl', event.ctrlKey),
    metaKey: held('Ctrl', event.metaKey),
    altKey: held('Alt', event.altKey),
    shiftKey: held('Shift', event.shiftKey),
    getModifierState: name => event.getModifierState?.(name),
  })
}

export function onGridKey(ctl: SheetController, event: KeyboardEvent): void {
  for (const { keys, ignores, when, run } of ctl.lists.keys) {
    const wanted = typeof keys === 'function' ? keys(ctl) : keys
    const chord = chordsWithout(event, ignores).find(name => wanted.includes(name))
    // A failed `when` leaves the press to later bindings, so their order in the list matters.
    if (!chord || (when && !when(ctl))) continue
    // Escape keeps its browser default even when bound, as does a press that no binding takes.
    if (event.key !== 'Escape') event.preventDefault()
    run(ctl, event, chord)
    return
  }
}
