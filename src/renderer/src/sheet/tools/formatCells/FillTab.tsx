// The Fill tab: a colour, a pattern or a gradient behind a cell.

import { tr } from '../../../i18n'
import { MoreColors, RadioGroup } from '../../../ui'
import { backgroundCss, PATTERNS } from '../../cellLook'
import type { CellStyle, Color } from '../../model/records'
import { Captioned, FieldBox } from './controls'
import type { TabProps } from './form'
import { ColorDrop, Palette } from './Palette'

/**
 * Supplies whatever a new gradient has not been given yet, and the colour an end falls back to
 * when its own is cleared.
 */
const GRADIENT = { from: '#ffffff', to: '#4472c4', angle: 90 }

/**
 * The angles are strings because they are the values of radio buttons. GradientPanel turns the
 * form's number into a string to find the current one, and the picked one back into a number.
 */
const SHADINGS = [
  { value: '90', label: 'أفقي', en: 'Horizontal' },
  { value: '0', label: 'عمودي', en: 'Vertical' },
  { value: '135', label: 'قطري لأعلى' },
  { value: '45', label: 'قطري لأسفل' },
]

export function FillTab({ form, set }: TabProps) {
  const { fill, pat, grad } = form
  // A plain colour and a gradient exclude each other, so picking one drops the gradient. The
  // pattern survives a change of colour but goes when the colour is cleared.
  const pickFill = (color: Color | undefined) =>
    set({ fill: color, grad: undefined, pat: color ? pat : undefined })
  // Leaves the background colour as it is and removes the gradient. With no colour the key is left
  // out of the pattern. Picking a pattern colour before any pattern makes the caller pass gray125
  // as the type.
  const setPattern = (type: string, color: Color | undefined) =>
    set({ pat: { type, ...(color && { color }) }, grad: undefined })
  // The swatch for no pattern passes a look without pat, so both types are undefined and it shows
  // as pressed while the form has no pattern.
  const swatch = (label: string, look: CellStyle, onClick: () => void) => (
    <button
      key={label}
      type="button"
      title={tr(label)}
      aria-label={tr(label)}
      aria-pressed={look.pat?.type === pat?.type}
      style={{ background: backgroundCss(look) }}
      onClick={onClick}
    />
  )
  return (
    <div className="fill-tab">
      <div>
        <Captioned title="لون الخلفية:">
          <Palette value={grad ? undefined : fill} none="بلا لون" onPick={pickFill} />
        </Captioned>
        <div className="button-row">
          <button
            type="button"
            className="btn"
            aria-expanded={form.effects}
            onClick={() => set({ effects: !form.effects })}
          >
            {tr('تأثيرات التعبئة…')}
          </button>
          <MoreColors className="btn" color={fill ?? GRADIENT.from} onPick={pickFill} />
        </div>
      </div>
      <div>
        {form.effects ? (
          <GradientPanel form={form} set={set} />
        ) : (
          <>
            <ColorDrop
              label="لون النقش:"
              none="تلقائي"
              value={pat?.color}
              onPick={color => setPattern(pat?.type ?? 'gray125', color)}
            />
            <Captioned title="نمط النقش:">
              <div className="pattern-grid">
                {swatch('بلا', { fill }, () => set({ pat: undefined }))}
                {PATTERNS.map(({ type, label }) =>
                  swatch(label, { pat: { type } }, () => setPattern(type, pat?.color)),
                )}
              </div>
            </Captioned>
          </>
        )}
        <FieldBox title="عينة">
          <div className="fill-sample" style={{ background: backgroundCss({ fill, pat, grad }) }} />
        </FieldBox>
      </div>
    </div>
  )
}

/** In the place of the patterns, which a gradient replaces. */
function GradientPanel({ form: { grad }, set }: TabProps) {
  // The patch goes over the current gradient, and that over the defaults, so the first choice
  // already makes a whole gradient: picking only a red second colour gives white to red at 90
  // degrees. Just grad is set, so the colour and pattern in the form are still there once the
  // gradient is removed.
  const change = (patch: Partial<typeof GRADIENT>) => set({ grad: { ...GRADIENT, ...grad, ...patch } })
  const drop = (end: 'from' | 'to', label: string) => (
    <ColorDrop
      label={label}
      none={GRADIENT[end]}
      value={grad?.[end]}
      onPick={color => change({ [end]: color ?? GRADIENT[end] })}
    />
  )
  // With no gradient the angle reads as the string undefined, which matches no option, so no
  // shading appears chosen.
  return (
    <>
      <div className="field-pair">
        {drop('from', 'اللون 1:')}
        {drop('to', 'اللون 2:')}
      </div>
      <div className="field two-columns">
        <RadioGroup
          label="تأثيرات التعبئة…"
          options={SHADINGS}
          value={String(grad?.angle)}
          onChange={angle => change({ angle: Number(angle) })}
        />
      </div>
      {grad && (
        <div className="field">
          <button type="button" className="btn" onClick={() => set({ grad: undefined })}>
            {tr('إزالة التدرج')}
          </button>
        </div>
      )}
    </>
  )
}
