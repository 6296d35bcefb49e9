// Blocks drawn again in a hidden place, without page ends and without pictures that have left their lines: so they are
// measured as they would stand elsewhere, whatever stands beside them now.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'
import { isPlaced } from '../../schema/spots'
import { RAISED } from '../columnText'
import type { TakenLines } from '../model/pageFlow'
import { HELD_ROW, ROWS_APART, ROWS_TOGETHER } from '../model/rowsApart'
import { openStrips, type Strip } from './beside'
import { setFit } from './elements'
import { isOutOfLine } from './lines'
import { standUpright } from './upright'

/** Page ends and what belongs to them; other widgets, such as soft hyphens, are part of the lines. */
const OURS = '.pw-turn, .pw-column-turn, .pw-joint, .pw-floats, .pw-narrowing'

export function dropTurns(element: Element): void {
  for (const part of element.querySelectorAll(OURS)) part.remove()
}

export interface Copy {
  element: HTMLElement
  /** The elements of the nodes inside the block, by their place in it. */
  elementAt: ReadonlyMap<number, Element>
  from: number // where its text begins, counted from the block
}

/** A picture that has just come back into the text looks so until the pages are drawn anew. */
export const PLACED = '[data-object-placed]'

function takeBack(picture: HTMLElement): void {
  for (const name of ['position', 'width', 'max-width', 'top', 'left', 'position-anchor', 'z-index'])
    picture.style.removeProperty(name)
  delete picture.dataset.objectPlaced // which frees it from the width of its column
}

/** As wide as the text, under the same style rules; `clear` takes it off the page and leaves it as it is. */
export class HiddenPlace {
  readonly root: HTMLElement

  constructor(private readonly view: EditorView) {
    this.root = view.dom.cloneNode(false) as HTMLElement
    this.root.removeAttribute('id')
    this.root.contentEditable = 'false'
    this.root.inert = true
    this.root.classList.add('pw-measure')
  }

  /** Among pages side by side it would go on in the next of them, and be as wide as all of them. */
  show(): void {
    if (this.root.isConnected) return
    standUpright(this.view)
    this.root.style.width ||= `${this.view.dom.offsetWidth}px`
    this.view.dom.parentElement?.append(this.root)
  }

  clear(): void {
    this.root.remove()
  }

  /** For what is read after the pass that drew the copies: nobody clears their place any more. */
  whileShown<Found>(find: () => Found): Found {
    const wasShown = this.root.isConnected
    this.show()
    const found = find()
    if (!wasShown) this.clear()
    return found
  }
}

function nodesOf(element: Element): Node[] {
  const walker = element.ownerDocument.createTreeWalker(element, NodeFilter.SHOW_ALL)
  const nodes: Node[] = [element]
  while (walker.nextNode()) nodes.push(walker.currentNode)
  return nodes
}

/** `from` leaves out the beginning of a text block, as on a page that begins inside it. */
export function copyBlock(view: EditorView, node: PmNode, pos: number, shown: HTMLElement, from = 0): Copy {
  const element = shown.cloneNode(true) as HTMLElement
  const copies = nodesOf(element)
  const copyOf = new Map(nodesOf(shown).map((original, i) => [original, copies[i]]))
  const elementAt = new Map<number, Element>([[0, element]])
  const gone: Element[] = [...element.querySelectorAll(OURS)]
  node.descendants((inner, offset, parent) => {
    if (inner.isText) return
    const dom = view.nodeDOM(pos + 1 + offset)
    const copy = dom && copyOf.get(dom)
    if (!(copy instanceof Element)) return
    if (parent === node && isPlaced(inner)) gone.push(copy)
    else elementAt.set(1 + offset, copy)
    if (copy instanceof HTMLElement && copy.matches(PLACED) && !isPlaced(inner)) takeBack(copy)
  })
  for (const part of gone) part.remove()
  joinTexts(element)
  for (const picture of shown.querySelectorAll('img')) {
    const { offsetWidth, offsetHeight } = picture
    const copy = copyOf.get(picture) as HTMLImageElement
    if (!offsetWidth || !offsetHeight || copy.style.aspectRatio) continue
    // The copy may have to load its picture again.
    copy.style.width = `${offsetWidth}px`
    copy.style.aspectRatio = `${offsetWidth} / ${offsetHeight}`
  }
  element.classList.remove('ProseMirror-selectednode', ROWS_APART, ROWS_TOGETHER)
  for (const row of element.querySelectorAll(`.${HELD_ROW}`)) row.classList.remove(HELD_ROW)
  openStrips(element)
  if (element.style.contain) standTogether(element)
  if (element.dataset.placed) element.style.display = ''
  const copy = { element, elementAt, from }
  if (!node.isTextblock) standInOneColumn(element)
  const directionOf = (at: number) => {
    const original = at ? view.nodeDOM(pos + at) : shown
    return original instanceof Element ? getComputedStyle(original).direction : ''
  }
  if (from > 0 && node.isTextblock) cutBeginning(copy, node, 0, directionOf(0))
  else if (from > 0) dropUntil(copy, elementAt, node, directionOf)
  return copy
}

/**
 * Text that was divided by a page's or column's end is one again. Beside letters of another script a space may be a hair
 * wider where a text ends, and push the last word out of its line.
 */
function joinTexts(element: HTMLElement): void {
  for (const part of element.querySelectorAll<HTMLElement>('span[style*="left"]'))
    if (part.style.position === 'relative' && (!part.className || part.className === RAISED))
      part.replaceWith(...part.childNodes)
  element.normalize()
}

