// Theme: the colours, fonts and effect of a workbook, and the ones in force in this window.

import { setDrawingTheme } from '../../drawing/theme'
import { COLOR_SCHEMES, type ColorScheme, FONT_SCHEMES, type FontScheme } from '../../themes'
import type { BookTheme, Color } from './records'
import { setPropStep } from './undo/propSteps'
import type { Workbook } from './workbook'

export interface ActiveTheme {
  colors: ColorScheme
  fonts: FontScheme
  effect: string
  /** Changes whenever the theme does. */
  key: string
}

export const DEFAULT_THEME: Readonly<BookTheme> = { colors: 'office', fonts: 'default', effect: 'none' }

/** The usual scheme with the accents of a file, which a theme's `colors` names one by one. */
const FILE_ACCENTS = /^#[\da-f]{6}( #[\da-f]{6}){5}$/i

export function schemesOf(theme: BookTheme): Pick<ActiveTheme, 'colors' | 'fonts'> {
  const byId = <S extends { id: string }>(list: readonly S[], id: string, otherwise: string) =>
    list.find(scheme => scheme.id === id) ?? list.find(scheme => scheme.id === otherwise)!
  const colors = byId(COLOR_SCHEMES, theme.colors, DEFAULT_THEME.colors)
  return {
    colors: FILE_ACCENTS.test(theme.colors)
      ? { ...colors, id: theme.colors, accents: theme.colors.split(' ') }
      : colors,
    fonts: byId(FONT_SCHEMES, theme.fonts, DEFAULT_THEME.fonts),
  }
}

// One workbook per window, so one theme in force.
let active: ActiveTheme = { ...schemesOf(DEFAULT_THEME), effect: 'none', key: '' }
const listeners = new Set<(theme: ActiveTheme) => void>()

export function themeOf(book: Workbook): BookTheme {
  return { ...DEFAULT_THEME, ...book.prop('theme') }
}

export function setTheme(book: Workbook, change: Partial<BookTheme>): void {
  setPropStep(book, 'theme', { ...themeOf(book), ...change })
}

export function applyTheme(theme: BookTheme): void {
  const key = `${theme.colors}|${theme.fonts}|${theme.effect}`
  if (key === active.key) return
  const { colors, fonts } = schemesOf(theme)
  active = { colors, fonts, effect: theme.effect, key }
  setDrawingTheme({ accent: colors.accents[0], font: fonts.body, effect: theme.effect, isDefault: false })
  for (const listener of [...listeners]) listener(active)
}

export function activeTheme(): ActiveTheme {
  return active
}

export function onThemeChange(listener: (theme: ActiveTheme) => void): () => void {
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
  }
}

/** What colour pickers offer first. */
export function themeSwatches(): Color[] {
  const { dk2, lt2, accents } = active.colors
  return [dk2, lt2, ...accents]
}
