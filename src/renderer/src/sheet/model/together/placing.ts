// Placing: of two copies of a sheet one stands, and what is new in the other goes where its record stands now. First all of
// it is planned, then it is written.

import { inRange, key, unkey } from '../address'
import { isOutput } from '../outputs'
import { sameValue } from '../plain'
import { type CellKey, type CellRange, type CellRecord, MAX_COLS, MAX_ROWS } from '../records'
import { type FormulaReference, moveFormula, rewriteRefs } from '../references'
import { currentRegion, filledIn, isFilled, type StoredCell } from '../regions'
import type { Axis } from '../shift'
import { type MovedBlock, placeIn } from '../undo/movedBlocks'
import type { Sheet, Workbook } from '../workbook'
import type { Alignment } from './alignedCuts'
import { continueFormulas, formulasOfRows, isTotalAbove, oneCellTest } from './begunRecords'
import { columnsOf } from './besideLists'
import { type Birth, Births, nameOf } from './births'
import { bringBack, type Gone, type GoneWith } from './bringingBack'
import { blockMoved, carried, withNames } from './carried'
import { settleCell } from './contested'
import type { Cell } from './copies'
import { besideAside, type CutMoves, carriedAlong, isEmptyLine } from './cutRecords'
import type { Earlier } from './earlier'
import type { GaveWay } from './givingWay'
import { unheardTest } from './heard'
import { deletedBefore } from './lineage'
import type { Columns } from './lines'
import { isListed, isOfColumn, listFinder, newRows, remarkColumn } from './listRows'
import type { MadeAgain } from './makingAgain'
import {
  followAll,
  forward,
  inverse,
  logForOthers,
  MERGE,
  type Move,
  movingOthers,
  type OrderMove,
  touches,
  traceAll,
} from './moves'
import { recordPlaces } from './recordPlaces'
import { isOwnContent } from './replaced'
import { Returned } from './returned'
import { type Placed, rehome, type Writes, writeCells } from './settling'
import { toldRecordTest } from './toldRecords'
import { writtenOverTest } from './writtenOver'

/** A cell whose formula may name others of this sheet. */
export interface Naming {
  on: Sheet
  k: CellKey
}

export interface News {
  /** Whether this device's copy stands, and takes over what is new on the server. */
  isOwnStanding: boolean
  /** Whether nothing was moved: then all stands where it stood. */
  isStill: boolean
  standing: ReadonlyMap<CellKey, Cell>
  other: ReadonlyMap<CellKey, Cell>
  /** What had led to the other copy. */
  moves: readonly Move[]
  /** How the other copy leads to what stands, and what was done to the standing one since. */
  made: MadeAgain
  /** Where cells that either side has cut belong. */
  aligned: Pick<Alignment, 'homes' | 'besides' | 'written'> | null
  /** What went elsewhere from the other copy to the one that stands. */
  cuts: CutMoves
  /** Of the other copy: what the standing one never had. */
  isFresh: (cell: Cell) => boolean
  /** Formulas on other sheets that were written beside the other copy: they may name its cells. */
  elsewhere: () => Naming[]
  /** Of the standing copy: what the other one never had. */
  isOnlyHere: (cell: Cell) => boolean
  earlier: Earlier
  /** Where cells of the server stood that this device had emptied or written over. */
  emptied: ReadonlyMap<string, CellKey>
}

/** A cell of the copy that stands. It is new when the other copy has it nowhere. */
interface Standing {
  cell: Cell
  isNew: boolean
}

/** A new cell of the other copy, where the moves lead it, and what stands there. */
interface NewCell {
  k: CellKey
  cell: Cell
  placed: Placed
  to: CellKey | null
  there?: Standing
}

const isOfColumns = (move: Move) => move.kind === 'shift' && move.axis === 'cols'

const withOne = ({ left, right }: Columns, c: number): Columns => ({
  left: Math.min(left, c),
  right: Math.max(right, c),
})

/**
 * Moves that take a cell along which has no place of its own yet: it goes as the one beside it, in the columns of that one's list.
 * `isBegun` tells of which moves it has none.
 */
function withColumn(
  path: readonly Move[],
  k: CellKey,
  besides: CellKey,
  isBegun: (move: number) => boolean,
): Move[] {
  let at: CellKey | null = k
  let beside: CellKey | null = besides
  const taking = (move: Move): Move => {
    if (at === null || beside === null) return move
    const [, c] = unkey(at)
    if (move.kind === 'order')
      return touches(move, beside) ? { ...move, range: { ...move.range, ...withOne(move.range, c) } } : move
    const list = move.beside
    if (!list || !isListed(list, unkey(beside)[1])) return move
    return { ...move, beside: { ...list, ...withOne(list, c) } }
  }
  return path.map((move, i) => {
    const next = isBegun(i) ? taking(move) : move
    at &&= forward(next, at)
    beside &&= forward(move, beside)
    return next
  })
}

/** Whether a new formula came with the one above: then its column was given it, and not a record. */
function cameWithAbove(
  k: CellKey,
  formulaAt: (k: CellKey) => string | undefined,
  isNew: (above: CellKey) => boolean,
): boolean {
  const [r, c] = unkey(k)
  const f = formulaAt(k)
  return !!f && r > 0 && formulaAt(key(r - 1, c)) === moveFormula(f, -1, 0) && isNew(key(r - 1, c))
}

