// Copies of a sheet: this device's own, as it was before a delivery came in, and the server's. Both are read out of the one
// document that Yjs has made of them.

import * as Y from 'yjs'
import { type Delivery, deletedThere } from '../../../../../common/sync/delivery'
import type { CellKey, CellRecord } from '../records'
import type { Sheet } from '../workbook'
import { type Birth, BirthSet, Births, nameOf } from './births'
import { entryOf, fallenOf, gaveWay, historyOf, lineageOf, seenBefore, writeBefore } from './lineage'
import {
  allMoves,
  isMoving,
  type LoggedMove,
  logEntries,
  MERGE,
  moveLog,
  movesOf,
  NO_MOVE,
  ownClock,
  toldBy,
  writeMoves,
} from './moves'
import { Returned } from './returned'

export interface Cell extends Birth {
  /** Null where this device has written over it since. */
  record: CellRecord | null
  /** The last write of its entry. */
  id: Y.ID
  item: Y.Item
  /** The same word on the other side, where either has given it another look. */
  twin?: Cell
}

export interface Copy {
  /** The entry with the map of cells. */
  map: Y.Item
  moves: readonly LoggedMove[]
  /** Whether this side had heard of a write. */
  hasHeard(write: Birth): boolean
  /** Whether this side has dropped a cell that it lacks: it had heard of that, and nothing else took its place by chance. */
  hasDropped(write: Birth): boolean
  /** Whether a cell that this side had heard of gave way in it by chance. */
  hasLost(write: Birth): boolean
  /** Whether those who wrote over a cell by chance had known what stood there before it. */
  hadKnown(lost: Birth, earlier: Birth): boolean
  /** Whether it has yet to hear of a move. */
  lacks(move: LoggedMove): boolean
  /** Always the same map, as it was when this was first called. */
  cells(): Map<CellKey, Cell>
  /** The births of what a write stands for, and of all that stood in its cell before. */
  history(write: Y.ID): Iterable<Birth>
  /** The same, whoever has moved any of these since. */
  lineage(write: Y.ID): Iterable<Birth>
  /** Whether its cells are just what stands in the document now, and nothing else was written here. */
  stands(): boolean
  /** Whether it has places that were emptied, or whose cells were moved. */
  hasGaps(): boolean
  /** What had given way in it by chance. */
  fallen(): Birth[]
}

export function bornIn(cells: ReadonlyMap<CellKey, Cell>): BirthSet {
  const born = new BirthSet()
  for (const cell of cells.values()) born.add(cell)
  return born
}

/** What one side had at a key, given the latest of its entries; null where that was empty. */
type Pick = (last: Y.Item | null | undefined) => { item: Y.Item; id: Y.ID } | null

const contentOf = <T>({ content }: Y.Item): T | null =>
  content instanceof Y.ContentAny ? (content.arr.at(-1) as T) : null

function readCells(
  doc: Y.Doc,
  map: Y.Item,
  pick: Pick,
  births: Births,
  moves: readonly LoggedMove[],
  isFormula: (birth: Birth) => boolean,
  known: (birth: Birth) => Birth,
): Map<CellKey, Cell> {
  const cells = new Map<CellKey, Cell>()
  for (const [k, last] of (map.content as Y.ContentType).type._map) {
    const found = pick(last)
    if (!found) continue
    const { item, id } = found
    const record = id.clock === item.lastId.clock ? contentOf<CellRecord>(item) : null
    const first = record && !record.f ? null : formulaBirth(doc, births, moves, id)
    const { client, clock, isBack } = first && (record || isFormula(first)) ? first : births.find(id)
    const own = { client, clock, isBack }
    const former = known(own)
    if (former === own) cells.set(k, { ...own, record, id, item })
    else {
      const was = record?.f
        ? formulaBirth(doc, births, moves, Y.createID(former.client, former.clock))
        : births.find(former)
      cells.set(k, { client: was.client, clock: was.clock, isBack: was.isBack, own, record, id, item })
    }
  }
  return cells
}

