// Inserting and deleting rows, columns and cells.

import {
  type InsertKind,
  isAllShown,
  type RemoveKind,
  rangesOf,
  type SheetController,
  span,
} from '../../commands'
import { holds, inRange, key, overlaps } from '../../model/address'
import { birthsOf } from '../../model/clipboard'
import { closingUp, continueLines, followInserted } from '../../model/continuing'
import { isGroupTitle } from '../../model/lists/groupTitles'
import { joinFilter } from '../../model/lists/growth'
import { listAt } from '../../model/lists/lists'
import { cutsTables, shiftLists } from '../../model/lists/movedLists'
import { recordTest } from '../../model/lists/recordTest'
import { removeTable } from '../../model/lists/tableRemoval'
import { moveOutputs } from '../../model/movedOutputs'
import { pushRanges } from '../../model/movedRanges'
import { plannedShift, rewriteFormulas, shiftLines } from '../../model/positions'
import { type CellKey, type CellRange, type CellRecord, MAX_COLS, MAX_ROWS } from '../../model/records'
import { shiftFormula } from '../../model/references'
import { filledIn, isFilled, storedIn } from '../../model/regions'
import { changeWithRuns, tabsOf } from '../../model/runs'
import { type Axis, limitOf, NO_ROOM, type Shift, scattered, shiftIndex, shiftRange } from '../../model/shift'
import type { ShiftPlan } from '../../model/shiftSheet'
import { tellCutBlock } from '../../model/together/cutBlocks'
import { readied } from '../../model/together/renewal'
import type { Sheet } from '../../model/workbook'

const HIDDEN_ROWS = 'في التحديد صفوف تخفيها التصفية. امسح التصفية أو حدّد صفوفًا ظاهرة فقط؛ لم يُحذف شيء.'
const CUT_TABLE = 'سينقسم بذلك جدول. أدرج أو احذف صفوفًا أو أعمدة كاملة؛ لم يتغير شيء.'
const CUT_MERGES = 'ستنقسم بذلك خلايا مدمجة. ألغِ دمجها أولًا؛ لم يتغير شيء.'

const AXES = {
  rows: 'rows',
  cellsDown: 'rows',
  cellsUp: 'rows',
  cols: 'cols',
  cellsRight: 'cols',
  cellsLeft: 'cols',
} as const

const linesOf = ({ top, left, bottom, right }: CellRange, axis: Axis) =>
  axis === 'rows' ? { at: top, count: bottom - top + 1 } : { at: left, count: right - left + 1 }

export const shiftedSize = ({ sheet }: SheetController): number => sheet.cells._map.size

/** False when it was refused; the user is told why. */
export function insertAt(
  ctl: SheetController,
  range: CellRange,
  kind: InsertKind,
  plan?: ShiftPlan,
): boolean {
  const axis = AXES[kind]
  const { at, count } = linesOf(range, axis)
  if (kind !== axis) return shiftBlock(ctl, range, axis, 1)
  const { book, sheet, calc } = ctl
  const isBelowTitles = axis === 'rows' && isTitled(ctl, at)
  return book.transact(() => {
    const shift = { axis, at, count }
    const done = shiftLines(book, sheet, shift, plan)
    if (!done) void ctl.dialogs.info('تعذّر الإدراج', NO_ROOM)
    else
      continueLines(book, sheet, calc, { axis, at, count }, isBelowTitles ? at + count : at ? at - 1 : null)
    return done
  })
}

/** Whether the row above names the columns of the list that begins in this row, or its group that does. */
function isTitled({ book, sheet, calc, sel }: SheetController, r: number): boolean {
  const { records, headings } = listAt(book, sheet, calc, r, sel.active.c)
  if (records.top >= r) return headings > 0 && records.top === r
  return recordTest(book, sheet, records).isRecord(r) && isGroupTitle(book, sheet, calc, records, r - 1)
}

/** Rows that a filter hides stay. False when it was refused; the user is told why. */
export function removeAt(ctl: SheetController, range: CellRange, kind: RemoveKind): boolean {
  const axis = AXES[kind]
  if (kind !== axis) return shiftBlock(ctl, range, axis, -1)
  const removal = removalOf(ctl, axis, [range])
  return !!removal && removeLines(ctl, removal)
}