class Plan {
  /** Into free cells, and into those that both wrote. */
  readonly writes: Writes = new Map()
  /** Formulas among them that only the other copy has: they name its cells as these stood there. */
  readonly formulas: CellKey[] = []
  /** Records that get a row of their own, each with the place of that row, and the columns of their list. */
  readonly apart: [at: number, records: Map<CellKey, Placed>, list: Columns | null][] = []
  /** What stood in rows or columns that are gone, as the other copy has it. */
  readonly homeless = new Map<CellKey, Placed>()
  /** Whether some of that belongs into such a row: others have deleted a column of the record. */
  isOfApart = false
  /** What this device has brought along, and gave way here to what others wrote. */
  readonly overruled: GaveWay[] = []
  /** What met something else in its cell, and has gone unless it stands. */
  readonly met: Birth[] = []
  /** What this device wrote beside records, and went with them. */
  readonly along: MovedBlock[] = []
  /** The same in records that others have deleted meanwhile. */
  readonly orphaned: [CellKey, Cell][] = []
  #places: ReadonlyMap<string, CellKey> | undefined
  #returned: Returned | undefined
  #isReplacedWord: ReturnType<typeof writtenOverTest> | undefined
  /** What only the standing copy has, by what it was before anybody brought it back. */
  #returnedHere: ReadonlyMap<string, CellKey> | undefined
  /** By column of the other copy. */
  readonly #lists = new Map<number, string>()
  #isOneCell: ReturnType<typeof oneCellTest> | undefined
  #isOfRecord: ReturnType<typeof toldRecordTest> | undefined
  readonly #listAt: ReturnType<typeof listFinder>
  readonly #knownLists = new Map<CellRange, boolean>()
  /** Columns in which the other copy has something that is no news. */
  readonly #knownColumns = new Set<number>()
  /** Those in which it has something new. */
  readonly #begunColumns = new Set<number>()
  #rewrittenCells: { columns: ReadonlySet<number>; cells: ReadonlySet<CellKey> } | undefined
  /** By column of the other copy. */
  readonly #begunLists = new Map<number, ReadonlySet<number>>()

