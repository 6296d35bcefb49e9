// What is on screen: thousands of underlines or highlights are drawn only where someone can see them.
import type { EditorView } from '@tiptap/pm/view'
import type { TextBlock } from './blocks'

const PAUSE = 100 // ms without scrolling

/** Indexes from one screen above what is shown to one below it; all blocks where nothing is laid out. */
export function blocksInSight(view: EditorView, blocks: readonly TextBlock[]): [first: number, last: number] {
  const topOf = (i: number) =>
    (view.nodeDOM(blocks[i].pos) as HTMLElement | null)?.getBoundingClientRect().top ?? 0
  const end = blocks.length - 1
  if (end < 1 || topOf(0) === topOf(end)) return [0, end]
  const firstBelow = (edge: number) => {
    let low = 0
    let high = end
    while (low < high) {
      const middle = (low + high) >> 1
      if (topOf(middle) < edge) low = middle + 1
      else high = middle
    }
    return low
  }
  return [Math.max(0, firstBelow(-innerHeight) - 1), firstBelow(2 * innerHeight)]
}

/** Calls when scrolling comes to rest. Gives the function that ends it. */
export function onScrolled(view: EditorView, listener: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const wait = () => {
    clearTimeout(timer)
    timer = setTimeout(listener, PAUSE)
  }
  const page = view.dom.ownerDocument
  page.addEventListener('scroll', wait, { capture: true, passive: true })
  return () => {
    clearTimeout(timer)
    page.removeEventListener('scroll', wait, { capture: true })
  }
}
