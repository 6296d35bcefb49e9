// Document fields in an editor: the facts they show, and their view.
import type { Editor } from '@tiptap/core'
import { numberedAt } from '../positions/pages'
import { DocField } from '../schema'
import { countWords } from '../text/model/wordCount'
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

/**
 * Stands in for editors without docField storage. They all share this one object, so nothing may
 * write to it.
 */
const NO_META: DocFieldMeta = { title: '', author: '', fileName: '' }

const TEXTS: Record<FieldKind, (editor: Editor, format: string, pos: () => number) => string> = {
  date: (_editor, format) => formatDate(format),
  title: editor => metaOf(editor).title,
  author: editor => metaOf(editor).author,
  pages: (editor, _format, pos) => String(numberedAt(editor, pos()).count),
  words: editor => String(countWords(editor.state.doc)),
  // An empty name counts as none: with fileName '' and title 'Report', the field shows 'Report'.
  fileName: editor => metaOf(editor).fileName || metaOf(editor).title,
}

export function metaOf(editor: Editor): DocFieldMeta {
  return editor.storage.docField?.meta ?? NO_META
}

/** Shows at the editor's next transaction. */
export function setDocMeta(editor: Editor, meta: Partial<DocFieldMeta>): void {
  // Writes into the stored object and dispatches nothing. Keys left out keep their values, and the
  // storage of LiveDocField must be there.
  Object.assign(editor.storage.docField.meta, meta)
}

/** `pos` is asked only where it matters. */
export function fieldText(editor: Editor, kind: string, format: string, pos: () => number): string {
  // Own keys only, since a kind such as 'toString' would otherwise find a function that every
  // object inherits.
  return Object.hasOwn(TEXTS, kind) ? TEXTS[kind as FieldKind](editor, format, pos) : ''
}

export const LiveDocField = DocField.extend({
  // A copy for each editor, because setDocMeta changes it in place.
  addStorage: () => ({ meta: { ...NO_META } }),
  // liveView calls the reader again after every transaction, so `getPos` is asked anew and the
  // place is never a stale one.
  addNodeView:
    () =>
    ({ editor, node, getPos }) =>
      liveView(editor, 'doc-field', () =>
        fieldText(editor, node.attrs.kind, node.attrs.format, () => getPos() ?? 0),
      ),
})
