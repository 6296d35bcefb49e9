// Versions of a text document: shown as a page, and put back into the open document.

import type { Editor } from '@tiptap/core'
import { Extension, generateHTML } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { ySyncPluginKey, yXmlFragmentToProsemirrorJSON } from '@tiptap/y-tiptap'
import { useEffect, useMemo } from 'react'
import type * as Y from 'yjs'
import { documentExtensions } from '../../editor/live/extensions'
import { withDirections } from '../../editor/paragraph'
import { mappingBetween } from '../../editor/positions'
import type { DocumentJson } from '../../editor/schema'
import { TRACK_SKIP } from '../../editor/schema/trackSkip'
import { historyOf } from '../../editor/undo/history'
import { tr } from '../../i18n'
import {
  announceRestore,
  type ShowNotice,
  tellInterrupted,
  type VersionName,
  watchRestores,
} from '../../lib/restoring'
import { joined, keptChange, type Step, type UndoManager } from '../../lib/undo'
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

/** What a change of others does here, with all that this window puts right in answer to it. */
function stepOf(change: Y.Transaction, manager: UndoManager): () => Step | null {
  const { doc: ydoc } = change
  const parts: ReturnType<typeof keptChange>[] = []
  let step: Step | null = null
  const note = (part: Y.Transaction) => void parts.push(keptChange(part))
  const end = (_ydoc: Y.Doc, changes: readonly Y.Transaction[]) => {
    if (!changes.includes(change)) return
    ydoc.off('afterTransaction', note)
    ydoc.off('afterAllTransactions', end)
    step = manager.othersStep(joined(parts))
  }
  ydoc.on('afterTransaction', note)
  ydoc.on('afterAllTransactions', end)
  return () => step
}

/**
 * When another device goes back to a version: what is typed on would land in a text that nobody has seen, so a card takes
 * it. The text as it was here can be had back, with these words. Answers the function that stops it.
 */
export function watchVersions(editor: Editor, ydoc: Y.Doc, notify: ShowNotice): () => void {
  return watchRestores(ydoc, (version, change) => {
    const { doc, selection } = editor.state
    const manager = historyOf(ydoc)!
    const step = stepOf(change, manager)
    const interrupted = {
      message: tr(`أُعيد المستند على جهاز آخر إلى النسخة «${nameOf(version)}».`),
      isInDocument: (target: Element) => editor.view.dom.contains(target),
      goBack: (words: string) => {
        const restored = step()
        if (!restored) return
        announceRestore(ydoc, { label: BEFORE_RESTORING, createdAt: Date.now() })
        manager.takeBackOthers(restored)
        const { state, view } = editor
        const place = selection.map(state.doc, mappingBetween(doc, state.doc))
        view.dispatch(state.tr.setSelection(place).scrollIntoView())
        view.focus()
        for (const [i, line] of words.split('\n').entries()) {
          if (i) editor.commands.enter()
          if (line) editor.view.dispatch(editor.state.tr.insertText(line))
        }
      },
    }
    tellInterrupted(ydoc, interrupted, notify)
  })
}

export function useRestoreNotice(editor: Editor | null, ydoc: Y.Doc, toast: ShowToast): void {
  useEffect(() => (editor ? watchVersions(editor, ydoc, toast) : undefined), [editor, ydoc, toast])
}
