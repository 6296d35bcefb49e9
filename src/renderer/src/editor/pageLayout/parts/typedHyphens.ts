// Soft hyphens that stand in the text itself: on paper only those that end a line are drawn.
import type { Node as PmNode } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view'

/**
 * Marks the soft hyphens that the browser lays out without width. Whether one is idle can only be
 * measured in the view, so hideTypedHyphens takes the positions from the document, asks the DOM
 * about each, and hands the finished set to the plugin as transaction meta. showTypedHyphens hands
 * over an empty set.
 */
const SOFT_HYPHEN = '\u00ad'
const IDLE = { class: 'soft-hyphen is-idle' }

const key = new PluginKey<DecorationSet>('typedHyphens')

function typedHyphens(doc: PmNode): number[] {
  const places: number[] = []
  doc.descendants((node, pos) => {
    for (const { index } of node.text?.matchAll(/\u00ad/g) ?? []) places.push(pos + index)
  })
  return places
}

/** In the middle of a line it takes no room. */
function isIdle(view: EditorView, pos: number): boolean {
  // Side 1 asks for the DOM place after the position, so the hyphen should be the character at
  // `offset`; any other answer counts as not idle.
  const { node, offset } = view.domAtPos(pos, 1)
  const text = node.nodeValue
  if (text?.[offset] !== SOFT_HYPHEN) return false
  const range = document.createRange()
  range.setStart(node, offset)
  range.setEnd(node, offset + 1)
  return range.getBoundingClientRect().width === 0
}

const show = (view: EditorView, hidden: DecorationSet) =>
  view.dispatch(view.state.tr.setMeta(key, hidden).setMeta('addToHistory', false))

export function hideTypedHyphens(view: EditorView): void {
  const { doc } = view.state
  const idle = typedHyphens(doc).filter(pos => isIdle(view, pos))
  const hidden = idle.map(pos => Decoration.inline(pos, pos + 1, IDLE))
  if (hidden.length) show(view, DecorationSet.create(doc, hidden))
}

export function showTypedHyphens(view: EditorView): void {
  if (key.getState(view.state) !== DecorationSet.empty) show(view, DecorationSet.empty)
}

export const typedHyphensPlugin = new Plugin<DecorationSet>({
  key,
  state: {
    init: () => DecorationSet.empty,
    // A set in the meta wins. Without one, a changed document drops the marks, which were measured
    // on the old text.
    apply: (tr, shown) => tr.getMeta(key) ?? (tr.docChanged ? DecorationSet.empty : shown),
  },
  props: { decorations: state => key.getState(state) },
})
