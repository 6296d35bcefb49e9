// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { watchSteps } from './typedSteps'

/**
 * The listeners sit on the window, so an event from a field outside the document would never reach
 * them.
 */
const field = document.body.appendChild(document.createElement('textarea'))
field.value = 'Energy'

const key = (name: string, more?: KeyboardEventInit) => () =>
  new KeyboardEvent('keydown', { key: name, bubbles: true, ...more })
const input = (inputType: string) => () => new InputEvent('beforeinput', { inputType, bubbles: true })

test.each([
  ['a letter goes on', 6, key('x'), 0],
  ['a letter in place of a word does not', 0, key('x'), 1],
  ['a letter that is being composed goes on', 0, key('x', { isComposing: true }), 0],
  ['the caret goes elsewhere', 6, key('ArrowLeft'), 1],
  ['a press of the pointer', 6, () => new MouseEvent('mousedown', { bubbles: true }), 1],
  ['a typed letter comes in', 6, input('insertText'), 0],
  ['words from the clipboard come in', 6, input('insertFromPaste'), 1],
])('where a step of typing ends: %s', (_case, from, event, times) => {
  const watching = new AbortController()
  let ended = 0
  watchSteps(() => void ended++, watching.signal)
  // "Energy" has six letters: from 6 there is only a caret, from 0 the whole word is selected.
  // This has to come before the event, since the selection is read while the key is being handled.
  field.setSelectionRange(from, 6)
  field.dispatchEvent(event())
  // All cases share one window, so each takes its own listeners off again.
  watching.abort()
  expect(ended).toBe(times)
})
