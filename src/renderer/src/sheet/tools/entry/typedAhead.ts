// What is typed while a long step is worked out. It waits, and is given to the grid once the cells stand where they belong:
// at once it would write over what stood there before.

import { chordsOf } from '../../../lib/chords'
import { focusables, holdsWords } from '../../../ui/focus'
import { keepInOrder } from '../../../ui/regions'
import { type OpenListener, painted, type SheetController } from '../../commands'

/** Here a press would choose other cells, or change them, before the step does. */
const HELD_PLACES = '.sheet-area, .formula-bar, .ribbon, .sheet-tabs'
const FREE_PLACES = '.modal-backdrop, .popover, [role="dialog"], [role="menu"], .side-pane, .sheet-waiting'
const PRESSES = ['pointerdown', 'mousedown', 'click', 'dblclick', 'contextmenu'] as const

const MODIFIERS = /^(?:Shift|Control|Alt|AltGraph|Meta|CapsLock|NumLock)$/
const COMPOSING = /^(?:Dead|Process|Unidentified)$/
const NAMED = /^[A-Z][A-Za-z0-9]+$/
/** What the browser does with a key in an open edit. */
const IN_FIELDS: Readonly<Record<string, string>> = { Backspace: 'delete', Delete: 'forwardDelete' }

/** Whether the browser turns the key into text, or into less of it. A first blank may be meant for a checkbox. */
function isWriting(event: KeyboardEvent, text: string): boolean {
  const { key, ctrlKey, metaKey, altKey } = event
  if (event.isComposing || COMPOSING.test(key)) return true
  if (NAMED.test(key)) return key === 'Backspace' && !!text
  const isShortcut = (ctrlKey || metaKey || altKey) && !event.getModifierState('AltGraph')
  return !isShortcut && (key !== ' ' || !!text)
}

/** To the field of a dialog that one of the keys has opened: its text, and the Enter that sends it. */
function giveField(field: HTMLInputElement, item: string | KeyboardEvent): boolean {
  if (!holdsWords(field)) return false
  if (typeof item === 'string') return document.execCommand('insertText', false, item)
  if (item.key === ' ') return document.execCommand('insertText', false, ' ')
  if (item.key !== 'Enter' || !field.form) return false
  field.form.requestSubmit()
  return true
}

const pressOf = ({ key, code, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent) =>
  new KeyboardEvent('keydown', {
    ...{ key, code, ctrlKey, metaKey, altKey, shiftKey },
    bubbles: true,
    cancelable: true,
  })

/** To a button or tab that F6 has led to, with what the browser does there. Questions are for the user to read. */
function giveControl(control: Element | null, item: string | KeyboardEvent): boolean {
  if (typeof item === 'string' || !(control instanceof HTMLElement) || control.closest(FREE_PLACES))
    return false
  if (!control.dispatchEvent(pressOf(item))) return true
  if (item.key === 'Tab') {
    const all = focusables(document.body)
    all.at((all.indexOf(control) + (item.shiftKey ? -1 : 1)) % all.length)?.focus()
  } else if (item.key === 'Enter' || item.key === ' ') control.click()
  else return false
  return true
}

class TypedAhead {
  /** Texts, and the keys between them. */
  #held: (string | KeyboardEvent)[] = []
  #returning = 0
  #isGiving = false
  /** A key that was given back has opened something, which takes the keyboard in a moment. */
  #isOpening = false
  /** After a press on something that could not be reached, the keys were meant for that. */
  #isAstray = false

  constructor(private readonly ctl: SheetController) {}

  get #isHolding(): boolean {
    return (this.ctl.pendingSteps.any || this.#returning > 0) && !this.#isGiving && !this.ctl.editing.edit
  }

  /** Whether the next key has to wait for others. */
  readonly isWaiting = (): boolean => this.#isHolding || this.#isOpening

  readonly onPress = (event: Event): void => {
    const target = event.target as Element
    if (!this.#isHolding || !target.closest?.(HELD_PLACES) || target.closest(FREE_PLACES)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    this.#isAstray = true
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
    if (!this.#isAstray && isWriting(event, cell.value)) {
      cell.focus({ preventScroll: true })
      return
    }
    event.preventDefault()
    if (this.#isAstray) return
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
    if (!this.#isAstray) this.#held.push(cell.value)
    cell.value = ''
  }

  /** The press was meant for what stood there before, the next keys are meant for this step: but for one that was held. */
  readonly onBegin = (): void => {
    if (!this.#isGiving) this.#isAstray = false
  }

  readonly onEnd = async (areDone: boolean): Promise<void> => {
    const { pendingSteps } = this.ctl
    this.#takeText()
    // It was meant for cells that the step should have brought.
    if (!areDone) this.#held = []
    this.#returning++
    // By then a dialog in which the step says something has the focus.
    await painted()
    if (--this.#returning || pendingSteps.any) return
    this.#takeText()
    this.ctl.returnFocus()
    this.#isGiving = true
    while (this.#held.length && !pendingSteps.any) {
      const { slots, menu } = this.ctl.state
      if (!this.#give(this.#held.shift()!)) this.#held = []
      const { state, focus } = this.ctl
      const isStill = state.slots === slots && state.menu === menu && document.activeElement === focus.editor
      if (!this.#held.length || isStill) continue
      this.#isOpening = true
      await painted()
      this.#isOpening = false
    }
    this.#isGiving = false
    if (!pendingSteps.any) this.#isAstray = false
  }

  /** False where nobody can say what the next keys would have met. */
  #give(item: string | KeyboardEvent): boolean {
    const { ctl } = this
    const { editor } = ctl.focus
    const focused = document.activeElement
    if (ctl.closed || !editor) return false
    if (focused !== editor)
      return focused instanceof HTMLInputElement ? giveField(focused, item) : giveControl(focused, item)
    // Only so the text counts as typed.
    if (typeof item === 'string') return document.execCommand('insertText', false, item)
    const { key } = item
    const isTaken = !editor.dispatchEvent(pressOf(item)) || key === 'Escape'
    if (isTaken) return true
    if (key === ' ') return document.execCommand('insertText', false, key)
    if (ctl.editing.edit) return key in IN_FIELDS && document.execCommand(IN_FIELDS[key])
    return this.#pressClipboard(chordsOf(item)[0])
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
  ctl.pendingSteps.onBegin = ahead.onBegin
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
