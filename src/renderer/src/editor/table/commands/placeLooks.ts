// What cells show by their place: every other row a colour, the outer cells the lines around the table.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import type { TableRect } from '@tiptap/pm/tables'
import type { CellBorder, CellBorders } from '../../schema'
import { setAttrs } from '../../schema/attrsStep'
import { cellsIn, type GridCell, tableIsRtl, wholeGrid } from './grid'

type Side = keyof CellBorders
/** Undefined at a slot of a cell that covers several rows: its colour takes no turns. */
type Fill = string | null | undefined

interface Bands {
  start: number
  end: number
  /** By column, of the first row and of the next one. */
  fills: readonly [readonly Fill[], readonly Fill[]]
}

const SIDES = {
  rows: ['top', 'bottom'],
  columns: ['left', 'right'],
  cells: ['top', 'bottom', 'left', 'right'],
} as const

export type PlaceChange = keyof typeof SIDES

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)
const fillOf = ({ node: { attrs } }: GridCell): Fill =>
  attrs.rowspan > 1 ? undefined : (attrs.backgroundColor ?? null)

/** How many slots lie between a side of a cell and that side of the table. */
function distance({ node, row, col }: GridCell, side: Side, { map }: TableRect, isRtl: boolean): number {
  if (side === 'top') return row
  if (side === 'bottom') return map.height - row - node.attrs.rowspan
  return (side === 'left') === isRtl ? map.width - col - node.attrs.colspan : col
}

/** The lines on a side of the table and those between its cells, by the slots along that side. */
function linesOn(side: Side, grid: TableRect, cells: readonly GridCell[], isRtl: boolean) {
  const isRow = side === 'top' || side === 'bottom'
  const outer: (CellBorder | undefined)[] = []
  const inner: { line: CellBorder | undefined; rank: number }[] = []
  for (const cell of cells) {
    const { attrs } = cell.node
    const line = attrs.borders?.[side]
    const away = distance(cell, side, grid, isRtl)
    // A header and a row of totals may have lines of their own: the next one tells more.
    const isFirst = (isRow ? cell.row : cell.col) === 0
    const rank = isFirst ? Number.POSITIVE_INFINITY : Math.abs(away - 2)
    const [from, count] = isRow ? [cell.col, attrs.colspan] : [cell.row, attrs.rowspan]
    for (let slot = from; slot < from + count; slot++) {
      if (!away) outer[slot] = line
      else if (!inner[slot] || rank < inner[slot].rank) inner[slot] = { line, rank }
    }
  }
  return { outer, inner }
}

/** What most rows have in each column. */
function usualFills(rows: readonly (readonly Fill[])[]): Fill[] {
  const count = (fills: readonly Fill[], fill: Fill) => fills.filter(each => each === fill).length
  const all = rows.flat()
  return rows[0].map((_, col) => {
    const fills = rows.map(row => row[col]).filter(fill => fill !== undefined)
    const share = (fill: Fill) => count(fills, fill) + count(all, fill) / (all.length + 1)
    return [...new Set(fills)].sort((a, b) => share(b) - share(a))[0]
  })
}

/** Null where the colours do not take turns. Rows at both ends may have others, and so may single cells. */
function bandsOf(grid: TableRect, cells: readonly GridCell[]): Bands | null {
  const { height, width } = grid.map
  const rows = Array.from({ length: height }, () => new Array<Fill>(width).fill(undefined))
  for (const cell of cells) rows[cell.row].fill(fillOf(cell), cell.col, cell.col + cell.node.attrs.colspan)

  for (const start of [0, 1, 2]) {
    for (const end of [height, height - 1]) {
      if (end - start < 3) continue
      const own = rows.slice(start, end)
      const [first, second] = [0, 1].map(turn => usualFills(own.filter((_, i) => i % 2 === turn)))
      const columns = first.flatMap((fill, col) => (fill === second[col] ? [] : [col]))
      // A column of one colour is a header; one without any shows that the others are coloured by hand.
      const isWhole = first.every((fill, col) => columns.includes(col) || fill !== null)
      // Of three rows, the one in the middle may be coloured by hand.
      const isLong = end - start > 3 || columns.every(col => first[col] && !second[col])
      const fits = (row: readonly Fill[], i: number) => {
        const others = columns.filter(
          col => row[col] !== undefined && row[col] !== (i % 2 ? second : first)[col],
        )
        return others.length * 2 <= columns.length
      }
      // New cells in a column of joined ones look like these.
      const joined = (fill: Fill, col: number) =>
        fill === undefined
          ? cells.find(cell => cell.row >= start && cell.col === col)?.node.attrs.backgroundColor
          : fill
      if (columns.length && isWhole && isLong && own.every(fits))
        return { start, end, fills: [first.map(joined), second.map(joined)] }
    }
  }
  return null
}

