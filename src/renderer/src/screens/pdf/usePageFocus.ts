// The keyboard's place among the pages.

import { type RefObject, useEffect, useRef } from 'react'
import { type PdfMode, type PdfSnap, pageStop } from '../../pdf'
import { useWindowEvent } from './useWindowEvent'

export function usePageFocus(workspace: RefObject<HTMLElement | null>, mode: PdfMode, cur: PdfSnap): void {
  const toPage = useRef(() => pageStop(workspace.current)?.focus({ preventScroll: true })).current

  // Enter puts there what waits.
  useEffect(() => {
    if (mode === 'add-text' || mode === 'place') toPage()
  }, [mode, toPage])

  // What had the focus may be gone with the last step.
  const wasHere = useRef(false)
  useWindowEvent('focusin', ({ target }) => {
    wasHere.current = !!workspace.current?.contains(target as Node)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: after each step
  useEffect(() => {
    if (wasHere.current && document.activeElement === document.body) toPage()
  }, [cur, toPage])
}
