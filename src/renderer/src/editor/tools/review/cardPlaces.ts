// Where the text of margin cards stands on screen, and the cards beside it.

import type { EditorView } from '@tiptap/pm/view'
import { elementAt } from '../reviewPane/show'

type Items = readonly { from: number }[]
type Edges = Record<'top' | 'left' | 'right', number>

const GAP = 8 // px

function shownElement(view: EditorView, pos: number): Element {
  let element: Element | null = elementAt(view, pos)
  while (element && !element.getClientRects().length)
    element = element.nextElementSibling ?? element.parentElement
  return element ?? view.dom
}

/** Text that is hidden stands where the text before it ends, or with the next block that is shown. */
function edgesOf(view: EditorView, place: number): Edges {
  const pos = Math.min(place, view.state.doc.content.size)
  for (const side of [1, -1]) {
    const edges = view.coordsAtPos(pos, side)
    if (edges.top || edges.bottom) return edges
  }
  return shownElement(view, pos).getBoundingClientRect()
}

export const topOf = (view: EditorView, pos: number): number => edgesOf(view, pos).top

/** The page or column that holds the position, where they stand side by side. */
export function columnOf(view: EditorView, pos: number): Edges {
  const edges = edgesOf(view, pos)
  const distance = ({ left, right }: Edges) => Math.abs((left + right) / 2 - edges.left)
  const columns: Edges[] = [...view.dom.getClientRects()]
  return (
    columns.reduce((best, column) => (distance(column) < distance(best) ? column : best), columns[0]) ?? edges
  )
}

/** `holds` is true of every item from some one on. */
export function firstThat(items: Items, holds: (pos: number) => boolean): number {
  let [low, high] = [0, items.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (holds(items[middle].from)) high = middle
    else low = middle + 1
  }
  return low
}

/** Each card as near its text as those above allow. The column may be scaled with the page. */
export function stack(column: HTMLElement, view: EditorView, items: Items): void {
  const { top, width } = column.getBoundingClientRect()
  const scale = width / column.offsetWidth || 1
  const cards = [...column.children] as HTMLElement[]
  const scrolled = column.parentElement!.scrollTop
  let bottom = 0
  const tops = cards.map((card, i) => {
    const place = Math.max(bottom, (topOf(view, items[i].from) - top - scrolled) / scale)
    bottom = place + card.offsetHeight + GAP
    return place
  })
  for (const [i, card] of cards.entries()) card.style.translate = `0 ${tops[i]}px`
}