/**
 * After rows or columns were added, deleted or moved, or cells merged or split. Tracked changes may be rejected: there
 * each cell keeps what it has. New rows that were pasted keep a colour given by hand.
 */
export function keepLooks(
  { storage }: Editor,
  tr: Transaction,
  pos: number,
  before: PmNode,
  changed: PlaceChange,
  isPasted = false,
): void {
  const table = tr.doc.nodeAt(pos)
  if (table?.type !== before.type || storage.trackChanges?.enabled) return
  const [was, is] = [before, table].map(each => wholeGrid(each, pos + 1))
  const [old, cells] = [was, is].map(grid => cellsIn(grid))
  const isRtl = tableIsRtl(tr.doc, was)
  // Commands make cells and rows anew, but never the paragraphs in them.
  const known = new Map(old.flatMap(cell => cell.node.children.map(block => [block, cell] as const)))
  const oldOf = ({ node }: GridCell) => known.get(node.firstChild!)

  const lines = SIDES[changed].map(side => ({ side, ...linesOn(side, was, old, isRtl) }))
  const bordersOf = (cell: GridCell): CellBorders | null => {
    const own: CellBorders = cell.node.attrs.borders ?? {}
    const borders = { ...own }
    const previous = oldOf(cell)
    for (const { side, outer, inner } of lines) {
      const slot = side === 'top' || side === 'bottom' ? cell.col : cell.row
      // Where a cell fills the whole row there is no line between, as in one with a title: then the next one's.
      const between = inner[slot] ?? inner.find(Boolean)
      const wasOuter = !previous || distance(previous, side, was, isRtl) === 0
      if (distance(cell, side, is, isRtl) === 0) borders[side] = outer[slot]
      else if (wasOuter && between && isSame(own[side], outer[slot])) borders[side] = between.line
    }
    const settled = Object.fromEntries(Object.entries(borders).filter(([, border]) => border))
    if (isSame(own, settled)) return cell.node.attrs.borders
    return Object.keys(settled).length ? settled : null
  }

  const bands = changed === 'rows' ? bandsOf(was, old) : null
  const oldRows: (number | undefined)[] = []
  for (const cell of cells) {
    const row = oldOf(cell)?.row
    if (row !== undefined) oldRows[cell.row] = Math.max(row, oldRows[cell.row] ?? 0)
  }
  const start = bands ? oldRows.findLastIndex(row => row !== undefined && row < bands.start) + 1 : 0
  const foot = bands ? oldRows.findIndex(row => row !== undefined && row >= bands.end) : -1
  const fillNow = (cell: GridCell): Fill => {
    if (!bands || cell.row < start || (foot >= 0 && cell.row >= foot)) return undefined
    const fillAt = (row: number) => bands.fills[row % 2][cell.col]
    const previous = oldOf(cell)
    const isBand = previous
      ? previous.row >= bands.start &&
        previous.row < bands.end &&
        fillOf(previous) === fillAt(previous.row - bands.start)
      : oldRows[cell.row] === undefined &&
        (!isPasted || bands.fills.some(fills => fills[cell.col] === fillOf(cell)))
    return isBand && fillOf(cell) !== undefined ? fillAt(cell.row - start) : undefined
  }

  setAttrs(tr, cells, cell => {
    const fill = fillNow(cell)
    return { borders: bordersOf(cell), ...(fill !== undefined && { backgroundColor: fill }) }
  })
}
