// The edits of each page: the same list as long as nothing on the page changes, so that it is not drawn anew.

import { useCallback, useMemo, useRef } from 'react'
import type { Edits, PdfEdit } from '../../pdf'

const NO_EDITS: readonly PdfEdit[] = []

/** None at all for `null`: the pages shown are not those that the edits belong to. */
export function usePageEdits(edits: Edits | null): (index: number) => readonly PdfEdit[] {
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
