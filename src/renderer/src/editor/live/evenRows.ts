// Rows of a table as long as each other, where somebody has added or deleted a column and others have written rows without
// having heard of it, such as new, moved or sorted ones. The editor would fill them up at their ends, on each device with cells
// of its own: then all other rows would be short, and what stands behind the column would be in the wrong one.
import { Fragment } from '@tiptap/pm/model'
import * as Y from 'yjs'
import { highest, lowest } from '../../../../common/longLists'
import { type ColumnNames, columnNames, slotsOf } from '../../lib/columns'
import { keep, rangesOf, UndoManager } from '../../lib/undo'
import { isCommon } from '../../lib/yjs'
import { documentSchema } from '../schema'
import { FILLING, GIVING_WAY, tablesChanged } from '../undo/columns'
import { addLetter, type Lineage, lineageOf, logSpans, RANKS, type Span } from '../undo/copies'
import { allIn } from '../undo/deletedCells'
import { holdsWords, nodeOf } from '../undo/othersWords'
import { fill, toShared } from './contentGuard'
import { followInHistory } from './lines/history'
import { lettersIn } from './lines/letters'

type Cell = Y.XmlElement

const rowsOf = (table: Y.XmlElement) => table.toArray() as Y.XmlElement[]
const cellsOf = (row: Y.XmlElement) => row.toArray() as Cell[]
const spanOf = (cell: Cell, name: 'colspan' | 'rowspan') => Math.max(1, Number(cell.getAttribute(name)) || 1)
const hasWords = (cell: Cell) => holdsWords(cell as Y.AbstractType<any>)
const isFiller = (cell: Cell) => isCommon(cell._item!.id.client) && !hasWords(cell)

/** After a delivery, an undo of this user, or what a device has put right. */
export function evenRows(change: Y.Transaction, undo: Y.UndoManager | undefined): void {
  const { doc } = change
  const isUndo = change.local && !!undo && (change.origin === undo || undo.undoing || undo.redoing)
  const isExact = isUndo && undo instanceof UndoManager && undo.isExact
  const names = columnNames(doc)
  for (const table of tablesChanged(change)) {
    let grid = columnsIn(table, names)
    if (grid.isWhole || isEven(grid, isExact)) continue
    const ownWords = ownWordsTest(doc)
    doc.transact(() => shorten(grid, ownWords), FILLING)
    const narrowed = narrower(grid, ownWords)
    if (narrowed.length) {
      doc.transact(() => names.tell({ cells: narrowed }), FILLING)
      grid = columnsIn(table, names)
    }
    const standing = surplusIn(grid, names, doc)
    for (const cell of strayIn(grid)) if (!standing.has(cell)) standing.set(cell, null)
    const surplus = [...standing.keys()]
    const drop = (change: Y.Transaction) => {
      change.meta.set(GIVING_WAY, true)
      // What an undo has brought back takes the place of no words.
      if (isUndo) for (const [cell, other] of standing) if (other) takeOver(other, cell, ownWords, undo)
      for (const cell of surplus) {
        const row = cell.parent as Y.XmlElement
        row.delete(cellsOf(row).indexOf(cell))
      }
    }
    // What others had written in a column goes with it again, and comes back with it. What goes with a column of others waits for that.
    for (const cell of isUndo ? [] : surplus) {
      if (cell._item!.id.client !== doc.clientID || !hasWords(cell)) continue
      const own = allIn(cell._item!).filter(({ deleted }) => !deleted)
      for (const item of own) keep(item)
      if (undo instanceof UndoManager) undo.wait(rangesOf(own)) // each with the step that has written it
    }
    if (surplus.length) doc.transact(drop, isUndo ? null : FILLING)
    doc.transact(() => fillUp(surplus.length ? columnsIn(table, names) : grid, names), FILLING)
  }
}

/**
 * Whether all rows are equally wide, no cell lies on another one, and each stands in its columns, if these are known. What is as it was has
 * only to be as wide.
 */
