// The smallest whole that was deleted with a line in a table: its row, its column, or the table. It is put back as it stood.
// The document says which letters have returned, so it stands once, also when whoever deleted it undoes that.
import type { Editor } from '@tiptap/core'
import { Fragment, type Node as PmNode } from '@tiptap/pm/model'
import type { EditorState, Transaction } from '@tiptap/pm/state'
import type { TableRect } from '@tiptap/pm/tables'
import * as Y from 'yjs'
import { findPosition, type LastingPosition } from '../../positions'
import { setAttrs } from '../../table/commands/attrsStep'
import { cellsIn, type GridCell, rowsOf, wholeGrid } from '../../table/commands/grid'
import { keepLooks } from '../../table/commands/placeLooks'
import { cellLike, cellsAcross } from '../../table/commands/rows'
import { logReturned } from '../../undo/copies'
import { type Letter, LINE, lettersIn } from './letters'
import type { OrphanedLine } from './orphaned'
import type { Successors } from './rebase'

/** Where something stood, among what its holder still has. */
interface Gap {
  /** None for the document itself. */
  holder: Y.Item | null
  place: LastingPosition
}

interface LostCell extends GridCell {
  letters: readonly Letter[]
  /** Its lines stand elsewhere: those of a merged cell go on in the next row. */
  isMoved: boolean
  /** In a column: its place in its row. */
  gap?: Gap
}

interface Reaching {
  among: number
  /** By the column that they reached into a row in, or the row in a column; whether they began before that. */
  from: ReadonlyMap<number, boolean>
}

export interface Whole {
  part: 'table' | 'row' | 'column'
  /** The table, or the row; of a column there are only cells. */
  node: PmNode
  gap: Gap
  /** In the order of the document. */
  cells: readonly LostCell[]
  /** Merged cells that reached over it, in a table of so many columns or rows. */
  reaching: Reaching
  /** Those that stood above a line in its cell, the nearest first. */
  linesAbove: (line: Letter) => Letter[]
}

function reachingOver({ map }: TableRect, part: Whole['part'], row: number, col: number): Reaching {
  const from = new Map<number, boolean>()
  const at = (row: number, col: number) => map.map[row * map.width + col]
  if (part === 'row' && row > 0)
    for (let i = 0; i < map.width; i++) if (at(row, i) === at(row - 1, i)) from.set(i, true)
  if (part === 'column')
    for (let i = 0; i < map.height; i++) {
      if (col > 0 && at(i, col) === at(i, col - 1)) from.set(i, true)
      else if (col < map.width - 1 && at(i, col) === at(i, col + 1)) from.set(i, false)
    }
  return { among: part === 'row' ? map.width : map.height, from }
}

const holderOf = ({ parent }: Y.Item) => (parent as Y.AbstractType<unknown>)._item

function gapOf(item: Y.Item): Gap {
  const parent = item.parent as Y.XmlFragment
  let index = 0
  for (let { left } = item; left; left = left.left) if (!left.deleted && left.countable) index++
  return {
    holder: parent._item,
    place: { relative: Y.createRelativePositionFromTypeIndex(parent, index), offset: 0 },
  }
}

