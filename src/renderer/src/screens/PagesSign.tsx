// Stands in the window while a text or a deck is laid out for paper or a PDF file.

import { useSyncExternalStore } from 'react'
import { tr } from '../i18n'
import { isMakingPages, onMakingPages } from '../lib/printing'

export function PagesSign() {
  if (!useSyncExternalStore(onMakingPages, isMakingPages)) return null
  return (
    <div className="toast reading">
      <p role="status">{tr('جارٍ تجهيز الصفحات…')}</p>
    </div>
  )
}
