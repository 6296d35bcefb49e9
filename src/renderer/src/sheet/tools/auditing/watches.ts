// The watched cells: they belong to this computer and this document, not to the workbook.

import { readPreference, writePreference } from '../../../lib/preferences'
import { clippedRange, type OpenListener, type SheetController, span, toolState } from '../../commands'
import { key, parseRange, rangeName, unkey } from '../../model/address'
import { sameValue } from '../../model/plain'
import { type CellPosition, MAX_COLS, MAX_ROWS } from '../../model/records'
import { forward, onMove } from '../../model/together/moves'
import { cellPick } from '../picking'

export interface WatchEntry extends CellPosition {
  sheetId: string
}

/** Of one range that is added. */
const MOST = { rows: 51, cols: 21 }

const storageKey = ({ screen }: SheetController) => `gridmont.watch.${screen.docId}`

const isIndex = (value: number, limit: number) => Number.isInteger(value) && value >= 0 && value < limit

function readWatches(ctl: SheetController): WatchEntry[] {
  try {
    const stored: unknown = JSON.parse(readPreference(storageKey(ctl)) ?? '[]')
    return (Array.isArray(stored) ? stored : [])
      .filter(
        item => typeof item?.sheetId === 'string' && isIndex(item.r, MAX_ROWS) && isIndex(item.c, MAX_COLS),
      )
      .map(({ sheetId, r, c }) => ({ sheetId, r, c }))
  } catch {
    return [] // damaged storage counts as empty
  }
}

const watches = toolState(ctl => ({ list: readWatches(ctl) }))

export const watchesOf = (ctl: SheetController): readonly WatchEntry[] => watches.get(ctl).list

/** Another window of the document may have changed them; without storage, this window's own hold. */
const latestWatches = (ctl: SheetController): readonly WatchEntry[] =>
  readPreference(storageKey(ctl)) === null ? watchesOf(ctl) : readWatches(ctl)

function setWatches(ctl: SheetController, list: WatchEntry[]): void {
  watches.set(ctl, { list })
  writePreference(storageKey(ctl), JSON.stringify(list))
}

/** A watched cell stays the same one when rows or columns come or go around it, and comes back with its own. */
export const followWatches: OpenListener = ctl => {
  /** By the names of the deletions that took them. */
  const gone = new Map<string, WatchEntry[]>()
  return onMove(ctl.book.ydoc, (sheetId, move) => {
    if (move.kind !== 'shift') return
    const { deletion = '', count } = move
    const list = watchesOf(ctl)
    const moved: WatchEntry[] = []
    const lost: WatchEntry[] = []
    for (const entry of list) {
      const to = entry.sheetId === sheetId ? forward(move, key(entry.r, entry.c)) : key(entry.r, entry.c)
      if (to === null) lost.push(entry)
      else moved.push({ sheetId: entry.sheetId, r: unkey(to)[0], c: unkey(to)[1] })
    }
    if (count > 0) moved.push(...(gone.get(deletion) ?? []))
    if (lost.length) gone.set(deletion, lost)
    if (sameValue(moved, list)) return
    // Another window of the document on this computer may have written them already, or have added some.
    if (sameValue(readWatches(ctl), list)) setWatches(ctl, moved)
    else watches.set(ctl, { list: moved })
  })
}

export function removeWatch(ctl: SheetController, index: number): void {
  const gone = watchesOf(ctl)[index]
  setWatches(
    ctl,
    latestWatches(ctl).filter(entry => !sameValue(entry, gone)),
  )
}

export async function addWatches(ctl: SheetController): Promise<void> {
  const sheetId = ctl.sheet.id
  const field = {
    name: 'cells',
    label: 'الخلايا التي تريد مراقبتها',
    value: rangeName(clippedRange(ctl)),
    pick: cellPick(ctl),
  }
  const answer = await ctl.dialogs.form('إضافة مراقبة', [field], 'إضافة')
  ctl.returnFocus()
  const range = answer && parseRange(answer.cells)
  if (!range) return
  const { top, left, bottom, right } = range
  const list = latestWatches(ctl)
  const isWatched = (r: number, c: number) => list.some(w => w.r === r && w.c === c && w.sheetId === sheetId)
  const added = span(top, Math.min(bottom, top + MOST.rows - 1)).flatMap(r =>
    span(left, Math.min(right, left + MOST.cols - 1)).flatMap(c =>
      isWatched(r, c) ? [] : { sheetId, r, c },
    ),
  )
  setWatches(ctl, [...list, ...added])
}
