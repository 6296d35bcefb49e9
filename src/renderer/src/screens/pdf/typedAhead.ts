// What is typed while the next page of a form is still being read: it waits for the field that Tab goes to there.

import { painted } from '../../lib/painted'

const LONGEST_MS = 5000 // a page that cannot be read must not keep the keyboard
const FIELD = '.pdf-text-editor'
const PASSING = /^(?:Shift|Control|Alt|AltGraph|Meta|CapsLock|NumLock|Dead|Process|Unidentified)$/

/** Neither a shortcut nor half a letter. */
const isTyping = (event: KeyboardEvent) => {
  const isShortcut = (event.ctrlKey || event.altKey || event.metaKey) && !event.getModifierState('AltGraph')
  return event.isTrusted && !event.isComposing && !isShortcut && !PASSING.test(event.key)
}

const isLetter = ({ key }: KeyboardEvent) => [...key].length === 1

/** What the browser does at a key, and not at an event that is made. */
const MOVES: Partial<Record<string, [direction: string, by: string]>> = {
  ArrowLeft: ['left', 'character'],
  ArrowRight: ['right', 'character'],
  Home: ['backward', 'lineboundary'],
  End: ['forward', 'lineboundary'],
}
const DELETIONS: Partial<Record<string, string>> = { Backspace: 'delete', Delete: 'forwardDelete' }

/** Does in the open field what the key would have done there. */
function give({ key, shiftKey }: KeyboardEvent): void {
  const [move, deletion] = [MOVES[key], DELETIONS[key]]
  const pressed = { key, shiftKey, bubbles: true, cancelable: true }
  if (move) getSelection()!.modify(shiftKey ? 'extend' : 'move', ...move)
  else if (deletion) document.execCommand(deletion)
  else document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', pressed))
}

let holding: AbortController | undefined

/** Holds back the keys until a field is open and has them all. Answers what lets them go. */
export function holdKeys(): () => void {
  if (holding && !holding.signal.aborted) return () => holding?.abort()
  const own = new AbortController()
  holding = own
  const held: KeyboardEvent[] = []
  const options = { capture: true, signal: own.signal }
  const end = () => own.abort()
  setTimeout(end, LONGEST_MS)

  const giveAll = async () => {
    await painted() // the field selects its text first
    while (held.length && !own.signal.aborted && document.activeElement?.matches(FIELD)) {
      const others = held.findIndex(key => !isLetter(key))
      const letters = held.splice(0, others < 0 ? held.length : others)
      if (letters.length) document.execCommand('insertText', false, letters.map(({ key }) => key).join(''))
      if (others < 0) continue
      await painted() // the key takes them along
      const next = held.shift()!
      give(next)
      if (next.key === 'Tab') return // to another field
    }
    end()
  }
  const onKey = (event: KeyboardEvent) => {
    if (!isTyping(event)) return
    if (event.key === 'Escape') return end()
    event.preventDefault()
    event.stopImmediatePropagation()
    held.push(event)
  }
  window.addEventListener('keydown', onKey, options)
  window.addEventListener('pointerdown', end, options)
  window.addEventListener('focusin', ({ target }) => (target as Element).matches(FIELD) && giveAll(), options)
  return end
}
