// Met records: one person adds records under a list while another makes a table, a filter or a total of it. Neither knew of the
// other, so the first device that has both lets the records join, as if they were typed into the list that stands by now.

import * as Y from 'yjs'
import { deliveryOf, unsentTest } from '../../../../../common/sync/delivery'
import { unconfirmedOf } from '../../../lib/unconfirmed'
import { inRange, key, unkey } from '../address'
import { cellIndex } from '../cellIndex'
import { continueColumns } from '../continuing'
import type { Evaluator } from '../evaluator'
import { followFirst, followLast, setRecords } from '../lists/growth'
import { listAt, listHolding } from '../lists/lists'
import { inAllColumns, joinLists, type Reader, tellsEnd } from '../lists/newRecords'
import { recordTest, rowsFrom } from '../lists/recordTest'
import { isSumRow, rangesOf } from '../lists/sums'
import { dataRows, ownsFilter } from '../lists/tables'
import { rewriteEnds } from '../positions'
import type { CellKey, CellPosition, CellRange, CellRecord } from '../records'
import { moveFormula } from '../references'
import { filledIn, isFilled, type StoredCell } from '../regions'
import { changedIn } from '../undo/edits'
import type { Returning, Step } from '../undo/history'
import type { Sheet, Workbook } from '../workbook'
import { Arrival } from './arrival'
import { BegunCells } from './begunCells'
import { type Birth, Births } from './births'
import { linesOf } from './lines'
import { MERGE, traceAll } from './moves'
import { reachOf } from './reach'
import { replacedBy } from './replaced'

type IsMeant = (write: Birth) => boolean

/** Returns how to stop. */
export function watchMetRecords(book: Workbook, calc: Evaluator): () => void {
  const { ydoc } = book
  const begun = new BegunCells()
  const meet = (change: Y.Transaction) => {
    if (change.local) return
    for (const sheet of book.sheets()) begun.note(sheet, change)
    const unconfirmed = unconfirmedOf(ydoc)
    const isOwn: IsMeant = write => unconfirmed.has(write)
    if (![...change.beforeState].some(([client, clock]) => clock > 0 && isOwn({ client, clock: clock - 1 })))
      return
    const arrival = new Arrival(change)
    const isTheirs: IsMeant = ({ client, clock }) => clock >= (change.beforeState.get(client) ?? 0)
    const delivery = deliveryOf(change)
    const hasJoined = !!delivery?.stateVector
    const isUnsent = unsentTest(delivery)
    // Of records that the server has, others may have known. Those that had to make room for theirs they did not.
    const isUnknown: IsMeant = hasJoined ? ({ client, clock }) => isUnsent(Y.createID(client, clock)) : isOwn
    const isKnown: IsMeant = write => !isUnknown(write)
    const changes = ydoc._transactionCleanups
    const putRight = changes.filter(each => each !== change)
    for (const sheet of book.sheets()) {
      const births = new Births(ydoc, sheet.id)
      const bornAt = (item: Y.Item): Birth => {
        const { client, clock } = births.find(item.lastId)
        return { client, clock }
      }
      const changedBy = (all: readonly Y.Transaction[]) =>
        new Set(all.flatMap(each => changedIn(each, sheet.cells)))
      const filled = (keys: Iterable<CellKey>, isNew: (item: Y.Item) => boolean) =>
        [...keys].filter(k => isFilled(sheet.cells.get(k)) && isNew(sheet.cells._map.get(k)!))
      const isTheirRecord = (item: Y.Item) => {
        const before = arrival.before(item)
        const wasFree = !before || !isFilled(arrival.content(before) ?? undefined) || isOwn(bornAt(before))
        return wasFree && isTheirs(bornAt(item))
      }
      const isOwnRecord = (item: Y.Item) => {
        const birth = bornAt(item)
        return isUnknown(birth) && !isFilled(replacedBy(ydoc, birth, null, isKnown)?.before ?? undefined)
      }
      const changed = changedBy(changes)
      const theirs = blocksOf(filled(changed, isTheirRecord))
      joinMet(book, sheet, calc, theirs, isOwn)
      const ownCells = filled(hasJoined ? sheet.cells.keys() : changedBy(putRight), isOwnRecord)
      const own = blocksOf(ownCells)
      joinMet(book, sheet, calc, own, isTheirs)
      const theirCells = filled(changed, item => isTheirs(bornAt(item)))
      joinColumns(book, sheet, calc, begunIn(sheet, new Set(theirCells)), isOwn)
      joinColumns(book, sheet, calc, begunIn(sheet, new Set(ownCells)), isTheirs)
      const writerOf = (item: Y.Item) => {
        const birth = bornAt(item)
        return isTheirs(birth) ? 'theirs' : isOwn(birth) ? 'own' : null
      }
      joinFollowing(book, sheet, calc, arrival, writerOf)
      if (theirs.length) readAlike(book, sheet, [...theirs, ...own])
    }
  }
  ydoc.on('afterTransaction', meet)
  const stop = book.undo.onReturn(returning => meetReturned(book, calc, begun, returning))
  return () => {
    ydoc.off('afterTransaction', meet)
    stop()
  }
}

