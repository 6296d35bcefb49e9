// Merging: cells are stored by their row and column, so a device that moves them and one that edits them at the
// same time would write over each other.
//
// The law: each value stands once, in the record in which its writer saw it, unless somebody deleted that record after seeing
// it. So every device sees to what it wrote itself. Where moves crossed, none of them works on a mixture: each puts its cells
// into a map of its own, which says what went into it (`Renewal`). One map stands, and the writers of what it lacks bring that
// along (`renewedMerging.ts`).

import * as Y from 'yjs'
import { deliveryOf, unsentTest } from '../../../../../common/sync/delivery'
import { sameValue } from '../plain'
import type { CellKey, CellRecord } from '../records'
import type { Sheet, Workbook } from '../workbook'
import { Arrival, Replaced } from './arrival'
import { partRecords } from './begunRecords'
import { BirthSet, Births } from './births'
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
  moveLog,
  NO_MOVE,
  netMoves,
  ownClock,
  traceAll,
} from './moves'
import { putMoved, replacedCells } from './renewal'
import { receiveRenewed, standApart } from './renewedMerging'
import { noteEmptied, sessionWrites } from './sessionWrites'
import {
  belongsTo,
  type Homeless,
  rehome,
  settleMoves,
  since,
  type Typed,
  takeBackCells,
  unseenCells,
  write,
  wroteAt,
} from './settling'

export function watchMoves(book: Workbook): void {
  const log = moveLog(book.ydoc)
  const replaced = new Replaced()
  book.ydoc.on('afterTransaction', (change: Y.Transaction) => {
    if (change.local) {
      if (change.origin !== MERGE && !change.changed.has(log as Y.AbstractType<any>))
        for (const sheet of book.sheets()) noteEmptied(change, sheet)
      return
    }
    const maps = [log, ...book.sheets().map(sheet => sheet.cells)]
    replaced.take(change, maps as Y.Map<unknown>[])
    const moved = change.changed.get(log as Y.AbstractType<any>)
    for (const sheet of book.sheets()) {
      const chain = new Arrival(change, replaced)
      const old = replacedCells(sheet, change)
      if (old) receiveRenewed(book, sheet, old, chain)
      else if (moved?.has(logName(book.ydoc, sheet.id))) receive(book, sheet, log, chain)
      else receiveCells(book, sheet, log, chain)
      if (!old) noteStrays(book, sheet, chain)
    }
  })
}

/** What others wrote here, and what stands nowhere now. */
function noteStrays({ ydoc }: Workbook, sheet: Sheet, chain: Arrival): void {
  const births = new Births(ydoc, sheet.id, chain.change)
  const fallen = new BirthSet()
  for (const k of chain.change.changed.get(sheet.cells as Y.AbstractType<any>) ?? []) {
    const last = k === null ? undefined : sheet.cells._map.get(k)
    // What was put right here since is newer still.
    let theirs = chain.newest(last)
    while (theirs?.id.client === ydoc.clientID) theirs = chain.newest(theirs.left)
    if (theirs && theirs !== last && chain.isUnheard(births.find(theirs.lastId))) fallen.add(births)
  }
  if (!fallen.size) return
  for (const item of sheet.cells._map.values()) if (!item.deleted) fallen.delete(births.find(item.lastId))
  for (const write of fallen.values()) sessionWrites(ydoc).strays.add(write)
}

