// What the selection is on or in: a picture, an attachment, a text box.

import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { NodeSelection, type Selection } from '@tiptap/pm/state'
import { highlighted } from '../../../lib/selectedParagraphs'

export function selectedNode({ selection }: Editor['state'], type: string): PmNode | null {
  return selection instanceof NodeSelection && selection.node.type.name === type ? selection.node : null
}

/** The innermost text box that holds all of the selection, or is the selection. */
export function textBoxAround(selection: Selection): { node: PmNode; pos: number } | null {
  const { $from, to } = highlighted(selection)
  if (selection instanceof NodeSelection && selection.node.type.name === 'textBox') {
    return { node: selection.node, pos: $from.pos }
  }
  for (let depth = $from.sharedDepth(to); depth > 0; depth--) {
    if ($from.node(depth).type.name === 'textBox')
      return { node: $from.node(depth), pos: $from.before(depth) }
  }
  return null
}
