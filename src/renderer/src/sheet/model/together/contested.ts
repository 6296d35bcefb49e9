// Contested cells: two devices changed one cell, and neither had heard of the other. What each changed of it is put
// together, such as a value and a colour. Of two values one stands, and whoever wrote the other is told. All this is done by
// the device whose entry gave way: the document keeps nothing of that.

import * as Y from 'yjs'
import { sameValue } from '../plain'
import type { CellKey, CellRecord } from '../records'
import { changedIn, type Edit, movesOn, type Write } from '../undo/edits'
import type { Sheet, Workbook } from '../workbook'
import { MERGE, movesOf, touches } from './moves'
import { recordIn } from './renewal'

/** What this window had written in a cell before another device's value took its place. */
export interface Overruled {
  sheetId: string
  k: CellKey
  record: CellRecord
}

const CONTENT = ['f', 'v', 'dt', 'pic'] as const

export function settleContested(book: Workbook, sheets: readonly Sheet[], change: Y.Transaction): void {
  const maps = sheets.flatMap(sheet => {
    const writes = [...fallenIn(book, sheet, change), ...coveredIn(sheet, change)]
    return writes.length ? [{ path: [sheet.id, 'cells'], writes }] : []
  })
  if (!maps.length) return
  // Cells may be moved yet by what this change brings about.
  const later = book.undo.watch()
  later.push({ edits: [{ moves: [], maps, order: null, side: [], heard: 0, size: 0 }] })
  book.ydoc.once('afterAllTransactions', () => {
    book.undo.unwatch(later)
    later.takeLast(edit => settle(book, edit))
  })
}

/** Own entries that fell in this change, none of whose writers knew them. `before` is what they had replaced. */
function fallenIn(book: Workbook, sheet: Sheet, change: Y.Transaction): Write[] {
  const { clientID } = change.doc
  const isKnown = (own: Y.Item, newest: Y.Item) => {
    for (let item: Y.Item | null = newest; item && item !== own; item = item.left)
      if (Y.compareIDs(item.origin, own.lastId)) return true
    return own === newest // it was emptied
  }
  const writes: Write[] = []
  for (const k of changedIn(change, sheet.cells)) {
    const newest = sheet.cells._map.get(k)
    let own = newest
    while (own && own.id.client !== clientID) own = own.left ?? undefined
    if (!newest || !own || !(own.content instanceof Y.ContentAny)) continue
    if (!Y.isDeleted(change.deleteSet, own.lastId) || isKnown(own, newest)) continue
    writes.push({ from: k, to: k, before: replacedBy(book, sheet, k, own), after: recordIn(own) })
  }
  return writes
}

/** Entries of others that stand under one which was written and emptied again here, as by undo: that counts for nothing. */
function coveredIn(sheet: Sheet, change: Y.Transaction): Write[] {
  const writes: Write[] = []
  const moves = movesOf(change.doc, sheet.id)
  const isVacated = ({ id, lastId }: Y.Item, k: CellKey) =>
    moves.some(move => move.by === id.client && move.to > lastId.clock && touches(move, k))
  for (const k of changedIn(change, sheet.cells)) {
    const newest = sheet.cells._map.get(k)
    if (!newest?.deleted || newest.id.client !== change.doc.clientID) continue
    if (Y.isDeleted(change.deleteSet, newest.lastId) || isVacated(newest, k)) continue
    let item = newest.left
    while (item && item.id.client === change.doc.clientID) item = item.left
    const isNew = item && item.id.clock >= (change.beforeState.get(item.id.client) ?? 0)
    if (isNew && item?.content instanceof Y.ContentAny)
      writes.push({ from: k, to: k, before: null, after: recordIn(item) })
  }
  return writes
}

/** What stood in a cell before this window wrote there, as far as the others had not heard of it. */
export function replacedBy(book: Workbook, sheet: Sheet, k: CellKey, own: Y.Item): CellRecord | null {
  let theirs: Y.Item | null = own.right
  while (theirs && theirs.id.client === own.id.client) theirs = theirs.right
  const known = theirs?.origin
  let count = 0
  for (let item: Y.Item | null = own; item?.id.client === own.id.client; item = item.left) {
    if (known && Y.compareIDs(known, item.lastId)) break
    count += item.length
  }
  let before: CellRecord | null = null
  for (const { edits } of book.undo.undoStack.toReversed()) {
    for (const { maps, moves } of edits.toReversed()) {
      const cells = maps.find(({ path }) => path[0] === sheet.id && path[1] === 'cells')
      const write = cells?.writes.find(({ to }) => to === k)
      if (write) before = write.before as CellRecord | null
      if ((write && --count <= 0) || movesOn(moves, sheet.id).length) return before
    }
  }
  return before
}

