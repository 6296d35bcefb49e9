// Colours of file charts. Where a palette or the theme has them, a chart goes on following that.

import { PALETTES } from '../../../drawing/charts'
import { type FileSeries, namedColorIn, type XmlElement } from '../../../office'
import { COLOR_SCHEMES } from '../../../themes'
import type { BookTheme, ChartDef } from '../../model/records'
import { DEFAULT_THEME } from '../../model/theme'
import { first } from './parts'

const MOST_COLORS = 255

const ACCENTS = [1, 2, 3, 4, 5, 6].map(n => `accent${n}`)

/** Nothing where the theme's accents are taken in turn, by name or by value. A palette's name, or else the colours. */
export function colorsOf(
  series: readonly FileSeries[],
  bySlice: boolean,
  accents: readonly string[],
): Pick<ChartDef, 'palette' | 'colors'> {
  const chosen = bySlice
    ? series.slice(0, 1).flatMap(({ points }) => points.map(({ index, color }) => ({ turn: index, color })))
    : series.map(({ color }, turn) => ({ turn, color }))
  const given = chosen.filter(({ color }) => color)
  const fits = (colors: readonly string[]) =>
    given.every(({ turn, color }) => color === colors[turn % colors.length].toLowerCase())
  if (fits(ACCENTS) || fits(accents)) return {}
  const palette = Object.keys(PALETTES).find(name => fits(PALETTES[name]))
  if (palette) return { palette }
  const colors: string[] = []
  for (const { turn, color = '' } of given) {
    const own = color.startsWith('#') ? color : (accents[ACCENTS.indexOf(color)]?.toLowerCase() ?? '')
    if (turn >= MOST_COLORS || own === accents[turn % accents.length].toLowerCase()) continue
    while (colors.length < turn) colors.push('')
    colors[turn] = own
  }
  return { colors }
}

/** The theme with the accents of a file's theme part, unless that is the usual one. */
export function chartTheme(part: XmlElement | undefined): BookTheme | undefined {
  const scheme = first(part, 'themeElements', 'clrScheme')
  const accents = ACCENTS.map(name => namedColorIn(first(scheme, name)))
  if (!accents.every(color => color?.startsWith('#'))) return undefined
  const isSame = (each: readonly string[]) => each.join().toLowerCase() === accents.join()
  const colors = COLOR_SCHEMES.find(each => isSame(each.accents))?.id ?? accents.join(' ')
  return colors !== DEFAULT_THEME.colors ? { ...DEFAULT_THEME, colors } : undefined
}
