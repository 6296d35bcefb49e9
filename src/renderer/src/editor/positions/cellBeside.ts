// The cell above or below one in its column.
import type { Node as PmNode } from '@tiptap/pm/model'
import { TableMap } from '@tiptap/pm/tables'

/** Its place; null at the table's edge. */
export function cellBeside(doc: PmNode, cell: number, way: 1 | -1): number | null {
  const $cell = doc.resolve(cell)
  const start = $cell.start(-1)
  const map = TableMap.get($cell.node(-1))
  const { top, bottom, left } = map.findCell(cell - start)
  const row = way > 0 ? bottom : top - 1
  return row < 0 || row >= map.height ? null : start + map.map[row * map.width + left]
}
