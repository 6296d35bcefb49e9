// How a copied block stands in its column, or on its page, while it is measured there.
import { type ColumnBox, LEAST_BLOCK, type PageBox } from '../model'
import type { FlowItem } from '../model/flow'
import type { Block } from './cuts'
import { px, setFit } from './elements'

export function standInColumn(
  element: HTMLElement,
  { baseLeft, baseRight, fitIn }: FlowItem,
  { x, w }: ColumnBox,
  textW: number,
): void {
  const left = x + baseLeft
  const width = Math.max(LEAST_BLOCK, w - baseLeft - baseRight)
  element.dataset.placed = 'column'
  element.style.marginLeft = `${left}px`
  element.style.marginRight = `${textW - left - width}px`
  element.style.width = `${width}px`
  element.style.maxWidth = 'none'
  setFit(element, fitIn?.(width))
}

/** The browser moves what stands clear of floats beside them, be it into another column. */
export function standsInColumn(
  element: HTMLElement,
  { baseLeft }: FlowItem,
  { x }: ColumnBox,
  left: number,
  zoom: number,
): boolean {
  const own = element.parentElement!.getBoundingClientRect().left / zoom + left + x + baseLeft
  return Math.abs(element.getBoundingClientRect().left / zoom - own) < 1
}

/** How far the text of a block stands in from the page's own, left and right. */
export function insetOf({ element, copy }: Block, { left, right }: PageBox, zoom: number): [number, number] {
  const page = copy!.place.root.getBoundingClientRect()
  const box = element.getBoundingClientRect()
  const style = getComputedStyle(element)
  return [
    (box.left - page.left) / zoom - left + px(style.paddingLeft) + px(style.borderLeftWidth),
    (page.right - box.right) / zoom - right + px(style.paddingRight) + px(style.borderRightWidth),
  ]
}
