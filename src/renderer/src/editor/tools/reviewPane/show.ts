// Taking the reader to a place in the text from a pane or a card.

import type { Editor } from '@tiptap/core'
import { NodeSelection, TextSelection } from '@tiptap/pm/state'
import type { TextRange } from '../../positions'

export function showRange({ state, view }: Editor, { from, to }: TextRange): void {
  const at = (pos: number) => state.doc.resolve(Math.min(pos, state.doc.content.size))
  const node = state.doc.nodeAt(from)
  const isBlock = node?.isBlock && node.isAtom && to === from + node.nodeSize
  const selection = isBlock
    ? NodeSelection.create(state.doc, from)
    : TextSelection.between(at(from), at(to), 1)
  view.focus()
  view.dispatch(view.state.tr.setSelection(selection).scrollIntoView())
  // A text that is only read takes no focus, and the framework scrolls to no selection without it.
  if (!view.editable) elementAt(view, selection.from)?.scrollIntoView({ block: 'nearest' })
}

export function elementAt(view: Editor['view'], pos: number): Element | null {
  const { node } = view.domAtPos(pos)
  return node instanceof Element ? node : node.parentElement
}
