// A message with a button that belongs to one state of the PDF: it goes once another one follows.

import { useCallback, useEffect, useRef } from 'react'
import type { PdfSnap } from '../../pdf'
import type { ShowToast, ToastAction } from '../../ui'

export type StepToast = (snap: PdfSnap, text: string, action: ToastAction) => void

export function useStepToast(cur: PdfSnap, toast: ShowToast): StepToast {
  const told = useRef<PdfSnap>(undefined)
  useEffect(() => {
    if (told.current && told.current !== cur) toast('')
    if (told.current !== cur) told.current = undefined
  }, [cur, toast])
  return useCallback(
    (snap, text, action) => {
      told.current = snap
      toast(text, action)
    },
    [toast],
  )
}
