// The drawing theme: the colours, font and effect with which this window draws.

import { contrast } from '../themes/contrast'

export interface DrawingTheme {
  accent: string // '#' and six hexadecimal digits
  font: string
  effect: string
  isDefault: boolean // the document uses the default colour scheme
  dark?: boolean // of what the drawing stands on
}

export const INK = '#1d2733'
export const MUTED = '#5e6b78'
export const GRID = '#e3e6ea'

/** For words and lines that stand on the page itself, not on a fill of the drawing. */
const ON_LIGHT = { ink: INK, muted: MUTED, grid: GRID }
const ON_DARK = { ink: '#f2f4f7', muted: '#c3cad3', grid: '#ffffff40' }

const PALE = 2.2 // contrast with white

/** For words on a fill of the drawing. */
export const inkOn = (fill: string): string => (contrast(fill, '#ffffff') < PALE ? INK : '#ffffff')

/** Chart colours in the order in which series take them: apart from each other for colour-blind readers too. */
export const SERIES = ['#2a78d6', '#eb6834', '#1baf7a', '#eda100', '#e87ba4', '#008300', '#6250d6', '#e34948']

const DEFAULT_FONT = "'Segoe UI', Tahoma, Arial, sans-serif"

// One set of values per window. Drawing routines read them at the moment they draw.
export let BRAND = '#0f6e6e'
export let BRAND_DARK = '#0b5252'
export let BRAND_LIGHT = '#1a8585'
export let BRAND_BRIGHT = '#16a3a3'
export let SINGLE_SERIES = SERIES[0]
export let FONT = DEFAULT_FONT
export let EFFECT = 'none'
export let ON_PAGE = ON_LIGHT

let windowTheme: DrawingTheme = { accent: BRAND, font: '', effect: EFFECT, isDefault: true }

const ACCENT = /^#[0-9a-f]{6}$/i

/** Sets the theme. Pictures made earlier keep theirs until they are rendered again. */
export function setDrawingTheme(theme: DrawingTheme): void {
  windowTheme = theme
  const { accent } = theme
  if (theme.isDefault || !ACCENT.test(accent)) {
    BRAND = '#0f6e6e'
    BRAND_DARK = '#0b5252'
    BRAND_LIGHT = '#1a8585'
    BRAND_BRIGHT = '#16a3a3'
    SINGLE_SERIES = SERIES[0]
  } else {
    BRAND = accent
    BRAND_DARK = lift(accent, 0, 0.25)
    BRAND_LIGHT = lift(accent, 255, 0.12)
    BRAND_BRIGHT = lift(accent, 255, 0.3)
    SINGLE_SERIES = accent
  }
  const named = /^[\p{L}\p{N} _-]{1,60}$/u.test(theme.font) && theme.font !== 'Calibri'
  FONT = named ? `'${theme.font}', ${DEFAULT_FONT}` : DEFAULT_FONT
  EFFECT = theme.effect
  ON_PAGE = theme.dark ? ON_DARK : ON_LIGHT
}

/** Draws under another theme than the window's. */
export function withDrawingTheme<T>(theme: DrawingTheme, draw: () => T): T {
  const before = windowTheme
  setDrawingTheme(theme)
  try {
    return draw()
  } finally {
    setDrawingTheme(before)
  }
}

/** The colour that "theme" stands for now. */
export function themeColorNow(kind: 'fill' | 'stroke'): string {
  return kind === 'fill' ? BRAND : BRAND_DARK
}

/** Moves each channel of a colour by `amount` of the way to the value `to`. */
export function lift(hex: string, to: number, amount: number): string {
  const channels = [1, 3, 5].map(at => {
    const channel = Number.parseInt(hex.slice(at, at + 2), 16)
    return Math.round(channel + (to - channel) * amount)
      .toString(16)
      .padStart(2, '0')
  })
  return `#${channels.join('')}`
}
