// Chart data from a table of cell texts, as people write numbers in Arabic and in English.
import { latinNumerals } from '../../../../common/digits'
import { writtenNumber } from '../../../../common/writtenNumbers'
import type { ChartSpec } from '../spec'
import { nums } from './data'

/** The first row names the series, the first cell of each other row its category. An empty column is no series. */
export function chartFromTable(type: string, title: string, table: string[][]): ChartSpec {
  const [header = [], ...rows] = table
  const filled = rows.filter(row => row.some(cell => cell?.trim()))
  const columns = header.slice(1).map((name, i) => ({
    name: name?.trim() ? name : '',
    values: filled.map(row => cellNumber(row[i + 1] ?? '')),
  }))
  const series = columns.filter(({ values }) => nums(values).length)
  return {
    kind: 'chart',
    type,
    title,
    categories: filled.map(row => row[0] ?? ''),
    series: series.length ? series : columns,
  }
}

// What stands around a number and says nothing of its size: blanks, thousands signs, per cent signs, marks of
// direction (U+061C is one), currency signs, and the currencies that Arabic writes as initials.
const NOISE =
  /[\s\u066c%\u066a\p{Sc}\p{Cf}]|(?:ر\.س|د\.إ|ج\.م|د\.ك|ر\.ق|د\.ب|ر\.ع|د\.أ|د\.ع|ل\.س|ل\.ل|د\.ل|د\.ت|د\.ج|د\.م|ر\.ي|ج\.س)\.?/gu

const TIME = /^([+-]?)(\d+):([0-5]\d)(?::([0-5]\d))?$/

/** In its first part: 5:30 is 5.5. */
function timeNumber(text: string): number | null {
  const [, sign, first, second, third = 0] = TIME.exec(text) ?? []
  if (first === undefined) return null
  const value = Number(first) + Number(second) / 60 + Number(third) / 3600
  return Number((sign === '-' ? -value : value).toPrecision(6))
}

/** The number in a cell; null when it holds none. A percentage counts as it is written: 45% is 45. */
export function cellNumber(text: string): number | null {
  const plain = latinNumerals(text.replace(NOISE, '')).replaceAll('\u060c', ',')
  const time = timeNumber(plain)
  if (time !== null) return time
  const [, bracketed] = /^\((.+)\)$/.exec(plain) ?? []
  const value = writtenNumber(bracketed ?? plain)
  return bracketed && value ? -Math.abs(value) : value
}
