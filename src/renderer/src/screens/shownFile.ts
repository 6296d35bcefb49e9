// The PDF on view in a window. It is there again after the page was loaded anew. One that another window shows comes to
// the front there.

import { useCallback, useEffect, useState } from 'react'
import { bridge } from '../../../bridge'
import type { LostWork } from '../pdf'
import type { WorkFile } from './pdf/saving'
import type { PdfFile } from './registry'

interface ShownFile {
  file: PdfFile
  n: number // the time it was opened: the same file twice gives two screens
  workId: string // under which its unsaved work is kept
}

interface FileOnView {
  shown: ShownFile | null | undefined // undefined until it is known whether one comes back
  show: (file: PdfFile | null) => Promise<void>
  /** After its screen has failed: with the work that was unsaved, else as the file is now. */
  showAgain: () => Promise<void>
}

const HANDED_OVER = 'pagora.handedOver'

const lostFile = (lost: LostWork): WorkFile => ({ name: lost.name, data: new Uint8Array(), lost })

/** A crash may have left it behind. */
async function lostWorkOn({ path, modified }: PdfFile): Promise<LostWork | null> {
  try {
    const { findLostWork } = await import('../pdf')
    return await findLostWork({ path, modified })
  } catch (error) {
    console.warn('[pdf] unsaved work:', error)
    return null
  }
}

export function useShownFile(): FileOnView {
  const [shown, setShown] = useState<ShownFile | null | undefined>(() =>
    sessionStorage.getItem(HANDED_OVER) ? undefined : null,
  )
  const show = useCallback(async (file: WorkFile | null) => {
    if (file?.path && (await bridge?.bringFileToFront(file.path))) return
    const lost = file?.path && !file.lost ? await lostWorkOn(file) : null
    const opened = lost ? lostFile(lost) : file
    setShown(opened && { file: opened, n: Date.now(), workId: opened.lost?.id ?? crypto.randomUUID() })
  }, [])

  useEffect(() => {
    if (!sessionStorage.getItem(HANDED_OVER)) return
    import('../pdf')
      .then(({ takeHandedOver }) => takeHandedOver())
      .then(
        lost => show(lost && lostFile(lost)),
        error => {
          console.error('[pdf]', error)
          show(null)
        },
      )
  }, [show])

  const showAgain = async () => {
    if (!shown) return
    try {
      const { workLeftUnder } = await import('../pdf')
      const lost = await workLeftUnder(shown.workId)
      const { path } = shown.file
      const file = lost ? lostFile(lost) : path && (await bridge?.files.read(path)) // as it was saved since
      if (file) await show(file)
    } catch (error) {
      console.error('[pdf]', error)
    }
  }
  return { shown, show, showAgain }
}
