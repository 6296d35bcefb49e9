// Which state of the PDF the disk has.

import { useCallback, useRef, useState } from 'react'
import type { PdfSnap } from '../../pdf'

/** `start` is null for what was never saved. */
export function useSavedState(cur: PdfSnap, start: () => PdfSnap | null) {
  const [saved, setSaved] = useState(start)
  const [isSaving, setSaving] = useState(false)
  const latest = useRef(saved)
  const markSaved = useCallback((snap: PdfSnap) => {
    latest.current = snap
    setSaved(snap)
  }, [])
  const has = useCallback((snap: PdfSnap) => snap === latest.current, [])
  return { isUnsaved: cur !== saved, isSaving, setSaving, markSaved, has }
}

export type SavedState = ReturnType<typeof useSavedState>
