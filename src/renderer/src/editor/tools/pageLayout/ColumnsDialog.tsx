// The Columns dialog: number, widths and spacing of a section's columns, and where they apply.

import { useState } from 'react'
import { sameValue } from '../../../../../common/bothChanges'
import { tr, trWith } from '../../../i18n'
import { CheckBox, ChoiceBox, Modal, NumberBox, NumberInput } from '../../../ui'
import { type ColumnPreset, type ColumnSettings, columnGeometry, presetColumns } from '../../pageLayout'
import { cm, toPx } from '../formatting/lengths'
import type { ColumnTarget } from './sections'

/**
 * `as const` keeps each preset a literal, which `presetColumns` and the thumbnails need. The order
 * here is the order of the cards in the dialog and of the rows in the ribbon's menu.
 */
export const COLUMN_PRESETS = [
  { preset: 'one', label: 'واحد' },
  { preset: 'two', label: 'اثنان' },
  { preset: 'three', label: 'ثلاثة' },
  { preset: 'left', label: 'يسار' },
  { preset: 'right', label: 'يمين' },
] as const

const MOST_COLUMNS = 13
const LEAST_WIDTH = 30 // px
/**
 * Widths are rounded one by one. Three columns in 602 px with 48 px between them are 168.67 px
 * each; rounded to 169 they take 603 px with their spacings, which must still be accepted.
 */
const ROUNDING = 2 // px by which whole widths may overshoot the text
const THUMB_TEXT = 400 // px of text that a thumbnail stands for

/** Lined text cut into a preset's columns. In Arabic text the first of them stands at the right. */
export function ColumnsThumb({ preset, rtl }: { preset: ColumnPreset; rtl: boolean }) {
  // Percentages let the thumbnail be drawn at whatever size the style sheet gives it: 100 px of
  // the 400 become 25%.
  const percent = (length: number) => `${(100 * length) / THUMB_TEXT}%`
  return (
    <span className="ruled-page columns-thumb" aria-hidden="true">
      {columnGeometry(presetColumns(preset, THUMB_TEXT), THUMB_TEXT, rtl).map(({ x, w }) => (
        <span key={x} style={{ left: percent(x), width: percent(w) }} />
      ))}
    </span>
  )
}

const times = <Item,>(count: number, item: (index: number) => Item) =>
  Array.from({ length: count }, (_, index) => item(index))

/**
 * There is one gap fewer than there are columns, so a single column gets the whole text width. The
 * result may be a fraction, or negative when the gaps alone outgrow the text.
 */
const equalWidth = (textWidth: number, count: number, spacing: number) =>
  (textWidth - spacing * (count - 1)) / count

/** A width for each column and a spacing between each two, whatever the settings leave open. */
function shownLengths({ count, equal, spacing, widths, spacings }: ColumnSettings, textWidth: number) {
  // Given widths count only for unequal columns and only when there is one for each column;
  // otherwise the whole list is replaced by equal widths. Spacings are filled in one by one, each
  // missing one taking the common spacing.
  const isGiven = !equal && widths.length === count
  return {
    widths: isGiven ? widths : times(count, () => equalWidth(textWidth, count, spacing)),
    spacings: times(count - 1, index => (equal ? spacing : (spacings[index] ?? spacing))),
  }
}

interface ColumnsDialogProps {
  /**
   * A function and not a value, because the dialog reads the columns twice: when it opens and
   * again when it is submitted.
   */
  columnsNow: () => ColumnSettings
  textWidth: number
  rtl: boolean // the text runs from right to left
  canSelection: boolean
  onDone: (settings: ColumnSettings, to: ColumnTarget) => void
  onClose: () => void
}

