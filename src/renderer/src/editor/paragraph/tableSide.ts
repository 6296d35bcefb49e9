// Which way the columns of a table run, and how it turns round.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { setAttrs } from '../schema/attrsStep'
import { letteredSide, type Side } from '../schema/sides'
import { emptySideAt } from './direction'
import { lettersOf } from './paragraphView'

/** As it was told, else by its letters or what stands around it. */
export const sideOfTable = (doc: PmNode, pos: number, table: PmNode): Side =>
  letteredSide(table.attrs.dir, lettersOf(table)) ?? emptySideAt(doc, pos)

/** Null lets its letters decide. A cell that goes to the other side has its lines and distances as in a mirror. */
export function turnTable(tr: Transaction, pos: number, dir: Side | null): void {
  const table = tr.doc.nodeAt(pos)!
  const before = sideOfTable(tr.doc, pos, table)
  tr.setNodeAttribute(pos, 'dir', dir)
  if (sideOfTable(tr.doc, pos, tr.doc.nodeAt(pos)!) === before) return
  const cells: { node: PmNode; pos: number }[] = []
  table.forEach((row, start) => {
    row.forEach((node, offset) => void cells.push({ node, pos: pos + start + offset + 2 }))
  })
  setAttrs(tr, cells, ({ node: { attrs } }) => ({
    borders: mirrored(attrs.borders, 'left', 'right'),
    cellPad: mirrored(attrs.cellPad, 'l', 'r'),
  }))
}

function mirrored(sides: Record<string, unknown> | null, left: string, right: string) {
  if (!sides) return sides
  const names: Record<string, string> = { [left]: right, [right]: left }
  return Object.fromEntries(Object.entries(sides).map(([side, value]) => [names[side] ?? side, value]))
}
