// Clearing and filling. Rows that a filter hides are left as they are.

import {
  type ClearKind,
  clippedRange,
  type FillDirection,
  rangesOf,
  type SheetController,
  widenColumns,
} from '../../commands'
import { CLEARED, clearCells } from '../../model/clearing'
import { fill } from '../../model/filling'
import { formatLines } from '../../model/lineFormats'
import type { CellRange } from '../../model/records'
import { storedIn } from '../../model/regions'

export function clearRanges(ctl: SheetController, ranges: readonly CellRange[], kind: ClearKind): void {
  const { book, sheet } = ctl
  const hidden = ctl.filteredOf()
  const cells = ranges.flatMap(range => storedIn(sheet, range)).filter(([r]) => !hidden.has(r))
  book.transact(() => {
    clearCells(book, sheet, cells, CLEARED[kind])
    if (kind === 'all' || kind === 'formats')
      for (const range of ranges) formatLines(book, sheet, range, () => undefined)
  })
}

export function clear(ctl: SheetController, kind: ClearKind): void {
  clearRanges(ctl, rangesOf(ctl.sel), kind)
  if (kind !== 'notes' && kind !== 'links') ctl.recordStep({ kind: 'clear', what: kind })
}

const SOURCES: Record<FillDirection, (range: CellRange) => CellRange> = {
  down: range => ({ ...range, bottom: range.top }),
  right: range => ({ ...range, right: range.left }),
  up: range => ({ ...range, top: range.bottom }),
  left: range => ({ ...range, left: range.right }),
}

export function fillDir(ctl: SheetController, direction: FillDirection): void {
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
  fill(book, sheet, ctl.calc, source, target, ctl.filteredOf())
  widenColumns(ctl, sheet, target)
}

export function toggleCheck({ book, sheet }: SheetController, r: number, c: number): void {
  const cell = sheet.cell(r, c)
  if (cell) book.setCell(sheet, r, c, { ...cell, f: undefined, v: cell.v !== true })
}
