// A document's cover page: finding it by its mark, changing it and taking it away.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { Selection, type Transaction } from '@tiptap/pm/state'
import { placesOf } from '../positions/objectPositions'
import { asOneStep } from '../undo/steps'
import { COVER_MARK, coverPageNodes, distancesFor } from './designs'

const isEmptyParagraph = (node: PmNode) => node.type.name === 'paragraph' && !node.childCount

const beginsPage = (node: PmNode, pos: number) =>
  node.type.name === 'pageBreak' ||
  (node.type.name === 'sectionBreak' && node.attrs.kind !== 'continuous') ||
  (pos > 0 && !!node.attrs.pageBreakBefore)

function hasPageBefore(doc: PmNode, end: number): boolean {
  let found = false
  doc.nodesBetween(0, end, (node, pos) => {
    found ||= beginsPage(node, pos)
    return !found && !node.isTextblock
  })
  return found
}

/**
 * Where the cover ends; 0 without one. It reaches to the block that holds its mark, and over its page break only when
 * nothing is written in between. A mark on a later page makes no cover: the pages before it are the user's.
 */
export function coverEnd(doc: PmNode): number {
  const mark = placesOf(doc, 'bookmark').find(({ node }) => node.attrs.name === COVER_MARK)
  if (!mark || hasPageBefore(doc, mark.pos)) return 0
  if (mark.node.marks.some(({ type }) => type.name === 'deletion')) return 0 // removed with tracking on
  const end = doc.resolve(mark.pos).after(1)
  let next = end
  while (doc.nodeAt(next) && isEmptyParagraph(doc.nodeAt(next)!)) next += 2
  return doc.nodeAt(next)?.type.name === 'pageBreak' ? next + 1 : end
}

function replaceCover(editor: Editor, blocks: PmNode[]): void {
  const { doc, tr, schema } = editor.state
  const end = coverEnd(doc)
  const body = doc.content.cut(end)
  const hasBody = body.childCount > 1 || (body.childCount === 1 && !isEmptyParagraph(body.child(0)))
  tr.replaceWith(0, end, body.childCount ? blocks : [...blocks, schema.nodes.paragraph.create()])
  if (!hasBody) tr.setSelection(Selection.atEnd(tr.doc))
  asOneStep(editor, () => editor.view.dispatch(tr))
}

/** `height` is that of the text on a page. */
export function insertCover(editor: Editor, id: string, height: number): void {
  replaceCover(
    editor,
    coverPageNodes(id, height).map(node => editor.schema.nodeFromJSON(node)),
  )
}

/** Where the text on a page gets another height, the cover is fitted to it as if it were inserted now. */
export function fitCover(tr: Transaction, was: number, is: number): Transaction {
  const end = was === is ? 0 : coverEnd(tr.doc)
  const lines: { pos: number; node: PmNode }[] = []
  tr.doc.forEach((node, pos) => void (pos < end && node.isTextblock && lines.push({ pos, node })))
  const made = distancesFor(
    lines.map(({ node: { attrs } }) => [attrs.spaceBefore, attrs.spaceAfter]),
    was,
    is,
  )
  lines.forEach(({ pos }, i) => {
    const [before, after] = made?.[i] ?? []
    if (made) tr.setNodeAttribute(pos, 'spaceBefore', before).setNodeAttribute(pos, 'spaceAfter', after)
  })
  return tr
}

export function removeCover(editor: Editor): void {
  if (coverEnd(editor.state.doc)) replaceCover(editor, [])
}
