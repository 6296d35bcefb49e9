// A pasted picture with a spot of its own stands beside the one that it was copied from, not on top of it, where it would
// look as if nothing had come. And nothing that is pasted replaces such a picture while it is selected, as no letter does.
import type { Editor } from '@tiptap/core'
import { Fragment, type Node as PmNode, Slice } from '@tiptap/pm/model'
import { Plugin, TextSelection } from '@tiptap/pm/state'
import { pageAt } from '../../positions'
import { placesOf } from '../../positions/objectPositions'
import { isDeleted } from '../../schema/revisions'
import { isOutOfLineSelected, isPlaced } from '../../schema/spots'

const ASIDE = 20 // px, both ways

const spotAt = ({ attrs }: PmNode, aside = 0) => `${attrs.posX + aside} ${attrs.posY + aside}`

function movedAside(content: Fragment, by: number): Fragment {
  const nodes = content.content.map(node => {
    if (!isPlaced(node)) return node.isText ? node : node.copy(movedAside(node.content, by))
    const { posX, posY } = node.attrs
    return node.type.create({ ...node.attrs, posX: posX + by, posY: posY + by }, node.content, node.marks)
  })
  return Fragment.fromArray(nodes)
}

export const pastedObjects = (editor: Editor) =>
  new Plugin({
    props: {
      transformPasted(slice, { state: { doc, selection } }) {
        const pasted: PmNode[] = []
        slice.content.descendants(node => {
          if (isPlaced(node)) pasted.push(node)
        })
        if (!pasted.length) return slice
        const page = pageAt(editor, selection.from)
        const there = placesOf(doc, 'image').filter(
          ({ node, pos }) => isPlaced(node) && !isDeleted(node) && pageAt(editor, pos) === page,
        )
        const taken = new Set(there.map(({ node }) => spotAt(node)))
        let aside = 0
        while (pasted.some(node => taken.has(spotAt(node, aside)))) aside += ASIDE
        return aside ? new Slice(movedAside(slice.content, aside), slice.openStart, slice.openEnd) : slice
      },
      handlePaste(view) {
        const { selection, doc, tr } = view.state
        if (isOutOfLineSelected(selection))
          view.dispatch(tr.setSelection(TextSelection.create(doc, selection.to)))
        return false // it is still pasted, there
      },
    },
  })
