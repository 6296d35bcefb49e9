// The document's settings as the screen shows them. They live in the shared state; this is the copy last read.

import { type RefObject, useEffect, useMemo, useRef, useState } from 'react'
import type * as Y from 'yjs'
import { type DocLayout, readLayout } from '../../editor/pageLayout'

export interface DocumentLayout {
  layout: DocLayout
  /** With what a menu shows for trying. */
  shown: DocLayout
  /** For what runs later: always the latest. */
  latest: RefObject<DocLayout>
  preview: (design: Partial<DocLayout> | null) => void
}

export function useDocumentLayout(ydoc: Y.Doc): DocumentLayout {
  const [layout, setLayout] = useState(() => readLayout(ydoc))
  const [tried, preview] = useState<Partial<DocLayout> | null>(null)
  const shown = useMemo(() => (tried ? { ...layout, ...tried } : layout), [layout, tried])
  const latest = useRef(shown)
  latest.current = shown
  useEffect(() => {
    const settings = ydoc.getMap('settings')
    const read = () => setLayout(readLayout(ydoc))
    read() // what arrived since the first reading
    settings.observe(read)
    return () => settings.unobserve(read)
  }, [ydoc])
  return { layout, shown, latest, preview }
}