  constructor(
    private readonly book: Workbook,
    private readonly sheet: Sheet,
    private readonly news: News,
  ) {
    const fresh = new Map<number, [CellKey, Cell][]>()
    for (const [k, cell] of news.other) {
      const [r, c] = unkey(k)
      if (!news.isFresh(cell)) {
        const record = cell.record ?? news.earlier.deleted(cell)
        if (record && isFilled(record)) this.#knownColumns.add(c)
      } else if (!cell.record) {
        // Written over here, or long deleted: nobody has its contents any more.
      } else {
        this.#begunColumns.add(c)
        if (fresh.has(r)) fresh.get(r)!.push([k, cell])
        else fresh.set(r, [[k, cell]])
      }
    }
    const records = [...fresh]
      .sort(([a], [b]) => a - b)
      .map(([, cells]) => cells.map(([k, cell]) => this.#newCell(k, cell)))
    const isWord = ({ to, cell }: NewCell) => to !== null && isFilled(cell.record!)
    this.#listAt = listFinder(
      sheet,
      records.flatMap(record => record.filter(isWord).map(({ to }) => to!)),
    )
    for (const record of records) this.#addRecord(record)
  }

  /**
   * Whoever wrote in a row or column that this device had deleted has all of it back: a figure alone would say nothing. Answers
   * what stood there, where the others' moves leave it.
   */
  goneWith: GoneWith = i => {
    const { isOwnStanding, earlier, made, other } = this.news
    const path = made.path ?? []
    const deletion = path[i]?.kind === 'shift' ? path[i].deletion : undefined
    if (!isOwnStanding || !deletion) return []
    const met = made.met.get(deletion) ?? []
    return earlier.goneWith(this.sheet, deletion).flatMap(({ k, record, birth }): Gone[] => {
      const at = followAll(met, k)
      const there = at === null ? null : traceAll(path.slice(0, i), at)
      if (at === null || (earlier.isDropped(birth) && !(there !== null && other.has(there)))) return []
      const now = withNames(carried(record, met, this.sheet, this.sheet, k)!, this.sheet, made.shared)
      return [{ k: at, value: now, was: birth }]
    })
  }

  #addRecord(news: readonly NewCell[]): void {
    const { path } = this.news.made
    const begun = this.#listsBegun(news)
    /** By the columns in which they stand now. */
    const own = new Map<number, Placed>()
    let [at] = unkey(news[0].k)
    for (const one of news) {
      const { k, cell, placed } = one
      if (one.to === null && path) {
        // A look alone needs no row, nor does a formula of its column that only reaches further by now.
        if (
          this.news.isOwnStanding
            ? !isFilled(cell.record!) || !news.some(this.#isWritten)
            : !this.news.earlier.isWork(cell)
        )
          continue
        // A record that is new as a whole gets a row; a word alone would stand in an empty one.
        if (this.news.isOwnStanding || !this.#isOfKnown(news)) {
          this.homeless.set(k, { record: cell.record!, birth: cell })
          if (!this.news.isOwnStanding) this.#bringFormulas(k)
        } else this.orphaned.push([k, cell])
        continue
      }
      let { to, there } = one
      if (to !== null && !this.#isFree(to, there)) {
        to = this.#besideRecord(k)
        there = this.#thereAt(to)
      }
      if (to !== null) [at] = unkey(to)
      const isBegun = to !== null && begun.some(list => isListed(list, unkey(to)[1]))
      if (to !== null && !isBegun && this.#isFree(to, there)) this.#write(to, there, one)
      else {
        let [, c] = unkey(to ?? k)
        while (own.has(c)) c++
        own.set(c, placed)
        // The record that stands there has the new formula of its column, too.
        if (isBegun && !there && this.#isGiven(one)) this.writes.set(to!, { ...placed, birth: null })
      }
    }
    this.isOfApart ||= own.size > 0 && news.some(({ k }) => this.homeless.has(k))
    const inRow = [...own].map(([c, placed]): [CellKey, Placed] => [key(at, c), placed])
    if (!own.size) return
    const list = this.#withRemarks(inRow[0][0], this.#listOf(inRow[0][0], news), news)
    const isWhole = !!list && inRow.every(([k]) => isListed(list, unkey(k)[1]))
    this.apart.push([at, new Map(inRow), isWhole ? list : null])
  }

  /** The columns of the list around a cell, with what was begun right beside it: that belongs to its record. */
  #listOf(k: CellKey, news: readonly NewCell[]): Columns | null {
    const range = this.#listAt(k)
    const list = range && { left: range.left, right: range.right }
    const columns = new Set(news.flatMap(({ to }) => (to === null ? [] : unkey(to)[1])))
    while (list && columns.has(list.right + 1)) list.right++
    while (list && columns.has(list.left - 1)) list.left--
    return list
  }

  /** The same with the remarks that either side has written on its record behind an empty column: they go with that. */
  #withRemarks(k: CellKey, list: Columns | null, news: readonly NewCell[]): Columns | null {
    const range = list && this.#listAt(k)
    if (!range) return list
    const [r] = unkey(k)
    const isNew = (c: number) =>
      news.some(({ to }) => to !== null && unkey(to)[1] === c) || !!this.#thereAt(key(r, c))?.isNew
    const [before, behind] = ([-1, 1] as const).map(side => {
      const c = remarkColumn(this.sheet, { ...range, ...list }, side)
      return c !== null && isNew(c) && !isNew(c + side) ? c : null
    })
    return { left: before ?? list.left, right: behind ?? list.right }
  }

  /**
   * The lists of which both sides have begun a record in this row; null stands for all of it. A first word in a free row of a list
   * claims the row, and elsewhere its cell alone.
   */
  #listsBegun(news: readonly NewCell[]): (Columns | null)[] {
    const lists: (Columns | null)[] = []
    const [r] = unkey(news[0].k)
    const { isOwnStanding } = this.news
    const isClaimed = (k: CellKey) => {
      const there = this.#thereAt(k)
      return !!there?.isNew && this.#isFirstWord(there.cell, there.cell.record, isOwnStanding)
    }
    const shared = news.filter(one => this.#isShared(one)).map(({ to }) => unkey(to!)[1])
    for (const { to, cell, placed } of news) {
      if (to === null || !this.#isFirstWord(cell, placed.record, !isOwnStanding)) continue
      const [row, c] = unkey(to)
      if (lists.some(list => isListed(list, c)) || isOutput(this.book, this.sheet, to)) continue
      const list = this.#listOf(to, news)
      if (shared.some(col => isListed(list, col)) || this.#isKnownIn(r, list)) continue
      const { left, right } = list && this.#isInKnownList(to) ? list : { left: c, right: c }
      const cells = Array.from({ length: right - left + 1 }, (_, i) => key(row, left + i))
      if (cells.some(isClaimed) && !this.#isOneRecord(news, cells))
        lists.push(this.#withRemarks(to, list, news))
    }
    return lists
  }

  /** Whether both sides have given the records above the same total. */
  #isOneTotal(news: readonly NewCell[], cells: readonly CellKey[]): boolean {
    const totals = news.filter(
      ({ to, placed: { record } }) =>
        to !== null && cells.includes(to) && isTotalAbove(this.book, this.sheet, unkey(to)[0], to, record),
    )
    return (
      totals.length > 0 && totals.every(({ to, placed }) => this.sheet.cells.get(to!)?.f === placed.record.f)
    )
  }

  /** Whether one side has written in the record that the other one has taken back, and repeated. */
  #isOneRecord(news: readonly NewCell[], cells: readonly CellKey[]): boolean {
    if (this.#isOneTotal(news, cells)) return true
    this.#isOfRecord ??= toldRecordTest(this.book.ydoc, this.sheet)
    const here = news.map(({ cell }) => cell.own ?? cell)
    const there = cells.flatMap(k => {
      const standing = this.#thereAt(k)
      return standing?.isNew ? (standing.cell.own ?? standing.cell) : []
    })
    return (
      here.some(word => this.#isOfRecord!(word, there)) || there.some(word => this.#isOfRecord!(word, here))
    )
  }

  /** Whether a new cell was free before. */
  #isFirstWord(cell: Cell, record: CellRecord | null, isOwn: boolean): boolean {
    if (cell.isBack || !record || !isFilled(record)) return false
    return !isOwn || !isFilled(this.news.earlier.before(cell) ?? undefined)
  }

  /** Whether there is a list around a cell without what either side has added. */
  #isInKnownList(k: CellKey): boolean {
    const list = this.#listAt(k)
    if (!list) return false
    const { top, bottom, left, right } = list
    let isKnown = this.#knownLists.get(list)
    for (let r = top; r <= bottom && isKnown === undefined; r++)
      for (let c = left; c <= right; c++) {
        const there = this.#thereAt(key(r, c))
        if (there && !there.isNew && isFilled(there.cell.record ?? undefined)) isKnown = true
      }
    this.#knownLists.set(list, !!isKnown)
    return !!isKnown
  }

  /** Whether a row of the other copy has something of a record in this list that both sides have known. */
  #isKnownIn(r: number, list: Columns | null): boolean {
    const moves = (this.news.made.path ?? []).filter(isOfColumns)
    return this.#knownIn(r).some(cell => {
      const to = followAll(moves, key(0, cell[1]))
      return to !== null && isListed(list, unkey(to)[1]) && !this.#isOfColumn(cell)
    })
  }

