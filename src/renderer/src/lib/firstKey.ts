// The next key of somebody who stands in something that others have just deleted. Whoever only reads is not bothered; whoever
// types means what stood there, and is asked before the key writes.

import { chordsOf } from './chords'

/** One letter, or one that an input method is about to make. */
export const WRITES = /^(?:.|Process|Dead)$/u
const CHANGES = ['Enter', 'Backspace', 'Delete']
/** Pressed for another key, or for nothing in the text. */
const BESIDE = /^(?:Shift|Control|Alt|AltGraph|Meta|CapsLock|NumLock|F\d+|Unidentified)$/

/** Whether a key changes what is written where the keyboard is. */
function writes(event: KeyboardEvent): boolean {
  const { key, ctrlKey, metaKey, altKey } = event
  const isPlain = !(ctrlKey || metaKey || altKey) || event.getModifierState('AltGraph')
  return chordsOf(event).includes('Ctrl+V') || (isPlain && (WRITES.test(key) || CHANGES.includes(key)))
}

/**
 * `takeOver` gives its user a field, in which that key writes. Nothing happens once he has gone elsewhere by a key or the mouse.
 * Answers the function that ends it.
 */
export function onFirstKey(isInDocument: (target: Element) => boolean, takeOver: () => boolean): () => void {
  const end = () => {
    window.removeEventListener('keydown', onKey, true)
    window.removeEventListener('pointerdown', onPress, true)
  }
  const onPress = ({ target }: Event) => {
    if (isInDocument(target as Element)) end()
  }
  const onKey = (event: KeyboardEvent) => {
    if (!isInDocument(event.target as Element) || BESIDE.test(event.key)) return
    const isWriting = writes(event)
    const isCommand = event.ctrlKey || event.metaKey || event.altKey
    if (!isWriting && isCommand) return // such as saving
    end()
    if (isWriting && takeOver()) event.stopImmediatePropagation()
  }
  window.addEventListener('keydown', onKey, true)
  window.addEventListener('pointerdown', onPress, true)
  return end
}
