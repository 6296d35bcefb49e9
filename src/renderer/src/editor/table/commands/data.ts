// What a table's cells say, put to work: sorting its rows and working out a formula.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { type EditorState, Selection, TextSelection } from '@tiptap/pm/state'
import { CellSelection, type TableRect } from '@tiptap/pm/tables'
import { isDeleted, liveText } from '../../schema'
import { TRACK_SKIP } from '../../schema/trackSkip'
import { sortByTexts } from '../../text/model/order'
import {
  cellFormula,
  newResult,
  placeOfResult,
  readFormula,
  storedFormula,
  workedOut,
} from '../model/formula'
import {
  cellAt,
  cellsIn,
  type GridCell,
  gridOf,
  keepDirection,
  rowsOf,
  run,
  selected,
  tableIsRtl,
  wholeGrid,
} from './grid'
import { keepLooks } from './placeLooks'

export interface SortKey {
  col: number // of the grid, from 0
  desc: boolean
}

const textOf = (cell: PmNode) => cell.children.map(liveText).join('\n')

/** The text at each slot: a merged cell says the same at all of its own. */
function slotTexts(grid: TableRect): (row: number, col: number) => string {
  const cells = new Map(cellsIn(grid).map(({ pos, node }) => [pos, node]))
  return (row, col) => textOf(cells.get(cellAt(grid, row, col))!).trim()
}

/** By the first row, or the last of several headings. */
export function columnNames(editor: Editor): { col: number; label: string }[] {
  const grid = gridOf(editor.state)
  if (!grid) return []
  const textAt = slotTexts(grid)
  const row = namingRow(grid.table.children)
  return Array.from({ length: grid.map.width }, (_, col) => ({ col, label: textAt(row, col) }))
}

const joinsRows = (grid: TableRect): boolean => cellsIn(grid).some(({ node }) => node.attrs.rowspan > 1)

/** Not where a cell reaches over several rows: it would be torn apart. */
export function canSort(editor: Editor): boolean {
  const grid = gridOf(editor.state)
  return !!grid && !joinsRows(grid)
}

const spansOf = (row: PmNode): string => row.children.map(({ attrs }) => attrs.colspan).join()

/** How the records of a table are divided into cells: as most of its rows are. */
function usualSpans(rows: readonly PmNode[]): string {
  const counts = new Map<string, number>()
  for (const row of rows) counts.set(spansOf(row), (counts.get(spansOf(row)) ?? 0) + 1)
  const most = Math.max(...counts.values())
  return [...counts].find(([, count]) => count === most)![0]
}

/** The last of the first rows that name columns: below merged cells, the next one may name what these leave open. */
function namingRow(rows: readonly PmNode[]): number {
  const slotsOf = (row: PmNode) =>
    row.children.flatMap(cell => Array.from({ length: cell.attrs.colspan }, () => cell))
  const isOpen = (cell?: PmNode) => !cell || cell.attrs.colspan > 1 || !textOf(cell).trim()
  const spans = usualSpans(rows)
  let last = 0
  while (last + 1 < rows.length && spansOf(rows[last]) !== spans) {
    const above = slotsOf(rows[last])
    if (slotsOf(rows[last + 1]).some((cell, i) => textOf(cell).trim() && !isOpen(above[i]))) break
    last++
  }
  return last
}

/** How many rows at the top are headings: those that repeat on every page, or all down to that which names the columns. */
const headingsOf = (rows: readonly PmNode[]): number =>
  Math.max(
    rows.findIndex(row => !row.attrs.repeatHeader),
    namingRow(rows) + 1,
  )

/** It works out what stands above it, is divided in another way, or the table's look has it as the last row. */
function isTotal(row: PmNode, table: PmNode, spans: string): boolean {
  const sumsUp = (cell: PmNode) => readFormula(cellFormula(cell.attrs.formula).formula)?.direction === 'ABOVE'
  return (
    (table.attrs.totalRow && row === table.lastChild) || spansOf(row) !== spans || row.children.some(sumsUp)
  )
}

/** The title of the rows below it: one cell over all columns. */
const isGroupTitle = ({ childCount, firstChild: title }: PmNode): boolean =>
  childCount === 1 && title!.attrs.colspan > 1 && !!textOf(title!).trim()

/**
 * Where several rows are marked, only they are sorted. Totals at the end stay there, and so do titles of groups: the rows of each group are
 * sorted by themselves.
 */
function sortedRows({ selection }: EditorState, grid: TableRect, hasHeadings: boolean): [number, number][] {
  const { table } = grid
  const spans = usualSpans(table.children)
  const isMarked = selection instanceof CellSelection && grid.bottom - grid.top > 1
  const top = Math.max(isMarked ? grid.top : 0, hasHeadings ? headingsOf(table.children) : 0)
  const bottom = isMarked ? grid.bottom : table.childCount
  const isTitle = (row: PmNode) => spansOf(row) !== spans && isGroupTitle(row)
  const titles = table.children.flatMap((row, i) => (i >= top && i < bottom && isTitle(row) ? [i] : []))
  return [top, ...titles.map(i => i + 1)].map((from, group) => {
    const to = titles[group] ?? bottom
    let end = to
    while (end > from && isTotal(table.child(end - 1), table, spans)) end--
    return [from, end > from ? end : to]
  })
}

