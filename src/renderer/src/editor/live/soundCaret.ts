// The caret stays in its line while others write, and stands in text: the binding knows neither for sure.
import { Extension } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { Plugin, Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import { ySyncPluginKey } from '@tiptap/y-tiptap'
import { changedRange, mappingOf } from '../positions'

/** A change from another device; an undo puts the caret where it was by itself. */
const isFromElsewhere = (tr: Transaction) => tr.getMeta(ySyncPluginKey)?.isUndoRedoOperation === false

/** The first line among what has changed that holds the same as an earlier one. */
function sameLine(change: Transaction, { content }: PmNode): number | null {
  const range = content.size ? changedRange([change]) : null
  let start: number | null = null
  if (range)
    change.doc.nodesBetween(range.from, range.to, (node, pos) => {
      if (start === null && node.isTextblock && node.content.eq(content)) start = pos + 1
    })
  return start
}

/**
 * Where an end of the selection stands after a change from elsewhere. Within a line the binding's answer is exact. But it
 * loses a line that was split or became an item, and takes an empty line just begun above for the empty one here.
 */
function keptPlace(change: Transaction, earlier: number, bound: number): number {
  const { parent, parentOffset } = change.before.resolve(earlier)
  const place = mappingOf(change).map(earlier, parentOffset ? -1 : 1)
  const { $head } = Selection.near(change.doc.resolve(place))
  const line = $head.parent.content.eq(parent.content) ? $head.start() : sameLine(change, parent)
  if (line !== null) return line + parentOffset
  return $head.sameParent(change.doc.resolve(bound)) ? bound : $head.pos
}

export const SoundCaret = Extension.create({
  name: 'soundCaret',
  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction([change], before, { selection, tr }) {
        if (!(selection instanceof TextSelection)) return null
        let { anchor, head } = selection
        if (isFromElsewhere(change) && before.selection instanceof TextSelection) {
          anchor = keptPlace(change, before.selection.anchor, anchor)
          head = keptPlace(change, before.selection.head, head)
        }
        const $head = tr.doc.resolve(head)
        // The binding puts the caret at the document's start, also where a table or a list begins there.
        if (!$head.parent.inlineContent)
          return tr.setSelection(Selection.near($head)).setMeta('addToHistory', false)
        if (anchor === selection.anchor && head === selection.head) return null
        return tr
          .setSelection(TextSelection.between(tr.doc.resolve(anchor), $head))
          .setMeta('addToHistory', false)
      },
    }),
  ],
})