interface Removal {
  shift: Shift
  /** All rows or columns that go, in ascending order. */
  lines: readonly number[]
}

/** The rows or columns of the ranges but for those that a filter hides; null when none is left, and the user is told. */
function removalOf(ctl: SheetController, axis: Axis, ranges: readonly CellRange[]): Removal | null {
  const { book, sheet } = ctl
  const hidden = axis === 'rows' ? ctl.filteredOf() : new Set<number>()
  const selected = ranges.flatMap(range => {
    const { at, count } = linesOf(axis === 'rows' ? book.clip(sheet, range) : range, axis)
    return span(at, at + count - 1)
  })
  const lines = [...new Set(selected)].filter(i => !hidden.has(i)).sort((a, b) => a - b)
  if (!lines.length) {
    void ctl.dialogs.info('لا يمكن الحذف', HIDDEN_ROWS)
    return null
  }
  const { at, count } = linesOf(ranges[0], axis)
  const isBlock = ranges.length === 1 && ![...hidden].some(r => r >= at && r < at + count)
  return { lines, shift: isBlock ? { axis, at, count: -count } : scattered(axis, lines, -1) }
}

/**
 * What fills several cells from the first of them, a formula with several results or a merged area, where that one goes and
 * others stay: it goes on in the first cell that is left. By the cells where they stand then.
 */
function lastingContents(
  calc: SheetController['calc'],
  sheet: Sheet,
  shift: Shift,
  lines: readonly number[],
): [CellKey, CellRecord][] {
  const gone = new Set(lines)
  const filled = [...calc.spillsOf(sheet).map(({ range }) => range), ...sheet.mergeList()]
  return filled.flatMap(({ top, left, bottom, right }): [CellKey, CellRecord][] => {
    const [first, last] = shift.axis === 'rows' ? [top, bottom] : [left, right]
    let next = first
    while (next <= last && gone.has(next)) next++
    const record = sheet.cell(top, left)
    const to = next > first && next <= last ? shiftIndex(next, shift) : null
    if (to === null || !record) return []
    const at = shift.axis === 'rows' ? key(to, left) : key(top, to)
    const { f } = record
    return [[at, f ? { ...record, f: shiftFormula(f, sheet.name, true, shift) } : record]]
  })
}

/**
 * A table that loses its titles becomes a range, whose cells its formulas name from then on, and a filter without titles
 * ends: else the first record would be taken for them. Whether there was such a table.
 */
function dropHeadless(
  book: SheetController['book'],
  sheet: Sheet,
  gone: ReadonlySet<number>,
  within?: CellRange,
): boolean {
  const isHeadless = (range: CellRange) =>
    gone.has(range.top) &&
    (!within || holds(within, { ...range, bottom: range.top })) &&
    !span(range.top, range.bottom).every(r => gone.has(r))
  const tables = [...(sheet.peek('tables')?.entries() ?? [])]
  const headless = tables.filter(([, { header, range }]) => header && isHeadless(range))
  for (const [id] of headless) removeTable(book, sheet, id)
  const filter = sheet.field('filter')
  if (filter && isHeadless(filter.range)) book.setSheet(sheet.id, { filter: null })
  return headless.length > 0
}

/** Whether an empty row that ends the sheet's filter is one of these. */
function partsFilter(sheet: Sheet, rows: readonly number[]): boolean {
  const { range } = sheet.field('filter') ?? {}
  const next = range && { ...range, top: range.bottom + 1, bottom: range.bottom + 1 }
  return !!next && rows.includes(next.top) && !filledIn(sheet, next).length
}

function removeLines(
  { book, sheet, calc }: SheetController,
  { shift, lines }: Removal,
  plan?: ShiftPlan,
): boolean {
  const isPlanned = shift.axis === 'cols' || !dropHeadless(book, sheet, new Set(lines))
  const lasting = lastingContents(calc, sheet, shift, lines)
  const isGap = shift.axis === 'rows' && partsFilter(sheet, lines)
  const go = () =>
    book.transact(() => {
      if (!shiftLines(book, sheet, shift, isPlanned ? plan : undefined)) return false
      for (const [at, record] of lasting) sheet.cells.set(at, record)
      if (isGap) joinFilter(book, sheet, calc)
      return true
    })
  return shift.axis === 'rows' ? closingUp(book, sheet, calc, lines, go) : go()
}

