// Table styles for files that know none: each cell has what the style gives it as its own.
import type { MarkJson, NodeJson } from '../schema/json'
import type { CellBorder } from '../schema/tables'
import { type CellLook, cellLook } from '../table/model/tableStyles'
import { tableGrid } from './plain'

/** A copy whose tables look the same without their styles. */
export function withCellLooks<T extends NodeJson>(node: T): T {
  if (!node.content) return node
  const inner = { ...node, content: node.content.map(withCellLooks) }
  if (node.type !== 'table') return inner
  return node.attrs?.tableStyle ? dressed(inner) : withBoldHeader(inner)
}

/** The same for tables with a style alone; what has none in it stays the node that it was. */
export function withStylesOnCells<T extends NodeJson>(node: T): T {
  const content = node.content?.map(withStylesOnCells)
  const inner = content?.some((child, i) => child !== node.content![i]) ? { ...node, content } : node
  return node.type === 'table' && node.attrs?.tableStyle ? dressed(inner) : inner
}

/** A copy whose tables that are as wide as their contents say how wide: other programs don't find it by themselves. */
export const withFittedTables = <T extends NodeJson>(doc: T): T => withColumns(doc, 'fitted')

/** A copy whose tables are as wide as they stand in the columns of the page: other programs don't make them narrower. */
export const withNarrowTables = <T extends NodeJson>(doc: T): T => withColumns(doc, 'narrowed')

function withColumns<T extends NodeJson>(node: T, as: 'fitted' | 'narrowed'): T {
  if (!node.content) return node
  const inner = { ...node, content: node.content.map(child => withColumns(child, as)) }
  const widths = node.seen?.[as]
  return widths?.every(width => width > 0) ? withWidths(inner, widths) : inner
}

function withWidths<T extends NodeJson>(table: T, widths: readonly number[]): T {
  const { rows } = tableGrid(table)
  const places = new Map(rows.flat().map(({ cell, column, columns }) => [cell, [column, column + columns]]))
  const content = table.content?.map(row => ({
    ...row,
    content: row.content?.map(cell => ({
      ...cell,
      attrs: { ...cell.attrs, colwidth: widths.slice(...(places.get(cell) ?? [])) },
    })),
  }))
  const { fit } = table.attrs ?? {}
  return { ...table, attrs: { ...table.attrs, fit: fit === 'window' ? fit : null }, content }
}

/** Without a style, header cells show by their bold text alone. */
function withBoldHeader<T extends NodeJson>(table: T): T {
  const bold = (cell: NodeJson): NodeJson =>
    cell.type === 'tableHeader'
      ? { ...cell, content: cell.content?.map(block => withLook(block, undefined, true)) }
      : cell
  return { ...table, content: table.content?.map(row => ({ ...row, content: row.content?.map(bold) })) }
}

function dressed<T extends NodeJson>(table: T): T {
  const { columns, rows } = tableGrid(table)
  const looks = new Map<NodeJson, CellLook | null>()
  rows.forEach((cells, r) => {
    for (const { cell, column } of cells)
      if (cell) looks.set(cell, cellLook(table.attrs ?? {}, r, column, rows.length, columns))
  })
  const content = table.content?.map(row => ({
    ...row,
    content: row.content?.map(cell => {
      const look = looks.get(cell)
      return look ? dressedCell(cell, look) : cell
    }),
  }))
  return { ...table, content }
}

function dressedCell(cell: NodeJson, { line, fill, color, bold }: CellLook): NodeJson {
  const border: CellBorder = { s: 'solid', w: 0.5, c: line }
  const borders = { top: border, bottom: border, left: border, right: border, ...cell.attrs?.borders }
  const attrs = { ...cell.attrs, backgroundColor: cell.attrs?.backgroundColor ?? fill ?? null, borders }
  return { ...cell, attrs, content: cell.content?.map(block => withLook(block, color, bold)) }
}

/** What a run is given itself goes before it. */
function withLook(node: NodeJson, color?: string, bold?: boolean): NodeJson {
  if (node.type !== 'text')
    return { ...node, content: node.content?.map(inner => withLook(inner, color, bold)) }
  const marks: MarkJson[] = [...(node.marks ?? [])]
  if (bold && !marks.some(({ type, attrs }) => type === 'bold' || attrs?.fontWeight))
    marks.push({ type: 'bold' })
  const at = marks.findIndex(({ type }) => type === 'textStyle')
  if (color && at < 0) marks.push({ type: 'textStyle', attrs: { color } })
  else if (color && !marks[at].attrs?.color)
    marks[at] = { type: 'textStyle', attrs: { ...marks[at].attrs, color } }
  return { ...node, marks }
}