  /** Whether new cells are of a record that the standing copy has, too. */
  #isOfKnown(news: readonly NewCell[]): boolean {
    const records = new Set(news.map(({ k }) => this.#recordOf(k)))
    return this.#knownIn(unkey(news[0].k)[0]).some(
      cell => records.has(this.#recordOf(key(cell[0], cell[1]))) && !this.#isOfColumn(cell),
    )
  }

  /** What both sides have known in a row of the other copy. */
  #knownIn(r: number): StoredCell[] {
    return [...this.#knownColumns].flatMap((c): StoredCell[] => {
      const cell = this.news.other.get(key(r, c))
      const record = cell && !this.news.isFresh(cell) && this.#recordAt(r, c)
      return record && isFilled(record) ? [[r, c, record]] : []
    })
  }

  /** What stood in the other copy. */
  #recordAt = (r: number, c: number): CellRecord | null | undefined => {
    const cell = this.news.other.get(key(r, c))
    return cell && (cell.record ?? this.news.earlier.deleted(cell))
  }

  #isOfColumn(cell: StoredCell): boolean {
    return isOfColumn(this.book, this.sheet, cell, this.#recordAt)
  }

  /** Whether somebody has written a new cell in its record, and not in all of the column. */
  #isWritten = ({ k, cell: { record } }: NewCell): boolean =>
    isFilled(record!) && !this.#isOfColumn([...unkey(k), record!])

  /** A record that was begun in a deleted row has that back with the formulas of its columns. */
  #bringFormulas(k: CellKey): void {
    for (const cell of this.#knownIn(unkey(k)[0])) {
      const [r, c, record] = cell
      const at = key(r, c)
      const isIts = this.#recordOf(at) === this.#recordOf(k) && !this.homeless.has(at)
      if (isIts && followAll(this.news.made.path ?? [], at) === null && this.#isOfColumn(cell))
        this.homeless.set(at, { record, birth: null, isBack: true })
    }
  }

  /** Whether a new formula was given to its column, and not to a record. */
  #isGiven({ k, cell: { record } }: NewCell): boolean {
    const { other, isFresh } = this.news
    const isNew = (above: CellKey) => isFresh(other.get(above)!)
    return cameWithAbove(k, at => other.get(at)?.record?.f, isNew) && this.#isOfColumn([...unkey(k), record!])
  }

  #newCell(k: CellKey, cell: Cell): NewCell {
    const { isStill, isOwnStanding, earlier, emptied, cuts, aligned, made } = this.news
    const replaced = isOwnStanding ? null : earlier.replacedBy(cell)
    const before = replaced && emptied.get(nameOf(replaced.by))
    const home = aligned?.homes.get(cell)
    const known = isStill
      ? k
      : ((home && followAll(made.again, home)) ?? this.#inRecord(k, cell) ?? this.#returnedTo(cell) ?? before)
    const to = known ?? this.#withColumn(k) ?? this.#goes(k) ?? this.#stoodAt(cell)
    const path = this.#pathOf(k)
    const isCut = !!placeIn(cuts[0], this.sheet.id, k)
    const hasMovedAway = !isCut && cell.record?.f && to !== null && followAll(path, k) === null
    const written = aligned?.written.get(cell)
    const record = written
      ? carried(cell.record, made.again, this.sheet, this.sheet, written)!
      : hasMovedAway
        ? this.#carriedAway(cell.record!, path, unkey(k)[0], unkey(to)[0])
        : carriedAlong(this.book, this.sheet, this.sheet, k, cell.record, path, cuts)!
    if (!isOwnStanding && to !== null) this.#goAlong(followAll(this.news.made.path ?? [], k), to)
    return { k, cell, placed: { record, birth: cell }, to, there: this.#thereAt(to) }
  }

  /** The steps of this device find the cell where it stands. */
  #goAlong(from: CellKey | null, to: CellKey): void {
    if (from === null || from === to || this.news.cuts[0].length) return
    const [[r, c], [row, col]] = [from, to].map(unkey)
    const { id } = this.sheet
    this.along.push({
      from: id,
      to: id,
      range: { top: r, bottom: r, left: c, right: c },
      rows: row - r,
      cols: col - c,
    })
  }

  /** Where the cell stood over which others have written: its row may have gone here and come back. */
  #stoodAt(cell: Cell): CellKey | null {
    const { isOwnStanding, made } = this.news
    // What was brought back came with its own row, and took nobody's place.
    const place = isOwnStanding && !cell.isBack && this.#writtenOver(cell)
    return place ? followAll(made.again, place) : null
  }

  /** Where a word stands that both sides have brought back. */
  #returnedTo(cell: Cell): CellKey | null {
    const { standing, isOnlyHere, made } = this.news
    this.#returned ??= new Returned(this.book.ydoc, this.sheet.id)
    if (!this.#returned.before(cell.own ?? cell)) return null
    const nameAs = (each: Cell) => nameOf(this.#returned!.known(each.own ?? each, () => false))
    this.#returnedHere ??= new Map(
      [...standing].flatMap(([k, each]): [string, CellKey][] =>
        isOnlyHere(each) ? [[nameAs(each), k]] : [],
      ),
    )
    const k = this.#returnedHere.get(nameAs(cell))
    return k === undefined ? null : followAll(made.again, k)
  }

  /** Where a cell stands that was cut into another column. */
  #inRecord(k: CellKey, cell: Cell): CellKey | null {
    const { aligned, made } = this.news
    const record = aligned?.besides.get(cell)
    const at =
      record === undefined
        ? null
        : followAll(
            made.again.filter(move => !isOfColumns(move)),
            record,
          )
    const there = followAll((made.path ?? []).filter(isOfColumns), key(0, unkey(k)[1]))
    return at === null || there === null ? null : key(unkey(at)[0], unkey(there)[1])
  }

  /** Where its column went, if somebody has cut and pasted that. */
  #withColumn(k: CellKey): CellKey | null {
    const { cuts, made } = this.news
    const [aside, landing] = cuts.map(blocks => blocks.filter(({ axis }) => axis === 'cols'))
    const { id } = this.sheet
    const from = placeIn(aside, id, k)
    const there = from && followAll(besideAside(made.path ?? [], aside), from.k)
    return there && (placeIn(landing, id, there)?.k ?? there)
  }

  /** The cell of this device over which others have written this one. */
  #writtenOver(cell: Cell): CellKey | null {
    const { earlier, emptied } = this.news
    for (const birth of emptied.size ? earlier.history(cell) : []) {
      const place = emptied.get(nameOf(birth))
      if (place) return place
    }
    return null
  }

  /** Inserted and deleted rows leave each record whole, so it tells more than the moves; sorted ones may not. */
  #goes(k: CellKey): CellKey | null {
    const { path } = this.news.made
    if (!path) return this.#besideRecord(k)
    const to = followAll(this.#pathOf(k), k)
    const isWhole = path.every(move => move.kind === 'shift' && move.axis === 'rows')
    if (to === null) return this.#movedAway(path, k)
    // A row that others have brought back may stand here already: then the moves lead to an empty one.
    const isTold = !isWhole && !isEmptyLine(this.sheet, 'rows', unkey(to)[0])
    return isTold ? to : (this.#besideRecord(k) ?? to)
  }

  /**
   * The moves as they are for a cell. What stands beside a list stays where it is when that is put in order. A column that was
   * begun right at the list is of it, and goes with the records: whoever put them in order meanwhile could not take it along. So do
   * remarks that were begun behind an empty column.
   */
  #pathOf(k: CellKey): readonly Move[] {
    const path = this.news.made.path ?? []
    const [r, c] = unkey(k)
    const begun = this.#begunFor(c)
    if (!begun.size) return path
    const { other } = this.news
    return [-1, 1].reduce((moves, step) => {
      let at = c + step
      // Its own record tells nothing of a column: it may be new, or have nothing there.
      while (this.#isLed(at)) at += step
      const isRemark = at === c + step && this.#isBehindGap(k, step)
      if (isRemark) at += step
      if (!other.has(key(r, at)) && !this.#isKnownColumn(at)) return moves
      const along = withColumn(moves, k, key(r, at), i => begun.has(i))
      // Who had put them in order with remarks of his own there has left those behind.
      return isRemark && this.#thereAt(followAll(along, k))?.isNew !== undefined ? moves : along
    }, path)
  }

  /** The column that tells of which list a column is: the next one where that is led, or that one itself. */
  #attachedTo(c: number): number {
    if (!this.#isLed(c)) return c
    const ends = [-1, 1].map(step => {
      let at = c + step
      while (this.#isLed(at)) at += step
      return at
    })
    return ends.find(at => this.#isKnownColumn(at)) ?? c
  }

  /** Whether a column has something, but was missing when a list was sorted: it goes as the one beside it. */
  #isLed(c: number): boolean {
    return (this.#begunColumns.has(c) || this.#isKnownColumn(c)) && this.#begunFor(c).size > 0
  }

  /**
   * The moves of sorted lists in whose rows a column of the other copy had nothing yet that both sides have known, or that came
   * when it was deleted.
   */
  #begunFor(c: number): ReadonlySet<number> {
    const known = this.#begunLists.get(c)
    if (known) return known
    const path = this.news.made.path ?? []
    const isBegun = (move: Move, i: number) => {
      if (!columnsOf(move)) return false
      const before = path.slice(0, i)
      const column = followAll(before.filter(isOfColumns), key(0, c))
      if (!this.#isKnownColumn(c) || column === null) return true
      if (move.kind !== 'order') return false
      const rows = Array.from(
        { length: move.range.bottom - move.range.top + 1 },
        (_, n) => move.range.top + n,
      )
      return !rows.some(r => {
        const k = traceAll(before, key(r, unkey(column)[1]))
        return k !== null && this.#isKnown(k)
      })
    }
    const begun = new Set(path.flatMap((move, i) => (isBegun(move, i) ? [i] : [])))
    this.#begunLists.set(c, begun)
    return begun
  }

  /** Whether a word of the other copy has an empty column on both sides, as a remark beside a list has. */
  #isBehindGap(k: CellKey, step: number): boolean {
    const [r, c] = unkey(k)
    return [-1, 0, 1].every(by => [c - step, c + step].every(col => !this.news.other.has(key(r + by, col))))
  }

  /** Whether a column of the other copy had something that both sides have known, though both may have written over it. */
  #isKnownColumn(c: number): boolean {
    return this.#knownColumns.has(c) || this.#rewritten.columns.has(c)
  }

  /** The same of a single cell. */
  #isKnown(k: CellKey): boolean {
    const cell = this.news.other.get(k)
    const record = cell && !this.news.isFresh(cell) && this.#recordAt(...unkey(k))
    return (!!record && isFilled(record)) || this.#rewritten.cells.has(k)
  }

  /** Where one side has written over something, in the other copy. */
  get #rewritten(): { columns: ReadonlySet<number>; cells: ReadonlySet<CellKey> } {
    if (!this.#rewrittenCells) {
      const { other, standing, emptied, earlier, made } = this.news
      const isRewritten = ([, cell]: [CellKey, Cell]) => isFilled(earlier.before(cell) ?? undefined)
      const path = made.path ?? []
      const columns = path.filter(isOfColumns)
      const there = [...[...standing].filter(isRewritten).map(([k]) => k), ...emptied.values()]
      const here = [...other].filter(isRewritten).map(([k]) => k)
      const all = [...here, ...there.flatMap(k => traceAll(columns, k) ?? [])]
      this.#rewrittenCells = {
        columns: new Set(all.map(k => unkey(k)[1])),
        cells: new Set([...here, ...there.flatMap(k => traceAll(path, k) ?? [])]),
      }
    }
    return this.#rewrittenCells
  }

  /** Of a record that was cut and pasted elsewhere before its row was deleted: its columns stand there as they did. */
  #movedAway(path: readonly Move[], k: CellKey): CellKey | null {
    return followAll(path.filter(isOfColumns), k) === null ? null : this.#besideRecord(k)
  }

  /** Its formula names cells of the record where they stand now. For the deletion of their old row they are put aside. */
  #carriedAway(record: CellRecord, path: readonly Move[], from: number, to: number): CellRecord {
    const { sheet } = this
    const aside =
      MAX_ROWS - 1 - path.reduce((sum, move) => sum + (move.kind === 'shift' ? Math.abs(move.count) : 0), 0)
    const moved = (each: CellRecord, row: number, next: number) => {
      const block = { top: row, bottom: row, left: 0, right: MAX_COLS - 1 }
      const move = { from: sheet.name, to: sheet.name, block, rows: next - row, cols: 0 }
      return blockMoved(each, [sheet, sheet], move, sheet)
    }
    const at = key(aside, 0)
    const later = carried(moved(record, from, aside), path, sheet, sheet, at)!
    return moved(later, unkey(followAll(path, at) ?? at)[0], to)
  }

  /** A row that goes through a sorted list has one record there, and another one beside it. */
  #recordOf(k: CellKey): string {
    const [r, c] = unkey(k)
    let list = this.#lists.get(c)
    if (list === undefined) this.#lists.set(c, (list = this.#listsWith(c)))
    return `${r} ${list}`
  }

  /** Tells of each list that either side has sorted whether a column of the other copy is one of it. */
  #listsWith(column: number): string {
    const { path, again } = this.news.made
    let c = this.#attachedTo(column)
    return [...(path ?? []), ...again.toReversed().map(inverse)]
      .map(move => {
        const list = columnsOf(move)
        const isIn = list ? Number(isListed(list, c)) : ''
        if (isOfColumns(move)) c = unkey(forward(move, key(0, c)) ?? key(0, c))[1]
        return isIn
      })
      .join('')
  }

  /** Where most of its record stands, whatever the moves say. */
  #besideRecord(k: CellKey): CellKey | null {
    const { other, standing, made, aligned } = this.news
    const [, c] = unkey(k)
    if (!this.#places) {
      const all = [...other].map(([at, cell]) => [this.#recordOf(at), cell] as const)
      // A cell that either side has cut tells nothing of the rest of its record, unless all of that was.
      const own = all.filter(([, cell]) => !cell.own && !aligned?.homes.has(cell))
      this.#places = new Map([...recordPlaces(all, standing), ...recordPlaces(own, standing)])
    }
    const place = this.#places.get(this.#recordOf(k))
    if (place === undefined) return null
    if (!made.path) return followAll(made.again, key(unkey(place)[0], c))
    // The column has its own place, and may be a new one.
    const [rows, cols] = [made.again.filter(move => !isOfColumns(move)), made.path.filter(isOfColumns)]
    const at = followAll(made.again, place) ?? followAll(rows, place)
    const beside = followAll(cols, key(0, c))
    return at === null || beside === null ? null : key(unkey(at)[0], unkey(beside)[1])
  }

  #thereAt(to: CellKey | null): Standing | undefined {
    const { made, standing, isOnlyHere } = this.news
    const k = to === null ? null : traceAll(made.again, to)
    const cell = k === null ? undefined : standing.get(k)
    return cell && { cell, isNew: isOnlyHere(cell) }
  }

  /** Whether a new row goes on with this formula of its column: one that is the same in all rows may also be typed for a record. */
  isContinued(k: CellKey): boolean {
    const { cells } = this.sheet
    const f = cells.get(k)?.f
    if (!f || moveFormula(f, 1, 0) !== f || this.#thereAt(k)?.isNew === false) return !!f
    return cameWithAbove(
      k,
      at => cells.get(at)?.f,
      above => !!this.#thereAt(above)?.isNew,
    )
  }

  /** For what is new: other new contents may stand there. */
  #isFree(to: CellKey, there: Standing | undefined): boolean {
    return !this.writes.has(to) && there?.isNew !== false
  }

  /** Whether one and the same word, as somebody has brought it back or given it another look, is new on both sides. */
  #isShared({ to, cell, placed: { record }, there }: NewCell): boolean {
    const now = there?.isNew && there.cell.record
    if (!to || !now || !isFilled(record) || isOwnContent(record, now)) return false
    this.#isOneCell ??= oneCellTest(this.book, this.sheet)
    return this.#isOneCell(to, cell.own ?? cell, there.cell.own ?? there.cell)
  }

  /** Whether undo has brought a word back of whose end the others had heard: they wrote in a free cell. */
  #hasComeBack({ own, id }: Cell): boolean {
    const { ydoc } = this.book
    this.#returned ??= new Returned(ydoc, this.sheet.id)
    return !own && !!deletedBefore(ydoc, new Births(ydoc, this.sheet.id), this.#returned, id)
  }

  /** Whether the others have written over a word that they saw. */
  #isWrittenOver(own: Cell, other: Cell): boolean {
    const { ydoc } = this.book
    const isUnheard = unheardTest(ydoc)
    this.#isReplacedWord ??= writtenOverTest(
      ydoc,
      this.sheet.id,
      (write, typed) => this.news.earlier.isHeard(write) && !isUnheard(write, typed),
    )
    return this.#isReplacedWord(own.id, other.id)
  }

  #write(to: CellKey, there: Standing | undefined, { cell, placed }: NewCell): void {
    const { isOwnStanding, earlier } = this.news
    if (there) this.met.push(there.cell, cell)
    else if (placed.record.f) this.formulas.push(to)
    if (!there || there.cell.isBack) this.writes.set(to, placed)
    else if (!cell.isBack) {
      const now = this.sheet.cells.get(to)!
      const [own, mine, other, theirs] = isOwnStanding
        ? [there.cell, now, cell, placed.record]
        : [cell, placed.record, there.cell, now]
      const replaced = earlier.replacedBy(own)
      const { both, isLost } = settleCell(replaced?.before ?? null, mine, theirs)
      if (isLost && !replaced?.isUntyped && !this.#isWrittenOver(own, other))
        this.overruled.push({
          ...{ sheetId: this.sheet.id, k: to, record: mine, writes: earlier.writes(own) },
          ...(this.#hasComeBack(own) && { isBack: true }),
        })
      // Where both are in it, it is born anew: with either birth, a device that had dropped that one would drop both.
      // A word that one side has only coloured is still the word.
      const isTheirs = (isLost && sameValue(both, theirs)) || (!isFilled(mine) && isFilled(theirs))
      const isMine = isFilled(mine) && !isFilled(theirs)
      const birth = isTheirs ? other : isMine ? own : null
      const writeOf = ({ client, clock }: Birth): Birth => ({ client, clock })
      const joined = {
        ...{ theirs, born: writeOf(other.own ?? other), mine, own: writeOf(own.own ?? own) },
        ...{ before: replaced?.before ?? null, since: replaced?.by ?? null },
      }
      this.writes.set(to, { record: both, birth, ...(!birth && { joined }) })
    }
  }
}

