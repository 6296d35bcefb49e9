// The watched cells: they belong to this computer and this document, not to the workbook.

import { readPreference, writePreference } from '../../../lib/preferences'
import { clippedRange, type SheetController, span, toolState } from '../../commands'
import { parseRange, rangeName } from '../../model/address'
import { sameValue } from '../../model/plain'
import { type CellPosition, MAX_COLS, MAX_ROWS } from '../../model/records'
import { pickCells } from '../picking'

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
    pick: () => pickCells(ctl),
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
