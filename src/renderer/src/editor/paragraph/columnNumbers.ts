// Numbers in the cells of a table: each cell has a list of its own, which may count on from the one above it.
import type { Node as PmNode, ResolvedPos } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { CellSelection } from '@tiptap/pm/tables'
import { selectedParagraphs } from '../../lib/selectedParagraphs'
import { cellBeside } from '../positions/cellBeside'

/** What a list counts from. */
export const firstOf = ({ attrs }: PmNode) => Number(attrs.start) || 1
const nextOf = (list: PmNode) => firstOf(list) + list.childCount
const isNumbered = (node?: PmNode | null): node is PmNode => node?.type.name === 'orderedList'
const isCell = ({ type }: PmNode) => /cell/.test(String(type.spec.tableRole))

const LOOKS = ['listStyle', 'bareFrom']
const looksOf = ({ attrs }: PmNode) => Object.fromEntries(LOOKS.map(name => [name, attrs[name]]))
const isAlike = (list: PmNode, other: PmNode) => LOOKS.every(name => list.attrs[name] === other.attrs[name])

/** The numbered list with which the cell above ends, or the one below begins. */
function listBeside(doc: PmNode, cell: number, way: 1 | -1): { cell: number; list: PmNode } | null {
  const other = cellBeside(doc, cell, way)
  if (other === null) return null
  const { firstChild, lastChild } = doc.nodeAt(other)!
  const list = way > 0 ? firstChild : lastChild
  return isNumbered(list) ? { cell: other, list } : null
}

function cellAround($pos: ResolvedPos): number | null {
  for (let { depth } = $pos; depth > 0; depth--) if (isCell($pos.node(depth))) return $pos.before(depth)
  return null
}

/**
 * Selected cells are numbered from row to row, and go on from the one above. A single one does that where the column counts already:
 * else each cell may have steps of its own. New numbers look like those above.
 */
export function countDown(tr: Transaction, areNew: boolean): void {
  const { selection } = tr
  const isColumn = selection instanceof CellSelection
  const lines = selectedParagraphs(selection).map(({ pos }) => tr.doc.resolve(pos))
  const cells = new Set(lines.flatMap($line => cellAround($line) ?? []))
  for (const cell of [...cells].sort((a, b) => a - b)) {
    const { children, firstChild: first } = tr.doc.nodeAt(cell)!
    const [above, below] = [-1, 1].map(way => listBeside(tr.doc, cell, way as 1 | -1)?.list)
    const own = children.find(isNumbered)
    // A number that is put on again has counted before.
    const counts = isColumn || [above, below, areNew && own].some(list => list && firstOf(list) > 1)
    if (!counts || !(isColumn || isNumbered(first))) continue
    const looks = areNew && above ? looksOf(above) : null
    let next = above && own && (looks || isAlike(above, own)) ? nextOf(above) : 1
    let pos = cell + 1
    for (const node of children) {
      if (isNumbered(node)) {
        tr.setNodeMarkup(pos, null, { ...node.attrs, ...looks, start: next })
        next += node.childCount
      }
      pos += node.nodeSize
    }
  }
}

/** The lists at these places with those that count on from them or to them in the cells above and below. */
export function listsOfColumns(doc: PmNode, places: readonly number[]): Set<number> {
  const found = new Set<number>()
  for (const pos of places) if (!found.has(pos)) for (const list of columnAround(doc, pos)) found.add(list)
  return found
}

function columnAround(doc: PmNode, pos: number): number[] {
  const found = [pos]
  const $list = doc.resolve(pos)
  if (!isCell($list.parent)) return found
  for (const way of [1, -1] as const) {
    let last = { cell: $list.before(), list: doc.nodeAt(pos)! }
    for (let next = listBeside(doc, last.cell, way); next; next = listBeside(doc, last.cell, way)) {
      const [above, below] = way > 0 ? [last.list, next.list] : [next.list, last.list]
      if (!isAlike(above, below) || nextOf(above) !== firstOf(below)) break
      const { nodeSize } = doc.nodeAt(next.cell)!
      found.push(way > 0 ? next.cell + 1 : next.cell + nodeSize - 1 - next.list.nodeSize)
      last = next
    }
  }
  return found
}
