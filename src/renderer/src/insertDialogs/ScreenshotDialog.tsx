// Picking a picture of another window or of a screen.

import { type ReactNode, useEffect, useState } from 'react'
import { bridge } from '../../../bridge'
import { tr } from '../i18n'
import { Modal } from '../ui'
import { useLoaded } from './useLoaded'
import './insertDialogs.css'

/**
 * Lists pictures of windows and screens through the bridge and hands over the picture and id of
 * the one clicked. The dialog stays hidden while the list is being made, but only for a limited
 * time. Without a bridge the list is empty, which shows as nothing available.
 */
const listSources = async () => (await bridge?.listScreenshots()) ?? []

/** The screen is pictured first: a dialog that came at once would stand in the picture. */
const UNSEEN_MS = 500

interface ScreenshotDialogProps {
  title?: string
  children?: ReactNode // above the pictures
  onPick: (src: string, sourceId: string) => void
  onClose: () => void
}

export function ScreenshotDialog({ title = 'لقطة شاشة', children, onPick, onClose }: ScreenshotDialogProps) {
  const { state, value: sources = [] } = useLoaded(listSources)
  const [isLate, setLate] = useState(false)
  useEffect(() => {
    // The third argument is passed to setLate, so the timer calls setLate(true).
    const timer = setTimeout(setLate, UNSEEN_MS, true)
    return () => clearTimeout(timer)
  }, [])
  // A list that is ready after 200 ms shows at once; one still missing after 500 ms brings up the
  // dialog with its waiting text.
  if (state === 'waiting' && !isLate) return null
  return (
    <Modal wide title={title} onClose={onClose}>
      {children}
      {!sources.length && (
        <p className="hint" role="status">
          {tr(state === 'waiting' ? 'جارٍ تجهيز اللقطات…' : 'لا توجد نوافذ متاحة.')}
        </p>
      )}
      <div className="pick-grid screenshot-grid">
        {sources.map(({ id, name, image }) => (
          <button key={id} type="button" onClick={() => onPick(image, id)}>
            <img src={image} alt="" />
            <span dir="auto">{name || tr('الشاشة')}</span>
          </button>
        ))}
      </div>
    </Modal>
  )
}