function settle(book: Workbook, { maps }: Edit): boolean {
  const lost: Overruled[] = []
  book.ydoc.transact(() => {
    for (const { path, writes } of maps) {
      const sheet = book.sheet(path[0])
      for (const { to: k, before, after } of sheet ? writes : []) {
        const now = k === null ? undefined : sheet!.cells.get(k)
        if (k === null || sameValue(now, after)) continue
        const record = after as CellRecord
        if (!now) {
          sheet!.cells.set(k, record)
          continue
        }
        // Where rows have moved as well, it may have gone with its own.
        if (standsIn(sheet!, record)) continue
        const { both, isLost } = settleCell(before as CellRecord | null, record, now)
        if (!sameValue(both, now)) sheet!.cells.set(k, both)
        if (isLost) lost.push({ sheetId: sheet!.id, k, record })
      }
    }
  }, MERGE)
  if (lost.length) book.onOverruled?.(lost)
  return true
}

/** What stands in a cell that was changed here and elsewhere, and whether the value written here gives way. */
export function settleCell(before: CellRecord | null, mine: CellRecord, theirs: CellRecord) {
  const both = together(before ?? {}, mine, theirs)
  const isOther = CONTENT.some(field => mine[field] !== undefined && !sameValue(mine[field], both[field]))
  return { both, isLost: isOther && isOwnContent(before, mine) }
}

const standsIn = ({ cells }: Sheet, { f, v }: CellRecord): boolean => {
  for (const cell of cells.values()) if (cell.f === f && cell.v === v && (f || v !== undefined)) return true
  return false
}

/** Of the cells that this window changed: whether it gave this one its contents, and not only a look. */
export function writtenHere({ undo }: Workbook, { id }: Sheet): (record: CellRecord) => boolean {
  const nameOf = (record: CellRecord) => JSON.stringify(CONTENT.map(field => record[field] ?? null))
  const typed = new Map<string, boolean>()
  for (const { edits } of [...undo.undoStack, ...undo.redoStack])
    for (const { maps } of edits)
      for (const { path, writes } of maps) {
        if (path[0] !== id || path[1] !== 'cells') continue
        for (const write of writes) {
          const [before, after] = [write.before as CellRecord | null, write.after as CellRecord | null]
          if (!after) continue
          const name = nameOf(after)
          typed.set(name, typed.get(name) || isOwnContent(before, after))
        }
      }
  // Of what was changed before the window opened nothing is known.
  return record => typed.get(nameOf(record)) ?? true
}

export const isOwnContent = (before: CellRecord | null, after: CellRecord) =>
  CONTENT.some(field => !sameValue(before?.[field], after[field]))

/** What stands now, with what only the other writer had changed. */
function together(before: CellRecord, mine: CellRecord, now: CellRecord): CellRecord {
  const isOnlyMine = (name: string, from: object, own: object, theirs: object) =>
    !sameValue((from as any)[name], (own as any)[name]) &&
    sameValue((from as any)[name], (theirs as any)[name])
  const both: Record<string, unknown> = { ...now }
  const take = (name: keyof CellRecord) => {
    if (mine[name] === undefined) delete both[name]
    else both[name] = mine[name]
  }
  if (isOwnContent(before, mine) && !isOwnContent(before, now)) for (const name of CONTENT) take(name)
  for (const name of ['link', 'note'] as const) if (isOnlyMine(name, before, mine, now)) take(name)
  const [from, own, theirs] = [before.s ?? {}, mine.s ?? {}, now.s ?? {}]
  const style: Record<string, unknown> = { ...theirs }
  for (const name of new Set([...Object.keys(from), ...Object.keys(own)])) {
    if (!isOnlyMine(name, from, own, theirs)) continue
    if (name in own) style[name] = (own as any)[name]
    else delete style[name]
  }
  if (Object.keys(style).length) both.s = style
  else delete both.s
  return both as CellRecord
}
