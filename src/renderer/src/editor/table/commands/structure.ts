// Table commands on the grid itself: selecting, adding and deleting rows and columns, merging and splitting.
import type { Editor } from '@tiptap/core'
import { Fragment, Slice } from '@tiptap/pm/model'
import { type Command, type EditorState, TextSelection, type Transaction } from '@tiptap/pm/state'
import * as tables from '@tiptap/pm/tables'
import { ReplaceStep } from '@tiptap/pm/transform'
import { readBlockRevision } from '../../schema'
import { setAttrs } from '../../schema/attrsStep'
import { insertColumn } from './columns'
import { cellAt, cellsIn, gridOf, keepDirection, rowsOf, run, selected, send, tableIsRtl } from './grid'
import { keepLooks, type PlaceChange } from './placeLooks'
import { cellsAcross, continueCells, insertRow, removeRows } from './rows'
import { cellsOfLines, LineSelection } from './selectedLines'
import { gridFrom } from './widths'

export type TablePart = 'cell' | 'row' | 'column' | 'table'

export function selectWhole(editor: Editor, part: TablePart): boolean {
  return run(editor, (tr, grid) => {
    const { top, left, map } = grid
    const rects: Record<TablePart, () => tables.Rect> = {
      cell: () => ({ top, left, bottom: top + 1, right: left + 1 }),
      row: () => cellsOfLines(grid, 'rows'),
      column: () => cellsOfLines(grid, 'columns'),
      table: () => ({ top: 0, left: 0, bottom: map.height, right: map.width }),
    }
    const rect = rects[part]()
    const [first, last] = [cellAt(grid, rect.top, rect.left), cellAt(grid, rect.bottom - 1, rect.right - 1)]
    const Marked = part === 'row' || part === 'column' ? LineSelection : tables.CellSelection
    tr.setSelection(new Marked(tr.doc.resolve(first), tr.doc.resolve(last)))
  })
}

/** Runs one of the framework's own commands the way that ours run. */
function runOwn(editor: Editor, changed: PlaceChange, choose: (grid: tables.TableRect) => Command): boolean {
  const grid = gridOf(editor.state)
  if (!grid) return false
  const command = choose(grid)
  command(editor.state, tr => {
    if (command !== tables.deleteTable) {
      keepLooks(editor, tr, grid.tableStart - 1, grid.table, changed)
      keepDirection(tr, grid.tableStart - 1, grid.table)
      if (changed === 'columns') stayInTable(tr, grid)
    }
    send(editor, tr)
  })
  return true
}

/** The caret goes into the new row: what is typed next belongs there. */
export const addRow = (editor: Editor, side: 'above' | 'below'): boolean =>
  run(editor, (tr, grid) => {
    const line = side === 'above' ? grid.top : grid.bottom
    insertRow(tr, grid, line, side === 'above' ? line : line - 1)
    keepLooks(editor, tr, grid.tableStart - 1, grid.table, 'rows')
    const { map } = gridFrom(tr, grid.tableStart)
    const slots = Array.from({ length: map.width }, (_, col) => line * map.width + col)
    enterNew(tr, grid.tableStart, slots, grid.left, slot => slot - map.width)
  })

/** Into the first cell from `start` on that does not reach there from the row or column before. */
function enterNew(
  tr: Transaction,
  tableStart: number,
  slots: readonly number[],
  start: number,
  before: (slot: number) => number,
): void {
  const { map } = gridFrom(tr, tableStart).map
  const news = slots.filter(slot => map[slot] !== map[before(slot)])
  const slot = news.find(slot => slots.indexOf(slot) >= start) ?? news[0]
  if (slot !== undefined) tr.setSelection(TextSelection.near(tr.doc.resolve(tableStart + map[slot] + 1)))
}

/** The side is the one on screen, and the caret goes into the new column. */
export const addColumn = (editor: Editor, side: 'left' | 'right'): boolean =>
  run(editor, (tr, grid) => {
    const { table, tableStart, left, right } = grid
    const isBefore = (side === 'right') === tableIsRtl(editor.state.doc, grid)
    const line = isBefore ? left : right
    insertColumn(editor.view, tr, grid, line, isBefore ? line : line - 1)
    keepLooks(editor, tr, tableStart - 1, table, 'columns')
    keepDirection(tr, tableStart - 1, table)
    const { map } = gridFrom(tr, tableStart)
    const slots = Array.from({ length: map.height }, (_, row) => row * map.width + line)
    enterNew(tr, tableStart, slots, grid.top, slot => (line ? slot - 1 : -1))
  })

/** Where rows or columns went, the caret is in the cell that has their place now, or in the last one beside it. */
function stayInTable(tr: Transaction, { tableStart, top, left, map: before }: tables.TableRect): void {
  const { map } = gridFrom(tr, tableStart)
  if (map.width === before.width && map.height === before.height) return
  const cell = map.map[Math.min(top, map.height - 1) * map.width + Math.min(left, map.width - 1)]
  tr.setSelection(TextSelection.near(tr.doc.resolve(tableStart + cell + 1)))
}

