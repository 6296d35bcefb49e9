// A date in a dialog. It is typed in the order in which the cells concerned show theirs, which the browser's own field does
// not know, or picked from the calendar of that field.

import { type InputHTMLAttributes, type KeyboardEvent, useRef, useState } from 'react'
import { tr } from '../../../i18n'
import { todaySerial } from '../../conditional'
import { dateSerial } from '../../model/dates'
import { cellToEntry, readTyped } from '../../model/text/entry'
import { showsDate } from '../../model/text/formatCodes'
import { formattedText, PARSE_LOCALE } from '../../model/text/formats'
import { type DateOrder, shortDateIn } from '../../model/text/typedDates'

interface DateInputProps
  extends Omit<
    InputHTMLAttributes<HTMLInputElement>,
    'type' | 'dir' | 'value' | 'onChange' | 'onBlur' | 'onKeyDown'
  > {
  /** Such as 2026-10-05 or 2026-10-05T14:30. What is no date stands there as it was typed. */
  value: string
  /** Of day and month in the dates there. */
  order?: DateOrder
  hasTime?: boolean
  onChange: (value: string) => void
}

export function DateInput(props: DateInputProps) {
  const { value, order = PARSE_LOCALE, hasTime = false, onChange, ...input } = props
  const [typed, setTyped] = useState<string | null>(null)
  const calendar = useRef<HTMLInputElement>(null)
  const serial = momentOf(value)
  const shown = (moment: number) => cellToEntry({ v: moment, s: { fmt: shortDateIn(order) } })
  const stored = (moment: number) => formattedText(moment, hasTime ? 'yyyy-mm-dd"T"hh:mm' : 'yyyy-mm-dd')

  const type = (text: string) => {
    setTyped(text)
    const { value: moment, fmt = '' } = readTyped(text, { order }) ?? {}
    onChange(typeof moment === 'number' && showsDate(fmt) ? stored(moment) : text)
  }
  const pick = (day: string) => {
    setTyped(null)
    onChange(day)
  }
  const openCalendar = (event: KeyboardEvent) => {
    if (!event.altKey || event.key !== 'ArrowDown') return
    event.preventDefault()
    calendar.current?.showPicker()
  }
  return (
    <span className="date-input">
      <input
        dir="ltr"
        spellCheck={false}
        placeholder={shown(todaySerial())}
        {...input}
        value={typed ?? (serial === undefined ? value : shown(serial))}
        onChange={({ target }) => type(target.value)}
        onBlur={() => setTyped(null)}
        onKeyDown={openCalendar}
      />
      <input
        ref={calendar}
        type={hasTime ? 'datetime-local' : 'date'}
        tabIndex={-1}
        aria-label={tr('منتقي التاريخ')}
        value={serial === undefined ? '' : stored(serial)}
        onChange={({ target }) => pick(target.value)}
      />
    </span>
  )
}

/** A file has the number of a day in place of its date. */
const DAY_NUMBER = /^[1-9]\d{4}(?:\.\d+)?$/

/** The serial of a value of such a field; undefined for any other text. */
export function momentOf(value: string): number | undefined {
  const [day, time = '0:0'] = value.split('T')
  const [hours, minutes] = time.split(':').map(Number)
  const serial = DAY_NUMBER.test(day) ? Number(day) : dateSerial(day)
  return serial === undefined ? undefined : serial + (60 * hours + minutes) / 1440
}
