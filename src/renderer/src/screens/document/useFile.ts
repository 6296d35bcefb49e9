// The file of the open document, as the screen's commands save it and the title bar shows it.

import { useMemo, useRef, useSyncExternalStore } from 'react'
import type { DocStore } from '../../lib/docStore'
import type { LinkedFile } from '../../lib/fileLinks'
import { carriedIn } from '../../office'
import type { Dialogs } from '../../ui'
import { DocumentFile } from '../../ui/documentFile'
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
  return useMemo(() => {
    const { beginSaving } = document
    const edited = () => document.getState().edited
    const hasOriginal = () => !!carriedIn(document.ydoc)
    return new DocumentFile({
      ...{ store, docId, dialogs, toast, beginSaving, edited, hasOriginal },
      title: () => title.current,
    })
  }, [document, store, docId, dialogs, toast])
}

export function useLinkedFile(store: DocStore, docId: string): LinkedFile | null {
  useSyncExternalStore(store.subscribe, store.links)
  return store.fileOf(docId)
}
