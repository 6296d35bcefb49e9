// Selected breaks look selected. The browser paints only letters and pictures, and a break would be cut unseen with the lines
// above it.
import { Extension } from '@tiptap/core'
import { type EditorState, NodeSelection, Plugin } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { isBreak } from '../schema/breaks'

function selectedBreaks({ doc, selection }: EditorState): DecorationSet | null {
  if (selection.empty || selection instanceof NodeSelection) return null
  const found: Decoration[] = []
  for (const { $from, $to } of selection.ranges)
    doc.nodesBetween($from.pos, $to.pos, (node, pos) => {
      if (isBreak(node)) found.push(Decoration.node(pos, pos + node.nodeSize, { class: 'selected-break' }))
      return !node.isTextblock
    })
  return found.length ? DecorationSet.create(doc, found) : null
}

export const SelectedBreaks = Extension.create({
  name: 'selectedBreaks',
  addProseMirrorPlugins: () => [new Plugin({ props: { decorations: selectedBreaks } })],
})
