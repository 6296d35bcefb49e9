// The window's regions and the keys between them: F6 goes round document, ribbon, panes and status bar, Alt or F10 to
// the ribbon's tabs, and Escape back into the document. Shift+F10 is the menu key of keyboards without one. Tab goes round
// the text, never into it: there the next one would write.

import { chordsOf } from '../lib/chords'
import { focusables } from './focus'
import { closePopovers } from './layers'

/** What the apps own says itself what it is. */
const DOCUMENT = '[data-region="document"]'
const RIBBON = '.ribbon, [data-region="ribbon"]'
const TAB = '.rb-tabs > [role="tab"]'
/** Menus keep the focus until something in them is chosen. */
const COMMAND = '.rb-panel button:not([aria-haspopup])'
const LIST = '.rb-panel select'
const TEXT = `${DOCUMENT} [contenteditable="true"]`
/** A field whose first letter empties the cell behind it. */
const OVER_CELL = '[data-over-cell]'
const OTHERS = '[data-region="pane"], .side-pane, .status-bar'
const LEFT_BY_ESCAPE = `${RIBBON}, .title-bar, ${OTHERS}`
/** While one of these is there, the regions are out of reach. */
const OVER_ALL = '.modal-backdrop, .slide-show'

/** Whether keys wait for something. Those between the regions then wait among them. */
const waits = new Set<() => boolean>()

export function keepInOrder(isWaiting: () => boolean): () => void {
  waits.add(isWaiting)
  return () => waits.delete(isWaiting)
}

const lastFocused = new WeakMap<Element, HTMLElement>()

function regions(): HTMLElement[] {
  const all = [DOCUMENT, RIBBON, OTHERS].flatMap(selector => [
    ...document.querySelectorAll<HTMLElement>(selector),
  ])
  return all.filter(region => region.checkVisibility())
}

const regionOf = (element: Element | null) =>
  element?.closest<HTMLElement>(`${DOCUMENT}, ${RIBBON}, ${OTHERS}`) ?? null

/** Entries with fields of their own, of which one is current. */
const ENTRY = ':scope > [aria-current="true"]'

/**
 * Where the focus was when the region lost it, else its first control; in the ribbon always the chosen tab, and among
 * entries the current one.
 */
function enter(region: HTMLElement | undefined): boolean {
  if (!region) return false
  const last = lastFocused.get(region)
  const entry = region.querySelector<HTMLElement>(ENTRY)
  const isThere = last?.isConnected && last.checkVisibility() && (entry?.contains(last) ?? true)
  const tab = region.querySelector<HTMLElement>('.rb-tabs > [aria-selected="true"]')
  const first = () =>
    region.tabIndex >= 0 ? region : ((entry && focusables(entry)[0]) ?? focusables(region)[0])
  const target = isThere && !region.matches(RIBBON) ? last : (tab ?? first())
  target?.focus({ preventScroll: !entry })
  return region.contains(document.activeElement) // a text that is only read takes no focus
}

export const enterDocument = () => enter(regions().find(region => region.matches(DOCUMENT)))

function goRound(by: 1 | -1): void {
  const all = regions()
  const at = all.indexOf(regionOf(document.activeElement)!)
  for (let step = 1; step <= all.length; step++) {
    const next = all.at((Math.max(at, 0) + by * step) % all.length)
    if (enter(next)) return
  }
}

function toTabs(): void {
  const ribbon = regions().find(region => region.matches(RIBBON))
  if (!ribbon?.contains(document.activeElement)) enter(ribbon)
  else enterDocument()
}

/** A command that a key chose in the ribbon finds the focus in the document, as one that the pointer chose. */
function onClick({ target, detail }: MouseEvent): void {
  const command = detail === 0 && (target as Element).closest?.(COMMAND)
  if (command && command === document.activeElement && !command.closest('.popover')) enterDocument()
}

/**
 * A choice in a list of the ribbon ends in the document, unless it has led elsewhere. Of what was chosen already, the browser
 * tells by a click alone, which no pointer made.
 */
function onChosen(event: Event): void {
  if (event.type === 'click' && (event as MouseEvent).detail > 0) return
  const { activeElement } = document
  if (activeElement?.matches(LIST) && !activeElement.closest('.popover')) enterDocument()
}

/** What Tab reaches from a control outside the text. */
export const besideText = (controls: HTMLElement[]) => controls.filter(control => !control.closest(TEXT))

function onTab(event: KeyboardEvent): void {
  const { activeElement } = document
  if (event.key !== 'Tab' || event.defaultPrevented || event.isComposing || !isBare(event)) return
  if (!activeElement || activeElement === document.body || activeElement.closest(TEXT)) return
  const controls = focusables(document.body)
  const by = event.shiftKey ? -1 : 1
  const next = controls[controls.indexOf(activeElement as HTMLElement) + by]
  if (!controls.includes(activeElement as HTMLElement) || !next?.closest(TEXT)) return
  const outside = besideText(controls)
  event.preventDefault()
  outside.at((outside.indexOf(activeElement as HTMLElement) + by) % outside.length)!.focus()
}

