// Tables of keys: the first row that fits a press takes it.

import { chordsOf } from '../../lib/chords'
import { holdsWords } from '../../ui/focus'
import type { PointProps } from './contract'
import type { Controller } from './controller'

export interface KeyPress extends PointProps {
  chord: string
  event: KeyboardEvent
  /** The key went to a field or to text that is being typed. */
  inText: boolean
}

export interface KeyEntry {
  /** As `chordsOf` names them. Without any, the row fits every key. */
  chords?: readonly string[]
  when?: (press: KeyPress) => boolean
  /** Without it the row only keeps the key from the rows below, and its default action stays. */
  run?: (press: KeyPress) => void
  /** The key goes on to do what it does by itself. */
  keepDefault?: boolean
  /** In the window's table: heard before the element with the focus, which then hears nothing. */
  exclusive?: boolean
}

/** True when a row took the key. */
export function runKeys(table: readonly KeyEntry[], controller: Controller, event: KeyboardEvent): boolean {
  if (event.isComposing) return false
  const chords = chordsOf(event)
  const inText = holdsWords(event.target)
  for (const entry of table) {
    const chord = entry.chords ? chords.find(name => entry.chords?.includes(name)) : (chords[0] ?? '')
    if (chord === undefined) continue
    const press = { controller, cmd: controller.cmd, chord, event, inText }
    if (entry.when && !entry.when(press)) continue
    if (entry.run && !entry.keepDefault) event.preventDefault()
    entry.run?.(press)
    return true
  }
  return false
}
