// The edits of each page: the same list as long as nothing on the page changes, so that it is not drawn anew.

import { useCallback, useMemo, useRef } from 'react'
import type { Edits, PdfEdit, TextEdit } from '../../pdf'

const NO_EDITS: readonly PdfEdit[] = []

const isSame = (a: readonly PdfEdit[], b: readonly PdfEdit[]) =>
  a.length === b.length && a.every((edit, i) => edit === b[i])

interface PageEdits {
  editsOf: (index: number) => readonly PdfEdit[]
  values: readonly TextEdit[] // of a form's fields, on all pages
}

/** `null` while the pages that the edits belong to are being loaded: those still shown keep theirs. */
export function usePageEdits(current: Edits | null): PageEdits {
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
  const editsOf = useCallback(
    (index: number) => {
      const edits = byPage.get(index) ?? NO_EDITS
      const before = stable.current.get(index)
      if (before && isSame(before, edits)) return before
      stable.current.set(index, edits)
      return edits
    },
    [byPage],
  )
  const lastValues = useRef<readonly TextEdit[]>([])
  const values = useMemo(() => {
    const all = [...(edits?.values() ?? [])].flatMap(edit =>
      edit.kind === 'text' && edit.field !== undefined ? edit : [],
    )
    if (!isSame(lastValues.current, all)) lastValues.current = all
    return lastValues.current
  }, [edits])
  return { editsOf, values }
}
