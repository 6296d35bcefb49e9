// Merging: cells are stored by their row and column, so a device that moves them and one that edits them at the same time
// would write over each other.
//
// The law: each value stands once, in the record in which its writer saw it, unless somebody deleted that record after seeing
// it. A record that one deletes while another writes in it stands whole, or else its writer is asked. The server takes moves in
// turn: whoever has not seen the last of them gets it first, and puts what both have into one order before anything of his goes
// out. So one device alone decides, and it has both copies whole. By the births of their cells it tells what is new on each side
// and what was dropped.
//
// Read before it: `moves.ts` (how cells move, and the log of that), `transpose.ts` (two moves the other way round), `goneRows.ts`
// (the places of deleted rows), `sameGap.ts` and `oneDeletion.ts` (rows that both put into one place, or both deleted),
// `births.ts` (which cell is which), `returned.ts` (what undo has brought back), `lineage.ts` (what those who wrote in a cell had
// seen there), `copies.ts` (this device's sheet, and the server's), `alignedCuts.ts` (cells that were cut and pasted), `cutRecords.ts`
// (what goes along with them) and `leftRecords.ts` (records that went into another sheet); then `Merge.settle`, `placing.ts` (where goes what is new in the
// other copy), `bringingBack.ts` (its row or column is deleted here) and `otherSheets.ts` (formulas that name moved cells from
// elsewhere).
// Where nothing was moved, `contested.ts` settles cells that both changed. Records that both began in one free row are merged as if
// each had put in a row for his (`begunRecords.ts`).

import * as Y from 'yjs'
import { type Delivery, deliveryOf, keepMovesInTurn, unsentTest } from '../../../../../common/sync/delivery'
import { unconfirmedOf } from '../../../lib/unconfirmed'
import { key, unkey } from '../address'
import { keepRunning, runningBefore, runningColumns, untouchedTest } from '../lists/keptRunning'
import { sameValue } from '../plain'
import { shiftMerged } from '../positions'
import type { CellKey, CellRecord } from '../records'
import { isFilled } from '../regions'
import { type Axis, scattered } from '../shift'
import { changedIn } from '../undo/edits'
import type { Sheet, Workbook } from '../workbook'
import { Alignment } from './alignedCuts'
import { AroundCells } from './aroundCells'
import { Arrival } from './arrival'
import { beginsRecord, hasBegunRecords, mayHaveBegunBoth, noteBegun } from './begunRecords'
import { type Birth, BirthSet, Births, beforeCuts, cutsSince, nameOf } from './births'
import { carried } from './carried'
import { contestedCells, type Overruled, settleCell, settleContested, withLook } from './contested'
import { bornIn, type Cell, type Copy, copiesOf, hasMoved, lacksCopy, noteOutcome, outcomeOf } from './copies'
import { showCovered } from './coveredCells'
import { followOthers, hasMovedBlocks, hasUnsentBlocks, movesBlocks, targetsFirst } from './cutBlocks'
import { CutLines, cutCells, cutColumns, cutsBetween, freePlace, isEmptyLine, NO_CUTS } from './cutRecords'
import { followIntoReturned, noteMadeSheets } from './deletedSheets'
import { Earlier } from './earlier'
import { restyledEmpty } from './emptied'
import { type GaveWay, hearGivenWay, tellGivenWay } from './givingWay'
import { tellHeard } from './heard'
import { hasLeaving, LeftRecords } from './leftRecords'
import { emptiedUnder } from './lineage'
import { lineAlong, lineIn, linesOf } from './lines'
import { isOfColumn } from './listRows'
import { type MadeAgain, makeAgain } from './makingAgain'
import {
  followAll,
  forward,
  isIdle,
  isOfRows,
  type LoggedMove,
  MERGE,
  type Move,
  movedSince,
  moveLog,
  movesOf,
  NO_MOVE,
  nameOfMove,
  ownClock,
  type ShiftMove,
  tellMoves,
  traceAll,
  traced,
  writeMoves,
} from './moves'
import { OtherSheets } from './otherSheets'
import { liftPlaced } from './placedRecords'
import { type LineBack, type Naming, type News, placeNews } from './placing'
import { FormerNames } from './renamedSheets'
import { backToContents, isOfDevice, noteSeen } from './replaced'
import { emptiedHere } from './returned'
import { partNames } from './sameNames'
import { type Placed, renewCells, type Writes, writeCells } from './settling'
import { ownInEmptied, tellEmptied, tellRecords } from './toldRecords'
import { shortened } from './transpose'
import { recordsBefore } from './wholeRecords'

