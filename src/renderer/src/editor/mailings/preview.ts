// The merge preview: the document as one recipient would get it, on this screen only.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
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
  /** The document that `texts` was worked out for. */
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

/** What the merge node at a position shows in the preview; null without one. */
export function previewedText(editor: Editor, pos: number | undefined): string | null {
  const storage = editor.storage.mergeField
  const { doc } = editor.state
  if (!storage.preview || !storage.previewTexts || pos === undefined) return null
  if (storage.doc !== doc) {
    // Each field depends on those before it, so they are worked out together.
    const { records, index, match } = storage.preview
    const texts = storage.previewTexts(doc.toJSON() as DocumentJson, records, index, match)
    storage.texts = new Map()
    let next = 0
    doc.descendants((node, at) => {
      if (isMergeNode(node.type.name)) storage.texts.set(at, texts[next++] ?? '')
    })
    storage.doc = doc
  }
  return storage.texts.get(pos) ?? null
}