/** Records that get rows of their own, one under the other, above those that stand there. */
interface Run {
  at: number
  count: number
  records: Map<CellKey, Placed>
  list: Columns | null
}

/**
 * Everything written in a list tells how wide it is by now, all its new records included: what stayed behind when a row comes in
 * above it would stand in somebody else's record. To be asked when the rest is written.
 */
function inWholeLists(sheet: Sheet, apart: Plan['apart']): Plan['apart'] {
  const lists: { range: CellRange; columns: Columns }[] = []
  const wholeOf = (k: CellKey, { left, right }: Columns): Columns => {
    const [r, c] = unkey(k)
    let list = lists.find(({ range }) => inRange(range, r, c))
    if (!list) {
      const range = currentRegion(sheet, r, c)
      lists.push((list = { range, columns: { left: range.left, right: range.right } }))
    }
    const { columns } = list
    columns.left = Math.min(columns.left, left)
    columns.right = Math.max(columns.right, right)
    return columns
  }
  return apart.map(([at, records, list]) => [at, records, list && wholeOf([...records.keys()][0], list)])
}

/** From the last row up, so that the rows above keep their numbers. */
function runsOf(apart: Plan['apart']): Run[] {
  const runs: Run[] = []
  for (const [at, records, list] of apart.toSorted(([a], [b]) => b - a)) {
    const last = runs.at(-1)
    if (last?.at === at + 1 && sameValue(last.list, list)) {
      last.at--
      last.count++
      for (const [k, placed] of records) last.records.set(k, placed)
    } else runs.push({ at, count: 1, records: new Map(records), list })
  }
  return runs
}

