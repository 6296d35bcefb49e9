// The Page Borders dialog: a line or a row of ornaments around the pages.

import { useState } from 'react'
import { tr } from '../../../i18n'
import { ChoiceBox, ColorInput, Modal, NumberBox } from '../../../ui'
import { BORDER_ARTS, BORDER_STYLES, type PageBorder } from '../../design'
import { ART_MARKS } from '../../pageLayout/draw/decor'
import { BodyLines } from './samples'

/**
 * Edits one page border as a draft and hands it over on submit, or null when there is to be no
 * border. The controls write through change, which replaces fields of the draft and turns the
 * border on. Choosing none only turns it off and keeps the draft, so another setting brings the
 * earlier choices back. The preview and the pressed setting are drawn from the same result that is
 * submitted.
 */
const ALL_SIDES = { top: true, right: true, bottom: true, left: true }
/**
 * Switching the origin replaces the distance with the one given here, because a distance from the
 * page's edge means something else when measured from the text.
 */
const OFFSETS = { page: 24, text: 4 } // points
/**
 * Serves as the number box's limit and is applied again when the value is stored: 40 becomes 31,
 * and -2 becomes 0.
 */
const MOST_OFFSET = 31
/**
 * The size an ornament starts with. It has to be one of ART_SIZES, or the box would have no option
 * to match it.
 */
const ART_SIZE = 12

/**
 * The draft when the document has no border yet. Its width is also what a line goes back to when
 * an ornament is taken away, so it has to be one of WIDTHS.
 */
const NEW_BORDER: PageBorder = {
  setting: 'box',
  style: 'single',
  art: '',
  color: '#000000',
  width: 1,
  sides: ALL_SIDES,
  applyTo: 'all',
  offsetFrom: 'page',
  offset: OFFSETS.page,
}

const SETTINGS = [
  { setting: 'none', label: 'بلا' },
  { setting: 'box', label: 'مربع' },
  { setting: 'shadow', label: 'ظل' },
  { setting: '3d', label: 'ثلاثي الأبعاد' },
  { setting: 'custom', label: 'مخصص' },
] as const

const SIDES = [
  { side: 'top', label: 'أعلى' },
  { side: 'bottom', label: 'أسفل' },
  { side: 'right', label: 'يمين' },
  { side: 'left', label: 'يسار' },
] as const

const named = ({ id, name }: { id: string; name: string }) => ({ value: id, label: name })
const numbers = (values: number[]) => values.map(value => ({ value, label: String(value) }))

const STYLES = BORDER_STYLES.map(named)
const ARTS = [{ value: '', label: 'بلا رسم' }, ...BORDER_ARTS.map(named)]
/**
 * This list and ART_SIZES serve the same width field: thickness for a line, size for an ornament.
 * That is why changing the ornament also resets the width; 0.25 has no place among the ornament
 * sizes, nor 31 among the line widths.
 */
const WIDTHS = numbers([0.25, 0.5, 0.75, 1, 1.5, 2.25, 3, 4.5, 6])
const ART_SIZES = numbers([8, 10, 12, 15, 18, 20, 24, 31])
const PAGES = [
  { value: 'all', label: 'كل المستند' },
  { value: 'first', label: 'الصفحة الأولى فقط' },
  { value: 'exceptFirst', label: 'كل الصفحات عدا الأولى' },
] as const
const ORIGINS = [
  { value: 'page', label: 'حافة الصفحة' },
  { value: 'text', label: 'النص' },
] as const

/** The nearest that the preview's own borders can show; all others are solid. */
const CSS_STYLE: Record<string, string> = {
  dotted: 'dotted',
  dashed: 'dashed',
  dotDash: 'dashed',
  wave: 'dashed',
  double: 'double',
  triple: 'double',
  thickThin: 'double',
  thinThick: 'double',
}

function BorderPreview({ border }: { border: PageBorder | null }) {
  // Gives a CSS border for one side, or undefined when the side is off, there is no border, or an
  // ornament is drawn instead. Thin lines are held at 1 px so that they stay visible: a width of
  // 0.25 gives 0.325 and becomes 1 px, while 3 gives 3.9 px.
  const line = (side: keyof PageBorder['sides']) =>
    border?.sides[side] && !border.art
      ? `${Math.max(1, border.width * 1.3)}px ${CSS_STYLE[border.style] ?? 'solid'} ${border.color}`
      : undefined
  // These are physical sides, so right stays right whichever way the interface reads.
  const lines = {
    borderTop: line('top'),
    borderRight: line('right'),
    borderBottom: line('bottom'),
    borderLeft: line('left'),
  }
  return (
    <div className="design-paper border-preview" aria-hidden="true">
      <div style={lines}>
        {border?.art && (
          <span style={{ color: border.color }}>{(ART_MARKS[border.art] ?? '★').repeat(6)}</span>
        )}
        <BodyLines gap={8} />
      </div>
    </div>
  )
}

