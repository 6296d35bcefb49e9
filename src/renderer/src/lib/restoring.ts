// Going back to a version, for all devices. The others are told just before the document changes under their hands, so
// that each can show what happened and offer what stood there.

import * as Y from 'yjs'

const RECORD = 'restored'

export interface Restoring {
  /** The version's name as it is stored, and when it was made. */
  version: VersionName
  by: number
  /** The clock at which the change itself begins. */
  start: number
}

export interface VersionName {
  /** Null for an automatic version. */
  label: string | null
  createdAt: number
}

const records = (ydoc: Y.Doc) => ydoc.getMap<Restoring>(RECORD)

/** Called right before the document is replaced. */
export function announceRestore(ydoc: Y.Doc, { label, createdAt }: VersionName): void {
  const by = ydoc.clientID
  ydoc.transact(change => {
    const start = (change.beforeState.get(by) ?? 0) + 1 // this record is one item
    records(ydoc).set('last', { version: { label, createdAt }, by, start })
  }, RECORD)
}

/** Whether a change is the going back itself. */
export function isRestore({ doc, beforeState }: Y.Transaction): boolean {
  const last = records(doc).get('last')
  return !!last && beforeState.get(last.by) === last.start && Y.getState(doc.store, last.by) > last.start
}

/** Told when another device is about to go back to a version. Answers the function that stops it. */
export function watchRestores(ydoc: Y.Doc, tell: (version: VersionName) => void): () => void {
  const map = records(ydoc)
  const look = (_event: unknown, { local }: Y.Transaction) => {
    const version = map.get('last')?.version
    if (!local && version) tell(version)
  }
  map.observe(look)
  return () => map.unobserve(look)
}