const lowered = (sheet: Sheet, move: Move, [k, placed]: [CellKey, Placed]): [CellKey, Placed] => [
  forward(move, k)!,
  { ...placed, record: carried(placed.record, [move], sheet, sheet, k)! },
]

/** Whether what stands in a row sums up the records above it. */
const isTotalRow = (book: Workbook, sheet: Sheet, at: number, list: Columns | null): boolean =>
  filledIn(sheet, { left: 0, right: MAX_COLS - 1, ...list, top: at, bottom: at }).some(([r, c, record]) =>
    isTotalAbove(book, sheet, at, key(r, c), record),
  )

/** The formula with the single cells of another one, which has the same references. */
function withCells(f: string, named: string): string {
  const cells: FormulaReference[] = []
  rewriteRefs(named, reference => {
    cells.push(reference)
    return reference
  })
  return rewriteRefs(f, reference => {
    const cell = cells.shift()
    return cell && cell.range.top === cell.range.bottom ? cell : reference
  })
}

/**
 * Formulas that came with a record go on naming it where it has got a row of its own, and not what had stood there: `named` tells
 * how they read for their writer. Ranges to the end of the list have both, where that is a record, too.
 */
function nameAsBefore(
  book: Workbook,
  naming: readonly Naming[],
  named: readonly (string | undefined)[],
  isRecord: boolean,
): void {
  const writes = new Map<Sheet, Writes>()
  for (const [i, { on, k }] of naming.entries()) {
    const now = on.cells.get(k)
    const was = named[i]
    if (!now?.f || !was || now.f === was) continue
    const f = isRecord ? withCells(now.f, was) : was
    if (f === now.f) continue
    const { client, clock } = new Births(book.ydoc, on.id).find(on.cells._map.get(k)!.lastId)
    if (!writes.has(on)) writes.set(on, new Map())
    writes.get(on)!.set(k, { record: { ...now, f }, birth: { client, clock } })
  }
  for (const [on, cells] of writes) writeCells(book, on, cells)
}