/** Whether a step has written anything that reads records: a formula, or the range of a list. */
const writesReader = ({ edits }: Step): boolean =>
  edits.some(({ maps }) =>
    maps.some(({ path, writes }) =>
      path[1] === 'cells'
        ? writes.some(({ after }) => !!(after as CellRecord | null)?.f)
        : path[1] === 'tables' || writes.some(({ to }) => path.length === 1 && to === 'filter'),
    ),
  )

/** What undo brings back is as if somebody made it now who knows nothing of the records that have come in since. */
function meetReturned(
  book: Workbook,
  calc: Evaluator,
  begun: BegunCells,
  { step, isSince, isBack }: Returning,
): void {
  for (const { sheetId, move } of step.edits.flatMap(({ moves }) => moves)) {
    const sheet = book.sheet(sheetId)
    if (!sheet || move.kind !== 'shift' || move.axis !== 'rows' || move.count < 0) continue
    joinColumns(book, sheet, calc, linesOf(move).flatMap(rowReader(sheet)).map(keyOf), isSince)
  }
  if (!writesReader(step)) return
  for (const sheet of book.sheets()) {
    const blocks = blocksOf(begunIn(sheet, begun.find(sheet, isSince)))
    if (blocks.length) book.transact(() => joinMet(book, sheet, calc, blocks, isBack))
  }
}

/** Reads what stands in a row. Where the sheet ends is asked once: in the midst of a change that takes as long as the change is large. */
function rowReader(sheet: Sheet): (r: number) => StoredCell[] {
  const { col } = sheet.usedEnd()
  return r =>
    rowsFrom(0, col).flatMap((c): StoredCell[] => {
      const cell = sheet.cell(r, c)
      return cell && isFilled(cell) ? [[r, c, cell]] : []
    })
}

/** The cells of whole records that somebody has begun: nothing was typed in these by anybody else. */
function begunIn(sheet: Sheet, theirs: ReadonlySet<CellKey>): CellKey[] {
  if (!theirs.size) return []
  const rows = new Set([...theirs].map(k => unkey(k)[0]))
  const cellsIn = rowReader(sheet)
  return [...rows].flatMap(r => {
    const records: StoredCell[][] = []
    for (const cell of cellsIn(r)) {
      const last = records.at(-1)
      if (last && last[last.length - 1][1] === cell[1] - 1) last.push(cell)
      else records.push([cell])
    }
    const isBegun = (record: readonly StoredCell[]) => {
      const typed = record.filter(([, , { f }]) => !f)
      return typed.length > 0 && typed.every(([, c]) => theirs.has(key(r, c)))
    }
    return records.filter(isBegun).flatMap(record => record.map(([, c]) => key(r, c)))
  })
}

const keyOf = ([r, c]: StoredCell): CellKey => key(r, c)

/**
 * A formula that somebody has given a column goes through the records of which he did not know: those that another has added among
 * his, or brings back. `isGiven` tells which formulas these are.
 */
function joinColumns(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  records: readonly CellKey[],
  isGiven: IsMeant,
): void {
  if (!records.length) return
  const births = new Births(book.ydoc, sheet.id)
  const cellsIn = rowReader(sheet)
  for (const { top, left, bottom } of blocksOf(records)) {
    const beside = [top - 1, bottom + 1].flatMap(r => (r < 0 ? [] : cellsIn(r)))
    const ofOthers = beside.filter(
      ([r, c, { f }]) => f && isGiven(births.find(sheet.cells._map.get(key(r, c))!.lastId)),
    )
    if (!ofOthers.length) continue
    const list = listAt(book, sheet, calc, top, left).records
    // With what a balance began in the first record, nobody can tell any more.
    const isBegunHere = ([r, c, { f }]: StoredCell) =>
      top === list.top && rangesOf(book, sheet, r, c, f!).some(range => inRange(range, bottom, c))
    const given = ofOthers.filter(cell => !isBegunHere(cell)).map(([, c]) => c)
    if (!given.length) continue
    const { isRecord } = recordTest(book, sheet, inAllColumns(sheet, list))
    const columns = { ...list, left: Math.min(...given), right: Math.max(...given) }
    const isMeant = (c: number) => given.includes(c)
    book.ydoc.transact(() => {
      for (let r = top; r <= bottom; r++) {
        const first = r
        while (r <= bottom && isRecord(r)) r++
        if (r > first) continueColumns(book, sheet, calc, columns, first, r - 1, 2, isMeant)
      }
    }, MERGE)
  }
}