/** Where a formula was born, whatever it has followed since: its cell's moves, and those on other sheets that it names. */
export function formulaBirth(doc: Y.Doc, births: Births, moves: readonly LoggedMove[], write: Y.ID): Birth {
  let at: Birth = write
  for (;;) {
    const { client, clock, isBack } = births.find(at)
    const birth = { client, clock, isBack }
    const earlier = !isBack && isMoving(moves, birth) && writeBefore(entryOf(doc, birth), birth)
    if (!earlier) return birth
    at = earlier
  }
}

/** What has become of cells, as the log tells it: the last word counts. */
export function outcomeOf(moves: readonly LoggedMove[]): { fallen: BirthSet; dropped: BirthSet } {
  const [fallen, dropped] = [new BirthSet(), new BirthSet()]
  const put = (write: Birth, to: BirthSet, from: BirthSet) => {
    to.add(write)
    from.delete(write)
  }
  for (const { lacks = [], drops = [] } of moves) {
    for (const write of lacks) put(write, fallen, dropped)
    for (const write of drops) put(write, dropped, fallen)
  }
  return { fallen, dropped }
}

/**
 * Notes what has become of cells when two copies became one: which gave way without their writers having seen why, and which went
 * on purpose, though it could seem otherwise. Both stand there by their births, and by the writes that held them.
 */
export function noteOutcome(
  doc: Y.Doc,
  sheetId: string,
  fallen: readonly Birth[],
  gone: readonly (Birth & { id?: Y.ID })[],
): void {
  if (!fallen.length && !gone.length) return
  const moves = movesOf(doc, sheetId)
  const births = new Births(doc, sheetId)
  const lastWrite = births.lastWrites(() => true, moves)
  const returned = new Returned(doc, sheetId)
  const known = outcomeOf(moves).fallen
  const [lacks, drops] = [new BirthSet(), new BirthSet()]
  const add = (set: BirthSet, cell: Birth, last: Birth | null) => {
    set.add(cell)
    if (last) set.add(last)
  }
  for (const cell of fallen) add(lacks, cell, lastWrite(cell))
  for (const cell of gone) {
    const last = lastWrite(cell)
    if (last && gaveWay(doc, births, cell, last, () => true, moves, returned)) add(drops, cell, last)
    // It had given way in a map of cells that is no more.
    else if (known.has(cell)) add(drops, cell, cell.id ?? last)
  }
  if (!lacks.size && !drops.size) return
  const at = ownClock(doc)
  const noted: LoggedMove = {
    ...{ ...NO_MOVE, by: doc.clientID, from: at, to: at },
    ...(lacks.size && { lacks: [...lacks.values()] }),
    ...(drops.size && { drops: [...drops.values()] }),
  }
  doc.transact(() => writeMoves(doc, sheetId, [...moves, noted]), MERGE)
}

/**
 * What undo has brought back is the cell that it was, unless whoever did so knew what the other side has made of that cell: it
 * took the place of this, then.
 */
function nameReplacing(copy: Copy, other: Copy): void {
  const returned = new Map<string, Cell>()
  const [born, otherBorn] = [copy, other].map(({ cells }) => bornIn(cells()))
  for (const cell of copy.cells().values())
    if (cell.own && !otherBorn.has(cell)) returned.set(nameOf(cell), cell)
  if (!returned.size) return
  for (const { id, ...cell } of other.cells().values()) {
    if (born.has(cell) || !copy.hasDropped(cell)) continue
    for (const birth of other.lineage(id)) {
      const found = returned.get(nameOf(birth))
      if (!found?.own) continue
      Object.assign(found, found.own)
      delete found.own
      break
    }
  }
}

/** A word is the same one whoever has given it another look: both sides call its cell by one name. */
function nameWords(own: Copy, theirs: Copy, doc: Y.Doc, sheetId: string): void {
  const there = bornIn(theirs.cells())
  const returned = new Returned(doc, sheetId)
  const wordOf = (cell: Cell) => returned.word(cell.own ?? cell)
  const words = new Map<string, Cell>()
  /** The same words: most cells are none of them, and need no name. */
  const known = new BirthSet()
  const add = (word: Birth, cell: Cell) => {
    known.add(word)
    words.set(nameOf(word), cell)
  }
  for (const cell of own.cells().values()) {
    if (there.has(cell)) continue
    add(wordOf(cell), cell)
  }
  if (!words.size) return
  for (const cell of theirs.cells().values()) {
    const word = wordOf(cell)
    if (!known.has(word)) continue
    const twin = words.get(nameOf(word))!
    cell.own ??= { client: cell.client, clock: cell.clock, isBack: cell.isBack }
    Object.assign(cell, { client: twin.client, clock: twin.clock, isBack: twin.isBack, twin })
    twin.twin = cell
  }
}

