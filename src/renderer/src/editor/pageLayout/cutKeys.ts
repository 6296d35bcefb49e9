// Up, Down and End beside the end of a page or column inside a paragraph: the browser loses the caret there. Selecting by
// Page Up and Page Down it stops there, and goes on from the line beyond.
import type { ResolvedPos } from '@tiptap/pm/model'
import { TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { COLUMN_TURN, TURN } from './measure/elements'

/** Two letters stand on one line when their middles are this near, as a share of the letter's height. */
const SAME_LINE = 0.6

interface Letter {
  pos: number
  box: { top: number; bottom: number; left: number }
}

const middle = ({ box }: Letter) => (box.top + box.bottom) / 2

const letterAt = (view: EditorView, pos: number, side: 1 | -1 = 1): Letter => ({
  pos,
  box: view.coordsAtPos(pos, side),
})

const onLine = (a: Letter, b: Letter) =>
  Math.abs(middle(a) - middle(b)) < (a.box.bottom - a.box.top) * SAME_LINE

export function turnKeys(view: EditorView, event: KeyboardEvent): boolean {
  const { selection } = view.state
  if (event.ctrlKey || event.altKey || event.metaKey || !(selection instanceof TextSelection)) return false
  const isPage = event.shiftKey && /^Page(Up|Down)$/.test(event.key)
  if (!isPage && !/^(ArrowUp|ArrowDown|End)$/.test(event.key)) return false
  const { $head } = selection
  const cuts = cutsAround(view, $head)
  if (!cuts.length) return false
  const target = event.key === 'End' ? endOfLine(view, cuts) : acrossCut(view, cuts, event.key.endsWith('Up'))
  if (target === null) return false
  const { doc, tr } = view.state
  const anchor = event.shiftKey ? selection.anchor : target
  view.dispatch(tr.setSelection(TextSelection.create(doc, anchor, target)).scrollIntoView())
  return !isPage
}

/** Where pages and columns end inside the text block of the caret. */
function cutsAround(view: EditorView, $head: ResolvedPos): number[] {
  const block = $head.parent.isTextblock && $head.depth ? view.nodeDOM($head.before()) : null
  const turns = block instanceof Element ? [...block.querySelectorAll(`.${TURN}, .${COLUMN_TURN}`)] : []
  return turns
    .map(turn => view.posAtDOM(turn.parentNode!, [...turn.parentNode!.childNodes].indexOf(turn as ChildNode)))
    .filter(pos => pos > $head.start() && pos < $head.end())
}

function endOfLine(view: EditorView, cuts: readonly number[]): number | null {
  const { head } = view.state.selection
  const cut = cuts.find(pos => pos > head)
  if (cut === undefined || !onLine(letterAt(view, head), letterAt(view, cut - 1))) return null
  return cut - 1
}

/** From a line beside a cut to the letter nearest in height of column on the line beyond it. */
function acrossCut(view: EditorView, cuts: readonly number[], isUp: boolean): number | null {
  const { $head, head } = view.state.selection
  const caret = letterAt(view, head)
  const cut = isUp ? cuts.findLast(pos => pos <= head) : cuts.find(pos => pos > head)
  if (cut === undefined) return null
  const near = isUp ? letterAt(view, cut) : letterAt(view, cut - 1)
  if (!onLine(caret, near)) return null

  const step = isUp ? -1 : 1
  const first = letterAt(view, isUp ? cut - 1 : cut)
  let best = first
  for (let pos = first.pos; pos >= $head.start() && pos <= $head.end(); pos += step) {
    const letter = letterAt(view, pos)
    if (!onLine(first, letter)) break
    if (Math.abs(letter.box.left - caret.box.left) < Math.abs(best.box.left - caret.box.left)) best = letter
  }
  return best.pos
}
