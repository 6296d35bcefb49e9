// Precedents and dependents: the blocks that a formula reads, and the formulas that read a cell.

import { AreaIndex, type Calc } from '../calc'
import type { CellPosition, CellRange } from '../model/records'
import { finish, STEP, type Steps } from '../model/slices'
import type { Sheet } from '../model/workbook'

export interface Precedent {
  sheet: Sheet
  range: CellRange
}

export interface SheetCell extends CellPosition {
  sheet: Sheet
}

export const placeKey = ({ sheet, r, c }: SheetCell): string => `${sheet.id}!${r},${c}`

/** A formula, with its place in the order of sheets and rows. */
export interface Reader extends SheetCell {
  order: number
}

export interface Readers {
  all: readonly Reader[]
  /** By the id of the sheet that they read. */
  over: ReadonlyMap<string, AreaIndex<Reader>>
}

/** In the order of the formula's text, repeats kept. `isRead`: only those whose cells the formula reads. */
export function precedentsOf(calc: Calc, sheet: Sheet, r: number, c: number, isRead = false): Precedent[] {
  return calc.references(sheet, r, c, isRead).map(ref => ({
    sheet: ref.sheet,
    range: calc.book.clip(ref.sheet, ref.range),
  }))
}

/** Sheet by sheet, row by row. */
export function dependentsOf(calc: Calc, sheet: Sheet, r: number, c: number): SheetCell[] {
  const found = new Set<Reader>()
  finish(readersOf(calc))
    .over.get(sheet.id)
    ?.at(r, c, reader => found.add(reader))
  return [...found].sort((a, b) => a.order - b.order).map(({ order: _, ...cell }) => cell)
}

type Cache = WeakMap<Calc, { steps: Steps<Readers>; readers?: Readers }>
const [naming, reading]: Cache[] = [new WeakMap(), new WeakMap()]

/** Kept until the workbook changes; who asks while it is being made goes on with the same work. */
export function* readersOf(calc: Calc, isRead = false): Steps<Readers> {
  const cache = isRead ? reading : naming
  let kept = cache.get(calc)
  if (!kept) {
    kept = { steps: indexReaders(calc, isRead) }
    cache.set(calc, kept)
    calc.book.ydoc.once('update', () => cache.delete(calc))
  }
  while (!kept.readers) {
    const next = kept.steps.next()
    if (next.done) kept.readers = next.value
    else yield
  }
  return kept.readers
}

function* indexReaders(calc: Calc, isRead: boolean): Steps<Readers> {
  const sheets = calc.book.sheets()
  const over = new Map(sheets.map(({ id }) => [id, new AreaIndex<Reader>()]))
  const all: Reader[] = []
  for (const sheet of sheets) {
    const { row: last, col: right } = sheet.usedEnd()
    for (let top = 0; top <= last; top += STEP) {
      for (const { r, c } of calc.formulas(sheet, { top, left: 0, bottom: top + STEP - 1, right })) {
        const reader = { sheet, r, c, order: all.length }
        all.push(reader)
        for (const read of precedentsOf(calc, sheet, r, c, isRead))
          over.get(read.sheet.id)?.add(read.range, reader)
        if (all.length % STEP === 0) yield
      }
      yield
    }
  }
  return { all, over }
}
