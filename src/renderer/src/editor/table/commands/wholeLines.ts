// Whole rows and columns on the clipboard: a cut takes them away, and pasted into a table they stand there as its own.
import type { Editor } from '@tiptap/core'
import { Fragment, type Node as PmNode, Slice } from '@tiptap/pm/model'
import {
  type EditorState,
  Plugin,
  PluginKey,
  type Selection,
  TextSelection,
  type Transaction,
} from '@tiptap/pm/state'
import { deleteColumn, __pastedCells as pastedCells, type TableRect } from '@tiptap/pm/tables'
import { type Slotted, slotsOf } from '../../../lib/columns'
import { setAttrs } from '../../schema/attrsStep'
import { cellAt, cellsIn, type GridCell, gridOf, keepDirection, rowsOf, selected } from './grid'
import { keepLooks } from './placeLooks'
import { removeRows } from './rows'
import { type SelectedLines, selectedLines, type WholeLines } from './selectedLines'
import { gridFrom } from './widths'

const LAST_CUT = new PluginKey<Selection | null>('lastLinesCut')

/** Knows the caret that a cut of last lines left. Any change of the text or of the caret makes another one. */
export const lastLinesCut = (): Plugin =>
  new Plugin<Selection | null>({
    key: LAST_CUT,
    state: {
      init: () => null,
      apply: (tr, caret) => (tr.getMeta(LAST_CUT) ? tr.selection : caret),
    },
  })

/** Null where no whole rows or columns are selected. */
export function withoutWholeLines(editor: Editor): Transaction | null {
  const { state } = editor
  const lines = selectedLines(state)?.lines
  if (!lines) return null
  const grid = gridOf(state)!
  let { tr } = state
  if (lines === 'rows') removeRows(tr, grid)
  else
    deleteColumn(state, without => {
      tr = without
    })
  keepLooks(editor, tr, grid.tableStart - 1, grid.table, lines)
  keepDirection(tr, grid.tableStart - 1, grid.table)
  // The next column would be selected, and below the last row the caret would leave the table.
  const left = gridFrom(tr, grid.tableStart)
  const { width, height } = left.map
  const cell = cellAt(left, Math.min(grid.top, height - 1), Math.min(grid.left, width - 1))
  tr.setSelection(TextSelection.near(tr.doc.resolve(cell + 1)))
  if (grid.top >= height || grid.left >= width) tr.setMeta(LAST_CUT, true)
  return tr
}

/** What goes with them: the words of merged cells that reach further stay in the table. Null where no whole rows or columns are selected. */
export function cutLines(state: EditorState): Slice | null {
  if (!selectedLines(state)) return null
  const grid = gridOf(state)!
  const isFurther = ({ node, row, col }: GridCell) =>
    row + node.attrs.rowspan > grid.bottom || col + node.attrs.colspan > grid.right
  const staying = new Set(
    selected(grid)
      .filter(isFurther)
      .map(({ node }) => node.content),
  )
  const { content, openStart, openEnd } = state.selection.content()
  const rows = content.content.map(row => {
    const cells = row.children.map(cell =>
      staying.has(cell.content) ? cell.type.createAndFill({ ...cell.attrs, formula: null })! : cell,
    )
    return row.copy(Fragment.from(cells))
  })
  return new Slice(Fragment.from(rows), openStart, openEnd)
}

const isEmptyCell = ({ childCount, firstChild: line }: PmNode): boolean =>
  childCount === 1 && line!.isTextblock && !line!.childCount

type Span = readonly [from: number, to: number]
const rowsUnder = ({ row, rows }: Slotted<unknown>): Span => [row, row + rows]
const columnsUnder = ({ at, cols }: Slotted<unknown>): Span => [at, at + cols]

/**
 * Merged cells grow with lines that are pasted between their ends, and those along a whole side also with lines beside them. What they
 * cover of these must be empty or say the same, so that no words are lost: else the lines go before the merged cell. Answers where.
 */
function growing(
  grid: TableRect,
  pasted: readonly Slotted<PmNode>[],
  lines: WholeLines,
  from: number,
): { line: number; cells: GridCell[]; covered: ReadonlySet<Slotted<PmNode>> } {
  const isOfRows = lines === 'rows'
  const [along, beside] = isOfRows ? [rowsUnder, columnsUnder] : [columnsUnder, rowsUnder]
  const length = isOfRows ? grid.map.height : grid.map.width
  const merged = cellsIn(grid)
    .map((cell): Slotted<GridCell> => {
      const { colspan, rowspan } = cell.node.attrs
      return { cell, row: cell.row, at: cell.col, cols: colspan, rows: rowspan }
    })
    .filter(each => along(each)[1] - along(each)[0] > 1)
  /** Null where the cell cannot grow. */
  const coveredBy = (each: Slotted<GridCell>) => {
    const [start, end] = beside(each)
    const covered = pasted.filter(slot => beside(slot)[0] < end && beside(slot)[1] > start)
    const isFree = (slot: Slotted<PmNode>) =>
      beside(slot)[0] >= start &&
      beside(slot)[1] <= end &&
      (isEmptyCell(slot.cell) || slot.cell.content.eq(each.cell.node.content))
    return covered.every(isFree) ? covered : null
  }
  const grown = (cells: readonly Slotted<GridCell>[]) => {
    const covered = cells.map(coveredBy)
    const all = new Set(covered.flatMap(slots => slots ?? []))
    // Of lines that are all covered, nothing would be seen.
    return covered.includes(null) || all.size === pasted.length ? null : all
  }
  for (let line = from; line > 0 && line < length; line--) {
    const across = merged.filter(each => along(each)[0] < line && along(each)[1] > line)
    const covered = across.length ? grown(across) : new Set<Slotted<PmNode>>()
    if (covered) return { line, cells: across.map(({ cell }) => cell), covered }
  }
  const line = from < length ? 0 : length
  // Above its first row a cell cannot begin.
  const isBeside = line > 0 || !isOfRows
  const whole = merged.filter(
    each => isBeside && along(each)[1] - along(each)[0] === length && coveredBy(each),
  )
  const covered = grown(whole)
  return { line, cells: covered ? whole.map(({ cell }) => cell) : [], covered: covered ?? new Set() }
}

