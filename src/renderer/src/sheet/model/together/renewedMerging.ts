// Renewed sheets: another device has put the cells of a sheet into a new map, and knows nothing of what was written into
// the old one here since. Whoever wrote that takes it along, now or when the device comes back.
//
// So the new map always stands, and one device alone is in charge: the one whose map was replaced. It still holds all
// that stood there, and by their births it tells which cells both sides have.

import * as Y from 'yjs'
import { deliveryOf, unsentTest } from '../../../../../common/sync/delivery'
import { key, unkey } from '../address'
import type { CellKey, CellRecord } from '../records'
import type { Sheet, Workbook } from '../workbook'
import type { Arrival } from './arrival'
import { type Birth, BirthList, BirthSet, Births } from './births'
import { settleOwn } from './contested'
import {
  carried,
  followAll,
  inverse,
  type LoggedMove,
  logMove,
  logName,
  MERGE,
  type Move,
  mapName,
  moveLog,
  movesOf,
  NO_MOVE,
  netMoves,
  ownClock,
} from './moves'
import { type RecordPlaces, recordPlaces } from './recordPlaces'
import { type Cells, recordIn, replacedCells } from './renewal'
import { sessionWrites } from './sessionWrites'
import {
  type Homeless,
  rehome,
  settleMoves,
  since,
  type Typed,
  takeBackCells,
  takeBackRecords,
  unseenCells,
  write,
} from './settling'

type IsKnown = (write: Birth) => boolean

/** One sheet whose map of cells a change from elsewhere has replaced. */
interface Renewed {
  book: Workbook
  sheet: Sheet
  old: Cells
  chain: Arrival
  births: Births
  /** All moves that this side remembers. */
  log: readonly LoggedMove[]
  /** Those of them that the other side's log lacks, and the other way round. */
  mine: readonly LoggedMove[]
  theirs: readonly LoggedMove[]
  /** Whether the device that replaced the map knew a write. */
  isKnown: IsKnown
  /** Whether this side had known one that is not in its map. */
  wasKnown: IsKnown
}

export function receiveRenewed(book: Workbook, sheet: Sheet, old: Cells, chain: Arrival): void {
  const { ydoc } = book
  const last = moveLog(ydoc)._map.get(logName(ydoc, sheet.id, old._item))
  const log = chain.content<LoggedMove[]>(chain.before(last)) ?? []
  const mine = since(log, movesOf(ydoc, sheet.id))
  const theirs = since(movesOf(ydoc, sheet.id), log)
  const { isKnown, wasKnown } = sharedWrites(old, log, theirs)
  const births = new Births(ydoc, sheet.id, chain.change)
  const renewed: Renewed = { book, sheet, old, chain, births, log, mine, theirs, isKnown, wasKnown }
  chain.include(theirs)

  const isUnsent = unsentTest(deliveryOf(chain.change))
  const isOwn = ({ by, from }: LoggedMove) => by === ydoc.clientID || isUnsent(Y.createID(by, from))
  const missed = mine.filter(
    move => !move.isMerge && isOwn(move) && !isKnown({ client: move.by, clock: move.from }),
  )
  if (netMoves(missed).length) {
    settle(renewed)
    return
  }
  const way = [...netMoves(mine).map(inverse).reverse(), ...netMoves(theirs)]
  book.undo.follow(sheet.id, netMoves(theirs), netMoves(mine))
  takeAlong(renewed, way)
}

/** What a device knew when it renewed the cells with this move. */
function knownAt(move: LoggedMove | undefined): IsKnown | null {
  if (!move?.renewal) return null
  const { knew, lacks = [] } = move.renewal
  const clocks = Y.decodeStateVector(knew)
  const lacking = new BirthSet()
  for (const write of lacks) lacking.add(write)
  return write => write.clock < (clocks.get(write.client) ?? 0) && !lacking.has(write)
}

/**
 * Which writes both sides had when they parted: what one of them lacks of these, it has dropped. A device may have received
 * more by then, in maps that had given way already; none of that is in its cells.
 */
function sharedWrites(old: Cells, log: readonly LoggedMove[], theirs: readonly LoggedMove[]) {
  const names = new Set([mapName(old._item!)])
  const tookOver = () => theirs.find(({ renewal }) => renewal?.of.some(name => names.has(name)))
  let parted: LoggedMove | undefined
  for (const move of log.toReversed()) {
    if (tookOver()) break
    if (!move.renewal || !names.has(move.renewal.map)) continue
    parted = move
    for (const name of move.renewal.of) names.add(name)
  }
  const there = knownAt(tookOver() ?? theirs.find(move => move.renewal)) ?? (() => true)
  const here = knownAt(parted)
  const isKnown: IsKnown = here ? write => there(write) && here(write) : there
  return { isKnown, wasKnown: here ? isKnown : () => false }
}

