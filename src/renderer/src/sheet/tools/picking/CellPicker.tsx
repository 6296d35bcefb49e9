// The strip that stands over the window while cells are selected for a dialog's field.

import { useEffect } from 'react'
import { tr } from '../../../i18n'
import { stop } from '../../../ui'
import { useWatch } from '../../commands'
import { pickedReference, picking } from './picking'
import './picking.css'

/** The keys that select; all others would write into the sheet. */
const SELECTS = /^(Arrow\w+|Page(Up|Down)|Home|End|Shift|Control|Meta)$/

export function CellPicker() {
  const { done } = useWatch(picking.get)
  const reference = useWatch(ctl => (picking.get(ctl).done ? pickedReference(ctl) : ''))
  useEffect(() => {
    if (!done) return
    const onKeyDown = (event: KeyboardEvent) => {
      if (SELECTS.test(event.key) || (event.target as Element).closest('.cell-picker')) return
      event.preventDefault()
      event.stopImmediatePropagation()
      if (event.key === 'Enter' || event.key === 'Escape') done(event.key === 'Enter')
    }
    window.addEventListener('keydown', onKeyDown, true)
    return () => window.removeEventListener('keydown', onKeyDown, true)
  }, [done])
  if (!done) return null
  return (
    <div className="cell-picker" role="status">
      <span>{tr('حدد الخلايا، ثم اضغط Enter')}</span>
      <output dir="ltr" translate="no">
        {reference}
      </output>
      <button type="button" className="btn primary" onMouseDown={stop} onClick={() => done(true)}>
        {tr('موافق')}
      </button>
      <button type="button" className="btn" onMouseDown={stop} onClick={() => done(false)}>
        {tr('إلغاء')}
      </button>
    </div>
  )
}
