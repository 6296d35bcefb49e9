// The colours that a chart's series take in turn.

import { mix } from '../../themes/colors'
import { SERIES } from '../theme'
import type { ChartSettings } from './context'

export const PALETTES: Readonly<Record<string, readonly string[]>> = {
  default: SERIES,
  green: ['#107c41', '#33a165', '#6cc28f', '#a7dcb9', '#0b5a2f', '#4f8a69', '#87b39a', '#c3dccb'],
  blue: ['#1f4e79', '#2e75b6', '#5b9bd5', '#9dc3e6', '#203864', '#4472c4', '#8faadc', '#b4c7e7'],
  warm: ['#c55a11', '#ed7d31', '#f4b183', '#ffc000', '#bf9000', '#e46c0a', '#f8cbad', '#ffe699'],
  gray: ['#262626', '#595959', '#7f7f7f', '#a6a6a6', '#404040', '#8c8c8c', '#bfbfbf', '#d9d9d9'],
}

export const PALETTE_LABELS: Readonly<Record<string, string>> = {
  default: 'متعددة',
  green: 'أخضر',
  blue: 'أزرق',
  warm: 'دافئة',
  gray: 'رمادي',
}

/** How far each further round of the same colours goes towards black or white. */
const ROUNDS: readonly (readonly [to: string, amount: number])[] = [
  ['#000000', 0],
  ['#000000', 0.45],
  ['#ffffff', 0.5],
  ['#000000', 0.7],
  ['#ffffff', 0.72],
  ['#000000', 0.25],
  ['#ffffff', 0.28],
]

/** Series beyond the last colour take shades of the same ones, so that none looks like another. */
export function colorAt(colors: readonly string[], i: number): string {
  const [to, amount] = ROUNDS[Math.floor(i / colors.length) % ROUNDS.length]
  const color = colors[i % colors.length]
  return amount ? mix(color, to, amount) : color
}

/** Its own colours come first. Without a palette it takes the accents of a theme. */
export function chartColors(
  { palette, colors = [] }: Pick<ChartSettings, 'palette' | 'colors'>,
  accents: readonly string[],
): readonly string[] {
  const all = palette ? paletteColors(palette) : accents
  if (!colors.some(Boolean)) return all
  const length = all.length * Math.ceil((colors.length + 1) / all.length)
  return Array.from({ length }, (_, i) => colors[i] || colorAt(all, i))
}

const paletteColors = (name: string): readonly string[] =>
  Object.hasOwn(PALETTES, name) ? PALETTES[name] : PALETTES.default
