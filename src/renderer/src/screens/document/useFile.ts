// The file of the open document, as the screen's commands save it and the title bar shows it.

import { useMemo, useRef, useSyncExternalStore } from 'react'
import { fileKind, newFileId } from '../../lib/apps'
import type { DocStore } from '../../lib/docStore'
import { type LinkedFile, titleOfFile } from '../../lib/fileLinks'
import { holdState } from '../../lib/heldState'
import { filedState, noteFiled } from '../../lib/localCopy'
import { carriedIn } from '../../office'
import type { Dialogs } from '../../ui'
import { DocumentFile } from '../../ui/documentFile'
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

/**
 * The object lives as long as `document`, `store`, `docId`, `dialogs` and `toast` keep their
 * identity; a caller that passes a fresh `toast` with each render gets a new `DocumentFile` each
 * time.
 */
export function useDocumentFile(options: FileOptions): DocumentFile {
  const { document, store, docId, dialogs, toast } = options
  // The title goes through a ref because it is not among the memo's dependencies: a rename is seen
  // by the next `title()` call and does not rebuild the object.
  const title = useRef(options.title)
  title.current = options.title
  return useMemo(() => {
    const { beginSaving } = document
    // A function, not a value: the state is read when the file object asks, not when the memo ran.
    const edited = () => document.getState().edited
    const hasOriginal = () => !!carriedIn(document.ydoc)
    return new DocumentFile({
      ...{ store, docId, dialogs, toast, beginSaving, edited, hasOriginal },
      title: () => title.current,
      holdState: () => holdState(document.ydoc),
      noteFiled: filed => noteFiled(store.session.user.id, docId, filed).catch(report),
      leaveIn: file => leaveIn(file, store, docId).catch(report),
    })
  }, [document, store, docId, dialogs, toast])
}

/**
 * The subscription is there only to render again when the snapshot of `store.links` changes; its
 * value is dropped and the link is read from the store afterwards.
 */
export function useLinkedFile(store: DocStore, docId: string): LinkedFile | null {
  useSyncExternalStore(store.subscribe, store.links)
  return store.fileOf(docId)
}

/**
 * Ends the chains of `noteFiled` and `leaveIn`: a failure is logged and their promises still
 * resolve, so whoever awaits them goes on.
 */
const report = (error: unknown) => console.error('[filed state]', error)

/** A file that the document has left leads to a copy from then on: how it was there, with what the file cannot keep. */
async function leaveIn(file: LinkedFile, store: DocStore, docId: string): Promise<void> {
  const userId = store.session.user.id
  const entry = store.get(docId)
  const filed = await filedState(userId, docId)
  // The noted state can stand for the file only while both carry the same `sign`. On a mismatch,
  // or without an entry or a noted state, no copy is made.
  if (!entry || !filed || filed.sign !== file.sign) return
  const id = newFileId(fileKind(docId))
  // The content is written first and the entry added last, so a failure on the way leaves no entry
  // in the store that leads to a missing copy.
  await makeLocalCopy(userId, id, filed.state)
  await noteFiled(userId, id, filed)
  await store.addFiled({ ...entry, id, title: titleOfFile(file.path) }, { ...file, behind: undefined })
}
