// How a merge field of a Word file has its values written: as amounts, as dates, in capitals, with words around them.

import { formatControlDate } from '../../schema/plainText'
import type { Side } from '../../schema/sides'
import { dateIn } from '../../text/model/dates'

const SWITCH = /\\([#@*bf])\s*(?:"((?:\\.|[^"\\])*)"|([^\s"\\]+))/gi
const IDLE = /^(MERGE|CHAR)FORMAT$/i

/** Of the code of a field, those that are known here. */
export const switchesIn = (code: string): string =>
  [...code.matchAll(SWITCH)]
    .filter(([, , quoted, plain]) => !IDLE.test(quoted ?? plain))
    .map(([text]) => text)
    .join(' ')

const CASES: Record<string, (text: string) => string> = {
  upper: text => text.toLocaleUpperCase(),
  lower: text => text.toLocaleLowerCase(),
  firstcap: text => text.replace(/\p{L}/u, letter => letter.toLocaleUpperCase()),
  caps: text => text.replace(/(?<![\p{L}\p{M}'’])\p{L}/gu, letter => letter.toLocaleUpperCase()),
}

/** "#,##0.00" and the like, with its signs; a text that is no number stays as it is. */
function asNumber(text: string, picture: string): string {
  const plain = text.replace(/[,\s٬]/g, '')
  const value = Number(plain)
  if (!plain || !Number.isFinite(value)) return text
  const [positive, negative, zero] = picture.split(';')
  const form = value < 0 && negative ? negative : value === 0 && zero !== undefined ? zero : positive
  const sign = value < 0 && !negative ? '-' : ''
  return form
    .replace(/[#0](?:[#0,]*[#0])?(?:\.[#0]+)?|\.[#0]+/, places => {
      const [whole, decimals = ''] = places.split('.')
      return (
        sign +
        new Intl.NumberFormat('en', {
          useGrouping: whole.includes(','),
          minimumIntegerDigits: Math.min(21, Math.max(1, whole.replace(/[^0]/g, '').length)),
          minimumFractionDigits: Math.min(20, decimals.replace(/[^0]/g, '').length),
          maximumFractionDigits: Math.min(20, decimals.length),
        }).format(Math.abs(value))
      )
    })
    .replaceAll("'", '')
}

/** What tells how a date is read and written: its column, and the line that it comes into. */
export interface DateManner {
  isMonthFirst?: boolean
  side?: Side | null
}

/** Hours and minutes. Lists hold days. */
const TIMES = /[hHms]|am\/pm/

/** "d MMMM yyyy" or "DD/MM/YYYY", with words in quotation marks; a text that is no date stays as it is. */
function asDate(text: string, picture: string, { isMonthFirst = false, side }: DateManner): string {
  const day = dateIn(text, isMonthFirst)
  const parts = picture.split("'")
  if (Number.isNaN(day) || parts.some((part, at) => at % 2 === 0 && TIMES.test(part))) return text
  const iso = new Date(day).toISOString().slice(0, 10)
  const language = side && (side === 'rtl' ? 'ar' : 'en')
  return parts.map((part, at) => (at % 2 ? part : formatControlDate(iso, part, language))).join('')
}

/** The value of a recipient as the field shows it. */
export function shownWith(value: string, switches: string, manner: DateManner = {}): string {
  let text = value
  let [before, after] = ['', '']
  for (const [, name, quoted, plain] of switches.matchAll(SWITCH)) {
    const given = quoted?.replace(/\\(.)/g, '$1') ?? plain
    if (name === '#') text = asNumber(text, given)
    else if (name === '@') text = asDate(text, given, manner)
    else if (name === '*')
      text = (Object.hasOwn(CASES, given.toLowerCase()) && CASES[given.toLowerCase()](text)) || text
    else if (name.toLowerCase() === 'b') before = given
    else after = given
  }
  return text && before + text + after
}