export function ColumnsDialog({
  columnsNow,
  textWidth,
  rtl,
  canSelection,
  onDone,
  onClose,
}: ColumnsDialogProps) {
  // React calls `columnsNow` once, on the first render. `seen` then stays fixed as the state that
  // `submit` compares with, whatever happens to the document meanwhile.
  const [seen] = useState(columnsNow)
  const [settings, setSettings] = useState(seen)
  const [to, setTo] = useState<ColumnTarget>('section')
  const { count, equal, spacing, line } = settings
  // A change by hand makes the preset 'custom', so no card stays pressed. The cards themselves
  // call `setSettings` directly to keep their preset's name.
  const change = (patch: Partial<ColumnSettings>) => setSettings({ ...settings, ...patch, preset: 'custom' })

  const shown = shownLengths(settings, textWidth)
  const { widths, spacings } = shown
  // Whole pixels, for `submit` and for the switch between equal and unequal columns, so that the
  // table opens with the widths that were in effect just before.
  const whole = { widths: widths.map(Math.round), spacings: spacings.map(Math.round) }
  const total = [...widths, ...spacings].reduce((sum, length) => sum + length, 0)
  // Equal columns add up to the text width by construction, so only the second test can catch
  // them. With 13 columns and 60 px gaps in 602 px, the gaps take 720 px and each width comes out
  // near -9, while the total is still 602.
  const tooWide = total > textWidth + ROUNDING || widths.some(width => width < LEAST_WIDTH)

  const setCount = (typed: number) => {
    // An empty or unreadable number and 0 both become 1 through `|| 1`; 2.6 becomes 3, and 20 is
    // held to 13.
    const next = Math.min(MOST_COLUMNS, Math.max(1, Math.round(typed) || 1))
    // A new count discards widths and spacings set one by one, since they no longer match the
    // columns. Going down to one column also turns `equal` on, and it stays on when the count
    // rises again.
    change({
      count: next,
      equal: equal || next === 1,
      widths: times(next, () => Math.round(equalWidth(textWidth, next, spacing))),
      spacings: times(next - 1, () => spacing),
    })
  }
  const lengthBox = (list: 'widths' | 'spacings', index: number) => ({
    step: 0.1,
    value: cm(shown[list][index]),
    // Both lists are written out in full, so a list that the settings left short is complete
    // before one of its entries changes. `with` returns a copy, which leaves the lists in the
    // state untouched.
    onChange: (value: number) => change({ ...shown, [list]: shown[list].with(index, toPx(value)) }),
  })
  const targets = [
    { value: 'section', label: canSelection ? 'النص المحدد' : 'هذا القسم' },
    { value: 'forward', label: 'من هذه النقطة فصاعدًا' },
    { value: 'doc', label: 'كل المستند' },
  ] as const
  const submit = () => {
    // The columns are read afresh because the document may have changed while the dialog was open.
    const now = columnsNow()
    // The separator line and the preset's name are set equal first, so only a difference in count,
    // equality or lengths counts as a new measure.
    const isMeasured = !sameValue({ ...settings, line: seen.line, preset: seen.preset }, seen)
    // Equal columns are passed on without lists, as count and spacing say it all. If no measure
    // changed, the present columns are kept: whoever ticks only the line keeps three columns, even
    // if the dialog opened on two.
    const lengths = isMeasured ? { ...settings, ...(equal ? { widths: [], spacings: [] } : whole) } : now
    onDone({ ...lengths, line: line === seen.line ? now.line : line }, to)
  }

  return (
    <Modal wide title="أعمدة" submit="موافق" disabled={tooWide} onSubmit={submit} onClose={onClose}>
      <div className="column-presets">
        {COLUMN_PRESETS.map(({ preset, label }) => (
          <button
            key={preset}
            type="button"
            className="choice-card"
            aria-pressed={preset === settings.preset}
            onClick={() => setSettings(presetColumns(preset, textWidth))}
          >
            <ColumnsThumb preset={preset} rtl={rtl} />
            {tr(label)}
          </button>
        ))}
      </div>
      <div className="field-grid column-fields">
        <NumberBox label="عدد الأعمدة" min={1} max={MOST_COLUMNS} value={count} onChange={setCount} />
        <CheckBox label="خط فاصل" value={line} onChange={line => change({ line })} />
        <CheckBox label="أعمدة متساوية" value={equal} onChange={equal => change({ equal, ...whole })} />
      </div>
      {count > 1 && equal && (
        <NumberBox
          label="المسافة بين الأعمدة (سم)"
          min={0}
          max={10}
          step={0.1}
          value={cm(spacing)}
          onChange={value => change({ spacing: toPx(value) })}
        />
      )}
      {count > 1 && !equal && (
        <table className="column-table">
          <thead>
            <tr>
              <th>{tr('العمود')}</th>
              <th>{tr('العرض (سم)')}</th>
              <th>{tr('المسافة بعده (سم)')}</th>
            </tr>
          </thead>
          <tbody>
            {times(count, index => (
              <tr key={index}>
                <td>{index + 1}</td>
                <td>
                  <NumberInput label={`عرض العمود ${index + 1}`} min={0.5} {...lengthBox('widths', index)} />
                </td>
                <td>
                  {index < count - 1 && (
                    <NumberInput
                      label={`المسافة بعد العمود ${index + 1}`}
                      min={0}
                      {...lengthBox('spacings', index)}
                    />
                  )}
                </td>
              </tr>
            ))}
          </tbody>
        </table>
      )}
      <ChoiceBox label="تطبيق على" options={targets} value={to} onChange={setTo} />
      {tooWide && (
        <p className="form-error" role="alert">
          {trWith('الأعمدة أعرض من مساحة النص ({0} سم).', cm(textWidth))}
        </p>
      )}
    </Modal>
  )
}