/** Reads first where the cells of the sheet go: while that lasts, the step can be given up. */
function afterPlanning(ctl: SheetController, shift: Shift, change: (plan: ShiftPlan) => void): unknown {
  const { book, sheet } = ctl
  const read = () => readied(book, plannedShift(sheet, shift), plan => plan)
  const write = (plan: ShiftPlan) => {
    // The user may look at another sheet by now.
    if (ctl.showSheet(sheet.id)) change(plan)
  }
  return ctl.applyPlanned('cells', read, write, sheet)
}

/** As many rows as can be seen of the selected ones. */
function shownRows(ctl: SheetController): CellRange {
  const { range } = ctl.sel
  const { top, bottom } = range
  const hidden = [...ctl.filteredOf()].filter(r => r >= top && r <= bottom).length
  return { ...range, bottom: Math.max(top, bottom - hidden) }
}

/** Before each of several selected areas as many rows or columns as can be seen of it. Those that touch are one. */
function insertApart(ctl: SheetController, axis: Axis): void {
  const { book, sheet, sel } = ctl
  const hidden = [...(axis === 'rows' ? ctl.filteredOf() : [])]
  const blocks: { at: number; end: number; count: number }[] = []
  for (const { at, count } of rangesOf(sel)
    .map(range => linesOf(range, axis))
    .sort((a, b) => a.at - b.at)) {
    const last = blocks.at(-1)
    if (last && at <= last.end) last.end = Math.max(last.end, at + count)
    else blocks.push({ at, end: at + count, count: 0 })
  }
  for (const block of blocks) {
    const { at, end } = block
    block.count = Math.max(1, end - at - hidden.filter(i => i >= at && i < end).length)
  }
  const { row, col } = sheet.usedEnd()
  const total = blocks.reduce((sum, { count }) => sum + count, 0)
  if ((axis === 'rows' ? row : col) + total >= limitOf(axis)) {
    void ctl.dialogs.info('تعذّر الإدراج', NO_ROOM)
    return
  }
  const blockAt = (at: number, count: number): CellRange =>
    axis === 'rows'
      ? { ...sel.range, top: at, bottom: at + count - 1 }
      : { ...sel.range, left: at, right: at + count - 1 }
  // The last one first: those before it stay where they are.
  book.transact(() => {
    for (const { at, count } of blocks.toReversed())
      if (insertAt(ctl, blockAt(at, count), axis))
        ctl.recordStep({ kind: 'insert', what: axis }, blockAt(at, count))
  })
  let before = 0
  const [main, ...areas] = blocks.map(({ at, count }) => {
    before += count
    return blockAt(at + before - count, count)
  })
  ctl.selectRange(main, areas)
}

export function insert(ctl: SheetController, kind: InsertKind): unknown {
  const axis = AXES[kind]
  if (kind === axis && ctl.sel.areas?.length) return insertApart(ctl, axis)
  const range = kind === 'rows' ? shownRows(ctl) : ctl.sel.range
  const change = (plan?: ShiftPlan) => {
    if (insertAt(ctl, range, kind, plan)) ctl.recordStep({ kind: 'insert', what: kind }, range)
  }
  return kind === axis ? afterPlanning(ctl, { axis, ...linesOf(range, axis) }, change) : change()
}

export function remove(ctl: SheetController, kind: RemoveKind): unknown {
  const axis = AXES[kind]
  const { range, areas } = ctl.sel
  const record = (at: CellRange) => ctl.recordStep({ kind: 'remove', what: kind }, at)
  if (kind !== axis) return removeAt(ctl, range, kind) && record(range)
  const removal = removalOf(ctl, axis, rangesOf(ctl.sel))
  if (!removal) return
  return afterPlanning(ctl, removal.shift, plan => {
    if (!removeLines(ctl, removal, plan)) return
    if (!areas?.length) return record(range)
    // The last one first: a macro deletes them one by one.
    for (const i of removal.lines.toReversed())
      record(axis === 'rows' ? { ...range, top: i, bottom: i } : { ...range, left: i, right: i })
  })
}

const behind = (block: CellRange, onward: CellRange, axis: Axis): CellRange =>
  axis === 'rows' ? { ...onward, top: block.bottom + 1 } : { ...onward, left: block.right + 1 }

