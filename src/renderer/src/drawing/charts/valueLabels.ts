// Values beside their marks: short, or as a file's number format shows them, such as "£"0.0,"k" or 0%.

import { roundTo } from '../../../../common/rounding'
import type { ChartContext } from './context'
import { type Anchor, ON_PAGE, text } from './marks'
import { briefly, compact, type Scale, tickText } from './scale'

/**
 * The groups catch what is printed: quoted words, an escaped character, a currency sign. Other
 * brackets, such as [Red], and pairs such as _) match without a group, so inText drops them.
 */
const LITERALS = /"([^"]*)"|\\(.)|\[\$([^\]-]*)[^\]]*\]|\[[^\]]*\]|[_*]./g

const inText = (part: string) =>
  part.replace(LITERALS, (_all, quoted = '', escaped = '', currency = '') => quoted + escaped + currency)

export function valueLabel(value: number, format = 'General', apart?: number): string {
  // Splits only at semicolons outside quotes, those with an even number of quotes after them.
  const [positive, negative] = format.split(/;(?=(?:[^"]*"[^"]*")*[^"]*$)/)
  // A negative part brings its own marks, so no minus is added: -5 in 0;(0) gives (5).
  const code = (value < 0 && negative) || positive
  const sign = value < 0 && !negative ? '-' : ''
  // Quoted words may hold digits and commas of their own.
  const bare = code.replace(LITERALS, all => ' '.repeat(all.length))
  const digits = /[#0?][#0?.,]*/.exec(bare)
  if (!digits || /general|[dmyhs]/i.test(bare)) return briefly(value, apart)
  const [whole, decimals = ''] = digits[0].split('.')
  // Commas at the end each divide by a thousand: 1500 in "£"0.0,"k" gives £1.5k.
  const thousands = /,*$/.exec(digits[0])![0].length
  const shown = (Math.abs(value) / 1000 ** thousands) * (bare.includes('%') ? 100 : 1)
  const text = shown.toLocaleString('en-US', {
    useGrouping: /,[#0?]/.test(whole),
    minimumFractionDigits: decimals.replace(/[^0]/g, '').length,
    maximumFractionDigits: decimals.replace(/,/g, '').length,
  })
  // Blanking kept the length of the code, so an index found in bare also holds here.
  const [before, after] = [code.slice(0, digits.index), code.slice(digits.index + digits[0].length)]
  return (sign + inText(before) + text + inText(after)).trim()
}

const inUnit = (unit: ChartContext['unit'], count: number, plain: string) =>
  unit ? unit.write(count * unit.size, plain) : plain

type Written = Pick<ChartContext, 'def' | 'unit' | 'decimals'>

export function labelOf({ def, unit, decimals }: Written, value: number): string {
  if (def.format !== undefined) return inUnit(unit, value, valueLabel(value, def.format, decimals))
  // Rounding touches only the shown text; inUnit still gets the exact value.
  const shown = unit?.decimals === undefined ? value : roundTo(value, unit.decimals)
  return inUnit(unit, value, compact(shown, decimals))
}

/** A value beside an axis. */
export const tickOf = (
  { unit }: Pick<ChartContext, 'unit'>,
  value: number,
  scale: Pick<Scale, 'step'>,
): string => inUnit(unit, value, tickText(value, scale))

/**
 * The size follows the style: 10 on a sheet, 11 on a page.
 */
export const labelAt = (
  context: Written & Pick<ChartContext, 'style'>,
  value: number,
  x: number,
  y: number,
  anchor: Anchor = 'middle',
  ink = ON_PAGE.ink,
  weight?: number,
): string => text(labelOf(context, value), x, y, anchor, context.style.labels.size, ink, weight)
