// Pressing a recorded key again. For a key that is only sent the browser moves no caret and deletes no letter.

import type { KeyStep } from './records'

/** `far` is the unit with Ctrl. */
const NAVIGATION = new Map([
  ['ArrowLeft', { direction: 'left', unit: 'character', far: 'word' }],
  ['ArrowRight', { direction: 'right', unit: 'character', far: 'word' }],
  ['ArrowUp', { direction: 'backward', unit: 'line', far: 'line' }],
  ['ArrowDown', { direction: 'forward', unit: 'line', far: 'line' }],
  ['Home', { direction: 'backward', unit: 'lineboundary', far: 'documentboundary' }],
  ['End', { direction: 'forward', unit: 'lineboundary', far: 'documentboundary' }],
])

/** Moves the browser's caret as the key would. False for a key that moves none. */
export function moveCaret({ key, ctrl, shift, alt }: KeyStep): boolean {
  const move = !alt && NAVIGATION.get(key)
  if (move) getSelection()?.modify(shift ? 'extend' : 'move', move.direction, ctrl ? move.far : move.unit)
  return !!move
}

/** True when no listener used the key. */
export function sendKey(target: Element, { key, ctrl, shift, alt }: KeyStep): boolean {
  // The window's guard tells editing keys from the browser's own by their code.
  const code = key.length > 1 ? key : ''
  const press = { key, code, ctrlKey: ctrl, shiftKey: shift, altKey: alt, bubbles: true, cancelable: true }
  return target.dispatchEvent(new KeyboardEvent('keydown', press))
}
