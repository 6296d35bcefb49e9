// What a chart's values are where they say more than a number, by the formats of their cells.

import { highest } from '../../../../common/longLists'
import type { Unit } from '../../drawing/charts'
import { elapsedCode, showsDate, showsPercent, showsTime } from '../model/text/formatCodes'
import { formattedText } from '../model/text/formats'

/** Of a day. */
const TIMES = [1 / 24, 1 / 1440, 1 / 86_400]
/** Fewer of them are counted in the next smaller one. */
const LEAST_COUNT = 2

/** Nothing for a format that shows no day. */
export function dayUnit(format: string): (Unit & { write: (day: number) => string }) | undefined {
  return showsDate(format) ? { size: 1, format, write: day => formattedText(day, format) } : undefined
}

/** `formats` are those of all series. Nothing where these differ: one axis cannot speak for both. */
export function unitOf(formats: readonly string[], values: readonly number[]): Unit | undefined {
  const [format] = formats
  if (!format) return undefined
  if (formats.every(showsPercent)) {
    const decimals = Math.max(...formats.map(code => /\.([0#?]+)/.exec(code)?.[1].length ?? 0))
    return { size: 0.01, format, decimals, write: (_value, plain) => `${plain}%` }
  }
  if (!formats.every(showsTime)) return undefined
  const most = highest(values.map(Math.abs))
  const code = elapsedCode(format)
  return {
    size: TIMES.find(size => most >= LEAST_COUNT * size) ?? TIMES[2],
    format,
    write: value => formattedText(value, code),
  }
}