/** The sheets whose cells stand where they did. */
const otherSheets = ({ book, sheet, chain }: Renewed) =>
  book.sheets().filter(on => on !== sheet && !replacedCells(on, chain.change))

/** What was written into the old map unknown to the new one goes where the moves take it. */
function takeAlong(renewed: Renewed, way: readonly Move[]): void {
  const { book, sheet, old, chain, births, mine, theirs, isKnown, wasKnown } = renewed
  const writes = new Map<CellKey, CellRecord | null>()
  const homeless: Homeless = new Map()
  const crowded = new Map<number, Homeless>()
  const unknown: { k: CellKey; here: Y.Item; record: CellRecord; isMine: boolean }[] = []
  const emptied = new BirthSet()
  let everHere: BirthSet | null = null
  const { strays, emptied: emptiedHere } = sessionWrites(book.ydoc)
  const isUnknownHere = ({ client, clock }: Birth) => {
    const write = { client, clock }
    everHere ??= everIn(renewed)
    return strays.has(write) || !(everHere.has(write) || wasKnown(write))
  }
  const isJoining = !!deliveryOf(chain.change)?.stateVector
  const isUnsent = unsentTest(deliveryOf(chain.change))
  // Everyone takes along what he wrote himself, or it would come twice.
  const isOwn = ({ client }: Birth, here: Y.Item) => client === book.ydoc.clientID || isUnsent(here.lastId)
  for (const [k, item] of old._map) {
    const here = chain.before(item)
    if (!here) {
      // Once moves of this side were dropped, rows that it had deleted are back on purpose.
      if (mine.length || chain.isNew(item)) continue
      if (isJoining || emptiedHere.has(births.find(item.lastId))) emptied.add(births.find(item.lastId))
      continue
    }
    if (isKnown(births.find(here.lastId))) continue
    const isMine = isOwn(births, here)
    if (!isMine && !isJoining) continue
    const record = chain.content(here)
    if (record) unknown.push({ k, here, record, isMine })
  }
  let places: RecordPlaces | null = null
  /** Whether a cell of the new map belongs to another record than the one of this row. */
  const isOther = (there: Y.Item | undefined, r: number) => {
    if (!there || there.deleted) return false
    places ??= placesIn(renewed)
    return (places.rowOf(births.find(there.lastId)) ?? r) !== r
  }
  for (const { k, here, record, isMine } of unknown) {
    const [r] = unkey(k)
    let to = followAll(way, k)
    let there = to === null ? undefined : sheet.cells._map.get(to)
    // Its writer may have left; if not, he has put it there himself.
    if (!isMine && (to === null || (there && chain.isUnheard(there.lastId)))) continue
    if (to === null) {
      homeless.set(k, record)
      continue
    }
    const own = carried(record, way, sheet, sheet, k)!
    if (isOther(there, r)) {
      to = key(places!.rows.get(r) ?? unkey(to)[0], unkey(to)[1])
      there = sheet.cells._map.get(to)
    }
    if (writes.has(to) || isOther(there, r)) {
      const [at] = unkey(to)
      crowded.set(at, (crowded.get(at) ?? new Map()).set(to, own))
      continue
    }
    const isThere = there && !there.deleted && !births.find(there.lastId).isBack
    // Two may have changed this cell, and neither knew of the other.
    const isContested = isThere && isUnknownHere(births.find(there!.lastId))
    writes.set(to, isContested ? settleOwn(book, sheet, to, here, own, recordIn(there!)) : own)
  }
  for (const k of stillThere(renewed, emptied)) if (!writes.has(k)) writes.set(k, null)
  write(book, unseenCells(book, sheet, theirs, chain, otherSheets(renewed)).writes, chain)
  write(book, new Map([[sheet, writes]]))
  // Where another record stands by now, this one gets a row of its own. From the last one up, so that the rows above stay.
  for (const [at, cells] of [...crowded].sort(([a], [b]) => b - a))
    rehome(book, sheet, [{ kind: 'shift', axis: 'rows', at, count: -1 }], cells)
  rehome(book, sheet, way, homeless)
}

function placesIn({ sheet, old, chain, births }: Renewed): RecordPlaces {
  const standing: [CellKey, Birth][] = []
  for (const [k, item] of old._map) {
    const here = chain.before(item)
    if (!here) continue
    const { client, clock } = births.find(here.lastId)
    standing.push([k, { client, clock }])
  }
  return recordPlaces(standing, sheet.cells, births)
}

