// Tables that this program wrote: their look from the gallery again, which the file has on every cell.
import { attribute, type XmlElement } from '../../../../office'
import type { MarkJson, NodeJson } from '../../../schema/json'
import type { CellBorders } from '../../../schema/tables'
import { type CellLook, cellLook } from '../../../table/model/tableStyles'
import { tableGrid } from '../../plain'
import { TABLE_STYLE } from '../names'
import type { Dialect } from './dialects'
import { child, type Element, isTrue, valueIn } from './elements'

/** With the table's look and its options as attributes, and cells that keep only what they have themselves. */
export function withOwnLook(table: NodeJson, properties: Element, { writesOutLooks }: Dialect): NodeJson {
  const look = child(properties, 'tblLook')
  if (!look) return table // of an earlier version
  const tableStyle = TABLE_STYLE.exec(valueIn(properties, 'tblStyle'))?.[1]
  // The flags go both into the looks to compare with and into the table's attributes, so what is
  // taken off the cells is what these attributes stand for.
  if (tableStyle) return undressed(table, { tableStyle, ...optionsOf(look) })
  return writesOutLooks ? withHeader(table, look) : table
}

/**
 * The two band flags are stated as negatives in the file and turned round here: with `noHBand`
 * set, `bandedRows` is false.
 */
const optionsOf = (look: XmlElement) => {
  const is = (name: string) => isTrue(attribute(look, name))
  return {
    headerRow: is('firstRow'),
    totalRow: is('lastRow'),
    firstColumn: is('firstColumn'),
    lastColumn: is('lastColumn'),
    bandedRows: !is('noHBand'),
    bandedColumns: !is('noVBand'),
  }
}

/** The nodes stay the same: `Sources` knows them. */
function undressed(table: NodeJson, options: Record<string, unknown>): NodeJson {
  const { columns, rows } = tableGrid(table)
  const looks = rows.flatMap((cells, r) =>
    cells.flatMap(({ cell, column }) => {
      // A place in the grid without a cell of its own has no look to take off and is passed over.
      const look = cell && cellLook(options, r, column, rows.length, columns)
      return look ? [[cell, look] as const] : []
    }),
  )
  for (const [cell, look] of looks) undressCell(cell, look)
  table.attrs = { ...table.attrs, ...options }
  return table
}

/**
 * Case does not count: '#FFAA00' equals '#ffaa00'. A missing value becomes the word 'undefined',
 * which equals no real colour, so a fill stays where the look has none.
 */
const isSame = (color: unknown, other: unknown) => String(color).toLowerCase() === String(other).toLowerCase()

function undressCell(cell: NodeJson, look: CellLook): void {
  const { backgroundColor, borders, ...attrs } = cell.attrs ?? {}
  // A side stays only if it differs from a solid line of 0.5 in the look's colour: one of width 1
  // is kept, and `borders` goes altogether when no side is left.
  const own = Object.entries((borders ?? {}) as CellBorders).filter(
    ([, { s, w, c }]) => s !== 'solid' || w !== 0.5 || !isSame(c, look.line),
  )
  cell.attrs = {
    ...attrs,
    ...(backgroundColor && !isSame(backgroundColor, look.fill) && { backgroundColor }),
    ...(own.length && { borders: Object.fromEntries(own) }),
  }
  undressText(cell, look)
}

/** The first row's cells are header cells, which are bold by themselves. */
function withHeader(table: NodeJson, look: XmlElement): NodeJson {
  if (!isTrue(attribute(look, 'firstRow'))) return table
  for (const cell of table.content?.[0]?.content ?? []) {
    cell.type = 'tableHeader'
    undressText(cell, { bold: true })
  }
  return table
}

/**
 * Goes down through all content and changes text nodes in place. Bold goes only where the look is
 * bold, a colour only where it equals the look's.
 */
function undressText(node: NodeJson, look: Pick<CellLook, 'bold' | 'color'>): void {
  for (const inner of node.content ?? []) undressText(inner, look)
  if (node.type !== 'text') return
  const marks = (node.marks ?? []).flatMap((mark): MarkJson[] => {
    if (mark.type === 'bold') return look.bold ? [] : [mark]
    if (mark.type !== 'textStyle' || !look.color || !isSame(mark.attrs?.color, look.color)) return [mark]
    const { color: _color, ...attrs } = mark.attrs ?? {}
    // Without its colour, a mark stays only if another attribute still has a value: { color,
    // fontSize: null } goes entirely.
    return Object.values(attrs).some(Boolean) ? [{ ...mark, attrs }] : []
  })
  if (marks.length) node.marks = marks
  else delete node.marks
}
