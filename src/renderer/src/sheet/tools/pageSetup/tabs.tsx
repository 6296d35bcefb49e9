// The plain tabs of Page Setup: Page, Margins, Sheet and Chart.

import { tr, trAs } from '../../../i18n'
import { CheckBox, ChoiceBox } from '../../../ui'
import { PAPER } from '../../model/paper'
import { FieldBox, TextBox } from '../parts'
import { type Distance, type Flag, ORIENTATIONS, type Reference, type TabProps } from './form'

/**
 * Draws the fields of four dialog tabs over one `form` object that the caller holds. Each control
 * shows a value from `form` and reports a change through `set`, with a patch of just the field
 * that changed. What is typed into a box is passed on as text, even in number boxes, and nothing
 * here parses or checks it. `isRefused` likewise comes from outside and only decides whether the
 * Sheet tab shows its message.
 */
const PAPERS = Object.keys(PAPER).map(value => ({ value, label: value, own: true }))

/**
 * The left-to-right mark before `--` and `#N/A` keeps their signs on the proper side within
 * right-to-left text. `as const` keeps the values literal, so the choice handed to `set` is typed
 * as one of these four and not as any string.
 */
const ERRORS = [
  { value: 'shown', label: 'معروضة' },
  { value: 'blank', label: '<فارغة>' },
  { value: 'dash', label: '\u200e--' },
  { value: 'na', label: '\u200e#N/A' },
] as const

/** Its examples stand between left-to-right marks, or their dollar signs change sides. */
const wrongReference = () =>
  tr('مرجع غير صحيح. اكتب مثلًا $1:$2 للصفوف و$A:$A للأعمدة وA1:F40 لناحية الطباعة.').replace(
    /[$\w]+:[$\w]+/g,
    '\u200e$&\u200e',
  )

/**
 * The record type makes the compiler ask for a label as soon as `Distance` gains a member. The
 * keys do more than name the labels: their order is the order of the fields in the document, and
 * each one is also the name of the grid area its field is placed in.
 */
const DISTANCES: Record<Distance, string> = {
  top: 'أعلى:',
  header: 'الرأس:',
  left: 'يسار:',
  right: 'يمين:',
  bottom: 'أسفل:',
  footer: 'التذييل:',
}

/**
 * A plain function, not a component, so it is called with the whole props of a tab. That is why
 * the tabs that use it keep `props` and do not take it apart in their parameter list.
 */
const flagBox = ({ form, set }: TabProps, flag: Flag, label: string) => (
  <CheckBox label={label} value={form[flag]} onChange={on => set({ [flag]: on })} />
)

export function PageTab({ form, set }: TabProps) {
  // The two radio buttons share one name, so the browser treats them as one group. False stands
  // for scaling by a percentage, true for fitting to a number of pages. A switch patches `fit`
  // alone and leaves the numbers of the other way as they are.
  const scaling = (fit: boolean, label: string) => (
    <label className="check">
      <input type="radio" name="scaling" checked={form.fit === fit} onChange={() => set({ fit })} />
      {tr(label)}
    </label>
  )
  // The comparison disables the fields of the way not chosen. With `fit` true, `scale` gives true
  // === true and is disabled, while `fitW` gives true === false and stays open; with `fit` false
  // it is the reverse. `min` and `max` guide the browser's own stepping, but a typed number
  // outside them still reaches `set`. An empty `fitH` shows the word for automatic.
  const count = (field: 'scale' | 'fitW' | 'fitH', label: string, min: number, max: number) => (
    <>
      <input
        type="number"
        aria-label={tr(label)}
        min={min}
        max={max}
        placeholder={field === 'fitH' ? tr('تلقائي') : undefined}
        value={form[field]}
        disabled={form.fit === (field === 'scale')}
        onChange={({ target }) => set({ [field]: target.value })}
      />
      <span>{tr(label)}</span>
    </>
  )
  return (
    <>
      <FieldBox title="الاتجاه">
        <div className="check-row">
          {ORIENTATIONS.map(({ value, label, en }) => (
            <label key={value} className="check">
              <span className="page-icon" data-orientation={value} aria-hidden="true">
                A
              </span>
              <input
                type="radio"
                name="orientation"
                checked={form.orientation === value}
                onChange={() => set({ orientation: value })}
              />
              {trAs(label, en)}
            </label>
          ))}
        </div>
      </FieldBox>
      <FieldBox title="تغيير الحجم">
        <div className="setup-line">
          {scaling(false, 'ضبط إلى:')}
          {count('scale', '% من الحجم العادي', 10, 400)}
        </div>
        <div className="setup-line">
          {scaling(true, 'احتواء في:')}
          {count('fitW', 'صفحات عرضًا في', 0, 99)}
          {count('fitH', 'طولًا', 0, 99)}
        </div>
      </FieldBox>
      <div className="field-pair">
        <ChoiceBox label="حجم الورق:" value={form.size} options={PAPERS} onChange={size => set({ size })} />
        <TextBox
          label="رقم الصفحة الأولى:"
          placeholder={tr('تلقائي')}
          dir={undefined}
          value={form.firstPage}
          onFocus={({ target }) => target.select()}
          onChange={firstPage => set({ firstPage })}
        />
      </div>
    </>
  )
}

