// What measuring reads of elements: zoom, margins that reach through nested blocks, and page ends inside a block.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'
import { BREAKING, FITTED, fitLook, type TableFit } from '../model/fitted'
import { cutTo64ths, nearest64th } from '../model/lengths'
import { HELD_ROW, ROWS_APART } from '../model/rowsApart'

/** Every element that shows a page's end inside a block carries this class. */
export const TURN = 'pw-turn'
const ROW_TURN = 'pw-row-break'
/** And this one where a block goes on in the next column. */
export const COLUMN_TURN = 'pw-column-turn'
const LIFTED = 'pw-lifted'

/** Of a block with lines of several widths, as its columns have them. */
export const hasSeveralWidths = (element: Element) =>
  element.getElementsByClassName('pw-narrowing').length > 0

/** Of a table that goes on in the next column. */
export const hasRowsApart = (element: Element) => element.classList.contains(ROWS_APART)

/** Of a table with merged cells, inside which pages end. */
export const hasHeldRows = (element: Element) => element.getElementsByClassName(HELD_ROW).length > 0

/** Without one its tables are no wider than its column. */
export function setFit(element: HTMLElement, fit?: TableFit): void {
  element.classList.remove(FITTED, BREAKING)
  if (!fit) return
  const { class: name, style } = fitLook(fit)
  element.classList.add(name)
  element.style.cssText += `; ${style}`
}

export function zoomOf(view: EditorView): number {
  const { offsetWidth } = view.dom
  return offsetWidth ? view.dom.getBoundingClientRect().width / offsetWidth : 1
}

/** The elements of the top-level blocks, in order; null for a block that is not on screen. */
export function blockElements(view: EditorView): (HTMLElement | null)[] {
  const { doc } = view.state
  // The editor's own list: to ask thousands of elements what they are takes a while, after every key.
  const { docView } = view as unknown as {
    docView: { children: readonly { node?: PmNode; dom: HTMLElement }[] }
  }
  const shown = docView.children.filter(({ node }) => node)
  if (shown.length === doc.childCount) return shown.map(({ dom }) => dom)
  const blocks: (HTMLElement | null)[] = []
  doc.forEach((_node, pos) => {
    const dom = view.nodeDOM(pos)
    blocks.push(dom instanceof HTMLElement ? dom : null)
  })
  return blocks
}

export const px = (length: string): number => Number.parseFloat(length) || 0

/** Unless the chosen view leaves it out, as one without markup does with deleted rows: then it has no place on a page. */
export const isShown = (element: Element): boolean => element.getClientRects().length > 0

/** The margin that a block has towards its neighbour: margins of its first or last child reach through it. */
export function edgeMargin(element: Element, side: 'Top' | 'Bottom'): number {
  let most = 0
  for (let inner: Element | null = element; inner; ) {
    const style = getComputedStyle(inner)
    if (inner !== element && !isInFlow(style)) break
    most = Math.max(most, px(style[`margin${side}`]))
    const isClosed =
      px(style[`padding${side}`]) > 0 ||
      px(style[`border${side}Width`]) > 0 ||
      !/^(block|list-item)$/.test(style.display) ||
      style.overflow !== 'visible'
    if (isClosed || !hasBlocks(inner)) break
    inner = side === 'Top' ? inner.firstElementChild : inner.lastElementChild
  }
  return cutTo64ths(most)
}

const isInFlow = ({ display, position, cssFloat }: CSSStyleDeclaration) =>
  /^(block|flow-root|list-item|table|flex)$/.test(display) &&
  /^(static|relative)$/.test(position) &&
  cssFloat === 'none'

const hasBlocks = (element: Element) => /^(UL|OL|LI|DIV|BLOCKQUOTE|SECTION)$/.test(element.tagName)

/**
 * Whether page ends inside a block may change its height. Those between rows are rows of their own and do not, unless
 * the line there belongs to one of its rows alone: half of it is lost.
 */
export function hasTurns(element: Element): boolean {
  if (element.querySelector(`.${TURN}:not(.${ROW_TURN}), .${COLUMN_TURN}`)) return true
  const turn = element.querySelector(`.${ROW_TURN}.pw-start`)
  const below = turn?.nextElementSibling?.firstElementChild
  const above = turn?.previousElementSibling?.previousElementSibling?.firstElementChild
  if (!above || !below) return false
  return getComputedStyle(above).borderBottomWidth !== getComputedStyle(below).borderTopWidth
}

/** Screen height of the page ends between the rows of a block, as far as they stand above `y`. */
export function rowTurnsOf(element: Element): (y: number) => number {
  const turns = [...element.getElementsByClassName(ROW_TURN)].map(turn => turn.getBoundingClientRect())
  return y => {
    let height = 0
    for (const turn of turns) if ((turn.top + turn.bottom) / 2 < y) height += turn.height
    return height
  }
}

/** What a block would be high without page ends inside it, in page px. */
export function ownHeight(element: Element, zoom: number): number {
  const { height } = element.getBoundingClientRect()
  return nearest64th((height - rowTurnsOf(element)(Number.POSITIVE_INFINITY)) / zoom)
}

/** Answers what is found while a block stands in one column. */
export function inOneColumn<Found>(element: Element, find: () => Found): Found {
  const turns = element.getElementsByClassName(COLUMN_TURN)
  if (!turns.length) return find()
  const parts = [...turns, ...element.getElementsByClassName('pw-fullwidth')]
  for (const part of parts) part.classList.add(LIFTED)
  const found = find()
  for (const part of parts) part.classList.remove(LIFTED)
  return found
}

/**
 * Lets blocks stand as they would without any page ends inside them, until the answer is called. The height taken
 * away is added at the end of the text meanwhile, so that the window does not scroll.
 */
export function liftTurns(view: EditorView, blocks: readonly Element[]): () => void {
  const turns = blocks.flatMap(block => [...block.querySelectorAll<HTMLElement>(`.${TURN}, .${COLUMN_TURN}`)])
  if (!turns.length) return () => undefined
  const end = view.dom.lastElementChild as HTMLElement
  const isOurs = end.classList.contains('page-widget')
  if (isOurs) end.style.paddingBottom = `${turns.reduce((sum, turn) => sum + turn.offsetHeight, 0)}px`
  const joints = blocks.flatMap(block => [...block.getElementsByClassName('pw-joint')])
  for (const part of [...turns, ...joints]) part.classList.add(LIFTED)
  return () => {
    for (const part of [...turns, ...joints]) part.classList.remove(LIFTED)
    if (isOurs) end.style.paddingBottom = ''
  }
}
