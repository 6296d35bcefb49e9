// The next key of somebody who stands in something that others have just deleted. Whoever only reads is not bothered; whoever
// types means what stood there, and is asked before the key writes.

import { chordsOf } from './chords'

/** One letter, or one that an input method is about to make. */
export const WRITES = /^(?:.|Process|Dead)$/u
const CHANGES: readonly string[] = ['Enter', 'Backspace', 'Delete']
/** Pressed for another key, or for nothing in the text. */
const BESIDE = /^(?:Shift|Control|Alt|AltGraph|Meta|CapsLock|NumLock|F\d+|Unidentified)$/

/** Whether a key changes what is written where the keyboard is. */
function writes(event: KeyboardEvent, changes: readonly string[]): boolean {
  const { key, ctrlKey, metaKey, altKey } = event
  const isPlain = !(ctrlKey || metaKey || altKey) || event.getModifierState('AltGraph')
  return chordsOf(event).includes('Ctrl+V') || (isPlain && (WRITES.test(key) || changes.includes(key)))
}

/**
 * `onNext` is told of the next key or press there, and whether that writes: then it may give its user a field, in which the key goes.
 * `changes` names the keys that change what stands there, besides letters. Answers the function that ends it.
 */
export function onFirstKey(
  isInDocument: (target: Element) => boolean,
  onNext: (isWriting: boolean) => boolean,
  changes = CHANGES,
): () => void {
  const end = () => {
    window.removeEventListener('keydown', onKey, true)
    window.removeEventListener('pointerdown', onPress, true)
  }
  const onPress = ({ target }: Event) => {
    if (!isInDocument(target as Element)) return
    end()
    onNext(false)
  }
  const onKey = (event: KeyboardEvent) => {
    if (!isInDocument(event.target as Element) || BESIDE.test(event.key)) return
    const isWriting = writes(event, changes)
    const isCommand = event.ctrlKey || event.metaKey || event.altKey
    if (!isWriting && isCommand) return // such as saving
    end()
    if (onNext(isWriting)) event.stopImmediatePropagation()
  }
  window.addEventListener('keydown', onKey, true)
  window.addEventListener('pointerdown', onPress, true)
  return end
}
