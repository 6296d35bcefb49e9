// Series: each line of the selection filled from its first cell, by a step.

import { useState } from 'react'
import { isolate, trWith } from '../../../i18n'
import { type Choice, ChoiceBox } from '../../../ui'
import {
  clippedRange,
  type Hosted,
  type HostedProps,
  type SheetController,
  tellingLosses,
  useController,
} from '../../commands'
import { todaySerial } from '../../conditional'
import { cellCount, rangeName } from '../../model/address'
import { fillSeries, type SeriesOptions } from '../../model/filling'
import { cellToEntry, latinNumber, readTyped, typingIn } from '../../model/text/entry'
import { PARSE_LOCALE } from '../../model/text/formats'
import { shortDateIn } from '../../model/text/typedDates'
import { readNumber } from '../../model/text/typedNumbers'
import { OkDialog, TextBox } from '../parts'

/**
 * SeriesDialog is a hoisted function declaration, so it can be named here, above its body.
 */
export const SERIES_DIALOG: Hosted = { slot: 'editing', View: SeriesDialog }

const LINES: readonly Choice<string>[] = [
  { value: 'rows', label: 'الصفوف' },
  { value: 'cols', label: 'الأعمدة' },
]

const TYPES: readonly Choice<SeriesOptions['type']>[] = [
  { value: 'linear', label: 'خطي', en: 'Linear' },
  { value: 'growth', label: 'نمو' },
  { value: 'date', label: 'تاريخ' },
]

/**
 * The chosen unit goes to fillSeries with the other types as well; the box for it is merely not
 * drawn then.
 */
const UNITS: readonly Choice<SeriesOptions['unit']>[] = [
  { value: 'day', label: 'يوم' },
  { value: 'weekday', label: 'يوم عمل' },
  { value: 'month', label: 'شهر' },
  { value: 'year', label: 'سنة' },
]

/**
 * The sheet and selection are taken when the fill is asked for. applyLarge gets the cell count
 * ahead of the work, and the writing sits in a callback, so no cell is touched until that is
 * called.
 */
function fill(ctl: SheetController, options: SeriesOptions): void {
  const { book, sheet, calc, sel } = ctl
  const range = clippedRange(ctl)
  void ctl.applyLarge('cells', cellCount(range), () => {
    const write = () => fillSeries(book, sheet, calc, range, options, ctl.filteredOf())
    // The range that tellingLosses gives back replaces the selected one, so the selection ends on
    // what was worked on, while the rest of the selection's fields are carried over.
    ctl.select({ ...sel, range: tellingLosses(ctl, sheet, range, write) }, false)
  })
}

function SeriesDialog({ onClose }: HostedProps<void>) {
  const ctl = useController()
  const { range } = ctl.sel
  // The longer side gives the first guess. A1:E2 spans 4 columns against 1 row, so it starts with
  // rows; A1:B9 has 1 against 8 and starts with columns, as does a square or a single cell.
  const [lines, setLines] = useState(range.right - range.left > range.bottom - range.top ? 'rows' : 'cols')
  const [type, setType] = useState<SeriesOptions['type']>('linear')
  const [unit, setUnit] = useState<SeriesOptions['unit']>('day')
  const [step, setStep] = useState('1')
  const [stop, setStop] = useState('')
  // The date order and decimal sign come from the selected cells, so both fields are read as if
  // typed there.
  const { order, decimal } = typingIn(ctl.sheet, range)
  // Kept apart from the typed text: a stop that reads as something other than a number disables
  // the dialog, while an empty one means no stop.
  const end = readTyped(stop, { order, decimal })?.value
  // Undefined says that no number could be read, and the dialog is disabled for that only when the
  // field has text in it.
  const by = readNumber(latinNumber(step).trim(), decimal)?.value
  // Unreadable fields have disabled the dialog by now, so what is missing here was left empty: an
  // empty step counts as 1 and an empty stop is passed as null.
  const apply = () => {
    onClose()
    fill(ctl, {
      byRows: lines === 'rows',
      type,
      unit,
      step: by || 1,
      stop: typeof end === 'number' ? end : null,
    })
  }
  // This text is already translated and holds the range's name, so it serves the box as both label
  // and en.
  const caption = trWith('السلسلة في ({0})', isolate(rangeName(range)))
  return (
    <OkDialog
      title="سلسلة"
      disabled={(!!step.trim() && by === undefined) || (!!stop.trim() && typeof end !== 'number')}
      onSubmit={apply}
      onClose={onClose}
    >
      <ChoiceBox label={caption} en={caption} options={LINES} value={lines} onChange={setLines} />
      <div className="field-pair">
        <ChoiceBox label="النوع" options={TYPES} value={type} onChange={setType} />
        {type === 'date' && (
          <ChoiceBox label="وحدة التاريخ" options={UNITS} value={unit} onChange={setUnit} />
        )}
      </div>
      <div className="field-pair">
        <TextBox label="قيمة الخطوة" autoFocus value={step} onChange={setStep} />
        <TextBox
          label="قيمة التوقف"
          placeholder={
            type === 'date'
              ? cellToEntry({ v: todaySerial(), s: { fmt: shortDateIn(order ?? PARSE_LOCALE) } })
              : ' '
          }
          value={stop}
          onChange={setStop}
        />
      </div>
    </OkDialog>
  )
}
