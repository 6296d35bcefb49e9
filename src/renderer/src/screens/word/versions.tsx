// Versions of a text document: shown as a page, and put back into the open document.

import type { Editor } from '@tiptap/core'
import { generateHTML } from '@tiptap/core'
import { yXmlFragmentToProsemirrorJSON } from '@tiptap/y-tiptap'
import { useLayoutEffect, useMemo, useRef } from 'react'
import type * as Y from 'yjs'
import { documentExtensions } from '../../editor/live/extensions'
import { containerIsRtl } from '../../editor/paragraph'

const textOf = (version: Y.Doc) => yXmlFragmentToProsemirrorJSON(version.getXmlFragment('default'))

export function VersionPreview({ version }: { version: Y.Doc }) {
  const html = useMemo(() => generateHTML(textOf(version), documentExtensions()), [version])
  const page = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the elements are made anew with the text
  useLayoutEffect(() => {
    // An open editor gives these their direction as it draws them.
    for (const element of page.current!.querySelectorAll('ul, ol, blockquote, table'))
      element.classList.add(containerIsRtl(element.textContent) ? 'container-rtl' : 'container-ltr')
  }, [html])
  return <div className="doc-content" ref={page} dangerouslySetInnerHTML={{ __html: html }} />
}

/** One ordinary edit: it can be undone, and tracking and protection apply. False when it was refused. */
export function restoreVersion(editor: Editor, version: Y.Doc): boolean {
  const { state, view } = editor
  const doc = state.schema.nodeFromJSON(textOf(version))
  if (doc.content.eq(state.doc.content)) return true
  view.dispatch(state.tr.replaceWith(0, state.doc.content.size, doc.content))
  return editor.state.doc !== state.doc
}