/** All that was ever written into the old map, moved cells by their births. */
function everIn({ old, chain, births }: Renewed): BirthSet {
  const ever = new BirthSet()
  for (const last of old._map.values())
    for (let item: Y.Item | null = last; item; item = item.left) {
      if (chain.isNew(item)) continue
      // One item may carry several writes of its key, one after the other.
      const { client, clock } = item.id
      for (let i = 0; i < item.length; i++) ever.add(births.find({ client, clock: clock + i }))
    }
  return ever
}

/** Where cells stand in the new map that were emptied in the old one. */
function* stillThere({ sheet, old, chain, births }: Renewed, emptied: BirthSet): Generator<CellKey> {
  if (!emptied.size) return
  // A cell that only moved has left an entry too, and one may have given way to what its writer did not know.
  for (const last of old._map.values()) {
    const here = chain.before(last)
    if (here) emptied.delete(births.find(here.lastId))
    for (let item = last; item.left; item = item.left)
      if (!Y.compareIDs(item.origin, item.left.lastId)) emptied.delete(births.find(item.left.lastId))
  }
  if (!emptied.size) return
  for (const [k, item] of sheet.cells._map)
    if (!item.deleted && emptied.has(births.find(item.lastId))) yield k
}

/** Cells were moved here as well: this side's order stands, as where no map was renewed. */
function settle(renewed: Renewed): void {
  const { book, sheet, old, chain, births, log, theirs, isKnown, wasKnown } = renewed
  const { ydoc } = book
  const mine = netMoves(renewed.mine)
  const forth = netMoves(theirs)

  const everHere = everIn(renewed)
  const there = new BirthSet()
  const typed: Typed[] = []
  for (const [k, item] of sheet.cells._map) {
    if (item.deleted) continue
    there.add(births.find(item.lastId))
    if (everHere.has(births) || wasKnown(births)) continue
    typed.push({ k, record: recordIn(item), moved: forth as LoggedMove[], isBack: births.isBack })
  }

  const back = mine.map(inverse).reverse()
  const cells: [CellKey, CellRecord][] = []
  const shared = new Map<CellKey, Birth>()
  for (const [k, item] of old._map) {
    const here = chain.before(item)
    const record = here && chain.content(here)
    if (!record) continue
    births.find(here.lastId)
    const was = isKnown(births) && !there.has(births) ? followAll(back, k) : null
    // Emptied there, unless its whole row or column went: that comes back.
    if (was !== null && followAll(forth, was) !== null) continue
    cells.push([k, record])
    if (there.has(births)) shared.set(k, { client: births.client, clock: births.clock })
  }

  const from = ownClock(ydoc)
  ydoc.transact(() => {
    const map = sheet.map.set('cells', new Y.Map(cells))
    // The others are born anew: each of the devices that took part knew only some of them.
    const list = new BirthList()
    for (const [k, { id }] of map._map) list.add(shared.get(k) ?? id)
    list.write(ydoc, sheet.id, map._item!.id.clock + 1)
    logMove(ydoc, sheet.id, NO_MOVE, from, { earlier: log, alsoOf: old._item! })
  }, MERGE)
  takeBackCells(book, otherSheets(renewed), sheet, theirs, chain)
  settleMoves(book, sheet, mine, theirs, chain, typed)
}

/**
 * Moves have crossed, and each device's entries fell to the other's here and there. What stood here goes into a map of its
 * own, as the other device does with its cells: one of the two maps stands then, and whoever had the other one settles it.
 */
export function standApart(
  book: Workbook,
  sheet: Sheet,
  mine: readonly LoggedMove[],
  theirs: readonly LoggedMove[],
  chain: Arrival,
): void {
  const { ydoc } = book
  const births = new Births(ydoc, sheet.id, chain.change)
  const cells: [CellKey, CellRecord][] = []
  const born = new Map<CellKey, Birth>()
  for (const [k, item] of sheet.cells._map) {
    const here = chain.before(item)
    const record = here && chain.content(here)
    if (!record) continue
    const { client, clock, isBack } = births.find(here.lastId)
    cells.push([k, record])
    born.set(k, { client, clock, isBack })
  }
  const from = ownClock(ydoc)
  const known = new Map(chain.change.beforeState).set(ydoc.clientID, from)
  for (const move of theirs) known.set(move.by, Math.min(known.get(move.by) ?? 0, move.from))
  ydoc.transact(() => {
    takeBackRecords(book, theirs, chain)
    const map = sheet.map.set('cells', new Y.Map(cells))
    const list = new BirthList()
    for (const k of map._map.keys()) list.add(born.get(k)!)
    list.write(ydoc, sheet.id, map._item!.id.clock + 1)
    logMove(ydoc, sheet.id, NO_MOVE, from, { earlier: mine, knew: Y.encodeStateVector(known) })
  }, MERGE)
}
