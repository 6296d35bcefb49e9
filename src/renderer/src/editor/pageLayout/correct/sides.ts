// Blocks and text that stand further to one side than the browser puts them: in a column, or in the margins of a page that
// faces the one where their block began.

import { holdsPlaced } from '../../schema/spots'
import { LEAST_BLOCK } from '../model/columns'
import type { SplitInfo } from '../model/cut'
import { hasShares, leavesPaper } from '../model/fitted'
import type { FlowOptions } from '../model/flow'
import type { Correction, Lean, PlacedBlock } from '../model/pageFlow'
import { hasMovedWords, roomSide, shiftOf } from './facing'
import { endUnderPictures } from './rooms'
import { isInColumn, isRest, opensPage, type Standing } from './standing'
import { joined } from './widths'

/** `parts` are those of paragraphs in columns of several widths. */
export function looksOf(
  standing: readonly Standing[],
  options: FlowOptions,
  parts: ReadonlyMap<Standing, readonly Standing[]>,
): Correction[] {
  const inCells = new Set(
    standing.filter(({ piece }) => piece.to?.split?.kind === 'cells').map(({ origin }) => origin),
  )
  const looks: Correction[] = []
  for (const one of standing) {
    if (one.piece.item.taken?.length) looks.push(...takenIn(one))
    const block = isRest(one) ? undefined : placedIn(one, options)
    const own = parts.get(one)
    if (block && own) {
      const { x, maxWidth, height, ...more } = joined(own, options)
      looks.push({
        ...block,
        left: block.left + x - one.column.box.x,
        maxWidth,
        ...(height !== undefined && { height }),
      })
      looks.push(...more.leans, ...more.narrowings)
    } else if (block) looks.push(block)
    if (hasMovedWords(one) && !isRest(one)) looks.push(wordsOf(one, options))
    if (parts.has(one.origin)) continue
    // The lines of a cut row cannot stand further to one side on its later pages, so the whole block keeps its place.
    const lean = isRest(one) && !inCells.has(one.origin) ? leanOf(one, options) : undefined
    if (lean) looks.push(lean)
  }
  return looks
}

function takenIn({ piece: { item, to }, place }: Standing): Correction[] {
  const [begin, end] = [place - item.pos, to?.pos() ?? Number.POSITIVE_INFINITY]
  return (item.taken ?? [])
    .filter(({ pos }) => pos >= begin && pos < end)
    .map(part => ({ kind: 'taken', ...part, pos: item.pos + part.pos }))
}

/** How far what is left of a block stands to the side of where it began. */
const asideOf = ({ column, page, origin }: Standing, options: FlowOptions): number =>
  column.box.x - origin.column.box.x + options.shift(page.start.number) - shiftOf(origin, options)

/** What is left of a block stands where its own column or page puts it; it is moved from there to this one. */
function leanOf(one: Standing, options: FlowOptions): Lean | undefined {
  const { piece, place, origin } = one
  const { pos, node } = piece.item
  const { shift } = options
  const left = asideOf(one, options)
  // Lines that a node draws by itself are told with their cut; what follows that node in its block is not.
  const from = piece.start.cut?.split?.kind === 'drawn' ? place + 1 : place
  const to = pos + (piece.to ? piece.to.pos() : node.nodeSize)
  if (from >= to) return
  // With facing margins also where both are the same: what holds it may have moved.
  const isFacing = shift(1) !== shift(2) && opensPage(one)
  if (!left && !isFacing && one.column.box.w === origin.column.box.w) return
  const wider = isInColumn(one, options) ? { wider: one.column.box.w - origin.column.box.w } : {}
  const { isAround } = piece.start
  const isAnew = piece.start.from !== undefined
  const around = isAnew && !opensPage(one) && isInColumn(one, options) && isAround && { isAround }
  return {
    kind: 'lean',
    from,
    to,
    left,
    ...wider,
    ...around,
  }
}

/** The words of a block that stays where it is. */
function wordsOf({ piece: { item, to }, page }: Standing, { shift }: FlowOptions): Lean {
  const end = item.pos + (to ? to.pos() : item.node.nodeSize)
  return { kind: 'lean', from: item.pos + 1, to: end, left: shift(page.start.number) }
}

function placedIn(one: Standing, options: FlowOptions): PlacedBlock | undefined {
  const { piece, page, column } = one
  const { pos, node, baseLeft, baseRight, fitIn, isUnder } = piece.item
  const shift = options.shift(page.start.number)
  const isFacing = options.shift(1) !== options.shift(2)
  const width = Math.max(LEAST_BLOCK, column.box.w - baseLeft - baseRight)
  // Between new margins, a table as long as its line may be too narrow for its words.
  const toEdge = width + Math.min(options.marginLeft, options.marginRight)
  const mayFit = isInColumn(one, options) || hasShares(node) || leavesPaper(node, toEdge)
  const fit = mayFit ? fitIn?.(width) : undefined
  if (!isFacing && !isInColumn(one, options) && !fit) return
  const isFree = !isInColumn(one, options) && !page.holders.length && !holdsPlaced(node)
  const held = (isFree ? heldBeside(one, options) : undefined) ?? roomSide(one, options)
  const { x } = column.box
  const lean = hasMovedWords(one) ? 0 : shift - held
  if (!isInColumn(one, options) && !held && !lean && !fit) return
  const maxWidth = isInColumn(one, options) || fit ? width : null
  return {
    kind: 'place',
    pos,
    size: node.nodeSize,
    left: x + held + baseLeft,
    ...(lean && { lean }),
    maxWidth,
    ...(fit && { fit }),
    ...(isUnder && { isUnder }),
    // The rows of a table stand clear of pictures by themselves.
    ...(piece.isApart &&
      node.isTextblock &&
      endUnderPictures(one, options) === undefined && { isApart: true }),
  }
}

/**
 * Where the rest of a block begins the page with a picture that reaches below it, the room beside that stays in the margins
 * of the page where the block began.
 */
function heldBeside(one: Standing, options: FlowOptions): number | undefined {
  for (let at = one.above; at?.page === one.page; at = at.above)
    if (isRest(at) && !at.piece.to && at.piece.item.hang > 0) return roomSide(at.origin, options)
}

/** It may have been measured where the block stood before, in another column. */
export function splitIn(
  measured: SplitInfo,
  one: Standing,
  options: FlowOptions,
  x = one.origin.column.box.x,
): SplitInfo {
  const { origin, piece } = one
  const split = measured.kind === 'drawn' ? { ...measured, left: asideOf(one, options) } : measured
  const { inset, ground } = split
  if (inset === undefined) return split
  const offset = options.marginLeft + x + shiftOf(origin, options) + piece.item.baseLeft + inset
  return { ...split, offset, ground: ground && { ...ground, left: ground.left + offset - split.offset } }
}
