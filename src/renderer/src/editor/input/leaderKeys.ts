// Home and End where dots lead to the end of a line: to the browser, what stands before and behind them are two lines.
import { Extension } from '@tiptap/core'
import { TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

/** Beside the dots; a long name has lines above that. */
function isBeside(view: EditorView, pos: number, leader: number): boolean {
  const [here, there] = [pos, leader].map(place => view.coordsAtPos(place, place === leader ? -1 : 1))
  return Math.abs(here.bottom - there.bottom) < (there.bottom - there.top) / 2
}

/** Null where the browser finds the way itself. */
function target(view: EditorView, toEnd: boolean): number | null {
  const { selection } = view.state
  const { $head, head } = selection
  const { children } = $head.parent
  const index = children.findIndex(({ type }) => type.name === 'leaderTab')
  if (index < 0 || !(selection instanceof TextSelection)) return null
  const leader = $head.posAtIndex(index)
  if (toEnd !== head <= leader) return null
  const [from, to] = toEnd ? [head, $head.end()] : [$head.start(), $head.start()]
  return isBeside(view, from, leader) ? to : null
}

export const LeaderKeys = Extension.create({
  name: 'leaderKeys',
  addKeyboardShortcuts() {
    const key = (toEnd: boolean, extend: boolean) => () => {
      const { view, state } = this.editor
      const head = target(view, toEnd)
      if (head === null) return false
      const anchor = extend ? state.selection.anchor : head
      view.dispatch(state.tr.setSelection(TextSelection.create(state.doc, anchor, head)).scrollIntoView())
      return true
    }
    return {
      Home: key(false, false),
      End: key(true, false),
      'Shift-Home': key(false, true),
      'Shift-End': key(true, true),
    }
  },
})
