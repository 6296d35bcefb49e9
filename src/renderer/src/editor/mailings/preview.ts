// The merge preview: the document as one recipient would get it, on this screen only.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { ARABIC, lettersOf, ownSide } from '../paragraph'
import { pagesOf } from '../positions/pages'
import type { DocumentJson } from '../schema'
import type { FieldMatch, RecipientRecord } from './model/addressBlock'
import { isMergeNode } from './model/mergeNodes'

export interface MergePreview {
  /** The recipients that the merge would go to, in order. */
  records: RecipientRecord[]
  index: number
  match: FieldMatch
}

/** One text for each merge node in document order, as a merged copy that starts at the recipient would have it. */
export type PreviewTexts = (
  doc: DocumentJson,
  records: RecipientRecord[],
  index: number,
  match: FieldMatch,
) => string[]

export interface MergeStorage {
  preview: MergePreview | null
  texts: Map<number, string>
  looks: DecorationSet
  /** The document that `texts` and `looks` were worked out for. */
  doc: PmNode | null
  /** Works the texts out; without it the nodes show their labels in the preview too. */
  previewTexts: PreviewTexts | null
}

declare module '@tiptap/core' {
  interface Storage {
    mergeField: MergeStorage
  }
}

/** Starts, moves or ends (null) the preview. It is no change of the document and no undo step. */
export function setMergePreview(editor: Editor, preview: MergePreview | null): void {
  const storage = editor.storage.mergeField
  storage.preview = preview
  storage.doc = null
  editor.view.dispatch(editor.state.tr.setMeta('mergePreview', true).setMeta('addToHistory', false))
  pagesOf(editor)?.refresh()
}

/** Null without a preview. */
function previewed(editor: Editor): MergeStorage | null {
  const storage = editor.storage.mergeField
  const { doc } = editor.state
  if (!storage.preview || !storage.previewTexts) return null
  if (storage.doc === doc) return storage
  // Each field depends on those before it, so they are worked out together.
  const { records, index, match } = storage.preview
  const texts = storage.previewTexts(doc.toJSON() as DocumentJson, records, index, match)
  storage.texts = new Map()
  const lines = new Map<number, string>()
  let next = 0
  doc.descendants((node, at) => {
    if (!isMergeNode(node.type.name)) return
    const text = texts[next++] ?? ''
    storage.texts.set(at, text)
    const start = doc.resolve(at).before()
    lines.set(start, (lines.get(start) ?? '') + text)
  })
  storage.looks = looksOf(doc, lines)
  storage.doc = doc
  return storage
}

/**
 * A paragraph of fields alone runs like what they show, and the lines of a row are as high as Arabic ones beside them, as
 * they will be in the merged copy.
 */
function looksOf(doc: PmNode, lines: ReadonlyMap<number, string>): DecorationSet {
  const decorations: Decoration[] = []
  const arabicRows = new Map<number, PmNode>()
  for (const [at, text] of lines) {
    const paragraph = doc.nodeAt(at)!
    const $at = doc.resolve(at)
    for (let depth = ARABIC.test(text) ? $at.depth : 0; depth > 0; depth--)
      if ($at.node(depth).type.spec.tableRole === 'row') arabicRows.set($at.before(depth), $at.node(depth))
    const side = ownSide(paragraph.attrs.dir, lettersOf(paragraph)) ? null : ownSide(null, text)
    const look = { class: `previews-${side}`, style: `direction: ${side}` }
    if (side) decorations.push(Decoration.node(at, at + paragraph.nodeSize, look))
  }
  for (const [at, row] of arabicRows)
    decorations.push(Decoration.node(at, at + row.nodeSize, { 'data-holds-arabic': '' }))
  return DecorationSet.create(doc, decorations)
}

/** What the merge node at a position shows in the preview; null without one. */
export const previewedText = (editor: Editor, pos: number | undefined): string | null =>
  pos === undefined ? null : (previewed(editor)?.texts.get(pos) ?? null)

export const previewLooks = (editor: Editor): DecorationSet | undefined => previewed(editor)?.looks
