// Versions of a text document: shown as a page, and put back into the open document.

import type { Editor } from '@tiptap/core'
import { Extension, generateHTML } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { ySyncPluginKey, yXmlFragmentToProsemirrorJSON } from '@tiptap/y-tiptap'
import { useEffect, useMemo } from 'react'
import type * as Y from 'yjs'
import { documentExtensions } from '../../editor/live/extensions'
import { withDirections } from '../../editor/paragraph'
import type { DocumentJson } from '../../editor/schema'
import { TRACK_SKIP } from '../../editor/schema/trackSkip'
import { tr } from '../../i18n'
import { announceRestore, tellInterrupted, type VersionName, watchRestores } from '../../lib/restoring'
import { BEFORE_RESTORING, nameOf } from '../../lib/versionNames'
import type { ShowToast } from '../../ui'

const textOf = (version: Y.Doc) => yXmlFragmentToProsemirrorJSON(version.getXmlFragment('default'))

/** The editor finds the side of a quotation anew each time; here it is written down. */
const QuoteDirection = Extension.create({
  name: 'quoteDirection',
  addGlobalAttributes: () => [{ types: ['blockquote'], attributes: { dir: { default: null } } }],
})

export function VersionPreview({ version }: { version: Y.Doc }) {
  const html = useMemo(
    () =>
      generateHTML(withDirections(textOf(version) as DocumentJson), [
        ...documentExtensions(),
        QuoteDirection,
      ]).replace(/(?<!-)line-height: ([\d.]+)/g, '$&; --line-factor: $1'),
    [version],
  )
  return <div className="doc-content" dangerouslySetInnerHTML={{ __html: html }} />
}

/**
 * One ordinary edit: it can be undone, and protection applies. It is not tracked, or both texts would stand there, unless
 * the document allows tracked changes alone. False when it was refused.
 */
function replaceText(editor: Editor, doc: PmNode, version: VersionName): boolean {
  const { state, view, storage } = editor
  if (doc.content.eq(state.doc.content)) return true
  const change = state.tr.replaceWith(0, state.doc.content.size, doc.content)
  if (storage.editProtection.mode !== 'tracked') change.setMeta(TRACK_SKIP, true)
  const isAllowed = state.applyTransaction(change).transactions.length > 0
  const sync = ySyncPluginKey.getState(state)
  if (isAllowed && sync) announceRestore(sync.doc, version)
  if (isAllowed) view.dispatch(change)
  return isAllowed
}

export const restoreVersion = (editor: Editor, version: Y.Doc, name: VersionName): boolean =>
  replaceText(editor, editor.schema.nodeFromJSON(textOf(version)), name)

/**
 * When another device goes back to a version: what is typed on would land in a text that nobody has seen, so a card takes
 * it. The text as it was here can be had back, with these words.
 */
export function useRestoreNotice(editor: Editor | null, ydoc: Y.Doc, toast: ShowToast): void {
  useEffect(() => {
    if (!editor) return
    return watchRestores(ydoc, version => {
      const { doc, selection } = editor.state
      const interrupted = {
        message: tr(`أُعيد المستند على جهاز آخر إلى النسخة «${nameOf(version)}».`),
        isInDocument: (target: Element) => editor.view.dom.contains(target),
        goBack: (words: string) => {
          replaceText(editor, doc, { label: BEFORE_RESTORING, createdAt: Date.now() })
          editor.chain().setTextSelection(selection).focus().run()
          for (const [i, line] of words.split('\n').entries()) {
            if (i) editor.commands.enter()
            if (line) editor.view.dispatch(editor.state.tr.insertText(line))
          }
        },
      }
      tellInterrupted(ydoc, interrupted, toast)
    })
  }, [editor, ydoc, toast])
}
