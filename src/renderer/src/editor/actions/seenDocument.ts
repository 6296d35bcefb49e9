// The open document with what only the page knows of its tables, pictures and lines, on the nodes themselves.

import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { seenSpot } from '../pageLayout'
import { pageAt } from '../positions/pages'
import { rivalBlocks } from '../review'
import type { DocumentJson, NodeJson, SeenNode } from '../schema'
import { fittedWidths, shownWidths, uprightHeight } from '../table'

type Look = (editor: Editor, node: PmNode, pos: number) => SeenNode

/** A view without pages only knows where they began earlier: a short list may stand over one of these places by now. */
const cut: Look = (editor, node, pos) => {
  const starts = pageAt(editor, pos + node.nodeSize - 1) - pageAt(editor, pos)
  return { isCut: starts > (editor.storage.pagination?.paused ? 1 : 0) }
}

const LOOKS: Record<string, Look> = {
  bulletList: cut,
  orderedList: cut,
  taskList: cut,
  blockquote: cut,
  table: (editor, node, pos) => ({
    fitted: fittedWidths(editor, node, pos),
    narrowed: shownWidths(editor.view, pos) ?? undefined,
  }),
  tableRow: (editor, node, pos) => ({ height: uprightHeight(editor, node, pos) }),
  image: (editor, node, pos) => ({ spot: seenSpot(editor, node, pos) }),
}

export function seenDocument(editor: Editor): DocumentJson {
  const json = editor.getJSON() as DocumentJson
  const rivals = rivalBlocks(editor)
  const look = (parent: PmNode, own: NodeJson, start: number) =>
    parent.forEach((node, offset, i) => {
      const pos = start + offset
      const seen = rivals.has(pos) ? { isRival: true } : LOOKS[node.type.name]?.(editor, node, pos)
      if (seen && Object.values(seen).some(Boolean)) own.content![i].seen = seen
      if (!node.isLeaf) look(node, own.content![i], pos + 1)
    })
  look(editor.state.doc, json, 0)
  return json
}