/** At the caret; an empty line or a control has it at its start. */
function openContextMenu(): void {
  const element = document.activeElement
  if (!element) return
  const selection = getSelection()
  const node = element.contains(selection?.focusNode ?? null) ? selection?.focusNode : null
  const caret = node && selection?.getRangeAt(0).getClientRects()[0]
  const line = node instanceof Element ? node : element
  const { left, right, bottom } = caret ?? line.getBoundingClientRect()
  const clientX = !caret && getComputedStyle(line).direction === 'rtl' ? right - 1 : left
  const at = { clientX, clientY: bottom - 1 } // still on the line
  element.dispatchEvent(new PointerEvent('contextmenu', { bubbles: true, cancelable: true, ...at }))
}

/** Whether the next letter in the document would take the place of something: of selected words, or of what a cell holds. */
function writesOver(): boolean {
  const region = regions().find(each => each.matches(DOCUMENT))
  const field = region && lastFocused.get(region)
  if (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)
    return field.matches(OVER_CELL) || field.selectionStart !== field.selectionEnd
  const selection = getSelection()
  return !!field?.isContentEditable && !!selection && !selection.isCollapsed
}

const isBare = (event: KeyboardEvent) => !event.ctrlKey && !event.metaKey && !event.altKey

/** Space chooses another tab, or unfolds the ribbon. */
const isOpen = (tab: Element) =>
  tab.ariaSelected === 'true' && !!tab.closest('.rb-tabs')?.parentElement?.querySelector('.rb-panel')

/** Alt counts when it is let go with nothing pressed in between: it begins shortcuts and changes keyboard layouts. */
let altAlone = false

function onKeyDown(event: KeyboardEvent): void {
  const { key, shiftKey } = event
  altAlone = key === 'Alt' && !event.ctrlKey && !event.metaKey && !shiftKey && !event.repeat
  if (event.isComposing || !isBare(event) || document.querySelector(OVER_ALL)) return
  if ([...waits].some(isWaiting => isWaiting())) return
  const tab = document.activeElement?.matches(TAB) ? document.activeElement : null
  if (tab && (key === ' ' ? isOpen(tab) : /^\S$/u.test(key))) {
    // The letter follows the focus. Other programs have letters for their tabs, which may cost nobody what stands there.
    if (writesOver()) event.preventDefault()
    else enterDocument()
  }
  if (key !== 'F6' && key !== 'F10') return
  event.preventDefault() // the browser has the same keys for its own bars
  event.stopImmediatePropagation()
  closePopovers()
  if (key === 'F6') goRound(shiftKey ? -1 : 1)
  else if (shiftKey) openContextMenu()
  else toTabs()
}

function onKeyUp(event: KeyboardEvent): void {
  if (event.key !== 'Alt' || !altAlone) return
  altAlone = false
  if (document.querySelector(OVER_ALL)) return
  event.preventDefault()
  if ([...waits].some(isWaiting => isWaiting())) {
    // It has no place among the keys that wait; the other key to the tabs has.
    const f10 = { key: 'F10', code: 'F10', bubbles: true, cancelable: true }
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', f10))
    return
  }
  closePopovers()
  toTabs()
}

// On its way up: a field inside may have used the key for itself.
function onEscape(event: KeyboardEvent): void {
  if (event.key !== 'Escape' || event.isComposing || event.defaultPrevented) return
  if (document.querySelector(OVER_ALL) || !document.activeElement?.closest(LEFT_BY_ESCAPE)) return
  if (!enterDocument()) return
  event.preventDefault()
  event.stopImmediatePropagation()
}

/** The browser's tools for makers of pages: they would open over the document, and take what is typed. */
const BROWSER_TOOLS = ['Ctrl+Shift+C', 'Ctrl+Shift+I', 'Ctrl+Shift+J']

// On its way up: a command may have the same keys.
function keepToolsShut(event: KeyboardEvent): void {
  if (chordsOf(event).some(chord => BROWSER_TOOLS.includes(chord))) event.preventDefault()
}

/**
 * A list has no text to select. The browser would take the keyboard to the text that is selected in the document, and the next
 * letters with it.
 */
function keepInList(event: KeyboardEvent): void {
  if (event.target instanceof HTMLSelectElement && chordsOf(event).includes('Ctrl+A')) event.preventDefault()
}

export function startRegionKeys(): void {
  const forget = () => {
    altAlone = false
  }
  window.addEventListener('keydown', onKeyDown, true)
  window.addEventListener('keydown', onEscape)
  window.addEventListener('keydown', keepToolsShut)
  window.addEventListener('keydown', keepInList)
  window.addEventListener('keydown', onTab)
  window.addEventListener('click', onClick, true)
  for (const type of ['change', 'click']) window.addEventListener(type, onChosen)
  window.addEventListener('keyup', onKeyUp, true)
  window.addEventListener('pointerdown', forget, true)
  window.addEventListener('blur', forget)
  window.addEventListener('focusin', ({ target }) => {
    const region = regionOf(target as Element)
    if (region) lastFocused.set(region, target as HTMLElement)
  })
}
