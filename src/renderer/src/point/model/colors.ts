// The arithmetic of theme colours. What is not six hexadecimal digits counts as black.

import { mix as mixHex } from '../../themes/colors'

export const WHITE = '#ffffff'
export const BLACK = '#000000'

export const hexOf = (color: string) => `#${/^#?([0-9a-f]{6})$/i.exec(color.trim())?.[1] ?? '000000'}`

/** The colour `amount` of the way from one to the other. */
export const mix = (color: string, other: string, amount: number): string =>
  mixHex(hexOf(color), hexOf(other), amount)

export function isDark(color: string): boolean {
  const [red, green, blue] = [1, 3, 5].map(at => Number.parseInt(hexOf(color).slice(at, at + 2), 16))
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue < 128
}

/** Behind the rows under a header, in a table of that colour. */
export const rowTint = (color: string, isBand: boolean): string => mix(WHITE, color, isBand ? 0.2 : 0.08)
