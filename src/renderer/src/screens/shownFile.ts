// The PDF on view in a window. It is there again after the page was loaded anew. One that another window shows comes to
// the front there.

import { useCallback, useEffect, useState } from 'react'
import { bridge } from '../../../bridge'
import type { PdfFile } from './registry'

interface ShownFile {
  file: PdfFile
  n: number // the time it was opened: the same file twice gives two screens
}

const HANDED_OVER = 'pagora.handedOver'

/** Undefined until it is known whether one comes back. */
export function useShownFile(): [ShownFile | null | undefined, (file: PdfFile | null) => Promise<void>] {
  const [shown, setShown] = useState<ShownFile | null | undefined>(() =>
    sessionStorage.getItem(HANDED_OVER) ? undefined : null,
  )
  const show = useCallback(async (file: PdfFile | null) => {
    if (file?.path && (await bridge?.bringFileToFront(file.path))) return
    setShown(file && { file, n: Date.now() })
  }, [])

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
