// What a table's cells say, put to work: sorting its rows and working out a formula.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { type EditorState, Selection } from '@tiptap/pm/state'
import { CellSelection, type Rect, type TableRect } from '@tiptap/pm/tables'
import { isDeleted, liveText } from '../../schema'
import { TRACK_SKIP } from '../../schema/trackSkip'
import { sortByTexts } from '../../text/model/order'
import { type Direction, formatResult, inDigitsOf, readFormula } from '../model/formula'
import { leadingNumber } from '../model/values'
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

export function columnNames(editor: Editor): { col: number; label: string }[] {
  const grid = gridOf(editor.state)
  if (!grid) return []
  const textAt = slotTexts(grid)
  return Array.from({ length: grid.map.width }, (_, col) => ({ col, label: textAt(0, col) }))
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

/** How many rows at the top are headings: those that repeat on every page, or the first, and before it titles over columns. */
function headingsOf(rows: readonly PmNode[], spans: string): number {
  return Math.max(
    rows.findIndex(row => !row.attrs.repeatHeader),
    rows.findIndex(row => spansOf(row) === spans) + 1,
  )
}

/** It works out what stands above it, is divided in another way, or the table's look has it as the last row. */
function isTotal(row: PmNode, table: PmNode, spans: string): boolean {
  const sumsUp = (cell: PmNode) =>
    readFormula(String(cell.attrs.formula).split('|')[0])?.direction === 'ABOVE'
  return (
    (table.attrs.totalRow && row === table.lastChild) || spansOf(row) !== spans || row.children.some(sumsUp)
  )
}

/** Where several rows are marked, only they are sorted. Totals at the end stay there. */
function sortedRows({ selection }: EditorState, grid: TableRect, hasHeadings: boolean): [number, number] {
  const { table } = grid
  const spans = usualSpans(table.children)
  const isMarked = selection instanceof CellSelection && grid.bottom - grid.top > 1
  const top = Math.max(isMarked ? grid.top : 0, hasHeadings ? headingsOf(table.children, spans) : 0)
  const bottom = isMarked ? grid.bottom : table.childCount
  let end = bottom
  while (end > top && isTotal(table.child(end - 1), table, spans)) end--
  return [top, end > top ? end : bottom]
}

/** A table with a cell that spans rows stays as it is. With `header`, so do its headings. */
export function sortTable(editor: Editor, keys: readonly SortKey[], header: boolean): boolean {
  return run(editor, (tr, grid) => {
    const { table, tableStart, map } = grid
    const textAt = slotTexts(grid)
    const [top, bottom] = sortedRows(editor.state, grid, header)
    const rows = rowsOf(grid)
      .map((row, index) => ({ ...row, index }))
      .slice(top, bottom)
    if (!rows.length || joinsRows(grid)) return
    const sorted = sortByTexts(
      rows,
      keys.map(({ col, desc }) => ({
        textOf: ({ index }) => textAt(index, Math.min(col, map.width - 1)),
        desc,
      })),
    )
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

/** The cells from the selection to the table's edge, nearest first. Left and right are those on screen. */
function textsToward(grid: TableRect, direction: Direction, isRtl: boolean): string[] {
  const { top, bottom, left, right } = grid
  const [column, row] = [
    { left, right: left + 1 },
    { top, bottom: top + 1 },
  ]
  const line = (rect: Partial<Rect>) => cellsIn(grid, rect)
  const before = () => line({ ...row, right: left }).reverse()
  const after = () => line({ ...row, left: right })
  const cells = {
    ABOVE: () => line({ ...column, bottom: top }).reverse(),
    BELOW: () => line({ ...column, top: bottom }),
    LEFT: isRtl ? after : before,
    RIGHT: isRtl ? before : after,
  }[direction]()
  const own = cellAt(grid, top, left)
  return cells.flatMap(({ node, pos }) => (pos === own ? [] : textOf(node)))
}

/** Null for an unknown formula. */
function resultOf(doc: PmNode, grid: TableRect, text: string, format: string): string | null {
  const formula = readFormula(text)
  if (!formula) return null
  const texts = textsToward(grid, formula.direction, tableIsRtl(doc, grid))
  const numbers = texts.flatMap(text => leadingNumber(text) ?? [])
  return inDigitsOf(texts, formatResult(formula.compute(numbers), format))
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
    if (own) tr.setSelection(Selection.near(tr.doc.resolve(own.pos + 1)))
    tr.insertText(result)
    const cell = cellAt(grid, grid.top, grid.left)
    tr.setNodeAttribute(cell, 'formula', [text.trim(), format, result].join('|'))
  })
  return result
}

/** Where a result still stands in its cell, as a number of its own. */
function findResult(cell: PmNode, result: string): { from: number; node: PmNode } | null {
  let found: { from: number; node: PmNode } | null = null
  cell.descendants((node, pos) => {
    const at = node.isText && !isDeleted(node) ? node.text!.indexOf(result) : -1
    const around = `${node.text?.[at - 1] ?? ''}${node.text?.[at + result.length] ?? ''}`
    if (!found && at >= 0 && !/\d|[٠-٩]/.test(around)) found = { from: pos + at, node }
  })
  return found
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
    const [text, format, before = ''] = String(cell.attrs.formula).split('|')
    const place = before && findResult(cell, before)
    const result = resultOf(tr.doc, { ...grid, ...grid.map.findCell(pos - grid.tableStart) }, text, format)
    if (!place || result === null || result === before) continue
    const from = pos + 1 + place.from
    tr.replaceWith(from, from + before.length, schema.text(result, place.node.marks))
    tr.setNodeAttribute(pos, 'formula', [text, format, result].join('|'))
  }
  if (tr.docChanged) editor.view.dispatch(tr.setMeta(TRACK_SKIP, true).setMeta('addToHistory', false))
}
