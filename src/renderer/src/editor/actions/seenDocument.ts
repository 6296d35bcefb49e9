// The open document with what only the page knows of its tables, pictures and lines, on the nodes themselves.

import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { seenSpot } from '../pageLayout'
import { rivalBlocks } from '../review'
import type { DocumentJson, NodeJson, SeenNode } from '../schema'
import { fittedWidths, shownWidths, uprightHeight } from '../table'

type Look = (editor: Editor, node: PmNode, pos: number) => SeenNode

const LOOKS: Record<string, Look> = {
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
