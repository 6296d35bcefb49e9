// Which way the columns of a table run, and how it turns round.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { TableMap } from '@tiptap/pm/tables'
import { setAttrs } from '../schema/attrsStep'
import { letteredSide, type Side } from '../schema/sides'
import { type CellBorders, isDrawn } from '../schema/tables'
import { emptySideAt } from './direction'
import { tellingLetters } from './paragraphView'

/** As it was told, else by its letters or what stands around it. */
export const sideOfTable = (doc: PmNode, pos: number, table: PmNode): Side =>
  letteredSide(table.attrs.dir, tellingLetters(table)) ?? emptySideAt(doc, pos)

/** Null lets its letters decide. A cell that goes to the other side has its lines and distances as in a mirror. */
export function turnTable(tr: Transaction, pos: number, dir: Side | null): void {
  const table = tr.doc.nodeAt(pos)!
  const before = sideOfTable(tr.doc, pos, table)
  tr.setNodeAttribute(pos, 'dir', dir)
  if (sideOfTable(tr.doc, pos, tr.doc.nodeAt(pos)!) === before) return
  const cells: { node: PmNode; pos: number; borders: CellBorders | null }[] = []
  table.forEach((row, start) => {
    row.forEach((node, offset) => {
      const borders = withSharedLines(table, start + offset + 1, before)
      cells.push({ node, pos: pos + start + offset + 2, borders })
    })
  })
  setAttrs(tr, cells, ({ node: { attrs }, borders }) => ({
    borders: mirrored(borders, 'left', 'right'),
    cellPad: mirrored(attrs.cellPad, 'l', 'r'),
  }))
}

/**
 * A line between two cells may be said of one of them alone, as LibreOffice writes it. From right to left it would then miss it: so both
 * have it.
 */
function withSharedLines(table: PmNode, at: number, side: Side): CellBorders | null {
  const map = TableMap.get(table)
  const borders: CellBorders | null = table.nodeAt(at)!.attrs.borders
  const { left, right, top } = map.findCell(at)
  const lineOf = (column: number, edge: 'left' | 'right') => {
    const isInside = column >= 0 && column < map.width
    const line: CellBorders[typeof edge] =
      isInside && table.nodeAt(map.map[top * map.width + column])?.attrs.borders?.[edge]
    return line && isDrawn(line) ? line : undefined
  }
  const [before, after] = side === 'ltr' ? [left - 1, right] : [right, left - 1]
  const isMissing = (edge: 'left' | 'right') => !!borders?.[edge] && !isDrawn(borders[edge])
  const shared = {
    ...(isMissing('left') && { left: lineOf(before, 'right') }),
    ...(isMissing('right') && { right: lineOf(after, 'left') }),
  }
  const found = Object.entries(shared).filter(([, line]) => line)
  return found.length ? { ...borders, ...Object.fromEntries(found) } : borders
}

function mirrored(sides: object | null, left: string, right: string) {
  if (!sides) return sides
  const names: Record<string, string> = { [left]: right, [right]: left }
  return Object.fromEntries(Object.entries(sides).map(([side, value]) => [names[side] ?? side, value]))
}
