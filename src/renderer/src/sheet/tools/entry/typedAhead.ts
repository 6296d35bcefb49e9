// What is typed and pressed while a long step is worked out. It waits, and comes in its order once the cells stand where
// they belong: at once it would write over what stood there before.

import { chordsOf } from '../../../lib/chords'
import { painted } from '../../../lib/painted'
import { focusables, holdsWords } from '../../../ui/focus'
import { keepInOrder } from '../../../ui/regions'
import type { OpenListener, SheetController } from '../../commands'

/** Here a press would choose other cells, or change them, before the step does. */
const HELD_PLACES = '.sheet-area, .formula-bar, .ribbon, .sheet-tabs'
const FREE_PLACES = '.modal-backdrop, .popover, [role="dialog"], [role="menu"], .side-pane, .sheet-waiting'
const PRESSES = [
  ...['pointerdown', 'mousedown', 'pointerup', 'mouseup'],
  ...['click', 'dblclick', 'contextmenu'],
] as const

const MODIFIERS = /^(?:Shift|Control|Alt|AltGraph|Meta|CapsLock|NumLock)$/
const COMPOSING = /^(?:Dead|Process|Unidentified)$/
const NAMED = /^[A-Z][A-Za-z0-9]+$/
/** What the browser does with a key in an open edit or a field. */
const IN_FIELDS: Readonly<Record<string, string>> = {
  Backspace: 'delete',
  Delete: 'forwardDelete',
  'Ctrl+A': 'selectAll',
}

function editField(key: KeyboardEvent): boolean {
  const [chord] = chordsOf(key)
  return Object.hasOwn(IN_FIELDS, chord) && document.execCommand(IN_FIELDS[chord])
}

/** The browser opens no menu for a key that is given back. */
const isMenuKey = ({ key, shiftKey }: KeyboardEvent) => key === 'ContextMenu' || (key === 'F10' && shiftKey)

type Held = string | KeyboardEvent | MouseEvent

const isPress = (item: Held): boolean => item instanceof MouseEvent && item.type === 'pointerdown'

/** Whether the browser turns the key into text. A first blank may be meant for a checkbox. */
function isWriting(event: KeyboardEvent, text: string): boolean {
  const { key, ctrlKey, metaKey, altKey } = event
  if (event.isComposing || COMPOSING.test(key)) return true
  if (NAMED.test(key)) return false
  const isShortcut = (ctrlKey || metaKey || altKey) && !event.getModifierState('AltGraph')
  return !isShortcut && (key !== ' ' || !!text)
}

