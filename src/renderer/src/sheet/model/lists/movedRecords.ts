// Moved and copied records: pasted at another place of a list, they are counted there by a running balance, as they are after a
// sort. It belongs to the rows (`runningColumns.ts`).

import { key } from '../address'
import { movedBeginning } from '../beginning'
import type { Clip } from '../clipboard'
import { MOST_EMPTY, runThrough, sharedFormula } from '../continuing'
import type { Evaluator } from '../evaluator'
import { rewriteFormulas } from '../positions'
import type { CellRange } from '../records'
import { moveFormula, rewriteRefs, withOtherRow } from '../references'
import { filledIn, isFilled } from '../regions'
import type { Sheet, Workbook } from '../workbook'
import type { WasFilled } from './filledBefore'
import { listAt } from './lists'

/** How a column went on through records that stood together before they were cut. */
interface Passage {
  /** The row that it went on from; null for the first records of the list. */
  before: number | null
  /** The row that went on from them, and its formula without them. */
  after: { r: number; f: string } | null
  /** Their first in time. */
  own: { r: number; f: string }
}

/** A column that went on through the copied records: where, from the first in time to the last. */
interface Running {
  c: number
  passages: readonly Passage[]
}

/**
 * To be called before the clip is pasted; what it hands out, with the cells that were written. A copy is a new record only where
 * none stood: over another one it stays as it was copied.
 */
export function movingRecords(
  book: Workbook,
  calc: Evaluator,
  clip: Clip,
  sheet: Sheet,
  places: readonly CellRange[],
): (written: CellRange, wasFilled: WasFilled) => void {
  const { range, rows } = clip
  const from = book.sheet(clip.sheetId)
  const isOpen = !from?.field('protect') && !sheet.field('protect')
  const running = from && !clip.stands && isOpen ? runningThrough(from, range, rows) : []
  const free = new Set(
    places.flatMap(({ top, left }) =>
      rows.map((_, i) => top + i).filter(r => running.length && isFree(sheet, r, left)),
    ),
  )
  const begun = running.flatMap(({ c }) =>
    places.flatMap(
      ({ top }) => beginningAt(sheet, c, { ...range, top, bottom: top + rows.length - 1 }) ?? [],
    ),
  )
  return (written, wasFilled) => {
    const isWhole = written.left === range.left && written.bottom - written.top + 1 === rows.length
    if (!running.length || !isWhole) return
    book.transact(() => {
      for (const each of running) {
        const column = { ...written, left: each.c, right: each.c }
        const isOver = rows.some((_, i) => wasFilled(written.top + i, column) && !free.has(written.top + i))
        if (clip.cut || !isOver) goOn(book, calc, each, from!, sheet, written, clip.cut, isOver)
      }
      for (const { r, c, f } of begun)
        if (free.has(r) && r === written.top) sheet.cells.set(key(r, c), { ...sheet.cell(r, c), f })
    })
  }
}

/** Whether a row of a table has no more than the formulas of its columns, as one that was inserted. */
function isFree(sheet: Sheet, r: number, c: number): boolean {
  const table = sheet.tableAt(r, c)
  return !!table && filledIn(sheet, { ...table[1].range, top: r, bottom: r }).every(([, , { f }]) => f)
}

