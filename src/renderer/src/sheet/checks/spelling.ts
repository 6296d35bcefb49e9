// One round of spelling through a sheet's text cells.

import { type Word, withWord, wordsOf } from '../../lib/words'
import { key, unkey } from '../model/address'
import type { CellPosition, CellRecord } from '../model/records'
import { forward, type Move } from '../model/together/moves'
import type { Sheet, Workbook } from '../model/workbook'

export interface TextCell extends CellPosition {
  text: string
}

export type Occurrence = TextCell & Word

export const storedText = (cell: CellRecord | undefined): string =>
  !cell?.f && typeof cell?.v === 'string' ? cell.v : ''

/** Of a deleted cell: nothing ever stands there. */
const NOWHERE = key(-1, -1)

const inOrder = (a: CellPosition, b: CellPosition) => a.r - b.r || a.c - b.c

/** In reading order from the start cell, and on from the sheet's top. */
export function textCells(sheet: Sheet, from: CellPosition): TextCell[] {
  const cells: TextCell[] = []
  sheet.cells.forEach((cell, k) => {
    const text = storedText(cell)
    if (!/\p{L}/u.test(text)) return
    const [r, c] = unkey(k)
    cells.push({ r, c, text })
  })
  cells.sort(inOrder)
  const first = cells.findIndex(cell => inOrder(cell, from) >= 0)
  return first <= 0 ? cells : cells.slice(first).concat(cells.slice(0, first))
}

const isSame = (a: Occurrence, b: Occurrence) => !inOrder(a, b) && a.at === b.at && a.text === b.text

/** Cells are read again at every question, so a refused change, or another device's, leaves nothing stale. */
export class SpellCheck {
  readonly #ignored = new Set<string>()
  /** What lies before this cell, and before this offset in it, has been dealt with. */
  #index = 0
  #offset = 0
  #current: Occurrence | undefined

  constructor(
    private readonly book: Workbook,
    private readonly sheet: Sheet,
    private cells: readonly CellPosition[],
    private readonly misspelt: ReadonlySet<string>,
    /** Makes a change one undo step. */
    private readonly step: (change: () => void) => void,
  ) {}

  /** The same object until it has been dealt with. */
  get current(): Occurrence | undefined {
    for (; this.#index < this.cells.length; this.#index++, this.#offset = 0) {
      const next = this.#wordsIn(this.cells[this.#index]).find(
        ({ word, at }) =>
          at >= this.#offset && this.misspelt.has(word) && !this.#ignored.has(word.toLowerCase()),
      )
      if (!next) continue
      if (!this.#current || !isSame(next, this.#current)) this.#current = next
      return this.#current
    }
    return undefined
  }

  /** Rows or columns came or went, or were sorted: each cell is read where it stands now. */
  follow(move: Move): void {
    this.cells = this.cells.map(({ r, c }) => {
      const [row, col] = unkey(forward(move, key(r, c)) ?? NOWHERE)
      return { r: row, c: col }
    })
  }

  ignoreOnce({ at, word }: Occurrence): void {
    this.#offset = at + word.length
  }

  /** In any letter case. */
  ignoreAll({ word }: Occurrence): void {
    this.#ignored.add(word.toLowerCase())
  }

  change(place: Occurrence, by: string): void {
    this.step(() => this.#replace(place, ({ word, at }) => word === place.word && at === place.at, by))
  }

  /** In the same letter case only; also where it was ignored once. */
  changeAll(place: Occurrence, by: string): void {
    const everywhere = () => {
      for (const cell of this.cells) this.#replace(cell, ({ word }) => word === place.word, by)
    }
    this.step(() => this.book.transact(everywhere))
  }

  #wordsIn({ r, c }: CellPosition): Occurrence[] {
    const text = storedText(this.#cellAt(r, c))
    return wordsOf(text).map(word => ({ ...word, r, c, text }))
  }

  /** A sheet that another device has deleted has no cells to ask. */
  #cellAt(r: number, c: number): CellRecord | undefined {
    return this.book.sheet(this.sheet.id) === this.sheet ? this.sheet.cell(r, c) : undefined
  }

  #replace(cell: CellPosition, isMeant: (word: Word) => boolean, by: string): void {
    const { r, c } = cell
    const meant = this.#wordsIn(cell).filter(isMeant)
    if (!meant.length) return
    const v = meant.reduceRight((text, word) => withWord(text, word, by), meant[0].text)
    this.book.setCell(this.sheet, r, c, { ...this.#cellAt(r, c), v }, true)
    if (cell !== this.cells[this.#index] || this.#cellAt(r, c)?.v !== v) return
    const passed = meant.filter(({ at }) => at < this.#offset)
    this.#offset += passed.length * (by.length - meant[0].word.length)
  }
}
