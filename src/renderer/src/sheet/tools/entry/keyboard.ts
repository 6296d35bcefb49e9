// What keys and typed text do in the two editors. Their text is the browser's: an edit follows it, so that fast and
// composed typing lose nothing.

import { chordsOf } from '../../../lib/chords'
import {
  arrowDirection,
  jump,
  nearestInSight,
  type OpenListener,
  onGridKey,
  passMark,
  readField,
  type SheetController,
  step,
  turnPage,
} from '../../commands'
import { type CellPosition, MAX_ROWS } from '../../model/records'
import { formulaRefs, turnFixed } from '../../model/references'
import { selectionIds } from '../objects'
import { sheetBeside } from '../sheets'
import { acceptAssist, assistState, completeEntry, suggestions } from './assist'

const NOWHERE = 'body, .grid-scroll'
/** Saving and printing commit the open edit. All other shortcuts wait until it ends. */
const WITH_EDIT = ['Ctrl+S', 'Ctrl+P', 'F12']

export function onTyped(ctl: SheetController, field: HTMLTextAreaElement, event: InputEvent): void {
  const { editing } = ctl
  const { text, start: caret } = readField(field)
  const source = field === ctl.focus.bar ? 'bar' : 'cell'
  assistState.set(ctl, { off: false, index: 0 })
  if (!editing.edit) {
    // What is typed is not meant for the cell behind a selected object.
    const isMeant = source === 'bar' || !selectionIds(ctl).length
    const opened =
      isMeant && !!text && editing.start(text, source === 'bar' ? 'edit' : 'enter', source, caret)
    if (!opened) field.value = ''
    return
  }
  const { inputType } = event
  if (inputType.startsWith('deleteContent') && text === editing.edit.text) {
    // Only a mark of the field went: the key was meant for the character beside it.
    const at = inputType === 'deleteContentForward' ? caret : Math.max(0, caret - 1)
    editing.replace({ start: at, end: at + 1 }, '')
    return
  }
  const completes = source === 'cell' && event.inputType === 'insertText' && !event.isComposing
  const whole = completes ? completeEntry(ctl, text, caret) : null
  const offeredFrom = whole === null ? undefined : caret
  editing.change({ text: whole ?? text, caret, source, point: null, offeredFrom }, whole?.length)
}

/** The caret has moved; away from a reference that was just pointed at, that ends the pointing. */
export function onCaret(ctl: SheetController, field: HTMLTextAreaElement): void {
  const { edit } = ctl.editing
  const caret = readField(field).start
  if (edit && field === ctl.focus.editor && caret !== edit.caret) ctl.editing.change({ caret, point: null })
}

/** The list of names takes its keys first. */
function onAssistKey(ctl: SheetController, key: string): boolean {
  const items = suggestions(ctl)
  if (!items.length) return false
  const index = Math.min(assistState.get(ctl).index, items.length - 1)
  if (key === 'Tab') acceptAssist(ctl, items[index])
  else if (key === 'Escape') assistState.set(ctl, { off: true })
  else if (key === 'ArrowDown') assistState.set(ctl, { index: (index + 1) % items.length })
  else if (key === 'ArrowUp') assistState.set(ctl, { index: (index + items.length - 1) % items.length })
  else return false
  return true
}

/** Of the reference at the caret. */
function turnReference(ctl: SheetController): void {
  const { text, caret, point, pointed } = ctl.editing.edit!
  const found = formulaRefs(text, false).findLast(({ start, end }) => start <= caret && caret <= end)
  if (!found) return
  ctl.editing.replace(found, turnFixed(found.text), !!point)
  ctl.editing.change({ pointed })
}

/** Where a key leads from the cell pointed at; null for one that leads nowhere. */
function wayOf(
  ctl: SheetController,
  { key, ctrlKey }: KeyboardEvent,
): ((from: CellPosition) => CellPosition) | null {
  const { sheet } = ctl
  if (key.startsWith('Arrow')) {
    const direction = arrowDirection(sheet, key)
    return from => (ctrlKey ? jump(ctl, from, direction) : step(ctl, from, direction))
  }
  if (key === 'Home') return ({ r }) => nearestInSight(ctl, { r: ctrlKey ? 0 : r, c: 0 })
  if (key === 'End' && ctrlKey) {
    const { row, col } = sheet.usedEnd()
    return () => ({ r: Math.max(0, row), c: Math.max(0, col) })
  }
  if (key === 'PageUp') return from => turnPage(ctl, from, 'up')
  if (key === 'PageDown') return from => turnPage(ctl, from, 'down')
  return null
}