/** The births of both are read together. */
function named([own, theirs]: [Copy, Copy], doc: Y.Doc, sheetId: string): [Copy, Copy] {
  let isNamed = false
  const read = (copy: Copy): Copy => ({
    ...copy,
    cells: () => {
      if (!isNamed) {
        isNamed = true
        nameReplacing(own, theirs)
        nameReplacing(theirs, own)
        nameWords(own, theirs, doc, sheetId)
      }
      return copy.cells()
    },
  })
  return [read(own), read(theirs)]
}

/** To be called in `afterTransaction`. Null for a sheet that one of them did not have. */
export function copiesOf(sheet: Sheet, change: Y.Transaction, delivery: Delivery): [Copy, Copy] | null {
  const { doc, beforeState, deleteSet } = change
  const had = Y.decodeStateVector(delivery.stateVector!)
  const isNew = ({ client, clock }: Birth) => clock >= (beforeState.get(client) ?? 0)
  /** Also what was put right on other sheets since the change came in. */
  const isUnsent = (write: Birth) =>
    (write.client === doc.clientID || !isNew(write)) && write.clock >= (had.get(write.client) ?? 0)

  const pickOwn: Pick = last => {
    let item = last ?? null
    while (item && isNew(item.id)) item = item.left
    if (!item || (item.deleted && !Y.isDeleted(deleteSet, item.lastId))) return null
    return { item, id: item.lastId }
  }
  const pickTheirs: Pick = last => {
    let item = last ?? null
    while (item && isUnsent(item.id)) item = item.left
    if (!item) return null
    // One item may carry several writes of its key, one after the other.
    const { client } = item.id
    const id = isUnsent(item.lastId) ? Y.createID(client, had.get(client)! - 1) : item.lastId
    if (!item.deleted) return { item, id }
    return deletedThere(delivery)(id) ? null : { item, id }
  }
  const pickAll: Pick = last => (last && !last.deleted ? { item: last, id: last.lastId } : null)

  const all = allMoves(doc)
  const last = sheet.map._map.get('cells')
  const [own, theirs] = [pickOwn(last)?.item, pickTheirs(last)?.item]
  if (!own || !theirs) return null
  const returned = new Returned(doc, sheet.id)
  const copyIn = (
    ydoc: Y.Doc,
    map: Y.Item,
    pick: Pick,
    isHere: (id: Birth) => boolean,
    isThere: (id: Birth) => boolean,
  ): Copy => {
    const logged = logEntries(ydoc, sheet.id, map).flatMap(entry => pick(entry) ?? [])[0]
    const moves =
      (logged ? contentOf<LoggedMove[]>(logged.item) : []) ??
      // What this device has written over since, it has itself as well.
      mine.moves.filter(move => !isUnsent(toldBy(move)))
    const { fallen, dropped } = outcomeOf(moves)
    const births = new Births(ydoc, sheet.id, change)
    let lastWrite: ((birth: Birth) => Birth | null) | null = null
    let cells: Map<CellKey, Cell> | null = null
    const fell = (write: Birth) => {
      lastWrite ??= births.lastWrites(isHere, moves)
      const last = lastWrite(write)
      // One that has come back since was written anew for that.
      if (fallen.has(last ?? write)) return true
      if (dropped.has(last ?? write)) return false
      return !!last && gaveWay(ydoc, births, write, last, isHere, moves, returned)
    }
    return {
      map,
      moves,
      hasHeard: isHere,
      hasDropped: write => isHere(write) && !fell(write),
      hasLost: write => isHere(write) && fell(write),
      hadKnown: (lost, { client, clock }) => {
        lastWrite ??= births.lastWrites(isHere, moves)
        const own = entryOf(ydoc, lastWrite(lost) ?? lost)
        const known = new BirthSet()
        let at = own && ((own.parent as Y.Map<unknown>)._map.get(own.parentSub!) ?? null)
        for (; at && at !== own; at = at.left)
          if (isHere(at.id))
            for (const seen of seenBefore(ydoc, births, returned, at.lastId, known))
              if (seen.client === client && seen.clock === clock) return true
        return false
      },
      lacks: move => !isHere(toldBy(move)),
      cells: () =>
        (cells ??= readCells(ydoc, map, pick, births, all, isFormula, birth =>
          returned.known(birth, isThere),
        )),
      history: write => {
        lastWrite ??= births.lastWrites(isHere, moves)
        return historyOf(ydoc, births, write, lastWrite)
      },
      lineage: write => lineageOf(ydoc, births, write),
      stands: () => {
        if (ydoc !== doc || map !== last || map !== own) return false
        for (const item of (map.content as Y.ContentType).type._map.values()) {
          const found = pick(item)
          if (item.deleted ? found : !found || !Y.compareIDs(found.id, item.lastId)) return false
          // It may have given way to what came in.
          for (let at: Y.Item | null = item; at; at = at.left) if (isUnsent(at.lastId)) return false
        }
        return true
      },
      hasGaps: () => {
        for (const last of (map.content as Y.ContentType).type._map.values()) {
          let item: Y.Item | null = last
          while (item && !isHere(item.id)) item = item.left
          if (item && !pick(last)) return true
        }
        return false
      },
      fallen: () => fallenOf((map.content as Y.ContentType).type as Y.Map<unknown>, births, moves),
    }
  }
  let formulas: BirthSet | null = null
  /** Tells of an entry that this device has written over, and so lost, whether it has the cell as a formula. */
  const isFormula = (birth: Birth) => {
    formulas ??= bornIn(new Map([...mine.cells()].filter(([, { record }]) => record?.f)))
    return formulas.has(birth)
  }
  const isKnown = (write: Birth) => !isNew(write)
  const isSent = (write: Birth) => !isUnsent(write)
  const mine = copyIn(doc, own, pickOwn, isKnown, isSent)
  if (!delivery.isWhole) return named([mine, copyIn(doc, theirs, pickTheirs, isSent, isKnown)], doc, sheet.id)

  const whole = new Y.Doc()
  for (const update of delivery.updates) Y.applyUpdate(whole, update)
  const map = whole.getMap<Y.Map<unknown>>('sheets').get(sheet.id)?._map.get('cells')
  return map ? named([mine, copyIn(whole, map, pickAll, isSent, isKnown)], doc, sheet.id) : null
}

