// Sheets that another device deleted, although there was something in them that it had not seen. When it brings one back, that
// is a new one in the document: what this window wrote in the old one meanwhile goes on in it.

import * as Y from 'yjs'
import { deliveryOf, unsentTest } from '../../../../../common/sync/delivery'
import { unconfirmedOf } from '../../../lib/unconfirmed'
import { sameValue } from '../plain'
import type { CellKey, CellRecord } from '../records'
import type { Sheet, Workbook } from '../workbook'
import type { Arrival } from './arrival'
import { type Birth, Births } from './births'
import { type Overruled, settleCell } from './contested'
import { tellGivenWay } from './givingWay'
import { followAll, type LoggedMove, movedSince, moveLog, movesOf, traceAll } from './moves'
import { deletedHere, replacedBy } from './replaced'
import { type Writes, writeCells } from './settling'

type SheetMap = Y.Map<unknown>

/** Of a sheet that is gone, as long as that is being told. */
const cellsOf = (map: SheetMap | undefined) =>
  map?._map?.get('cells')?.content.getContent()[0] as Y.Map<CellRecord> | undefined

/** Tells which writes are this window's own, and maybe unknown to whoever made the change. */
function ownTest(change: Y.Transaction): (id: Y.ID) => boolean {
  const isUnsent = unsentTest(deliveryOf(change))
  const { doc } = change
  return id => isUnsent(id) || (id.client === doc.clientID && unconfirmedOf(doc).has(id))
}

/** Their ids. To be asked in `afterTransaction`, or in an observer. */
export function deletedUnseen({ sheetsMap }: Workbook, change: Y.Transaction): string[] {
  const delivery = deliveryOf(change)
  if (!delivery?.stateVector) return []
  const isUnsent = unsentTest(delivery)
  return [...(change.changed.get(sheetsMap as Y.AbstractType<any>) ?? [])].flatMap(id => {
    const item = id === null || sheetsMap.has(id) ? undefined : sheetsMap._map.get(id)
    const cells = cellsOf(item?.content.getContent()[0] as SheetMap | undefined)
    const isWritten = [...(cells?._map.values() ?? [])].some(cell => isUnsent(cell.lastId))
    return isWritten ? [id!] : []
  })
}

/** What this window had written in a sheet that is gone, of which he who deleted it may not have heard. */
export function writtenIn(map: SheetMap, change: Y.Transaction): [CellKey, CellRecord][] {
  const isOwn = ownTest(change)
  return [...(cellsOf(map)?._map ?? [])].flatMap(([k, { content, lastId }]): [CellKey, CellRecord][] => {
    const record = isOwn(lastId) ? content.getContent().at(-1) : undefined
    return record ? [[k, record]] : []
  })
}

/** Up to which clock this window's sheets are as they were made. */
const madeUntil = new WeakMap<SheetMap, number>()

export function noteMadeSheets(book: Workbook, change: Y.Transaction): void {
  const { ydoc, sheetsMap } = book
  for (const id of change.changed.get(sheetsMap as Y.AbstractType<any>) ?? []) {
    const map = id === null ? undefined : sheetsMap.get(id)
    if (map) leftSheets.get(book)?.delete(id!)
    if (map) madeUntil.set(map, change.afterState.get(ydoc.clientID) ?? 0)
  }
}

/** A cell of a sheet that is gone, as this window had left it. */
interface LeftCell {
  from: CellKey
  /** Null where it was emptied here. */
  mine: CellRecord | null
  write: Y.ID
  born: Birth
  /** Something had stood there before. */
  isLater: boolean
}

/** What this window had written in a sheet of which others have made another one since. */
interface LeftSheet {
  cells: LeftCell[]
  made: number
  moves: readonly LoggedMove[]
  isUnheard: (id: Y.ID) => boolean
}

/** By their ids, those that are deleted: most come back in a later change, and by then nothing is left of them in the document. */
const leftSheets = new WeakMap<Workbook, Map<string, LeftSheet>>()

