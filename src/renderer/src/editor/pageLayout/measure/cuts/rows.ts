// Cuts between the rows of a table, whose header rows stand again on every page.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { Cut, CutInfo, RowSplit } from '../../model/cut'
import { FITTED } from '../../model/fitted'
import { isShown, ownHeight, px, TURN } from '../elements'
import { type Block, blocksIn, measurer, rootOf } from './block'

export interface Rows {
  table: HTMLTableElement
  rows: HTMLTableRowElement[]
}

export function rowsOf(element: Element, node: PmNode): Rows | null {
  const table = element.matches('table')
    ? (element as HTMLTableElement)
    : element.querySelector<HTMLTableElement>('table')
  if (!table) return null
  const rows = [...table.rows].filter(
    row => row.closest('table') === table && !row.classList.contains('ProseMirror-widget'),
  )
  return rows.length === node.childCount ? { table, rows } : null
}

/** Where rows stand; one that is not shown has no height there. */
export function boxesOf(rows: readonly HTMLTableRowElement[]): DOMRect[] {
  let edge = rows.find(isShown)?.getBoundingClientRect().top ?? 0
  return rows.map(row => {
    const box = isShown(row) ? row.getBoundingClientRect() : new DOMRect(0, edge)
    edge = box.bottom
    return box
  })
}

/** Rows that a cell from above reaches into: no page ends between them and the row above. */
export function heldRows(table: PmNode): Set<number> {
  const held = new Set<number>()
  table.forEach((row, _offset, r) => {
    row.forEach(cell => {
      for (let n = 1; n < (Number(cell.attrs.rowspan) || 1); n++) held.add(r + n)
    })
  })
  return held
}

export function headerCount(table: PmNode): number {
  let headers = 0
  while (headers < table.childCount && table.child(headers).attrs.repeatHeader) headers++
  return headers
}

/** What stands in a row once: page ends, and the carets of others, whose names would part a line that is read from HTML. */
const STANDS_ONCE = `.${TURN}, [data-writer]`

/** A header row as later pages show it. A cell that is merged down into the body shows its text only where that fits. */
function headerCopy(row: HTMLTableRowElement, rowsLeft: number, bottom: number, zoom: number): string {
  const copy = row.cloneNode(true) as HTMLTableRowElement
  copy.style.height = `${row.getBoundingClientRect().height / zoom}px`
  for (const [c, cell] of [...row.cells].entries()) {
    if (cell.rowSpan <= rowsLeft) continue
    const blocks = blocksIn(cell).map(block => block.getBoundingClientRect())
    const room = bottom - cell.getBoundingClientRect().top
    copy.cells[c].rowSpan = rowsLeft
    if (blocks.length && blocks.at(-1)!.bottom - blocks[0].top > room) copy.cells[c].replaceChildren()
  }
  for (const part of copy.querySelectorAll(STANDS_ONCE)) part.remove()
  return copy.outerHTML
}

export const widthsOf = (table: HTMLTableElement, zoom: number): number[] =>
  [...table.querySelectorAll(':scope > colgroup > col')].map(
    column => column.getBoundingClientRect().width / zoom,
  )