/**
 * Moves the cells from the range on with their merged areas; formulas follow. False when it was refused: filled cells
 * would leave the sheet, a merged area would be cut, or the sheet is protected.
 */
function shiftBlock(ctl: SheetController, range: CellRange, axis: Axis, sign: 1 | -1): boolean {
  const { book, sheet } = ctl
  const block = book.clip(sheet, range)
  const by = sign * linesOf(block, axis).count
  const onward = axis === 'rows' ? { ...block, bottom: MAX_ROWS - 1 } : { ...block, right: MAX_COLS - 1 }
  const merges = sheet.mergesIn(onward)
  const isCut = (area: CellRange) =>
    !holds(onward, area) || (sign < 0 && overlaps(block, area) && !holds(block, area))
  if (merges.some(isCut)) {
    void ctl.dialogs.info('خلايا مدمجة', CUT_MERGES)
    return false
  }
  if (cutsTables(sheet, block, onward, axis)) {
    void ctl.dialogs.info('جدول موجود', CUT_TABLE)
    return false
  }
  if (!isAllShown(ctl, axis === 'rows' ? onward : block)) return false
  const moved = (r: number, c: number): [number, number] => (axis === 'rows' ? [r + by, c] : [r, c + by])
  const shift = { axis, at: linesOf(block, axis).at, count: by }
  const follow = (formula: string, onSheet = true, isRule = false) =>
    changeWithRuns(
      formula,
      () => tabsOf(sheet),
      each => shiftFormula(each, sheet.name, onSheet, shift, within, isRule),
    )
  if (sign < 0 && axis === 'rows') dropHeadless(book, sheet, new Set(span(block.top, block.bottom)), block)
  const cells = storedIn(sheet, onward)
  // Where these are all that their columns have, what names the columns as a whole means them.
  const columns = { ...onward, top: 0, bottom: MAX_ROWS - 1 }
  const areAll = axis === 'cols' && filledIn(sheet, columns).every(([r, c]) => inRange(onward, r, c))
  const within = areAll ? { ...block, top: -1, bottom: Number.POSITIVE_INFINITY } : block
  const next = new Map<CellKey, CellRecord | null>(cells.map(([r, c]) => [key(r, c), null]))
  /** Where each of them stood. */
  const from = new Map<CellKey, CellKey>()
  for (const [r, c, cell] of cells) {
    const [row, col] = moved(r, c)
    if (inRange(onward, row, col)) {
      next.set(key(row, col), cell.f ? { ...cell, f: follow(cell.f) } : cell)
      from.set(key(row, col), key(r, c))
    } else if (sign > 0 && isFilled(cell)) {
      void ctl.dialogs.info('تعذّر الإدراج', NO_ROOM)
      return false
    }
  }
  const go = () =>
    book.transact(() => {
      const keys = [...next.keys()]
      const cut = birthsOf(
        book,
        sheet,
        keys.map(k => from.get(k) ?? null),
      )
      if (!book.setCells({ sheet, keys, records: [...next.values()], cut })) return false
      const moving = sign > 0 ? onward : behind(block, onward, axis)
      const [rows, cols] = axis === 'rows' ? [by, 0] : [0, by]
      const aside = sign < 0 ? { gone: block } : {}
      tellCutBlock(book, sheet, sheet, [{ block: moving, rows, cols }], { aside })
      for (const { top, left } of merges) sheet.merges.delete(key(top, left))
      for (const { top, left, bottom, right } of merges) {
        const first = moved(top, left)
        const last = moved(bottom, right)
        if (!inRange(onward, ...first) || !inRange(onward, ...last)) continue
        sheet.merges.set(key(...first), { bottom: last[0], right: last[1] })
      }
      rewriteFormulas(
        book,
        (formula, here, _at, isRule) => follow(formula, here === sheet, isRule),
        (here, r, c) => here === sheet && inRange(onward, r, c),
      )
      shiftLists(sheet, block, onward, shift)
      pushRanges(book, sheet, block, shift)
      moveOutputs(book, sheet, sheet, range => (holds(onward, range) ? shiftRange(range, shift) : null))
      if (axis === 'rows' && sign > 0) followInserted(book, sheet, shift, block)
      return true
    })
  return axis === 'rows' && sign < 0
    ? closingUp(book, sheet, ctl.calc, span(block.top, block.bottom), go, block)
    : go()
}
