// Rows and columns that were deleted in a table which still stands: they go back among the others, also through merged cells.
import { Fragment, type Node as PmNode } from '@tiptap/pm/model'
import type { TableRect } from '@tiptap/pm/tables'
import type * as Y from 'yjs'
import { highest, lowest } from '../../../../../common/longLists'
import { setAttrs } from '../../schema/attrsStep'
import { cellsIn, type GridCell, rowsOf, wholeGrid } from '../../table/commands/grid'
import { cellLike, cellsAcross } from '../../table/commands/rows'
import { columnsNow } from '../evenRows'
import { type Gap, placeOfGap } from './gaps'
import { type Letter, LINE } from './letters'
import type { Whole } from './wholes'

/**
 * Its `row`, `col` and `pos` count in the table as it stood. Where it goes today is worked out
 * from `names` or from the gap of one of its lines.
 */
export interface LostCell extends GridCell {
  letters: readonly Letter[]
  /** Its lines stand elsewhere: those of a merged cell go on in the next row. */
  isMoved: boolean
  /** The columns that it was in. */
  names: readonly string[]
}

/** The cells of a table as it stood, in the order of the document. */
export function cellsOf(
  grid: TableRect,
  letters: readonly Letter[],
  isMoved: (letters: readonly Letter[]) => boolean,
  namesOf: (letters: readonly Letter[]) => readonly string[],
): LostCell[] {
  // The cursor below passes over these once, so they have to come in the order of `before`.
  const own = letters.filter(({ before }) => before > grid.tableStart)
  let next = 0
  return rowsOf(grid).flatMap(({ node: row, pos: rowPos }) => {
    const cells: LostCell[] = []
    row.forEach((node, offset) => {
      const pos = rowPos + 1 + offset
      const first = next
      // Past the last letter the comparison with undefined is false, which ends the loop. A cell
      // without letters gets an empty list.
      while (own[next]?.before < pos + node.nodeSize) next++
      const letters = own.slice(first, next)
      const { top, left } = grid.map.findCell(pos - grid.tableStart)
      cells.push({
        node,
        pos,
        row: top,
        col: left,
        letters,
        isMoved: isMoved(letters),
        names: namesOf(letters),
      })
    })
    return cells
  })
}

/**
 * Only one row is put back at a time, so a cell that went on into further rows must not claim
 * slots in those that stand below. Its content stays.
 */
const inOneRow = (cell: PmNode): PmNode =>
  cell.attrs.rowspan > 1 ? cell.type.create({ ...cell.attrs, rowspan: 1 }, cell.content) : cell

/** Where a cell stands among the columns of today; null where its own are gone. Those without names are counted. */
function placeAmong(columns: readonly string[], cell: LostCell): { col: number; node: PmNode } | null {
  const { col, names, node } = cell
  // Without names on either side the old column number is all there is to go by.
  if (!columns.length || !names.length) return { col, node }
  const places = names.flatMap(name => (columns.includes(name) ? [columns.indexOf(name)] : []))
  if (!places.length) return null
  // Columns that have since come in between are covered too: with a, b, c, d today, a cell of b
  // and d gets column 1 and a colspan of 3.
  const colspan = highest(places) - lowest(places) + 1
  const isSame = colspan === node.attrs.colspan
  // The noted widths go with the old number of columns, so they are dropped when that changes.
  return {
    col: lowest(places),
    node: isSame ? node : node.type.create({ ...node.attrs, colspan, colwidth: null }, node.content),
  }
}

/**
 * Works out from the old grid what belongs to the row. Only `insert` looks at the table of today,
 * walks its columns from the left, and for each either lengthens a cell from above or makes one.
 */
export function lostRow(
  { map }: TableRect,
  node: PmNode,
  row: number,
  all: readonly LostCell[],
  gap: Gap,
): Omit<Whole, 'parts'> {
  const cells = all.filter(cell => cell.row === row)
  // The map holds a cell's position in each slot that it covers, so the same position one row
  // higher means one merged cell. With a width of 3, row 2 has slots 6 to 8.
  const slots = map.map.slice(row * map.width, (row + 1) * map.width)
  /** The columns in which a merged cell reached into it from above. */
  const reached = new Set(
    slots.flatMap((pos, col) => (row && pos === map.map[(row - 1) * map.width + col] ? [col] : [])),
  )

  const insert: Whole['insert'] = (tr, at) => {
    const $row = tr.doc.resolve(at)
    const grid = wholeGrid($row.parent, $row.start())
    const line = $row.index()
    const still = new Set(cellsAcross(grid, line).map(({ pos }) => pos))
    const above = line ? cellsIn(grid, { top: line - 1, bottom: line }) : []
    const isSame = map.width === grid.map.width
    const now = columnsNow(gap.holder as Y.XmlElement)
    // Names that do not match the grid one to one could point at a wrong column, so then the cells
    // are placed by their old numbers.
    const columns = now.length === grid.map.width ? now : []
    const placed = cells.flatMap(source => {
      const place = placeAmong(columns, source)
      return place ? [{ source, ...place }] : []
    })
    const across: GridCell[] = []
    const made: { node: PmNode; source: LostCell | null }[] = []
    for (let col = 0; col < grid.map.width; ) {
      const over = above.find(cell => cell.col <= col && cell.col + cell.node.attrs.colspan > col)
      // A cell that spans this place today has to grow, or the new row would cut it. One that only
      // did so formerly grows as well, but old column numbers count only while the width is the
      // same.
      if (over && (still.has(over.pos) || (isSame && reached.has(col)))) {
        across.push(over)
        col = over.col + over.node.attrs.colspan
        continue
      }
      const place = placed.find(cell => cell.col === col)
      const like = place?.node ?? cells[0].node
      // Where the lines of a cell stand elsewhere, an empty slot would shift the rest of the row,
      // so a cell of its kind fills it without a source.
      if (place && !place.source.isMoved) made.push({ node: inOneRow(place.node), source: place.source })
      else made.push({ node: cellLike(like, like.type), source: null })
      col += made.at(-1)!.node.attrs.colspan
    }
    // New attributes move no position, so `at` still holds afterwards.
    setAttrs(tr, across, cell => ({ rowspan: cell.node.attrs.rowspan + 1 }))
    tr.insert(at, node.copy(Fragment.from(made.map(({ node }) => node))))
    // One list for each cell made, from left to right, empty for those that only fill a slot.
    return made.map(({ source }) => source?.letters ?? [])
  }
  return { part: 'rows', gaps: [gap], insert }
}