/** Rows that follow each other, with the columns that their cells take. */
function blocksOf(keys: readonly CellKey[]): CellRange[] {
  const blocks: CellRange[] = []
  for (const [r, c] of keys.map(unkey).sort(([a], [b]) => a - b)) {
    const last = blocks.at(-1)
    if (last && r <= last.bottom + 1)
      Object.assign(last, { bottom: r, left: Math.min(last.left, c), right: Math.max(last.right, c) })
    else blocks.push({ top: r, bottom: r, left: c, right: c })
  }
  return blocks
}

/** Whether a list, or what reads one, ends right above the new records. */
const endsAbove = (range: CellRange | undefined, { top, left, right }: CellRange): boolean =>
  !!range &&
  range.top < range.bottom &&
  range.bottom === top - 1 &&
  range.left <= right &&
  range.right >= left

/** Whether what reads a list begins right below the new records. */
const beginsBelow = (range: CellRange, { bottom, left, right }: CellRange): boolean =>
  range.top < range.bottom && range.top === bottom + 1 && range.left <= right && range.right >= left

/** `isList` tells which tables, filters and formulas the writer of the records did not know. */
function joinMet(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  blocks: readonly CellRange[],
  isList: IsMeant,
): void {
  if (!blocks.length) return
  const isMade = (map: Y.Map<any>, k: string) => isList(map._map.get(k)!.lastId)
  const made: (CellRange | undefined)[] = [...(sheet.peek('tables')?.entries() ?? [])]
    .filter(([id]) => isMade(sheet.tables, id))
    .map(([, { range }]) => range)
  const filter = sheet.field('filter')
  if (filter && isMade(sheet.map, 'filter')) made.push(filter.range)
  // The rows above and below each block, as formulas count.
  const rows = blocks.flatMap(({ top, bottom }) => [top, bottom + 2])
  const readers = readersMade(book, sheet, rows, isList)
  for (const written of blocks) {
    const isNewList = made.some(range => endsAbove(range, written))
    const reading = readers.filter(({ ranges }) => ranges.some(range => endsAbove(range, written)))
    const isReadBelow = readers.some(({ ranges }) => ranges.some(range => beginsBelow(range, written)))
    if (!isNewList && !reading.length && !isReadBelow) continue
    const list = isNewList ? null : listHolding(sheet, written.top, written.left)
    const isTold = reading.some(reader => tellsEnd(reader, sheet, written))
    const isReading = (on: Sheet, r: number, c: number) =>
      reading.some(reader => reader.on === on && reader.r === r && reader.c === c)
    // Records that came in the midst of a list are no more than rows that were inserted there.
    const isLast = list?.records.bottom === written.bottom
    const isFirst =
      !!list &&
      isReadBelow &&
      written.top >= list.records.top && // titles that others have changed are above these
      !filledIn(sheet, { ...list.records, bottom: written.top - 1 }).length
    book.ydoc.transact(() => {
      if (isFirst) followFirst(book, sheet, { ...list.records, top: written.bottom + 1 }, written.top)
      if (isLast) followLast(book, sheet, list!, written.top, isReading)
      else if (!list && (isNewList || isTold)) joinLists(book, sheet, calc, written)
      else if (!list && isReadBy(book, sheet, written, write => !isList(write)))
        followLast(book, sheet, listAt(book, sheet, calc, written.top, written.left), written.top, isReading)
    }, MERGE)
  }
}

/**
 * What a record has of all others, as its rank, it has of as many as its neighbours: its writer did not know those that came at
 * the same moment.
 */
function readAlike(book: Workbook, sheet: Sheet, blocks: readonly CellRange[]): void {
  const grown = new Map<CellKey, string>()
  const cells = blocks
    .toSorted((a, b) => a.top - b.top)
    .flatMap(block => filledIn(sheet, block))
    .filter(([, , { f }]) => f)
  const compare = (side: -1 | 1) => {
    for (const [r, c, { f }] of side < 0 ? cells : cells.toReversed()) {
      const beside = key(r + side, c)
      const neighbour = grown.get(beside) ?? sheet.cells.get(beside)?.f
      const alike = neighbour && moveFormula(neighbour, -side, 0)
      if (alike && readsMore(alike, grown.get(key(r, c)) ?? f!, r)) grown.set(key(r, c), alike)
    }
  }
  compare(-1)
  compare(1)
  if (!grown.size) return
  const follow = (formula: string, here: Sheet | null, at?: CellPosition) => {
    const next = here === sheet && at && grown.get(key(at.r, at.c))
    return next && readsMore(next, formula, at.r) ? next : formula
  }
  book.ydoc.transact(() => rewriteEnds(book, follow), MERGE)
}

