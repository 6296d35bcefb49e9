// Choosing a label sheet: one of the known ones, or a size of one's own.

import { type ReactNode, useState } from 'react'
import { tr } from '../../../i18n'
import { ChoiceBox, Modal, NumberBox } from '../../../ui'
import { fitsSheet, LABEL_PRESETS, type LabelPreset } from '../../mailings/model/labels'

/**
 * Offers the known label sheets and a custom one, and yields the chosen sheet together with the
 * controls for choosing it. The choice is an index into LABEL_PRESETS; the extra entry at the end
 * has the index LABEL_PRESETS.length and opens the boxes for custom measures. What is typed there
 * is kept as it is, while the sheet handed out is brought into range first.
 */
const SIZES = [...LABEL_PRESETS.map(({ label }) => label), 'ملصق جديد بمقاس مخصص…'].map((label, value) => ({
  value,
  label,
}))
const PAPERS = [
  { value: 'A4', label: 'A4' },
  { value: 'Letter', label: 'Letter' },
] as const
/**
 * Each name is a key of LabelPreset, which lets inRange and the number boxes run over the same
 * table. A step of 1 also marks a measure as a whole number.
 */
const MEASURES = [
  { name: 'columns', label: 'الأعمدة', min: 1, max: 10, step: 1 },
  { name: 'rows', label: 'الصفوف', min: 1, max: 30, step: 1 },
  { name: 'widthMm', label: 'العرض (مم)', min: 15, max: 215, step: 0.1 },
  { name: 'heightMm', label: 'الارتفاع (مم)', min: 10, max: 279, step: 0.1 },
] as const

/** The boxes keep what is typed while one types: on its way to 40 a height is 4. */
function inRange(typed: LabelPreset): LabelPreset {
  const preset = { ...typed }
  // Rounding comes before the bounds: 31.6 rows become 32 and then 30. Widths and heights are not
  // rounded, just bounded, so a width of 3 becomes 15.
  for (const { name, min, max, step } of MEASURES)
    preset[name] = Math.min(max, Math.max(min, step === 1 ? Math.round(typed[name]) : typed[name]))
  return preset
}

/**
 * Returns the controls as a ready node, so that the caller can place them in its own layout and
 * still read the sheet for its buttons.
 */
export function useLabelChoice(): [LabelPreset, ReactNode] {
  const [size, setSize] = useState(0)
  // Starts as a copy of the first known sheet, so LABEL_PRESETS itself is not changed. When a box
  // loses focus, inRange is applied to this state and the boxes show the corrected numbers.
  const [custom, setCustom] = useState({ ...LABEL_PRESETS[0], label: 'مخصص' })
  // The custom entry lies one past the end of the presets, so the lookup gives undefined and the
  // custom measures step in. They are bounded on each render, so callers never see a half-typed
  // number.
  const preset = LABEL_PRESETS[size] ?? inRange(custom)
  const controls = (
    <>
      <ChoiceBox label="حجم الملصقات" value={size} options={SIZES} onChange={setSize} />
      {size === LABEL_PRESETS.length && (
        <div className="field-grid" onBlur={() => setCustom(inRange)}>
          {MEASURES.map(({ name, ...box }) => (
            <NumberBox
              key={name}
              {...box}
              value={custom[name]}
              onChange={value => setCustom({ ...custom, [name]: value })}
            />
          ))}
          <ChoiceBox
            label="الورق"
            value={custom.page}
            options={PAPERS}
            onChange={page => setCustom({ ...custom, page })}
          />
        </div>
      )}
      {!fitsSheet(preset) && (
        <p className="merge-warning" role="alert">
          {tr('هذا المقاس أكبر من الورقة.')}
        </p>
      )}
    </>
  )
  return [preset, controls]
}

interface LabelOptionsProps {
  onPick: (preset: LabelPreset) => void
  onClose: () => void
}

export function LabelOptionsDialog({ onPick, onClose }: LabelOptionsProps) {
  const [preset, controls] = useLabelChoice()
  return (
    <Modal
      title="خيارات الملصقات"
      submit="موافق"
      disabled={!fitsSheet(preset)}
      onSubmit={() => onPick(preset)}
      onClose={onClose}
    >
      {controls}
    </Modal>
  )
}
