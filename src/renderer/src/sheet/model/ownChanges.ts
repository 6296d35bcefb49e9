// What this window changed in a workbook since it was opened or its file was written: whether anything is left of it, and taking it back.
// What others wrote meanwhile stays, in its row.
//
// The history does most of it, since it knows how to carry the cells of others back. But it covers no properties, and
// it drops its steps when another device moves cells, or when they take too much memory. A journal covers those,
// and where nobody else has written, the baseline.

import * as Y from 'yjs'
import { key, unkey } from './address'
import { Baseline } from './baseline'
import { OutOfMemory } from './memory'
import { carried, followAll, inverse, type Move, onMove } from './moves'
import { sameValue } from './plain'
import { shiftCells, shiftLines } from './positions'
import { type BookProps, type CellKey, type CellRecord, MAX_COLS, MAX_ROWS } from './records'
import { isFilled, storedIn } from './regions'
import { scattered } from './shift'
import { reorderRows } from './sorting'
import type { Sheet, Workbook } from './workbook'

interface Written<T> {
  before: T | null
  after: T | null
}

interface MoveEntry {
  move: Move
  own: boolean
  /** The later entry with which undo took it back. */
  undoneBy?: MoveEntry
}

interface CellsEntry {
  cells: Map<CellKey, Written<CellRecord>>
  /** The history's step that it belongs to. */
  step: unknown
}

type Entry = MoveEntry | CellsEntry

const isStanding = (entry: Entry): entry is MoveEntry => 'move' in entry && entry.own && !entry.undoneBy

/** Larger writes are left to the history alone. */
const MOST_CELLS = 100_000

/** What stood at a key before the transaction. */
export function valueBefore<T>(
  map: Y.Map<T>,
  name: string,
  { beforeState, deleteSet }: Y.Transaction,
): T | null {
  let item = map._map.get(name) ?? null
  while (item && item.id.clock >= (beforeState.get(item.id.client) ?? 0)) item = item.left
  return item && Y.isDeleted(deleteSet, item.id) ? (item.content.getContent().at(-1) ?? null) : null
}

export const changedIn = (transaction: Y.Transaction, map: Y.Map<any>) =>
  [...(transaction.changed.get(map as Y.AbstractType<any>) ?? [])] as string[]

const reverting = new WeakSet<Workbook>()

/** Whether what is written now takes this window's changes back. Its origin does not tell: undo does most of it. */
export const isReverting = (book: Workbook): boolean => reverting.has(book)

export class WorkbookChanges {
  readonly #journal = new Map<string, Entry[]>()
  readonly #props = new Map<string, Written<unknown>>()
  readonly #moving = new WeakSet<Y.Transaction>()
  readonly #baseline: Baseline
  readonly #stopMoves: () => void
  /** Steps of the history that changed something which the journal does not hold. */
  readonly #beyondJournal = new Set<unknown>()
  /** The history's mark at which the file was written; 0 is where the window began. */
  readonly #saved: number