/** New rows at `at`, and as many that had stood there, the other way round: in the columns of the list or of the records that came in. */
function swapped({ at, count, list, records }: Run): OrderMove {
  const columns = [...records.keys()].map(k => unkey(k)[1])
  const { left, right } = list ?? { left: Math.min(...columns), right: Math.max(...columns) }
  return {
    kind: 'order',
    range: { top: at, bottom: at + 2 * count - 1, left, right },
    order: Array.from({ length: 2 * count }, (_, i) => (i + count) % (2 * count)),
  }
}

/** A row or column that this device had deleted, and that stands again for what others have written in it: its first cell. */
export interface LineBack {
  axis: Axis
  k: CellKey
}

const linesBack = (returns: readonly Move[]): LineBack[] =>
  returns.flatMap((move, i) => {
    if (move.kind !== 'shift' || move.count <= 0) return []
    const { axis, at, count, lines = Array.from({ length: count }, (_, n) => at + n) } = move
    return lines.flatMap(line => {
      const k = followAll(returns.slice(i + 1), axis === 'rows' ? key(line, 0) : key(0, line))
      return k === null ? [] : [{ axis, k }]
    })
  })

interface PlacedNews {
  /** What was moved for it in this window. */
  seen: Move[]
  overruled: readonly GaveWay[]
  /** All that met something else in its cell. */
  met: readonly Birth[]
  back: readonly LineBack[]
}

