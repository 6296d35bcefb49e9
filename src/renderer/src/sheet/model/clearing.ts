// Clearing: what is left of a cell when a part of it is taken away.

import { sameValue } from './plain'
import type { CellRecord } from './records'
import { clean, type Sheet, type Workbook } from './workbook'

export const CLEARED = {
  all: () => null,
  contents: ({ v: _v, f: _f, pic: _pic, ...rest }) => rest,
  formats: ({ s: _s, ...rest }) => rest,
  notes: ({ note: _note, ...rest }) => rest,
  links: ({ link: _link, s: { u: _u, ...s } = {}, ...rest }) => ({ ...rest, s }),
} satisfies Record<string, (cell: CellRecord) => CellRecord | null>

/** Takes cells as `storedIn` lists them, and writes those that change. */
export function clearCells(
  book: Workbook,
  sheet: Sheet,
  cells: readonly (readonly [number, number, CellRecord])[],
  left: (cell: CellRecord) => CellRecord | null,
): void {
  book.needRoom(cells.length)
  book.transact(() => {
    for (const [r, c, cell] of cells) {
      const next = clean(left(cell))
      if (!sameValue(next, cell)) book.setCell(sheet, r, c, next)
    }
  })
}
