// Contested cells: two devices changed one cell, and neither had heard of the other. What each changed of it is put
// together, such as a value and a colour. Of two values one stands, and whoever wrote the other is told.
//
// It is done by a device that has both whole: whoever had not sent its own yet, and otherwise the one whose entry gave way.

import * as Y from 'yjs'
import { deletedThere, deliveryOf, unsentTest } from '../../../../../common/sync/delivery'
import { sameValue } from '../plain'
import type { CellKey, CellRecord } from '../records'
import { lookOfWritten } from '../text/entry'
import { changedIn } from '../undo/edits'
import type { Sheet, Workbook } from '../workbook'
import type { Arrival } from './arrival'
import { type Birth, BirthSet, Births, nameOf } from './births'
import { type GaveWay, tellGivenWay } from './givingWay'
import { heardTest } from './heard'
import { deletedBefore, hasReplacedWord, seenBefore } from './lineage'
import { allMoves, isMoving, MERGE, type Move, movesOf, ownClock, touches } from './moves'
import { isTyped } from './otherSheets'
import { grown, haveGrown } from './reach'
import {
  backToContents,
  backToWord,
  deletedHere,
  isOfDevice,
  isOwnContent,
  noteJoined,
  replacedBy,
  withContent,
} from './replaced'
import { Returned, ReturnedList } from './returned'
import { type Writes, writeCells } from './settling'

/** Of two values that were written in one cell at once, the one that gave way: that of this window, or the other. */
export interface Overruled {
  sheetId: string
  k: CellKey
  record: CellRecord
  /** It is the other's, and what was written in this window stands. */
  isTheirs?: boolean
  /** What stands in its place, if anything does. */
  stands?: CellRecord
  /** Others have deleted its row or column: what stood there in this window, and the moves since. */
  gone?: {
    k: CellKey
    cells: readonly [CellKey, CellRecord][]
    moves: readonly Move[]
    around?: readonly RecordThen[]
  }
}

/** What named cells of a sheet, such as its rules or a chart, as it was before others deleted some. */
export interface RecordThen {
  path: readonly string[]
  k: string
  value: unknown
}

/** A cell that this device and another have changed, neither knowing of the other. Null stands for an empty cell. */
export interface Contested {
  /** What stood in it before both, and since which write. */
  before: CellRecord | null
  since: Birth | null
  mine: CellRecord | null
  theirs: CellRecord | null
  /** Whether nobody has typed the formula of this device: then it is nobody's loss. */
  isUntyped: boolean
  /** The last write of this device, and where the other's cell was born. */
  own: Y.ID
  born: Birth
  /** It is for this device to put both together. */
  isToSettle: boolean
  /** One of both had been deleted, and undo has brought it back while the other was written in the free cell. */
  isBack?: boolean
}

const CONTENT = ['f', 'v', 'dt', 'pic'] as const

/** What somebody has typed, pasted or filled in; a look, a link or a note alone is none. */
export const hasContent = (record: CellRecord): boolean =>
  CONTENT.some(field => record[field] !== undefined && record[field] !== null)

