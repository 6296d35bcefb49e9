// The Font tab: family, style, size, underline, colour and effects, with a preview.

import { useState } from 'react'
import { availableFonts } from '../../../fonts'
import { tr, trAs } from '../../../i18n'
import { CheckBox, type Choice, ChoiceBox } from '../../../ui'
import { FONT_STACK, SCRIPT_SIZE, textCss } from '../../cellLook'
import { ListBox, TextBox } from '../parts'
import { FieldBox } from './controls'
import { type FormatForm, PLAIN_SIZE, plainFont, styleOf, type TabProps } from './form'
import { ColorDrop } from './Palette'

export const FONT_SIZES = [8, 9, 10, 11, 12, 14, 16, 18, 20, 22, 24, 26, 28, 36, 48, 72]

const STYLES: readonly { value: FormatForm['fontStyle']; text: string }[] = [
  { value: '', text: trAs('عادي', 'Regular') },
  { value: 'i', text: tr('مائل') },
  { value: 'b', text: tr('غامق') },
  { value: 'bi', text: tr('غامق مائل') },
]

const UNDERLINES: readonly Choice<FormatForm['underline']>[] = [
  { value: '', label: 'بلا' },
  { value: 'single', label: 'مفرد' },
  { value: 'double', label: 'مزدوج' },
  { value: 'singleAccounting', label: 'محاسبي مفرد' },
  { value: 'doubleAccounting', label: 'محاسبي مزدوج' },
]

const LIST_ROWS = 5

/**
 * The keys are fields of the form, so one object serves both as the patch that makes the font
 * normal and as the values to compare with. The size is a string because the form holds what was
 * typed. It is built at each call, as the plain font is asked for anew.
 */
const plain = () =>
  ({
    font: plainFont(),
    size: String(PLAIN_SIZE),
    fontStyle: '',
    underline: '',
    strike: false,
    script: '',
    color: undefined,
  }) as const

/**
 * The quotes and escapes of a JSON string keep a name with spaces or quotation marks in one piece
 * within the CSS list. The stack after it takes over where the font is not available.
 */
const familyCss = (font: string) => `${JSON.stringify(font)}, ${FONT_STACK}`

/** Names that begin with the text come first, and before them the text itself where it is no known name. */
function fontsFor(text: string): string[] {
  // With Calibri and Arial known, typing "ar" gives ar, Arial, Calibri: the typed text is no known
  // name and begins with itself, so it leads. The test for a known name minds the case, while the
  // test for a beginning does not, so "arial" is listed as well as "Arial".
  const known = availableFonts()
  const all = text && !known.includes(text) ? [text, ...known] : known
  const begins = (name: string) => name.toLowerCase().startsWith(text.toLowerCase())
  // Both filters keep the order of the list, so empty text, with which every name begins, leaves
  // it unchanged.
  return [...all.filter(begins), ...all.filter(name => !begins(name))]
}

export function FontTab({ form, set }: TabProps) {
  // Only typing orders the list anew: a pick would move it away under the pointer and the arrow keys.
  const [fonts, setFonts] = useState(() => fontsFor(form.font))
  // Every field must be strictly equal, the size as text. Changing any one of them by hand
  // therefore unticks the box. Unticking the box itself does nothing, since there is no single
  // state to go back to.
  const isPlain = Object.entries(plain()).every(([name, value]) => form[name as keyof FormatForm] === value)
  // Both boxes write the same field, so ticking one unticks the other, and unticking the ticked
  // one leaves neither.
  const script = (value: 'super' | 'sub', label: string, en: string) => (
    <CheckBox
      label={label}
      en={en}
      value={form.script === value}
      onChange={on => set({ script: on ? value : '' })}
    />
  )
  return (
    <div className="font-tab">
      <div className="font-list">
        <TextBox
          label="الخط:"
          value={form.font}
          onChange={font => {
            set({ font })
            // Takes the new text from the event, because form.font still holds the old one in this
            // render.
            setFonts(fontsFor(font))
          }}
        />
        <ListBox
          label="الخط"
          rows={LIST_ROWS}
          entries={fonts.map(value => ({ value, text: value, style: { fontFamily: familyCss(value) } }))}
          value={form.font}
          onChange={font => set({ font })}
        />
      </div>
      <div className="font-list">
        <label className="field">
          <span>{tr('نمط الخط:')}</span>
          <input readOnly tabIndex={-1} value={STYLES.find(({ value }) => value === form.fontStyle)?.text} />
        </label>
        <ListBox
          label="نمط الخط"
          rows={LIST_ROWS}
          entries={STYLES}
          value={form.fontStyle}
          onChange={fontStyle => set({ fontStyle })}
        />
      </div>
      <div className="font-list">
        <TextBox
          label="الحجم:"
          type="number"
          min={1}
          max={409}
          step="any"
          value={form.size}
          onChange={size => set({ size })}
        />
        <ListBox
          label="الحجم"
          rows={LIST_ROWS}
          entries={FONT_SIZES.map(size => ({ value: String(size), text: size }))}
          value={form.size}
          onChange={size => set({ size })}
        />
      </div>
      <ChoiceBox
        label="التسطير:"
        options={UNDERLINES}
        value={form.underline}
        onChange={underline => set({ underline })}
      />
      <ColorDrop label="اللون:" none="تلقائي" value={form.color} onPick={color => set({ color })} />
      <CheckBox label="خط عادي" en="Normal font" value={isPlain} onChange={on => on && set(plain())} />
      <FieldBox title="تأثيرات">
        <div className="check-row">
          <CheckBox label="يتوسطه خط" value={form.strike} onChange={strike => set({ strike })} />
          {script('super', 'مرتفع', 'Superscript')}
          {script('sub', 'منخفض', 'Subscript')}
        </div>
      </FieldBox>
      <FieldBox title="معاينة">
        <FontPreview form={form} />
      </FieldBox>
    </div>
  )
}

/**
 * Draws the style that styleOf makes of the form, not the raw fields, and the defaults stand in
 * for what that style leaves undefined.
 */
function FontPreview({ form }: Pick<TabProps, 'form'>) {
  const {
    font = plainFont(),
    size = PLAIN_SIZE,
    b,
    i,
    u,
    ul,
    strike,
    color = '#000000',
    script,
  } = styleOf(form)
  // Sizes are capped so that the sample fits its box: 72 is shown at 36pt. Raised or lowered text
  // is first scaled by SCRIPT_SIZE and then capped at 24pt, and is shifted by 0.4 of its own font
  // size. From 36 upward the sample no longer grows, though the form keeps the real size.
  const style = {
    ...textCss({ u, ul, strike }),
    color,
    fontFamily: familyCss(font),
    fontSize: `${script ? Math.min(24, size * SCRIPT_SIZE) : Math.min(36, size)}pt`,
    fontWeight: b ? 700 : 400,
    fontStyle: i ? 'italic' : undefined,
    translate: script && (script === 'super' ? '0 -0.4em' : '0 0.4em'),
  }
  return (
    <div className="font-preview">
      <bdi translate="no" style={style}>
        {font}
      </bdi>
    </div>
  )
}
