// A paragraph whose lines have another width in every column is as wide as the widest. Its lines follow each other in it,
// and are moved from there into their columns.
import { LEAST_BLOCK } from '../model/columns'
import type { FlowOptions } from '../model/flow'
import { cutTo64ths } from '../model/lengths'
import type { Lean, Narrowing } from '../model/pageFlow'
import { shiftOf } from './facing'
import { isRest, opensPage, type Standing } from './standing'

/** The pieces of such a paragraph, by its first one. */
export function joinedParts(standing: readonly Standing[]): Map<Standing, Standing[]> {
  const parts = new Map<Standing, Standing[]>()
  for (const one of standing)
    if (isRest(one)) parts.set(one.origin, [...(parts.get(one.origin) ?? [one.origin]), one])
  for (const [origin, own] of parts) {
    const isText = own.every(({ piece }) => piece.start.cut?.split?.kind !== 'block')
    const hasWidths = own.some(({ column }) => column.box.w !== origin.column.box.w)
    if (!hasWidths || !isText || !origin.piece.to) parts.delete(origin)
  }
  return parts
}

export interface Joined {
  x: number // of the block
  maxWidth: number
  height?: number // that it counts for what follows
  leans: Lean[]
  narrowings: Narrowing[]
}

export function joined(parts: readonly Standing[], options: FlowOptions): Joined {
  const { textW } = options
  const [first] = parts
  const { item } = first.piece
  const end = item.pos + item.node.nodeSize
  const widest = Math.max(...parts.map(({ column }) => column.box.w))
  const { x: begin, w: own } = first.column.box
  const side = begin + widest > textW ? 'left' : 'right'
  const x = side === 'left' ? begin + own - widest : begin
  const widthOf = (w: number) => Math.max(LEAST_BLOCK, w - item.baseLeft - item.baseRight)
  const leans: Lean[] = []
  const narrowings: Narrowing[] = []
  let above = 0
  parts.forEach((part, i) => {
    const { box } = part.column
    const pos = i ? part.place : item.pos + 1
    // Not quite down to the next part, whose first line would run around it.
    if (box.w < widest) {
      // Lines that are a hair wider than measured may end with another word.
      const width = cutTo64ths(widthOf(widest)) - cutTo64ths(widthOf(box.w))
      narrowings.push({ kind: 'narrowing', pos, side, width, height: part.piece.height - 2 })
    }
    const left = box.x - x - (side === 'left' ? widest - box.w : 0)
    const turned = options.shift(part.page.start.number) - shiftOf(first, options)
    const top = opensPage(part) ? {} : { top: -first.piece.y - above }
    if (i)
      leans.push({ kind: 'lean', from: pos, to: parts[i + 1]?.place ?? end, left: left + turned, ...top })
    above += part.piece.height
  })
  const last = parts.at(-1)!
  const isOnPage = last.page === first.page
  const height = isOnPage ? Math.max(0, last.piece.y + last.piece.height - first.piece.y) : undefined
  return { x, maxWidth: widthOf(widest), height, leans, narrowings }
}