function receive(book: Workbook, sheet: Sheet, log: Y.Map<LoggedMove[]>, chain: Arrival): void {
  const name = logName(book.ydoc, sheet.id)
  const last = log._map.get(name)
  const newest = chain.newest(last)
  // The server keeps no contents of what gives way: then all that is known of the other's moves is that there were some.
  const isHidden = !!newest && !chain.content(newest)
  const theirs = chain.content<LoggedMove[]>(newest) ?? []
  const own = chain.before(last)
  const mine = chain.content<LoggedMove[]>(own) ?? []
  const unknownHere = since(theirs, mine)
  const unknownThere = isHidden ? mine : since(mine, theirs)
  if (!unknownHere.length && !isHidden) {
    receiveCells(book, sheet, log, chain)
    return
  }
  chain.include(unknownHere)
  if (!unknownThere.length) {
    book.undo.follow(sheet.id, netMoves(unknownHere))
    const { writes, homeless } = unseenCells(book, sheet, unknownHere, chain)
    write(book, writes, chain)
    rehome(book, sheet, netMoves(unknownHere), homeless)
    return
  }
  const delivery = deliveryOf(chain.change)
  const isUnsent = unsentTest(delivery)
  if (!delivery?.stateVector) {
    standApart(book, sheet, mine, unknownHere, chain)
  } else if (unknownThere.some(({ by, from }) => isUnsent(Y.createID(by, from)))) {
    // The other device may not come back for long. All that it did is here.
    if (own !== last) book.ydoc.transact(() => log.set(name, mine), MERGE)
    settle(book, sheet, netMoves(unknownThere), unknownHere, chain)
    renewCells(book, sheet)
  } else {
    const [mine, theirs] = [netMoves(unknownThere), netMoves(unknownHere)]
    book.undo.follow(sheet.id, theirs, mine)
    carryUnsent(book, sheet, [...mine.map(inverse).reverse(), ...theirs], chain)
  }
}

/** A settled order stands in a map of its own, and says what went into it. */
function renewCells({ ydoc }: Workbook, sheet: Sheet): void {
  const from = ownClock(ydoc)
  ydoc.transact(() => {
    putMoved({ sheet, keys: [], records: [], from: [] }, () => -1)
    logMove(ydoc, sheet.id, NO_MOVE, from)
  }, MERGE)
}

/** Cells that reached the server before moves of this device. What they replace, their sender never gets to see. */
function receiveCells(book: Workbook, sheet: Sheet, log: Y.Map<LoggedMove[]>, chain: Arrival): void {
  const delivery = deliveryOf(chain.change)
  const moves = log.get(logName(book.ydoc, sheet.id)) ?? []
  if (!delivery) return
  const isUnsent = unsentTest(delivery)
  const unsent = moves.filter(({ by, to }) => isUnsent(Y.createID(by, to)))
  if (unsent.length) {
    followOwnMoves(book, sheet, unsent, chain)
    return
  }
  if (!delivery.stateVector && coversMoved(book, sheet, moves, chain)) {
    standApart(book, sheet, moves, [], chain)
    return
  }
  partRecords(book, sheet, chain)
}

/** Whether cells came in that took the place of moved ones, whose sender did not know of the move. */
function coversMoved(
  { ydoc }: Workbook,
  sheet: Sheet,
  moves: readonly LoggedMove[],
  chain: Arrival,
): boolean {
  const own = moves.filter(({ by }) => by === ydoc.clientID)
  if (!own.length) return false
  for (const k of chain.change.changed.get(sheet.cells as Y.AbstractType<any>) ?? []) {
    const item = k === null ? undefined : sheet.cells._map.get(k)
    const here = item && chain.isNew(item) ? chain.before(item) : null
    if (!here || chain.knew(here, item!) || !chain.cameLater(here)) continue
    const { origin } = chain.oldest(item!)
    for (let at: Y.Item | null = here; at && !Y.compareIDs(origin, at.lastId); at = at.left)
      if (belongsTo(own, at)) return true
  }
  return false
}

/** The sender may not come back for long, so its cells are taken to their places here. */
function followOwnMoves(book: Workbook, sheet: Sheet, moves: readonly LoggedMove[], chain: Arrival): void {
  const net = netMoves(moves)
  const vacated = new Map<CellKey, CellRecord | null>()
  const placed = new Map<CellKey, CellRecord | null>()
  const homeless: Homeless = new Map()
  sheet.cells._map.forEach((item, k) => {
    const theirs = chain.newest(item)
    if (!theirs) return
    const record = chain.content(theirs)
    const to = followAll(net, k)
    if (to !== k) vacated.set(k, chain.content(chain.before(item)))
    if (record && to === null) homeless.set(k, record)
    else if (record && to !== null)
      placed.set(to, withOwn(book, sheet, to, carried(record, net, sheet, sheet, k)!, chain))
  })
  if (!vacated.size && !placed.size) return
  const { ydoc } = book
  const seen = Object.fromEntries(chain.change.afterState)
  const from = ownClock(ydoc)
  write(book, new Map([[sheet, new Map([...vacated, ...placed])]]))
  ydoc.transact(() => logMove(ydoc, sheet.id, NO_MOVE, from, { seen }), MERGE)
  rehome(book, sheet, net, homeless)
}

