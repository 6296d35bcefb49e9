// Stands in the window while a file is being read.

import { useSyncExternalStore } from 'react'
import { tr } from '../i18n'
import { canGiveUpReading, giveUpReading, isReading, onReading, readShare } from '../lib/reading'
import { useGivingUp } from '../ui'

export function ReadingSign() {
  // Undefined when the share is not known: then no bar is drawn, while a share of 0 draws an empty
  // one.
  const done = useSyncExternalStore(onReading, readShare)
  const canGiveUp = useSyncExternalStore(onReading, canGiveUpReading)
  const isShown = useSyncExternalStore(onReading, isReading)
  // Stands before the early return because hooks must run at each render. It gets undefined when
  // nothing is being read or the reading cannot be given up.
  useGivingUp(isShown && canGiveUp ? giveUpReading : undefined)
  if (!isShown) return null
  const text = tr('جارٍ فتح الملف…')
  return (
    <div className="toast reading">
      <p role="status">{text}</p>
      {done !== undefined && <progress value={done} aria-label={text} />}
      {canGiveUp && (
        <button type="button" onClick={giveUpReading}>
          {tr('إلغاء')}
        </button>
      )}
    </div>
  )
}
