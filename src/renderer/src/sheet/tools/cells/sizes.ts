// Heights of rows and widths of columns: asked for, fitted to their cells, hidden and shown.

import {
  askAbout,
  commandGroup,
  fittedHeights,
  type Need,
  rangesOf,
  type SheetController,
  type SizeCommands,
  span,
} from '../../commands'
import { type CellRange, MAX_COLS, MAX_ROWS } from '../../model/records'
import type { Axis } from '../../model/shift'
import { usedEndWithSpills } from '../../model/spilled'
import type { Sheet } from '../../model/workbook'
import { fittedWidths } from './fitting'

/**
 * Changes the size of rows or columns, or hides and shows them, through functions shared by both
 * axes. Selected ranges are turned into first and last lines, cut to a length the axis allows, and
 * flattened into indexes without repeats. A size asked for in a dialog is written once the answer
 * is in; fitted sizes are measured first and then written together in one transaction. Rows that a
 * filter hides are left alone, except when lines are shown again.
 */
const AXES = {
  rows: { title: 'ارتفاع الصف', label: 'الارتفاع (بكسل)', count: MAX_ROWS, most: 5000, mostFitted: 2000 },
  cols: { title: 'عرض العمود', label: 'العرض (بكسل)', count: MAX_COLS, most: 500, mostFitted: 200 },
}

/**
 * A value that is neither axis gets 'never', so it is not taken for columns.
 */
const needs = (what: Axis): Need =>
  what === 'rows' ? 'formatRows' : what === 'cols' ? 'formatColumns' : 'never'

type Lines = [first: number, last: number]

const linesOf = (what: Axis, { top, left, bottom, right }: CellRange): Lines =>
  what === 'rows' ? [top, bottom] : [left, right]

/** Of each selected range. */
const selectedLines = ({ sel }: SheetController, what: Axis): Lines[] =>
  rangesOf(sel).map(range => linesOf(what, range))

/** The lines of several spans, each once. */
const together = (spans: readonly (readonly number[])[]) => [...new Set(spans.flat())]

/** The same without rows that a filter hides. */
function shownLines(ctl: SheetController, what: Axis, spans: readonly (readonly number[])[]): number[] {
  const hidden = ctl.filteredOf()
  // Only rows are compared with the filter's set, because a column index could equal a hidden
  // row's number. Rows 3 to 6 with row 4 filtered out give 3, 5 and 6.
  return together(spans).filter(i => what === 'cols' || !hidden.has(i))
}

function setSize(
  { book }: SheetController,
  sheet: Sheet,
  what: Axis,
  indexes: readonly number[],
  size: number | null,
) {
  if (what === 'rows') book.setRowHeight(sheet, indexes, size)
  else book.setColWidth(sheet, indexes, size)
}

async function askSize(ctl: SheetController, what: Axis): Promise<void> {
  // Taken before the wait, so that the size is written to the sheet the question was asked about.
  const { sheet } = ctl
  const { title, label, most } = AXES[what]
  const [[start]] = selectedLines(ctl, what)
  const value = String(what === 'rows' ? sheet.rowHeight(start) : sheet.colWidth(start))
  const question = ctl.dialogs.form(title, [{ name: 'size', label, type: 'number', value }])
  const asked = await askAbout(ctl, rangesOf(ctl.sel), question)
  // An empty answer must become NaN: Number('') is 0 and would pass the check below as a size. A
  // typed 0 is accepted.
  const size = asked?.answer.size ? Number(asked.answer.size) : Number.NaN
  if (!asked || !Number.isFinite(size) || size < 0) return
  const selected = asked.now.flatMap(range => (range ? [linesOf(what, range)] : []))
  // The cut is counted from the first line: rows from 10 to the end of the sheet stop at 10 + 5000
  // = 5010.
  const spans = selected.map(([first, last]) => span(first, Math.min(last, first + most)))
  const lines = shownLines(ctl, what, spans)
  ctl.apply(needs(what), () => setSize(ctl, sheet, what, lines, size), sheet)
}

function resize(ctl: SheetController, what: Axis, lines: readonly number[], size: number | 'auto') {
  const { book, sheet } = ctl
  const indexes = shownLines(ctl, what, [lines])
  if (size !== 'auto') return setSize(ctl, sheet, what, indexes, size)
  const fitted = () => (what === 'rows' ? fittedHeights : fittedWidths)(ctl, sheet, indexes)
  // Sizes are matched to lines by position, so the order of indexes must stay as it was measured.
  return ctl.afterReading(fitted, sizes => {
    const setFitted = (i: number, size: number | null) =>
      what === 'rows' ? book.fitRow(sheet, i, size) : book.setColWidth(sheet, [i], size)
    const write = () => sizes.forEach((each, i) => void setFitted(indexes[i], each))
    ctl.apply(needs(what), () => book.transact(write), sheet)
  })
}

function autoFit(ctl: SheetController, what: Axis) {
  const { row, col } = usedEndWithSpills(ctl.sheet, ctl.calc)
  const lines = selectedLines(ctl, what).map(([first, last]) => {
    // A column span never ends before its first column. With columns 8 to 12 selected and 5 the
    // last used, the end is max(8, 5) = 8, so column 8 is still fitted.
    const used = what === 'rows' ? row : Math.max(first, col)
    return span(first, Math.min(last, used, first + AXES[what].mostFitted))
  })
  return resize(ctl, what, lines.flat(), 'auto')
}

/** Showing reaches one line past each end: hidden lines beside the selection cannot be selected. */
function hide(ctl: SheetController, what: Axis, hidden: boolean): void {
  const { count, most } = AXES[what]
  // Showing columns 3 to 5 covers 2 to 6. The clamps keep the extra line inside the sheet when the
  // selection touches an edge.
  const beyond = hidden ? 0 : 1
  const lines = selectedLines(ctl, what).map(([first, last]) =>
    span(Math.max(0, first - beyond), Math.min(last + beyond, first + most, count - 1)),
  )
  // Hiding passes over rows that a filter hides already; showing takes every line of the spans.
  const meant = hidden ? shownLines(ctl, what, lines) : together(lines)
  ctl.book.setHidden(ctl.sheet, what, meant, hidden)
  if (hidden) ctl.inSight.letGo(what)
}

export const SIZES = commandGroup<SizeCommands>({
  askSize: { needs, run: (ctl, what) => void askSize(ctl, what) },
  autoFit: { needs, run: autoFit },
  resize: { needs, run: resize },
  hide: { needs, commits: true, run: hide },
})