/** Notes what was deleted around the lines. Ask in `afterTransaction`: later nobody knows where it stood. */
export function findWholes(
  lines: readonly OrphanedLine[],
  letters: readonly Letter[],
  successors: Successors,
  doc: PmNode,
  store: Y.Doc['store'],
): void {
  const found = new Map<string, Whole | null>()
  /** What holds a line, at a depth of the earlier document. */
  const holderAt = (line: Letter, depth: number): Y.Item | null => {
    let holder = holderOf(Y.getItem(store, line.id) as Y.Item)
    for (let at = doc.resolve(line.before).depth; at > depth && holder; at--) holder = holderOf(holder)
    return holder
  }

  const cellsOf = (grid: TableRect): LostCell[] => {
    const own = letters.filter(({ before }) => before > grid.tableStart)
    let next = 0
    return rowsOf(grid).flatMap(({ node: row, pos: rowPos }) => {
      const cells: LostCell[] = []
      row.forEach((node, offset) => {
        const pos = rowPos + 1 + offset
        const first = next
        while (own[next]?.before < pos + node.nodeSize) next++
        const letters = own.slice(first, next)
        const isMoved = letters.some(each => each.char === LINE && !each.isUnseen && successors.get(each))
        const { top, left } = grid.map.findCell(pos - grid.tableStart)
        cells.push({ node, pos, row: top, col: left, letters, isMoved })
      })
      return cells
    })
  }

  const wholeAround = (line: Letter): Whole | null => {
    const $line = doc.resolve(line.before)
    let depth = 0
    for (let at = $line.depth; at > 0; at--)
      if ($line.node(at).type.spec.tableRole && holderAt(line, at)?.deleted) depth = at
    if (!depth) return null
    const node = $line.node(depth)
    const role = node.type.spec.tableRole
    const part = role === 'table' || role === 'row' ? role : 'column'
    const tableDepth = depth - { table: 0, row: 1, column: 2 }[part as Whole['part']]
    const grid = wholeGrid($line.node(tableDepth), $line.start(tableDepth))
    const { top: row, left } = grid.map.findCell($line.before(tableDepth + 2) - grid.tableStart)
    const key = [
      part,
      grid.tableStart,
      part === 'row' && $line.before(depth),
      part === 'column' && left,
    ].join()
    const known = found.get(key)
    if (known !== undefined) return known

    const cells = cellsOf(grid)
    const own = cells.find(({ letters }) => letters.includes(line))
    let top = holderAt(line, depth)!
    while (holderOf(top)?.deleted) top = holderOf(top)!
    const linesAbove = (line: Letter) => {
      const { letters } = cells.find(({ letters }) => letters.includes(line))!
      return letters.filter(({ char, before }) => char === LINE && before < line.before).reverse()
    }
    const reaching = reachingOver(grid, part, row, left)
    const whole: Whole = { part, node, gap: gapOf(top), cells, reaching, linesAbove }
    if (part === 'row') whole.cells = cells.filter(cell => cell.row === row)
    if (part === 'column') {
      const column = cells.filter(({ col, node }) => col === left && node.attrs.colspan === 1)
      const items = column.map(({ letters }) => {
        const first = letters.find(({ char }) => char === LINE)
        return first ? holderAt(first, depth) : null
      })
      whole.cells = column.map((cell, i) => ({ ...cell, gap: items[i] ? gapOf(items[i]) : undefined }))
      // Where others of it still stand, cells were merged.
      if (!items.every(item => item?.deleted)) found.set(key, null)
    }
    if (!own || own.isMoved) found.set(key, null)
    if (!found.has(key)) found.set(key, whole)
    return found.get(key)!
  }

  for (const line of lines) line.whole = wholeAround(line.start) ?? undefined
}

const placeOf = (state: EditorState, { holder, place }: Gap): number | null =>
  holder?.deleted ? null : findPosition(state, place)

/** Answers what stands in each new cell, in the order of the document; null for an empty one. */
type Return = (tr: Transaction, at: number, whole: Whole, state: EditorState) => (LostCell | null)[]

const returnTable: Return = (tr, at, { node, cells }) => {
  tr.insert(at, node)
  return [...cells]
}

const inOneRow = (cell: PmNode): PmNode =>
  cell.attrs.rowspan > 1 ? cell.type.create({ ...cell.attrs, rowspan: 1 }, cell.content) : cell

const returnRow: Return = (tr, at, { node, cells, reaching }) => {
  const $row = tr.doc.resolve(at)
  const grid = wholeGrid($row.parent, $row.start())
  const line = $row.index()
  const still = new Set(cellsAcross(grid, line).map(({ pos }) => pos))
  const above = line ? cellsIn(grid, { top: line - 1, bottom: line }) : []
  const isSame = reaching.among === grid.map.width
  const across: GridCell[] = []
  const made: { node: PmNode; source: LostCell | null }[] = []
  for (let col = 0; col < grid.map.width; ) {
    const over = above.find(cell => cell.col <= col && cell.col + cell.node.attrs.colspan > col)
    if (over && (still.has(over.pos) || (isSame && reaching.from.has(col)))) {
      across.push(over)
      col = over.col + over.node.attrs.colspan
      continue
    }
    const source = cells.find(cell => cell.col === col)
    const like = source?.node ?? cells[0].node
    if (source && !source.isMoved) made.push({ node: inOneRow(source.node), source })
    else made.push({ node: cellLike(like, like.type), source: null })
    col += made.at(-1)!.node.attrs.colspan
  }
  setAttrs(tr, across, cell => ({ rowspan: cell.node.attrs.rowspan + 1 }))
  tr.insert(at, node.copy(Fragment.from(made.map(({ node }) => node))))
  return made.map(({ source }) => source)
}

