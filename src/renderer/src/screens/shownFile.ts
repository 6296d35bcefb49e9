// The PDF on view in a window. It is there again after the page was loaded anew.

import { useCallback, useEffect, useState } from 'react'
import type { PdfFile } from './registry'

interface ShownFile {
  file: PdfFile
  n: number // the time it was opened: the same file twice gives two screens
}

const HANDED_OVER = 'pagora.handedOver'

/** Undefined until it is known whether one comes back. */
export function useShownFile(): [ShownFile | null | undefined, (file: PdfFile | null) => void] {
  const [shown, setShown] = useState<ShownFile | null | undefined>(() =>
    sessionStorage.getItem(HANDED_OVER) ? undefined : null,
  )
  const show = useCallback((file: PdfFile | null) => setShown(file && { file, n: Date.now() }), [])

  useEffect(() => {
    if (!sessionStorage.getItem(HANDED_OVER)) return
    import('../pdf')
      .then(({ takeHandedOver }) => takeHandedOver())
      .then(
        lost => show(lost && ({ name: lost.name, data: new Uint8Array(), lost } as PdfFile)),
        error => {
          console.error('[pdf]', error)
          show(null)
        },
      )
  }, [show])
  return [shown, show]
}
