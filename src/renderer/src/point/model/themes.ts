// From a theme's id and a deck's look to the theme that slides are drawn with.

import { contrast } from '../../themes/contrast'
import { BLACK, isDark, mix, WHITE } from './colors'
import type { DeckLook } from './records'
import { DEFAULT_ACCENTS, type DeckTheme, FONT_PAIRS, PALETTES, THEMES } from './themeTables'

export type { DeckTheme }

export type BackgroundStyle = Pick<DeckTheme, 'bg' | 'bg2'> & Partial<Pick<DeckTheme, 'title' | 'text'>>

export const DARK_TEXT = '#2b2f36'
const ON_DARK = { title: WHITE, text: '#e8eaed' }
const ALL_WHITE = { title: WHITE, text: WHITE }

/** For words on a fill: white, unless it is so pale that it would stay light with 30 % of black in it. */
export const inkOn = (fill: string): string => (isDark(mix(fill, BLACK, 0.3)) ? WHITE : DARK_TEXT)

const onLight = (darkTheme: DeckTheme) => ({ title: mix(darkTheme.bg, BLACK, 0.2), text: DARK_TEXT })

export const themeOf = (id?: string): DeckTheme => THEMES.find(theme => theme.id === id) ?? THEMES[0]

const isSeen = (color: string, { bg, bg2 = bg }: DeckTheme) =>
  [bg, bg2].every(ground => contrast(color, ground) > 1.5)

/** Titles that a file has on its artwork alone, as white ones on a band, look as all words do where that is gone. */
export const withoutArtwork = (theme: DeckTheme): DeckTheme =>
  isSeen(theme.title, theme) ? theme : { ...theme, title: theme.text }

/** Those that the ground would swallow come last. */
export function accentsOf(theme: DeckTheme): readonly string[] {
  const { accents, accent, accent2 } = theme
  const others = DEFAULT_ACCENTS.filter(color => color !== accent && color !== accent2)
  const [seen, swallowed] = [true, false].map(is => others.filter(color => isSeen(color, theme) === is))
  return accents ?? [accent, accent2, ...seen, ...swallowed].slice(0, 6)
}

/** By which the colours of a slide are known again in another deck. */
export type ThemeColors = Pick<DeckTheme, 'title' | 'text'> & { accents: readonly string[] }

export const colorsOf = (theme: DeckTheme): ThemeColors => ({
  title: theme.title,
  text: theme.text,
  accents: accentsOf(theme),
})

/** The theme itself, its accents swapped, light and dark turned round, and a tinted background. */
export function variantsOf(whole: DeckTheme): DeckTheme[] {
  const theme = withoutArtwork(whole)
  const [first, second, ...others] = accentsOf(theme)
  const swapped = { accent: theme.accent2, accent2: theme.accent, accents: [second, first, ...others] }
  const [turned, tinted]: Partial<DeckTheme>[] = isDark(theme.bg)
    ? [{ bg: WHITE, bg2: undefined, ...onLight(theme) }, { bg2: mix(theme.accent, theme.bg, 0.55) }]
    : [
        { bg: mix(theme.title, BLACK, 0.15), bg2: theme.title, ...ON_DARK, band: false },
        { bg: mix(theme.accent, WHITE, 0.9), bg2: undefined },
      ]
  return [whole, ...[swapped, turned, tinted].map(change => ({ ...theme, ...change }))]
}

export function bgStyles(whole: DeckTheme): BackgroundStyle[] {
  const theme = withoutArtwork(whole)
  const { accent, accent2 } = theme
  const isDarkTheme = isDark(theme.bg)
  const light = isDarkTheme ? WHITE : theme.bg
  const dark = isDarkTheme ? theme.bg : mix(theme.title, BLACK, 0.1)
  const darkWords = isDarkTheme ? onLight(theme) : {}
  const lightWords = isDarkTheme ? {} : ON_DARK
  return [
    { bg: light, ...darkWords },
    { bg: mix(light, BLACK, 0.06), ...darkWords },
    { bg: dark, ...lightWords },
    { bg: mix(dark, accent, 0.35), ...lightWords },
    { bg: light, bg2: mix(light, accent, 0.18), ...darkWords },
    { bg: mix(accent, WHITE, 0.9), bg2: mix(accent, WHITE, 0.75), ...darkWords },
    { bg: dark, bg2: mix(dark, accent, 0.5), ...lightWords },
    { bg: mix(dark, BLACK, 0.3), bg2: dark, ...lightWords },
    { bg: WHITE, bg2: mix(accent2, WHITE, 0.7), ...darkWords },
    { bg: mix(accent, BLACK, 0.25), bg2: accent, ...ALL_WHITE },
    { bg: mix(accent2, BLACK, 0.25), bg2: accent2, ...ALL_WHITE },
    { bg: dark, bg2: mix(accent2, dark, 0.4), ...lightWords },
  ]
}

function underLook(base: DeckTheme, look: DeckLook): DeckTheme {
  let theme = variantsOf(base)[look.variant ?? 0] ?? base
  if (look.bgStyle !== undefined) theme = withoutArtwork(theme)
  const palette = PALETTES.find(({ id }) => id === look.colors)
  if (palette) {
    const { accents } = palette
    const isKept = isDark(theme.bg) || !isSeen(theme.title, theme)
    const title = isKept ? theme.title : palette.title
    theme = { ...theme, accent: accents[0], accent2: accents[1], accents, title }
  }
  const pair = FONT_PAIRS.find(({ id }) => id === look.fonts)
  if (pair) theme = { ...theme, font: pair.body, titleFont: pair.title }
  if (look.effects) theme = { ...theme, effect: look.effects }
  const style = look.bgStyle === undefined ? undefined : bgStyles(theme)[look.bgStyle]
  return style ? { ...theme, bg2: undefined, ...style } : theme
}

/** What the choices of a look are laid over. */
export function baseTheme(id?: string, { own }: DeckLook = {}): DeckTheme {
  const theme = themeOf(id)
  if (!own) return theme
  const [accent, accent2] = own.accents
  return { ...theme, bg2: undefined, band: undefined, ...own, accent, accent2, fileAccents: own.accents }
}

const resolved = new Map<string, DeckTheme>()

/** The same object for the same choices: slides are drawn again only when their theme is another. */
export function resolveTheme(id?: string, look: DeckLook = {}): DeckTheme {
  const { own } = look
  const ofFile = own && Object.values(own).join()
  const key = [
    themeOf(id).id,
    look.variant,
    look.colors,
    look.fonts,
    look.effects,
    look.bgStyle,
    ofFile,
  ].join()
  if (!resolved.has(key)) resolved.set(key, underLook(baseTheme(id, look), look))
  return resolved.get(key)!
}

/** As a CSS background. `own` is the slide's. */
export function background({ bg, bg2 }: Pick<DeckTheme, 'bg' | 'bg2'>, own?: string): string {
  return own ?? (bg2 ? `linear-gradient(135deg, ${bg}, ${bg2})` : bg)
}