export function watchMoves(book: Workbook): void {
  const { ydoc } = book
  keepMovesInTurn(ydoc, {
    inTurn: change =>
      change.changed.has(moveLog(ydoc) as Y.AbstractType<any>) || movesBlocks(change)
        ? 'moves'
        : beginsRecord(change)
          ? 'begins'
          : null,
    unsentInTurn: stateVector =>
      hasMoved(ydoc, stateVector) || hasUnsentBlocks(ydoc, stateVector)
        ? 'moves'
        : hasBegunRecords(ydoc, stateVector)
          ? 'begins'
          : null,
    needsWhole: stateVector => lacksCopy(ydoc, stateVector),
  })
  ydoc.on('afterTransaction', (change: Y.Transaction) => {
    if (change.local) {
      noteBegun(change)
      noteMadeSheets(book, change)
      return
    }
    const delivery = deliveryOf(change)
    if (delivery?.stateVector)
      unconfirmedOf(ydoc).join(Y.decodeStateVector(delivery.stateVector), change.beforeState)
    tellHeard(change)
    const merges = delivery?.stateVector && delivery.updates.length ? mergesIn(book, change, delivery) : []
    const isMerged = (sheet: Sheet) => merges.some(merge => merge.sheet === sheet)
    const others = targetsFirst(book, book.sheets(), change).filter(sheet => !isMerged(sheet))
    const formerNames = new FormerNames(book, change)
    if (formerNames.arrived.length) book.undo.followAll([{ names: formerNames.arrived }])
    const arrival = new Arrival(change, formerNames)
    const still = others.filter(sheet => !followMoves(book, sheet, arrival))
    // Whoever moved cells knew all that stood in the workbook, unless there is something to merge.
    if (merges.length || still.length === others.length)
      for (const sheet of still) settleStill(book, sheet, arrival)
    const otherSheets = merges.length ? new OtherSheets(book, still, arrival) : null
    // Merging one sheet writes formulas on the others.
    if (merges.length > 1) for (const merge of merges) merge.read()
    const around = merges.length ? new AroundCells(book, new Arrival(change)) : null
    for (const merge of merges) {
      const goOn = merge.runningOn()
      merge.settle(otherSheets!, around!)
      goOn?.()
      around!.follow(merge.sheet, merge.movedAfter)
      otherSheets!.join(merge.sheet, merge.isTheirs)
      tellMoves(ydoc, merge.sheet.id, merge.seen, change)
    }
    for (const merge of merges) {
      const overruled = [...merge.overruled, ...merge.land()]
      const around = overruled.some(({ gone }) => gone) ? recordsBefore(book, merge.sheet, arrival) : []
      const told = overruled.map(each => (each.gone ? { ...each, gone: { ...each.gone, around } } : each))
      if (told.length) tellGivenWay(book, told)
      if (merge.back.length) book.onBack?.(merge.sheet, merge.back)
    }
    followIntoReturned(book, arrival)
    formerNames.replace()
    partNames(book, change)
    for (const sheet of book.sheets()) showCovered(book, sheet, change, isMerged(sheet))
    hearGivenWay(book, arrival)
  })
}

/** Where each cell was born, before a change of others and by now. */
function bornAround(
  { ydoc }: Workbook,
  sheet: Sheet,
  arrival: Arrival,
): [Map<CellKey, Birth>, Map<CellKey, Birth>] {
  const births = new Births(ydoc, sheet.id, arrival.change)
  const read = (map: Y.Item | null | undefined, pick: (last: Y.Item) => Y.Item | null) => {
    const cells = map?.content instanceof Y.ContentType ? map.content.type._map : []
    return new Map(
      [...cells].flatMap(([k, last]): [CellKey, Birth][] => {
        const item = pick(last)
        if (!item) return []
        const { client, clock } = births.find(item.lastId)
        return [[k, { client, clock }]]
      }),
    )
  }
  const last = sheet.map._map.get('cells')
  return [
    read(arrival.before(last), item => arrival.before(item)),
    read(last, item => (item.deleted ? null : item)),
  ]
}

/** Whether others moved cells of the sheet. They knew all that stood here. */
function followMoves(book: Workbook, sheet: Sheet, arrival: Arrival): boolean {
  const moves = arrival.movedOn(sheet)
  if (moves) followOthers(book, sheet, moves, arrival, () => bornAround(book, sheet, arrival))
  else book.undo.clear()
  return !moves || moves.length > 0
}

/** Where nothing was moved. */
function settleStill(book: Workbook, sheet: Sheet, arrival: Arrival): void {
  noteSeen(sheet, arrival)
  tellEmptied(sheet, arrival)
  noteOutcome(book.ydoc, sheet.id, [], emptiedUnder(sheet, arrival.change))
  const emptied = emptiedHere(sheet, arrival)
  writeCells(
    book,
    sheet,
    new Map([...emptied.map(k => [k, null] as const), ...restyledEmpty(sheet, arrival)]),
  )
  const contested = contestedCells(sheet, arrival)
  for (const k of emptied) contested.delete(k)
  if (!contested.size) return
  settleContested(book, sheet, contested)
}

