// Selected cells stay selected whatever others do to their table: rows and columns may come in between, or some of them go.
import type { EditorState, Selection } from '@tiptap/pm/state'
import { CellSelection, cellAround, TableMap } from '@tiptap/pm/tables'
import { type ProsemirrorBinding, relativePositionToAbsolutePosition } from '@tiptap/y-tiptap'
import * as Y from 'yjs'

/** A corner of the selection, with all selected cells, the nearest first. */
type Corner = readonly Y.XmlElement[]

export interface SteadyCells {
  anchor: Corner
  head: Corner
}

/** The selected cells as the shared document has them. Call it before that changes. */
export function steadyCells(binding: ProsemirrorBinding, { selection }: EditorState): SteadyCells | null {
  if (!(selection instanceof CellSelection)) return null
  const { $anchorCell, $headCell } = selection
  const table = $anchorCell.node(-1)
  const shared = sharedNode(binding, $anchorCell.depth - 1, $anchorCell.pos)
  if (!shared) return null
  const map = TableMap.get(table)
  const start = $anchorCell.start(-1)
  const cells = map.cellsInRect(map.rectBetween($anchorCell.pos - start, $headCell.pos - start))
  const placed = cells.flatMap(pos => {
    const $cell = table.resolve(pos)
    const row = shared.get($cell.index(0))
    const cell = row instanceof Y.XmlElement ? row.get($cell.index(1)) : null
    return cell instanceof Y.XmlElement ? [{ cell, ...map.findCell(pos) }] : []
  })
  const nearest = (corner: number): Corner => {
    const { left, top } = map.findCell(corner - start)
    const distance = (cell: { left: number; top: number }) =>
      Math.abs(cell.left - left) + Math.abs(cell.top - top)
    return [...placed].sort((a, b) => distance(a) - distance(b)).map(({ cell }) => cell)
  }
  return { anchor: nearest($anchorCell.pos), head: nearest($headCell.pos) }
}

/** What the shared document has for the node of that depth around a place. */
function sharedNode({ type, prosemirrorView }: ProsemirrorBinding, depth: number, pos: number) {
  const $pos = prosemirrorView!.state.doc.resolve(pos)
  let shared: unknown = type
  for (let i = 0; i < depth; i++) if (shared instanceof Y.XmlFragment) shared = shared.get($pos.index(i))
  return shared instanceof Y.XmlElement ? shared : null
}

/** The same cells after the change, without those that are gone. */
export function findCells(
  binding: ProsemirrorBinding,
  { doc }: EditorState,
  { anchor, head }: SteadyCells,
): Selection | null {
  const places = [anchor, head].map(corner => {
    const cell = corner.find(({ _item }) => _item && !_item.deleted)
    const place = cell && Y.createRelativePositionFromTypeIndex(cell, 0)
    const at = place && relativePositionToAbsolutePosition(binding.doc, binding.type, place, binding.mapping)
    return at === null || at === undefined ? null : cellAround(doc.resolve(at))
  })
  const [$anchor, $head] = places
  return $anchor && $head ? (new CellSelection($anchor, $head) as unknown as Selection) : null
}
