// The box that attaches a picture of the window, and shows it before it is sent.

import { useEffect, useState } from 'react'
import { bridge } from '../../../bridge'
import { tr } from '../i18n'

/**
 * Turns a tick into a captured picture and hands it to the parent, which owns it. isWaiting covers
 * the time between the tick and the picture, and setting it starts the capture in the effect.
 */
interface ScreenshotChoiceProps {
  shot: string | undefined // a data URL
  setShot: (shot: string | undefined) => void
}

export function ScreenshotChoice({ shot, setShot }: ScreenshotChoiceProps) {
  const [isWaiting, setWaiting] = useState(false)
  useEffect(() => {
    if (!isWaiting) return
    // The cleanup clears this when the box is unticked or removed, so a picture that arrives late
    // is dropped and not attached against the user's wish.
    let isWanted = true
    bridge?.captureWindow().then(
      picture => {
        if (!isWanted || !picture) return
        setShot(picture)
        setWaiting(false)
      },
      error => console.error('[screenshot]', error),
    )
    return () => {
      isWanted = false
    }
  }, [isWaiting, setShot])

  return (
    <div className="help-shot">
      <label className="check">
        <input
          type="checkbox"
          aria-label={tr('إرفاق لقطة شاشة')}
          checked={isWaiting || !!shot}
          onChange={({ target }) => {
            // Any change drops the old picture first; otherwise unticking would leave the box
            // checked through shot.
            setShot(undefined)
            setWaiting(target.checked)
          }}
        />
        {tr('إرفاق لقطة شاشة للنافذة')}
      </label>
      {shot && (
        <>
          <img src={shot} alt={tr('لقطة الشاشة التي سترسل')} />
          <p className="hint">{tr('قد تظهر في اللقطة كلمات من مستندك. انظر إليها قبل الإرسال.')}</p>
        </>
      )}
    </div>
  )
}
