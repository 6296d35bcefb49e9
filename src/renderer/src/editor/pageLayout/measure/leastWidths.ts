// How narrow the columns of a table may be before words in them break.
import { DOMSerializer, type Node as PmNode } from '@tiptap/pm/model'
import { TableMap } from '@tiptap/pm/tables'
import type { EditorView } from '@tiptap/pm/view'
import { dropTurns, HiddenPlace } from './copies'
import { type Block, rowsOf } from './cuts'
import { px, zoomOf } from './elements'
import { restoreColumns } from './upright'

type ShownTable = Pick<Block, 'view' | 'node' | 'element'>

interface RowWidths {
  /** Its words may have other looks in the first and the last row. */
  place: string
  attrs: object // of the table
  cells: readonly number[]
}

/** Most edits change one row, so each is measured once. */
export class LeastWidths {
  private readonly rows = new WeakMap<PmNode, RowWidths>()
  private readonly tables = new WeakMap<PmNode, number[]>()

  of(block: ShownTable, place: HiddenPlace): readonly number[] {
    const { node } = block
    const known = this.tables.get(node)
    if (known) return known
    const placeOf = (i: number) => (i ? (i === node.childCount - 1 ? 'last' : '') : 'first')
    const isFresh = node.children.map((row, i) => {
      const before = this.rows.get(row)
      return before?.attrs !== node.attrs || before.place !== placeOf(i)
    })
    if (isFresh.includes(true)) {
      for (const [i, cells] of measured(block, isFresh, place).entries())
        if (isFresh[i]) this.rows.set(node.child(i), { place: placeOf(i), attrs: node.attrs, cells })
    }
    const widths = byColumn(
      node,
      node.children.map(row => this.rows.get(row)!.cells),
    )
    this.tables.set(node, widths)
    return widths
  }
}

/** Of a table that is not in the text yet. */
export function leastWidthsOfNew(view: EditorView, node: PmNode): readonly number[] {
  const element = view.dom.ownerDocument.createElement('div')
  element.append(DOMSerializer.fromSchema(node.type.schema).serializeNode(node))
  const place = new HiddenPlace(view)
  const widths = new LeastWidths().of({ view, node, element }, place)
  place.clear()
  restoreColumns(view)
  return widths
}

/** Merged cells need their columns together. */
function byColumn(table: PmNode, rows: readonly (readonly number[])[]): number[] {
  const { map, width: count } = TableMap.get(table)
  const least: number[] = Array(count).fill(0)
  const columnOf = new Map<number, number>()
  for (const [i, pos] of map.entries()) if (!columnOf.has(pos)) columnOf.set(pos, i % count)
  const merged: { first: number; span: number; width: number }[] = []
  table.forEach((row, rowStart, r) => {
    row.forEach((cell, offset, c) => {
      const first = columnOf.get(rowStart + 1 + offset) ?? 0
      const width = rows[r][c] ?? 0
      if (cell.attrs.colspan > 1) merged.push({ first, span: cell.attrs.colspan, width })
      else least[first] = Math.max(least[first], width)
    })
  })
  for (const { first, span, width } of merged) {
    const there = least.slice(first, first + span).reduce((sum, one) => sum + one, 0)
    for (let i = 0; i < span; i++) least[first + i] += Math.max(0, width - there) / span
  }
  return least
}

/** Of the cells in the chosen rows; the others only keep their places. */
function measured(
  { view, node, element }: ShownTable,
  isChosen: readonly boolean[],
  place: HiddenPlace,
): number[][] {
  const found = rowsOf(element, node)
  if (!found) return isChosen.map(() => [])
  const table = found.table.cloneNode(false) as HTMLElement
  const rows = found.rows.map((row, i) => row.cloneNode(isChosen[i]) as HTMLTableRowElement)
  const body = found.rows[0].parentElement!.cloneNode(false) as HTMLElement
  const holder = element.ownerDocument.createElement('div')
  holder.className = 'pw-least'
  body.append(...rows)
  table.append(body)
  holder.append(table)
  dropTurns(holder)
  place.show()
  place.root.append(holder)
  const zoom = zoomOf(view)
  const widths = rows.map(row =>
    [...row.cells].map(cell => {
      const { borderLeftWidth, borderRightWidth } = getComputedStyle(cell)
      // Lines are shared between cells.
      return cell.getBoundingClientRect().width / zoom - (px(borderLeftWidth) + px(borderRightWidth)) / 2
    }),
  )
  holder.remove()
  return widths
}
