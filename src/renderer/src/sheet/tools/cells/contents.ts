// Clearing and filling. Rows that a filter hides are left as they are.

import {
  type ClearKind,
  type FillDirection,
  rangesOf,
  type SheetController,
  shownParts,
  step,
  writingRecords,
} from '../../commands'
import { holds, inReadingOrder, sameRange } from '../../model/address'
import { CLEARED, clearingSteps } from '../../model/clearing'
import { copyRange, pasteClip } from '../../model/clipboard'
import { fillSteps } from '../../model/filling'
import { formatLines } from '../../model/lineFormats'
import { continuingColumns } from '../../model/lists/copiedOut'
import { actionAllowed } from '../../model/protection'
import type { CellRange } from '../../model/records'
import { storedIn, writtenPart } from '../../model/regions'
import { eachPart } from '../../model/slices'
import { copyColours, copyEntryRules } from '../formatting/colours'

/**
 * Works in two stages: `read` plans the writes without changing anything, then the second function
 * carries them out in one transaction. It records no step; `clear` does that for the selection.
 */
export function clearRanges(ctl: SheetController, ranges: readonly CellRange[], kind: ClearKind): unknown {
  const { book, sheet } = ctl
  const hidden = ctl.filteredOf()
  const read = () => {
    const cells = ranges.flatMap(range => storedIn(sheet, range)).filter(([r]) => !hidden.has(r))
    return clearingSteps(book, sheet, cells, CLEARED[kind])
  }
  return ctl.applyPlanned('cells', read, writes =>
    book.transact(() => {
      book.setAllowedCells(writes)
      // The writes above reach only stored cells. Formats that whole rows or columns carry are
      // taken away separately, and only for the kinds that clear formats.
      if (kind === 'all' || kind === 'formats')
        for (const range of ranges) formatLines(book, sheet, range, () => undefined)
    }),
  )
}

export function clear(ctl: SheetController, kind: ClearKind): unknown {
  const done = clearRanges(ctl, rangesOf(ctl.sel), kind)
  // Clearing notes or links leaves no recorded step.
  if (kind !== 'notes' && kind !== 'links') ctl.recordStep({ kind: 'clear', what: kind })
  return done
}

/**
 * The edge from which a fill starts, one row or column thick. For B2:D5, `down` gives B2:D2 and
 * `left` gives D2:D5.
 */
const SOURCES: Record<FillDirection, (range: CellRange) => CellRange> = {
  down: range => ({ ...range, bottom: range.top }),
  right: range => ({ ...range, right: range.left }),
  up: range => ({ ...range, top: range.bottom }),
  left: range => ({ ...range, left: range.right }),
}

/** Where the row or column lies that one alone is filled from. */
const BEFORE = { down: 'up', right: 'left', up: 'down', left: 'right' } as const

/** The range from the first to the last of its rows that a filter shows. */
function betweenShown(ctl: SheetController, range: CellRange): CellRange[] {
  // The edges must be rows that are shown, as one of them becomes the source. Of rows 2 to 9 with
  // 2, 3 and 6 hidden, 4 to 9 are left, with 6 still inside. An area that is hidden as a whole
  // drops out.
  const parts = shownParts(ctl, range)
  return parts.length ? [{ ...range, top: parts[0].top, bottom: parts.at(-1)!.bottom }] : []
}

/** Each selected area from its own first row or column. */
export function fillDir(ctl: SheetController, direction: FillDirection): unknown {
  const ranges = rangesOf(ctl.sel).flatMap(range => betweenShown(ctl, writtenPart(ctl.sheet, range)))
  const fills = ranges.map(to => ({ from: SOURCES[direction](to), to }))
  // An area one row high is its own source when filled down, so there is nothing in it to repeat.
  // Filled to the right, the same row has its first cell as source and goes the usual way.
  const isAlone = ({ from, to }: Fill) => sameRange(from, to)
  // In the direction of the fill: one may get what came into the one before it.
  const alone = ranges.filter((_, i) => isAlone(fills[i])).sort(inReadingOrder)
  // With rows 4 and 5 selected as separate areas and filled up, 5 must first get row 6, so that 4
  // then gets the new content of 5.
  if (direction === 'up' || direction === 'left') alone.reverse()
  copyBefore(ctl, direction, alone)
  const others = fills.filter(fill => !isAlone(fill))
  if (others.length) return fillEach(ctl, others)
}

/** Rows or columns that are filled alone get what stands in the one before them that can be seen. */
function copyBefore(ctl: SheetController, direction: FillDirection, ranges: readonly CellRange[]): void {
  const { book, sheet, calc } = ctl
  const copies = ranges.flatMap(range => {
    const { top, left } = range
    const { r, c } = step(ctl, { r: top, c: left }, BEFORE[direction])
    // Where `step` does not move there is nothing to copy from. The offsets lead from the target
    // to its source: row 7 with row 4 as the nearest shown one above gives -3 rows.
    return r === top && c === left ? [] : [{ range, rows: r - top, cols: c - left }]
  })
  if (!copies.length) return
  // Asked for before anything is written; the functions it gives run on the filled ranges after
  // the paste.
  const goOn = copies.map(({ range, rows, cols }) =>
    continuingColumns(book, sheet, shifted(range, rows, cols)),
  )
  const filled = copies.map(({ range }) => range)
  writingRecords(ctl, sheet, filled, () => {
    // Each source is copied inside the loop and not beforehand, so that a range can take over what
    // the one before it has just received. Going by shown parts leaves hidden rows unwritten.
    for (const { range, rows, cols } of copies)
      for (const part of shownParts(ctl, range)) {
        const from = shifted(part, rows, cols)
        pasteClip(book, calc, copyRange(sheet, calc, from, false), sheet, part)
      }
  })
  for (const [i, range] of filled.entries()) goOn[i](range)
}

