// The file of the open document, as the screen's commands save it and the title bar shows it.

import { useEffect, useMemo, useRef, useSyncExternalStore } from 'react'
import { fileKind, newFileId } from '../../lib/apps'
import type { DocStore } from '../../lib/docStore'
import { type LinkedFile, titleOfFile } from '../../lib/fileLinks'
import { carriedIn } from '../../office'
import type { Dialogs } from '../../ui'
import { DocumentFile } from '../../ui/documentFile'
import { writeLocalCopy } from './localWriter'
import type { OpenedDocument } from './openDocument'

interface FileOptions {
  document: OpenedDocument
  store: DocStore
  docId: string
  title: string
  dialogs: Dialogs
  toast: (text: string) => void
}

export function useDocumentFile(options: FileOptions): DocumentFile {
  const { document, store, docId, dialogs, toast } = options
  const title = useRef(options.title)
  title.current = options.title
  useEffect(() => {
    if (store.fileOf(docId)?.lost) document.holdFiled()
  }, [document, store, docId])
  return useMemo(() => {
    const { beginSaving } = document
    const edited = () => document.getState().edited
    const hasOriginal = () => !!carriedIn(document.ydoc)
    return new DocumentFile({
      ...{ store, docId, dialogs, toast, beginSaving, edited, hasOriginal },
      title: () => title.current,
      holdFiled: () => document.holdFiled(),
      filedState: () => document.filedState(),
      leaveIn: (file, state) =>
        leaveIn(file, state, store, docId).catch(error => console.error('[left file]', error)),
    })
  }, [document, store, docId, dialogs, toast])
}

export function useLinkedFile(store: DocStore, docId: string): LinkedFile | null {
  useSyncExternalStore(store.subscribe, store.links)
  return store.fileOf(docId)
}

/** A file that the document has left leads to a copy from then on: how it was there, with what the file cannot keep. */
async function leaveIn(file: LinkedFile, state: Uint8Array, store: DocStore, docId: string): Promise<void> {
  const entry = store.get(docId)
  if (!entry) return
  const id = newFileId(fileKind(docId))
  await writeLocalCopy(store.session.user.id, id, state, true)
  // What was changed here since is not in the copy.
  const behind = file.behind === 'here' ? undefined : file.behind
  await store.addFiled({ ...entry, id, title: titleOfFile(file.path) }, { ...file, behind })
}