const mergesIn = (book: Workbook, change: Y.Transaction, delivery: Delivery): Merge[] =>
  targetsFirst(book, book.sheets(), change).flatMap(sheet => {
    const copies = copiesOf(sheet, change, delivery)
    const merge = copies && new Merge(book, sheet, change, ...copies)
    return merge && (merge.isNeeded || mayHaveBegunBoth(book, sheet, change)) ? [merge] : []
  })

/** What this device has moved since the server heard of it has the same contents here. Answers which cells that were. */
function fillIn(cells: ReadonlyMap<CellKey, Cell>, from: ReadonlyMap<CellKey, Cell>): BirthSet {
  const filled = new BirthSet()
  const missing = new Map<string, Cell>()
  for (const cell of cells.values()) if (!cell.record) missing.set(nameOf(cell), cell)
  if (!missing.size) return filled
  for (const cell of from.values()) {
    const same = missing.get(nameOf(cell))
    if (!same) continue
    same.record = cell.record
    filled.add(cell)
  }
  return filled
}

/** What others have brought back, and this device had all the time, bears their name: some have heard that it was gone. */
function nameReturned(own: ReadonlyMap<CellKey, Cell>, server: ReadonlyMap<CellKey, Cell>): Set<Cell> {
  const renamed = new Set<Cell>()
  const names = new Map<string, Birth>()
  for (const cell of server.values()) if (cell.own && !cell.twin) names.set(nameOf(cell), cell.own)
  if (!names.size) return renamed
  for (const cell of own.values()) {
    const name = names.get(nameOf(cell))
    if (!name) continue
    cell.own = name
    renamed.add(cell)
  }
  return renamed
}

/** Words to which both sides have given another look have both. Answers those that look otherwise by now in the copy that stands. */
function joinLooks(
  cells: Iterable<Cell>,
  standing: Copy,
  other: Copy,
  earlier: Earlier,
  isOwnStanding: boolean,
): Cell[] {
  const hasSeen = (copy: Copy, cell: Cell, earlier: Cell) => {
    const { client, clock } = earlier.own ?? earlier
    for (const birth of copy.lineage(cell.id))
      if (birth.client === client && birth.clock === clock) return true
    return false
  }
  return [...cells].flatMap(cell => {
    const { twin, record } = cell
    if (!twin?.record || !record || sameValue(twin.record, record) || hasSeen(standing, cell, twin)) return []
    const isNewer = hasSeen(other, twin, cell)
    const [own, theirs] = isOwnStanding ? [cell, twin] : [twin, cell]
    const before = isNewer ? record : earlier.before(own)
    const look = isNewer ? twin.record : settleCell(before, own.record!, theirs.record!).both
    cell.record = withLook(record, look)
    return [cell]
  })
}

/** Tells where the copy that stands has a cell of the other one, if that was cut and pasted. */
function cutPlaces(
  book: Workbook,
  sheet: Sheet,
  [standing, other]: [Copy, Copy],
): (k: CellKey) => CellKey | null {
  let places: Map<string, CellKey> | null = null
  const former = beforeCuts(book.ydoc, sheet.id)
  return k => {
    const cell = other.cells().get(k)
    if (!cell) return null
    places ??= cutCells(book, sheet, standing)
    return places.get(nameOf(former(cell.own ?? cell))) ?? null
  }
}

type Content = [CellKey, CellRecord]

/**
 * Rows or columns that others have deleted without having seen what of one's own stands there. A few words in a record that is
 * gone with them keep none: they are told by `orphaned`. Formulas of columns are no record, and stay in a kept row: `formulas`
 * tells them.
 */
const keptLines =
  (
    book: Workbook,
    sheet: Sheet,
    cells: ReadonlyMap<CellKey, Cell>,
    dropped: ReadonlyMap<CellKey, CellRecord>,
    earlier: Earlier,
    orphaned: (own: readonly [CellKey, Cell][]) => void,
    formulas: (ofRow: readonly Content[]) => void,
  ) =>
  (deletion: ShiftMove, again: readonly Move[]): Set<number> => {
    const { axis } = deletion
    const end = sheet.usedEnd() // asked once: in the midst of a change that takes as long as the change is large
    const across = axis === 'rows' ? end.col : end.row
    const recordAt = (r: number, c: number) => cells.get(key(r, c))?.record ?? dropped.get(key(r, c))
    const isKept = (line: number) => {
      const own: [CellKey, Cell][] = []
      const rest: Content[] = []
      for (let i = 0; i <= across; i++) {
        const at = axis === 'rows' ? key(lineAlong(deletion, line, i), i) : key(i, line)
        const k = traceAll(again, at)
        const cell = k !== null && sheet.cells.has(at) ? cells.get(k) : undefined
        if (cell && earlier.isWork(cell)) {
          if (earlier.isThere(cell) || earlier.standsThere(cell)) return true
          own.push([k!, cell])
        } else if (k !== null && isFilled(dropped.get(k))) rest.push([k, dropped.get(k)!])
      }
      if (!own.length) return false
      const isFree =
        !rest.length ||
        (axis === 'rows' &&
          rest.every(([k, record]) => isOfColumn(book, sheet, [...unkey(k), record], recordAt)))
      if (isFree) formulas(rest)
      else orphaned(own)
      return isFree
    }
    return new Set(linesOf(deletion).filter(isKept))
  }

