// Numbers given to several cells at once: in a table they go on from row to row, as those of new rows do.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { TableMap } from '@tiptap/pm/tables'

const firstOf = ({ attrs }: PmNode) => Number(attrs.start) || 1
const isNumbered = (node?: PmNode | null) => node?.type.name === 'orderedList'

/** Each of the cells, given by where their text begins, counts on from the one above it. */
export function countDown(tr: Transaction, cells: readonly number[]): void {
  if (!cells.length) return
  const $first = tr.doc.resolve(cells[0])
  const start = $first.start(-2)
  const map = TableMap.get($first.node(-2))
  for (const pos of cells.toSorted((a, b) => a - b)) {
    const { top, left } = map.findCell(pos - 1 - start)
    const above = top ? tr.doc.nodeAt(start + map.map[(top - 1) * map.width + left])!.lastChild : null
    let next = above && isNumbered(above) ? firstOf(above) + above.childCount : 1
    tr.doc.nodeAt(pos - 1)!.forEach((node, offset) => {
      if (!isNumbered(node)) return
      if (firstOf(node) !== next) tr.setNodeAttribute(pos + offset, 'start', next)
      next += node.childCount
    })
  }
}
