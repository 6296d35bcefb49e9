// Lists: which cells a command on records acts on.

import { cellCount, holds, inRange, union } from '../model/address'
import { headingsIn } from '../model/lists/headings'
import { blockAt, type List, listAt, listIn, listOfTable, wholeList } from '../model/lists/lists'
import { recordsWithNotes } from '../model/lists/notesBeside'
import { type CellRange, MAX_ROWS, type TableDef } from '../model/records'
import { currentRegion, filledIn } from '../model/regions'
import type { SheetController } from './controller'
import { clippedRange } from './selection'

/** The filled block around a single cell, else the selection. */
export function regionHere(ctl: SheetController): CellRange {
  const { active, range } = ctl.sel
  return cellCount(range) === 1 ? currentRegion(ctl.sheet, active.r, active.c) : clippedRange(ctl)
}

/**
 * The list around the active cell, or exactly what is selected, where that is only a part of the cells around it. An empty row amidst
 * those `passed` does not end it.
 */
export function listHere(ctl: SheetController, passed?: CellRange): List {
  const { book, sheet, calc, sel } = ctl
  const { r, c } = sel.active
  if (cellCount(sel.range) === 1 || sheet.tableAt(r, c)) return listAt(book, sheet, calc, r, c)
  const selected = clippedRange(ctl)
  const region = blockAt(book, sheet, calc, r, c, passed)
  const around = listIn(book, sheet, calc, region)
  return holds(selected, region) ? around : partOf(ctl, around, selected)
}

/** A selection in a list: it begins with the headings where it holds them. These alone stand for their columns. */
function partOf({ sheet, calc }: SheetController, around: List, selected: CellRange): List {
  const { top, bottom } = around.records
  const isKnown = around.headings > 0 && selected.top <= bottom
  const found = isKnown ? { first: top - around.headings, last: top - 1 } : headingsIn(sheet, calc, selected)
  const end = isKnown && selected.bottom < top ? bottom : selected.bottom
  if (!found || selected.top > found.last)
    return { records: { ...selected, bottom: end }, headings: 0, isFiltered: false }
  const { first, last } = found
  return {
    records: { ...selected, top: last + 1, bottom: end },
    headings: last - first + 1,
    isFiltered: false,
  }
}

/** The same with its headings, as ranges are given to charts, filters and dialogs. */
export const listRange = (ctl: SheetController): CellRange => wholeList(listHere(ctl))

/** The list for what keeps the order of records, as filters and tables: it goes on below an empty row that is selected with it. */
export const listSelected = (ctl: SheetController): List => listHere(ctl, clippedRange(ctl))

/** The rows of the first list in a column that is selected whole: titles above it and other cells below are none of it. */
function listRows(ctl: SheetController, selected: List, passed?: CellRange): List {
  const { book, sheet, calc, sel } = ctl
  const { c } = sel.active
  const { left, right } = selected.records
  if (sel.range.top > 0 || sel.range.bottom < MAX_ROWS - 1) return selected
  let end = -1
  for (const [r] of filledIn(sheet, { ...wholeList(selected), left: c, right: c })) {
    if (r <= end) continue
    const block = passed ? blockAt(book, sheet, calc, r, c, passed) : currentRegion(sheet, r, c)
    const list = listIn(book, sheet, calc, block)
    const { top, bottom } = wholeList(list)
    if (top < bottom) return { ...list, records: { ...list.records, left, right } }
    end = bottom
  }
  return selected
}

/** What is selected of a list, and the records that it belongs to: the same where nothing else stands beside it. */
export interface SelectedRecords {
  selected: List
  whole: List
}

/** Those of a table, which may have notes on them right beside it. */
export function recordsOfTable({ book, sheet }: SheetController, table: [string, TableDef]): SelectedRecords {
  const selected = listOfTable(sheet, table)
  const records = recordsWithNotes(book, sheet, table[1])
  const isAll = records.left === selected.records.left && records.right === selected.records.right
  return { selected, whole: isAll ? selected : { ...selected, records } }
}

/** Those of the table that the active cell belongs to, or tells of. */
function tableRecords(ctl: SheetController): SelectedRecords | null {
  const { sheet, sel } = ctl
  const { r, c } = sel.active
  const own = sheet.tableAt(r, c)
  for (const table of own ? [own] : (sheet.peek('tables')?.entries() ?? [])) {
    const { selected, whole } = recordsOfTable(ctl, table)
    if (!own && !inRange(wholeList(whole), r, c)) continue
    const { left, right } = whole.records
    if (sel.range.left <= left && sel.range.right >= right) return { selected: whole, whole }
    return { selected: own ? selected : listRows(ctl, listHere(ctl)), whole }
  }
  return null
}

/** An empty row amidst those `passed` does not end them. */
export function recordsHere(ctl: SheetController, passed?: CellRange): SelectedRecords {
  const ofTable = tableRecords(ctl)
  if (ofTable) return ofTable
  const { sheet, sel } = ctl
  const selected = listRows(ctl, listHere(ctl, passed), passed)
  const isRegion = cellCount(sel.range) === 1 && !sheet.peek('tables')?.size
  if (isRegion) return { selected, whole: selected }
  const range = wholeList(selected)
  // Beside a table, notes on its records stand outside it.
  const around = (r: number, c: number) => currentRegion(sheet, r, c, { takesTables: true })
  let region = around(Math.max(sel.active.r, range.top), sel.active.c)
  // Below an empty row they may be wider.
  for (const [r, c] of filledIn(sheet, range))
    if (!inRange(region, r, c)) region = union(region, around(r, c))
  const left = Math.min(range.left, region.left)
  const right = Math.max(range.right, region.right)
  const beside = [
    { ...range, left, right: range.left - 1 },
    { ...range, left: range.right + 1, right },
  ]
  const isPart = beside.some(part => filledIn(sheet, part).length > 0)
  if (!isPart) return { selected, whole: selected }
  return { selected, whole: { ...selected, records: { ...selected.records, left, right } } }
}

const choicesOf = ({ table }: List) => [
  { value: 'whole', label: 'السجلات كاملة' },
  { value: 'selected', label: table ? 'الجدول وحده' : 'التحديد وحده' },
]

/**
 * Runs a command that changes records: at once, or where other data stands beside the selection after the user has said
 * which is meant. The cells are read when it runs, as other devices may have moved them meanwhile.
 */
export function withRecords(
  ctl: SheetController,
  { title, question }: { title: string; question: string },
  run: (what: 'whole' | 'selected') => unknown,
  { selected, whole } = recordsHere(ctl),
): unknown {
  const { sheet } = ctl
  if (whole === selected) return run('whole')
  const ask = async () => {
    const field = { name: 'what', label: question, options: choicesOf(selected), value: 'whole' }
    const answer = await ctl.dialogs.form(title, [field], 'متابعة')
    if (answer && ctl.sheet === sheet) await run(answer.what === 'selected' ? 'selected' : 'whole')
  }
  void ask()
}
