// Moved records: cut from one place of a list and pasted at another, they are counted there by a running balance, as they are
// after a sort. It belongs to the rows (`runningColumns.ts`).

import { key } from '../address'
import type { Clip } from '../clipboard'
import { MOST_EMPTY, runThrough, sharedFormula } from '../continuing'
import type { Evaluator } from '../evaluator'
import { rewriteFormulas } from '../positions'
import type { CellRange } from '../records'
import { moveFormula, rewriteRefs, withOtherRow } from '../references'
import { isFilled } from '../regions'
import type { Sheet, Workbook } from '../workbook'
import { listAt } from './lists'

/** How a column went on through records before they were cut. */
interface Passage {
  c: number
  /** The row that it went on from; null for the first records of the list. */
  before: number | null
  /** The row that went on from them, and its formula without them. */
  after: { r: number; f: string } | null
}

/** To be called before the clip is pasted; what it hands out, with the cells that were written. */
export function movingRecords(
  book: Workbook,
  calc: Evaluator,
  clip: Clip,
  sheet: Sheet,
): (written: CellRange) => void {
  const { range, rows } = clip
  const from = book.sheet(clip.sheetId)
  const isBlock = clip.cut && !clip.isGone && rows.length > 0 && rows.at(-1)! - rows[0] + 1 === rows.length
  const isOpen = !from?.field('protect') && !sheet.field('protect')
  const passages =
    from && isBlock && isOpen ? passagesOf(from, { ...range, top: rows[0], bottom: rows.at(-1)! }) : []
  return written => {
    const isWhole = written.left === range.left && written.bottom - written.top + 1 === rows.length
    if (!passages.length || !isWhole) return
    book.transact(() => {
      for (const passage of passages) goOn(book, calc, passage, from!, sheet, written)
    })
  }
}

/**
 * Whether the formula of a row goes on from another row on its sheet: it reads a single cell there, in one of these columns,
 * or all rows from there to its own, as a sum so far does.
 */
function goesOnFrom(
  formula: string,
  r: number,
  from: number,
  { left: first, right: last }: Pick<CellRange, 'left' | 'right'>,
): boolean {
  let isRead = false
  rewriteRefs(formula, reference => {
    const { context, range } = reference
    const { top, bottom, left, right, $top, $bottom } = range
    if (context?.length || typeof top !== 'number' || typeof bottom !== 'number') return reference
    const isNear = typeof left === 'number' && left === right && left >= first && left <= last
    const isCell = top === from && bottom === from && !$top && isNear
    const isSoFar = from < r ? top <= from && bottom === r && !$bottom : bottom >= from && top === r && !$top
    isRead ||= isCell || isSoFar
    return reference
  })
  return isRead
}

/** The next row in which the column holds something, within reason. */
function filledFrom(sheet: Sheet, c: number, from: number, step: 1 | -1): number {
  let r = from + step
  while (r > 0 && Math.abs(r - from) < MOST_EMPTY && !isFilled(sheet.cell(r, c))) r += step
  return r
}

/** Columns that go on from row to row, down the list or up. */
function passagesOf(sheet: Sheet, block: CellRange): Passage[] {
  const passages: Passage[] = []
  for (let c = block.left; c <= block.right; c++) {
    const ends = [sheet.cell(block.top, c)?.f, sheet.cell(block.bottom, c)?.f]
    if (!ends[0] || !ends[1]) continue
    for (const step of [1, -1] as const) {
      const [far, near] = step > 0 ? [block.top, block.bottom] : [block.bottom, block.top]
      const own = ends[step > 0 ? 0 : 1]!
      const beside = filledFrom(sheet, c, far, -step as 1 | -1)
      const before = goesOnFrom(own, far, beside, block) ? beside : null
      const r = filledFrom(sheet, c, near, step)
      const next = sheet.cell(r, c)?.f
      const isRead = !!next && goesOnFrom(next, r, near, block)
      if (before === null && !isRead) continue
      const without = (f: string) =>
        before === null ? moveFormula(own, r - far, 0) : withOtherRow(f, sheet.name, near, before)
      passages.push({ c, before, after: isRead ? { r, f: without(next) } : null })
      break
    }
  }
  return passages
}

function goOn(
  book: Workbook,
  calc: Evaluator,
  { c, before, after }: Passage,
  from: Sheet,
  to: Sheet,
  written: CellRange,
): void {
  const { top, bottom } = written
  const was = after && from.cell(after.r, c)
  if (after) from.cells.set(key(after.r, c), { ...was, f: after.f })
  const f = sharedFormula(to, listAt(book, to, calc, top, c).records, c, top, bottom)
  const [above, below] = [filledFrom(to, c, top, -1), filledFrom(to, c, bottom, 1)]
  const isDown = !!f && goesOnFrom(f, top, above, written)
  const [first, far, beside] = isDown
    ? [f, top, above]
    : [f && moveFormula(f, bottom - top, 0), bottom, below]
  if (!f || !first || !goesOnFrom(first, far, beside, written)) {
    // They have left the list: its balance still counts them.
    if (after) from.cells.set(key(after.r, c), was!)
    return
  }
  if (goesOnFrom(first, far, beside, { left: c, right: c })) {
    const [near, last, next] = isDown ? [bottom, above, below] : [top, below, above]
    const goesOn = to.cell(next, c)?.f
    const closings: [from: Place, to: Place][] = []
    if (!after && before !== null)
      closings.push([
        [to, near],
        [from, before],
      ])
    if (!goesOn || !goesOnFrom(goesOn, next, last, written))
      closings.push([
        [to, last],
        [to, near],
      ])
    const isOwn = (on: Sheet, r: number) => on === to && (r === last || (r >= top && r <= bottom))
    if (closings.length) followClosings(book, c, closings, isOwn)
  }
  for (let r = top; r <= bottom; r++)
    to.cells.set(key(r, c), { ...to.cell(r, c), f: moveFormula(f, r - top, 0) })
  runThrough(to, calc, c, f, top, bottom)
}

type Place = readonly [sheet: Sheet, r: number]

/**
 * What names the closing balance of a list from without, as the next month does, names that of the record which is the last by
 * now. `isOwn` tells the rows of which a formula means its own balance.
 */
function followClosings(
  book: Workbook,
  c: number,
  closings: readonly (readonly [from: Place, to: Place])[],
  isOwn: (on: Sheet, r: number) => boolean,
): void {
  const follow = (formula: string, here: Sheet | null) =>
    rewriteRefs(formula, reference => {
      const { context = [], range } = reference
      const { top, bottom, left, right } = range
      const on = context.length ? context.length === 1 && book.sheetByName(context[0]) : here
      if (!on || typeof top !== 'number' || top !== bottom || left !== c || right !== c) return reference
      const named = closings.reduce<Place>(
        (at, [from, to]) => (at[0] === from[0] && at[1] === from[1] ? to : at),
        [on, top],
      )
      const moved = { ...reference, range: { ...range, top: named[1], bottom: named[1] } }
      return named[0] === on ? moved : { ...moved, context: named[0] === here ? [] : [named[0].name] }
    })
  rewriteFormulas(book, (formula, here, _at, isRule) => (isRule ? formula : follow(formula, here)), isOwn)
}
