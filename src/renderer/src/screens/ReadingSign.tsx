// Stands in the window while a file is being read.

import { useSyncExternalStore } from 'react'
import { tr } from '../i18n'
import { isReading, onReading } from '../lib/reading'

export function ReadingSign() {
  if (!useSyncExternalStore(onReading, isReading)) return null
  return (
    <p className="toast reading" role="status">
      {tr('جارٍ فتح الملف…')}
    </p>
  )
}
