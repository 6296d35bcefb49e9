// The Alignment tab: where a cell's text stands, how it is fitted, its direction and its angle.

import { tr } from '../../../i18n'
import { CheckBox, type Choice, ChoiceBox, NumberBox } from '../../../ui'
import { TextBox } from '../parts'
import { FieldBox } from './controls'
import { Dial } from './Dial'
import { clamp, type FormatForm, type TabProps } from './form'

const HORIZONTAL: readonly Choice<FormatForm['ha']>[] = [
  { value: '', label: 'عام' },
  { value: 'left', label: 'يسار (مسافة بادئة)' },
  { value: 'center', label: 'توسيط', en: 'Center' },
  { value: 'right', label: 'يمين (مسافة بادئة)' },
  { value: 'fill', label: 'تعبئة' },
  { value: 'justify', label: 'ضبط' },
  { value: 'centerContinuous', label: 'توسيط عبر التحديد' },
  { value: 'distributed', label: 'موزّع (مسافة بادئة)' },
]
const INDENTED: readonly FormatForm['ha'][] = ['', 'left', 'right', 'distributed']

const VERTICAL: readonly Choice<FormatForm['va']>[] = [
  { value: 'top', label: 'أعلى' },
  { value: 'middle', label: 'توسيط', en: 'Center' },
  { value: '', label: 'أسفل' },
  { value: 'justify', label: 'ضبط' },
  { value: 'distributed', label: 'موزّع' },
]

const DIRECTIONS: readonly Choice<FormatForm['dir']>[] = [
  { value: '', label: 'سياق' },
  { value: 'ltr', label: 'من اليسار إلى اليمين', en: 'Left-to-Right' },
  { value: 'rtl', label: 'من اليمين إلى اليسار' },
]

export function AlignmentTab({ form, set }: TabProps) {
  const tick = (name: 'jd' | 'wrap' | 'shrink' | 'merge', label: string, disabled = false) => (
    <fieldset className="bare" disabled={disabled}>
      <CheckBox label={label} value={form[name]} onChange={on => set({ [name]: on })} />
    </fieldset>
  )
  return (
    <div className="alignment-tab">
      <div>
        <FieldBox title="محاذاة النص">
          <div className="field-pair">
            <ChoiceBox label="أفقي:" options={HORIZONTAL} value={form.ha} onChange={ha => set({ ha })} />
            <TextBox
              label="المسافة البادئة:"
              type="number"
              min={0}
              max={15}
              disabled={!INDENTED.includes(form.ha)}
              value={form.indent}
              onChange={indent => set({ indent })}
            />
            <ChoiceBox label="عمودي:" options={VERTICAL} value={form.va} onChange={va => set({ va })} />
            {tick('jd', 'ضبط موزّع', form.ha !== 'distributed')}
          </div>
        </FieldBox>
        <FieldBox title="التحكم بالنص">
          <div className="check-row">
            {tick('wrap', 'التفاف النص')}
            {tick('shrink', 'تصغير ليلائم الخلية', form.wrap)}
            {tick('merge', 'دمج الخلايا')}
          </div>
        </FieldBox>
        <FieldBox title="من اليمين إلى اليسار">
          <ChoiceBox
            label="اتجاه النص:"
            options={DIRECTIONS}
            value={form.dir}
            onChange={dir => set({ dir })}
          />
        </FieldBox>
      </div>
      <FieldBox title="الاتجاه">
        <div className="orientation">
          <button
            type="button"
            className="stacked-text"
            title={tr('نص عمودي')}
            aria-label={tr('نص عمودي')}
            aria-pressed={form.vertical}
            onClick={() => set({ vertical: !form.vertical })}
          >
            {[...tr('نص')].join('\n')}
          </button>
          <Dial
            value={form.vertical ? 0 : form.rot}
            disabled={form.vertical}
            onChange={rot => set({ rot })}
          />
        </div>
        <fieldset className="bare" disabled={form.vertical}>
          <NumberBox
            label="درجات:"
            min={-90}
            max={90}
            value={form.rot}
            onChange={n => set({ rot: clamp(Math.round(n) || 0, -90, 90) })}
          />
        </fieldset>
      </FieldBox>
    </div>
  )
}