function isEven({ rows, columns, of }: Grid, isAsItWas: boolean): boolean {
  const { slots, widths } = slotsOf(rows.map(cellsOf), cell => ({
    cols: spanOf(cell, 'colspan'),
    rows: spanOf(cell, 'rowspan'),
  }))
  const area = slots.reduce((sum, { cols, rows }) => sum + cols * rows, 0)
  if (area !== widths[0] * rows.length || widths.some(width => width !== widths[0])) return false
  const isInPlace = ({ cell, at, cols }: (typeof slots)[number]) => {
    const own = of(cell)
    return own.length === cols && own.every((name, i) => name === columns[at + i])
  }
  return isAsItWas || !columns.length || slots.every(isInPlace)
}

/**
 * The columns of a table, and which of them a cell takes: a merged one also what others have put into its midst. Cells that nobody has
 * named, as in a table that was cut and pasted, are in those that their row lacks.
 */
function columnsIn(table: Y.XmlElement, names: ColumnNames) {
  const namesOf = (cell: Cell) => names.of(cell._item!.id)
  // Several people may each have deleted one, and all are gone: what still stands there then stays.
  const isLeft = rowsOf(table).some(row =>
    cellsOf(row).some(cell => namesOf(cell).some(name => !names.isGone(name))),
  )
  const present = (cell: Cell) => {
    const own = namesOf(cell)
    return isLeft && own.some(name => names.isGone(name)) ? own.filter(name => !names.isGone(name)) : own
  }
  const rows = rowsOf(table).map(row => {
    const cells = cellsOf(row)
    const own = cells.map(present)
    return { row, cells, own, names: own.flat() }
  })
  const all = new Set(rows.flatMap(row => row.names))
  const columns = names.inOrder(rows.map(row => row.names)).filter(name => all.has(name))
  const taken = new Map<Cell, readonly string[]>()
  for (const { cells, own, names: standing } of rows) {
    const left = columns.filter(name => !standing.includes(name))
    for (const [i, cell] of cells.entries())
      if (left.length && !names.of(cell._item!.id).length)
        taken.set(cell, left.splice(0, spanOf(cell, 'colspan')))
      else if (own[i].length > 1) {
        const places = own[i].map(name => columns.indexOf(name))
        taken.set(cell, columns.slice(lowest(places), highest(places) + 1))
      }
  }
  const of = (cell: Cell) => taken.get(cell) ?? present(cell)
  // Nearly all rows of a long table have one cell in each column.
  const isPlain = ({ cells, own }: (typeof rows)[number]) =>
    cells.length === columns.length &&
    own.every((names, i) => names.length === 1 && names[0] === columns[i]) &&
    cells.every(cell => spanOf(cell, 'colspan') === 1 && spanOf(cell, 'rowspan') === 1)
  const others = new Set(rows.filter(row => !isPlain(row)).map(({ row }) => row))
  return { columns, of, rows: rows.map(({ row }) => row), others, isWhole: !others.size }
}

type Grid = ReturnType<typeof columnsIn>

/** The names of a table's columns as they stand. */
export const columnsNow = (table: Y.XmlElement): readonly string[] =>
  columnsIn(table, columnNames(table.doc!)).columns

/** Each row that may need something, with the columns that cells take in it from above. */
function* rowByRow({ rows, of, others }: Grid) {
  const reaching = new Map<string, { cell: Cell; left: number }>()
  for (const row of rows) {
    if (!reaching.size && !others.has(row)) continue
    const above = new Map([...reaching].map(([name, { cell }]) => [name, cell]))
    for (const [name, { cell, left }] of reaching)
      if (left > 1) reaching.set(name, { cell, left: left - 1 })
      else reaching.delete(name)
    yield { row, taken: [...above.keys()], above }
    for (const cell of cellsOf(row)) {
      const left = spanOf(cell, 'rowspan') - 1
      if (left > 0) for (const name of of(cell)) if (!above.has(name)) reaching.set(name, { cell, left })
    }
  }
}

