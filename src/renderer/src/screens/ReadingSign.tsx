// Stands in the window while a file is being read.

import { useSyncExternalStore } from 'react'
import { tr } from '../i18n'
import { isReading, onReading, readShare } from '../lib/reading'

export function ReadingSign() {
  const done = useSyncExternalStore(onReading, readShare)
  if (!useSyncExternalStore(onReading, isReading)) return null
  const text = tr('جارٍ فتح الملف…')
  return (
    <div className="toast reading">
      <p role="status">{text}</p>
      {done !== undefined && <progress value={done} aria-label={text} />}
    </div>
  )
}
