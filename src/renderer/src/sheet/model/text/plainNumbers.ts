// Plain numbers: the commonest formats written without the renderer, which takes twenty times as long.
// Find and filters need the texts of a million numbers.

/** Null where only the renderer knows the text. */
export type QuickWriter = (value: number) => string | null

const POWERS = Array.from({ length: 16 }, (_, i) => 10 ** i)

/** Halves, and what is rounded to nothing, have rules of their own. */
function rounded(scaled: number): number | null {
  const whole = Math.round(scaled)
  return whole > 0 && whole < 1e12 && Math.abs(scaled - whole) < 0.499 ? whole : null
}

/** General shows ten digits. Both sides of the point are written as small integers, which is fastest. */
function writeGeneral(value: number): string | null {
  const size = Math.abs(value)
  if (Number.isInteger(value)) return size < 1e11 ? String(value) : null
  if (!(size >= 1e-4 && size < 1e9)) return null
  let places = 9
  while (size >= POWERS[10 - places]) places--
  const digits = rounded(size * POWERS[places])
  if (digits === null) return null
  const whole = Math.floor(digits / POWERS[places]) | 0
  let rest = (digits - whole * POWERS[places]) | 0
  for (; places && rest % 10 === 0; places--) rest = (rest / 10) | 0
  const text = places ? `${whole}.${String(rest).padStart(places, '0')}` : String(whole)
  return value < 0 ? `-${text}` : text
}

const AROUND = String.raw`(?:"[^"\d;]*"|[\\_*][^\d;]|\[\$[^\]\d;]*\]|\[[a-z]{3,}\]|[ $€£¥()+-])*`
/** Whole digits, with or without groups, and fixed decimals, between texts. */
const FIXED = new RegExp(String.raw`^${AROUND}(#,##)?0(?:\.(0+))?(%)?${AROUND}$`, 'i')

/** `render` is asked once for each sign, for what stands around the digits. */
export function quickWriter(code: string, render: (value: number) => string): QuickWriter {
  if (code === 'General') return writeGeneral
  if (/\[[<>=]/.test(code)) return () => null
  const [first, second = first] = code.split(';')
  const positive = fixedWriter(first, () => render(1))
  const negative = fixedWriter(second, () => render(-1))
  return value => (value > 0 ? positive(value) : negative(-value))
}

function fixedWriter(section: string, sample: () => string): QuickWriter {
  const found = FIXED.exec(section)
  const around = found && /^(\D*)1(?:00)?(?:\.0+)?(\D*)$/.exec(sample())
  if (!found || !around) return () => null
  const [, isGrouped, { length: places } = '', isPercent] = found
  const [, before, after] = around
  const scale = 10 ** (places + (isPercent ? 2 : 0))
  return size => {
    const whole = rounded(size * scale)
    if (whole === null) return null
    const digits = String(whole).padStart(places + 1, '0')
    const point = digits.length - places
    let text = places ? `.${digits.slice(point)}` : ''
    let end = point
    for (; isGrouped && end > 3; end -= 3) text = `,${digits.slice(end - 3, end)}${text}`
    return before + digits.slice(0, end) + text + after
  }
}