/** Where in the block the pictures or items stand that look so. */
export function takenIn({ elementAt }: Copy, node: PmNode, strips: readonly Strip[]): TakenLines[] {
  return strips.flatMap(({ element, look }) => {
    const [at] = [...elementAt].find(([, shown]) => shown === element) ?? []
    return at === undefined ? [] : { pos: at, size: (at ? node.nodeAt(at - 1)! : node).nodeSize, look }
  })
}

/** Items of a list stand as wide as their column, and beside placed pictures in its place. */
function standInOneColumn(element: HTMLElement): void {
  for (const item of element.children)
    if (item instanceof HTMLElement && item.style.position === 'relative')
      Object.assign(item.style, { marginLeft: '', marginRight: '' })
}

/** Leaves out whole items, and the beginning of the text in which the page begins. */
function dropUntil(
  copy: Copy,
  elementAt: Map<number, Element>,
  node: PmNode,
  directionOf: (at: number) => string,
): void {
  const { from } = copy
  node.descendants((inner, offset) => {
    const at = 1 + offset
    if (at >= from || inner.isText) return false
    if (at + inner.nodeSize <= from) {
      elementAt.get(at)?.remove()
      elementAt.delete(at)
    } else if (inner.isTextblock) cutBeginning(copy, inner, at, directionOf(at))
  })
}

/** Its parts stood in columns of several widths. */
function standTogether(element: HTMLElement): void {
  element.style.contain = ''
  element.style.height = ''
  for (const part of element.querySelectorAll<HTMLElement>('[style*="top"]'))
    if (part.style.position === 'relative') part.style.top = ''
}

/** Without the width of the column in which the block stands now. */
export function standAlone(element: HTMLElement, shown: HTMLElement, node: PmNode): void {
  if (!element.dataset.placed) return
  delete element.dataset.placed
  setFit(element)
  const { style } = element
  const { indent, indentRight } = node.attrs
  style.width = ''
  style.maxWidth = ''
  style.clear = ''
  style.position = ''
  style.left = ''
  style.margin = ''
  style.marginInlineStart = indent ? `${indent}px` : ''
  style.marginInlineEnd = indentRight ? `${indentRight}px` : ''
  const { marginTop, marginBottom } = getComputedStyle(shown)
  style.marginTop = marginTop
  style.marginBottom = marginBottom
}

/** Of a text block that stands `at` in the copy. */
function cutBeginning(copy: Copy, node: PmNode, at: number, direction: string): void {
  const from = copy.from - at
  const element = copy.elementAt.get(at)
  if (!(element instanceof HTMLElement)) return
  element.dir = direction // it may come from the letters that go
  const place = piecesOf({ ...copy, element, from: 1 }, node, at).findLast(({ start }) => start <= from)
  if (!place) return
  const range = element.ownerDocument.createRange()
  range.setStart(element, 0)
  if (place.node instanceof Text) range.setEnd(place.node, from - place.start)
  else range.setEndBefore(place.node)
  range.deleteContents()
  element.style.textIndent = '0'
  delete element.dataset.numbered
  element.style.paddingTop = '0'
  element.style.borderTop = 'none'
}

interface Piece {
  node: Text | Element
  start: number // counted from the text block
  size: number
}

/** The texts and the other elements of a text block that stands `at` in the copy, in order. */
function piecesOf({ element, elementAt, from }: Copy, node: PmNode, at = 0): Piece[] {
  const walker = element.ownerDocument.createTreeWalker(
    element,
    NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT,
    {
      acceptNode: inner => {
        if (inner instanceof Text) return NodeFilter.FILTER_ACCEPT
        const isApart =
          inner instanceof HTMLElement &&
          (inner.contentEditable === 'false' || inner.classList.contains('ProseMirror-widget'))
        return isApart ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_SKIP
      },
    },
  )
  const pieces: Piece[] = []
  node.forEach((child, offset) => {
    const start = 1 + offset
    const end = start + child.nodeSize
    if (end <= from) return
    if (!child.isText) {
      const shown = elementAt.get(at + start)
      if (shown) pieces.push({ node: shown, start, size: child.nodeSize })
      return
    }
    for (let next = Math.max(start, from); next < end && walker.nextNode(); ) {
      const text = walker.currentNode as Text
      pieces.push({ node: text, start: next, size: text.length })
      next += text.length
    }
  })
  return pieces
}

/**
 * The first place of a text block that is drawn lower than `y` on screen, counted from that block; -1 without one.
 * `isBeside` says that its pictures stay above that place, however far they reach down.
 */
export function placeBelow(copy: Copy, node: PmNode, at: number, y: number, isBeside = false): number {
  const pieces = piecesOf(copy, node, at).filter(
    ({ node: shown }) => !isBeside || shown instanceof Text || !isOutOfLine(shown),
  )
  const range = copy.element.ownerDocument.createRange()
  const isBelow = (box: DOMRect) => (box.top + box.bottom) / 2 > y
  const boxOf = ({ node: shown, start }: Piece, at: number) => {
    if (shown instanceof Element) return shown.getBoundingClientRect()
    range.setStart(shown, at - start)
    range.setEnd(shown, Math.min(shown.length, at - start + 1))
    const boxes = [...range.getClientRects()]
    return boxes.find(({ width }) => width > 0) ?? boxes[0] ?? range.getBoundingClientRect()
  }
  let [low, high] = [0, pieces.length]
  while (low < high) {
    const middle = (low + high) >> 1
    const piece = pieces[middle]
    if (isBelow(boxOf(piece, piece.start + piece.size - 1))) high = middle
    else low = middle + 1
  }
  const piece = pieces[low]
  if (!piece) return -1
  let [first, last] = [piece.start, piece.start + piece.size - 1]
  while (first < last) {
    const middle = (first + last) >> 1
    if (isBelow(boxOf(piece, middle))) last = middle
    else first = middle + 1
  }
  return first > copy.from && first > 1 ? first : -1
}