/**
 * Whether the server's copy can only be read out of all that it has: a map of cells that it knows is gone here, or what
 * stands in one of its cells.
 */
export function lacksCopy(ydoc: Y.Doc, stateVector: Uint8Array): boolean {
  const had = Y.decodeStateVector(stateVector)
  const isUnsent = ({ id }: Y.Item) => id.clock >= (had.get(id.client) ?? 0)
  const covers = (last: Y.Item, isKnown: boolean) => {
    let item = last
    while (item.left && isUnsent(item)) {
      if (!isUnsent(item.left)) return !isKnown || !Y.compareIDs(item.origin, item.left.lastId)
      item = item.left
    }
    return false
  }
  for (const map of ydoc.getMap<Y.Map<unknown>>('sheets').values()) {
    const last = map instanceof Y.Map ? map._map.get('cells') : undefined
    if (!(last?.content instanceof Y.ContentType)) continue
    if (covers(last, false)) return true
    for (const item of last.content.type._map.values()) if (covers(item, true)) return true
  }
  return false
}

/** Whether cells were moved that the server still has in their old places. */
export function hasMoved(ydoc: Y.Doc, stateVector: Uint8Array): boolean {
  const had = Y.decodeStateVector(stateVector)
  const isUnsent = ({ client, clock }: Birth) => clock >= (had.get(client) ?? 0)
  return [...moveLog(ydoc).values()].some(moves => moves.some(move => isUnsent(toldBy(move))))
}
