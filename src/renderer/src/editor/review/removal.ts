// Taking things out for good: what accepting, rejecting and deleting one's own insertions have in common.
import type { Node as PmNode, ResolvedPos } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { removeColumn, removeRow, TableMap } from '@tiptap/pm/tables'

/** Removes a whole block, and with it the lists and quotations that held nothing else. */
export function removeBlock(tr: Transaction, pos: number): void {
  if (removeWithWrappers(tr, pos)) return
  const { nodeSize } = tr.doc.nodeAt(pos)!
  // The last thing in a cell, a box or the document leaves an empty line.
  tr.replaceWith(pos, pos + nodeSize, tr.doc.type.schema.nodes.paragraph.create())
}

function removeWithWrappers(tr: Transaction, pos: number): boolean {
  let $pos = tr.doc.resolve(pos)
  while ($pos.depth > 0 && $pos.parent.childCount === 1 && !$pos.parent.type.spec.isolating) {
    $pos = tr.doc.resolve($pos.before())
  }
  const index = $pos.index()
  if (!$pos.parent.canReplace(index, index + 1)) return false
  tr.delete($pos.pos, $pos.pos + $pos.nodeAfter!.nodeSize)
  return true
}

/** Where the text block begins that follows a position, unless a cell, a box, a table or a rule lies between. */
function nextTextBlock(doc: PmNode, end: number): number | null {
  let $pos: ResolvedPos = doc.resolve(end)
  while (!$pos.nodeAfter) {
    if ($pos.depth === 0 || $pos.parent.type.spec.isolating) return null
    $pos = doc.resolve($pos.after())
  }
  let { pos } = $pos
  let node: PmNode | null = $pos.nodeAfter
  while (node && !node.isTextblock) {
    if (node.type.spec.isolating || !node.firstChild) return null
    node = node.firstChild
    pos++
  }
  return node ? pos : null
}

/**
 * Takes out the paragraph mark of the text block at `pos`: it is joined with the next one, whose mark stands for both
 * from then on. A block with no text left goes whole, so that text after it keeps its own look. Where nothing follows
 * that it could join, only the revision of the mark is cleared.
 */
export function removeParagraphMark(tr: Transaction, pos: number): void {
  const block = tr.doc.nodeAt(pos)!
  if (!block.content.size && removeWithWrappers(tr, pos)) return
  const end = pos + block.nodeSize
  const next = nextTextBlock(tr.doc, end)
  tr.setNodeAttribute(
    pos,
    'trackBlock',
    next === null ? null : (tr.doc.nodeAt(next)!.attrs.trackBlock ?? null),
  )
  if (next !== null) tr.delete(end - 1, next + 1)
}

/** Removes rows and columns by their indexes; cells that reach beyond them shrink. All of them take the table along. */
export function removeFromTable(
  tr: Transaction,
  pos: number,
  rows: readonly number[],
  columns: readonly number[],
): void {
  const tableAt = () => {
    const table = tr.doc.nodeAt(pos)!
    return { table, map: TableMap.get(table), tableStart: pos + 1, left: 0, top: 0, right: 0, bottom: 0 }
  }
  const { map } = tableAt()
  if (rows.length === map.height || columns.length === map.width) {
    removeBlock(tr, pos)
    return
  }
  for (const row of [...rows].sort((a, b) => b - a)) removeRow(tr, tableAt(), row)
  for (const column of [...columns].sort((a, b) => b - a)) removeColumn(tr, tableAt(), column)
}
