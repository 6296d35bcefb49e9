// What this window changed in a workbook since it was opened or its file was written: whether anything is left of it, and
// taking it back. What others wrote meanwhile stays, in its row. The history notes the sheets' part of it; properties,
// which it does not cover, are noted here.

import type * as Y from 'yjs'
import { sameValue } from '../plain'
import type { BookProps } from '../records'
import type { Workbook } from '../workbook'
import { changedIn, isAsLeft, mapAt, valueBefore } from './edits'
import type { Timeline } from './timeline'

interface Written {
  before: unknown
  after: unknown
}

/** The origin of going back to a version, which replaces all sheets: nothing takes that back but another version. */
export const RESTORING = 'restore'

const reverting = new WeakSet<Workbook>()

/** Whether what is written now takes this window's changes back. Its origin does not tell: undo does it. */
export const isReverting = (book: Workbook): boolean => reverting.has(book)

export class WorkbookChanges {
  readonly #props = new Map<string, Written>()
  readonly #sheets: Timeline
  #isRestored = false

  constructor(private readonly book: Workbook) {
    this.#sheets = book.undo.watch()
    book.ydoc.on('afterTransaction', this.#note)
  }

  close(): void {
    this.book.undo.unwatch(this.#sheets)
    this.book.ydoc.off('afterTransaction', this.#note)
  }

  happened(): boolean {
    return this.#isRestored || !!this.#sheets.last || this.#props.size > 0
  }

  exist(): boolean {
    if (this.#isRestored || this.#standingProps().length) return true
    if (!this.#sheets.last) return false
    const all = this.#sheets.whole()
    if (!all || all.moves.length || all.order) return true
    return all.maps.some(({ path, writes }) => {
      const map = mapAt(this.book, path)
      return map && writes.some(({ to, after }) => to === null || isAsLeft(map.get(to), after))
    })
  }

  /** False when some of it had to stay. */
  takeBack(): boolean {
    const { book } = this
    const { guard } = book
    book.guard = null
    reverting.add(book)
    try {
      const isWhole = book.undo.takeAllBack(this.#sheets)
      for (const [name, { before }] of this.#standingProps())
        book.setProp(name as keyof BookProps, before as never)
      return isWhole && !this.#isRestored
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
      this.#isRestored = true
      this.#sheets.clear() // its steps belong to sheets that are gone
      this.#props.clear()
    }
    if (!change.local || !book.undo.isOwn(change.origin)) return
    for (const name of changedIn(change, book.props)) {
      const { before } = this.#props.get(name) ?? { before: valueBefore(book.props, name, change) }
      this.#props.set(name, { before, after: book.props.get(name) ?? null })
    }
  }
}
