// The document's name: what stands in the name box, in the window's title and in the account's list.

import { useCallback, useEffect, useState, useSyncExternalStore } from 'react'
import { APP_NAMES, currentApp } from '../../lib/apps'
import type { DocStore } from '../../lib/docStore'
import { shownTitle } from '../../lib/fileWords'

export interface DocumentName {
  /** As shown, also while it is being typed. */
  title: string
  type: (text: string) => void
  /** Typing is over: the account takes the name. An empty one becomes the untitled name. */
  keep: () => void
  rename: (title: string) => void
}

/** `withApp`: the window's title names the app after the document. */
export function useDocumentName(store: DocStore, docId: string, withApp = false): DocumentName {
  const stored = useSyncExternalStore(store.subscribe, () => {
    const doc = store.get(docId)
    return doc ? shownTitle(doc) : ''
  })
  const [typed, setTyped] = useState<string | null>(null)
  const title = typed ?? stored

  useEffect(() => {
    const app = APP_NAMES[currentApp]
    document.title = title && withApp ? `${title} - ${app}` : title || app
  }, [title, withApp])
  useEffect(
    () => () => {
      document.title = APP_NAMES[currentApp]
    },
    [],
  )

  const rename = useCallback((next: string) => store.rename(docId, next), [store, docId])
  const keep = () => {
    if (typed !== null && typed.trim() !== stored) rename(typed)
    setTyped(null)
  }
  return { title, type: setTyped, keep, rename }
}
