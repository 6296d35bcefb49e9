// Merging: cells are stored by their row and column, so a device that moves them and one that edits them at the same time
// would write over each other.
//
// The law: each value stands once, in the record in which its writer saw it, unless somebody deleted that record after seeing
// it. The server takes moves in turn: whoever has not seen the last of them gets it first, and puts what both have into one
// order before anything of his goes out. So one device alone decides, and it has both copies whole. By the births of their
// cells it tells what is new on each side and what was dropped.
//
// Read before it: `moves.ts` (how cells move, and the log of that), `transpose.ts` (two moves the other way round), `births.ts`
// (which cell is which) and `copies.ts` (this device's sheet, and the server's); then `Merge.settle`. Where nothing was moved,
// `contested.ts` settles cells that both changed, and `begunRecords.ts` records that both began.

import * as Y from 'yjs'
import { type Delivery, deliveryOf, keepMovesInTurn } from '../../../../../common/sync/delivery'
import { unconfirmedOf } from '../../../lib/unconfirmed'
import { key, unkey } from '../address'
import { type CellKey, type CellRecord, MAX_COLS, MAX_ROWS } from '../records'
import { isFilled, storedIn } from '../regions'
import type { Axis } from '../shift'
import type { Sheet, Workbook } from '../workbook'
import { carryFormulas, newFormula, takeBackFormulas, takeBackRecords, unsentFormula } from './aroundCells'
import { Arrival } from './arrival'
import { begunRecords, partRecords } from './begunRecords'
import { type Birth, BirthSet } from './births'
import { contestedCells, type Overruled, settleCell, settleContested } from './contested'
import { bornIn, type Cell, type Copy, copiesOf, hasMoved, lacksCopy } from './copies'
import { type MadeAgain, makeAgain } from './makingAgain'
import {
  carried,
  followAll,
  isIdle,
  LOG_LENGTH,
  type LoggedMove,
  logEntries,
  MERGE,
  type Move,
  moveLog,
  movesOf,
  movingOthers,
  NO_MOVE,
  ownClock,
  tellMoves,
  traceAll,
  writeMoves,
} from './moves'
import { recordRows } from './recordRows'
import { isOwnContent, replacedBy } from './replaced'
import { type Placed, rehome, renewCells, type Writes, writeCells } from './settling'
import { shortened } from './transpose'

export function watchMoves(book: Workbook): void {
  const { ydoc } = book
  keepMovesInTurn(ydoc, {
    isMove: change => change.changed.has(moveLog(ydoc) as Y.AbstractType<any>),
    hasMoved: stateVector => hasMoved(ydoc, stateVector),
    needsWhole: stateVector => lacksCopy(ydoc, stateVector),
  })
  ydoc.on('afterTransaction', (change: Y.Transaction) => {
    if (change.local) return
    const delivery = deliveryOf(change)
    if (delivery?.stateVector)
      unconfirmedOf(ydoc).join(Y.decodeStateVector(delivery.stateVector), change.beforeState)
    const merges = delivery?.stateVector ? mergesIn(book, change, delivery) : []
    const others = book.sheets().filter(sheet => !merges.some(merge => merge.sheet === sheet))
    const arrival = new Arrival(change)
    for (const sheet of others) if (!followMoves(book, sheet, arrival)) settleStill(book, sheet, arrival)
    for (const merge of merges) {
      merge.settle()
      tellMoves(ydoc, merge.sheet.id, merge.seen, change)
    }
  })
}

/** What was moved between two states of a sheet, as their logs tell it; null where they do not reach back far enough. */
function movedSince(before: readonly LoggedMove[], now: readonly LoggedMove[]): LoggedMove[] | null {
  const known = now.findLastIndex(move => before.some(({ by, from }) => by === move.by && from === move.from))
  const moves = now.slice(known + 1)
  const isWhole = known >= 0 || (now.length < LOG_LENGTH && before.length < LOG_LENGTH)
  return isWhole && !moves.some(({ isCut }) => isCut) ? moves : null
}

/** Whether others moved cells of the sheet. They knew all that stood here. */
function followMoves(book: Workbook, sheet: Sheet, arrival: Arrival): boolean {
  const { ydoc, undo } = book
  const map = arrival.before(sheet.map._map.get('cells'))
  const last = map && logEntries(ydoc, sheet.id, map).flatMap(entry => arrival.before(entry) ?? [])[0]
  const moves = map ? movedSince(arrival.content<LoggedMove[]>(last) ?? [], movesOf(ydoc, sheet.id)) : []
  if (moves) undo.follow(sheet.id, shortened(moves))
  else undo.clear()
  return !moves || moves.length > 0
}