/** What stands in its row where a deleted cell did: by its columns, since others may have merged it with those around it. */
export function cellInPlaceOf({ id, parent }: Y.Item): Y.XmlElement | null {
  const row = parent as Y.XmlElement
  const names = columnNames(row.doc!)
  const grid = columnsIn(row.parent as Y.XmlElement, names)
  const own = names.of(id)
  const above = [...rowByRow(grid)].find(each => each.row === row)?.above
  const cells = [...cellsOf(row), ...(above?.values() ?? [])]
  return cells.find(cell => grid.of(cell).some(name => own.includes(name))) ?? null
}

/** Whether a cell has words that stand nowhere else: of others, these may be the copies that go. */
function ownWordsTest(doc: Y.Doc): (cell: Cell) => boolean {
  let lineage: Lineage | undefined
  const isHeir = (id: Y.ID) => {
    lineage ??= lineageOf(doc)
    return Y.compareIDs(lineage.heirOf(id) ?? id, id)
  }
  return cell =>
    hasWords(cell) &&
    allIn(cell._item!).some(
      item =>
        !item.deleted &&
        (item.content instanceof Y.ContentString || nodeOf(item)?.isLeaf) &&
        Array.from({ length: item.length }, (_, i) => Y.createID(item.id.client, item.id.clock + i)).some(
          isHeir,
        ),
    )
}

/**
 * Others may have deleted a row in the midst of merged cells, or merged them with those beside: then these end above the next row in which
 * a cell has words of its own.
 */
function shorten({ rows, of, others }: Grid, hasOwnWords: (cell: Cell) => boolean): void {
  for (const [at, row] of rows.entries())
    for (const cell of others.has(row) ? cellsOf(row) : []) {
      const rowspan = spanOf(cell, 'rowspan')
      const own = of(cell)
      const isCovered = (below: Cell) => of(below).length > 0 && of(below).every(name => own.includes(name))
      const covered = rowspan > 1 ? rows.slice(at + 1, at + rowspan) : []
      // Nor can another merged one reach past it on both sides.
      const isParted = (below: Cell) => {
        const reached = of(below)
        return (
          reached.some(name => own.includes(name)) &&
          [reached[0], reached.at(-1)!].every(name => !own.includes(name))
        )
      }
      const end = covered.findIndex(below =>
        cellsOf(below).some(each => isParted(each) || (isCovered(each) && hasOwnWords(each))),
      )
      if (end >= 0) cell.setAttribute('rowspan', (end + 1) as never)
    }
}

/**
 * So it is with those beside each other: an undo may have brought one of them back where others have changed how far the merged one
 * reaches, or they have written in a new column in its midst, or merged two with the same one between them. Gives the columns that it keeps.
 */
function narrower(
  { rows, of, others }: Grid,
  hasOwnWords: (cell: Cell) => boolean,
): [Y.ID, readonly string[]][] {
  const kept: [Y.ID, readonly string[]][] = []
  for (const row of rows) {
    const before = new Set<string>()
    for (const cell of others.has(row) ? cellsOf(row) : []) {
      const own = of(cell)
      const isCovered = (each: Cell) =>
        of(each).length > 0 && of(each).length < own.length && of(each).every(name => own.includes(name))
      const inside = own.length > 1 ? cellsOf(row).filter(each => isCovered(each) && hasOwnWords(each)) : []
      const taken = new Set(inside.flatMap(of))
      const isWritten = own.length > 0 && hasOwnWords(cell)
      if (isWritten && own.some(name => !before.has(name))) for (const name of before) taken.add(name)
      const from = own.findIndex(name => !taken.has(name))
      const length = own.slice(from).findIndex(name => taken.has(name))
      const left = from < 0 ? own : own.slice(from, length < 0 ? undefined : from + length)
      if (left.length < own.length) kept.push([cell._item!.id, left])
      if (isWritten) for (const name of left) before.add(name)
    }
  }
  return kept
}

