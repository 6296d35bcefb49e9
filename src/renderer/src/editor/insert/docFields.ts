// Document fields in an editor: the facts they show, and their view.
import type { Editor } from '@tiptap/core'
import { pagesOf } from '../positions/pages'
import { DocField } from '../schema'
import { liveView } from './liveView'
import { type FieldKind, formatDate } from './model/fields'

/** What title, author and file-name fields show. */
export interface DocFieldMeta {
  title: string
  author: string
  fileName: string
}

declare module '@tiptap/core' {
  interface Storage {
    docField: { meta: DocFieldMeta }
  }
}

const NO_META: DocFieldMeta = { title: '', author: '', fileName: '' }

const TEXTS: Record<FieldKind, (editor: Editor, format: string) => string> = {
  date: (_editor, format) => formatDate(format),
  title: editor => metaOf(editor).title,
  author: editor => metaOf(editor).author,
  pages: editor => String(pagesOf(editor)?.pages ?? 1),
  words: editor => String(wordCount(editor)),
  fileName: editor => metaOf(editor).fileName || metaOf(editor).title,
}

export function metaOf(editor: Editor): DocFieldMeta {
  return editor.storage.docField?.meta ?? NO_META
}

/** Shows at the editor's next transaction. */
export function setDocMeta(editor: Editor, meta: Partial<DocFieldMeta>): void {
  Object.assign(editor.storage.docField.meta, meta)
}

export function fieldText(editor: Editor, kind: string, format: string): string {
  return Object.hasOwn(TEXTS, kind) ? TEXTS[kind as FieldKind](editor, format) : ''
}

let counted: { doc: unknown; words: number } | undefined

/** Counting reads the whole text: once for each state of the document, however many fields show it. */
function wordCount(editor: Editor): number {
  const { doc } = editor.state
  if (counted?.doc !== doc) {
    const counter = (editor.storage as { characterCount?: { words: () => number } }).characterCount
    counted = { doc, words: counter?.words() ?? 0 }
  }
  return counted.words
}

export const LiveDocField = DocField.extend({
  addStorage: () => ({ meta: { ...NO_META } }),
  addNodeView:
    () =>
    ({ editor, node }) =>
      liveView(editor, 'doc-field', () => fieldText(editor, node.attrs.kind, node.attrs.format)),
})
