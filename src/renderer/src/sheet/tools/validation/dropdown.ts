// The list that a rule offers in its cell: whether it is open, and its keys.

import { type KeyBinding, type SheetController, toolState, typeInto } from '../../commands'
import type { ValidationRule } from '../../model/records'
import { shownText } from '../../model/text/cellText'
import { toText } from '../../model/values'
import { listItems, validationAt } from '../../validation'
import { entryAfterKey } from '../parts'

/** On the window. It opens the list, or closes it when its detail is false. */
export const DROPDOWN_EVENT = 'gridmont:dropdown'

/** How many entries are in sight at once. */
export const LIST_ROWS = 9

interface Dropdown {
  /** As they were when it was opened: others may insert, sort and rename them meanwhile. Null while it is closed. */
  items: readonly string[] | null
  /** The entry that the arrow keys have gone to. */
  marked: number | null
}

export const dropdownState = toolState((): Dropdown => ({ items: null, marked: null }))

export const activeRule = ({ sheet, sel: { active } }: SheetController) =>
  validationAt(sheet, active.r, active.c)

export const offersList = (rule: ValidationRule | null): rule is ValidationRule =>
  rule?.type === 'list' && rule.dropdown !== false

function itemsNow(ctl: SheetController): readonly string[] {
  const rule = activeRule(ctl)
  return offersList(rule) ? listItems(ctl.calc, ctl.sheet, rule, ctl.sel.active) : []
}

export function setDropdown(ctl: SheetController, open: boolean): void {
  if (open === !!dropdownState.get(ctl).items) return
  dropdownState.set(ctl, { items: open ? itemsNow(ctl) : null, marked: null })
}

export const closeDropdown = (ctl: SheetController) => setDropdown(ctl, false)

const NONE: readonly string[] = []

/** None while it is closed. */
export const openItems = (ctl: SheetController): readonly string[] =>
  (offersList(activeRule(ctl)) && dropdownState.get(ctl).items) || NONE

/** Until a key has moved the mark, the entry that the cell holds; -1 for none. */
export function markedIn(ctl: SheetController, items: readonly string[]): number {
  const { sheet, calc } = ctl
  const { r, c } = ctl.sel.active
  const held = [toText(calc.value(sheet, r, c)), shownText(sheet, calc, r, c)]
  return dropdownState.get(ctl).marked ?? items.findIndex(item => held.includes(item))
}

export function pickItem(ctl: SheetController, item: string): void {
  const { r, c } = ctl.sel.active
  closeDropdown(ctl)
  // Others have renamed it or taken it out: he sees the list as it is now.
  if (!itemsNow(ctl).includes(item)) {
    setDropdown(ctl, true)
    return
  }
  ctl.editing.cancel()
  typeInto(ctl, ctl.sheet, r, c, item)
  ctl.run.type(ctl.sheet)
}

function moveMark(ctl: SheetController, { key }: KeyboardEvent): void {
  const items = openItems(ctl)
  const marked = entryAfterKey(key, markedIn(ctl, items), items.length, LIST_ROWS)
  if (marked !== null) dropdownState.set(ctl, { marked })
}

function pickMarked(ctl: SheetController): void {
  const item = openItems(ctl)[dropdownState.get(ctl).marked ?? -1]
  if (item === undefined) closeDropdown(ctl)
  else pickItem(ctl, item)
}

const isOpen = (ctl: SheetController) => openItems(ctl).length > 0

export const DROPDOWN_KEYS: readonly KeyBinding[] = [
  {
    keys: ['Alt+ArrowDown'],
    when: ctl => activeRule(ctl)?.type === 'list',
    run: () => window.dispatchEvent(new CustomEvent(DROPDOWN_EVENT, { detail: true })),
  },
  {
    // Those to the sides do nothing, as in all menus.
    keys: ['ArrowDown', 'ArrowUp', 'PageDown', 'PageUp', 'Home', 'End', 'ArrowLeft', 'ArrowRight'],
    when: isOpen,
    run: moveMark,
  },
  { keys: ['Enter'], when: isOpen, run: pickMarked },
  { keys: ['Tab'], when: ctl => isOpen(ctl) && dropdownState.get(ctl).marked !== null, run: pickMarked },
  { keys: ['Escape', 'Alt+ArrowUp'], when: isOpen, run: closeDropdown },
]