/** Puts in the reference to a cell, where one is expected. */
function onPointingKey(ctl: SheetController, event: KeyboardEvent): boolean {
  const { key, shiftKey, ctrlKey } = event
  const { editing } = ctl
  if (!editing.pointing) return false
  if (ctrlKey && /^Page(Up|Down)$/.test(key)) {
    const next = sheetBeside(ctl, key === 'PageDown' ? 1 : -1)
    if (next) ctl.visitSheet(next.id)
    return true
  }
  if (editing.edit!.mode !== 'enter') return false
  const { point, pointed } = editing.edit!
  if (key === ' ' && ctrlKey && point && pointed) {
    const [left, right] = [pointed.anchor.c, pointed.corner.c].sort((a, b) => a - b)
    editing.point({ top: 0, left, bottom: MAX_ROWS - 1, right }, 'drag')
    return true
  }
  const way = wayOf(ctl, event)
  if (way) editing.pointOn(way, shiftKey)
  return !!way
}

function onEditKey(ctl: SheetController, field: HTMLTextAreaElement, event: KeyboardEvent): boolean {
  const { editing } = ctl
  const { key, shiftKey, ctrlKey, altKey } = event
  const { mode, source } = editing.edit!
  if (onAssistKey(ctl, key)) return true
  if (key === 'Enter' && altKey) editing.replace(readField(field), '\n')
  else if (key === 'Enter') editing.commit(shiftKey ? 'up' : 'enter', ctrlKey)
  else if (key === 'Tab') editing.commit(shiftKey ? 'backtab' : 'tab')
  else if (key === 'Escape') editing.cancel()
  else if (key === 'F2') editing.change({ mode: mode === 'enter' ? 'edit' : 'enter' })
  else if (key === 'F4' && !altKey) turnReference(ctl)
  else if (onPointingKey(ctl, event)) return true
  else if (key.startsWith('Arrow') && mode === 'enter' && source === 'cell') {
    editing.commit(arrowDirection(ctl.sheet, key))
  } else return false
  return true
}

export function onKey(ctl: SheetController, field: HTMLTextAreaElement, event: KeyboardEvent): void {
  if (event.isComposing) return
  passMark(field, event.key)
  onCaret(ctl, field) // the browser reports a moved caret later than the next key may come
  if (!ctl.editing.edit) onGridKey(ctl, event)
  else if (onEditKey(ctl, field, event)) event.preventDefault()
  else if (chordsOf(event).some(chord => WITH_EDIT.includes(chord))) onGridKey(ctl, event)
}

function isOnScrollbar({ target, offsetX, offsetY }: PointerEvent): boolean {
  const { clientWidth, clientHeight, scrollWidth, scrollHeight } = target as Element
  const isScrolled = scrollWidth > clientWidth || scrollHeight > clientHeight
  return isScrolled && (offsetX < 0 || offsetX >= clientWidth || offsetY >= clientHeight)
}

/** A press on an empty part of the window, or a dialog that closes, may leave the focus nowhere. */
export const keepKeyboardHome: OpenListener = ctl => {
  // The key that brings it back counts.
  const onKeyDown = (event: KeyboardEvent) => {
    if (!(event.target as Element).matches?.(NOWHERE)) return
    ctl.focusGrid()
    const { editor } = ctl.focus
    if (editor && editor === document.activeElement) onKey(ctl, editor, event)
  }
  const onClick = () =>
    requestAnimationFrame(() => document.activeElement?.matches(NOWHERE) && ctl.focusGrid())
  const onPress = (event: PointerEvent) => !isOnScrollbar(event) && ctl.focus.leave(event.target as Element)
  document.addEventListener('keydown', onKeyDown)
  document.addEventListener('click', onClick, true)
  document.addEventListener('pointerdown', onPress, true) // before the grid takes the keyboard
  return () => {
    document.removeEventListener('pointerdown', onPress, true)
    document.removeEventListener('keydown', onKeyDown)
    document.removeEventListener('click', onClick, true)
  }
}
