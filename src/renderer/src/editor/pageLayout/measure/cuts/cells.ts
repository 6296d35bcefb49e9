// Cuts through the cells of rows that are higher than a page, at one height in all of them.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { CellCut, Cut, CutEdge, CutHead, CutInfo, RowSplit, SplitInfo } from '../../model/cut'
import { edgeMargin, isShown, px } from '../elements'
import { type Block, blocksIn, measurer, placeOf, reachOf, remembered, shownAt } from './block'
import { anyOf, cutsInside } from './items'
import { boxesOf, halfLine, headerCount, heldRows, rowCuts, rowSplit, rowsOf } from './rows'

const MOST_PADDING = 30 // px: text further down in its cell does not stand at its top

const INHERITED = [
  'color',
  'font-family',
  'font-size',
  'font-style',
  'font-weight',
  'line-height',
  'white-space',
  ...['--line-factor', '--line-base', '--arabic-base', '--arabic-space'],
]

/** They are drawn inside a cell's text, so they bring along what they inherit in their own place. */
function headOf(table: HTMLTableElement, split: RowSplit): CutHead | undefined {
  if (!split.headers) return undefined
  const holder = document.createElement('div')
  holder.innerHTML = `${split.table}<tbody>${split.headers}</tbody></table>`
  const { style } = holder.firstElementChild as HTMLElement
  // Unlike getComputedStyle, this leaves a line height a factor.
  const inherited = table.computedStyleMap()
  for (const name of INHERITED) style.setProperty(name, String(inherited.get(name)))
  return { html: holder.innerHTML, height: split.headHeight }
}

/**
 * Between the rows of a table that stands `at` in the block. Rows higher than a page, or than `most` of it, alone or
 * held together by merged cells, are cut at one height through all their cells.
 */
export function tableCuts(
  block: Block,
  node: PmNode,
  at: number,
  element: Element,
  most = block.contentH,
): Cut[] {
  const found = rowsOf(element, node)
  if (!found) return []
  const heightOf = measurer(block)
  const boxes = boxesOf(found.rows)
  const split = rowSplit(block, node, found)
  const repeat = split.headHeight
  const headers = repeat ? headerCount(node) : 0
  const first = found.rows.findIndex((row, r) => r >= headers && isShown(row))
  const underHead = heightOf(boxes[0].top) + repeat + 1
  const held = heldRows(node)
  const cuts: Cut[] = []
  node.forEach((_row, offset, r) => {
    if (held.has(r) || !isShown(found.rows[r])) return
    const start = at + 1 + offset
    const top = heightOf(boxes[r].top)
    if (r > first) {
      const line = halfLine(found.rows[r - 1], found.rows[r])
      const before = heightOf(boxes[r - 1].bottom) + line
      cuts.push({ index: 0, before, after: top - line, repeat, pos: () => start, split })
    }
    let end = r + 1 // of the rows that merged cells hold together
    while (end < boxes.length && held.has(end)) end++
    if (heightOf(boxes[end - 1].bottom) - top + (r < headers ? 0 : repeat) <= most) return
    const rows = node.children.slice(r, end)
    const heights = boxes.slice(r, end).map(({ height }) => height / block.zoom)
    const through = cutsThrough(block, rows, start, headOf(found.table, split), heights)
    cuts.push(...through.filter(({ before }) => before > underHead))
  })
  return cuts
}

/** Others are never cut through: header rows that stand again take less than half a page. */
function hasHighRows({ node, element, zoom }: Block, most: number): boolean {
  const held = heldRows(node)
  let top = 0
  return boxesOf(rowsOf(element, node)?.rows ?? []).some((box, r) => {
    if (!held.has(r)) top = box.top
    return box.bottom - top > (most / 2) * zoom
  })
}

export function tallTable(block: Block, most: number): CutInfo | null {
  if (!hasHighRows(block, most)) return rowCuts(block)
  const cuts = tableCuts(block, block.node, 0, block.element, most)
  return cuts.some(({ split }) => split?.kind === 'cells') ? anyOf(cuts) : rowCuts(block)
}

/** A cell of the rows that are cut; heights count from the block's top. */
interface CellCuts {
  id: number
  cuts: Cut[]
  top: number
  begin: number // of its text
  end: number
  /** Before its first block, for a page that begins with its row. */
  start: Cut
}

function cellCuts(block: Block, cell: PmNode, at: number, element: HTMLElement): CellCuts {
  const heightOf = measurer(block)
  const blocks = blocksIn(element)
  const first = blocks[0] ?? element
  const top = heightOf(element.getBoundingClientRect().top)
  const padding = px(getComputedStyle(element).paddingTop)
  // The page's end rises to the cell's edge, and the room above the text comes after it.
  const margins = { above: padding, below: -padding - edgeMargin(first, 'Top') }
  const split: SplitInfo = { kind: 'block', ...placeOf(block, element), margins }
  return {
    id: at,
    cuts: cutsInside(block, cell, at, element).filter(({ split }) => split?.kind !== 'drawn'),
    top,
    begin: heightOf(first.getBoundingClientRect().top),
    end: heightOf((blocks.at(-1) ?? element).getBoundingClientRect().bottom),
    start: { index: 0, before: top, after: top, repeat: 0, pos: () => at + 1, split },
  }
}

