// The last things copied or cut in this window, whatever document they came from. Never stored.

import type { Editor } from '@tiptap/core'
import { edit } from '../../actions/edit'
import { CLIPBOARD_TYPE } from '../../insert/clipboard'

export interface ClipboardEntry {
  id: number
  text: string
  html: string
  /** What the document's own clipboard carries beside the markup. */
  json: string
}

export const MAX_CLIPS = 24
const OBJECT = '\ufffc'

let clips: readonly ClipboardEntry[] = []
let lastId = 0
const listeners = new Set<() => void>()

/** Newest first. */
export const readClips = (): readonly ClipboardEntry[] => clips

export function setClips(next: readonly ClipboardEntry[]): void {
  clips = next
  for (const listener of listeners) listener()
}

export function observeClips(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export function recordSelection(editor: Editor): void {
  const { state, view } = editor
  if (state.selection.empty) return
  const slice = state.selection.content()
  const entry = {
    id: ++lastId,
    text: slice.content.textBetween(0, slice.content.size, '\n', OBJECT),
    html: view.serializeForClipboard(slice).dom.innerHTML,
    json: editor.storage.documentClipboard.write(slice, state),
  }
  setClips([entry, ...clips.filter(({ json }) => json !== entry.json)].slice(0, MAX_CLIPS))
}

/** The same way as a paste by key, each entry in a paragraph of its own. */
export function pasteClips(editor: Editor, entries: readonly ClipboardEntry[]): void {
  editor.view.focus()
  edit(editor, () => {
    for (const [index, { html, json }] of entries.entries()) {
      if (index && editor.state.selection.$from.parentOffset > 0) editor.commands.splitBlock()
      const clipboardData = new DataTransfer()
      clipboardData.setData('text/html', html)
      clipboardData.setData(CLIPBOARD_TYPE, json)
      editor.view.pasteHTML(html, new ClipboardEvent('paste', { clipboardData }))
    }
  })
}

/** What a row shows; empty for what has no words. */
export const wordsOf = ({ text }: ClipboardEntry): string => text.replaceAll(OBJECT, '').trim()
