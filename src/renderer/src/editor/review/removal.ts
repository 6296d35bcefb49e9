// Taking things out for good: what accepting, rejecting and deleting one's own insertions have in common.
import { Fragment, type Node as PmNode, type ResolvedPos, Slice } from '@tiptap/pm/model'
import { TableMap } from '@tiptap/pm/tables'
import { ReplaceStep, type Transform } from '@tiptap/pm/transform'
import { joinLists, removeAbove } from '../../lib/listItems'
import { readBlockRevision } from '../schema'

/** Removes a whole block, and with it the lists and quotations that held nothing else. */
export function removeBlock(tr: Transform, pos: number): void {
  if (removeWithWrappers(tr, pos)) return
  const { nodeSize } = tr.doc.nodeAt(pos)!
  // The last thing in a cell, a box or the document leaves an empty line.
  tr.replaceWith(pos, pos + nodeSize, tr.doc.type.schema.nodes.paragraph.create())
}

function removeWithWrappers(tr: Transform, pos: number): boolean {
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
 * from then on. A block with no text left goes whole unless an empty one follows beside it; an empty or all new one leaves
 * its look to what follows. Gives false where nothing follows that it could join.
 */
export function joinKeepingNextMark(tr: Transform, pos: number): boolean {
  const block = tr.doc.nodeAt(pos)!
  const end = pos + block.nodeSize
  const next = nextTextBlock(tr.doc, end)
  const follower = next === null ? null : tr.doc.nodeAt(next)
  const $block = tr.doc.resolve(pos)
  // A deleted line that ended a list item joins the items; an inserted one just goes.
  const isApart = next !== null && next !== end && !follower?.type.spec.code
  const isDeleted = readBlockRevision(block.attrs.trackBlock)?.kind === 'del'
  const endsItem = isApart && isDeleted && $block.index() > 0 && /Item$/.test($block.parent.type.name)
  const joinsEmpty = next === end && !follower?.content.size
  const goesWhole = !block.content.size && !endsItem && !joinsEmpty
  if (goesWhole && (removeAbove(tr, pos) || removeWithWrappers(tr, pos))) return true
  if (next === null || !follower) return false
  tr.setNodeAttribute(pos, 'trackBlock', follower.attrs.trackBlock ?? null)
  const joined = tr.maybeStep(new ReplaceStep(end - 1, next + 1, Slice.empty))
  if (joined.failed) tr.delete(end - 1, next + 1) // into or out of a list
  joinLists(tr, pos + 1)
  const index = $block.index()
  const fits = $block.parent.canReplaceWith(index, index + 1, follower.type)
  const hasLook = block.content.size > 0 && (!isNew(block) || isNew(follower))
  if (!hasLook && fits && !follower.type.spec.code) {
    tr.setNodeMarkup(pos, follower.type, follower.attrs)
  }
  return true
}

const isNew = (block: PmNode) =>
  block.children.every(child => child.marks.some(mark => mark.type.name === 'insertion'))

/** Removes rows and columns by their indexes; cells that reach beyond them shrink. All of them take the table along. */
export function removeFromTable(
  tr: Transform,
  pos: number,
  rows: readonly number[],
  columns: readonly number[],
): void {
  const table = tr.doc.nodeAt(pos)!
  const map = TableMap.get(table)
  const cells = [...new Set(map.map)].filter(cell => cell && table.nodeAt(cell)) // 0: a row is short of a cell
  if (rows.length >= map.height || columns.length >= map.width) removeBlock(tr, pos)
  else if (cells.some(cell => isSpanning(table.nodeAt(cell)!))) {
    const rest = withoutParts(table, map, cells, rows, columns)
    let at = pos + 1 + table.content.size
    for (const [index, row] of [...table.children.entries()].reverse()) {
      at -= row.nodeSize
      if (rows.includes(index)) tr.delete(at, at + row.nodeSize)
      else reduceRow(tr, at, rest.pop()!)
    }
  } else {
    const going = cells.filter(cell => columns.includes(map.findCell(cell).left)).map(cell => pos + 1 + cell)
    table.forEach((_row, offset, index) => {
      if (rows.includes(index)) going.push(pos + 1 + offset)
    })
    for (const at of going.sort((a, b) => b - a)) tr.delete(at, at + tr.doc.nodeAt(at)!.nodeSize)
  }
}

/** Cells that stay keep their letters: what was done to these can then be followed, and undone. */
function reduceRow(tr: Transform, pos: number, to: PmNode): void {
  const row = tr.doc.nodeAt(pos)!
  const staying = row.children.map(old => to.children.find(({ content }) => content === old.content))
  let at = pos + row.nodeSize - 1
  if (staying.filter(Boolean).length < to.childCount) {
    tr.replaceWith(pos, pos + row.nodeSize, to) // a cell comes from a row that goes
    return
  }
  for (const [index, old] of [...row.children.entries()].reverse()) {
    at -= old.nodeSize
    const cell = staying[index]
    if (!cell) tr.delete(at, at + old.nodeSize)
    else if (!cell.sameMarkup(old)) tr.setNodeMarkup(at, null, cell.attrs, cell.marks)
  }
}

const isSpanning = ({ attrs }: PmNode) => attrs.colspan > 1 || attrs.rowspan > 1

function withoutParts(
  table: PmNode,
  map: TableMap,
  cells: readonly number[],
  rows: readonly number[],
  columns: readonly number[],
): PmNode[] {
  const kept: { left: number; cell: PmNode }[][] = table.children.map(() => [])
  for (const pos of cells) {
    const { left, right, top, bottom } = map.findCell(pos)
    const cell = table.nodeAt(pos)!
    const keptRows = between(top, bottom).filter(row => !rows.includes(row))
    const keptColumns = between(left, right).filter(column => !columns.includes(column))
    if (!keptRows.length || !keptColumns.length) continue
    const widths: number[] | null = cell.attrs.colwidth
    const attrs = {
      ...cell.attrs,
      rowspan: keptRows.length,
      colspan: keptColumns.length,
      colwidth: widths && keptColumns.map(column => widths[column - left] ?? 0),
    }
    kept[keptRows[0]].push({ left, cell: cell.type.create(attrs, cell.content, cell.marks) })
  }
  return table.children.flatMap((row, index) => {
    if (rows.includes(index)) return []
    const rest = kept[index].sort((a, b) => a.left - b.left).map(({ cell }) => cell)
    return [row.copy(Fragment.fromArray(rest))]
  })
}

export const between = (from: number, to: number) => Array.from({ length: to - from }, (_, i) => from + i)