/** What comes back into cells of which some moves have made others. */
const carriedBack = (sheet: Sheet, cells: readonly Content[], moves: readonly Move[]): Writes =>
  new Map(
    cells.flatMap(([k, record]): [CellKey, Placed][] => {
      const to = followAll(moves, k)
      if (to === null || sheet.cells.has(to)) return []
      return [[to, { record: carried(record, moves, sheet, sheet, k)!, birth: null, isBack: true }]]
    }),
  )

/** Cells by where they stand after moves. */
const follow = (cells: ReadonlyMap<CellKey, Cell>, moves: readonly Move[]): Map<CellKey, Cell> =>
  new Map(
    [...cells].flatMap(([k, cell]): [CellKey, Cell][] => {
      const to = followAll(moves, k)
      return to === null ? [] : [[to, cell]]
    }),
  )

/** By the names that they have in their own copy: what a side has brought back or cut itself has not gone anywhere in the other one. */
const asWritten = (cells: ReadonlyMap<CellKey, Cell>): Map<CellKey, Birth> =>
  new Map([...cells].map(([k, cell]) => [k, cell.own ?? cell]))

const recordsIn = (copy: Copy): Map<CellKey, CellRecord> =>
  new Map([...copy.cells()].flatMap(([k, { record }]): Content[] => (record ? [[k, record]] : [])))

const isMoving = (move: Move): boolean => !isIdle(move)

const AXES = ['rows', 'cols'] as const

const filledLines = (cells: ReadonlyMap<CellKey, Cell>, axis: Axis): Set<number> =>
  new Set([...cells].flatMap(([k, { record }]) => (record && isFilled(record) ? lineIn(k, axis) : [])))

/** Where those rows or columns stand by now that came in with the moves of one side; `areBack` takes those that came back, too. */
const newLines = (
  cells: Record<Axis, ReadonlySet<number>>,
  axis: Axis,
  moves: readonly Move[],
  path: readonly Move[],
  areBack = false,
): number[] =>
  [...cells[axis]].flatMap(line => {
    const k = axis === 'rows' ? key(line, 0) : key(0, line)
    const own = (all: readonly Move[]) => all.filter(move => isOfRows(move) === (axis === 'rows'))
    const came = traced(own(moves), k)
    const isNew =
      'by' in came && came.by.kind === 'shift' && came.by.axis === axis && (areBack || !came.by.deletion)
    const now = isNew ? followAll(own(path), k) : null
    return now === null ? [] : lineIn(now, axis)
  })