/** Where nothing was moved. */
function settleStill(book: Workbook, sheet: Sheet, arrival: Arrival): void {
  const contested = contestedCells(sheet, arrival)
  if (!contested.size) return
  const rows = begunRecords(book, sheet, arrival, contested)
  for (const k of [...contested.keys()]) if (rows.has(unkey(k)[0])) contested.delete(k)
  settleContested(book, sheet, contested)
  partRecords(book, sheet, rows)
}

const mergesIn = (book: Workbook, change: Y.Transaction, delivery: Delivery): Merge[] =>
  book.sheets().flatMap(sheet => {
    const copies = copiesOf(sheet, change, delivery)
    const merge = copies && new Merge(book, sheet, change, ...copies)
    return merge?.isNeeded ? [merge] : []
  })

const nameOf = ({ client, clock }: Birth) => `${client} ${clock}`

/** What this device has moved since the server heard of it has the same contents here. */
function fillIn(cells: ReadonlyMap<CellKey, Cell>, from: ReadonlyMap<CellKey, Cell>): void {
  const missing = new Map<string, Cell>()
  for (const cell of cells.values()) if (!cell.record) missing.set(nameOf(cell), cell)
  if (!missing.size) return
  for (const cell of from.values()) {
    const same = missing.get(nameOf(cell))
    if (same) same.record = cell.record
  }
}

class Merge {
  /** What was moved in this window. */
  readonly seen: Move[] = []
  private readonly overruled: Overruled[] = []
  /** The cells of the server, by their births. */
  private there = new BirthSet()
  /** Where cells of the server stood that this device had emptied or written over. */
  private readonly emptied = new Map<string, CellKey>()

  constructor(
    private readonly book: Workbook,
    readonly sheet: Sheet,
    private readonly change: Y.Transaction,
    private readonly own: Copy,
    private readonly server: Copy,
  ) {}

  /** Only where something was moved. */
  get isNeeded(): boolean {
    const { own, server } = this
    const isSame = (one: LoggedMove | undefined, other: LoggedMove | undefined) =>
      one?.by === other?.by && one?.from === other?.from
    return !isSame(own.moves.at(-1), server.moves.at(-1)) || !Y.compareIDs(own.map.id, server.map.id)
  }

  /** The copy stands in which more was moved than the other has seen: the server's, unless this device has moved cells. */
  settle(): void {
    const { book, sheet, own, server } = this
    const { ydoc } = book
    const start = ownClock(ydoc)
    const ours = movedSince(server.moves, own.moves)
    const theirs = movedSince(own.moves, server.moves)
    const arrival = new Arrival(this.change)
    const isMoved = !ours || ours.some(move => !isIdle(move))
    const isNews = this.change.changed.size > 0 || !!deliveryOf(this.change)?.isWhole
    if (!isMoved) {
      if (!isNews) return
      this.seen.push(...shortened(theirs ?? []))
      if (theirs) book.undo.follow(sheet.id, this.seen)
      else book.undo.clear()
      carryFormulas(book, sheet, theirs ?? [], item => unsentFormula(item, theirs ?? [], arrival))
    }
    const isWritten = isMoved ? isNews : !server.stands()
    // The side that wrote nothing may have emptied a cell that the other has moved.
    const [standing, emptied] = isMoved ? [own, server] : [server, own]
    if (!isWritten && !emptied.hasGaps()) return
    const [ownCells, serverCells] = [own.cells(), server.cells()]
    fillIn(serverCells, ownCells)
    const [ownBorn, serverBorn] = [bornIn(ownCells), bornIn(serverCells)]
    this.there = serverBorn
    const isOnlyOwn = (cell: Cell) => !serverBorn.has(cell) && !server.hasDropped(cell)
    const isOnlyThere = (cell: Cell) => !ownBorn.has(cell) && !own.hasDropped(cell)
    const [cells, born] = isMoved ? [ownCells, serverBorn] : [serverCells, ownBorn]
    const isGone = (cell: Cell) => !born.has(cell) && emptied.hasDropped(cell)
    if (!isWritten && ![...cells.values()].some(isGone)) return
    this.stand(standing.map, cells, isGone)
    if (isMoved) {
      takeBackFormulas(book, sheet, theirs ?? [], arrival)
      takeBackRecords(book, theirs ?? [], arrival)
      const made: MadeAgain =
        ours && theirs
          ? makeAgain(book, sheet, ours, theirs, (...line) => this.isKept(...line, ownCells))
          : { path: null, again: [] }
      this.seen.push(...made.again)
      this.log(made.path, start)
      carryFormulas(book, sheet, made.path ?? [], item => newFormula(item, theirs ?? [], arrival))
      this.place(made, ownCells, serverCells, isOnlyThere, isOnlyOwn, true)
    } else {
      this.log([], start)
      this.place({ path: theirs, again: [] }, serverCells, ownCells, isOnlyOwn, isOnlyThere, false)
    }
    if (this.overruled.length) book.onOverruled?.(this.overruled)
  }

