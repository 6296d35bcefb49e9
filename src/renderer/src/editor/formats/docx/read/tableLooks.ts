// Tables that this program wrote: their look from the gallery again, which the file has on every cell.
import { attribute, type XmlElement } from '../../../../office'
import type { MarkJson, NodeJson } from '../../../schema/json'
import type { CellBorders } from '../../../schema/tables'
import { type CellLook, cellLook } from '../../../table/model/looks'
import { tableGrid } from '../../plain'
import { TABLE_STYLE } from '../names'
import { child, type Element, isTrue, valueIn } from './elements'

/** With the table's look and its options as attributes, and cells that keep only what they have themselves. */
export function withOwnLook(table: NodeJson, properties: Element): NodeJson {
  const look = child(properties, 'tblLook')
  if (!look) return table // of an earlier version
  const tableStyle = TABLE_STYLE.exec(valueIn(properties, 'tblStyle'))?.[1]
  return tableStyle ? undressed(table, { tableStyle, ...optionsOf(look) }) : withHeader(table, look)
}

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

function undressed(table: NodeJson, options: Record<string, unknown>): NodeJson {
  const { columns, rows } = tableGrid(table)
  const looks = new Map<NodeJson, CellLook | null>()
  rows.forEach((cells, r) => {
    for (const { cell, column } of cells)
      if (cell) looks.set(cell, cellLook(options, r, column, rows.length, columns))
  })
  const content = table.content?.map(row => ({
    ...row,
    content: row.content?.map(cell => {
      const look = looks.get(cell)
      return look ? cellWithout(cell, look) : cell
    }),
  }))
  return { ...table, attrs: { ...table.attrs, ...options }, content }
}

const isSame = (color: unknown, other: unknown) => String(color).toLowerCase() === String(other).toLowerCase()

function cellWithout(cell: NodeJson, look: CellLook): NodeJson {
  const { backgroundColor, borders, ...attrs } = cell.attrs ?? {}
  const own = Object.entries((borders ?? {}) as CellBorders).filter(
    ([, { s, w, c }]) => s !== 'solid' || w !== 0.5 || !isSame(c, look.line),
  )
  const all = {
    ...attrs,
    ...(backgroundColor && !isSame(backgroundColor, look.fill) && { backgroundColor }),
    ...(own.length && { borders: Object.fromEntries(own) }),
  }
  return { ...cell, attrs: all, content: cell.content?.map(block => textWithout(block, look)) }
}

/** The first row's cells are header cells, which are bold by themselves. */
function withHeader(table: NodeJson, look: XmlElement): NodeJson {
  if (!isTrue(attribute(look, 'firstRow'))) return table
  const header = (cell: NodeJson): NodeJson => ({
    ...cell,
    type: 'tableHeader',
    content: cell.content?.map(block => textWithout(block, { bold: true })),
  })
  const [first, ...rest] = table.content ?? []
  return { ...table, content: [{ ...first, content: first.content?.map(header) }, ...rest] }
}

function textWithout(node: NodeJson, look: Pick<CellLook, 'bold' | 'color'>): NodeJson {
  if (node.type !== 'text')
    return node.content ? { ...node, content: node.content.map(inner => textWithout(inner, look)) } : node
  const marks = (node.marks ?? []).flatMap((mark): MarkJson[] => {
    if (mark.type === 'bold') return look.bold ? [] : [mark]
    if (mark.type !== 'textStyle' || !look.color || !isSame(mark.attrs?.color, look.color)) return [mark]
    const { color: _color, ...attrs } = mark.attrs ?? {}
    return Object.values(attrs).some(Boolean) ? [{ ...mark, attrs }] : []
  })
  const { marks: _marks, ...text } = node
  return marks.length ? { ...text, marks } : text
}