/** Across the table, in the line that the cell at `at` has under it. */
function edgeOf(block: Block, at: number): CutEdge {
  const cell = shownAt(block, at) as HTMLElement
  const { left, width } = reachOf(block, cell.closest('table')!)
  return { left: left + 1, width: width - 2, border: getComputedStyle(cell).borderBottom }
}

const quarters = (height: number) => Math.round(height * 4) / 4

/**
 * Through one row, or through and between rows that merged cells hold together, whose heights are given then; the first
 * stands at `start`.
 */
export function cutsThrough(
  block: Block,
  rows: readonly PmNode[],
  start: number,
  head?: CutHead,
  rowHeights: readonly number[] = [],
): Cut[] {
  const isHeld = rowHeights.length > 1
  const heights = new Map<number, number>()
  let at = start
  const byRow = rows.map((row, r) => {
    const cells: CellCuts[] = []
    if (isHeld) heights.set(at, rowHeights[r])
    row.forEach((cell, offset) => {
      const shown = shownAt(block, at + 1 + offset)
      if (shown) cells.push(cellCuts(block, cell, at + 1 + offset, shown))
    })
    at += row.nodeSize
    return cells
  })
  const cells = byRow.flat()
  const edge = cells[0] && edgeOf(block, cells[0].id)
  const rowTops = byRow.slice(1).flatMap(row => row[0]?.top ?? [])
  // Lines of a merged cell run past low rows, and those end their page whole.
  const bottoms = [...rowTops, Math.max(...cells.map(({ end }) => end))]
  const isInTallRow = (height: number) => {
    const r = bottoms.findIndex(bottom => bottom > height)
    return rows.length === 1 || bottoms[r] - (rowTops[r - 1] ?? cells[0].top) > block.contentH / 4
  }
  const lines = cells.flatMap(({ cuts }) => cuts.map(cut => cut.before)).filter(isInTallRow)
  const places = [...new Set([...lines, ...rowTops].map(quarters))].sort((a, b) => a - b)
  // A cell has no cut above its first line or picture, which would hang between the pages.
  const isInFirstLine = (height: number) =>
    cells.some(({ top, begin, end, cuts }) => {
      const bottom = cuts[0]?.before ?? end
      const isUnderTop = begin - top < MOST_PADDING ? quarters(top) < height : begin < height - 1
      return isUnderTop && bottom > height + 1 && bottom - begin < block.contentH / 2
    })
  /** The row that a height goes through, or that begins there. */
  const rowAt = (height: number) => {
    const r = byRow.findLastIndex(row => row[0] && quarters(row[0].top) <= height)
    return [...heights.keys()][Math.max(0, r)]
  }
  return places.flatMap((height): Cut[] => {
    if (isInFirstLine(height)) return []
    const starting = cells
      .filter(({ top }) => quarters(top) === height)
      .map(cell => ({ ...cell, cut: cell.start }))
    const crossing = cells.flatMap(cell => {
      if (cell.top > height - 1 || cell.end <= height + 1) return []
      const cut = cell.cuts.findLast(({ before }) => before <= height + 0.5)
      return cut ? [{ ...cell, cut }] : []
    })
    // The first shows the page's end: so those of later pages come after it.
    const going = [...starting, ...crossing].sort((a, b) => a.id - b.id)
    if (!going.length) return []
    const slack = Math.max(0, ...going.map(({ cut }) => height - cut.after))
    const end = Math.max(...cells.map(cell => cell.end))
    const rest = Math.max(...going.map(({ cut, end }) => end - cut.after))
    const rise = end - (height - slack) - rest
    const cellsOf = remembered(block.view, () =>
      going.map(
        ({ cut, id }): CellCut => ({
          cell: id,
          pos: cut.pos(),
          margins: cut.split?.kind === 'block' ? cut.split.margins : undefined,
          inner: cut.split?.kind === 'cells' ? cut.split.cells : undefined,
          at: cut.before,
          next: cut.after,
          lead: 0,
        }),
      ),
    )
    const pos = () => (cellsOf().some(cell => cell.pos < 0) ? -1 : cellsOf()[0].pos)
    const split = {
      kind: 'cells' as const,
      offset: going[0].cut.split?.offset ?? 0,
      inset: going[0].cut.split?.inset,
      ground: reachOf(block, block.element),
      edge,
      head,
      get cells() {
        return cellsOf()
      },
      held: isHeld ? { heights, cut: rowAt(height), longer: slack } : undefined,
    }
    return [
      {
        index: 0,
        before: height,
        after: height - slack,
        repeat: head?.height ?? 0,
        pos,
        split,
        ...(rows.length === 1 && rise > 0 && { under: { end, rise } }),
      },
    ]
  })
}
