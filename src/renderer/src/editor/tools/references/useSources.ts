// The sources of a document, as they stand on every device.

import { useCallback, useSyncExternalStore } from 'react'
import type * as Y from 'yjs'
import { type CitationSource, observeSources, readSources } from '../../references'

export function useSources(ydoc: Y.Doc): readonly CitationSource[] {
  const subscribe = useCallback((listener: () => void) => observeSources(ydoc, listener), [ydoc])
  return useSyncExternalStore(subscribe, () => readSources(ydoc))
}
