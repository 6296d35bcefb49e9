// Cuts inside lists and all else that holds blocks: between those, and between their lines.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { Cut, CutInfo, SplitInfo } from '../../model/cut'
import type { MeasuredNote } from '../../model/flow'
import { roomsBeside } from '../beside'
import { COLUMN_TURN, edgeMargin, ownHeight, TURN } from '../elements'
import { linesOf } from '../lines'
import {
  type Block,
  groundOf,
  insetOf,
  isJustified,
  leastLines,
  measurer,
  offsetOf,
  placeOf,
  rootOf,
  shownAt,
} from './block'
import { cutsThrough, tableCuts } from './cells'
import { lineCuts } from './lines'
import { notesAt } from './notes'

/** Between the items of a list and between their lines, by the rules that hold for paragraphs. */
export function listCuts(block: Block): CutInfo | null {
  const { node, element, zoom } = block
  const cuts = clearOfPictures(block, cutsInside(block, node, 0, element)).filter(({ isPoor }) => !isPoor)
  return cuts.length ? { ...anyOf(cuts), height: ownHeight(element, zoom) } : null
}

/** Shading and borders of a block would run on between its columns. */
export const withoutGround = (info: CutInfo | null): CutInfo | null =>
  info?.cuts.some(({ split }) => (split ?? info.split).ground) ? null : info

/** Between the items of a list, where no picture reaches down from the one above. */
export function itemCuts(block: Block, notes: readonly MeasuredNote[]): CutInfo | null {
  const { node, element, zoom } = block
  const cuts = clearOfPictures(block, cutsInside(block, node, 0, element, false)).map(cut => ({
    ...cut,
    split: { ...cut.split!, inset: insetOf(element) },
  }))
  if (!cuts.length) return null
  return { ...anyOf(cuts), height: ownHeight(element, zoom), notes: notesAt(block, notes) }
}

/** A page ends beside no picture, be it in another item of the list. */
export function clearOfPictures(block: Block, cuts: readonly Cut[]): readonly Cut[] {
  const heightOf = measurer(block)
  const pictures = roomsBeside(block.element, block.zoom).map(({ ownTop, bottom }) => ({
    top: heightOf(ownTop),
    bottom: heightOf(bottom),
  }))
  return cuts.filter(
    ({ before }) => !pictures.some(({ top, bottom }) => top < before + 1 && bottom > before + 1),
  )
}

/** Cuts that each know how they are drawn, and of which any will do. */
export function anyOf(cuts: readonly Cut[]): CutInfo {
  return {
    height: 0,
    cuts: cuts.map((cut, i) => ({ ...cut, index: i + 1 })),
    pieces: cuts.length + 1,
    minFirst: 1,
    minNext: 1,
    minLast: 1,
    split: { kind: 'text', offset: 0 },
  }
}

/** Where its text begins: a placed picture pushes down its lines, but not their box. */
function textTop(element: Element, placed: readonly Element[]): number {
  const { top } = element.getBoundingClientRect()
  if (!placed.length) return top
  const [line] = linesOf(element.querySelector('p, h1, h2, h3, h4, h5, h6') ?? element)
  const ends = placed.map(float => float.getBoundingClientRect().bottom)
  return line ? Math.max(top, ...ends.filter(end => end <= line.top + 2)) : top
}

/** Cuts between the blocks inside a node and between their lines, from top to bottom; each knows how it is drawn. */
export function cutsInside(block: Block, node: PmNode, at: number, element: Element, isDeep = true): Cut[] {
  const ground = groundOf(block, element)
  if (node.isTextblock) {
    const content = (node.type.spec.code && element.querySelector('code')) || element
    const split: SplitInfo = {
      kind: 'text',
      ...placeOf(block, content),
      ground,
      justified: isJustified(element),
    }
    const { cuts, lines } = lineCuts(block, node, at, content)
    const least = leastLines(node)
    return cuts.map(cut => {
      const isPoor = node.attrs.keepLines || cut.index < least || lines.length - cut.index < least
      return { ...cut, split, isPoor }
    })
  }
  if (node.isLeaf) return drawnCuts(block, at, element)
  if (node.type.name === 'table') {
    // In a cell it is cut together with the cells beside that one.
    if (element.closest('td, th')) return cutsThrough(block, node.children, at + 1)
    return tableCuts(block, node, at, element)
  }
  const heightOf = measurer(block)
  const placed = [...rootOf(block).getElementsByClassName('pw-exclusion')]
  const cuts: Cut[] = []
  let above: Element | null = null
  let keepsNext = false
  node.forEach((child, offset) => {
    const childAt = at + 1 + offset
    const shown = shownAt(block, childAt)
    if (!shown) return
    if (above) {
      cuts.push({
        index: 0,
        before: heightOf(above.getBoundingClientRect().bottom),
        after: heightOf(textTop(shown, placed)),
        repeat: 0,
        pos: () => childAt,
        isPoor: keepsNext,
        split: {
          kind: 'block',
          ...placeOf(block, shown.parentElement ?? element),
          margins: { above: edgeMargin(above, 'Bottom'), below: edgeMargin(shown, 'Top') },
          ground,
        },
      })
    }
    if (isDeep) cuts.push(...cutsInside(block, child, childAt, shown))
    above = shown
    keepsNext = Boolean(lastText(child)?.attrs.keepNext)
  })
  return cuts
}

/** The text block that ends a node. */
function lastText(node: PmNode): PmNode | null {
  return node.isTextblock ? node : node.lastChild && lastText(node.lastChild)
}

/** A node that draws its own lines, such as the table of contents: pages end between them, but not under a title. */
function drawnCuts(block: Block, at: number, element: Element): Cut[] {
  const lines = [...element.children].filter(
    ({ classList }) => !classList.contains(TURN) && !classList.contains(COLUMN_TURN),
  )
  const heightOf = measurer(block)
  const place = { offset: offsetOf(block, element), inset: at ? undefined : insetOf(element) }
  return lines.slice(1).map((line, i): Cut => {
    const before = heightOf(lines[i].getBoundingClientRect().bottom)
    const after = heightOf(line.getBoundingClientRect().top)
    return {
      index: 0,
      before,
      after,
      repeat: 0,
      pos: () => at,
      isPoor: lines[i].classList.contains('toc-title'),
      split: { kind: 'drawn', ...place, line: i + 1 },
    }
  })
}