const returnColumn: Return = (tr, at, { cells, reaching }, state) => {
  const $cell = tr.doc.resolve(at)
  const grid = wholeGrid($cell.node(-1), $cell.start(-1))
  const { map, table, tableStart } = grid
  const col = $cell.nodeAfter ? map.findCell(at - tableStart).left : map.width
  const byRow = new Map<number, LostCell>()
  for (const cell of cells) {
    const pos = placeOf(state, cell.gap!)
    if (pos !== null) byRow.set(tr.doc.resolve(pos).index(-1), cell)
  }
  const across = new Map<number, PmNode>()
  const made: { pos: number; node: PmNode; source: LostCell | null }[] = []
  for (let row = 0; row < map.height; ) {
    const slot = row * map.width + col
    const isAcross = col > 0 && col < map.width && map.map[slot] === map.map[slot - 1]
    const isFromBefore = reaching.among === map.height ? reaching.from.get(row) : undefined
    if (isAcross || isFromBefore !== undefined) {
      const pos = map.map[isAcross || !isFromBefore ? slot : slot - 1]
      across.set(tableStart + pos, table.nodeAt(pos)!)
      row++
      continue
    }
    const source = byRow.get(row)
    const like = cells[0].node
    const node = source && !source.isMoved ? source.node : cellLike(like, like.type)
    made.push({
      pos: tableStart + map.positionAt(row, col, table),
      node,
      source: source?.isMoved ? null : (source ?? null),
    })
    row += node.attrs.rowspan
  }
  const spanning = [...across].map(([pos, node]) => ({ pos, node, row: 0, col }))
  setAttrs(tr, spanning, ({ node }) => ({ colspan: node.attrs.colspan + 1, colwidth: null }))
  for (const { pos, node } of made.toReversed()) tr.insert(pos, node)
  return made.map(({ source }) => source)
}

const RETURNS = { table: returnTable, row: returnRow, column: returnColumn }

const childrenOf = (parent: Y.XmlFragment) =>
  parent.toArray().filter((child): child is Y.XmlElement => child instanceof Y.XmlElement)

/** Nothing happens where what held it is gone as well. */
export function bringBack(whole: Whole, ydoc: Y.Doc, editor: Editor): void {
  const { state, view } = editor
  const gaps = whole.part === 'column' ? whole.cells.map(({ gap }) => gap!) : [whole.gap]
  const gap = gaps.find(({ holder }) => !holder?.deleted)
  const at = gap ? placeOf(state, gap) : null
  if (at === null) return
  const { tr } = state
  const sources = RETURNS[whole.part](tr, at, whole, state)
  const $at = state.doc.resolve(at)
  const tablePos = whole.part === 'table' ? at : $at.before(whole.part === 'row' ? $at.depth : -1)
  if (whole.part !== 'table')
    keepLooks(editor, tr, tablePos, state.doc.nodeAt(tablePos)!, whole.part === 'row' ? 'rows' : 'columns')
  const start = Y.getState(ydoc.store, ydoc.clientID)
  // Undo never takes away the last copy of anyone's words, so there is nothing of this that it could take back.
  view.dispatch(tr.setMeta('addToHistory', false))

  const $table = view.state.doc.resolve(tablePos)
  let table: unknown = ydoc.getXmlFragment('default')
  for (let depth = 0; depth <= $table.depth; depth++)
    table = table instanceof Y.XmlFragment ? table.get($table.index(depth)) : null
  if (!(table instanceof Y.XmlElement)) return
  const isNew = ({ _item }: Y.XmlElement) => _item!.id.client === ydoc.clientID && _item!.id.clock >= start
  const made = childrenOf(table).flatMap(childrenOf).filter(isNew)
  const pairs = made.flatMap((cell, i) => {
    const old = sources[i]?.letters ?? []
    const now = lettersIn(cell, state.schema)
    const isSame = old.length === now.length && old.every(({ char }, n) => char === now[n].char)
    return isSame ? old.map(({ id }, n): [Y.ID, Y.ID] => [id, now[n].id]) : []
  })
  logReturned(ydoc, pairs)
}