export function MarginsTab(props: TabProps) {
  const { form, set } = props
  // The sides stand in the order of the CSS `inset` shorthand: top, right, bottom, left. Each
  // centimetre moves the frame in the small picture by 5%, held between 0 and 50 so that opposite
  // sides meet at the middle at most. So 2.5 gives 12.5%, 12 gives 60 and is cut to 50%, and an
  // empty or unreadable text counts as 0.
  const inset = (['top', 'right', 'bottom', 'left'] as const)
    .map(side => `${Math.min(50, Math.max(0, 5 * (Number(form[side]) || 0)))}%`)
    .join(' ')
  return (
    <>
      <div className="setup-margins">
        {(Object.keys(DISTANCES) as Distance[]).map(side => (
          <div key={side} style={{ gridArea: side }}>
            <TextBox
              label={DISTANCES[side]}
              type="number"
              min={0}
              max={20}
              step={0.1}
              value={form[side]}
              onChange={text => set({ [side]: text })}
            />
          </div>
        ))}
        <figure aria-hidden="true">
          <i style={{ inset }} />
        </figure>
      </div>
      <p className="hint">{tr('الهوامش بالسنتيمتر. الرأس والتذييل: بُعدهما عن حافة الورقة.')}</p>
      <FieldBox title="توسيط في الصفحة">
        <div className="check-row">
          {flagBox(props, 'centerH', 'أفقيًا')}
          {flagBox(props, 'centerV', 'عموديًا')}
        </div>
      </FieldBox>
    </>
  )
}

export function SheetTab(props: TabProps) {
  // One refusal covers all three reference fields, so the message gives samples of each kind and
  // does not say which field is wrong.
  const { form, set, isRefused } = props
  // References run left to right even in a right-to-left dialog, or the parts of `$A:$A` would
  // change places. The placeholder is a sample only and never becomes the value.
  const reference = (field: Reference, label: string, placeholder: string) => (
    <TextBox
      label={label}
      dir="ltr"
      placeholder={placeholder}
      value={form[field]}
      onChange={text => set({ [field]: text })}
    />
  )
  return (
    <>
      {reference('area', 'ناحية الطباعة:', 'A1:F40')}
      <FieldBox title="طباعة العناوين">
        <div className="field-pair">
          {reference('titleRows', 'صفوف تتكرر في الأعلى:', '$1:$1')}
          {reference('titleCols', 'أعمدة تتكرر على الجانب:', '$A:$A')}
        </div>
      </FieldBox>
      {isRefused && (
        <p className="form-error" role="alert">
          {wrongReference()}
        </p>
      )}
      <FieldBox title="طباعة">
        <div className="setup-printed">
          <div>
            {flagBox(props, 'gridlines', 'خطوط الشبكة')}
            {flagBox(props, 'blackWhite', 'أسود وأبيض')}
            {flagBox(props, 'draft', 'جودة المسودة (بلا صور وبلا خطوط شبكة)')}
            {flagBox(props, 'headings', 'عناوين الصفوف والأعمدة')}
          </div>
          <ChoiceBox
            label="أخطاء الخلايا كـ:"
            value={form.errors}
            options={ERRORS}
            onChange={errors => set({ errors })}
          />
        </div>
      </FieldBox>
    </>
  )
}

export function ChartTab(props: TabProps) {
  return (
    <FieldBox title="جودة الطباعة">{flagBox(props, 'chartsBW', 'طباعة المخططات بالأسود والأبيض')}</FieldBox>
  )
}
