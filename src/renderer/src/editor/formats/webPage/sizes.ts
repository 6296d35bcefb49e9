// What a web page says of its lists, lines and pictures, since word processors find it by no style sheet.

import type { NodeJson } from '../../schema'
import { isRtl, textOf } from '../cssTerms'
import { formOfLevel, shownStyle } from '../numbers'
import {
  type DecodedPictures,
  fittedSize,
  heightsInBox,
  loadImage,
  type PageHeights,
  roomInBox,
} from '../pictures'

const LIST_TYPES: Record<string, string> = {
  lowerLetter: 'a',
  upperLetter: 'A',
  lowerRoman: 'i',
  upperRoman: 'I',
}

/** Word processors know neither the side of "auto" nor the list marks of a style sheet. */
export function withPlainAttributes<Node extends NodeJson>(
  node: Node,
  around: readonly NodeJson[] = [],
): Node {
  const { type, attrs, content } = node
  const style = attrs?.listStyle ?? shownStyle(type, around)
  const mark = type === 'orderedList' && LIST_TYPES[formOfLevel(style, 0).format]
  const inside = /List$/.test(type) ? [...around, node] : around
  const isOpen = attrs?.dir === 'auto' && textOf(node).trim() !== ''
  return {
    ...node,
    attrs: { ...attrs, ...(mark && { type: mark }), ...(isOpen && { dir: isRtl(node) ? 'rtl' : 'ltr' }) },
    ...(content && { content: content.map(child => withPlainAttributes(child, inside)) }),
  }
}

const CELL_SIDES = 14 // px, the room that a cell has beside its words

/** They know no widest size: a picture without a width of its own gets the one that it has here. */
export function withPictureWidths<Node extends NodeJson>(
  node: Node,
  room: number,
  heights: PageHeights,
  known: DecodedPictures = new Map(),
): Node {
  const { type, attrs, content = [] } = node
  if (type === 'image') {
    const own =
      attrs?.width && attrs.height
        ? { width: Number(attrs.width), height: Number(attrs.height) }
        : loadImage(attrs ?? {}, known, room)
    if (!own) return node
    const shown = fittedSize(own, attrs ?? {}, room, heights)
    if (shown === own && attrs?.width) return node
    const [width, height] = [shown.width, shown.height].map(Math.round)
    return { ...node, attrs: { ...attrs, width, ...(attrs?.height && { height }) } }
  }
  if (!content.length) return node
  const inner = (child: NodeJson) => {
    if (type === 'textBox') return roomInBox(attrs ?? {}, room)
    if (type !== 'tableRow') return room
    const given = [child.attrs?.colwidth ?? []].flat().reduce((sum, width) => sum + (Number(width) || 0), 0)
    return Math.max(1, (given || room / content.length) - CELL_SIDES)
  }
  const own = type === 'textBox' ? heightsInBox(heights) : heights
  return { ...node, content: content.map(child => withPictureWidths(child, inner(child), own, known)) }
}