export function contestedCells(sheet: Sheet, arrival: Arrival): Map<CellKey, Contested> {
  const { change } = arrival
  const { doc, deleteSet } = change
  const contested = new Map<CellKey, Contested>()
  const delivery = deliveryOf(change)
  if (!delivery) return contested
  const isUnsent = unsentTest(delivery)
  const isDropped = (id: Y.ID) => deletedThere(delivery)(id)
  const isNew = (id: Y.ID) => arrival.isNew(id)
  const moves = movesOf(doc, sheet.id)
  const all = allMoves(doc)
  let births: Births | null = null
  let returned: Returned | null = null
  const bornAt = (write: Y.ID): Birth => {
    births ??= new Births(doc, sheet.id, change)
    const { client, clock } = births.find(write)
    return { client, clock }
  }
  const wasHeard = heardTest(arrival)
  /** What was deleted here, and is not confirmed, the other one had not seen go. */
  const hasComeBack = (own: Y.ID, other: Y.ID, before?: CellRecord | null) => {
    const back = deletedBefore(doc, births!, returned!, own)
    const was = back ?? (before && hasContent(before) ? null : deletedBefore(doc, births!, returned!, other))
    return !!was && !deletedHere(doc)?.(was)
  }
  for (const k of changedIn(change, sheet.cells)) {
    const last = sheet.cells._map.get(k)
    const newest = arrival.newest(last)
    let item = last
    while (item && arrival.isNew(item.id)) item = item.left ?? undefined
    if (!item || !newest) continue
    const { lastId: own } = item
    const { lastId: other } = newest
    const isLate = isUnsent(own)
    if (!isLate && !isOfDevice(doc, own)) continue
    // What this device has only moved is none of its own.
    const written = bornAt(own)
    if (!isLate && !isOfDevice(doc, written)) continue
    // Where this device moved cells away, the other one knew.
    const isVacated = item.deleted && !Y.isDeleted(deleteSet, own)
    if (isVacated && moves.some(move => move.by === own.client && move.to > own.clock && touches(move, k)))
      continue
    if (!isLate && (arrival.knew(item, newest) || wasHeard(own, other))) continue
    // Moves are taken in turn: whoever put a cell where this device had moved another one to knew of that.
    if (!isLate && isMoving(moves, own) && births!.isPut(other)) continue
    const known = new BirthSet()
    for (let at: Y.Item | null = newest; at && at !== item; at = at.left)
      if (at.origin) known.add(bornAt(at.origin))
    returned ??= new Returned(doc, sheet.id)
    for (const seen of seenBefore(doc, births!, returned, other)) known.add(seen)
    const isKnown = (write: Birth) =>
      known.has(write) ||
      (isLate && !isUnsent(Y.createID(write.client, write.clock)) && wasHeard(write, other))
    // A formula that only followed moves on other sheets is nobody's entry.
    const isOwn = isLate ? isUnsent : (id: Y.ID) => isOfDevice(doc, id)
    if (!isTyped(item, all, isOwn) || !isTyped(newest, all, isNew)) continue
    const mine = arrival.named(arrival.content(arrival.before(last)))
    const theirs = isLate && isDropped(other) ? null : arrival.named(arrival.content(newest))
    const words = new Set([...known.values()].map(birth => nameOf(returned!.word(birth))))
    const isKnownWord = (write: Birth) => words.has(nameOf(returned!.word(write)))
    const replaced = replacedBy(doc, written, mine, isKnown) ?? replacedBy(doc, written, mine, isKnownWord)
    const before = arrival.named(replaced?.before ?? null)
    // Whoever has written over a word on purpose knows it, also where it was put together with a look, or undo has brought it back.
    const isWord = (record: CellRecord | null) => !!record && isOwnContent(before, record)
    const isOld =
      known.has(backToWord(doc, written).at(-1)!) ||
      (isWord(theirs) && hasReplacedWord(doc, births!, returned, other, own))
    const isOther = !isOld && isWord(mine) && hasReplacedWord(doc, births!, returned, own, other)
    const isBack = hasComeBack(own, other, replaced?.before)
    const old = isBack ? null : isOld ? mine : isOther ? theirs : null
    contested.set(k, {
      before: old ? withContent(before, old) : before,
      since: replaced?.by ?? null,
      isUntyped: !!replaced?.isUntyped,
      isBack,
      mine,
      theirs,
      own,
      born: bornAt(other),
      isToSettle: isLate || item !== last || isVacated,
    })
  }
  return contested
}