/** How a page's end between two rows is drawn, with the header rows that stand again under it. */
export function rowSplit(block: Block, node: PmNode, { table, rows }: Rows): RowSplit {
  let colspan = 0
  node.child(0).forEach(cell => {
    colspan += Number(cell.attrs.colspan) || 1
  })
  const { zoom, contentH } = block
  const { left, top } = table.getBoundingClientRect()
  const offset = (left - rootOf(block).getBoundingClientRect().left) / zoom
  const inset = (left - block.element.getBoundingClientRect().left) / zoom
  const boxes = boxesOf(rows)
  const first = boxes[rows.findIndex(isShown)] ?? boxes[0]
  const direction = getComputedStyle(table).direction
  const outer = [(left - first.left) / zoom, (top - first.top) / zoom] as const
  const bare: RowSplit = { kind: 'row', offset, inset, colspan, headHeight: 0, headers: '', table: '', outer }
  const count = headerCount(node)
  if (!count || count === rows.length) return bare
  const { bottom } = boxes[count - 1]
  const headHeight = (bottom - first.top) / zoom
  // Headers that leave no room for rows stand once.
  if (headHeight >= contentH / 2) return bare

  const frame = table.cloneNode(false) as HTMLElement
  frame.style.width = `${table.offsetWidth}px`
  frame.dir = direction
  const columns = table.querySelector(':scope > colgroup')?.cloneNode(true) as HTMLElement | undefined
  if (table.dataset.fit === 'contents' || block.element.classList.contains(FITTED)) {
    // The headers alone would make their columns as wide as they need them.
    frame.style.tableLayout = 'fixed'
    const widths = widthsOf(table, zoom)
    for (const [i, column] of [...(columns?.children ?? [])].entries())
      (column as HTMLElement).style.width = `${widths[i]}px`
  }
  const opening = frame.outerHTML.replace(/<\/table>$/i, '')
  const headers = rows.slice(0, count).map((row, r) => headerCopy(row, count - r, bottom, zoom))
  return { ...bare, headHeight, headers: headers.join(''), table: opening + (columns?.outerHTML ?? '') }
}

/** Two rows share the line between them. Where a page ends there, each has all of it. */
export function halfLine(above: HTMLTableRowElement, below: HTMLTableRowElement): number {
  const widths = [...above.cells].map(cell => px(getComputedStyle(cell).borderBottomWidth))
  for (const cell of below.cells) widths.push(px(getComputedStyle(cell).borderTopWidth))
  return Math.max(0, ...widths) / 2
}

/** As a clause's title does with the clause: all its cells end with text that stays with what follows. */
export const staysWithNext = (row: PmNode): boolean =>
  row.children.every(({ lastChild }) => {
    const { type, attrs } = lastChild!
    return attrs.keepNext ?? type.name === 'heading'
  })

/** Without those under rows that stay with the next one, unless all that so holds together is higher than a page. */
function withHeldRows(cuts: readonly Cut[], height: number, most: number): Cut[] {
  const open: Cut[] = []
  let held: Cut[] = []
  let top = 0
  for (const cut of [...cuts, null]) {
    if (cut?.isPoor) {
      held.push({ ...cut, isPoor: false })
      continue
    }
    if ((cut?.before ?? height) - top > most) open.push(...held)
    if (!cut) break
    open.push(cut)
    held = []
    top = cut.after
  }
  return open
}

/** `areApart` says that no two rows share a line, as in columns. */
export function rowCuts(block: Block, areApart = false): CutInfo | null {
  const { node, element, zoom } = block
  const found = rowsOf(element, node)
  if (!found || found.rows.length < 2) return null
  const { rows } = found
  const heightOf = measurer(block)
  const boxes = boxesOf(rows)
  const headers = rows.slice(0, headerCount(node)).filter(isShown).length
  const split = rowSplit(block, node, found)

  const held = heldRows(node)
  const cuts: Cut[] = []
  let pieces = 0
  let isPoor = false
  let start = 1 // of the row
  for (const [i, row] of rows.entries()) {
    const at = start
    if (pieces && isShown(row) && !held.has(i)) {
      const line = areApart ? 0 : halfLine(rows[i - 1], row)
      cuts.push({
        index: pieces,
        before: heightOf(boxes[i - 1].bottom) + line,
        after: heightOf(boxes[i].top) - line,
        repeat: split.headHeight,
        pos: () => at,
        isPoor,
      })
    }
    if (isShown(row)) {
      pieces++
      isPoor = staysWithNext(node.child(i))
    }
    start += node.child(i).nodeSize
  }
  const height = ownHeight(element, zoom)
  const open = withHeldRows(cuts, height, block.contentH - split.headHeight)
  if (!open.length) return null
  return {
    height,
    cuts: open,
    pieces,
    minFirst: headers < pieces ? headers + 1 : 1,
    minNext: 1,
    minLast: 1,
    split,
  }
}
