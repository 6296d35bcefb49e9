// Rows of a table as long as each other, where somebody has added a column or brought one back, and others have written rows
// without having heard of it. Each device finds the same gaps, and fills them with the same cells.

import * as Y from 'yjs'
import { highest } from '../../../../common/longLists'
import type { UndoManager } from '../../lib/undo'
import { isCommon, writeCommon } from '../../lib/yjs'
import { CELL_END } from './runs'

/** Known by the letter that ends it, which stands at `at`. */
interface Cell {
  id: Y.ID
  start: number
  at: number
}

interface Row {
  cells: Cell[]
  end: Y.ID
}

/** The origin of cells that are filled in: no step of undo. */
const EVENING = 'evenRows'

function rowsOf(letters: Y.Text): Row[] {
  const rows: Row[] = []
  let cells: Cell[] = []
  let [at, start] = [0, 0]
  for (let item = letters._start; item; item = item.right) {
    if (item.deleted || !item.countable) continue
    const text = item.content instanceof Y.ContentString ? item.content.str : ''
    for (let i = 0; i < item.length; i++, at++) {
      const id = Y.createID(item.id.client, item.id.clock + i)
      if (text[i] === CELL_END) cells.push({ id, start, at })
      else if (text[i] === '\n') {
        rows.push({ cells, end: id })
        cells = []
      } else continue
      start = at + 1
    }
  }
  return rows
}

/** Whether a cell came into its row after that was written. */
const isLater = ({ id }: Cell, { end }: Row) =>
  !isCommon(id.client) && (id.client !== end.client || id.clock > end.clock)

/** One that was filled in here, and not in a table that was planted with all its rows. */
const isFiller = ({ id, start, at }: Cell, { end }: Row) =>
  start === at && isCommon(id.client) && id.client !== end.client

function evenRows(letters: Y.Text): void {
  const rows = rowsOf(letters)
  const width = highest(rows.map(row => row.cells.filter(cell => !isFiller(cell, row)).length))
  if (!width || rows.every(({ cells }) => cells.length === width)) return
  const full = rows.filter(({ cells }) => cells.length === width)
  const later = Array.from({ length: width }, (_, col) => {
    const clocks = full.flatMap(row => (isLater(row.cells[col], row) ? [row.cells[col].id.clock] : []))
    return { col, clock: clocks.length ? highest(clocks) : -1 }
  }).filter(({ clock }) => clock >= 0)
  later.sort((a, b) => a.clock - b.clock || a.col - b.col)
  for (const row of rows.toReversed()) {
    const { cells, end } = row
    const surplus = cells.length - width
    if (surplus > 0) {
      const fillers = cells.filter(cell => isFiller(cell, row)).slice(-surplus)
      for (const { at } of fillers.reverse()) letters.delete(at, 1)
    }
    // Whoever wrote the row has known earlier columns.
    const added = surplus < 0 ? later.slice(surplus).map(({ col }) => col) : []
    if (!cells.length || added.length < -surplus) continue
    const places = added.sort((a, b) => a - b).map((col, i) => col - i)
    for (const place of places.reverse()) {
      const at = place ? cells[place - 1].at + 1 : cells[0].start
      const gap = `cell ${end.client}.${end.clock} ${place}`
      for (let times = 1; !writeCommon(letters.doc!, `${gap} ${times}`, () => letters.insert(at, CELL_END)); )
        times++
    }
  }
}

/** Answers the function that ends it. */
export function keepRowsEven(undo: UndoManager): () => void {
  const { doc } = undo
  const changed = new Set<Y.Text>()
  const note = (change: Y.Transaction) => {
    if (change.local && change.origin !== undo) return
    for (const type of change.changed.keys())
      if (type instanceof Y.Text && type._item?.parentSub?.startsWith('letters:')) changed.add(type)
  }
  const even = () => {
    const tables = [...changed].filter(each => !each._item?.deleted && each.toString().includes(CELL_END))
    changed.clear()
    if (tables.length) undo.bringWaiting()
    if (tables.length) doc.transact(() => tables.forEach(evenRows), EVENING)
  }
  doc.on('afterTransaction', note)
  doc.on('afterAllTransactions', even)
  return () => {
    doc.off('afterTransaction', note)
    doc.off('afterAllTransactions', even)
  }
}
