// Focus: arrow keys among neighbours, and a frame that keeps the focus inside while it is open.

import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react'
import { topBox } from './layers'

const FOCUSABLE =
  'a[href], button:not(:disabled), input:not(:disabled), select:not(:disabled), textarea:not(:disabled), [tabindex]:not([tabindex="-1"]), [contenteditable="true"]'

const ABOVE_SCREEN = '.modal-backdrop, .popover, [role="menu"], [role="listbox"]'

export const focusables = (root: HTMLElement) =>
  [...root.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    element => element.tabIndex >= 0 && element.checkVisibility(),
  )

const WORDS =
  'textarea, input:not([type="checkbox"], [type="radio"], [type="range"], [type="color"], [type="button"])'

/** Whether one types there: such a field has words, and an undo, of its own. */
export const holdsWords = (target: EventTarget | null): boolean =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches(WORDS))

type Axis = 'row' | 'column'

function step(key: string, axis: Axis, rtl: boolean): number | 'first' | 'last' | null {
  if (key === 'Home') return 'first'
  if (key === 'End') return 'last'
  if (axis === 'column') return key === 'ArrowDown' ? 1 : key === 'ArrowUp' ? -1 : null
  if (key === 'ArrowRight') return rtl ? -1 : 1
  if (key === 'ArrowLeft') return rtl ? 1 : -1
  return null
}

/** A key handler: the arrow keys, Home and End move the focus among the elements that match. */
export function arrowKeys(selector: string, axis: Axis = 'column') {
  return (event: KeyboardEvent<HTMLElement>) => {
    if (event.ctrlKey || event.altKey || event.metaKey) return
    const rtl = getComputedStyle(event.currentTarget).direction === 'rtl'
    const move = step(event.key, axis, rtl)
    if (move === null) return
    const items = [...event.currentTarget.querySelectorAll<HTMLElement>(selector)].filter(
      item => !(item as HTMLButtonElement).disabled && item.checkVisibility(),
    )
    const at = items.findIndex(item => item.contains(document.activeElement))
    if (!items.length || (at < 0 && document.activeElement !== event.currentTarget)) return
    if (move === 'first' || (at < 0 && move === 1)) items[0].focus()
    else if (move === 'last' || at < 0) items.at(-1)!.focus()
    else items[(at + move + items.length) % items.length].focus()
    event.preventDefault()
  }
}

/** The arrow keys of tabs that stand in a row; Enter opens one. */
export const tabKeys = arrowKeys('[role="tab"]', 'row')

const TYPING_PAUSE = 800 // ms after which a letter begins another word
let typed = { text: '', at: 0 }

const wordsOf = (item: HTMLElement) => (item.textContent ?? '').toLowerCase().replace(/^[^\p{L}\p{N}]+/u, '')

/** Letters go to the next entry that begins with them. */
export function goToTyped(menu: HTMLElement, letter: string): void {
  const items = [...menu.querySelectorAll<HTMLElement>('.menu-item:not(:disabled)')]
  const at = items.indexOf(document.activeElement as HTMLElement)
  const now = Date.now()
  const goesOn = now - typed.at < TYPING_PAUSE
  typed = { text: (goesOn ? typed.text : '') + letter.toLowerCase(), at: now }
  const inOrder = goesOn && at >= 0 ? [items[at], ...items] : [...items.slice(at + 1), ...items]
  inOrder.find(item => wordsOf(item).startsWith(typed.text))?.focus()
}

/** Tab goes round inside the element that handles the key. */
export function keepTabInside(event: KeyboardEvent<HTMLElement>): void {
  if (event.key !== 'Tab' || event.defaultPrevented) return
  const items = focusables(event.currentTarget)
  const edge = event.shiftKey ? items[0] : items.at(-1)
  const outside = document.activeElement === event.currentTarget && event.shiftKey
  if (edge && document.activeElement !== edge && !outside) return
  event.preventDefault()
  const next = event.shiftKey ? items.at(-1) : items[0]
  next?.focus()
}

/** A font box opens its list with the focus: the list would lie over the dialog. */
const FIRST_FIELDS =
  'textarea, select, [role="listbox"], input:not([role="combobox"], [type="color"], [type="file"], [type="radio"]:not(:checked))'

/** Its first field; without any, the answer that Enter gives or else the one that changes nothing. */
function beginningOf(box: HTMLElement): HTMLElement {
  // The one answer beside a progress bar ends the work: no key that was meant for something else gives it.
  if (box.querySelector('progress')) return box
  const items = focusables(box)
  const answers = items.filter(item => item.closest('.modal-actions'))
  const submit = answers.find(item => item.matches('[type="submit"]'))
  return items.find(item => item.matches(FIRST_FIELDS)) ?? submit ?? answers.at(-1) ?? box
}

/**
 * Takes the focus into the box when nothing inside asked for it, and gives it back when the box goes:
 * keys typed under a dialog would reach the document behind it.
 */
export function useFocusInside(box: { current: HTMLElement | null }): void {
  const [before] = useState(() => document.activeElement as HTMLElement | null)
  useLayoutEffect(() => {
    const element = box.current
    if (element && !element.contains(document.activeElement))
      beginningOf(element).focus({ preventScroll: true })
    const { activeElement } = document
    // What is proposed there gives way to what is typed.
    if (element?.contains(activeElement) && activeElement instanceof HTMLInputElement) activeElement.select()
    let next = before
    // An editor that opens behind the box, or that the box acts on, gets the focus when the box has gone.
    const takeBack = ({ target, relatedTarget }: FocusEvent) => {
      if (!element || !(target instanceof HTMLElement) || target.closest(ABOVE_SCREEN)) return
      next = target
      const last = element.contains(relatedTarget as Node) ? (relatedTarget as HTMLElement) : element
      queueMicrotask(() => {
        if (element === topBox() && document.activeElement === target) last.focus({ preventScroll: true })
      })
    }
    document.addEventListener('focusin', takeBack)
    return () => {
      document.removeEventListener('focusin', takeBack)
      queueMicrotask(() => {
        const lost = !document.activeElement || document.activeElement === document.body
        if (lost && next?.isConnected) next.focus({ preventScroll: true })
      })
    }
  }, [box, before])
}

/**
 * What goes, or can do no more, when it is pressed hands the focus to what stands in its place then: the next entry of a
 * list, after one was deleted.
 */
export function useFocusPassedOn(box: { current: HTMLElement | null }): void {
  const place = useRef(-1)
  useLayoutEffect(() => {
    const element = box.current
    const note = ({ target }: FocusEvent) => {
      place.current = focusables(element!).indexOf(target as HTMLElement)
    }
    element?.addEventListener('focusin', note)
    return () => element?.removeEventListener('focusin', note)
  }, [box])
  useLayoutEffect(() => {
    const [element, focused] = [box.current, document.activeElement]
    const isLost = !focused || focused === document.body || focused.matches(':disabled')
    if (!element || !isLost || place.current < 0 || element !== topBox()) return
    const items = focusables(element)
    const next = items[Math.min(place.current, items.length - 1)] ?? element
    next.focus({ preventScroll: true })
  })
}
