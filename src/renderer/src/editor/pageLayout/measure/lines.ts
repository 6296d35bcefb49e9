// Lines of text as the page has drawn them, and the height at which a page may end between two of them.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'
import { cutTo64ths } from '../model/lengths'
import { COLUMN_TURN, px, TURN, zoomOf } from './elements'

/** In screen px. */
export interface TextLine {
  top: number
  bottom: number
}

const isSameBox = (a: DOMRect, b: DOMRect) =>
  Math.abs(a.top - b.top) + Math.abs(a.left - b.left) + Math.abs(a.height - b.height) < 1

const NEAR = 0.6 // px
const SAME = 0.1 // px on screen

interface Reach {
  ascent: number
  descent: number
}
const reaches = new Map<string, Reach>()

/** How far the letters of an element's own font reach over and under the line that they stand on, in px. */
export function reachOfLetters(element: Element): Reach {
  // The browser leaves `font` empty once an element says more than that can hold, such as its language.
  const { fontStyle, fontWeight, fontSize, fontFamily } = getComputedStyle(element)
  const font = `${fontStyle} ${fontWeight} ${fontSize} ${fontFamily}`
  let reach = reaches.get(font)
  if (!reach) {
    const pen = document.createElement('canvas').getContext('2d')
    if (pen) pen.font = font
    const { fontBoundingBoxAscent = 0, fontBoundingBoxDescent = 0 } = pen?.measureText('') ?? {}
    reach = { ascent: Math.round(fontBoundingBoxAscent), descent: Math.round(fontBoundingBoxDescent) }
    reaches.set(font, reach)
  }
  return reach
}

/** Fonts may come after what was read without them. */
export const forgetLetters = () => reaches.clear()

/** How far a line goes on under a picture that stands in it, in px. */
export function underPicture(element: Element): number {
  const { ascent, descent } = reachOfLetters(element)
  const lineHeight = px(getComputedStyle(element).lineHeight)
  return descent + (lineHeight ? (lineHeight - ascent - descent) / 2 : 0)
}

/** Placed and floating pictures belong to a paragraph, but to none of its lines. */
export function isOutOfLine(picture: Element): boolean {
  const { position, cssFloat } = getComputedStyle(picture)
  return position === 'absolute' || cssFloat !== 'none'
}

const boxesOutOfLine = (element: Element): DOMRect[] =>
  [...element.querySelectorAll(':scope > [contenteditable="false"]')]
    .filter(isOutOfLine)
    .map(child => child.getBoundingClientRect())

/**
 * Fragments of text become lines when they overlap by half: glyph boxes of Arabic fonts are higher than the line. Lines
 * that hold nothing but a break have no width.
 */
export function linesOf(element: Element, part?: Range, leastWidth = 0.5): TextLine[] {
  const range = part ?? element.ownerDocument.createRange()
  if (!part) range.selectNodeContents(element)
  const apart = boxesOutOfLine(element)
  const fragments = [...range.getClientRects()]
    .filter(box => box.width >= leastWidth && box.height > 0 && !apart.some(other => isSameBox(box, other)))
    .sort((a, b) => a.top - b.top)
  const lines: TextLine[] = []
  for (const { top, bottom } of fragments) {
    const line = lines.at(-1)
    const overlap = line ? line.bottom - top : 0
    if (line && overlap > Math.min(bottom - top, line.bottom - line.top) / 2) {
      line.bottom = Math.max(line.bottom, bottom)
    } else {
      lines.push({ top, bottom })
    }
  }
  return lines
}

/**
 * Where the lines of a text block meet, on screen; the answer takes the lower one. Between the letters above and below
 * that is only known to some pixels, as the mark of a note reaches higher. It is exact where lines are as high as their
 * style says, from the first or from the last.
 */
