// Clearing: what is left of a cell when a part of it is taken away.

import { key } from './address'
import { sameValue } from './plain'
import type { CellRecord } from './records'
import { finish, STEP, type Steps } from './slices'
import { type CellWrites, clean, type Sheet, type Workbook } from './workbook'

export const CLEARED = {
  all: () => null,
  contents: ({ v: _v, f: _f, pic: _pic, ...rest }) => rest,
  formats: ({ s: _s, ...rest }) => rest,
  notes: ({ note: _note, ...rest }) => rest,
  links: ({ link: _link, s: { u: _u, ...s } = {}, ...rest }) => ({ ...rest, s }),
} satisfies Record<string, (cell: CellRecord) => CellRecord | null>

/** Takes cells as `storedIn` lists them, and writes those that change. */
export const clearCells = (book: Workbook, ...what: Clearing): void =>
  book.setAllowedCells(finish(clearingSteps(book, ...what)))

type Clearing = [
  sheet: Sheet,
  cells: readonly (readonly [number, number, CellRecord])[],
  left: (cell: CellRecord) => CellRecord | null,
]

/** The reading half of that. */
export function* clearingSteps(book: Workbook, ...[sheet, cells, left]: Clearing): Steps<CellWrites> {
  book.needRoom(cells.length)
  const writes: CellWrites = { sheet, keys: [], records: [] }
  for (const [i, [r, c, cell]] of cells.entries()) {
    if (i % STEP === STEP - 1) yield i / cells.length
    const next = clean(left(cell))
    if (sameValue(next, cell)) continue
    writes.keys.push(key(r, c))
    writes.records.push(next)
  }
  return writes
}