  /** `isSaved`: the way back ends here, not where the window began. */
  constructor(
    private readonly book: Workbook,
    isSaved = false,
  ) {
    this.#saved = isSaved ? book.undo.keepAsItIs() : 0
    this.#baseline = new Baseline(book.ydoc)
    book.undo.isWanted = item => this.#baseline.needs(item)
    this.#stopMoves = onMove(book.ydoc, this.#noteMove)
    book.ydoc.on('afterTransaction', this.#note)
    book.undo.on('stack-item-popped', this.#dropStep)
  }

  close(): void {
    this.#stopMoves()
    this.book.ydoc.off('afterTransaction', this.#note)
    this.book.undo.off('stack-item-popped', this.#dropStep)
  }

  happened(): boolean {
    const isNoted = [...this.#journal.values()].some(entries => entries.length)
    return isNoted || this.#beyondJournal.size > 0 || this.#props.size > 0 || !this.#holdsSaved()
  }

  #holdsSaved = (): boolean => this.book.undo.holds(this.#saved)

  exist(): boolean {
    const { book } = this
    if (this.#beyondJournal.size || this.#standingProps().length || !this.#holdsSaved()) return true
    return book.sheets().some(sheet => {
      const entries = this.#entriesOf(sheet.id)
      if (entries.some(isStanding)) return true
      const earlier = new Map<CellKey, CellRecord | null>()
      const read = (k: CellKey) => (earlier.has(k) ? earlier.get(k)! : (sheet.cells.get(k) ?? null))
      walkBack(sheet, entries, { read, write: (k, record) => earlier.set(k, record) })
      return [...earlier].some(([k, record]) => !sameValue(record, sheet.cells.get(k) ?? null))
    })
  }

  /** False when some of it had to stay. */
  takeBack(): boolean {
    const { book } = this
    const { guard } = book
    book.guard = null
    reverting.add(book)
    try {
      const whole = this.#takeBackAtOnce() || this.#takeBackInSteps()
      for (const [name, { before }] of this.#standingProps()) book.setProp(name as keyof BookProps, before)
      return whole
    } catch (error) {
      if (error instanceof OutOfMemory) return false
      throw error
    } finally {
      book.guard = guard
      reverting.delete(book)
      this.#journal.clear()
    }
  }

  /** False when the steps will do, or nothing else can. */
  #takeBackAtOnce(): boolean {
    const { book } = this
    const difference = (this.#saved || !book.undo.reachesStart()) && this.#baseline.difference()
    if (!difference) return false
    const moves = book.sheets().flatMap(sheet =>
      this.#entriesOf(sheet.id)
        .filter(isStanding)
        .map(({ move }) => ({ sheet, move })),
    )
    return book.undo.undoAtOnce(difference, moves)
  }

  #takeBackInSteps(): boolean {
    const { book } = this
    const isReached = this.#holdsSaved()
    if (isReached) book.undo.undoInSteps(this.#saved)
    const undone = isReached && !this.#beyondJournal.size
    return book.transact(() => book.sheets().map(this.#takeBackRest)).every(Boolean) && undone
  }

  #takeBackRest = (sheet: Sheet): boolean => {
    const { cells } = sheet
    let whole = true
    walkBack(sheet, [...this.#entriesOf(sheet.id)], {
      read: k => cells.get(k) ?? null,
      write: (k, record) => (record ? cells.set(k, record) : cells.delete(k)),
      unmove: (move, later) => {
        const back = unmove(this.book, sheet, move, later)
        whole &&= !!back
        return back
      },
    })
    return whole
  }

  #standingProps(): [string, Written<unknown>][] {
    return [...this.#props].filter(([name, { before, after }]) => {
      const now = this.book.props.get(name) ?? null
      return sameValue(now, after) && !sameValue(now, before)
    })
  }

  #entriesOf(sheetId: string): Entry[] {
    if (!this.#journal.has(sheetId)) this.#journal.set(sheetId, [])
    return this.#journal.get(sheetId)!
  }

  #isOwn = ({ local, origin }: Y.Transaction) => local && this.book.undo.trackedOrigins.has(origin)

  #noteMove = (sheetId: string, move: Move, transaction: Y.Transaction): void => {
    this.#moving.add(transaction)
    const entries = this.#entriesOf(sheetId)
    const undoes = this.#isOwn(transaction) && this.book.undo.undoing
    const entry = { move, own: this.#isOwn(transaction) && !undoes }
    const standing = undoes && entries.findLast(isStanding)
    if (standing) standing.undoneBy = entry
    entries.push(entry)
  }

  /** What the history has taken back needs no journal. */
  #dropStep = ({ stackItem }: { stackItem: unknown }): void => {
    this.#beyondJournal.delete(stackItem)
    for (const [id, entries] of this.#journal) {
      const left = entries.filter(entry => !('step' in entry) || entry.step !== stackItem)
      this.#journal.set(id, left)
    }
  }

  #note = (transaction: Y.Transaction): void => {
    const { book } = this
    const isOfSheets = (type: unknown) =>
      type === book.order ||
      type === book.sheetsMap ||
      Y.isParentOf(book.sheetsMap, (type as Y.AbstractType<any>)._item)
    let unnoted = [...transaction.changed.keys()].filter(isOfSheets).length
    if (unnoted) this.#baseline.note(transaction, this.#isOwn(transaction))
    if (!this.#isOwn(transaction)) return
    for (const name of changedIn(transaction, book.props)) {
      const before = this.#props.has(name)
        ? this.#props.get(name)!.before
        : valueBefore(book.props, name, transaction)
      this.#props.set(name, { before, after: book.props.get(name) ?? null })
    }
    if (book.undo.undoing || this.#moving.has(transaction)) return
    const step = book.undo.undoStack.at(-1)
    for (const sheet of book.sheets()) {
      const size = transaction.changed.get(sheet.cells as Y.AbstractType<any>)?.size
      if (!size || size > MOST_CELLS) continue
      const cells = new Map<CellKey, Written<CellRecord>>()
      for (const k of changedIn(transaction, sheet.cells)) {
        cells.set(k, { before: valueBefore(sheet.cells, k, transaction), after: sheet.cells.get(k) ?? null })
      }
      this.#entriesOf(sheet.id).push({ cells, step })
      unnoted--
    }
    if (unnoted) this.#beyondJournal.add(step)
  }
}

interface Cells {
  read(k: CellKey): CellRecord | null
  write(k: CellKey, record: CellRecord | null): unknown
  /** Takes back a move of this window that still stands, and gives the move that did it; null when it has to stay. */
  unmove?(move: Move, later: readonly Move[]): Move | null
}

/** From the latest entry to the first: a cell that still holds what this window wrote gets what it held before. */
function walkBack(sheet: Sheet, entries: readonly Entry[], { read, write, unmove }: Cells): void {
  let later: Move[] = []
  for (const entry of entries.toReversed()) {
    if ('cells' in entry) {
      for (const [k, { before, after }] of entry.cells) {
        const now = followAll(later, k)
        const carry = (record: CellRecord | null) => carried(record, later, sheet, sheet, k)
        if (now !== null && sameValue(read(now), carry(after))) write(now, carry(before))
      }
    } else if (entry.undoneBy) {
      later = later.filter(move => move !== entry.undoneBy!.move)
    } else {
      const back = entry.own ? unmove?.(entry.move, later) : null
      if (!back) later.unshift(entry.move)
      else if (later.length) later = [entry.move, ...later, back]
    }
  }
}

/** Inserted rows and columns go if nobody has filled them, and a sort goes back if nothing has moved since. */
function unmove(book: Workbook, sheet: Sheet, move: Move, later: readonly Move[]): Move | null {
  if (move.kind === 'order') {
    const back = inverse(move)
    const whole = move.order.length === move.range.bottom - move.range.top + 1
    return whole && !later.length && back.kind === 'order' && reorderRows(book, sheet, back.range, back.order)
      ? back
      : null
  }
  const rows = move.axis === 'rows'
  const placeOf = (line: number) => {
    const now = followAll(later, rows ? key(line, 0) : key(0, line))
    return now === null ? Number.NaN : unkey(now)[rows ? 0 : 1]
  }
  const isEmpty = (first: number, last: number) => {
    const lines = rows
      ? { top: first, bottom: last, left: 0, right: MAX_COLS - 1 }
      : { top: 0, bottom: MAX_ROWS - 1, left: first, right: last }
    return !storedIn(sheet, lines).some(([, , cell]) => isFilled(cell))
  }
  if (move.count < 0) return null
  if (move.lines) {
    const lines = move.lines.map(placeOf).sort((a, b) => a - b)
    if (!lines.every(line => line >= 0 && isEmpty(line, line))) return null
    const back = scattered(move.axis, lines, -1)
    shiftLines(book, sheet, back)
    return { kind: 'shift', ...back }
  }
  const [first, last] = [placeOf(move.at), placeOf(move.at + move.count - 1)]
  if (last - first + 1 !== move.count || !isEmpty(first, last)) return null
  shiftCells(book, sheet, move.axis, first, -move.count)
  return { ...move, at: first, count: -move.count }
}