export function edgesOf(
  element: Element,
  lines: readonly TextLine[],
  zoom: number,
): (below: number) => number {
  const style = getComputedStyle(element)
  const { top, bottom, height } = element.getBoundingClientRect()
  const above = px(style.paddingTop) + px(style.borderTopWidth)
  const under = px(style.paddingBottom) + px(style.borderBottomWidth)
  const line = cutTo64ths(px(style.lineHeight))
  const areEven = Math.abs(height / zoom - above - under - lines.length * line) < 1 / 64
  const fromTop = (below: number) => top + (above + below * line) * zoom
  const fromBottom = (below: number) => bottom - (under + (lines.length - below) * line) * zoom
  /** Whether the letters of two lines stand alike over or under an edge. */
  const areAlike = (one: TextLine, edge: number, other: TextLine, otherEdge: number) =>
    Math.abs(one.top - edge - other.top + otherEdge) < SAME &&
    Math.abs(one.bottom - edge - other.bottom + otherEdge) < SAME
  return below => {
    if (areEven) return fromTop(below)
    const [upper, lower] = [lines[below - 1], lines[below]]
    const between = (upper.bottom + lower.top) / 2
    const edges = [fromTop(below), fromBottom(below)]
    const isNear = (edge: number, most: number) => line > 0 && Math.abs(edge - between) < most * zoom
    const near = edges.find(edge => isNear(edge, NEAR))
    if (near !== undefined) return near
    // All lines above are as high as they say if the last of them stands as one does that is counted from the other end.
    const isOnTop = lines.some(
      (other, i) => i >= below && areAlike(upper, edges[0], other, fromBottom(i + 1)),
    )
    if (isOnTop && isNear(edges[0], line / 4)) return edges[0]
    const isOnBottom = lines.some((other, i) => i < below && areAlike(lower, edges[1], other, fromTop(i)))
    return isOnBottom && isNear(edges[1], line / 4) ? edges[1] : between
  }
}

/**
 * The first place in a text block that is drawn lower than `height` page px under the block's top, as it would stand
 * without page ends inside it; -1 when there is none.
 */
export function positionBelow(
  view: EditorView,
  node: PmNode,
  pos: number,
  element: Element,
  height: number,
): number {
  const { top } = element.getBoundingClientRect()
  const zoom = zoomOf(view)
  const turns = [...element.getElementsByClassName(TURN)].map(turn => turn.getBoundingClientRect())
  const isBelow = (box: { top: number; bottom: number }) => {
    const middle = (box.top + box.bottom) / 2
    // By the middle: the glyph boxes of Arabic fonts reach over the edge of a page's end.
    const above = turns.filter(turn => (turn.top + turn.bottom) / 2 < middle)
    return (middle - above.reduce((sum, turn) => sum + turn.height, 0) - top) / zoom > height
  }
  const boxAt = textBoxes(element, node.content.size) ?? (at => view.coordsAtPos(pos + 1 + at, 1))
  let [low, high] = [0, node.content.size]
  while (low < high) {
    const middle = (low + high) >> 1
    if (isBelow(boxAt(middle))) high = middle
    else low = middle + 1
  }
  return low > 0 && low < node.content.size ? low : -1
}

/** Boxes of the letters of a block that holds nothing but text: much quicker than asking the editor. */
function textBoxes(element: Element, size: number): ((at: number) => DOMRect) | null {
  const walker = element.ownerDocument.createTreeWalker(
    element,
    NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT,
    {
      acceptNode: node =>
        node instanceof HTMLElement && node.contentEditable === 'false'
          ? NodeFilter.FILTER_REJECT
          : NodeFilter.FILTER_ACCEPT,
    },
  )
  const texts: { text: Text; start: number }[] = []
  let length = 0
  while (walker.nextNode()) {
    if (!(walker.currentNode instanceof Text)) continue
    texts.push({ text: walker.currentNode, start: length })
    length += walker.currentNode.length
  }
  if (length !== size) return null
  const range = element.ownerDocument.createRange()
  return at => {
    const { text, start } = texts.findLast(piece => piece.start <= at) ?? texts[0]
    range.setStart(text, at - start)
    range.setEnd(text, Math.min(text.length, at - start + 1))
    // At a line's end a letter may have another, empty box on the next line, and a line break only empty ones.
    const boxes = [...range.getClientRects()]
    return boxes.find(({ width }) => width > 0) ?? boxes[0] ?? range.getBoundingClientRect()
  }
}

/** The ends of pages and columns inside a paragraph. */
export const turnsIn = (element: HTMLElement): Element[] =>
  [...element.children].filter(({ classList }) => [TURN, COLUMN_TURN].some(name => classList.contains(name)))

/** The texts of headers and footers inside a block are no lines of it, and those in the next column follow its own. */
export function partsBetween(element: HTMLElement, turns: readonly Element[]): Range[] {
  return [...turns, null].map((end, i) => {
    const range = element.ownerDocument.createRange()
    range.selectNodeContents(element)
    if (i) range.setStartAfter(turns[i - 1])
    const first = element.childNodes[range.startOffset]
    if (first instanceof Element && first.matches('.pw-narrowing')) range.setStartAfter(first)
    if (end) range.setEndBefore(end)
    return range
  })
}
