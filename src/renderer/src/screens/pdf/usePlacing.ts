// What a click on a page does now, and the picture or signature that waits for one.

import { useCallback, useState } from 'react'
import { newKey, type PdfEdit, type PdfMode, type StampPicture, stampBox } from '../../pdf'
import type { ShownPdf } from './useShownPdf'

/**
 * Holds what a click on the pages does and the picture or signature that waits for one. `place`
 * sets both, and `addPicture` gets there by loading and measuring a picture first. `onPlace` turns
 * what waits into a stamp edit, passes it to `apply` and returns to 'edit'.
 */
const PICTURE_WIDTH = 240 // points, at most
const POINTS = 0.75 // for a pixel

export function usePlacing(
  shown: ShownPdf | null,
  apply: (key: string, edit: PdfEdit | null) => void,
  notifyImageError: () => void,
) {
  const [mode, setMode] = useState<PdfMode>('edit')
  const [placing, setPlacing] = useState<StampPicture | null>(null)

  // Any mode chosen here gives up what waits, so `place` sets its mode directly.
  const chooseMode = useCallback((next: PdfMode) => {
    setMode(next)
    setPlacing(null)
  }, [])
  const place = (picture: StampPicture) => {
    setPlacing(picture)
    setMode('place')
  }
  const addPicture = async (from: () => Promise<string | null | undefined>) => {
    try {
      const src = await from()
      if (!src) return
      const picture = new Image()
      picture.src = src
      // The natural size is known only after decoding, and a broken picture fails here.
      await picture.decode()
      const w = Math.min(PICTURE_WIDTH, picture.naturalWidth * POINTS)
      // The height follows the width: 800 by 400 pixels would be 600 wide, is held at 240 and gets
      // 120.
      place({ src, w, h: (w * picture.naturalHeight) / picture.naturalWidth, what: 'picture' })
    } catch (error) {
      console.error('[pdf]', error)
      notifyImageError()
    }
  }
  const onPlace = useCallback(
    (index: number, x: number, y: number) => {
      const size = shown?.sizes[index]
      if (!placing || !size) return undefined
      const key = newKey('stamp')
      const box = stampBox(placing, { width: size.w, height: size.h }, x, y)
      apply(key, { kind: 'stamp', key, page: index, ...box, src: placing.src, what: placing.what })
      chooseMode('edit')
      return key
    },
    [placing, shown, apply, chooseMode],
  )
  return { mode, placing, chooseMode, place, addPicture, onPlace }
}
