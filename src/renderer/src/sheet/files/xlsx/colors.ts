// File colours: explicit, indexed and theme colours of a workbook, with their tint, as plain colours.

import type { XmlElement } from '../../../office'
import { attribute, childrenNamed } from '../../../office'
import type { Color } from '../../model/records'
import { first, numberOf } from './parts'

/** The palette of old programs, from its ninth colour on; the first eight are the same as the ninth to sixteenth. */
const PALETTE = (
  '000000 ffffff ff0000 00ff00 0000ff ffff00 ff00ff 00ffff 800000 008000 000080 808000 800080 008080 c0c0c0 808080 ' +
  '9999ff 993366 ffffcc ccffff 660066 ff8080 0066cc ccccff 000080 ff00ff ffff00 00ffff 800080 800000 008080 0000ff ' +
  '00ccff ccffff ccffcc ffff99 99ccff ff99cc cc99ff ffcc99 3366ff 33cccc 99cc00 ffcc00 ff9900 ff6600 666699 969696 ' +
  '003366 339966 003300 333300 993300 993366 333399 333333'
).split(' ')
const INDEXED: readonly Color[] = [...PALETTE.slice(0, 8), ...PALETTE].map(digits => `#${digits}`)

/** The window's own text and background. */
const SYSTEM: Readonly<Record<number, Color>> = { 64: '#000000', 65: '#ffffff' }

/** In the order in which cells count them: light before dark, unlike the theme's own order. */
const THEME = ['lt1', 'dk1', 'lt2', 'dk2', 'accent1', 'accent2', 'accent3', 'accent4', 'accent5', 'accent6']
const LINKS = ['hlink', 'folHlink']
const OFFICE =
  '#ffffff #000000 #e7e6e6 #44546a #4472c4 #ed7d31 #a5a5a5 #ffc000 #5b9bd5 #70ad47 #0563c1 #954f72'.split(' ')

export type ReadColor = (element: XmlElement | undefined) => Color | undefined

const digitsOf = (text: string) => (/^(?:[\da-f]{2})?[\da-f]{6}$/i.test(text) ? text.slice(-6) : undefined)

function themeColorsOf(theme: XmlElement | undefined): Color[] {
  const scheme = first(theme, 'themeElements', 'clrScheme')
  return [...THEME, ...LINKS].map((name, i) => {
    const [color] = first(scheme, name)?.children.filter(child => typeof child !== 'string') ?? []
    const digits = digitsOf(attribute(color, 'lastClr') || attribute(color, 'val'))
    return digits ? `#${digits.toLowerCase()}` : OFFICE[i]
  })
}

/** What shapes call the text and background colours. */
const OF_SHAPES = ['bg1', 'tx1', 'bg2', 'tx2']

/** The theme's colours by all names that a drawing may give them. */
export function namedColors(theme: XmlElement | undefined): Map<string, Color> {
  const colors = themeColorsOf(theme)
  return new Map([...THEME, ...LINKS, ...OF_SHAPES].map((name, i) => [name, colors[i % colors.length]]))
}

/** Reads a colour by the workbook's theme and palette; nothing for an automatic one. */
export function colorReader(theme: XmlElement | undefined, styles: XmlElement | undefined): ReadColor {
  const themeColors = themeColorsOf(theme)
  const own = childrenNamed(first(styles, 'colors', 'indexedColors'), 'rgbColor').map(element => {
    const digits = digitsOf(attribute(element, 'rgb'))
    return digits && `#${digits.toLowerCase()}`
  })

  const plain = (element: XmlElement): Color | undefined => {
    const digits = digitsOf(attribute(element, 'rgb'))
    if (digits) return `#${digits.toLowerCase()}`
    const theme = numberOf(element, 'theme')
    if (theme !== undefined) return themeColors[theme]
    const index = numberOf(element, 'indexed')
    return index === undefined ? undefined : (own[index] ?? INDEXED[index] ?? SYSTEM[index])
  }
  return element => {
    const color = element && plain(element)
    const tint = numberOf(element, 'tint')
    return color && tint ? tinted(color, tint) : color
  }
}

/** Lighter for a tint above 0, darker below: only the lightness changes. */
function tinted(color: Color, tint: number): Color {
  const [r, g, b] = [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16) / 255)
  const max = Math.max(r, g, b)
  const min = Math.min(r, g, b)
  const light = (max + min) / 2
  const share = Math.min(1, Math.max(-1, tint))
  const next = share < 0 ? light * (1 + share) : light * (1 - share) + share
  const spread = max - min
  const saturation = spread ? spread / (1 - Math.abs(2 * light - 1)) : 0
  const nextSpread = saturation * (1 - Math.abs(2 * next - 1))
  const channels = [r, g, b].map(channel => {
    const value = spread ? next + ((channel - light) / spread) * nextSpread : next
    return Math.round(Math.min(1, Math.max(0, value)) * 255)
  })
  return `#${channels.map(value => value.toString(16).padStart(2, '0')).join('')}`
}
