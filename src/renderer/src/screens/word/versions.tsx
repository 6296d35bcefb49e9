// Versions of a text document: shown as a page, and put back into the open document.

import type { Editor } from '@tiptap/core'
import { generateHTML } from '@tiptap/core'
import { yXmlFragmentToProsemirrorJSON } from '@tiptap/y-tiptap'
import { useMemo } from 'react'
import type * as Y from 'yjs'
import { QuoteDirection } from '../../editor/formats/webPage'
import { documentExtensions } from '../../editor/live/extensions'
import { withDirections } from '../../editor/paragraph'
import type { DocumentJson } from '../../editor/schema'

const textOf = (version: Y.Doc) => yXmlFragmentToProsemirrorJSON(version.getXmlFragment('default'))

export function VersionPreview({ version }: { version: Y.Doc }) {
  const html = useMemo(
    () =>
      generateHTML(withDirections(textOf(version) as DocumentJson), [
        ...documentExtensions(),
        QuoteDirection,
      ]),
    [version],
  )
  return <div className="doc-content" dangerouslySetInnerHTML={{ __html: html }} />
}

/** One ordinary edit: it can be undone, and tracking and protection apply. False when it was refused. */
export function restoreVersion(editor: Editor, version: Y.Doc): boolean {
  const { state, view } = editor
  const doc = state.schema.nodeFromJSON(textOf(version))
  if (doc.content.eq(state.doc.content)) return true
  view.dispatch(state.tr.replaceWith(0, state.doc.content.size, doc.content))
  return editor.state.doc !== state.doc
}
