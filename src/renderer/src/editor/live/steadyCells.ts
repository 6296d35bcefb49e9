// Selected cells stay selected whatever others do to their table: rows and columns may come in between, or some of them go.
import type { EditorState, Selection } from '@tiptap/pm/state'
import { CellSelection, cellAround, type Rect, TableMap } from '@tiptap/pm/tables'
import { type ProsemirrorBinding, relativePositionToAbsolutePosition } from '@tiptap/y-tiptap'
import * as Y from 'yjs'

interface Corner {
  left: number
  top: number
}

interface PlacedCell extends Corner {
  cell: Y.XmlElement
}

export interface SteadyCells {
  /** All selected ones. */
  cells: readonly PlacedCell[]
  anchor: Corner
  head: Corner
}

/** The selected cells as the shared document has them. Call it before that changes. */
export function steadyCells(binding: ProsemirrorBinding, { selection }: EditorState): SteadyCells | null {
  if (!(selection instanceof CellSelection)) return null
  const { $anchorCell, $headCell } = selection
  const shared = sharedNode(binding, $anchorCell.depth - 1, $anchorCell.pos)
  if (!shared) return null
  const map = TableMap.get($anchorCell.node(-1))
  const start = $anchorCell.start(-1)
  const [anchor, head] = [$anchorCell, $headCell].map(({ pos }) => map.findCell(pos - start))
  const cells = cellsIn(map, map.rectBetween($anchorCell.pos - start, $headCell.pos - start), shared)
  return { cells, anchor, head }
}

/** Each row is read once: a large table may be selected while somebody types. */
function cellsIn({ map, width }: TableMap, { left, top, right, bottom }: Rect, shared: Y.XmlElement) {
  const rows = shared.toArray()
  const found: PlacedCell[] = []
  for (let y = top; y < bottom; y++) {
    const row = rows[y]
    const cells = row instanceof Y.XmlElement ? row.toArray() : []
    let index = 0
    for (let x = 0; x < right; x++) {
      const at = y * width + x
      // Wide and high cells stand where they begin.
      if ((x && map[at - 1] === map[at]) || (y && map[at - width] === map[at])) continue
      const cell = cells[index++]
      if (x >= left && cell instanceof Y.XmlElement) found.push({ cell, left: x, top: y })
    }
  }
  return found
}

/** What the shared document has for the node of that depth around a place. */
function sharedNode({ type, prosemirrorView }: ProsemirrorBinding, depth: number, pos: number) {
  const $pos = prosemirrorView!.state.doc.resolve(pos)
  let shared: unknown = type
  for (let i = 0; i < depth; i++) if (shared instanceof Y.XmlFragment) shared = shared.get($pos.index(i))
  return shared instanceof Y.XmlElement ? shared : null
}

function nearest(cells: readonly PlacedCell[], { left, top }: Corner): Y.XmlElement | undefined {
  let found: Y.XmlElement | undefined
  let least = Number.POSITIVE_INFINITY
  for (const { cell, left: x, top: y } of cells) {
    const distance = Math.abs(x - left) + Math.abs(y - top)
    if (distance < least) [found, least] = [cell, distance]
  }
  return found
}

/** The same cells after the change, without those that are gone. */
export function findCells(
  binding: ProsemirrorBinding,
  { doc }: EditorState,
  { cells, anchor, head }: SteadyCells,
): Selection | null {
  const present = cells.filter(({ cell: { _item } }) => _item && !_item.deleted)
  const places = [anchor, head].map(corner => {
    const cell = nearest(present, corner)
    const place = cell && Y.createRelativePositionFromTypeIndex(cell, 0)
    const at = place && relativePositionToAbsolutePosition(binding.doc, binding.type, place, binding.mapping)
    return at === null || at === undefined ? null : cellAround(doc.resolve(at))
  })
  const [$anchor, $head] = places
  return $anchor && $head ? (new CellSelection($anchor, $head) as unknown as Selection) : null
}