interface BorderDialogProps {
  initial: PageBorder | null
  onDone: (border: PageBorder | null) => void
  onClose: () => void
}

export function BorderDialog({ initial, onDone, onClose }: BorderDialogProps) {
  // The initial border is read only when the dialog is first mounted; a later change of the prop
  // does not reach the draft.
  const [border, setBorder] = useState(initial ?? NEW_BORDER)
  // Kept apart from the draft so that choosing none does not throw away the style, colour and
  // sides.
  const [on, setOn] = useState(initial !== null)
  const { art, sides } = border
  // Builds on the border of this render, so a second call in the same event would drop the first
  // one's fields. Changes that belong together, such as an ornament and its width, go in one
  // patch.
  const change = (patch: Partial<PageBorder>) => {
    setBorder({ ...border, ...patch })
    setOn(true)
  }
  // Ties the value and the handler to one field name, so the type checker rejects a control whose
  // options do not fit that field.
  const bind = <Name extends keyof PageBorder>(name: Name) => ({
    value: border[name],
    onChange: (value: PageBorder[Name]) => change({ [name]: value }),
  })
  const choose = (setting: (typeof SETTINGS)[number]['setting']) => {
    // Every setting but custom restores all four sides. If only the top was on, box brings back
    // the other three, while custom leaves the top alone.
    if (setting === 'none') setOn(false)
    else change(setting === 'custom' ? { setting } : { setting, sides: ALL_SIDES })
  }
  const result = on ? border : null

  return (
    <Modal wide title="حدود الصفحة" submit="تطبيق" onSubmit={() => onDone(result)} onClose={onClose}>
      <div className="border-columns">
        <div className="menu" role="group" aria-label={tr('الإعداد')}>
          {SETTINGS.map(row => {
            // With the border off, result is null and the button for none is the one shown as
            // pressed, whatever setting the draft still holds.
            const isChosen = row.setting === (result?.setting ?? 'none')
            return (
              <button
                key={row.setting}
                type="button"
                className={isChosen ? 'menu-item checked' : 'menu-item'}
                aria-pressed={isChosen}
                onClick={() => choose(row.setting)}
              >
                <i className="border-setting" data-setting={row.setting} />
                {tr(row.label)}
              </button>
            )
          })}
        </div>
        <div>
          <ChoiceBox label="النمط" options={STYLES} disabled={!!art} {...bind('style')} />
          <div className="field">
            <ColorInput label="اللون" {...bind('color')} />
          </div>
          <ChoiceBox
            label={art ? 'الحجم (نقطة)' : 'العرض (نقطة)'}
            options={art ? ART_SIZES : WIDTHS}
            {...bind('width')}
          />
          <ChoiceBox
            label="رسم الحدود"
            options={ARTS}
            value={art}
            onChange={art => change({ art, width: art ? ART_SIZE : NEW_BORDER.width })}
          />
        </div>
        <div className="border-sides">
          <p className="hint">{tr('انقر على الجوانب لإضافتها أو إزالتها')}</p>
          <BorderPreview border={result} />
          <div>
            {SIDES.map(({ side, label }) => (
              <button
                key={side}
                type="button"
                className="choice-card"
                aria-pressed={sides[side]}
                onClick={() => change({ setting: 'custom', sides: { ...sides, [side]: !sides[side] } })}
              >
                {tr(label)}
              </button>
            ))}
          </div>
        </div>
      </div>
      <div className="field-grid border-place">
        <ChoiceBox label="تطبيق على" options={PAGES} {...bind('applyTo')} />
        <ChoiceBox
          label="القياس من"
          options={ORIGINS}
          value={border.offsetFrom}
          onChange={offsetFrom => change({ offsetFrom, offset: OFFSETS[offsetFrom] })}
        />
        <NumberBox
          label="المسافة (نقطة)"
          min={0}
          max={MOST_OFFSET}
          value={border.offset}
          onChange={offset => change({ offset: Math.min(MOST_OFFSET, Math.max(0, offset)) })}
        />
      </div>
    </Modal>
  )
}
