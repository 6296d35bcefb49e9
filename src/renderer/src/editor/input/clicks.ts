// One click sets the caret, whatever key is held, and with Shift the selection reaches over a field as over a word. Two take a
// field as they do a word. Three take a line, also at its number, beside it or in the space above it, where the browser would take
// the lines around it as well, or none.
import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { NodeSelection, Plugin, Selection, TextSelection } from '@tiptap/pm/state'
import { lineWithEnd } from '../../lib/selectedParagraphs'

/** Pictures are taken and picked as objects. */
const isField = (node: Node): boolean =>
  node.isInline && node.isAtom && node.type.name !== 'image' && NodeSelection.isSelectable(node)

export const Clicks = Extension.create({
  name: 'clicks',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        // With Ctrl held the framework takes what is around the text as an object, which the next letter would replace.
        handleClick(view, pos, { ctrlKey, metaKey, shiftKey, clientX, clientY }) {
          if (!ctrlKey && !metaKey) return false
          const { doc, tr } = view.state
          const { inside = -1 } = view.posAtCoords({ left: clientX, top: clientY }) ?? {}
          const node = inside < 0 ? null : doc.nodeAt(inside)
          if (node?.isAtom && NodeSelection.isSelectable(node)) return false
          if (!shiftKey) view.dispatch(tr.setSelection(Selection.near(doc.resolve(pos))))
          return true
        },
        // The framework would take the field alone.
        handleClickOn({ state: { doc, selection, tr }, dispatch }, _pos, node, at, { shiftKey }) {
          if (!shiftKey || !isField(node)) return false
          // A field that is selected itself goes along, from its far side.
          const isOne = selection instanceof NodeSelection && isField(selection.node)
          if (selection instanceof TextSelection || isOne) {
            const anchor = isOne && selection.from > at ? selection.to : selection.anchor
            const head = anchor > at ? at : at + node.nodeSize
            dispatch(tr.setSelection(TextSelection.between(doc.resolve(anchor), doc.resolve(head))))
          }
          return true
        },
        // On a picture or field, the second press has selected the word or blank beside it.
        handleDoubleClickOn({ state: { doc, tr }, dispatch }, _pos, node, at) {
          if (!node.isAtom) return false
          const isObject = NodeSelection.isSelectable(node)
          const selection = isObject ? NodeSelection.create(doc, at) : TextSelection.create(doc, at, at + 1)
          dispatch(tr.setSelection(selection))
          return true
        },
        handleTripleClick(view, pos) {
          const { doc, tr } = view.state
          const $pos = doc.resolve(pos)
          const { isTextblock, type } = $pos.parent
          const isBetweenCells = /^(table|row)$/.test(type.spec.tableRole ?? '')
          const $line = isTextblock || isBetweenCells ? $pos : Selection.near($pos).$from
          if (!$line.parent.isTextblock) return false
          view.dispatch(tr.setSelection(lineWithEnd($line)))
          return true
        },
      },
    }),
  ],
})