/**
 * `gapAt` tells where the cell was that held a line, if that was deleted. None where the column is among those `standing`, or others of
 * its cells do: then cells were merged.
 */
export function lostColumn(
  { map }: TableRect,
  col: number,
  all: readonly LostCell[],
  gapAt: (line: Letter) => Gap | null,
  standing: readonly string[],
): Omit<Whole, 'parts'> | null {
  // Merged cells are left out here: they are widened if they still stand, not inserted.
  const column = all.filter(cell => cell.col === col && cell.node.attrs.colspan === 1)
  if (column.some(({ names }) => names.some(name => standing.includes(name)))) return null
  const gapOf = ({ letters }: LostCell) => {
    const line = letters.find(({ char }) => char === LINE)
    return line ? gapAt(line) : null
  }
  const cells = column.flatMap(cell => {
    const gap = gapOf(cell)
    return gap ? [{ ...cell, gap }] : []
  })
  // A single cell without a gap is enough to give up the whole column.
  if (cells.length < column.length) return null
  /** The rows in which a merged cell that still stands reached into it, and whether that began before it. */
  const reached = new Map<number, boolean>()
  for (const cell of all) {
    const { colspan, rowspan } = cell.node.attrs
    // A wide cell whose line has a gap was deleted itself, so there is nothing to widen.
    if (colspan === 1 || cell.col > col || cell.col + colspan <= col || gapOf(cell)) continue
    // For column 1, a cell at row 1 and column 0 with a colspan and rowspan of 2 sets rows 1 and 2
    // to true.
    for (let row = cell.row; row < cell.row + rowspan; row++) reached.set(row, cell.col < col)
  }
  const { height } = map

  const insert: Whole['insert'] = (tr, at, state) => {
    const $cell = tr.doc.resolve(at)
    const { map, table, tableStart } = wholeGrid($cell.node(-1), $cell.start(-1))
    // At the end of a row no cell follows, and the column goes behind the last one.
    const col = $cell.nodeAfter ? map.findCell(at - tableStart).left : map.width
    const byRow = new Map<number, LostCell>()
    for (const cell of cells) {
      const pos = placeOfGap(state, cell.gap)
      // Each cell finds its row by its own gap, as rows may have come or gone since. Without a
      // place it is left out, and its row gets a filler.
      if (pos !== null) byRow.set(tr.doc.resolve(pos).index(-1), cell)
    }
    const across = new Map<number, PmNode>()
    const made: { pos: number; node: PmNode; source: LostCell | null }[] = []
    for (let row = 0; row < map.height; ) {
      const slot = row * map.width + col
      const isAcross = col > 0 && col < map.width && map.map[slot] === map.map[slot - 1]
      // Old row numbers say nothing once the height differs. Undefined means that no merged cell
      // reached in, while false means that one began at this very column.
      const isFromBefore = height === map.height ? reached.get(row) : undefined
      if (isAcross || isFromBefore !== undefined) {
        // One that began before the column now ends to its left, hence the slot before. One that
        // began in it now starts at this slot.
        const pos = map.map[isAcross || !isFromBefore ? slot : slot - 1]
        // Keyed by position, so a cell that spans several rows is widened once, not once for each
        // row.
        across.set(tableStart + pos, table.nodeAt(pos)!)
        row++
        continue
      }
      const source = byRow.get(row)
      const like = cells[0].node
      const node = source && !source.isMoved ? source.node : cellLike(like, like.type)
      made.push({
        pos: tableStart + map.positionAt(row, col, table),
        node,
        source: source?.isMoved ? null : (source ?? null),
      })
      // A cell put back with a rowspan of 2 fills the next row too, which must not get another.
      row += node.attrs.rowspan
    }
    const spanning = [...across].map(([pos, node]) => ({ pos, node, row: 0, col }))
    // This comes before the inserts, since the positions collected are those of the table without
    // the new column.
    setAttrs(tr, spanning, ({ node }) => ({ colspan: node.attrs.colspan + 1, colwidth: null }))
    // From the last to the first, so that no insertion moves a place still to be used. The answer
    // keeps the order from the top.
    for (const { pos, node } of made.toReversed()) tr.insert(pos, node)
    return made.map(({ source }) => source?.letters ?? [])
  }
  return { part: 'columns', gaps: cells.map(({ gap }) => gap), insert }
}
