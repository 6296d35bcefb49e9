// What this window changed in a workbook since it was opened or its file was written: whether anything is left of it, and
// taking it back. What others wrote meanwhile stays, in its row. The history notes the sheets' part of it; properties,
// which it does not cover, are noted here.

import type * as Y from 'yjs'
import { bookToData, loadBookData } from '../bookData'
import { sameValue } from '../plain'
import type { BookData, BookProps } from '../records'
import type { Workbook } from '../workbook'
import { changedIn, isAsLeft, mapAt, valueBefore } from './edits'
import type { Timeline } from './timeline'

interface Written {
  before: unknown
  after: unknown
}

const watching = new WeakMap<Workbook, Set<WorkbookChanges>>()

/** Replaces all sheets by those of a version, `within` one change. It is one like any other, though no step of undo. */
export function replaceContent(
  book: Workbook,
  data: BookData,
  within: (origin: string, replace: () => void) => void = (_origin, replace) => replace(),
): void {
  // The newest first: an older one knows of all that it did.
  for (const changes of [...(watching.get(book) ?? [])].reverse()) changes.keepFirst()
  within(RESTORING, () => loadBookData(book, data, RESTORING))
  book.undo.clear() // its steps belong to sheets that are gone
}

const RESTORING = 'restore'

const reverting = new WeakSet<Workbook>()

/** Whether what is written now takes this window's changes back. Its origin does not tell: undo does it. */
export const isReverting = (book: Workbook): boolean => reverting.has(book)

export class WorkbookChanges {
  readonly #props = new Map<string, Written>()
  readonly #sheets: Timeline
  /** The workbook without this window's changes, from before all of it was replaced. */
  #first: BookData | null = null
  #isFirstWhole = true
  #othersWrote = false // since then

  constructor(private readonly book: Workbook) {
    this.#sheets = book.undo.watch()
    book.ydoc.on('afterTransaction', this.#note)
    if (!watching.has(book)) watching.set(book, new Set())
    watching.get(book)!.add(this)
  }

  close(): void {
    this.book.undo.unwatch(this.#sheets)
    this.book.ydoc.off('afterTransaction', this.#note)
    watching.get(this.book)?.delete(this)
  }

  happened(): boolean {
    return !!this.#first || this.#sheets.isUsed || this.#props.size > 0
  }

  exist(): boolean {
    if (this.#first || this.#standingProps().length) return true
    if (!this.#sheets.last) return false
    if (this.#sheets.hasStandingEntry() || this.#sheets.hasMovedCells()) return true
    const all = this.#sheets.whole()
    if (!all || all.moves.length || all.order) return true
    return all.maps.some(({ path, writes }) => {
      const map = mapAt(this.book, path)
      return map && writes.some(({ to, after }) => to === null || isAsLeft(map.get(to), after))
    })
  }

  /** Called right before all sheets are replaced. */
  keepFirst(): void {
    if (this.#first) return
    this.#isFirstWhole = this.takeBack()
    this.#first = bookToData(this.book)
  }

  /** False when some of it had to stay. */
  takeBack(): boolean {
    const { book } = this
    if (this.#first && !this.#othersWrote) {
      loadBookData(book, this.#first, RESTORING)
      return this.#isFirstWhole
    }
    const { guard } = book
    book.guard = null
    reverting.add(book)
    try {
      const isWhole = book.undo.takeAllBack(this.#sheets)
      for (const [name, { before }] of this.#standingProps())
        book.setProp(name as keyof BookProps, before as never)
      return isWhole && !this.#first
    } finally {
      book.guard = guard
      reverting.delete(book)
    }
  }

  #standingProps(): [string, Written][] {
    return [...this.#props].filter(([name, { before, after }]) => {
      const now = this.book.props.get(name) ?? null
      return sameValue(now, after) && !sameValue(now, before)
    })
  }

  #note = (change: Y.Transaction): void => {
    const { book } = this
    if (change.local && change.origin === RESTORING) {
      this.#sheets.clear()
      this.#props.clear()
    }
    if (!change.local && this.#first)
      this.#othersWrote ||= change.changedParentTypes.has(book.sheetsMap as never)
    if (!change.local) return
    for (const name of changedIn(change, book.props)) {
      // What the program adds by itself, such as the time of a print, is none, but goes with one.
      if (!this.#props.has(name) && !book.undo.isOwn(change.origin)) continue
      const { before } = this.#props.get(name) ?? { before: valueBefore(book.props, name, change) }
      this.#props.set(name, { before, after: book.props.get(name) ?? null })
    }
  }
}
