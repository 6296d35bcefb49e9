// The drawing theme: the colours, font and effect with which this window draws.

import { contrast } from '../themes/contrast'

export interface DrawingTheme {
  accent: string // '#' and six hexadecimal digits
  accents?: readonly string[] // all of a design that came with a file
  font: string
  effect: string
  isDefault: boolean // the document uses the default colour scheme
  dark?: boolean // of what the drawing stands on
  ground?: string // its colour; white when absent
}

export const INK = '#1d2733'
export const MUTED = '#5e6b78'
export const GRID = '#e3e6ea'

const ACCENT = /^#[0-9a-f]{6}$/i

/** For words and lines that stand on the page itself, not on a fill of the drawing. */
const ON_LIGHT = { ink: INK, muted: MUTED, grid: GRID }
const ON_DARK = { ink: '#f2f4f7', muted: '#c3cad3', grid: '#ffffff40' }

const PALE = 2.2 // contrast with white

/** For words on a fill of the drawing. */
export const inkOn = (fill: string): string => (contrast(fill, '#ffffff') < PALE ? INK : '#ffffff')

/** The colours of series under no theme: apart from each other for colour-blind readers too. */
export const SERIES = ['#2a78d6', '#eb6834', '#1baf7a', '#eda100', '#e87ba4', '#008300', '#6250d6', '#e34948']

/** Contrast with the ground that a bar or a line needs to be seen: more on a dark one, whose colours lie close. */
const SEEN = { light: 1.9, dark: 2.8 }
/** Between the colours of two series. */
const APART = 70

const distance = (one: string, other: string) =>
  Math.hypot(
    ...[1, 3, 5].map(
      at => Number.parseInt(one.slice(at, at + 2), 16) - Number.parseInt(other.slice(at, at + 2), 16),
    ),
  )

/** The colour, moved away from the ground until it can be told from it. */
function seenOn(ground: string, color: string): string {
  const isLight = contrast(ground, '#000000') > contrast(ground, '#ffffff')
  const [to, least] = isLight ? [0, SEEN.light] : [255, SEEN.dark]
  for (let amount = 0; amount < 1; amount += 0.1) {
    const moved = lift(color, to, amount)
    if (contrast(moved, ground) >= least) return moved
  }
  return lift(color, to, 1)
}

/** Of a chart, in the order in which series take them: the theme's own first. */
export function seriesColors({
  accent,
  accents = [],
  isDefault,
  ground = '#ffffff',
}: DrawingTheme): string[] {
  const own = isDefault ? [] : [accent, ...accents].filter(color => ACCENT.test(color))
  const seen = [...own, ...SERIES].map(color => seenOn(ground, color))
  const apart: string[] = []
  for (const color of seen) if (apart.every(other => distance(other, color) >= APART)) apart.push(color)
  return [...new Set([...apart, ...seen])].slice(0, SERIES.length)
}

const DEFAULT_FONT = "'Segoe UI', Tahoma, Arial, sans-serif"

// One set of values per window. Drawing routines read them at the moment they draw.
export let BRAND = '#0f6e6e'
export let BRAND_DARK = '#0b5252'
export let BRAND_LIGHT = '#1a8585'
export let BRAND_BRIGHT = '#16a3a3'
export let FONT = DEFAULT_FONT
export let EFFECT = 'none'
export let ON_PAGE = ON_LIGHT

let windowTheme: DrawingTheme = { accent: BRAND, font: '', effect: EFFECT, isDefault: true }

/** Sets the theme. Pictures made earlier keep theirs until they are rendered again. */
export function setDrawingTheme(theme: DrawingTheme): void {
  windowTheme = theme
  const { accent } = theme
  if (theme.isDefault || !ACCENT.test(accent)) {
    BRAND = '#0f6e6e'
    BRAND_DARK = '#0b5252'
    BRAND_LIGHT = '#1a8585'
    BRAND_BRIGHT = '#16a3a3'
  } else {
    BRAND = accent
    BRAND_DARK = lift(accent, 0, 0.25)
    BRAND_LIGHT = lift(accent, 255, 0.12)
    BRAND_BRIGHT = lift(accent, 255, 0.3)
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

/** Draws as on a fill of this colour. */
export function withGround<T>(ground: string, draw: () => T): T {
  const dark = contrast(ground, '#ffffff') > contrast(ground, '#000000')
  return withDrawingTheme({ ...windowTheme, dark, ground }, draw)
}

/** The colour that "theme" stands for now. */
export function themeColorNow(kind: 'fill' | 'stroke'): string {
  return kind === 'fill' ? BRAND : BRAND_DARK
}

/** Those of charts under this theme. */
export const seriesColorsNow = (): string[] => seriesColors(windowTheme)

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