/**
 * Does not check the edges of the sheet or of a target; `repeatMerges` drops what sticks out
 * afterwards.
 */
const shifted = ({ top, left, bottom, right }: CellRange, rows: number, cols: number): CellRange => ({
  top: top + rows,
  left: left + cols,
  bottom: bottom + rows,
  right: right + cols,
})

/**
 * In `fillDir`, `to` contains `from`: filling rows 2 to 5 down has row 2 as `from` and rows 2 to 5
 * as `to`.
 */
interface Fill {
  from: CellRange
  to: CellRange
}

export const fillRange = (ctl: SheetController, from: CellRange, to: CellRange): unknown =>
  fillEach(ctl, [{ from, to }])

/**
 * Plans the cells of all fills first, then writes them with what belongs to them: merged areas,
 * colours and entry rules. `plans`, `added` and `goOn` all run parallel to `clipped`, so the index
 * must stay the same throughout.
 */
function fillEach(ctl: SheetController, fills: readonly Fill[]): unknown {
  const { book, sheet } = ctl
  // The fill handle of whole rows or columns: only their length is cut, not the way that was dragged.
  const clipped = fills.map(({ from, to }) => {
    const source = book.clip(sheet, from)
    // An edge shared with the source follows its clipped edge. Whole column B dragged to B:D
    // shares the bottom, so the target ends where the clipped source does, while its right edge
    // stays at D.
    const bottom = to.bottom === from.bottom ? source.bottom : to.bottom
    const right = to.right === from.right ? source.right : to.right
    return { source, target: { ...to, bottom, right } }
  })
  const read = () =>
    eachPart(clipped, ({ source, target }) =>
      fillSteps(book, sheet, ctl.calc, source, target, ctl.filteredOf()),
    )
  return ctl.applyPlanned('cells', read, plans => {
    const goOn = clipped.map(({ source }) => continuingColumns(book, sheet, source))
    const added = clipped.map(({ source, target }) => filledPart(source, target))
    // Only this list leaves out the nulls. `added` keeps them, as it is read by index below.
    const written = added.filter(part => part !== null)
    writingRecords(ctl, sheet, written, () => {
      for (const [i, { source, target }] of clipped.entries()) {
        book.setAllowedCells(plans[i])
        repeatMerges(ctl, source, target)
        const part = added[i]
        if (!part) continue
        copyColours(ctl, sheet.field('cond'), source, part)
        copyEntryRules(ctl, source, part)
      }
    })
    for (const [i, { target }] of clipped.entries()) goOn[i](target)
  })
}

/** Merged areas of the source come again in each copy of it that is whole. */
function repeatMerges(ctl: SheetController, from: CellRange, to: CellRange): void {
  const { book, sheet } = ctl
  const merges = sheet.mergesIn(from).filter(area => holds(from, area))
  // With a hidden row in the target no merged area is repeated, since it could cover cells that
  // the fill leaves alone.
  const hidden = [...ctl.filteredOf()].some(r => r >= to.top && r <= to.bottom)
  if (!merges.length || hidden || !actionAllowed(sheet, 'formatCells')) return
  const [height, width] = [from.bottom - from.top + 1, from.right - from.left + 1]
  const areas: CellRange[] = []
  // Starts at the first copy that lies wholly at or after the top of the target, in step with the
  // source. A source in rows 5 and 6 with a target from row 0 starts at 5 - 2 * 2 = 1. The last
  // copies may stick out, which the filter below sorts out.
  for (let r = from.top - height * Math.floor((from.top - to.top) / height); r <= to.bottom; r += height)
    for (let c = from.left - width * Math.floor((from.left - to.left) / width); c <= to.right; c += width)
      areas.push(...merges.map(area => shifted(area, r - from.top, c - from.left)))
  book.mergeEach(
    sheet,
    to,
    areas.filter(area => holds(to, area)),
  )
}

/** What a fill adds to its source. Several cells that are filled backwards add the copies that are whole. */
function filledPart(from: CellRange, to: CellRange): CellRange | null {
  const back = (start: number, end: number, first: number) => {
    const length = end - start + 1
    return start - length * Math.floor((start - first) / length)
  }
  // The first side on which the target goes beyond the source decides: below, right, above, then
  // left. Null means that it adds nothing.
  if (to.bottom > from.bottom) return { ...to, top: from.bottom + 1 }
  if (to.right > from.right) return { ...to, left: from.right + 1 }
  const top = back(from.top, from.bottom, to.top)
  if (top < from.top) return { ...to, top, bottom: from.top - 1 }
  const left = back(from.left, from.right, to.left)
  return left < from.left ? { ...to, left, right: from.left - 1 } : null
}

export function toggleCheck({ book, sheet }: SheetController, r: number, c: number): void {
  const cell = sheet.cell(r, c)
  // Any value but true becomes true, and a formula gives way to the plain value. A cell that is
  // not stored stays so.
  if (cell) book.setCell(sheet, r, c, { ...cell, f: undefined, v: cell.v !== true }, true)
}
