// Cells that this user has deleted with their row or column. Undo brings them back only where both stand: if others have deleted the
// other one meanwhile, the cell waits until they have brought that back.
import * as Y from 'yjs'
import { type Dependent, rangesOf, type Step } from '../../lib/undo'
import { holderOf, keyOf, lineageOf } from './copies'
import { nodeOf, typeOf } from './othersWords'

interface Row {
  id: Y.ID
  cells: Y.ID[]
}

interface Place {
  /** The cell and all that is in it. */
  items: { id: Y.ID; length: number }[]
  /** The table as it was before. */
  rows: readonly Row[]
  row: number
  col: number
}

const deletedCells = new WeakMap<Y.Doc, Map<string, Place>>()

const isCell = (item: Y.Item) => /cell$/.test(nodeOf(item)?.spec.tableRole ?? '')

/** Answers the function that ends it. */
export function noteDeletedCells(ydoc: Y.Doc): () => void {
  const places = new Map<string, Place>()
  deletedCells.set(ydoc, places)
  const note = (change: Y.Transaction) => {
    if (!change.local || !change.deleteSet.clients.size) return
    const tables = new Map<Y.Item, Set<Y.Item>>()
    Y.iterateDeletedStructs(change, change.deleteSet, item => {
      const table = item instanceof Y.Item && isCell(item) && holderOf(holderOf(item)!)
      if (!table || table.deleted) return
      if (!tables.has(table)) tables.set(table, new Set())
      tables.get(table)!.add(item)
    })
    for (const [table, gone] of tables) {
      const before = childrenBefore(table, change).map(row => ({ row, cells: childrenBefore(row, change) }))
      if (before.some(({ cells }) => cells.some(isMerged))) continue
      const rows = before.map(({ row, cells }) => ({ id: row.id, cells: cells.map(({ id }) => id) }))
      for (const [row, { cells }] of before.entries())
        for (const [col, cell] of cells.entries())
          if (gone.has(cell)) places.set(keyOf(cell.id), { items: allIn(cell), rows, row, col })
    }
  }
  ydoc.on('afterTransaction', note)
  return () => ydoc.off('afterTransaction', note)
}

function childrenBefore(holder: Y.Item, { beforeState, deleteSet }: Y.Transaction): Y.Item[] {
  const children: Y.Item[] = []
  for (let item = typeOf(holder)?._start; item; item = item.right) {
    const isNew = item.id.clock >= (beforeState.get(item.id.client) ?? 0)
    if (!isNew && nodeOf(item) && (!item.deleted || Y.isDeleted(deleteSet, item.id))) children.push(item)
  }
  return children
}

const isMerged = (cell: Y.Item) => {
  const { _map: attributes } = typeOf(cell)!
  return ['colspan', 'rowspan'].some(name => {
    const [span = 1] = attributes.get(name)?.content.getContent() ?? []
    return Number(span) > 1
  })
}

function allIn(item: Y.Item): Place['items'] {
  const items = [item]
  for (const { content } of items) {
    if (!(content instanceof Y.ContentType)) continue
    for (let child = content.type._start; child; child = child.right) items.push(child)
    for (const value of content.type._map.values()) items.push(value)
  }
  return items.map(({ id, length }) => ({ id, length }))
}

/** Of what a step has deleted, cells whose row or column is not there. */
export function dependentCells(ydoc: Y.Doc, deletions: Step['deletions']): Dependent {
  const waiting: Place['items'] = []
  const own = [...(deletedCells.get(ydoc)?.values() ?? [])].filter(({ rows, row, col }) =>
    Y.isDeleted(deletions, rows[row].cells[col]),
  )
  const lineage = own.length ? lineageOf(ydoc) : null
  const stands = (id: Y.ID): boolean => {
    const item = Y.getItem(ydoc.store, id)
    if (!item.deleted || Y.isDeleted(deletions, id)) return true
    if (item instanceof Y.Item && item.redone && stands(item.redone)) return true
    return lineage!.endsOf(id).some(end => lineage!.isLive(end) || Y.isDeleted(deletions, end))
  }
  for (const { items, rows, row, col } of own) {
    const others = rows.filter(({ id }, i) => i !== row && stands(id))
    const beside = others.filter(({ cells }) => cells[col] && stands(cells[col]))
    if (!stands(rows[row].id) || beside.length * 2 < others.length) waiting.push(...items)
  }
  return { waiting: rangesOf(waiting), back: Y.createDeleteSet() }
}
