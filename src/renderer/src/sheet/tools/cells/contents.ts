// Clearing and filling. Rows that a filter hides are left as they are.

import {
  type ClearKind,
  clippedRange,
  type FillDirection,
  rangesOf,
  type SheetController,
} from '../../commands'
import { fill } from '../../model/filling'
import { sameValue } from '../../model/plain'
import type { CellRange, CellRecord } from '../../model/records'
import { storedIn } from '../../model/regions'
import { clean } from '../../model/workbook'

const CLEARED: Record<ClearKind, (cell: CellRecord) => CellRecord | null> = {
  all: () => null,
  contents: ({ v: _v, f: _f, pic: _pic, ...rest }) => rest,
  formats: ({ s: _s, ...rest }) => rest,
  notes: ({ note: _note, ...rest }) => rest,
  links: ({ link: _link, s: { u: _u, ...s } = {}, ...rest }) => ({ ...rest, s }),
}

export function clear(ctl: SheetController, kind: ClearKind): void {
  const { book, sheet } = ctl
  const hidden = ctl.filteredOf()
  const cells = rangesOf(ctl.sel).flatMap(range => storedIn(sheet, range))
  book.needRoom(cells.length)
  if (kind !== 'notes' && kind !== 'links') ctl.recordStep({ kind: 'clear', what: kind })
  book.transact(() => {
    for (const [r, c, cell] of cells) {
      const next = clean(CLEARED[kind](cell))
      if (!hidden.has(r) && !sameValue(next, cell)) book.setCell(sheet, r, c, next)
    }
  })
}

const SOURCES: Record<FillDirection, (range: CellRange) => CellRange> = {
  down: range => ({ ...range, bottom: range.top }),
  right: range => ({ ...range, right: range.left }),
  up: range => ({ ...range, top: range.bottom }),
  left: range => ({ ...range, left: range.right }),
}

export function fillFrom(ctl: SheetController, direction: FillDirection): void {
  const range = clippedRange(ctl)
  fillRange(ctl, SOURCES[direction](range), range)
}

export function fillRange(ctl: SheetController, from: CellRange, to: CellRange): void {
  const { book, sheet } = ctl
  // The fill handle of whole rows or columns: only their length is cut, not the way that was dragged.
  const source = book.clip(sheet, from)
  const target = {
    ...to,
    bottom: to.bottom === from.bottom ? source.bottom : to.bottom,
    right: to.right === from.right ? source.right : to.right,
  }
  fill(book, sheet, source, target, ctl.filteredOf())
}

export function toggleCheck({ book, sheet }: SheetController, r: number, c: number): void {
  const cell = sheet.cell(r, c)
  if (cell) book.setCell(sheet, r, c, { ...cell, f: undefined, v: cell.v !== true })
}
