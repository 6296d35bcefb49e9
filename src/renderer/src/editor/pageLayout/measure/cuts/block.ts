// A block whose cuts are read, where its parts stand on screen, and what its ends look like there.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'
import type { Ground, SplitInfo } from '../../model/cut'
import { isList } from '../../model/flow'
import { nearest64th } from '../../model/lengths'
import type { Copy, HiddenPlace } from '../copies'
import { isShown, px, rowTurnsOf } from '../elements'
import { standUpright } from '../upright'

/** A block on screen. It stays the same record while the block moves, so cuts count positions from its own. */
export interface Block {
  view: EditorView
  node: PmNode
  pos: number
  element: HTMLElement
  zoom: number
  contentH: number // height that a page gives to text
  hang: number // how far pictures beside its text reach below it, in page px
  /** Then `element` is its own. */
  copy?: Copy & { place: HiddenPlace }
  /** What to read from later, when pictures may have come to stand beside the block. */
  standing?: () => Block
}

export const rootOf = ({ view, copy }: Block): HTMLElement => copy?.place.root ?? view.dom

/** The element of a node that stands `at` in the block. */
function elementAt({ view, pos, copy }: Block, at: number): HTMLElement | null {
  const element = copy ? copy.elementAt.get(at) : view.nodeDOM(pos + at)
  return element instanceof HTMLElement ? element : null
}

/** The same, if it has a place there. */
export function shownAt(block: Block, at: number): HTMLElement | null {
  const element = elementAt(block, at)
  return element && isShown(element) ? element : null
}

/** What holds the lines of a text block that stands `at` in the block. */
export function textElement(block: Block, node: PmNode, at: number): HTMLElement | null {
  const element = elementAt(block, at)
  return (node.type.spec.code && element?.querySelector('code')) || element
}

const WIDOW_LINES = 2

export const leastLines = ({ attrs }: PmNode) => (attrs.noWidow ? 1 : WIDOW_LINES)

/** Heights of a nested element count from the top of its top-level block. */
export function measurer({ element, zoom }: Block) {
  const { top } = element.getBoundingClientRect()
  const turnsAbove = rowTurnsOf(element)
  return (y: number) => nearest64th((y - top - turnsAbove(y)) / zoom)
}

export function offsetOf(block: Block, element: Element): number {
  const { left } = element.getBoundingClientRect()
  return (left - rootOf(block).getBoundingClientRect().left) / block.zoom + insetOf(element)
}

export function insetOf(element: Element): number {
  const { borderLeftWidth, paddingLeft } = getComputedStyle(element)
  return px(borderLeftWidth) + px(paddingLeft)
}

/** Of an element inside the block, wherever that or its items stood before in other columns. */
export function placeOf(block: Block, element: Element): Pick<SplitInfo, 'offset' | 'inset'> {
  const offset = offsetOf(block, element)
  if (!isList(block.node) && block.node.type.name !== 'table') return { offset }
  const lefts = [element, block.element].map(each => each.getBoundingClientRect().left)
  let inset = (lefts[0] - lefts[1]) / block.zoom + insetOf(element)
  for (let at: Element | null = element; at && at !== block.element; at = at.parentElement)
    inset -= px(getComputedStyle(at).left)
  return { offset, inset }
}

/** What is drawn behind the text of a nested element would run on between the pages. */
export function groundOf(block: Block, element: Element): Ground | undefined {
  for (let at: Element | null = element; at; at = at === block.element ? null : at.parentElement) {
    const { backgroundColor, borderLeftStyle, borderRightStyle } = getComputedStyle(at)
    const isClear = backgroundColor === 'rgba(0, 0, 0, 0)' || backgroundColor === 'transparent'
    if (!isClear || borderLeftStyle !== 'none' || borderRightStyle !== 'none')
      return reachOf(block, block.element)
  }
  return undefined
}

export function reachOf(block: Block, element: Element): Ground {
  const { zoom } = block
  const { left, width } = element.getBoundingClientRect()
  // Borders of a table reach half their width over it.
  return { left: (left - rootOf(block).getBoundingClientRect().left) / zoom - 1, width: width / zoom + 2 }
}

export const isJustified = (element: Element) => getComputedStyle(element).textAlign === 'justify'

/** What only a cut that is used is asked for: whoever asks first, all get the same answer. */
export function remembered<Found>(view: EditorView, find: () => Found): () => Found {
  let found: Found | undefined
  return () => {
    if (found !== undefined) return found
    standUpright(view)
    found = find()
    return found
  }
}

export const blocksIn = (cell: Element) =>
  [...cell.children].filter(child => !child.classList.contains('ProseMirror-widget') && isShown(child))
