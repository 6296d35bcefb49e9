// The Number tab: a category, its settings and a sample.

import { type ReactNode, useEffect, useState } from 'react'
import { tr } from '../../../i18n'
import { CheckBox, ChoiceBox, NumberBox } from '../../../ui'
import { useController } from '../../commands'
import type { CellValue } from '../../model/records'
import { inSlices, STEP, type Steps } from '../../model/slices'
import { readableCode } from '../../model/text/formatCodes'
import { display } from '../../model/text/formats'
import type { Sheet } from '../../model/workbook'
import { ListBox, TextBox } from '../parts'
import { Captioned, FieldBox } from './controls'
import { clamp, type TabProps } from './form'
import {
  CATEGORIES,
  type Category,
  CUSTOM_CODES,
  codeOf,
  DATE_CODES,
  FRACTIONS,
  NEGATIVES,
  type Negative,
  type NumberSettings,
  SPECIAL,
  SYMBOLS,
  TIME_CODES,
  withChoice,
} from './numberFormats'

/**
 * The date has a fraction of a day, so the time codes have something to show as well.
 */
const SAMPLE = { number: 1234.5, negative: -1234.1, date: 46323.5625 }

const CATEGORY_ENTRIES = (Object.keys(CATEGORIES) as Category[]).map(value => ({ value, text: tr(value) }))
/**
 * An empty symbol would be an invisible entry, so it is given a label of its own.
 */
const SYMBOL_CHOICES = SYMBOLS.map(value => ({ value, label: value || 'بلا' }))

/**
 * Only null and the empty string are replaced by the sample number. A zero or false is a real
 * value and is shown as it is.
 */
const show = (value: CellValue, fmt: string | undefined) =>
  display(value === null || value === '' ? SAMPLE.number : value, { fmt })

export function NumberTab({ form: { number: settings }, set }: TabProps) {
  const { sheet, calc, sel } = useController()
  // The sample uses the top left cell of the selection, however many cells are selected.
  const value = calc.value(sheet, sel.range.top, sel.range.left)
  // Changes pass through withChoice together with the current settings, and the form receives the
  // whole result under number, not single settings.
  const change = (patch: Partial<NumberSettings>) => set({ number: withChoice(settings, patch) })
  const category = CATEGORIES[settings.cat]
  const sample = show(value, codeOf(settings))

  // The name is both the setting read for the current entry and the one written by a pick, so the
  // four lists differ only in their entries.
  const typeList = (
    name: 'dateCode' | 'timeCode' | 'fraction' | 'special',
    entries: { value: string; text: string }[],
  ) => (
    <Captioned title="النوع:">
      <ListBox
        label="النوع"
        rows={8}
        entries={entries}
        value={settings[name]}
        onChange={code => change({ [name]: code })}
      />
    </Captioned>
  )
  // Each entry shows the cell's own value written in that code. Text or an empty cell cannot be
  // read as a date, so the sample date stands in. The value of the entry remains the code.
  const dated = (code: string) => ({
    value: code,
    text: show(typeof value === 'number' ? value : SAMPLE.date, code).text,
  })
  const labelled = ({ value, label }: { value: string; label: string }) => ({ value, text: tr(label) })
  // Replaces only the negative style, so the entries follow the decimals, separator and symbol
  // chosen at the moment. The colour comes from the code as well.
  const negSample = (negative: Negative) => {
    const { text, color } = show(SAMPLE.negative, codeOf({ ...settings, negative }))
    return { value: negative, text, style: { color } }
  }

  // The functions are called only for the settings the category lists, and in that order, so
  // dates, for example, are not formatted while another category is open. The type demands a
  // control for each setting that a category can name.
  const controls: Record<(typeof category.settings)[number], () => ReactNode> = {
    // Rounds down, turns a value that is not a number into 0 and keeps the rest in range: 2.7
    // gives 2, and 45 gives 30.
    decimals: () => (
      <NumberBox
        label="المنازل العشرية:"
        min={0}
        max={30}
        value={settings.decimals}
        onChange={n => change({ decimals: clamp(Math.floor(n) || 0, 0, 30) })}
      />
    ),
    thousands: () => (
      <CheckBox
        label="استخدام فاصل الآلاف (,)"
        value={settings.thousands}
        onChange={thousands => change({ thousands })}
      />
    ),
    symbol: () => (
      <ChoiceBox
        label="الرمز:"
        options={SYMBOL_CHOICES}
        value={settings.symbol}
        onChange={symbol => change({ symbol })}
      />
    ),
    negative: () => (
      <Captioned title="الأرقام السالبة:">
        <ListBox
          label="الأرقام السالبة"
          dir="ltr"
          rows={4}
          entries={(Object.keys(NEGATIVES) as Negative[]).map(negSample)}
          value={settings.negative}
          onChange={negative => change({ negative })}
        />
      </Captioned>
    ),
    dateCode: () => typeList('dateCode', DATE_CODES.map(dated)),
    timeCode: () => typeList('timeCode', TIME_CODES.map(dated)),
    fraction: () => typeList('fraction', FRACTIONS.map(labelled)),
    special: () => typeList('special', SPECIAL.map(labelled)),
    custom: () => <CustomCode sheet={sheet} code={settings.custom} onChange={custom => change({ custom })} />,
  }

  return (
    <div className="number-tab">
      <Captioned title="الفئة:">
        <ListBox
          label="الفئة"
          rows={13}
          entries={CATEGORY_ENTRIES}
          value={settings.cat}
          onChange={cat => change({ cat })}
        />
      </Captioned>
      <div className="number-settings">
        <FieldBox title="عينة">
          <bdi className="number-sample" translate="no" style={{ color: sample.color }}>
            {sample.text}
          </bdi>
        </FieldBox>
        {category.settings.map(name => (
          <div key={name} data-setting={name}>
            {controls[name]()}
          </div>
        ))}
        <p className="hint">{tr(category.about)}</p>
      </div>
    </div>
  )
}

/**
 * Gathers the ready codes first and then those met in the cells. The set drops repeats and keeps
 * the order of first appearance, so codes from the sheet follow the ready ones.
 */
function* codesOf(sheet: Sheet): Steps<string[]> {
  const codes = new Set(CUSTOM_CODES)
  let count = 0
  for (const { s } of sheet.cells.values()) {
    if (s?.fmt) codes.add(s.fmt)
    // Counts cells without a format too, so a long stretch of plain ones also pauses at regular
    // intervals.
    if (++count % STEP === 0) yield
  }
  return [...codes]
}

function CustomCode({
  sheet,
  code,
  onChange,
}: {
  sheet: Sheet
  code: string
  onChange: (code: string) => void
}) {
  // The ready codes are shown at once, and the longer list replaces them when the search of the
  // sheet ends.
  const [codes, setCodes] = useState(CUSTOM_CODES)
  useEffect(() => {
    // Closing the tab or changing the sheet stops the search, so a list from an earlier sheet does
    // not replace the current one. A search that yields no list leaves the codes as they are.
    const closing = new AbortController()
    void inSlices(codesOf(sheet), closing.signal).then(all => all && setCodes(all))
    return () => closing.abort()
  }, [sheet])
  // The list shows the readable form, but a pick hands on the raw code.
  const entries = codes.map(value => ({ value, text: readableCode(value) }))
  return (
    <>
      <TextBox label="النوع:" dir="ltr" value={code} onChange={onChange} />
      <div className="field">
        <ListBox label="رموز التنسيق" dir="ltr" rows={7} entries={entries} value={code} onChange={onChange} />
      </div>
    </>
  )
}
