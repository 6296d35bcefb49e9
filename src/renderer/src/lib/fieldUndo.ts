// Undo in text fields. The browser has one history for all fields of a page: where the one with the keyboard has nothing to take
// back, it would go on in another, such as the document's name. So here each field has its own.

import { chordsOf } from './chords'
import { isSelected } from './typedSteps'

type Field = HTMLInputElement | HTMLTextAreaElement

interface State {
  value: string
  /** None in fields that tell no caret, such as those of numbers. */
  caret: number | null
}

interface History {
  undo: State[]
  redo: State[]
  /** As the last edit has left the field. What the program writes into it since is another text, and ends the history. */
  last: State
  /** How that was made, and when. */
  by: string
  at: number
}

type Way = 'undo' | 'redo'

const WAYS: Readonly<Record<string, Way>> = { 'Ctrl+Z': 'undo', 'Ctrl+Y': 'redo', 'Ctrl+Shift+Z': 'redo' }
const TYPES = ['text', 'search', 'url', 'tel', 'email', 'password', 'number']
/** Letters are one step until their user pauses for so many milliseconds. */
const PAUSE = 1000

const histories = new WeakMap<Field, History>()

/** Marks that keep the parts of a formula in their places on screen make no other text. */
const isSameText = (a: State | undefined, b: State) =>
  a?.value.replaceAll('\u200e', '') === b.value.replaceAll('\u200e', '')

const fieldIn = ({ target }: Event): Field | null =>
  target instanceof HTMLTextAreaElement || (target instanceof HTMLInputElement && TYPES.includes(target.type))
    ? target
    : null

const stateOf = (field: Field): State => ({ value: field.value, caret: field.selectionEnd })

/** From now on Ctrl+Z and Ctrl+Y in a field change that field alone, unless the page takes these keys for something else. */
export function startFieldUndo(): void {
  let before: (State & { isReplaced: boolean }) | null = null
  let isReplaying = false

  const onBefore = (event: InputEvent) => {
    const field = fieldIn(event)
    if (!field) return
    if (event.inputType.startsWith('history')) event.preventDefault()
    else before = { ...stateOf(field), isReplaced: isSelected(field) }
  }
  const onInput = (event: Event) => {
    const field = fieldIn(event)
    const old = before
    before = null
    if (!field || isReplaying) return
    const { inputType: by = '' } = event as InputEvent
    const known = histories.get(field)
    // A command of the page goes on with the edit that it belongs to: the browser announces none.
    if (!old && by && known) known.last = stateOf(field)
    if (!old) return
    const history =
      known && isSameText(known.last, old) ? known : { undo: [], redo: [], last: old, by: '', at: 0 }
    const isSamePlace = !old.isReplaced && history.last.caret === old.caret
    const isTypedOn = history.by === by && isSamePlace && event.timeStamp - history.at < PAUSE
    if (!isTypedOn || !history.undo.length) history.undo.push(old)
    Object.assign(history, { redo: [], last: stateOf(field), by, at: event.timeStamp })
    histories.set(field, history)
  }
  const replay = (field: Field, way: Way) => {
    const history = histories.get(field)
    const now = stateOf(field)
    const state = isSameText(history?.last, now) && history![way].pop()
    if (!history || !state) return
    history[way === 'undo' ? 'redo' : 'undo'].push(now)
    isReplaying = true
    // The property of the element itself may belong to React, which would miss the change.
    Reflect.set(Object.getPrototypeOf(field), 'value', state.value, field)
    if (state.caret !== null) field.setSelectionRange(state.caret, state.caret)
    const inputType = way === 'undo' ? 'historyUndo' : 'historyRedo'
    field.dispatchEvent(new InputEvent('input', { bubbles: true, inputType }))
    isReplaying = false
    Object.assign(history, { last: stateOf(field), by: '' })
  }
  const onKey = (event: KeyboardEvent) => {
    const field = fieldIn(event)
    const way = field && chordsOf(event).flatMap(chord => WAYS[chord] ?? [])[0]
    if (!way || field.readOnly) return
    // Whoever takes the key for the document has done so by then.
    setTimeout(() => !event.defaultPrevented && document.activeElement === field && replay(field, way))
  }
  window.addEventListener('beforeinput', onBefore, true)
  window.addEventListener('input', onInput, true)
  window.addEventListener('keydown', onKey, true)
}