  /**
   * The server's log goes on with what leads from its copy to what stands now. It is written in any case: what is put right here
   * must not cross what others type.
   */
  private log(path: readonly Move[] | null, start: number): void {
    const { book, sheet, own, server } = this
    const { ydoc } = book
    const by = ydoc.clientID
    const known = new Set(server.moves.map(move => `${move.by} ${move.from}`))
    const lacks = [...own.moves, ...movesOf(ydoc, sheet.id)].flatMap(move =>
      known.has(`${move.by} ${move.from}`) ? [] : (move.lacks ?? []),
    )
    const isRenewed = !Y.compareIDs(sheet.map._map.get('cells')!.id, server.map.id)
    if (isRenewed) lacks.push(...server.fallen())
    const moves: Move[] = path ? [...path] : [NO_MOVE]
    if (isRenewed && !moves.length) moves.push(NO_MOVE)
    const logged = moves.map(
      (move, i): LoggedMove => ({
        ...move,
        by,
        from: start + i,
        to: ownClock(ydoc),
        ...(!path && { isCut: true }),
        ...(lacks.length && !i && { lacks }),
      }),
    )
    ydoc.transact(() => writeMoves(ydoc, sheet.id, [...server.moves, ...logged]), MERGE)
  }

  /** One copy stands, without what the other side has dropped of it. */
  private stand(map: Y.Item, cells: Map<CellKey, Cell>, isGone: (cell: Cell) => boolean): void {
    const { book, sheet } = this
    const writes: Writes = new Map()
    for (const k of sheet.cells.keys()) if (!cells.has(k)) writes.set(k, null)
    for (const [k, cell] of cells) {
      const now = sheet.cells._map.get(k)
      if (isGone(cell)) {
        this.emptied.set(nameOf(cell), k)
        cells.delete(k)
        writes.set(k, null)
      } else if (!now || now.deleted || !Y.compareIDs(now.lastId, cell.id))
        writes.set(k, { record: cell.record!, birth: cell })
    }
    if (sheet.map._map.get('cells') === map && writes.size <= book.mostReplaced(cells.size)) {
      writeCells(book, sheet, writes)
      return
    }
    const all = new Map<CellKey, Placed>()
    for (const [k, cell] of cells) all.set(k, { record: cell.record!, birth: cell })
    renewCells(book, sheet, all)
  }

  /** Whether something of one's own stands in a row or column that others have deleted without having seen that. */
  private isKept(
    axis: Axis,
    line: number,
    again: readonly Move[],
    cells: ReadonlyMap<CellKey, Cell>,
  ): boolean {
    const all = axis === 'rows' ? { left: 0, right: MAX_COLS - 1 } : { top: 0, bottom: MAX_ROWS - 1 }
    const range = { top: line, bottom: line, left: line, right: line, ...all }
    return storedIn(this.sheet, range).some(([r, c]) => {
      const k = traceAll(again, key(r, c))
      const cell = k === null ? undefined : cells.get(k)
      return !!cell && this.isWork(cell)
    })
  }

  /** Whether this device gave a cell its contents, or the server still has them. */
  private isWork(cell: Cell): boolean {
    if (!isFilled(cell.record!)) return false
    if (this.there.has(cell)) return true
    const earlier = this.replacedBy(cell)
    return !earlier || isOwnContent(earlier.before, cell.record!) || this.there.has(earlier.by)
  }

  /** Whether the server has a cell elsewhere, as it was before this device changed it. */
  private standsThere(cell: Cell): boolean {
    const earlier = this.replacedBy(cell)
    return !!earlier && this.there.has(earlier.by)
  }

  /** What stood in a cell before this device wrote there. */
  private before(cell: Cell): CellRecord | null {
    return this.replacedBy(cell)?.before ?? null
  }

  /** What gave way among the others is unknown to who wrote over it. */
  private replacedBy(cell: Cell) {
    const isKnown = (write: Birth, next: Birth) =>
      this.there.has(write) || (this.server.hasDropped(write) && !this.server.hasLost(next))
    return replacedBy(this.book.ydoc, cell, cell.record, isKnown)
  }

