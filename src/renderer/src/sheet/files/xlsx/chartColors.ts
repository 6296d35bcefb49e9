// Colours of file charts. A chart here takes a palette or the theme's accents, and no colours of its own.

import { attribute, childrenNamed, elementsIn, type XmlElement } from '../../../office'
import { COLOR_SCHEMES } from '../../../themes'
import { PALETTES } from '../../charts/palettes'
import type { BookTheme } from '../../model/records'
import { DEFAULT_THEME } from '../../model/theme'
import { first, numberOf } from './parts'

const ACCENTS = [1, 2, 3, 4, 5, 6].map(n => `accent${n}`)

/** "#rrggbb", or a name such as "accent1". */
function colorIn(holder: XmlElement | undefined): string | undefined {
  const [color] = holder ? elementsIn(holder) : []
  if (!color) return undefined
  const value = attribute(color, 'val')
  return color.local === 'srgbClr' ? `#${value.toLowerCase()}` : value
}

/** Of a series or a point: its fill, or else its line, or else its markers. Nothing for an automatic one. */
const colorOf = (owner: XmlElement) =>
  colorIn(first(owner, 'spPr', 'solidFill')) ??
  colorIn(first(owner, 'spPr', 'gradFill', 'gsLst', 'gs')) ??
  colorIn(first(owner, 'spPr', 'ln', 'solidFill')) ??
  colorIn(first(owner, 'marker', 'spPr', 'solidFill'))

/** Undefined where the theme's accents are taken in turn, by name or by value; null for colours that no palette has. */
export function paletteOf(
  series: readonly XmlElement[],
  bySlice: boolean,
  accents: readonly string[],
): string | undefined | null {
  const chosen = series
    .flatMap((each, i) => {
      const points = childrenNamed(each, 'dPt').map(point => ({
        turn: bySlice ? (numberOf(first(point, 'idx'), 'val') ?? 0) : i,
        color: colorOf(point),
      }))
      return bySlice ? points : [{ turn: i, color: colorOf(each) }, ...points]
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
