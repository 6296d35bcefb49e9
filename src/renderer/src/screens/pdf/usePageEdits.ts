// The edits of each page: the same list as long as nothing on the page changes, so that it is not drawn anew.

import { useCallback, useMemo, useRef } from 'react'
import type { Edits, PdfEdit } from '../../pdf'

const NO_EDITS: readonly PdfEdit[] = []

/** `null` while the pages that the edits belong to are being loaded: those still shown keep theirs. */
export function usePageEdits(current: Edits | null): (index: number) => readonly PdfEdit[] {
  const last = useRef(current)
  if (current) last.current = current
  const edits = last.current
  const byPage = useMemo(() => {
    const pages = new Map<number, PdfEdit[]>()
    for (const edit of edits?.values() ?? []) {
      const page = pages.get(edit.page)
      if (page) page.push(edit)
      else pages.set(edit.page, [edit])
    }
    return pages
  }, [edits])
  const stable = useRef(new Map<number, readonly PdfEdit[]>())
  return useCallback(
    index => {
      const edits = byPage.get(index) ?? NO_EDITS
      const before = stable.current.get(index)
      if (before?.length === edits.length && before.every((edit, i) => edit === edits[i])) return before
      stable.current.set(index, edits)
      return edits
    },
    [byPage],
  )
}