/** Whether a formula of row `r` is another one, but for ends with a $ that are further down. */
function readsMore(formula: string, before: string, r: number): boolean {
  const [next, last] = [formula, before].map(reachOf)
  if (formula === before || next.shape !== last.shape) return false
  return next.ends.every(({ bottom, right, isFixed }, i) => {
    const end = last.ends[i]
    const isFurther = isFixed && end.isFixed && end.bottom >= r && bottom > end.bottom
    return right === end.right && (bottom === end.bottom || isFurther)
  })
}

/**
 * Both may have let the same table or filter grow, each by his own records, or one has taken his back. Only one of the two ends stands
 * then: the list takes in the new records that follow it, and those that it had, also below rows that are empty by now. What one of
 * them has left out of it, as a note or a row that the filter of an opened file does not cover, stays out.
 */
function joinFollowing(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  arrival: Arrival,
  writerOf: (item: Y.Item) => 'own' | 'theirs' | null,
): void {
  const lists = [...(sheet.peek('tables')?.keys() ?? [])].map(id => sheet.tables._map.get(id)!)
  if (sheet.field('filter')) lists.push(sheet.map._map.get('filter')!)
  for (const item of lists) {
    const rangeOf = (each: Y.Item | null) => arrival.content<{ range: CellRange }>(each)?.range
    const { left, right, bottom } = rangeOf(item)!
    const former = arrival.before(item)
    const had = rangeOf(former)?.bottom ?? bottom
    const list = listHolding(sheet, bottom, left)
    if (!list) continue
    const isTotals = (r: number) => isSumRow(book, sheet, calc, list.records, r)
    // Of a table with totals, these are the last row.
    const hasTotals = !!list.table?.[1].totals
    if (hasTotals && isTotals(bottom)) continue
    const moved = arrival.movedOn(sheet) ?? []
    // An end that others had set may have cut off records of this user.
    const isOwnEnd = former === item || (!!former && writerOf(former) === 'own')
    const stoodBelow = (r: number) => {
      const before = isOwnEnd ? traceAll(moved, key(r, left)) : null
      return before !== null && unkey(before)[0] > had
    }
    const test = list.table ? null : recordTest(book, sheet, inAllColumns(sheet, list.records))
    let last = hasTotals ? bottom - 1 : bottom
    let r = last + 1
    for (; !isTotals(r); r++) {
      const items = filledIn(sheet, { top: r, bottom: r, left, right }).map(
        ([, c]) => sheet.cells._map.get(key(r, c))!,
      )
      const isNext = r === last + 1 || (r <= had && !items.some(({ id }) => arrival.isNew(id)))
      const writers = items.map(writerOf)
      if (!isNext || writers.includes(null) || (writers.includes('own') && stoodBelow(r))) break
      if (items.length && test && !test.isRecord(r)) break
      if (items.length) last = r
      else if (r > had) break
    }
    if (hasTotals && !isTotals(r)) continue
    // The formulas of each record come from its writer, and go with it.
    if (last > list.records.bottom) book.ydoc.transact(() => setRecords(book, sheet, list, last), MERGE)
  }
  endFilter(book, sheet)
}

/** A table and its filter may each have come from another writer: the filter ends with the records, above the totals. */
function endFilter(book: Workbook, sheet: Sheet): void {
  const filter = sheet.field('filter')
  const table = [...(sheet.peek('tables')?.values() ?? [])].find(({ range }) => ownsFilter(sheet, range))
  if (!filter || !table?.totals) return
  const range = { ...filter.range, bottom: dataRows(table).bottom }
  if (range.bottom !== filter.range.bottom)
    book.ydoc.transact(() => book.setSheet(sheet.id, { filter: { ...filter, range } }), MERGE)
}

/** Whether such formulas know records as the last ones of a list. */
const isReadBy = (book: Workbook, sheet: Sheet, written: CellRange, isMeant: IsMeant): boolean =>
  readersMade(book, sheet, [written.bottom + 1], isMeant).some(
    reader =>
      reader.ranges.some(({ top, bottom }) => top < written.top && bottom === written.bottom) &&
      tellsEnd(reader, sheet, written),
  )

/** Such formulas on all sheets. They name one of the rows, by its number. */
function readersMade(book: Workbook, sheet: Sheet, rows: readonly number[], isList: IsMeant): Reader[] {
  const found: Reader[] = []
  const isNear = new RegExp(`(?<!\\d)(?:${rows.join('|')})(?!\\d)`)
  for (const on of book.sheets()) {
    const births = new Births(book.ydoc, on.id)
    cellIndex(on.cells).forEach(({ f }, r, c) => {
      if (f && isNear.test(f) && isList(births.find(on.cells._map.get(key(r, c))!.lastId)))
        found.push({ on, r, c, f, ranges: rangesOf(book, sheet, r, c, f, on) })
    })
  }
  return found
}
