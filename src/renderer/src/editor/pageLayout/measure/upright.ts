// Pages side by side are columns of the browser's. What reaches over the end of one is measured without them.
import type { EditorView } from '@tiptap/pm/view'

const SIDE_BY_SIDE = 'pages-across'

const lifted = new WeakMap<EditorView, Element>()

/** Also while they stand upright for a moment. */
export const isSideBySide = (view: EditorView): boolean =>
  lifted.has(view) || view.dom.closest(`.${SIDE_BY_SIDE}`) !== null

/** Until `restoreColumns`. The whole text is laid out twice for it, so it is asked for only where it is needed. */
export function standUpright(view: EditorView): void {
  const columns = view.dom.closest(`.${SIDE_BY_SIDE}`)
  if (!columns) return
  columns.classList.remove(SIDE_BY_SIDE)
  lifted.set(view, columns)
}

export function restoreColumns(view: EditorView): void {
  lifted.get(view)?.classList.add(SIDE_BY_SIDE)
  lifted.delete(view)
}

/** A block that stands whole in one column has the same height there. */
export function standUprightFor(view: EditorView, blocks: readonly Element[]): void {
  if (lifted.has(view) || !isSideBySide(view)) return
  if (blocks.some(block => block.getClientRects().length > 1)) standUpright(view)
}
