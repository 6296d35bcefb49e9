// Adding and deleting rows. The framework's own commands lose count beside a cell that is merged in both directions.
import { type Attrs, Fragment, type NodeType, type Node as PmNode } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { rowIsHeader, type TableRect } from '@tiptap/pm/tables'
import { NOT_SPLIT } from '../../schema'
import { setAttrs } from '../../schema/attrsStep'
import { emptyLookText } from '../../schema/emptyLook'
import { cellAt, cellsIn, type GridCell, rowsOf } from './grid'
import { columnWidths } from './widths'

const endOf = ({ node, row }: GridCell): number => row + node.attrs.rowspan

/** The cells that reach across the line above a row. */
export const cellsAcross = (grid: TableRect, line: number): GridCell[] =>
  cellsIn(grid).filter(cell => cell.row < line && endOf(cell) > line)

/** Puts into a row what cells that reach into it have from there on: empty, or with their content. */
export function continueCells(
  tr: Transaction,
  { map, table, tableStart }: TableRect,
  cells: readonly GridCell[],
  line: number,
  content: 'empty' | 'moved',
): void {
  for (const cell of cells.toSorted((a, b) => b.col - a.col)) {
    const { node, col } = cell
    const attrs = { ...node.attrs, rowspan: endOf(cell) - line }
    const rest = node.type.createAndFill(attrs, content === 'moved' ? node.content : null)!
    tr.insert(tableStart + map.positionAt(line, col, table), rest)
  }
}

const isList = ({ type }: PmNode) => type.name.endsWith('List')

/** An empty cell in the looks of another, down to those of its first paragraph and its letters. */
export function cellLike({ attrs, firstChild: first }: PmNode, type: NodeType, own?: Attrs): PmNode {
  const { paragraph } = type.schema.nodes
  const firstChild = first && isList(first) ? first.firstChild!.firstChild : first
  const letters = firstChild?.children.find(({ isText }) => isText)?.marks
  const look: Record<string, unknown> =
    firstChild?.type === paragraph
      ? {
          ...firstChild.attrs,
          trackBlock: null,
          ...(letters && { emptyLook: emptyLookText(letters.map(mark => mark.toJSON())) }),
        }
      : {}
  for (const name of NOT_SPLIT) if (name in look) look[name] = null
  return type.create(
    { ...attrs, colspan: 1, rowspan: 1, colwidth: null, formula: null, ...own },
    paragraph.create(look),
  )
}

/** A cell under one that holds a list has its next item. */
function withNextItem(cell: PmNode, above: PmNode | null): PmNode {
  const list = above?.childCount === 1 && isList(above.firstChild!) ? above.firstChild! : null
  if (!list) return cell
  const { start } = list.attrs
  const { type, attrs } = list.lastChild!
  const item = type.create({ ...attrs, ...('checked' in attrs && { checked: false }) }, cell.content)
  return cell.copy(
    Fragment.from(
      list.type.create({ ...list.attrs, ...(start && { start: Number(start) + list.childCount }) }, item),
    ),
  )
}

/** In how many columns letters or their sides look otherwise. */
function differing(grid: TableRect, one: number, other: number): number {
  const { map, table } = grid
  const lookAt = (row: number, col: number) => {
    const cell = table.nodeAt(map.map[row * map.width + col])!
    const { emptyLook, textAlign } = cellLike(cell, cell.type).firstChild!.attrs
    return `${emptyLook} ${textAlign}`
  }
  return Array.from({ length: map.width }, (_, col) => lookAt(one, col) !== lookAt(other, col)).filter(
    Boolean,
  ).length
}

/** A first or last row with words unlike those of the others is a header or total: what is put between is like the others. */
function likeOthers(grid: TableRect, line: number, beside: number): number {
  const { height } = grid.map
  const step = beside === 0 && line === 1 ? 1 : beside === height - 1 && line === beside ? -1 : 0
  const [next, third] = [beside + step, beside + 2 * step]
  if (!step || next < 0 || next >= height || (step < 0 && third < 0)) return beside
  const usual = third < height ? differing(grid, next, third) : 0
  return differing(grid, beside, next) > usual ? next : beside
}

/** Over how many columns a cell of a row reaches from there on, where one of the next row above or below does too. */
function joinedFrom({ map }: TableRect, row: number, col: number): number {
  const spanIn = (line: number) => {
    const cell = line >= 0 && line < map.height && map.findCell(map.map[line * map.width + col])
    return cell && cell.left === col && cell.top === line ? cell.right - col : 0
  }
  const span = spanIn(row)
  return span > 1 && [row - 1, row + 1].some(other => spanIn(other) === span) ? span : 1
}

/**
 * An empty row above the one of that number, in the looks of its neighbour `beside`. Cells of a header column go on in
 * it; a header row is not doubled. Above a heading that repeats on every page it repeats too: only the first rows can.
 */
export function insertRow(tr: Transaction, grid: TableRect, line: number, beside: number): void {
  const { map, table, tableStart } = grid
  const { tableRow, tableCell } = table.type.schema.nodes
  const isHeader = (row: number) => rowIsHeader(map, table, row)
  const model =
    [likeOthers(grid, line, beside), line, line - 1, line + 1].find(
      row => table.maybeChild(row) && !isHeader(row),
    ) ?? beside
  const across = cellsAcross(grid, line)
  const spanned = new Set(across.map(({ pos }) => pos))
  const isSpanned = (col: number) => line > 0 && spanned.has(cellAt(grid, line - 1, col))
  const widths = columnWidths(grid)
  let next = 0
  const cells = widths.flatMap((_width, col) => {
    if (isSpanned(col) || col < next) return []
    const joined = widths.slice(col, col + joinedFrom(grid, model, col))
    const own = joined.some((_one, i) => isSpanned(col + i)) ? joined.slice(0, 1) : joined
    next = col + own.length
    const cell = tr.doc.nodeAt(cellAt(grid, model, col))!
    const look = {
      colspan: own.length,
      colwidth: own.some(Boolean) ? own.map(width => width ?? 0) : null,
      ...(isHeader(model) && { backgroundColor: null }),
    }
    const made = cellLike(cell, isHeader(model) ? tableCell : cell.type, look)
    return withNextItem(made, line > 0 ? tr.doc.nodeAt(cellAt(grid, line - 1, col)) : null)
  })
  setAttrs(tr, across, ({ node }) => ({ rowspan: node.attrs.rowspan + 1 }))
  const { repeatHeader = false } = table.maybeChild(line)?.attrs ?? {}
  const { noBreak } = table.child(model).attrs
  const row = tableRow.create({ repeatHeader, noBreak }, cells)
  tr.insert(rowsOf(grid)[line]?.pos ?? tableStart + table.content.size, row)
}

/** The selected rows, which must not be all. A cell that reaches beyond them stays, with its text. */
export function removeRows(tr: Transaction, grid: TableRect): void {
  const { top, bottom } = grid
  const rows = rowsOf(grid).slice(top, bottom)
  const last = rows[rows.length - 1]
  setAttrs(tr, cellsAcross(grid, top), cell => ({
    rowspan: cell.node.attrs.rowspan - (Math.min(bottom, endOf(cell)) - top),
  }))
  const startingHere = cellsAcross(grid, bottom).filter(({ row }) => row >= top)
  continueCells(tr, grid, startingHere, bottom, 'moved')
  tr.delete(rows[0].pos, last.pos + last.node.nodeSize)
}