export function placeNews(book: Workbook, sheet: Sheet, news: News): PlacedNews {
  const plan = new Plan(book, sheet, news)
  const { writes, apart, homeless, overruled, orphaned } = plan
  writeCells(book, sheet, writes)
  if (plan.along.length) book.undo.followAll([{ blocks: plan.along }])
  const seen: Move[] = []
  const inserted: Move[] = []
  let naming = apart.length ? [...plan.formulas.map(k => ({ on: sheet, k })), ...news.elsewhere()] : []
  /** The same for what stays in these rows: the records that had stood there go on below. */
  const around: Move[] = []
  for (const run of runsOf(inWholeLists(sheet, apart))) {
    const { at, count, records, list } = run
    // A total of the records above belongs under those that others have begun there.
    const isUnder = [...records].some(([k, { record }]) => isTotalAbove(book, sheet, at, k, record))
    const rows = newRows(sheet, at, count, list)
    const theirs: Move = { ...rows, at: isUnder ? at : at + count }
    const given: Move = { ...inverse(rows), at: isUnder ? at + count : at }
    const placed = isUnder ? new Map([...records].map(entry => lowered(sheet, theirs, entry))) : records
    const formulas = isUnder
      ? []
      : formulasOfRows(book, sheet, rows, list).filter(k => !placed.has(k) && plan.isContinued(k))
    const insert = () => {
      const isRecord = !isUnder && !isTotalRow(book, sheet, at, list)
      const named = naming.map(({ on, k }) => carried(on.cells.get(k) ?? null, [theirs], sheet, on, k)?.f)
      inserted.push(...rehome(book, sheet, [given], placed))
      naming = naming.map(({ on, k }) => ({ on, k: on === sheet ? forward(inserted.at(-1)!, k)! : k }))
      nameAsBefore(book, naming, named, isRecord)
      if (formulas.length) book.ydoc.transact(() => continueFormulas(sheet, rows, formulas), MERGE)
    }
    if (news.isOwnStanding) {
      insert()
      // Whoever has the server's copy has these records where they stand now, and not below the rows that came in.
      logForOthers(book.ydoc, sheet.id, swapped(run))
    } else movingOthers(book.ydoc, theirs, MERGE, insert)
    seen.push(news.isOwnStanding ? inserted.at(-1)! : theirs)
    around.push(theirs)
  }
  const returns = homeless.size
    ? bringBack(
        book,
        sheet,
        news.moves,
        [...(news.made.path ?? []), ...(plan.isOfApart ? around : inserted)],
        homeless,
        plan.goneWith,
      )
    : []
  seen.push(...returns)
  const lost = overruled.flatMap(each => {
    const k = followAll(seen, each.k)
    return k === null ? [] : [{ ...each, k }]
  })
  const cells = orphaned.length
    ? [...news.other].flatMap(([k, { record }]): [CellKey, CellRecord][] => (record ? [[k, record]] : []))
    : []
  const moves = [...(news.made.path ?? []), ...seen]
  for (const [k, cell] of orphaned) {
    const writes = news.earlier.writes(cell)
    lost.push({ sheetId: sheet.id, k, record: cell.record!, writes, gone: { k, cells, moves } })
  }
  return { seen, overruled: lost, met: plan.met, back: news.isOwnStanding ? linesBack(returns) : [] }
}
