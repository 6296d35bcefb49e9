// What is on screen: underlines and highlights are drawn only there, and thousands of them only where someone can see them.
import { type EditorState, Plugin } from '@tiptap/pm/state'
import type { DecorationSet, EditorView } from '@tiptap/pm/view'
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

/**
 * Draws what no paper shows. Unseen, it would still part words there: where one sign stands for several letters, as for
 * "fi", a PDF keeps only those before the gap.
 */
export function onScreenOnly(
  decorationsOf: (state: EditorState) => DecorationSet | null | undefined,
): Plugin {
  let isPrinting = false
  return new Plugin({
    props: { decorations: state => (isPrinting ? null : decorationsOf(state)) },
    view(view) {
      const draw = ({ type }: Event) => {
        isPrinting = type === 'beforeprint'
        view.dispatch(view.state.tr.setMeta('addToHistory', false))
      }
      window.addEventListener('beforeprint', draw)
      window.addEventListener('afterprint', draw)
      return {
        destroy() {
          window.removeEventListener('beforeprint', draw)
          window.removeEventListener('afterprint', draw)
        },
      }
    },
  })
}
