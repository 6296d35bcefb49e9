// Text that goes on in the next column stands outside the box of its paragraph, where the editor looks for no press and
// the browser paints the selection wrong.
import type { PluginView } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { COLUMN_TURN } from './measure/elements'

/** Lines that were raised out of their place: their selection would reach from there down to where they stood. */
export const RAISED = 'pw-raised'

type Place = ReturnType<EditorView['posAtCoords']>
type Point = Parameters<EditorView['posAtCoords']>[0]

const STEP = 3 // px: less than a letter
const MOST_STEPS = 150
const ON_LINE = 0.5 // of a letter's height, from its middle
const NEAR_LINE = 1.5

export function watchColumnText(view: EditorView): PluginView {
  const { posAtCoords } = view
  view.posAtCoords = point =>
    placeInColumn(view, point, ON_LINE) ??
    besideLine(view, point) ??
    placeInColumn(view, point, NEAR_LINE) ??
    posAtCoords.call(view, point)
  document.addEventListener('selectionchange', paintRaised)
  return {
    // Asking the browser for its selection makes it lay out the text, which a key would pay for.
    update: () => {
      if (!view.state.selection.empty || CSS.highlights.has(RAISED)) paintRaised()
    },
    destroy: () => document.removeEventListener('selectionchange', paintRaised),
  }
}

/** The place in a paragraph that stands in several columns; null where there is none. */
function placeInColumn(view: EditorView, { left, top }: Point, reach: number): Place {
  const { offsetNode: node, offset = 0 } = document.caretPositionFromPoint(left, top) ?? {}
  const block = node instanceof Text && node.parentElement?.closest(`:has(> .${COLUMN_TURN})`)
  if (!block || !view.dom.contains(block)) return null
  const pos = view.posAtDOM(node, offset)
  const $pos = view.state.doc.resolve(pos)
  if (!$pos.parent.isTextblock) return null
  const isNear = (side: 1 | -1) => {
    const letter = view.coordsAtPos(pos, side)
    return Math.abs(top - (letter.top + letter.bottom) / 2) <= (letter.bottom - letter.top) * reach
  }
  const [isBefore, isAfter] = [isNear(-1), isNear(1)]
  if (!isBefore && !isAfter) return null
  return { pos, inside: $pos.before(), affinity: isBefore === isAfter ? 0 : isAfter ? 1 : -1 }
}

/** Beside a short line there is nothing, not even its paragraph: the line lies to one side. */
function besideLine(view: EditorView, { left, top }: Point): Place {
  for (const step of [-STEP, STEP])
    for (let i = 1; i <= MOST_STEPS; i++) {
      if (document.elementFromPoint(left + (i - 1) * step, top) !== view.dom) break
      const found = placeInColumn(view, { left: left + i * step, top }, ON_LINE)
      if (found) return found
    }
  return null
}

/** As a highlight, which is as high as its letters. */
function paintRaised(): void {
  const selection = document.querySelector(`.${RAISED}`) && getSelection()
  if (selection?.rangeCount && !selection.isCollapsed)
    CSS.highlights.set(RAISED, new Highlight(selection.getRangeAt(0).cloneRange()))
  else CSS.highlights.delete(RAISED)
}
