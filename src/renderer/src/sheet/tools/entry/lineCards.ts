// The cards of deleted rows and columns. Each takes what was meant for the cells that have gone with them; a key that leads to a
// cell that still stands leads there, and the keyboard with it.

import { type EntryKey, firstEntry, lettersOf } from '../../../lib/entryKeys'
import { type Orphan, orphansOf } from '../../../lib/orphans'
import {
  arrowDirection,
  directionOf,
  isOneCell,
  type KeyMove,
  type KnownLine,
  moveActive,
  nearestInSight,
  type SheetController,
  step,
} from '../../commands'
import { dataRows } from '../../model/lists/tables'
import type { CellPosition } from '../../model/records'
import type { Axis } from '../../model/shift'
import type { Sheet } from '../../model/workbook'

const MOVES: Partial<Record<EntryKey, KeyMove>> = {
  Enter: 'enter',
  'Shift+Enter': 'up',
  Tab: 'tab',
  'Shift+Tab': 'backtab',
}

export const moveOf = (sheet: Sheet, key: EntryKey): KeyMove => MOVES[key] ?? arrowDirection(sheet, key)

/**
 * The entries among the words of a card, each with its cell, where the first was typed in `start`; then the cell to which the last
 * key has led, and the column to which Enter returns from there.
 */
export function entriesFrom(
  ctl: SheetController,
  sheet: Sheet,
  start: CellPosition,
  words: string,
  own = 0,
  begun?: number,
) {
  const entries: { cell: CellPosition; entry: string; isAdded: boolean }[] = []
  let [cell, home, next] = [start, begun, firstEntry(words, own)]
  for (;;) {
    const { entry, isAdded, key, rest } = next
    if (entry || isAdded) entries.push({ cell, entry, isAdded })
    if (!key) return { entries, cell, home }
    const from = key === 'Enter' ? { r: cell.r, c: home ?? cell.c } : cell
    const to = step(ctl, from, directionOf(moveOf(sheet, key)), sheet)
    home = key.endsWith('Tab') ? Math.min(home ?? cell.c, to.c) : undefined
    cell = to
    next = firstEntry(rest)
  }
}

/** Tab in the last cell of a table's last record, which stood above the row `r`, begins the next one. */
function beginsRecord(sheet: Sheet, { r, c }: CellPosition): boolean {
  const table = r ? sheet.tableAt(r - 1, c)?.[1] : undefined
  return !!table && c === table.range.right && dataRows(table).bottom === r - 1
}

/** A deleted row or column, as the place where somebody was at work. */
interface Place {
  sheetId: string
  axis: Axis
  /** Missing where he has seen the screen since. */
  line: KnownLine | null
  /** How many of the card's words belong to the entry that was open. */
  ownOf?: (words: string) => number
  /** Called instead of `letGo` where he only passes. */
  pass?: () => void
}

const ACROSS = { rows: 'cols', cols: 'rows' } as const

/** Gives the keyboard back to an open card, for the cell of its row or column beside `at`, where `typed` stands already. */
type Return = (at: CellPosition, typed: string) => boolean
const cards = new WeakMap<KnownLine, Return>()

/** False where the row or column has no open card. */
export const returnToCard = (line: KnownLine, at: CellPosition, typed: string): boolean =>
  !!cards.get(line)?.(at, typed)

/** The keys that lead along a deleted row or column to the cell beside `to`: at least away and back. */
function keysAlong(ctl: SheetController, axis: Axis, from: number, to: CellPosition): string {
  const isRow = axis === 'rows'
  const [on, back] = isRow ? (['Tab', 'Shift+Tab'] as const) : (['ArrowDown', 'ArrowUp'] as const)
  const indexOf = ({ r, c }: CellPosition) => (isRow ? c : r)
  const way = Math.sign(indexOf(to) - from)
  if (!way) return lettersOf(on) + lettersOf(back)
  const key = way > 0 ? on : back
  let keys = ''
  let cell = isRow ? { ...to, c: from } : { ...to, r: from }
  while ((indexOf(to) - indexOf(cell)) * way > 0) {
    const next = step(ctl, cell, directionOf(moveOf(ctl.sheet, key)))
    if (next === cell) break // at the sheet's edge
    cell = next
    keys += lettersOf(key)
  }
  return keys
}

