// The Zoom dialog: a percentage, or what is to fit the window.

import { useId, useState } from 'react'
import { tr } from '../../../i18n'
import { ChoiceBox, Modal, NumberBox } from '../../../ui'
import type { PaneProps, ZoomFit } from '../../actions'
import './views.css'

const PERCENTAGES = [200, 100, 75]
const FITS: { fit: ZoomFit; label: string }[] = [
  { fit: 'pageWidth', label: 'عرض الصفحة' },
  { fit: 'textWidth', label: 'عرض النص' },
  { fit: 'onePage', label: 'الصفحة كاملة' },
  { fit: 'multiple', label: 'صفحات متعددة' },
]
const PAGES = [2, 3, 4].map(value => ({ value, label: String(value), own: true }))

export function ZoomDialog({ actions, onClose }: PaneProps) {
  // Null means that the percentage counts. Choosing a fit leaves `percent` as it is, but no
  // percentage is marked then.
  const [fit, setFit] = useState<ZoomFit | null>(null)
  // A zoom of 1.256 opens as 126. A value that isn't in PERCENTAGES marks none of the radio
  // buttons and shows only in the number box.
  const [percent, putPercent] = useState(Math.round(actions.zoom * 100))
  const [pages, setPages] = useState(2)
  // Radio buttons exclude each other by name, and both columns share this one.
  const group = useId()

  // Without clearing the fit, `apply` would still use it and ignore the new percentage.
  const setPercent = (value: number) => {
    setFit(null)
    putPercent(value)
  }
  const apply = () => {
    onClose()
    // `pages` goes along with any fit, though it can be chosen only for 'multiple'.
    if (fit) return actions.fitZoom(fit, pages)
    actions.setView({ across: 'vertical' })
    // A percentage of 0 counts as 100, so the zoom can't become 0.
    actions.setZoom((percent || 100) / 100)
  }
  const choice = (label: string, checked: boolean, choose: () => void) => (
    <label key={label} className="check">
      <input type="radio" name={group} checked={checked} onChange={choose} />
      <bdi>{tr(label)}</bdi>
    </label>
  )

  return (
    <Modal title="تكبير/تصغير" submit="موافق" onSubmit={apply} onClose={onClose}>
      <div className="field-grid zoom-choices">
        <div>
          {PERCENTAGES.map(value => choice(`${value}%`, !fit && percent === value, () => setPercent(value)))}
          <NumberBox label="النسبة المئوية" min={10} max={500} value={percent} onChange={setPercent} />
        </div>
        <div>
          {FITS.map(({ fit: value, label }) => choice(label, fit === value, () => setFit(value)))}
          {fit === 'multiple' && (
            <ChoiceBox label="عدد الصفحات المتجاورة" value={pages} options={PAGES} onChange={setPages} />
          )}
        </div>
      </div>
    </Modal>
  )
}