/** A cell from elsewhere together with what was written here in its place, unknown to its sender. */
function withOwn(book: Workbook, sheet: Sheet, k: CellKey, record: CellRecord, chain: Arrival): CellRecord {
  const own = chain.before(sheet.cells._map.get(k))
  const mine = own && chain.content(own)
  if (!mine || own.id.client !== book.ydoc.clientID || sameValue(mine, record)) return record
  const typed = new Births(book.ydoc, sheet.id, chain.change).find(own.lastId)
  if (!unsentTest(deliveryOf(chain.change))(typed as unknown as Y.ID)) return record
  return settleOwn(book, sheet, k, own, mine, record)
}

/** The other side has settled the order. What was typed here since, without a connection, follows into it. */
function carryUnsent(book: Workbook, sheet: Sheet, moves: readonly Move[], chain: Arrival): void {
  const isUnsent = unsentTest(deliveryOf(chain.change))
  const vacated = new Map<CellKey, CellRecord | null>()
  const placed = new Map<CellKey, CellRecord | null>()
  const homeless: Homeless = new Map()
  sheet.cells._map.forEach((item, k) => {
    const here = chain.before(item)
    if (!here || !isUnsent(here.lastId)) return
    const record = chain.content(here)
    const to = followAll(moves, k)
    if (to !== k) vacated.set(k, chain.content(chain.newest(item)))
    if (to !== null) placed.set(to, carried(record, moves, sheet, sheet, k))
    else if (record) homeless.set(k, record)
  })
  write(book, new Map([[sheet, new Map([...vacated, ...placed])]]))
  rehome(book, sheet, moves, homeless)
}

/**
 * Here cells were moved, and there too. This side's order stands; rows and columns that were inserted there
 * are inserted again, and what was typed there is put where it belongs now.
 */
function settle(
  book: Workbook,
  sheet: Sheet,
  mine: readonly LoggedMove[],
  theirs: readonly LoggedMove[],
  chain: Arrival,
): void {
  const typed = typedThere(sheet, theirs, chain)
  takeBackCells(book, book.sheets(), sheet, theirs, chain)
  settleMoves(book, sheet, mine, theirs, chain, typed)
}

/** What the other device typed between its moves, as far as it still stands there. */
function typedThere(sheet: Sheet, theirs: readonly LoggedMove[], chain: Arrival): Typed[] {
  const found: (Typed & { clock: number })[] = []
  const { _map: cells } = sheet.cells
  for (const [k, last] of cells) {
    for (let item: Y.Item | null = last; item; item = item.left) {
      if (!chain.isNew(item)) continue
      const { client, clock } = item.id
      chain.writes(item).forEach((record, i) => {
        const write = { client, clock: clock + i }
        const later = theirs.findIndex(({ by, from }) => by === client && from > write.clock)
        const moved = netMoves(later < 0 ? theirs : theirs.slice(0, later))
        // What a move brought along was there before, unless it fills rows that the move itself brought back.
        if (wroteAt(theirs, write as Y.ID) && traceAll(moved, k) !== null) return
        const end = later < 0 ? k : followAll(netMoves(theirs.slice(later)), k)
        const stands = end !== null && chain.content(chain.newest(cells.get(end)))
        if (!stands) return
        // The server keeps nothing of a write that a move replaced: it counts as made where it stands now.
        if (!record) found.push({ k: end, record: stands, moved: netMoves(theirs), clock: write.clock })
        else if (record.f ? stands.f : sameValue(stands, record)) {
          found.push({ k, record, moved, clock: write.clock })
        }
      })
    }
  }
  return found.sort((a, b) => a.clock - b.clock)
}