function leftIn(ydoc: Y.Doc, id: string, map: SheetMap, arrival: Arrival): LeftSheet {
  const { change } = arrival
  const isOwn = ownTest(change)
  const births = new Births(ydoc, id, change)
  const cells = [...(cellsOf(map)?._map ?? [])].flatMap(([from, item]): LeftCell[] => {
    const isEmptied = item.deleted && !Y.isDeleted(change.deleteSet, item.lastId)
    const mine = !isEmptied && isOwn(item.lastId) ? arrival.content(item) : null
    if (!mine && !isEmptied) return []
    const { client, clock } = births.find(item.lastId)
    return [{ from, mine, write: item.lastId, born: { client, clock }, isLater: !!item.left }]
  })
  return {
    cells,
    made: madeUntil.get(map) ?? 0,
    moves: arrival.content<LoggedMove[]>(arrival.before(moveLog(ydoc)._map.get(id))) ?? [],
    isUnheard: deliveryOf(change)?.stateVector ? unsentTest(deliveryOf(change)) : isOwn,
  }
}

/** To be called in `afterTransaction`. */
export function followIntoReturned(book: Workbook, arrival: Arrival): void {
  const { ydoc, sheetsMap } = book
  const left = leftSheets.get(book) ?? new Map<string, LeftSheet>()
  leftSheets.set(book, left)
  for (const id of arrival.change.changed.get(sheetsMap as Y.AbstractType<any>) ?? []) {
    if (id === null) continue
    const last = sheetsMap._map.get(id)
    const former = arrival.before(last)
    const sheet = book.sheet(id)
    if (former && (!sheet || former !== last))
      left.set(id, leftIn(ydoc, id, former.content.getContent()[0] as SheetMap, arrival))
    const own = sheet && left.get(id)
    if (!own) continue
    left.delete(id)
    handOn(book, sheet, own, arrival)
  }
}

function handOn(
  book: Workbook,
  sheet: Sheet,
  { cells, made, moves, isUnheard }: LeftSheet,
  arrival: Arrival,
): void {
  const { ydoc } = book
  const emptied = deletedHere(ydoc)
  const has = movesOf(ydoc, sheet.id)
  const [ours, theirs] = [movedSince(has, moves) ?? [], movedSince(moves, has) ?? []]
  const writes: Writes = new Map()
  const lost: Overruled[] = []
  const write = (k: CellKey, { write, born, isLater }: LeftCell, mine: CellRecord) => {
    const last = sheet.cells._map.get(k)
    const theirs = sheet.cells.get(k) ?? null
    // Where both have brought the sheet back, each had made all its cells.
    const isMade = write.client === ydoc.clientID && write.clock < made
    if (sameValue(mine, theirs) || (isMade && theirs)) return
    const isHeard = ({ client, clock }: Birth) => !isUnheard(Y.createID(client, clock))
    const replaced = replacedBy(ydoc, born, mine, isHeard)
    if (replaced?.isAlong) return
    const before = replaced ? replaced.before : isLater && !last?.left ? theirs : null
    const { both, isLost } = theirs ? settleCell(before, mine, theirs) : { both: mine, isLost: false }
    if (isLost) lost.push({ sheetId: sheet.id, k, record: mine })
    if (!sameValue(both, theirs)) writes.set(k, { record: both, birth: null })
  }
  for (const cell of cells) {
    const k = traceAll(ours, cell.from) ?? cell.from
    const to = followAll(theirs, k)
    const mine = arrival.named(cell.mine)
    if (!mine) {
      const was = to === null ? undefined : emptied?.(cell.born)
      if (to !== null && was && sameValue(was, sheet.cells.get(to))) writes.set(to, null)
    } else if (to !== null) write(to, cell, mine)
    else lost.push({ sheetId: sheet.id, k, record: mine, gone: { k, cells: [[k, mine]], moves: theirs } })
  }
  writeCells(book, sheet, writes)
  if (lost.length) tellGivenWay(book, lost)
}