/**
 * How many cells come before the pasted ones in each line, since titles over several lines stand there. Where a cut has left a single line,
 * its title is no merged cell any more: then what was before the cut ones tells.
 */
function titlesBefore(grid: TableRect, size: number, { lines, before, length }: SelectedLines): number {
  const { width, height } = grid.map
  const [count, all] = lines === 'rows' ? [height, width] : [width, height]
  const isTitle = (i: number) => {
    const [row, col] = lines === 'rows' ? [grid.top, i] : [i, grid.left]
    const { attrs } = grid.table.nodeAt(grid.map.map[row * width + col])!
    return (lines === 'rows' ? attrs.rowspan : attrs.colspan) > 1
  }
  let titles = 0
  while (titles < all && isTitle(titles)) titles++
  if (count === 1) return length === all ? before : 0
  return titles + size <= all ? titles : 0
}

/** Before the caret's own, or before a merged cell that cannot grow; last ones that were just cut, behind it. Tells where they begin. */
export function insertLines(
  editor: Editor,
  tr: Transaction,
  grid: TableRect,
  slice: Slice,
  { lines, ...place }: SelectedLines,
): number {
  const { map, table, tableStart } = grid
  const { tableRow, tableCell } = table.type.schema.nodes
  const { rows, width } = pastedCells(slice)!
  const empty = (count: number): PmNode[] =>
    Array.from({ length: Math.max(0, count) }, () => tableCell.createAndFill()!)
  const isBehind = LAST_CUT.getState(editor.state) === editor.state.selection
  const [row, column] = isBehind ? [grid.bottom, grid.right] : [grid.top, grid.left]
  const before = titlesBefore(grid, lines === 'rows' ? width : rows.length, { lines, ...place })
  const slots = slotsOf(
    rows.map(row => row.content),
    ({ attrs }) => ({ cols: attrs.colspan, rows: attrs.rowspan }),
  ).slots.map(slot =>
    lines === 'rows' ? { ...slot, at: slot.at + before } : { ...slot, row: slot.row + before },
  )
  const { line, cells, covered } = growing(grid, slots, lines, lines === 'rows' ? row : column)
  const leftIn = (row: number) =>
    slots.filter(slot => slot.row === row && !covered.has(slot)).map(({ cell }) => cell)
  if (lines === 'rows') {
    const isCovered = (column: number) =>
      cells.some(({ node, col }) => col <= column && col + node.attrs.colspan > column)
    const emptyIn = (from: number, to: number) =>
      empty(
        Array.from({ length: Math.max(0, to - from) }, (_, i) => from + i).filter(i => !isCovered(i)).length,
      )
    const old = rowsOf(grid)
    const { repeatHeader = false } = old[line]?.node.attrs ?? {}
    const news = rows.map((_, i) =>
      tableRow.create({ ...slice.content.maybeChild(i)?.attrs, repeatHeader }, [
        ...emptyIn(0, before),
        ...leftIn(i),
        ...emptyIn(before + width, map.width),
      ]),
    )
    setAttrs(tr, cells, ({ node }) => ({ rowspan: node.attrs.rowspan + rows.length }))
    for (const { node, pos } of old.toReversed())
      if (width > map.width) tr.insert(pos + node.nodeSize - 1, empty(width - map.width))
    tr.insert(tr.mapping.map(old[line]?.pos ?? tableStart + table.content.size), news)
  } else {
    const isCovered = (line: number) =>
      cells.some(({ node, row }) => row <= line && row + node.attrs.rowspan > line)
    setAttrs(tr, cells, ({ node }) => ({ colspan: node.attrs.colspan + width, colwidth: null }))
    const further = rows
      .slice(map.height - before)
      .map(row => tableRow.create(null, [...empty(line), ...row.content, ...empty(map.width - line)]))
    if (further.length) tr.insert(tableStart + table.content.size, further)
    for (let row = map.height - 1; row >= 0; row--)
      if (!isCovered(row))
        tr.insert(
          tableStart + map.positionAt(row, line, table),
          row >= before && row < before + rows.length ? leftIn(row) : empty(width),
        )
  }
  keepLooks(editor, tr, tableStart - 1, table, lines, true)
  keepDirection(tr, tableStart - 1, table)
  if (isBehind) tr.setMeta(LAST_CUT, true) // for the next copy
  return line
}
