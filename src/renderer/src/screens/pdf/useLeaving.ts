// Leaving the PDF: what is unsaved is asked for, by the screen's own button here, by the window's through the host.

import { type RefObject, useEffect } from 'react'
import type { KeptWork, PdfHistory } from '../../pdf'
import type { Dialogs } from '../../ui'
import type { SavedState } from './useSavedState'

interface LeavingOptions {
  latest: RefObject<PdfHistory>
  saved: SavedState
  kept: KeptWork
  confirm: Dialogs['confirm']
  onClose: () => void
}

/** Answers how to leave. */
export function useLeaving({ latest, saved, kept, confirm, onClose }: LeavingOptions): () => Promise<void> {
  const { has } = saved
  useEffect(() => {
    const onLeave = (event: BeforeUnloadEvent) => {
      const field = document.activeElement
      if (field instanceof HTMLElement && field.matches('.pdf-text-editor')) field.blur() // what was typed counts
      if (!kept.isHandedOver && !has(latest.current.cur)) event.preventDefault()
    }
    window.addEventListener('beforeunload', onLeave)
    return () => window.removeEventListener('beforeunload', onLeave)
  }, [latest, has, kept])

  return async () => {
    const mayLeave =
      has(latest.current.cur) ||
      (await confirm('الخروج بدون حفظ؟', 'تعديلاتك على ملف PDF لم تُحفظ بعد، وستضيع عند الخروج.', {
        submit: 'خروج بدون حفظ',
        danger: true,
      }))
    if (!mayLeave) return
    kept.end(true)
    onClose()
  }
}
