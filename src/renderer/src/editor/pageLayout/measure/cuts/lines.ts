// Cuts between the lines of a text block, which stand clear of the pictures in and beside them.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { Cut } from '../../model/cut'
import { roomsBeside } from '../beside'
import { placeBelow } from '../copies'
import { inOneColumn, px, zoomOf } from '../elements'
import { edgesOf, linesOf, positionBelow, type TextLine, underPicture } from '../lines'
import { type Block, measurer, remembered, textElement } from './block'

/** A picture in the text as it is seen, and from where to where it takes room: turned ones have other edges there. */
export function roomOf(picture: Element, zoom: number) {
  const { top, bottom } = picture.getBoundingClientRect()
  const { height, marginTop, marginBottom } = getComputedStyle(picture)
  const [middle, half] = [(top + bottom) / 2, px(height) / 2]
  return {
    top,
    bottom,
    above: middle - (half + px(marginTop)) * zoom,
    below: middle + (half + px(marginBottom)) * zoom,
  }
}

/**
 * Where a line above or below a picture ends or begins. One that stands alone between lines keeps its margins; one that
 * makes its line higher begins with it.
 */
function edgesAtPictures(element: Element, zoom: number, lineHeight: number) {
  const inLine = [...element.querySelectorAll('[data-node="image"]')].flatMap(picture => {
    const { height } = picture.getBoundingClientRect()
    return height > lineHeight && /^inline/.test(getComputedStyle(picture).display)
      ? roomOf(picture, zoom)
      : []
  })
  const alone = [...element.querySelectorAll('.img-wrap-block')].map(picture => roomOf(picture, zoom))
  const under = inLine.length ? underPicture(element) * zoom : 0
  return (upper: TextLine, lower: TextLine): number | undefined => {
    const isAbove = ({ bottom }: { bottom: number }) => Math.abs(bottom - upper.bottom) < 1
    const last = inLine.find(isAbove)
    return (
      alone.find(isAbove)?.below ??
      [...alone, ...inLine].find(({ top }) => Math.abs(top - lower.top) < 1)?.above ??
      (last && last.below + under)
    )
  }
}

/**
 * Whether a reference or another field goes on in the line under an edge. No position lies inside it: a page that ended
 * there would end behind it, in the middle of a line.
 */
function crossesEdge(element: Element): (edge: number) => boolean {
  const fields = [...element.querySelectorAll('[contenteditable="false"]')].flatMap(field => {
    const boxes = [...field.getClientRects()].filter(({ width }) => width > 0)
    if (boxes.length < 2 || getComputedStyle(field).display !== 'inline') return []
    const middles = boxes.map(({ top, bottom }) => (top + bottom) / 2)
    return { first: Math.min(...middles), last: Math.max(...middles) }
  })
  return edge => fields.some(({ first, last }) => first < edge && last > edge)
}

/** Cuts between the lines of a text block that stands `at` in the block, and between those beside its pictures. */
export function lineCuts(
  block: Block,
  node: PmNode,
  at: number,
  element: Element,
): { cuts: Cut[]; beside: Cut[]; lines: TextLine[] } {
  const lines = linesOf(element, undefined, 0)
  const heightOf = measurer(block)
  const { view, copy } = block
  const { top } = element.getBoundingClientRect()
  const pictures = roomsBeside(element, block.zoom)
  const lineHeight = px(getComputedStyle(element).lineHeight) * block.zoom
  const letters = Math.min(...lines.map(line => line.bottom - line.top)) // a picture makes its line higher
  const edgeAbove = edgesOf(element, lines, block.zoom)
  const atPicture = edgesAtPictures(element, block.zoom, lineHeight)
  const beside: Cut[] = []
  const isCrossed = crossesEdge(element)
  const cuts = lines.slice(1).flatMap((_line, i): Cut[] => {
    const pictureEdge = atPicture(lines[i], lines[i + 1])
    const edge = pictureEdge ?? edgeAbove(i + 1)
    if (isCrossed(edge)) return []
    // A picture in the line above begins under that line when it finds no room in it.
    const around = pictures.filter(({ ownTop, bottom }) => ownTop < edge + 1 && bottom > edge + 1)
    const height = heightOf(edge)
    const underTop = (edge - top) / block.zoom
    const pos = remembered(view, () => {
      const source = copy ? block : (block.standing?.() ?? block)
      // The editor may have given the element to another block since.
      const shown = textElement(source, node, at)
      if (!shown) return -1
      if (source.copy) {
        const copy = { ...source.copy, from: Math.max(0, source.copy.from - at) }
        const inside = copy.place.whileShown(() => {
          const edge = shown.getBoundingClientRect().top + underTop * zoomOf(view)
          return placeBelow({ ...copy, element: shown }, node, at, edge, around.length > 0)
        })
        return inside < 0 ? -1 : at + inside
      }
      const inside = inOneColumn(shown, () => positionBelow(view, node, block.pos + at, shown, underTop))
      return inside < 0 ? -1 : at + 1 + inside
    })
    // Lines above and below a placed picture stand far apart.
    const apart = lines[i + 1].top - lines[i].bottom + letters
    const isApart = copy && pictureEdge === undefined && lineHeight && apart > lineHeight * 1.4
    const between = isApart ? (apart - lineHeight) / 2 / block.zoom : 0
    const cut = { index: i + 1, before: height - between, after: height + between, repeat: 0, pos }
    if (!around.length) return [cut]
    const before = Math.max(...around.map(({ bottom }) => heightOf(bottom)))
    beside.push({ ...cut, before })
    return []
  })
  return { cuts, beside, lines }
}
