// Rows of a table as long as each other, where somebody has added or deleted a column and others have written rows without
// having heard of it, such as new, moved or sorted ones. The editor would fill them up at their ends, on each device with cells
// of its own: then all other rows would be short, and what stands behind the column would be in the wrong one.
import { Fragment } from '@tiptap/pm/model'
import type * as Y from 'yjs'
import { highest, lowest } from '../../../../common/longLists'
import { type ColumnNames, columnNames, slotsOf } from '../../lib/columns'
import { rangesOf, UndoManager } from '../../lib/undo'
import { isCommon } from '../../lib/yjs'
import { documentSchema } from '../schema'
import { FILLING, tablesChanged } from '../undo/columns'
import { allIn } from '../undo/deletedCells'
import { holdsWords } from '../undo/othersWords'
import { fill, toShared } from './contentGuard'

type Cell = Y.XmlElement

const rowsOf = (table: Y.XmlElement) => table.toArray() as Y.XmlElement[]
const cellsOf = (row: Y.XmlElement) => row.toArray() as Cell[]
const spanOf = (cell: Cell, name: 'colspan' | 'rowspan') => Math.max(1, Number(cell.getAttribute(name)) || 1)
const hasWords = (cell: Cell) => holdsWords(cell as Y.AbstractType<any>)
const isFiller = (cell: Cell) => isCommon(cell._item!.id.client) && !hasWords(cell)

/** After a delivery, or an undo of this user. */
export function evenRows(change: Y.Transaction, undo: Y.UndoManager | undefined): void {
  const { doc, local } = change
  const names = columnNames(doc)
  for (const table of tablesChanged(change)) {
    if (local && isEven(table)) continue // what one person does alone is whole
    const surplus = surplusIn(table, names)
    const drop = () => {
      for (const cell of surplus) {
        const row = cell.parent as Y.XmlElement
        row.delete(cellsOf(row).indexOf(cell))
      }
    }
    // What others had written in a column goes with it again, and comes back with it. What goes with a column of others waits for that.
    const own = surplus
      .filter(cell => !local && cell._item!.id.client === doc.clientID)
      .flatMap(cell => allIn(cell._item!))
    for (const item of own) item.keep = true
    if (own.length && undo instanceof UndoManager) undo.wait(rangesOf(own))
    if (surplus.length) doc.transact(drop, local ? null : FILLING)
    doc.transact(() => fillUp(table, names), FILLING)
  }
}

function isEven(table: Y.XmlElement): boolean {
  const rows = rowsOf(table).map(cellsOf)
  const { widths } = slotsOf(rows, cell => ({ cols: spanOf(cell, 'colspan'), rows: spanOf(cell, 'rowspan') }))
  return widths.every(width => width === widths[0])
}

/**
 * The columns of a table, and which of them a cell takes: a merged one also what others have put into its midst. Cells that nobody has
 * named, as in a table that was cut and pasted, are in those that their row lacks.
 */
function columnsIn(table: Y.XmlElement, names: ColumnNames) {
  const present = (cell: Cell) => names.of(cell._item!.id).filter(name => !names.isGone(name))
  const rows = rowsOf(table).map(row => cellsOf(row).flatMap(present))
  const all = new Set(rows.flat())
  const columns = names.inOrder(rows).filter(name => all.has(name))
  const unnamed = new Map<Cell, string[]>()
  for (const [i, row] of rowsOf(table).entries()) {
    const left = columns.filter(name => !rows[i].includes(name))
    for (const cell of left.length ? cellsOf(row) : [])
      if (!names.of(cell._item!.id).length) unnamed.set(cell, left.splice(0, spanOf(cell, 'colspan')))
  }
  const of = (cell: Cell): string[] => {
    const own = unnamed.get(cell) ?? present(cell)
    if (own.length < 2) return own
    const places = own.map(name => columns.indexOf(name))
    return columns.slice(lowest(places), highest(places) + 1)
  }
  return { columns, of }
}

/** Each row with the columns that cells take in it from above. */
function* rowByRow(table: Y.XmlElement, of: (cell: Cell) => string[]) {
  const reaching = new Map<string, number>()
  for (const row of rowsOf(table)) {
    const taken = [...reaching.keys()]
    for (const [name, left] of reaching)
      if (left > 1) reaching.set(name, left - 1)
      else reaching.delete(name)
    yield { row, taken }
    for (const cell of cellsOf(row)) {
      const rowspan = spanOf(cell, 'rowspan')
      if (rowspan > 1) for (const name of of(cell)) reaching.set(name, rowspan - 1)
    }
  }
}

/** Cells of columns that are gone, and those that stand twice. */
function surplusIn(table: Y.XmlElement, names: ColumnNames): Cell[] {
  const { of } = columnsIn(table, names)
  const surplus = new Set<Cell>()
  for (const { row, taken } of rowByRow(table, of)) {
    const standing = new Map<string, Cell | null>(taken.map(name => [name, null]))
    // Merged ones first: what others have put into their midst is surplus.
    for (const cell of cellsOf(row).sort((a, b) => of(b).length - of(a).length)) {
      const own = of(cell)
      if (!own.length && names.of(cell._item!.id).length) surplus.add(cell)
      for (const name of own) {
        const other = standing.get(name)
        if (other && isFiller(other) && !isFiller(cell)) surplus.add(other)
        else if (other !== undefined) surplus.add(cell)
        if (!surplus.has(cell)) standing.set(name, cell)
      }
    }
  }
  return [...surplus]
}

function fillUp(table: Y.XmlElement, names: ColumnNames): void {
  const { columns, of } = columnsIn(table, names)
  for (const { row, taken } of rowByRow(table, of)) {
    if (!row.length) continue // it goes, or is filled as any other element
    const standing = new Set(taken)
    for (const cell of cellsOf(row)) {
      const own = of(cell)
      for (const name of own) standing.add(name)
      if (!own.length || own.length === spanOf(cell, 'colspan')) continue
      cell.setAttribute('colspan', own.length as never)
      cell.removeAttribute('colwidth')
    }
    for (const [i, name] of columns.entries())
      if (!standing.has(name)) addCell(row, name, columns.slice(i), names)
  }
}

/** Before the first cell of a later column. */
function addCell(row: Y.XmlElement, name: string, later: string[], names: ColumnNames): void {
  const { tableCell } = documentSchema().nodes
  const [cell] = toShared(Fragment.from(tableCell.createAndFill()))
  const cells = cellsOf(row)
  const next = cells.findIndex(each => names.of(each._item!.id).some(own => later.includes(own)))
  const at = next < 0 ? cells.length : next
  const left = cells[at - 1]?._item
  const right = left ? left.right : row._start
  fill(row, [left?.lastId, right?.id], () => row.insert(at, [cell]), ` ${name}`)
  names.tell({ cells: [[cell._item!.id, [name]]] })
}
