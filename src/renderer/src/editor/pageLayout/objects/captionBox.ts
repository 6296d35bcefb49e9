// A picture beside the text and its caption: both go into a text box without lines, so that they stay together.

import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { NodeSelection, type Transaction } from '@tiptap/pm/state'

const BOX_EDGES = 26 // px: the padding and the lines of a text box
const IN_LINE = { wrap: 'inline', wrapType: null, posX: null, posY: null, z: null }

interface Captioned {
  picture: PmNode
  width: number // px
  caption: PmNode
  isAbove: boolean
  float: 'left' | 'right'
}

export function captionBox({ picture, width, caption, isAbove, float }: Captioned): PmNode {
  const { nodes } = picture.type.schema
  const line = nodes.paragraph.create({ keepNext: isAbove ? null : true }, [
    nodes.image.create({ ...picture.attrs, ...IN_LINE }, null, picture.marks),
  ])
  const look = { fill: 'transparent', border: 'transparent', width: width + BOX_EDGES }
  return nodes.textBox.create({ ...look, float }, isAbove ? [caption, line] : [line, caption])
}

/** For the selected picture, when it stands alone in its line, above or below its caption. */
export function boxCaptioned({ view, state }: Editor, float: 'left' | 'right'): Transaction | null {
  const { selection, doc, tr } = state
  if (!(selection instanceof NodeSelection) || selection.$from.depth !== 1) return null
  const { node: picture, $from, from } = selection
  const index = $from.index(0)
  const isCaption = (at: number) => Boolean(doc.maybeChild(at)?.attrs.caption)
  const isAbove = !isCaption(index + 1)
  const frame = view.nodeDOM(from)
  if ($from.parent.childCount > 1 || (isAbove && !isCaption(index - 1)) || !(frame instanceof HTMLElement))
    return null
  const caption = doc.child(isAbove ? index - 1 : index + 1)
  const box = captionBox({ picture, width: frame.offsetWidth, caption, isAbove, float })
  const start = $from.before() - (isAbove ? caption.nodeSize : 0)
  tr.replaceWith(start, start + $from.parent.nodeSize + caption.nodeSize, box)
  return tr.setSelection(NodeSelection.create(tr.doc, start + 2 + (isAbove ? caption.nodeSize : 0)))
}