/**
 * Two may have added columns on both sides of a merged cell: in the rows that it covers, their cells stand at one place, in any order. Empty
 * ones are filled in anew where they belong, if there is such a place: then each goes with its column, whoever takes his back.
 */
function strayIn({ rows, columns, of, others }: Grid): Cell[] {
  const placeOf = (cell: Cell) => columns.indexOf(of(cell)[0])
  return rows.flatMap(row => {
    const cells = others.has(row) ? cellsOf(row).filter(cell => placeOf(cell) >= 0) : []
    const places = cells.map(placeOf)
    const written = cells.filter(hasWords).map(placeOf)
    if (written.some((place, i) => place < written[i - 1])) return []
    const isApart = (at: number) => places.some((place, i) => i < at !== place < places[at] && i !== at)
    return cells.filter((cell, at) => !hasWords(cell) && isApart(at))
  })
}

/**
 * Cells of columns that are gone, and those that stand twice, each with the one that stays in its place: of several copies of one, that
 * which all devices keep.
 */
function surplusIn(grid: Grid, names: ColumnNames, doc: Y.Doc): Map<Cell, Cell | null> {
  const { of } = grid
  const surplus = new Map<Cell, Cell | null>()
  let lineage: Lineage | undefined
  const givesWayTo = (cell: Cell, other: Cell) => {
    lineage ??= lineageOf(doc)
    const heir = lineage.heirOf(cell._item!.id)
    return !!heir && Y.compareIDs(heir, other._item!.id)
  }
  for (const { row, taken, above } of rowByRow(grid)) {
    const standing = new Map<string, Cell | null>(taken.map(name => [name, null]))
    // Merged ones first: what others have put into their midst is surplus.
    for (const cell of cellsOf(row).sort((a, b) => of(b).length - of(a).length)) {
      const own = of(cell)
      if (!own.length && names.of(cell._item!.id).length) surplus.set(cell, null)
      for (const name of own) {
        const other = standing.get(name)
        // Two may have merged cells crosswise: what one from above covers, the other one leaves to it.
        if (other === null && !own.every(each => taken.includes(each))) continue
        if (other && ((isFiller(other) && !isFiller(cell)) || givesWayTo(other, cell)))
          surplus.set(other, cell)
        else if (other !== undefined) surplus.set(cell, other ?? above.get(name)!)
        if (!surplus.has(cell)) standing.set(name, cell)
      }
    }
  }
  return surplus
}

/** Words that stand nowhere else go into the cell that stays: an undo may have brought that back where others had joined both. */
function takeOver(
  cell: Cell,
  gone: Cell,
  hasOwnWords: (element: Y.XmlElement) => boolean,
  undo: Y.UndoManager | undefined,
): void {
  const { doc } = cell
  const lines = (gone.toArray() as Y.XmlElement[]).filter(hasOwnWords)
  if (!doc || !lines.length) return
  const copies = lines.map(line => line.clone() as Y.XmlElement)
  const row = cell.parent === gone.parent ? cellsOf(cell.parent as Y.XmlElement) : []
  cell.insert(row.indexOf(gone) < row.indexOf(cell) ? 0 : cell.length, copies)
  const idsIn = (line: Y.XmlElement) => [
    line._item!.id,
    ...lettersIn(line, documentSchema()).map(({ id }) => id),
  ]
  const pairs = lines.flatMap((line, i) => {
    const made = idsIn(copies[i])
    return idsIn(line).map((id, at): [Y.ID, Y.ID] => [id, made[at]])
  })
  const spans: Span[] = []
  for (const [from, to] of pairs) addLetter(spans, from, to, RANKS.moved)
  logSpans(doc, spans)
  followInHistory(undo, pairs)
}

function fillUp(grid: Grid, names: ColumnNames): void {
  const { columns, of } = grid
  for (const { row, taken } of rowByRow(grid)) {
    if (!row.length) continue // it goes, or is filled as any other element
    const standing = new Set(taken)
    for (const cell of cellsOf(row)) {
      const own = of(cell).filter(name => !taken.includes(name))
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
