// What is selected from a paragraph into a table, a text box or a control, or out of one. No words ever cross the border of a
// cell or a box: what is left of it stays there, and rows and boxes that were selected whole go.
import { Fragment, type Node as PmNode, type ResolvedPos, Slice } from '@tiptap/pm/model'
import { Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import { removeRow, TableMap } from '@tiptap/pm/tables'
import { Transform } from '@tiptap/pm/transform'
import { isAlike, isList } from '../../lib/listItems'
import { highlighted, replaced } from '../../lib/selectedParagraphs'
import { emptyCell } from './emptiedCells'
import { marksOver } from './insertTyped'

const isTable = (node: PmNode) => node.type.spec.tableRole === 'table'
const isCell = (node: PmNode) => !!node.type.spec.tableRole?.endsWith('cell')
/** A text box, or a control around blocks. */
const isBox = ({ type: { spec } }: PmNode) => !!spec.isolating && !spec.tableRole

/** How deep the outermost one lies that holds this end of a selection and not the other one. */
function depthOf($end: ResolvedPos, other: number, isWanted: (node: PmNode) => boolean): number | null {
  for (let depth = $end.sharedDepth(other) + 1; depth <= $end.depth; depth++)
    if (isWanted($end.node(depth))) return depth
  return null
}

export const tableDepth = ($end: ResolvedPos, other: number) => depthOf($end, other, isTable)

const borders = ({ $from, $to }: Selection) => {
  const isBorder = (node: PmNode) => isTable(node) || isBox(node)
  return [depthOf($from, $to.pos, isBorder), depthOf($to, $from.pos, isBorder)]
}

/** Lines that are selected with their ends, up to the start of the next one: that stays as it is, wherever it stands. */
export function deleteLines(tr: Transaction): boolean {
  if (deleteTables(tr)) return true
  const { selection } = tr
  const { $from, $to } = selection
  const isWhole = $from.parent.isTextblock && !$from.parentOffset && highlighted(selection).to < $to.pos
  if (!isWhole || borders(selection)[0] !== null) return false
  const shared = $from.sharedDepth($to.pos)
  const ends = [outermost($from, shared), outermost($to, shared)] as const
  // Up to a later cell of a row there is no line's end: the cells before it would go, and its row stay with the rest.
  if (isCell(tr.doc.nodeAt(ends[1])!)) return false
  const left = new Transform(tr.doc).delete(...ends)
  // What stood under a deleted item would get an empty one above it: it comes up in its place.
  if (Selection.near(left.doc.resolve(ends[0])).$from.parent.eq($to.parent)) tr.delete(...ends)
  else tr.delete($from.pos, $to.pos)
  tr.setSelection(Selection.near(tr.doc.resolve(tr.mapping.map($from.pos, -1))))
  return true
}

/** Selected from the end of one line to the start of another, with nothing of them: they stay two lines. */
function deleteTables(tr: Transaction): boolean {
  const { $from, $to } = tr.selection
  const shown = highlighted(tr.selection)
  const [first, last] = [tableDepth(shown.$from, $from.pos), tableDepth(shown.$to, $to.pos)]
  if (first === null || last === null) return false
  tr.delete(shown.$from.before(first), shown.$to.after(last))
  tr.setSelection(TextSelection.create(tr.doc, $from.pos))
  return true
}

/** Before others take the place of whole lines: the line below stays one of its own. */
export function deleteForWords(tr: Transaction): boolean {
  const { selection } = tr
  const { $from, $to } = selection
  const { empty, to } = highlighted(selection)
  if (empty || to >= $to.pos || borders(selection).some(depth => depth !== null)) return false
  const marks = marksOver($from, $to)
  const part = replaced(selection)
  // A table at the end of them goes whole.
  tr.delete($from.pos, part === selection ? outermost($to, $from.sharedDepth($to.pos)) : part.to)
  tr.setSelection(TextSelection.create(tr.doc, $from.pos))
  if (marks) tr.ensureMarks(marks)
  return true
}

/** Where the largest block begins that this line is the first of, within the one so deep. */
function outermost($line: ResolvedPos, limit: number): number {
  let { depth } = $line
  while (depth > limit + 1 && !$line.index(depth - 1)) depth--
  return $line.before(depth)
}

/** False for all other selections, which are left as they are. */
export function deleteAcrossTables(tr: Transaction): boolean {
  const { $from, $to } = tr.selection
  const [first, last] = borders(tr.selection)
  if (!(tr.selection instanceof TextSelection) || (first === null && last === null)) return false
  const shown = highlighted(tr.selection)
  if (borders(shown).every(depth => depth === null)) {
    const marks = marksOver(shown.$from, shown.$to)
    tr.delete(shown.from, shown.to).setSelection(TextSelection.near(tr.doc.resolve(shown.from)))
    if (marks) tr.ensureMarks(marks)
    return true
  }
  const earlier = tr.mapping.maps.length
  const [start, end] = [
    first === null ? $from.pos : $from.after(first),
    last === null ? $to.pos : $to.before(last),
  ]
  // From the last to the first, so that the places of those before stay right.
  if (last !== null) clearBlock(tr, end, end, $to.pos)
  if (first === null) deleteTo(tr, $from, end)
  else if (last === null) deleteFrom(tr, start, $to)
  else if (start < end) tr.replaceWith(start, end, tr.doc.type.schema.nodes.paragraph.create())
  if (first !== null) clearBlock(tr, $from.before(first), $from.pos, start)
  const caret = tr.mapping.slice(earlier).map($from.pos, -1)
  // Where the row that it stood in is gone, it goes on below, and not into the cell before.
  tr.setSelection(Selection.near(tr.doc.resolve(caret), first === null ? -1 : 1))
  return true
}

/** The rest of the line, and the blocks from there to the table or box that begins at `end`, also where that stands in an item. */
function deleteTo(tr: Transaction, $from: ResolvedPos, end: number): void {
  const $end = tr.doc.resolve(end)
  const shared = $from.sharedDepth(end)
  let to = end
  for (let { depth } = $end; depth > shared; depth--) {
    tr.delete($end.start(depth), to)
    to = $end.before(depth)
  }
  const outer = $from.after(shared + 1)
  tr.delete(outer, to)
  tr.delete($from.pos, Selection.near(tr.doc.resolve(outer), -1).to)
}

/** The blocks behind the table or box that ends at `start`, and the words up to the end of the selection. */
function deleteFrom(tr: Transaction, start: number, $to: ResolvedPos): void {
  const $start = tr.doc.resolve(start)
  const shared = $to.sharedDepth(start)
  const outer = $to.before(shared + 1)
  const behind = (depth: number) => (depth < $start.depth ? $start.after(depth + 1) : start)
  tr.delete(Selection.near(tr.doc.resolve(outer), 1).from, $to.pos)
  tr.delete(behind(shared), outer)
  for (let depth = shared + 1; depth <= $start.depth; depth++) tr.delete(behind(depth), $start.end(depth))
}

const hasText = (node: PmNode, from: number, to: number) =>
  from < to && node.textBetween(from, to, '', '\ufffc') !== ''

/** Of a table or a box, what lies between two places of the document. */
function clearBlock(tr: Transaction, pos: number, from: number, to: number): void {
  const { doc } = tr
  const block = doc.nodeAt(pos)!
  const end = pos + block.nodeSize
  if (isTable(block)) clearTable(tr, block, pos, from, to)
  else if (hasText(doc, pos, from) || hasText(doc, to, end)) deleteInside(tr, block, pos, from, to)
  else tr.delete(pos, end)
}

function clearTable(tr: Transaction, table: PmNode, pos: number, from: number, to: number): void {
  const { doc } = tr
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
        else if (from < at + cell.nodeSize && to > at) deleteInside(tr, cell, at, from, to)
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

function deleteInside(tr: Transaction, block: PmNode, at: number, from: number, to: number): void {
  const [first, last] = [tr.doc.resolve(at + 1), tr.doc.resolve(at + block.nodeSize - 1)]
  tr.delete(Math.max(from, Selection.near(first, 1).from), Math.min(to, Selection.near(last, -1).to))
}

/** Lists that follow each other and look alike are one. */
function joinAlike(lists: readonly PmNode[]): PmNode[] {
  const joined: PmNode[] = []
  for (const list of lists) {
    const last = joined.at(-1)
    if (last && isAlike(last, list)) joined.splice(-1, 1, list.copy(last.content.append(list.content)))
    else joined.push(list)
  }
  return joined
}

/**
 * A copied list without the items above those of which something was copied: these are items beside the ones that follow, in a list of
 * their own where they look otherwise. Tells how many levels its start and its end have lost.
 */
function withoutItemsAbove(list: PmNode): { lists: PmNode[]; start: number; end: number } {
  const [first, ...others] = list.children
  const under = first?.children ?? []
  const lines = under.findIndex(block => !isList(block))
  const inner = under.slice(0, lines < 0 ? undefined : lines)
  if (!isList(list) || !inner.length) return { lists: [list], start: 0, end: 0 }
  const raised = withoutItemsAbove(inner[0])
  const rest = lines < 0 ? others : [first.copy(Fragment.from(under.slice(lines))), ...others]
  const below = rest.length ? [list.copy(Fragment.from(rest))] : []
  return {
    lists: joinAlike([...raised.lists, ...inner.slice(1), ...below]),
    start: raised.start + 2,
    end: rest.length ? 0 : inner.length > 1 ? 2 : raised.end + 2,
  }
}

function withoutEmptyLevels({ content, openStart, openEnd }: Slice): Slice {
  const [first, ...others] = content.content
  if (!first) return Slice.empty
  const { lists, start, end } = withoutItemsAbove(first)
  return new Slice(
    Fragment.from([...lists, ...others]),
    openStart - start,
    openEnd - (others.length ? 0 : end),
  )
}

/** What was copied inside one cell or box, without that: pasted as a cell, it would take the place of all words in another. */
function insideBorder({ content, openStart, openEnd }: Slice): Slice | null {
  const [node, ...others] = content.content
  if (others.length || openStart < 2 || openEnd < 2) return null
  const own = new Slice(node.content, openStart - 1, openEnd - 1)
  return insideBorder(own) ?? (isBox(node) || isCell(node) ? own : null)
}

/** Words of one line, without the lists and quotes around it; null for several lines. */
function wordsOfLine({ content, openStart, openEnd }: Slice): Slice | null {
  const [node, ...others] = content.content
  if (!node || others.length || !openStart || !openEnd) return null
  return node.isTextblock
    ? new Slice(content, openStart, openEnd)
    : wordsOfLine(new Slice(node.content, openStart - 1, openEnd - 1))
}

/**
 * Copied words as they stand by themselves. A table among them is whole: words are not pasted into its last cell, nor taken
 * from its first. The start of an item that follows them makes no item of what follows where they are pasted.
 */
export function copiedWords(slice: Slice): Slice {
  const words = wordsOfLine(slice)
  if (words) return words
  const { content, openStart, openEnd } = withoutEmptyLevels(insideBorder(slice) ?? slice)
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
