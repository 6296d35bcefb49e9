// The keyboard's place among the pages and their thumbnails.

import { type RefObject, useEffect, useRef } from 'react'
import { type PdfMode, type PdfSnap, pageStop } from '../../pdf'
import { useWindowEvent } from './useWindowEvent'

/** `version` is that of the shown bytes: with new ones come new pages. */
export function usePageFocus(
  workspace: RefObject<HTMLElement | null>,
  mode: PdfMode,
  cur: PdfSnap,
  version: number | undefined,
): void {
  // Enter puts there what waits.
  useEffect(() => {
    if (mode === 'add-text' || mode === 'place') pageStop(workspace.current)?.focus({ preventScroll: true })
  }, [workspace, mode])

  // What had the focus may be gone with the last step.
  const region = useRef<Element | null>(null)
  useWindowEvent('focusin', ({ target }) => {
    region.current = (target as Element).closest('[data-region]')
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: after each step
  useEffect(() => {
    if (document.activeElement !== document.body) return
    region.current?.querySelector<HTMLElement>('[tabindex="0"]')?.focus({ preventScroll: true })
  }, [cur, version])
}
