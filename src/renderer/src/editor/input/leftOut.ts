// Inserted and deleted words that the chosen view leaves out, as one without markup does with deleted ones. Keys that delete
// pass over them: nobody would see them go.
import { Extension } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { Plugin, TextSelection, type Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

function isLeftOut(view: EditorView, { marks }: PmNode, pos: number): boolean {
  if (!marks.some(({ type }) => type.name === 'insertion' || type.name === 'deletion')) return false
  const shown = view.nodeDOM(pos)
  const element = shown instanceof Element ? shown : shown?.parentElement
  return element?.closest('.rev-ins, .rev-del')?.checkVisibility() === false
}

/** Moves the caret to where its user sees it: beside the next thing that is shown, or the edge of the line. */
export function passLeftOut(view: EditorView, back: boolean): void {
  const { doc, selection, tr } = view.state
  if (!(selection instanceof TextSelection) || !selection.empty) return
  let { $from } = selection
  for (;;) {
    const node = back ? $from.nodeBefore : $from.nodeAfter
    if (!node || !isLeftOut(view, node, back ? $from.pos - node.nodeSize : $from.pos - $from.textOffset))
      break
    $from = doc.resolve($from.pos + (back ? -node.nodeSize : node.nodeSize))
  }
  if ($from.pos !== selection.from) view.dispatch(tr.setSelection(TextSelection.create(doc, $from.pos)))
}

/** Deletes what is shown of a range, but for what is to stay. */
export function deleteShown(
  view: EditorView,
  from: number,
  to: number,
  stays: (node: PmNode) => boolean = () => false,
): Transaction | null {
  const { doc, tr } = view.state
  const shown: [from: number, to: number][] = []
  let start = from
  doc.nodesBetween(from, to, (node, pos) => {
    if (!node.isInline || !(stays(node) || isLeftOut(view, node, pos))) return
    shown.push([start, pos])
    start = Math.min(pos + node.nodeSize, to)
  })
  shown.push([start, to])
  for (const [from, to] of shown.toReversed()) if (from < to) tr.delete(from, to)
  return tr.docChanged ? tr : null
}

export const PassLeftOut = Extension.create({
  name: 'passLeftOut',
  priority: 1000, // before the keys that ask whether the caret is at the edge of its line
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleKeyDown(view, { key }) {
          if (key === 'Backspace' || key === 'Delete') passLeftOut(view, key === 'Backspace')
          return false
        },
      },
    }),
  ],
})