/** Called while the cells stand where both wrote. */
export function settleContested(
  book: Workbook,
  sheet: Sheet,
  contested: ReadonlyMap<CellKey, Contested>,
): void {
  const { ydoc } = book
  const births = new Births(ydoc, sheet.id)
  const writes: Writes = new Map()
  const lost: GaveWay[] = []
  const lose = (k: CellKey, record: CellRecord, write: Birth) => {
    const { client, clock } = births.find(write)
    lost.push({
      ...(contested.get(k)?.isBack && { isBack: true }),
      sheetId: sheet.id,
      k,
      record,
      writes: backToContents(ydoc, { client, clock }).writes,
    })
  }
  for (const [k, contest] of contested) {
    const { before, mine, theirs, isUntyped, own, born, isToSettle, isBack } = contest
    if (!isToSettle) {
      // He has seen the cell free: the other one cannot tell, if it was brought back before he had heard of its end.
      if (isBack && mine && theirs && hasContent(mine) && hasContent(theirs) && isOwnContent(theirs, mine))
        lose(k, theirs, born)
      continue
    }
    let both = mine ?? theirs
    if (mine && theirs) {
      const settled = settleCell(before, mine, theirs)
      both = settled.both
      if (settled.isLost && !isUntyped) lose(k, mine, own)
    }
    // What only the other has written is still his.
    const birth = sameValue(both, theirs) ? born : null
    if (!sameValue(sheet.cells.get(k) ?? null, both)) writes.set(k, both && { record: both, birth })
  }
  ydoc.transact(() => {
    const start = ownClock(ydoc)
    // What is put together here is still the word that it has: its writer, and others who put it together, know it by that.
    const returned = new ReturnedList()
    let place = 0
    for (const [k, placed] of writes) {
      if (!placed) continue
      const { mine, own, born } = contested.get(k)!
      const { client, clock } = isOwnContent(mine, placed.record) ? born : births.find(own)
      if (!placed.birth) returned.add(place, { client, clock })
      place++
    }
    writeCells(book, sheet, writes)
    returned.write(ydoc, sheet.id, start, ownClock(ydoc) - 1)
  }, MERGE)
  for (const [k, placed] of writes) {
    if (placed?.birth) continue
    const item = sheet.cells._map.get(k)!
    const { theirs, born, before, since, mine, own } = contested.get(k)!
    const now = sheet.cells.get(k)
    const { client, clock } = births.find(own)
    if (now && theirs)
      noteJoined(ydoc, item.lastId, now, { theirs, born, before, since, mine, own: { client, clock } })
  }
  if (lost.length) tellGivenWay(book, lost)
}

/** Of two notes that were written at once, none gives way to the other. */
export function bothNotes(before = '', mine = '', theirs = ''): string {
  if (!theirs || theirs === before || mine.includes(theirs)) return mine === before ? theirs : mine
  return !mine || mine === before || theirs.includes(mine) ? theirs : `${theirs}\n${mine}`
}

/** A record with the look, the note and the link of another one. */
export function withLook(
  { s: _s, note: _note, link: _link, ...rest }: CellRecord,
  { s, note, link }: CellRecord,
): CellRecord {
  return { ...rest, ...(s && { s }), ...(note && { note }), ...(link && { link }) }
}

/** What stands in a cell that was changed here and elsewhere, and whether the value written here gives way. */
export function settleCell(before: CellRecord | null, mine: CellRecord, theirs: CellRecord) {
  const both = together(before ?? {}, mine, theirs)
  const note = bothNotes(before?.note, mine.note, theirs.note)
  if (note) both.note = note
  else delete both.note
  if (haveGrown(before ? before.f : mine.f, mine.f, theirs.f)) {
    both.f = grown(mine.f!, theirs.f!)
    return { both, isLost: false }
  }
  const isOther = CONTENT.some(field => mine[field] !== undefined && !sameValue(mine[field], both[field]))
  const isLost = isOther && isOwnContent(before, mine)
  // The format that came with a date or a share goes with it: under it, another number would read as one.
  if (isLost && both.s && typeof both.v === 'number' && both.s.fmt !== theirs.s?.fmt)
    both.s = lookOfWritten(both.s, both.v)
  return { both, isLost }
}

/** What stands now, with what only the other writer had changed. */
export function together(before: CellRecord, mine: CellRecord, now: CellRecord): CellRecord {
  const isOnlyMine = (name: string, from: object, own: object, theirs: object) =>
    !sameValue((from as any)[name], (own as any)[name]) &&
    sameValue((from as any)[name], (theirs as any)[name])
  const both: Record<string, unknown> = { ...now }
  const take = (name: keyof CellRecord) => {
    if (mine[name] === undefined) delete both[name]
    else both[name] = mine[name]
  }
  if (isOwnContent(before, mine) && !isOwnContent(before, now))
    for (const name of [...CONTENT, 'whole'] as const) take(name)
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
