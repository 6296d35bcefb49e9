// Rows of a table as long as each other, where somebody has added or deleted a column and others have written rows without
// having heard of it, such as new, moved or sorted ones. The editor would fill them up at their ends, on each device with cells
// of its own: then all other rows would be short, and what stands behind the column would be in the wrong one.
import { Fragment, Node as PmNode } from '@tiptap/pm/model'
import { TableMap } from '@tiptap/pm/tables'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { highest } from '../../../../common/longLists'
import { isCommon } from '../../lib/yjs'
import { documentSchema } from '../schema'
import { holderOf } from '../undo/copies'
import { holdsWords } from '../undo/othersWords'
import { fill, toShared } from './contentGuard'

type Cell = Y.XmlElement
type IsCell = (cell: Cell) => boolean

const rowsOf = (table: Y.XmlElement) => table.toArray() as Y.XmlElement[]
const cellsOf = (row: Y.XmlElement) => row.toArray() as Cell[]

const shortRowsOf = (table: PmNode) =>
  (TableMap.get(table).problems ?? []).flatMap(each => (each.type === 'missing' ? [each] : []))

/** `isUnwanted` tells of the copies that others have made of cells which this user had deleted. */
export function evenRows(
  { changed, deleteSet, doc }: Y.Transaction,
  { mapping }: ProsemirrorBinding,
  isUnwanted: IsCell | null,
): void {
  const tables = new Set<Y.XmlElement>()
  for (const [type, keys] of changed) {
    const table = type instanceof Y.XmlElement && type.nodeName === 'tableRow' ? type.parent : type
    if (keys.has(null) && table instanceof Y.XmlElement && table.nodeName === 'table') tables.add(table)
  }
  for (const table of tables) {
    const node = table._item?.deleted ? null : mapping.get(table)
    if (!(node instanceof PmNode)) continue
    const short = shortRowsOf(node)
    if (!short.length && !isUnwanted) continue
    doc.transact(() => {
      if (dropSurplus(table, node, isUnwanted) || !short.length) return
      const { added, isLeft } = columnsApart(table, node, short)
      if (isLeft) {
        for (const row of rowsOf(table))
          if (!short.some(each => table.get(each.row) === row)) row.delete(added[0])
        return
      }
      for (const { row, n } of short) {
        const element = table.get(row) as Y.XmlElement
        const places = added.length || n > 1 ? added : [deletedIn(element, deleteSet)]
        for (let i = 0; i < n; i++) addCell(element, places[i])
      }
    }, 'contentGuard')
  }
}

/**
 * Takes cells away where all rows are as long as each other without them: those of a deleted column in rows that others have
 * written meanwhile, and what other rows were filled up with for that.
 */
function dropSurplus(table: Y.XmlElement, node: PmNode, isUnwanted: IsCell | null): boolean {
  const isFiller: IsCell = cell => isCommon(cell._item!.id.client) && !holdsWords(cell as Y.AbstractType<any>)
  const ways: IsCell[] = isUnwanted
    ? [cell => isUnwanted(cell) || isFiller(cell), isUnwanted, isFiller]
    : [isFiller]
  const rows = rowsOf(table).map(cellsOf)
  for (const [i, isSurplus] of ways.entries()) {
    const surplus = rows.map(cells => cells.map(isSurplus))
    const count = surplus.flat().filter(Boolean).length
    const isNeeded = i < 2 && isUnwanted ? rows.flat().some(isUnwanted) : shortRowsOf(node).length > 0
    if (!count || !isNeeded || surplus.some(row => row.every(Boolean))) continue
    const rest = node.children.map((row, r) =>
      row.copy(Fragment.from(row.children.filter((_, c) => !surplus[r][c]))),
    )
    if (TableMap.get(node.copy(Fragment.from(rest))).problems?.length) continue
    for (const [r, row] of rowsOf(table).entries())
      for (let c = row.length - 1; c >= 0; c--) if (surplus[r][c]) row.delete(c)
    return true
  }
  return false
}

/** Behind the last cell, unless it is known where the others have one more. */
function addCell(row: Y.XmlElement, at = row.length): void {
  const { tableCell } = documentSchema().nodes
  const [cell] = toShared(Fragment.from(tableCell.createAndFill()))
  if (at >= row.length) fill(row, lastIn(row), () => row.push([cell]))
  else fill(row, (row.get(at) as Y.XmlElement)._item!.id, () => row.insert(at, [cell]))
}

/** Where a cell was deleted in a row that still stands: best the one that a change has taken away. */
function deletedIn({ _start }: Y.XmlElement, deleteSet: Y.Transaction['deleteSet']): number | undefined {
  let at = 0
  let last: number | undefined
  for (let item = _start; item; item = item.right) {
    if (!item.deleted) at++
    else if (Y.isDeleted(deleteSet, item.id)) return at
    else last = at
  }
  return last
}

/** Whether a cell came into its row after that was written: then something outside of it was written right before. */
function isAddedLater(row: Y.XmlElement, at: number): boolean {
  const { client, clock } = (row.get(at) as Y.XmlElement)._item!.id
  if (!clock) return true
  let last: Y.Item | Y.GC | null = Y.getItem(row.doc!.store, Y.createID(client, clock - 1))
  if (!(last instanceof Y.Item)) return false // long gone
  while (last && last !== row._item) last = holderOf(last)
  return !last
}

const clockOf = (row: Y.XmlElement, at: number) => (row.get(at) as Y.XmlElement)._item!.id.clock

/** The columns that short rows lack, or one that is left of what somebody has deleted. None where cells are merged. */
function columnsApart(table: Y.XmlElement, node: PmNode, short: readonly { row: number; n: number }[]) {
  const isPlain = node.children.every(row =>
    row.children.every(({ attrs }) => attrs.colspan === 1 && attrs.rowspan === 1),
  )
  const full = rowsOf(table).flatMap((row, i) => (short.some(each => each.row === i) ? [] : [{ row, i }]))
  const missing = short[0].n
  if (!isPlain || !full.length || short.some(({ n }) => n !== missing)) return { added: [] }
  const columns = Array.from(full[0].row.toArray().keys())
  const later = columns.flatMap(at => {
    const clocks = full.flatMap(({ row }) => (isAddedLater(row, at) ? [clockOf(row, at)] : []))
    return clocks.length ? [{ at, clock: highest(clocks) }] : []
  })
  // Whoever wrote the rows has known earlier ones. All devices have to choose alike, so what each has heard of does not count.
  const latest = later.sort((a, b) => a.clock - b.clock || a.at - b.at).slice(-missing)
  if (latest.length === missing) return { added: latest.map(({ at }) => at).sort((a, b) => a - b) }
  const isEmpty = ({ childCount, firstChild }: PmNode) => childCount === 1 && !firstChild!.childCount
  const left = columns.filter(at => full.every(({ i }) => isEmpty(node.child(i).child(at))))
  return missing === 1 && left.length ? { added: left.slice(-1), isLeft: true } : { added: [] }
}

function lastIn({ _start }: Y.XmlElement): Y.ID | undefined {
  let last = _start
  while (last?.right) last = last.right
  return last?.lastId
}