/** The formula with which a column begins in the first of the rows that are written over, where it goes on from the last. */
function beginningAt(
  sheet: Sheet,
  c: number,
  written: CellRange,
): { r: number; c: number; f: string } | null {
  const { top: r, bottom: last } = written
  const [f, next] = [r, last + 1].map(row => sheet.cell(row, c)?.f)
  if (!f || !next || !goesOnFrom(next, last + 1, last, { left: c, right: c })) return null
  const usual = moveFormula(next, r - last - 1, 0)
  const records = { ...written, bottom: last + 1 }
  return movedBeginning(sheet, records, f, usual, r, r) === null ? null : { r, c, f }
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

/** The cut rows in groups between which the column holds something else, as those of a filtered list do. */
function groupsOf(sheet: Sheet, c: number, rows: readonly number[]): { top: number; bottom: number }[] {
  const groups: { top: number; bottom: number }[] = []
  for (const r of rows) {
    const last = groups.at(-1)
    if (last && (r === last.bottom + 1 || r === filledFrom(sheet, c, last.bottom, 1))) last.bottom = r
    else groups.push({ top: r, bottom: r })
  }
  return groups
}

/** Columns that go on from row to row, down the list or up. */
function runningThrough(sheet: Sheet, range: CellRange, rows: readonly number[]): Running[] {
  const running: Running[] = []
  for (let c = range.left; c <= range.right; c++) {
    const groups = groupsOf(sheet, c, rows)
    if (!groups.every(({ top, bottom }) => sheet.cell(top, c)?.f && sheet.cell(bottom, c)?.f)) continue
    for (const step of [1, -1] as const) {
      const inTime = step > 0 ? groups : [...groups].reverse()
      const passages = inTime.flatMap(group => passageOf(sheet, c, { ...range, ...group }, step) ?? [])
      if (!passages.length) continue
      running.push({ c, passages })
      break
    }
  }
  return running
}

function passageOf(sheet: Sheet, c: number, block: CellRange, step: 1 | -1): Passage | null {
  const [far, near] = step > 0 ? [block.top, block.bottom] : [block.bottom, block.top]
  const own = sheet.cell(far, c)!.f!
  const beside = filledFrom(sheet, c, far, -step as 1 | -1)
  const before = goesOnFrom(own, far, beside, block) ? beside : null
  const r = filledFrom(sheet, c, near, step)
  const next = sheet.cell(r, c)?.f
  const isRead = !!next && goesOnFrom(next, r, near, block)
  if (before === null && !isRead) return null
  const without = (f: string) =>
    before === null ? moveFormula(own, r - far, 0) : withOtherRow(f, sheet.name, near, before)
  return { before, after: isRead ? { r, f: without(next) } : null, own: { r: far, f: own } }
}

/**
 * The formula of a row in the list that the records were cut from. What these leave empty hides there how the column goes on,
 * but they know it themselves.
 */
function usualInList(sheet: Sheet, c: number, passages: readonly Passage[], r: number): string | undefined {
  const usual = passages.find(({ before, own }) => before !== null && Math.abs(before - own.r) === 1)?.own
  if (!usual) return
  const step = Math.sign(usual.r - r)
  let at = r
  while (at !== usual.r && isFilled(sheet.cell(at, c))) at += step
  const isSameList =
    at === usual.r || passages.some(({ before, after }) => at - step === before || at - step === after?.r)
  return isSameList ? moveFormula(usual.f, r - usual.r, 0) : undefined
}

/** Of the list that holds the row, or of the table that takes it in. */
function recordsAt(book: Workbook, sheet: Sheet, calc: Evaluator, r: number, c: number): CellRange {
  const above = sheet.tableAt(r, c) ? null : sheet.tableAt(r - 1, c)
  return listAt(book, sheet, calc, above && !above[1].totals ? r - 1 : r, c).records
}

function goOn(
  book: Workbook,
  calc: Evaluator,
  { c, passages }: Running,
  from: Sheet,
  to: Sheet,
  written: CellRange,
  isCut: boolean,
  isOver: boolean,
): void {
  const { top, bottom } = written
  const followers = isCut ? passages.flatMap(({ after }) => after ?? []) : []
  const were = followers.map(({ r }) => from.cell(r, c)!)
  for (const [i, { r, f }] of followers.entries()) from.cells.set(key(r, c), { ...were[i], f })
  const [above, below] = [filledFrom(to, c, top, -1), filledFrom(to, c, bottom, 1)]
  const records = recordsAt(book, to, calc, top, c)
  const f =
    (isCut && from === to ? usualInList(to, c, passages, top) : undefined) ??
    sharedFormula(to, records, c, top, bottom)
  const isDown = !!f && goesOnFrom(f, top, above, written)
  const [first, far, beside] = isDown
    ? [f, top, above]
    : [f && moveFormula(f, bottom - top, 0), bottom, below]
  if (!f || !first || !goesOnFrom(first, far, beside, written)) {
    // They have left the list: its balance still counts them.
    for (const [i, { r }] of followers.entries()) from.cells.set(key(r, c), were[i])
    return
  }
  if (isCut && goesOnFrom(first, far, beside, { left: c, right: c })) {
    const [near, last, next] = isDown ? [bottom, above, below] : [top, below, above]
    const goesOn = to.cell(next, c)?.f
    const closings: [from: Place, to: Place][] = []
    const { before, after } = passages.at(-1)!
    if (!after && before !== null)
      closings.push([
        [to, near],
        [from, before],
      ])
    if (!isOver && (!goesOn || !goesOnFrom(goesOn, next, last, written)))
      closings.push([
        [to, last],
        [to, near],
      ])
    const isOwn = (on: Sheet, r: number) =>
      on === to && (r === last || r === next || (r >= top && r <= bottom))
    if (closings.length) followClosings(book, c, closings, isOwn)
  }
  for (let r = top; r <= bottom; r++)
    to.cells.set(key(r, c), { ...to.cell(r, c), f: moveFormula(f, r - top, 0) })
  runThrough(to, calc, records, c, f, top, bottom)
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
