// Colours of file charts. A chart here takes a palette or the theme's accents, and no colours of its own.

import { attribute, elementsIn, type FileSeries, type XmlElement } from '../../../office'
import { COLOR_SCHEMES } from '../../../themes'
import { PALETTES } from '../../charts/palettes'
import type { BookTheme } from '../../model/records'
import { DEFAULT_THEME } from '../../model/theme'
import { first } from './parts'

const ACCENTS = [1, 2, 3, 4, 5, 6].map(n => `accent${n}`)

/** "#rrggbb", or a name such as "accent1". */
function colorIn(holder: XmlElement | undefined): string | undefined {
  const [color] = holder ? elementsIn(holder) : []
  if (!color) return undefined
  const value = attribute(color, 'val')
  return color.local === 'srgbClr' ? `#${value.toLowerCase()}` : value
}

/** Undefined where the theme's accents are taken in turn, by name or by value; null for colours that no palette has. */
export function paletteOf(
  series: readonly FileSeries[],
  bySlice: boolean,
  accents: readonly string[],
): string | undefined | null {
  const chosen = series
    .flatMap(({ color, points }, i) => {
      const own = points.map(point => ({ turn: bySlice ? point.index : i, color: point.color }))
      return bySlice ? own : [{ turn: i, color }, ...own]
    })
    .filter(({ color }) => color)
  const fits = (colors: readonly string[]) =>
    chosen.every(({ turn, color }) => color === colors[turn % colors.length].toLowerCase())
  if (fits(ACCENTS) || fits(accents)) return undefined
  return Object.keys(PALETTES).find(name => fits(PALETTES[name])) ?? null
}

/** The theme that has the accents of a file's theme part, unless that is the usual one. */
export function chartTheme(part: XmlElement | undefined): BookTheme | undefined {
  const scheme = first(part, 'themeElements', 'clrScheme')
  const accents = ACCENTS.map(name => colorIn(first(scheme, name))).join()
  const colors = COLOR_SCHEMES.find(each => each.accents.join().toLowerCase() === accents)?.id
  return colors && colors !== DEFAULT_THEME.colors ? { ...DEFAULT_THEME, colors } : undefined
}
