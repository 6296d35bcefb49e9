// The file of the open document, as the screen's commands save it and the title bar shows it.

import { useEffect, useMemo, useRef, useSyncExternalStore } from 'react'
import { fileKind, newFileId } from '../../lib/apps'
import type { DocStore } from '../../lib/docStore'
import { type LinkedFile, titleOfFile } from '../../lib/fileLinks'
import { carriedIn } from '../../office'
import type { Dialogs } from '../../ui'
import { DocumentFile } from '../../ui/documentFile'
import { FiledState } from './filedState'
import { makeLocalCopy } from './localWriter'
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
  const filed = useMemo(() => new FiledState(document, store, docId), [document, store, docId])
  useEffect(() => filed.hold(), [filed])
  return useMemo(() => {
    const { beginSaving } = document
    const edited = () => document.getState().edited
    const hasOriginal = () => !!carriedIn(document.ydoc)
    return new DocumentFile({
      ...{ store, docId, dialogs, toast, beginSaving, edited, hasOriginal },
      title: () => title.current,
      holdFiled: () => filed.hold(),
      filedState: file => filed.in(file),
      leaveIn: (file, state) =>
        leaveIn(file, state, store, docId).catch(error => console.error('[left file]', error)),
    })
  }, [document, store, docId, dialogs, toast, filed])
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
  await makeLocalCopy(store.session.user.id, id, state)
  await store.addFiled({ ...entry, id, title: titleOfFile(file.path) }, { ...file, behind: undefined })
}
