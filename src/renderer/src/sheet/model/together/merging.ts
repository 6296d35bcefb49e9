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
import { key, unkey } from '../address'
import { sameValue } from '../plain'
import { type CellKey, type CellRecord, MAX_COLS, MAX_ROWS } from '../records'
import { isFilled, storedIn } from '../regions'
import type { Axis } from '../shift'
import type { Sheet, Workbook } from '../workbook'
import { carryFormulas, newFormula, takeBackFormulas, takeBackRecords, unsentFormula } from './aroundCells'
import { Arrival } from './arrival'
import { partRecords } from './begunRecords'
import {
  isOwnContent,
  type Overruled,
  replacedBy,
  settleCell,
  settleContested,
  writtenHere,
} from './contested'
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
    const merges = delivery?.stateVector ? mergesIn(book, change, delivery) : []
    const others = book.sheets().filter(sheet => !merges.some(merge => merge.sheet === sheet))
    const arrival = new Arrival(change)
    const still = others.filter(sheet => !followMoves(book, sheet, arrival))
    settleContested(book, still, change)
    for (const sheet of still) partRecords(book, sheet, arrival)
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

const mergesIn = (book: Workbook, change: Y.Transaction, delivery: Delivery): Merge[] =>
  book.sheets().flatMap(sheet => {
    const copies = copiesOf(sheet, change, delivery)
    const merge = copies && new Merge(book, sheet, change, ...copies)
    return merge?.isNeeded ? [merge] : []
  })

/** What this device has moved since the server heard of it has the same contents here. */
function fillIn(cells: ReadonlyMap<CellKey, Cell>, from: ReadonlyMap<CellKey, Cell>): void {
  const missing = new Map<string, Cell>()
  const nameOf = ({ client, clock }: Cell) => `${client} ${clock}`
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
  private isWritten: ((record: CellRecord) => boolean) | null = null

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
      return !!cell && this.isWork(cell.record!)
    })
  }

  /** Whether this device gave a cell its contents, and not only a look. */
  private isWork(record: CellRecord): boolean {
    this.isWritten ??= writtenHere(this.book, this.sheet)
    return isFilled(record) && this.isWritten(record)
  }

  /** What stood in a cell before this device wrote there. It may have given the cell its contents first, and a look later. */
  private before(k: CellKey, item: Y.Item, record: CellRecord): CellRecord | null {
    const before = replacedBy(this.book, this.sheet, k, item)
    return before && !isOwnContent(before, record) && this.isWork(record) ? null : before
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
      return cell && { k: k!, cell, isNew: isOnlyHere(cell) }
    }
    for (const [r, group] of fresh) {
      const places = group.map(([k, cell]) => {
        const to = follow(k)
        const there = to === null ? undefined : thereAt(to)
        return { k, cell, to, there, record: carried(cell.record, path ?? [], sheet, sheet, k)! }
      })
      const isBegunTwice =
        !known.has(r) &&
        places.some(({ k, cell, record, there }) => {
          if (!there?.isNew || there.cell.isBack || cell.isBack) return false
          const now = there.cell.record!
          if (!isFilled(record) || !isFilled(now) || !isOwnContent(record, now)) return false
          const [at, item] = isOwnStanding ? [there.k, there.cell.item] : [k, cell.item]
          return !isFilled(this.before(at, item, isOwnStanding ? now : record) ?? undefined)
        })
      const own = new Map<CellKey, Placed>()
      let at = r
      for (const { k, cell, to, there, record } of places) {
        if (to === null && path) {
          if (isOwnStanding || this.isWork(record)) homeless.set(k, { record, birth: cell })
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
          const [was, item, mine, his] = isOwnStanding
            ? [next.k, next.cell.item, now, record]
            : [k, cell.item, record, now]
          const { both, isLost } = settleCell(this.before(was, item, mine), mine, his)
          if (isLost) this.overruled.push({ sheetId: sheet.id, k: place, record: mine })
          if (!sameValue(both, now)) writes.set(place, { record: both, birth: null })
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