/** The card takes the keyboard, if `orphan` has a caret. False when no screen shows the workbook. */
export function offerFromLine(ctl: SheetController, place: Place, orphan: Orphan): boolean {
  const { sheetId, axis, line, ownOf = () => 0, pass = orphan.letGo } = place
  const { book, run } = ctl
  const orphans = orphansOf(book.ydoc)
  const across = ACROSS[axis]
  let id = 0
  /** The column or row of the cell that he was in when he left it. */
  let beside: KnownLine | null = null
  /** He has come to it once more: what it held, and what it held when he was in his cell. */
  let returned: { before: string; led: string } | null = null

  const leave = (words: string) => {
    if (orphan.isAhead && !words) {
      orphans.remove(id)
      pass?.()
      return
    }
    const isPassed = returned?.led === words
    orphans.change(id, { caret: undefined, ...(isPassed && { words: returned!.before }) })
    if (!isPassed) beside = run.lineHere(across)
  }

  const leadOn = (key: EntryKey, words: string) => {
    const sheet = book.sheet(sheetId)
    if (!sheet || sheet.field('hidden')) return null
    const isEnter = key === 'Enter'
    const isAcross = /Tab|Left|Right/.test(key)
    const leadsOut = isAcross === (axis === 'cols') || (isEnter && run.isAlong(line))
    if (!leadsOut && (key !== 'Tab' || sheet !== ctl.sheet)) return null
    ctl.visitSheet(sheetId)
    const { sel } = ctl
    const { led } = returned ?? {}
    const [typed, own] = led && words.startsWith(led) ? [words.slice(led.length), 0] : [words, ownOf(words)]
    const { cell, home } = entriesFrom(ctl, sheet, sel.active, typed, own, run.home)
    const beginsNext = !leadsOut && beginsRecord(sheet, cell)
    // Words that were typed ahead may have led out of it before.
    const isStill = axis === 'rows' ? cell.r === sel.active.r : cell.c === sel.active.c
    if (!isStill || !(leadsOut || beginsNext)) return null
    return () => {
      const { r, c } = beginsNext ? { ...cell, r: cell.r - 1 } : cell
      if (r !== sel.active.r || c !== sel.active.c) {
        run.lead(() => ctl.selectCell(r, c))
        if (home !== undefined) run.home = home
      }
      leave(orphans.find(id)?.words ?? '')
      ctl.focusGrid()
      const move = moveOf(sheet, key)
      const isOn = /^(?:down|right)$/.test(directionOf(move)) && leadsOut && isAcross === (axis === 'cols')
      const isKnown = !beginsNext && run.standIn(axis, line)
      // The next one has come in here.
      const isThere = isOn && (!isKnown || !isOneCell(sheet, ctl.sel.range))
      if (!isThere) moveActive(ctl, move)
      else if (isOneCell(sheet, ctl.sel.range)) {
        const next = nearestInSight(ctl, { r, c: isEnter ? (run.home ?? c) : c })
        run.lead(() => ctl.selectCell(next.r, next.c))
        if (!isAcross) run.home = undefined
      }
    }
  }

  if (!orphans.isWatched) return false
  orphans.add({
    ...orphan,
    isEntry: true,
    leadOn,
    onOffer: (_rename, added) => {
      id = added
    },
  })
  if (line)
    cards.set(line, (at, typed) => {
      const before = orphans.find(id)?.words
      if (before === undefined) return false
      const from = beside?.at ?? (axis === 'rows' ? at.c : at.r)
      const led = before + keysAlong(ctl, axis, from, at)
      const words = led + typed
      returned = { before, led }
      orphans.change(id, { words, caret: words.length })
      return true
    })
  return true
}