export const deleteTable = (editor: Editor): boolean => runOwn(editor, 'cells', () => tables.deleteTable)

/** The last rows or columns take the table along. */
export function deleteRows(editor: Editor): boolean {
  const grid = gridOf(editor.state)
  if (!grid || grid.bottom - grid.top === grid.map.height) return deleteTable(editor)
  return run(editor, tr => {
    removeRows(tr, grid)
    keepLooks(editor, tr, grid.tableStart - 1, grid.table, 'rows')
    keepDirection(tr, grid.tableStart - 1, grid.table)
    stayInTable(tr, grid)
  })
}

export const deleteColumns = (editor: Editor): boolean =>
  runOwn(editor, 'columns', ({ left, right, map }) =>
    right - left === map.width ? tables.deleteTable : tables.deleteColumn,
  )

export const canMerge = (state: EditorState): boolean => tables.mergeCells(state)

/**
 * Merging is not tracked, and moves all text into the first row. Were that row an insertion or a deletion, it could take
 * the text of the others along when it goes: it loses its revision.
 */
function keepFirstRow(tr: Transaction, grid: tables.TableRect): Transaction {
  const [first, ...others] = rowsOf(grid).slice(grid.top, grid.bottom)
  const kindOf = ({ node }: typeof first) => readBlockRevision(node.attrs.trackBlock)?.kind
  const isMixed = kindOf(first) && others.some(row => kindOf(row) !== kindOf(first))
  return isMixed ? tr.setNodeAttribute(first.pos, 'trackBlock', null) : tr
}

export const mergeCells = (editor: Editor): boolean =>
  runOwn(
    editor,
    'cells',
    grid => (state, dispatch) => tables.mergeCells(state, tr => dispatch?.(keepFirstRow(tr, grid))),
  )

/** Whether the selection is one merged cell. */
export const canUnmerge = (state: EditorState): boolean => tables.splitCell(state)
export const unmergeCell = (editor: Editor): boolean => runOwn(editor, 'cells', () => tables.splitCell)

/** Whether the selection is one cell, merged or not. */
export function canSplit(state: EditorState): boolean {
  const grid = gridOf(state)
  return !!grid && selected(grid).length === 1
}

/** Only one cell that is not merged; its neighbours span the new columns and rows. */
export function splitCellsInto(editor: Editor, columns: number, rows: number): boolean {
  return run(editor, (tr, grid) => {
    const { top, left, bottom, right } = grid
    if (bottom - top > 1 || right - left > 1) return
    const pos = cellAt(grid, top, left)
    const cell = tr.doc.nodeAt(pos)!
    const row = rowsOf(grid)[top]

    setAttrs(tr, cellsIn(grid), other => {
      const { colspan, rowspan } = other.node.attrs
      const covers = (start: number, span: number, slot: number) =>
        other.pos !== pos && start <= slot && slot < start + span
      return {
        colspan: colspan + (covers(other.col, colspan, left) ? columns - 1 : 0),
        rowspan: rowspan + (covers(other.row, rowspan, top) ? rows - 1 : 0),
        colwidth: null,
      }
    })

    const { tableCell } = tr.doc.type.schema.nodes
    const cells = (count: number) =>
      Array.from({ length: count }, () => tableCell.createAndFill({ ...cell.attrs, colwidth: null })!)
    const newRow = () => row.node.type.create({ ...row.node.attrs, trackBlock: null }, cells(columns))
    if (rows > 1) tr.insert(row.pos + row.node.nodeSize, Array.from({ length: rows - 1 }, newRow))
    if (columns > 1) tr.insert(pos + cell.nodeSize, cells(columns - 1))
  })
}

/** Puts an empty paragraph above the selection's row. */
export function splitTable(editor: Editor): boolean {
  return run(editor, (tr, grid) => {
    const { table, tableStart, top } = grid
    const paragraph = tr.doc.type.schema.nodes.paragraph.create()
    if (top === 0) {
      tr.insert(tableStart - 1, paragraph)
      return
    }
    const across = cellsAcross(grid, top)
    setAttrs(tr, across, ({ row }) => ({ rowspan: top - row }))
    continueCells(tr, grid, across, top, 'empty')
    // The rows stay where they are: written anew, tracking would show them all as deleted and inserted.
    const { pos } = rowsOf(grid)[top]
    const edge = table.copy(Fragment.empty)
    tr.step(new ReplaceStep(pos, pos, new Slice(Fragment.from([edge, paragraph, edge]), 1, 1)))
    keepDirection(tr, tableStart - 1, table)
    keepDirection(tr, pos + 1 + paragraph.nodeSize, table)
    tr.setSelection(TextSelection.create(tr.doc, pos + 2))
  })
}