const pressOf = ({ key, code, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent) =>
  new KeyboardEvent('keydown', {
    ...{ key, code, ctrlKey, metaKey, altKey, shiftKey },
    bubbles: true,
    cancelable: true,
  })

/** To a field that a press or one of the keys has led to: its text, and the Enter that sends it. */
function giveField(field: HTMLInputElement, item: string | KeyboardEvent): boolean {
  if (!holdsWords(field)) return false
  if (typeof item === 'string') return document.execCommand('insertText', false, item)
  if (!field.dispatchEvent(pressOf(item))) return true
  if (item.key === ' ') return document.execCommand('insertText', false, ' ')
  if (item.key !== 'Enter' || !field.form) return editField(item)
  field.form.requestSubmit()
  return true
}

/** To what was pressed, unless something else, such as a question, has come over it. */
function givePress(event: MouseEvent): boolean {
  const { type, target, clientX, clientY, timeStamp } = event
  const place = (target as Element).closest(HELD_PLACES)
  if (!place?.contains(document.elementFromPoint(clientX, clientY))) return false
  const again = (name: string, buttons = event.buttons) => {
    const copy = new (event.constructor as typeof PointerEvent)(name, event as PointerEvent)
    // By the time the grid tells a double press from two.
    return Object.defineProperties(copy, { timeStamp: { value: timeStamp }, buttons: { value: buttons } })
  }
  // It may be the end of a drag.
  if (type === 'pointerup') target!.dispatchEvent(again('pointermove', 1))
  if (target!.dispatchEvent(again(type)) && type === 'mousedown')
    (target as Element).closest<HTMLElement>('input, textarea, select, button')?.focus()
  return true
}

/**
 * To a button or tab that F6 has led to, or a menu that a key has opened, with what the browser does there. Questions are
 * for the user to read.
 */
function giveControl(control: Element | null, item: string | KeyboardEvent): boolean {
  if (!(control instanceof HTMLElement)) return false
  const menu = control.closest('[role="menu"]')
  if (control.closest(FREE_PLACES) && !menu) return false
  if (typeof item === 'string') {
    for (const key of item) menu?.dispatchEvent(pressOf(new KeyboardEvent('keydown', { key })))
    return !!menu
  }
  if (!control.dispatchEvent(pressOf(item))) return true
  if (item.key === 'Tab') {
    const all = focusables(document.body)
    all.at((all.indexOf(control) + (item.shiftKey ? -1 : 1)) % all.length)?.focus()
  } else if (item.key === 'Enter' || item.key === ' ') control.click()
  else return false
  return true
}

class TypedAhead {
  /** Texts, and the keys and presses between them. */
  #held: Held[] = []
  #returning = 0
  #isGiving = false
  /** A key that was given back has opened something, which takes the keyboard in a moment. */
  #isOpening = false

  constructor(private readonly ctl: SheetController) {}

  get #isHolding(): boolean {
    return (this.ctl.pendingSteps.any || this.#returning > 0) && !this.#isGiving && !this.ctl.editing.edit
  }

  /** Whether the next key has to wait for others. */
  readonly isWaiting = (): boolean => this.#isHolding || this.#isOpening

  readonly onPress = (event: Event): void => {
    const target = event.target as Element
    if (!event.isTrusted || !this.isWaiting()) return
    if (!target.closest?.(HELD_PLACES) || target.closest(FREE_PLACES)) return
    // Without it, no other event of the press would come.
    if (event.type !== 'pointerdown') event.preventDefault()
    event.stopImmediatePropagation()
    // The key that asked for a menu waits itself.
    if (event.type === 'contextmenu' && (event as MouseEvent).button !== 2) return
    this.#takeText()
    this.#held.push(event as MouseEvent)
  }

  readonly onKey = (event: KeyboardEvent): void => {
    const { ctl } = this
    const { cell, bar } = ctl.focus
    if (this.#isOpening && event.isTrusted) {
      event.preventDefault()
      event.stopImmediatePropagation()
      if (!MODIFIERS.test(event.key))
        this.#held.push(/^\S$/u.test(event.key) && isWriting(event, '') ? event.key : event)
      return
    }
    if (!this.#isHolding || !cell || MODIFIERS.test(event.key)) return
    const target = event.target as HTMLElement
    if (target !== cell && target !== bar && (holdsWords(target) || target.closest?.(FREE_PLACES))) return
    event.stopImmediatePropagation()
    if (isWriting(event, cell.value)) {
      cell.focus({ preventScroll: true })
      return
    }
    event.preventDefault()
    this.#takeText()
    const { progress } = ctl.state
    if (event.key === 'Escape' && progress && !this.#held.length) progress.cancel()
    else this.#held.push(event)
  }

  /** The text stays in the unseen field until another key or the end of the step. */
  readonly onInput = (event: Event): void => {
    if (this.#isHolding && event.target === this.ctl.focus.cell) event.stopImmediatePropagation()
  }

  #takeText(): void {
    const { cell } = this.ctl.focus
    if (!cell?.value || this.ctl.editing.edit) return
    this.#held.push(cell.value)
    cell.value = ''
  }

  readonly onEnd = async (areDone: boolean): Promise<void> => {
    const { pendingSteps } = this.ctl
    this.#takeText()
    // What was typed was meant for cells that the step should have brought, up to a press on those that were there.
    if (!areDone) {
      const press = this.#held.findLastIndex(isPress)
      this.#held = press < 0 ? [] : this.#held.slice(press)
    }
    this.#returning++
    // By then a dialog in which the step says something has the focus.
    await painted()
    if (--this.#returning || pendingSteps.any) return
    this.#takeText()
    this.ctl.returnFocus()
    this.#isGiving = true
    // A key may begin a step that is over by the next frame: then its end gives back the rest.
    while (this.#held.length && !pendingSteps.any && !this.#returning) {
      const { slots, menu } = this.ctl.state
      if (!this.#give(this.#held.shift()!)) this.#held = []
      const { state, focus } = this.ctl
      const isStill = state.slots === slots && state.menu === menu && document.activeElement === focus.editor
      // A press is on what the page shows by then.
      if (!this.#held.length || (isStill && !isPress(this.#held[0]))) continue
      this.#isOpening = true
      await painted()
      this.#isOpening = false
    }
    this.#isGiving = false
  }

  /** False where nobody can say what the next keys would have met. */
  #give(item: Held): boolean {
    const { ctl } = this
    const { editor } = ctl.focus
    const focused = document.activeElement
    if (ctl.closed || !editor) return false
    if (item instanceof MouseEvent) return givePress(item)
    if (focused !== editor)
      return focused instanceof HTMLInputElement ? giveField(focused, item) : giveControl(focused, item)
    if (typeof item === 'string') return this.#type(item)
    const { key } = item
    const isTaken = !editor.dispatchEvent(pressOf(item)) || key === 'Escape'
    if (isTaken) return true
    if (isMenuKey(item))
      return !editor.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }))
    if (key === ' ') return document.execCommand('insertText', false, key)
    if (ctl.editing.edit) return editField(item)
    return this.#pressClipboard(chordsOf(item)[0])
  }

  /** Letter by letter, as the user did: what the cell makes of a word, such as the rest of a known one, is then the same. */
  #type(text: string): boolean {
    for (const letter of text) {
      // Only so it counts as typed.
      if (!document.execCommand('insertText', false, letter)) return false
      // The cell takes no entry, and has said so.
      if (!this.ctl.editing.edit) break
    }
    return true
  }

  #pressClipboard(chord: string): boolean {
    const { cmd, pendingSteps } = this.ctl
    const commands = { 'Ctrl+C': cmd.copy, 'Ctrl+X': cmd.cut, 'Ctrl+V': () => cmd.paste('all') }
    if (!Object.hasOwn(commands, chord)) return false
    const end = pendingSteps.begin()
    void Promise.resolve(commands[chord as keyof typeof commands]()).finally(() => end(true))
    return true
  }
}

export const keepTypedAhead: OpenListener = ctl => {
  const ahead = new TypedAhead(ctl)
  const closing = new AbortController()
  const options = { capture: true, signal: closing.signal }
  ctl.pendingSteps.onEnd = ahead.onEnd
  window.addEventListener('keydown', ahead.onKey, options)
  window.addEventListener('input', ahead.onInput, options)
  for (const type of PRESSES) window.addEventListener(type, ahead.onPress, options)
  const release = keepInOrder(ahead.isWaiting)
  return () => {
    release()
    closing.abort()
  }
}
