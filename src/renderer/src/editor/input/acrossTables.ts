// What is selected from a paragraph into a table, or out of one. No words ever cross the border of a cell: what is left of a
// cell stays there, and rows that were selected whole go.
import { type Fragment, type Node as PmNode, type ResolvedPos, Slice } from '@tiptap/pm/model'
import { Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import { removeRow, TableMap } from '@tiptap/pm/tables'
import { emptyCell } from './emptiedCells'

const isTable = (node: PmNode) => node.type.spec.tableRole === 'table'

/** How deep the outermost table lies that holds this end of a selection and not the other one. */
export function tableDepth($end: ResolvedPos, other: number): number | null {
  for (let depth = $end.sharedDepth(other) + 1; depth <= $end.depth; depth++)
    if (isTable($end.node(depth))) return depth
  return null
}

/** False for all other selections, which are left as they are. */
export function deleteAcrossTables(tr: Transaction): boolean {
  const { $from, $to } = tr.selection
  const [first, last] = [tableDepth($from, $to.pos), tableDepth($to, $from.pos)]
  if (!(tr.selection instanceof TextSelection) || (first === null && last === null)) return false
  const earlier = tr.mapping.maps.length
  const [start, end] = [
    first === null ? $from.pos : $from.after(first),
    last === null ? $to.pos : $to.before(last),
  ]
  // From the last to the first, so that the places of those before stay right.
  if (last !== null) clearTable(tr, end, end, $to.pos)
  if (first === null) deleteTo(tr, $from, end)
  else if (last === null) deleteFrom(tr, start, $to)
  else if (start < end) tr.replaceWith(start, end, tr.doc.type.schema.nodes.paragraph.create())
  if (first !== null) clearTable(tr, $from.before(first), $from.pos, start)
  const caret = tr.mapping.slice(earlier).map($from.pos, -1)
  tr.setSelection(Selection.near(tr.doc.resolve(caret), -1))
  return true
}

/** The rest of the line, and the blocks from there to the table that begins at `end`. */
function deleteTo(tr: Transaction, $from: ResolvedPos, end: number): void {
  const depth = tr.doc.resolve(end).depth + 1
  const outer = $from.after(depth)
  tr.delete(outer, end)
  tr.delete($from.pos, Selection.near(tr.doc.resolve(outer), -1).to)
}

/** The blocks behind the table that ends at `start`, and the words up to the end of the selection. */
function deleteFrom(tr: Transaction, start: number, $to: ResolvedPos): void {
  const outer = $to.before(tr.doc.resolve(start).depth + 1)
  tr.delete(Selection.near(tr.doc.resolve(outer), 1).from, $to.pos)
  tr.delete(start, outer)
}

const hasText = (node: PmNode, from: number, to: number) =>
  from < to && node.textBetween(from, to, '', '\ufffc') !== ''

/** Of a table, what lies between two places of the document. */
function clearTable(tr: Transaction, pos: number, from: number, to: number): void {
  const { doc } = tr
  const table = doc.nodeAt(pos)!
  const isWhole = (start: number, { nodeSize }: PmNode) =>
    from < start + nodeSize &&
    to > start &&
    !hasText(doc, start, Math.min(from, start + nodeSize)) &&
    !hasText(doc, Math.max(to, start), start + nodeSize)
  const gone: number[] = []
  // From the last to the first, so that the places of those before stay right.
  for (let index = table.childCount - 1, end = pos + table.nodeSize - 1; index >= 0; index--) {
    const row = table.child(index)
    const start = end - row.nodeSize
    const cells: { cell: PmNode; at: number }[] = []
    row.forEach((cell, offset) => {
      cells.unshift({ cell, at: start + 1 + offset })
    })
    end = start
    if (cells.every(({ cell, at }) => isWhole(at, cell))) gone.push(index)
    else
      for (const { cell, at } of cells) {
        if (isWhole(at, cell)) emptyCell(tr, cell, at)
        else if (from < at + cell.nodeSize && to > at) deleteInCell(tr, cell, at, from, to)
      }
  }
  if (gone.length === table.childCount) tr.delete(pos, pos + table.nodeSize)
  else for (const row of gone) deleteRow(tr, pos, row)
}

function deleteRow(tr: Transaction, pos: number, row: number): void {
  const table = tr.doc.nodeAt(pos)!
  const map = TableMap.get(table)
  const place = { top: row, bottom: row + 1, left: 0, right: map.width }
  removeRow(tr, { map, table, tableStart: pos + 1, ...place }, row)
}

function deleteInCell(tr: Transaction, cell: PmNode, at: number, from: number, to: number): void {
  const [first, last] = [tr.doc.resolve(at + 1), tr.doc.resolve(at + cell.nodeSize - 1)]
  tr.delete(Math.max(from, Selection.near(first, 1).from), Math.min(to, Selection.near(last, -1).to))
}

/**
 * Copied words as they stand by themselves. A table among them is whole: words are not pasted into its last cell, nor taken
 * from its first. The start of an item that follows them makes no item of what follows where they are pasted.
 */
export function copiedWords({ content, openStart, openEnd }: Slice): Slice {
  const depthOf = (open: number, edge: (fragment: Fragment) => PmNode | null) => {
    let node = edge(content)
    for (let depth = 0; depth < open && node; depth++) {
      if (isTable(node)) return depth
      node = edge(node.content)
    }
    return open
  }
  const start = depthOf(openStart, ({ firstChild }) => firstChild)
  const end = depthOf(openEnd, ({ lastChild }) => lastChild)
  const last = content.lastChild
  const isBeyond = end > 1 && content.childCount > 1 && !hasText(last!, 0, last!.content.size)
  if (!isBeyond) return new Slice(content, start, end)
  const line = last!.type.schema.nodes.paragraph.create()
  return new Slice(content.replaceChild(content.childCount - 1, line), start, 1)
}