  /** What is new in the other copy goes where its record stands. */
  private place(
    { path, again }: MadeAgain,
    cells: ReadonlyMap<CellKey, Cell>,
    otherCells: ReadonlyMap<CellKey, Cell>,
    isFresh: (cell: Cell) => boolean,
    isOnlyHere: (cell: Cell) => boolean,
    isOwnStanding: boolean,
  ): void {
    const { book, sheet } = this
    const fresh = new Map<number, [CellKey, Cell][]>()
    const known = new Set<number>()
    for (const [k, cell] of otherCells) {
      const [r] = unkey(k)
      if (!isFresh(cell)) {
        if (cell.record && isFilled(cell.record)) known.add(r)
      } else if (fresh.has(r)) fresh.get(r)!.push([k, cell])
      else fresh.set(r, [[k, cell]])
    }
    if (!fresh.size) return

    let rows: ReadonlyMap<number, number> | null = null
    const follow = (k: CellKey) => (path ? followAll(path, k) : besideRecord(k))
    /** Where most of its record stands, whatever the moves say. */
    const besideRecord = (k: CellKey): CellKey | null => {
      const [r, c] = unkey(k)
      rows ??= recordRows(otherCells, cells)
      const row = rows.get(r)
      return row === undefined ? null : followAll(again, key(row, c))
    }
    const writes: Writes = new Map()
    const homeless = new Map<CellKey, Placed>()
    const apart: [number, Map<CellKey, Placed>][] = []
    /** What stands at a place: only in this copy, or somewhere else in the other one. */
    const thereAt = (to: CellKey) => {
      const k = traceAll(again, to)
      const cell = k === null ? undefined : cells.get(k)
      return cell && { cell, isNew: isOnlyHere(cell) && !(isOwnStanding && this.standsThere(cell)) }
    }
    for (const [r, group] of fresh) {
      const places = group.map(([k, cell]) => {
        const earlier = isOwnStanding ? null : this.replacedBy(cell)
        const to = (earlier && this.emptied.get(nameOf(earlier.by))) ?? follow(k)
        const there = to === null ? undefined : thereAt(to)
        return { k, cell, to, there, record: carried(cell.record, path ?? [], sheet, sheet, k)! }
      })
      const isBegunTwice =
        !known.has(r) &&
        places.some(({ cell, record, there }) => {
          if (!there?.isNew || there.cell.isBack || cell.isBack) return false
          const now = there.cell.record!
          if (!isFilled(record) || !isFilled(now) || !isOwnContent(record, now)) return false
          return !isFilled(this.before(isOwnStanding ? there.cell : cell) ?? undefined)
        })
      const own = new Map<CellKey, Placed>()
      let at = r
      for (const { k, cell, to, there, record } of places) {
        if (to === null && path) {
          if (isOwnStanding || this.isWork(cell)) homeless.set(k, { record, birth: cell })
          continue
        }
        const isTaken = to !== null && (writes.has(to) || (there && !there.isNew))
        const place = isTaken ? besideRecord(k) : to
        const next = place === null ? undefined : thereAt(place)
        if (place !== null) [at] = unkey(place)
        if (isBegunTwice || place === null || writes.has(place) || (next && !next.isNew)) {
          own.set(k, { record, birth: cell })
        } else if (!next || next.cell.isBack) writes.set(place, { record, birth: cell })
        else if (!cell.isBack) {
          const now = sheet.cells.get(place)!
          const [own, mine, his] = isOwnStanding ? [next.cell, now, record] : [cell, record, now]
          const { both, isLost } = settleCell(this.before(own), mine, his)
          if (isLost) this.overruled.push({ sheetId: sheet.id, k: place, record: mine })
          // Born anew: with either birth, a device that had dropped that one would drop both.
          writes.set(place, { record: both, birth: null })
        }
      }
      if (own.size) apart.push([at, new Map([...own].map(([k, placed]) => [key(at, unkey(k)[1]), placed]))])
    }
    writeCells(book, sheet, writes)
    // From the last row up, so that the rows above keep their numbers.
    const inserted: Move[] = []
    for (const [at, records] of apart.sort(([a], [b]) => b - a)) {
      const given: Move = { kind: 'shift', axis: 'rows', at, count: -1 }
      const seen: Move = { kind: 'shift', axis: 'rows', at: at + 1, count: 1 }
      const insert = () => void inserted.push(...rehome(book, sheet, [given], records))
      if (isOwnStanding) insert()
      else movingOthers(book.ydoc, seen, MERGE, insert)
      this.seen.push(isOwnStanding ? inserted.at(-1)! : seen)
    }
    this.seen.push(...rehome(book, sheet, [...(path ?? []), ...inserted], homeless))
  }
}