/** A table with a cell that spans rows stays as it is. With `header`, so do its headings. */
export function sortTable(editor: Editor, keys: readonly SortKey[], header: boolean): boolean {
  return run(editor, (tr, grid) => {
    const { table, tableStart, map } = grid
    const textAt = slotTexts(grid)
    const groups = sortedRows(editor.state, grid, header)
    const all = rowsOf(grid).map((row, index) => ({ ...row, index }))
    const rows = all.slice(groups[0][0], groups.at(-1)![1])
    if (!rows.length || joinsRows(grid)) return
    const sorted = [...rows]
    for (const [from, to] of groups) {
      const group = sortByTexts(
        all.slice(from, to),
        keys.map(({ col, desc }) => ({
          textOf: ({ index }) => textAt(index, Math.min(col, map.width - 1)),
          desc,
        })),
      )
      sorted.splice(from - rows[0].index, group.length, ...group)
    }
    if (sorted.some((row, index) => row !== rows[index])) {
      const nodes = sorted.map(({ node }) => node)
      const last = rows.at(-1)!
      tr.replaceWith(rows[0].pos, last.pos + last.node.nodeSize, nodes)
      keepLooks(editor, tr, tableStart - 1, table, 'rows')
      keepDirection(tr, tableStart - 1, table)
    }
    tr.setSelection(Selection.near(tr.doc.resolve(rows[0].pos)))
  })
}

/** Null for an unknown formula. The cell is that at the grid's first slot. */
function resultOf(doc: PmNode, grid: TableRect, formula: string, format: string): string | null {
  const cells = cellsIn(grid).map(({ node, row, col }) => ({
    ...{ node, row, column: col },
    ...{ rows: Number(node.attrs.rowspan), columns: Number(node.attrs.colspan) },
  }))
  const own = grid.map.findCell(cellAt(grid, grid.top, grid.left) - grid.tableStart)
  const place = {
    ...{ row: grid.top, column: grid.left },
    ...{ rows: own.bottom - grid.top, columns: own.right - grid.left },
  }
  return workedOut({ formula, format }, cells, place, {
    isRtl: () => tableIsRtl(doc, grid),
    textOf: ({ node }) => textOf(node),
  })
}

/** Of several marked cells the last takes the result, where it is empty: the others hold what is counted. */
function resultCell({ selection }: EditorState, grid: TableRect): GridCell | null {
  const cells = selection instanceof CellSelection ? selected(grid) : []
  const last = cells.at(-1)
  return cells.length > 1 && last && !textOf(last.node).trim() ? last : null
}

/** Not where it would take the place of several cells. */
export function hasPlaceForFormula({ state }: Editor): boolean {
  const grid = gridOf(state)
  const isOne = !(state.selection instanceof CellSelection) || (!!grid && selected(grid).length < 2)
  return isOne || (!!grid && !!resultCell(state, grid))
}

/** Types the result at the caret and answers it; null for an unknown formula or outside a table. */
export function tableFormula(editor: Editor, text: string, format: string): string | null {
  let result: string | null = null
  run(editor, (tr, marked) => {
    const own = resultCell(editor.state, marked)
    const grid = own ? { ...marked, ...marked.map.findCell(own.pos - marked.tableStart) } : marked
    result = resultOf(tr.doc, grid, text, format)
    if (result === null) return
    const cell = cellAt(grid, grid.top, grid.left)
    const earlier = earlierResult(tr.doc, cell, tr.selection)
    if (own) tr.setSelection(Selection.near(tr.doc.resolve(own.pos + 1)))
    else if (earlier) tr.setSelection(TextSelection.create(tr.doc, earlier.from, earlier.to))
    tr.insertText(result)
    tr.setNodeAttribute(cell, 'formula', storedFormula({ formula: text.trim(), format, result }))
  })
  return result
}

/** Where a result still stands in its cell, as a number of its own. */
function findResult(cell: PmNode, result: string): { from: number; node: PmNode } | null {
  let found: { from: number; node: PmNode } | null = null
  cell.descendants((node, pos) => {
    const at = node.isText && !isDeleted(node) ? placeOfResult(node.text!, result) : -1
    if (!found && at >= 0) found = { from: pos + at, node }
  })
  return found
}

/** The result that an earlier formula left in the cell, where the caret is in it or beside it: the next one replaces it. */
function earlierResult(
  doc: PmNode,
  pos: number,
  { empty, head }: Selection,
): { from: number; to: number } | null {
  const cell = doc.nodeAt(pos)
  if (!empty || !cell?.attrs.formula) return null
  const { result } = cellFormula(cell.attrs.formula)
  const place = findResult(cell, result)
  if (!place) return null
  const from = pos + 1 + place.from
  const to = from + result.length
  return from <= head && head <= to ? { from, to } : null
}

/** Works out the results anew that stand as they were written. It is nobody's step: neither undone nor tracked. */
export function followFormulas(editor: Editor): void {
  const { doc, tr, schema } = editor.state
  const cells: number[] = []
  doc.descendants((node, pos) => {
    if (node.attrs.formula) cells.push(pos)
    return !node.isTextblock
  })
  for (const earlier of cells) {
    const pos = tr.mapping.map(earlier)
    const $cell = tr.doc.resolve(pos)
    const grid = wholeGrid($cell.node(-1), $cell.start(-1))
    const cell = $cell.nodeAfter!
    const own = { ...grid, ...grid.map.findCell(pos - grid.tableStart) }
    const now = newResult(cell.attrs.formula, ({ formula, format }) => resultOf(tr.doc, own, formula, format))
    const place = now && findResult(cell, now.before)
    if (!place) continue
    const from = pos + 1 + place.from
    tr.replaceWith(from, from + now.before.length, schema.text(now.result, place.node.marks))
    tr.setNodeAttribute(pos, 'formula', now.formula)
  }
  if (tr.docChanged) editor.view.dispatch(tr.setMeta(TRACK_SKIP, true).setMeta('addToHistory', false))
}