class Merge {
  /** What was moved in this window. */
  readonly seen: Move[] = []
  /** Values that gave way, where their cells stand in the end. */
  overruled: readonly (Overruled | GaveWay)[] = []
  /** What this device had deleted, and stands again. */
  back: readonly LineBack[] = []
  /** What this device has brought along in rows or columns that went with all that others knew of them. */
  private readonly orphaned: [CellKey, Cell][] = []
  /** Whether the content of a cell that stands in the end came with the server's copy. */
  isTheirs: (birth: Birth) => boolean = () => false
  /** Where cells of the server stood that this device had emptied or written over. */
  private readonly emptied = new Map<string, CellKey>()
  /** What gave way to cells that either side has cut, or went with them. */
  private covered: readonly GaveWay[] = []
  /** Cells that one side has deleted or written over, of which the other one had not heard. */
  private readonly gone: (Birth & { id?: Y.ID })[] = []
  private left: LeftRecords | null = null
  /** What was moved in both copies before they became one. */
  private since: { own: readonly Move[]; theirs: readonly Move[] } = { own: [], theirs: [] }
  /** The log once both copies were one. */
  private logged: readonly LoggedMove[] | null = null
  /** What the other side has dropped of the copy that stands. */
  private readonly dropped = new Map<CellKey, CellRecord>()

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
    const [last, theirLast] = [own, server].map(({ moves }) => moves.slice(-1).map(nameOfMove)[0])
    return last !== theirLast || !Y.compareIDs(own.map.id, server.map.id) || this.isLeft || this.hasCut
  }

  /** What was moved since both copies are one, for records that needed other rows or columns. */
  get movedAfter(): readonly Move[] {
    const { book, sheet, logged } = this
    const moves = logged && movedSince(logged, movesOf(book.ydoc, sheet.id))
    return moves?.filter(move => !isIdle(move)) ?? []
  }

  private get isLeft(): boolean {
    return hasLeaving(this.book, this.sheet, [this.own, this.server])
  }

  /** What was written in records that are on other sheets goes there. Answers the values of this device that gave way. */
  land(): Overruled[] {
    return this.left?.land(this.since) ?? []
  }

  /** Whether one side has cut and pasted cells of which the other has yet to hear. */
  private get hasCut(): boolean {
    const isHeard = (write: Birth) => this.own.hasHeard(write) && this.server.hasHeard(write)
    const { ydoc } = this.book
    return (
      cutsSince(ydoc, this.sheet.id, write => !isHeard(write)) > 0 ||
      hasMovedBlocks(ydoc, this.sheet.id, write => !isHeard(write))
    )
  }

  private get hasOwnCut(): boolean {
    const isUnsent = (write: Birth) => this.own.hasHeard(write) && !this.server.hasHeard(write)
    return cutsSince(this.book.ydoc, this.sheet.id, isUnsent) > 0
  }

  /**
   * Where both have moved rows, each side's running columns know nothing of the other's. To be called before the copies are one; what it
   * hands out, afterwards.
   */
  runningOn(): (() => void) | null {
    const { book, sheet, own, server } = this
    const [ours, theirs] = [movedSince(server.moves, own.moves), movedSince(own.moves, server.moves)]
    if (!ours?.some(isMoving) || !theirs?.some(isMoving)) return null
    // What this device has written over since, the server's copy lacks until both are one.
    const [ownCells, serverCells] = [own, server].map(recordsIn)
    const { columns: here, since: begun } = runningBefore(sheet, ownCells, ours)
    const there = runningColumns(sheet, serverCells)
    const hasOrder = theirs.some(({ kind }) => kind === 'order')
    return () => {
      const { since, seen } = this
      const path = [...since.theirs, ...seen.slice(since.own.length)]
      const isUntouched = untouchedTest([...here, ...there], serverCells, path)
      book.ydoc.transact(() => {
        for (const column of here) {
          const other = hasOrder && there.find(({ c }) => c === column.c)
          keepRunning(sheet, column, [...begun, ...seen], !!other && other.side !== column.side, isUntouched)
        }
      }, MERGE)
    }
  }

  read(): void {
    this.own.cells()
    this.server.cells()
  }

  /** The copy stands in which more was moved than the other has seen: the server's, unless this device has moved cells. */
  settle(otherSheets: OtherSheets, around: AroundCells): void {
    const { book, sheet, own, server } = this
    const { ydoc } = book
    const start = ownClock(ydoc)
    const ours = movedSince(server.moves, own.moves)
    const theirs = movedSince(own.moves, server.moves)
    const arrival = new Arrival(this.change)
    const areIdle = (moves: readonly Move[] | null) => !!moves?.every(isIdle)
    const isMoved = !areIdle(ours) || (areIdle(theirs) && this.hasOwnCut)
    const isNews = this.change.changed.size > 0 || !!deliveryOf(this.change)?.isWhole
    let cuts = NO_CUTS
    const cutTo = cutPlaces(book, sheet, isMoved ? [own, server] : [server, own])
    if (!isMoved) {
      if (!isNews) return
      const written = (): [Map<CellKey, Birth>, Map<CellKey, Birth>] => [
        asWritten(own.cells()),
        asWritten(server.cells()),
      ]
      this.seen.push(...shortened(theirs ?? []))
      if (theirs) followOthers(book, sheet, theirs, arrival, written)
      else book.undo.clear()
      if (theirs)
        around.keepChanges(sheet, { isMoved, ours: [], theirs, since: { own: [...this.seen], theirs: [] } })
      if (theirs) liftPlaced(book, sheet, { isMoved, ours: [], theirs }, arrival, cutTo)(this.seen)
      if (theirs && this.hasCut) cuts = cutsBetween(book, sheet, ...written(), this.seen)
      const oursCut =
        theirs && this.hasOwnCut
          ? cutsBetween(book, sheet, server.cells(), follow(own.cells(), theirs), [], true)
          : NO_CUTS
      otherSheets.follow({
        ...{ sheet, ours: [], theirs: theirs ?? [], shared: new Map() },
        cuts: { ours: oursCut, theirs: cuts },
      })
    } else if (!isNews && ours) {
      around.keepChanges(sheet, { isMoved, ours, theirs: [], since: { own: [], theirs: shortened(ours) } })
      liftPlaced(book, sheet, { isMoved, ours, theirs: [] }, arrival, cutTo)(shortened(ours))
    }
    const isWritten = isMoved ? isNews : !server.stands()
    // The side that wrote nothing may have emptied a cell that the other has moved.
    const [standing, emptied] = isMoved ? [own, server] : [server, own]
    // Where the other side has written nothing, all is of the copy that stands.
    this.isTheirs = () => !isMoved
    if (!isWritten && !emptied.hasGaps()) return
    const [ownCells, serverCells] = [own.cells(), server.cells()]
    const aligned = this.hasCut
      ? new Alignment(sheet, { copy: own, moves: ours }, { copy: server, moves: theirs }, isMoved)
      : null
    this.covered = (aligned?.covered ?? []).map(({ k, cell, isOwn, isBack, stood }) => {
      const { client, clock } = cell.own ?? cell
      const writes = isOwn ? backToContents(ydoc, { client, clock }).writes : [{ client, clock }]
      const cells = [...(stood ?? [])].flatMap(([at, { record }]): Content[] =>
        record ? [[at, record]] : [],
      )
      return {
        ...{ sheetId: sheet.id, k, record: cell.record!, writes },
        ...(isBack && { isBack }),
        ...(stood && { gone: { k, cells, moves: this.seen } }),
      }
    })
    const isStill = !aligned && areIdle(ours) && areIdle(theirs)
    const cut = aligned?.cut.length && ours && theirs ? this.findCut(aligned, isMoved, ours, theirs) : null
    const filled = fillIn(serverCells, ownCells)
    const [ownBorn, serverBorn] = [bornIn(ownCells), bornIn(serverCells)]
    const earlier = new Earlier(ydoc, server, ownBorn, serverBorn)
    const isOnlyOwn = (cell: Cell) => !serverBorn.has(cell) && !server.hasDropped(cell)
    const isNewHere = (cell: Cell) => !ownBorn.has(cell) && !own.hasDropped(cell)
    const deleted = isMoved ? earlier.deletedOf(serverCells, isNewHere) : new Set<Cell>()
    const isOnlyThere = (cell: Cell) => isNewHere(cell) && !deleted.has(cell)
    this.gone.push(...deleted)
    const [others, standingBorn] = isMoved ? [serverCells, ownBorn] : [ownCells, serverBorn]
    for (const cell of others.values())
      if (!standingBorn.has(cell) && standing.hasDropped(cell)) this.gone.push(cell)
    this.gone.push(...emptiedUnder(sheet, this.change))
    if (this.isLeft) {
      this.left = new LeftRecords(book, sheet, earlier)
      this.left.take(own, isOnlyOwn, true)
      this.left.take(server, isNewHere, false)
    }
    this.isTheirs = birth => (isMoved ? !ownBorn.has(birth) : serverBorn.has(birth) && !filled.has(birth))
    const [cells, born] = isMoved ? [ownCells, serverBorn] : [serverCells, ownBorn]
    const isGone = (cell: Cell) => !born.has(cell) && emptied.hasDropped(cell)
    if (!isWritten && ![...cells.values()].some(isGone)) return
    const [ownLines, serverLines] = [ownCells, serverCells].map(cells => ({
      rows: filledLines(cells, 'rows'),
      cols: filledLines(cells, 'cols'),
    }))
    const renamed = new Set(joinLooks(standing.cells().values(), standing, emptied, earlier, isMoved))
    const cutCells = aligned?.cut.map(({ cell }) => cell) ?? []
    joinLooks(cutCells, emptied, standing, earlier, !isMoved)
    if (isMoved) for (const cell of nameReturned(ownCells, serverCells)) renamed.add(cell)
    for (const cell of aligned?.joined ?? []) renamed.add(cell)
    for (const cell of cut?.putAside(standing.cells(), aligned!.written.keys()) ?? []) renamed.add(cell)
    for (const [cell, birth] of aligned?.pasted ?? []) cell.own = birth
    if (isMoved) otherSheets.followBlocks(cut?.aside ?? [])
    const told = ownInEmptied(ydoc, ownCells, cell => !serverBorn.has(cell) && server.hasDropped(cell))
    this.stand(standing.map, cells, isGone, renamed)
    if (isMoved) {
      const sides = { isMoved, ours: ours ?? [], theirs: theirs ?? [] }
      const putPlaced = liftPlaced(book, sheet, sides, arrival, cutTo)
      around.takeBack(theirs ?? [])
      cut?.takeComments()
      const formulas: Content[] = []
      const keptOf = keptLines(
        book,
        sheet,
        ownCells,
        this.dropped,
        earlier,
        own => this.orphaned.push(...own),
        ofRow => formulas.push(...ofRow),
      )
      const hasOrder = theirs?.some(({ kind }) => kind === 'order')
      const columns =
        ours && hasOrder && this.hasCut ? cutColumns(own, server, { ours, theirs: theirs! }) : new Map()
      const made: MadeAgain =
        ours && theirs
          ? makeAgain(
              book,
              sheet,
              server.moves.slice(0, -theirs.length || undefined),
              ours,
              theirs,
              keptOf,
              columns,
              k => !!ownCells.get(k) && isOnlyOwn(ownCells.get(k)!),
            )
          : { path: null, again: [], shared: new Map(), met: new Map() }
      this.seen.push(...made.again)
      this.since = { own: made.again, theirs: made.path ?? [] }
      if (made.path && this.hasCut)
        cuts = cutsBetween(
          book,
          sheet,
          serverCells,
          follow(cut?.withAside(ownCells) ?? ownCells, made.again),
          made.path,
        )
      otherSheets.follow({
        ...{ sheet, ours: made.path ?? [], theirs: made.again, shared: made.shared },
        cuts: { ours: cuts, theirs: NO_CUTS },
      })
      if (made.path && ours && theirs) around.keepChanges(sheet, { isMoved, ours, theirs, since: this.since })
      putPlaced(made.path ?? [], made.again)
      this.log(made.path, start)
      if (formulas.length) writeCells(book, sheet, carriedBack(sheet, formulas, made.again))
      this.place({
        ...{
          made,
          earlier,
          isOwnStanding: true,
          isStill,
          standing: ownCells,
          other: serverCells,
          moves: server.moves,
          cuts,
          aligned,
        },
        ...{ isFresh: isOnlyThere, isOnlyHere: isOnlyOwn },
      })
      if (ours && theirs && made.path) {
        const since = this.seen.slice(made.again.length)
        const lost = cut?.land(made.path, made.again, since) ?? []
        this.overruled = [...this.overruled, ...lost]
        for (const axis of AXES)
          this.dropLeft(axis, [
            ...newLines(ownLines, axis, ours, this.seen),
            // One that others had deleted and brought back has stood here all the time.
            ...newLines(
              serverLines,
              axis,
              theirs,
              [...made.path, ...this.seen.slice(made.again.length)],
              true,
            ),
          ])
      }
      if (this.orphaned.length) this.tellGone(earlier, ownCells)
    } else {
      this.log([], start)
      const path = theirs && shortened(theirs)
      this.since = { own: path ?? [], theirs: [] }
      const made = { path, again: [], shared: new Map(), met: new Map() }
      this.place({
        ...{
          made,
          earlier,
          isOwnStanding: false,
          isStill,
          standing: serverCells,
          other: ownCells,
          moves: own.moves,
          cuts,
          aligned,
        },
        ...{ isFresh: isOnlyOwn, isOnlyHere: isOnlyThere },
      })
      const lost = cut?.land(path ?? [], [], this.seen.slice(shortened(theirs ?? []).length)) ?? []
      this.overruled = [...this.overruled, ...lost]
    }
    tellRecords(ydoc, told)
    this.overruled = [...this.overruled, ...this.covered]
  }

  private place(news: Omit<News, 'emptied' | 'elsewhere'>): void {
    const { book, sheet, emptied, orphaned } = this
    const { ydoc } = book
    const elsewhere = () => this.formulasElsewhere(news.isOwnStanding)
    const { seen, overruled, met, back } = placeNews(book, sheet, { ...news, emptied, elsewhere })
    const lost = [
      ...overruled,
      ...orphaned.map(([, cell]) => ({ writes: news.earlier.writes(cell) })),
      ...this.covered.filter(({ gone }) => gone),
    ]
    // Their writers have yet to hear of it.
    const fallen = lost.flatMap(({ writes }) => (isOfDevice(ydoc, writes.at(-1)!) ? [] : writes))
    noteOutcome(ydoc, sheet.id, fallen, [...this.gone, ...met])
    this.seen.push(...seen)
    this.overruled = overruled
    this.back = back
  }

  /** Formulas on other sheets that are new from the server, or that the server has yet to get. */
  private formulasElsewhere(isTheirs: boolean): Naming[] {
    const { book, sheet, change } = this
    const arrival = new Arrival(change)
    const isUnsent = unsentTest(deliveryOf(change))
    const isMeant = ({ id, lastId }: Y.Item) =>
      isTheirs
        ? arrival.isNew(id) && id.client !== book.ydoc.clientID
        : !arrival.isNew(id) && isUnsent(lastId)
    const found: Naming[] = []
    for (const on of book.sheets()) {
      if (on === sheet) continue
      const { cells } = on
      // Of a map that is new itself, the change names no keys.
      const isChanged = isTheirs && !arrival.isNew(cells._item!.id)
      for (const k of isChanged ? changedIn(change, cells) : cells._map.keys())
        if (cells.get(k)?.f && isMeant(cells._map.get(k)!)) found.push({ on, k })
    }
    return found
  }

  /** What goes along with the cells that were cut out of the copy that stands. */
  private findCut(
    { cut, pastedHere: pasted }: Alignment,
    isOwn: boolean,
    ours: readonly Move[],
    theirs: readonly Move[],
  ): CutLines {
    const { book, sheet } = this
    const [ownCells, serverCells] = [this.own.cells(), this.server.cells()]
    const [ownBorn, serverBorn] = [bornIn(ownCells), bornIn(serverCells)]
    const earlier = new Earlier(book.ydoc, this.server, ownBorn, serverBorn)
    const isThere = isOwn
      ? (cell: Cell) => serverBorn.has(cell) || earlier.standsThere(cell)
      : (cell: Cell) => ownBorn.has(cell)
    const isLeft = (cell: Cell, k: CellKey) => pasted.has(k) || isThere(cell)
    const sides = isOwn ? { ours, theirs } : { ours: theirs, theirs: ours }
    const free = freePlace([ownCells, serverCells], [...ours, ...theirs])
    return new CutLines(book, sheet, isOwn ? ownCells : serverCells, cut, isLeft, sides, free, isOwn)
  }

  /** Rows or columns that one side had put in for cells which the other has moved elsewhere or deleted at the same time. */
  private dropLeft(axis: Axis, lines: readonly number[]): void {
    const { book, sheet, seen } = this
    const empty = [...new Set(lines)].filter(line => isEmptyLine(sheet, axis, line)).sort((a, b) => a - b)
    if (!empty.length) return
    const deletion = scattered(axis, empty, -1)
    book.ydoc.transact(() => shiftMerged(book, sheet, deletion), MERGE)
    seen.push({ kind: 'shift', ...deletion })
    this.overruled = this.overruled.map(each =>
      each.gone ? each : { ...each, k: forward({ kind: 'shift', ...deletion }, each.k) ?? each.k },
    )
    this.back = this.back.flatMap(each => {
      const k = forward({ kind: 'shift', ...deletion }, each.k)
      return k === null ? [] : [{ ...each, k }]
    })
  }

  private tellGone(earlier: Earlier, own: ReadonlyMap<CellKey, Cell>): void {
    const cells = [...this.dropped]
    for (const [k, { record }] of own) if (record) cells.push([k, record])
    const moves = [...this.seen]
    const gone = this.orphaned.map(([k, cell]) => ({
      sheetId: this.sheet.id,
      k,
      record: cell.record!,
      writes: earlier.writes(cell),
      gone: { k, cells, moves },
    }))
    this.overruled = [...this.overruled, ...gone]
  }

  /**
   * The server's log goes on with what leads from its copy to what stands now. It is written in any case: what is put right here
   * must not cross what others type.
   */
  private log(path: readonly Move[] | null, start: number): void {
    const { book, sheet, own, server } = this
    const { ydoc } = book
    const by = ydoc.clientID
    const known = new Set(server.moves.map(nameOfMove))
    const { fallen, dropped } = outcomeOf(
      [...own.moves, ...movesOf(ydoc, sheet.id)].filter(move => !known.has(nameOfMove(move))),
    )
    const earlier = own.moves
      .filter(move => server.lacks(move))
      .flatMap(({ by, from, to, earlier = [] }) => [...earlier, { by, from, to }])
    const isRenewed = !Y.compareIDs(sheet.map._map.get('cells')!.id, server.map.id)
    if (isRenewed) for (const birth of server.fallen()) fallen.add(birth)
    // What gave way in the server's copy may stand in this one.
    const births = new Births(ydoc, sheet.id)
    if (fallen.size)
      for (const item of sheet.cells._map.values()) if (!item.deleted) fallen.delete(births.find(item.lastId))
    const [lacks, drops] = [fallen, dropped].map(entries => [...entries.values()])
    const moves: Move[] = path ? [...path] : [NO_MOVE]
    // The log also tells which of several writes that moved a cell was the last. Cut cells are put in their places after this.
    const isWritten = this.hasCut || ownClock(ydoc) > start
    if ((isWritten || isRenewed || earlier.length) && !moves.length) moves.push(NO_MOVE)
    const logged = moves.map(
      (move, i): LoggedMove => ({
        // One that crossed another has lost its time: for the others it comes in now.
        time: Date.now(),
        ...move,
        by,
        from: start + i,
        to: ownClock(ydoc),
        ...(!path && { isCut: true }),
        ...(earlier.length && !i && { earlier }),
        ...(lacks.length && !i && { lacks }),
        ...(drops.length && !i && { drops }),
      }),
    )
    ydoc.transact(() => writeMoves(ydoc, sheet.id, [...server.moves, ...logged]), MERGE)
    this.logged = movesOf(ydoc, sheet.id)
  }

  /** One copy stands, without what the other side has dropped of it. */
  private stand(
    map: Y.Item,
    cells: Map<CellKey, Cell>,
    isGone: (cell: Cell) => boolean,
    renamed: ReadonlySet<Cell>,
  ): void {
    const { book, sheet } = this
    const writes: Writes = new Map()
    for (const k of sheet.cells.keys()) if (!cells.has(k)) writes.set(k, null)
    for (const [k, cell] of cells) {
      const now = sheet.cells._map.get(k)
      if (isGone(cell)) {
        this.emptied.set(nameOf(cell), k)
        this.gone.push(cell)
        if (cell.record) this.dropped.set(k, cell.record)
        cells.delete(k)
        writes.set(k, null)
      } else if (!now || now.deleted || !Y.compareIDs(now.lastId, cell.id) || renamed.has(cell))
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
}
