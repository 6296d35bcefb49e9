// Theme: the colours, fonts and effect of a workbook, and the ones in force in this window.

import { setDrawingTheme } from '../../drawing/theme'
import type { BookTheme, Color } from './records'
import type { Workbook } from './workbook'

export interface ColorScheme {
  id: string
  name: string
  dk2: Color
  lt2: Color
  accents: readonly Color[]
  hlink?: Color
  folHlink?: Color
}

export interface FontScheme {
  id: string
  name: string
  heading: string
  body: string
}

export interface ActiveTheme {
  colors: ColorScheme
  fonts: FontScheme
  effect: string
  /** Changes whenever the theme does. */
  key: string
}

export const DEFAULT_THEME: Readonly<BookTheme> = { colors: 'office', fonts: 'default', effect: 'none' }

const OFFICE: ColorScheme = {
  id: 'office',
  name: 'Office',
  dk2: '#44546A',
  lt2: '#E7E6E6',
  accents: ['#4472C4', '#ED7D31', '#A5A5A5', '#FFC000', '#5B9BD5', '#70AD47'],
  hlink: '#0563C1',
  folHlink: '#954F72',
}
const CALIBRI: FontScheme = { id: 'default', name: 'Calibri', heading: 'Calibri', body: 'Calibri' }

let colorSchemes: readonly ColorScheme[] = [OFFICE]
let fontSchemes: readonly FontScheme[] = [CALIBRI]
// One workbook per window, so one theme in force.
let active: ActiveTheme = { colors: OFFICE, fonts: CALIBRI, effect: 'none', key: '' }
const listeners = new Set<(theme: ActiveTheme) => void>()

/** The page hands over the schemes that workbooks may name, before it opens one. */
export function provideSchemes(colors: readonly ColorScheme[], fonts: readonly FontScheme[]): void {
  colorSchemes = colors
  fontSchemes = fonts
}

export function themeOf(book: Workbook): BookTheme {
  return { ...DEFAULT_THEME, ...book.prop('theme') }
}

export function setTheme(book: Workbook, change: Partial<BookTheme>): void {
  book.setProp('theme', { ...themeOf(book), ...change })
}

export function applyTheme(theme: BookTheme): void {
  const key = `${theme.colors}|${theme.fonts}|${theme.effect}`
  if (key === active.key) return
  const byId = <S extends { id: string }>(list: readonly S[], id: string, otherwise: string) =>
    list.find(scheme => scheme.id === id) ?? list.find(scheme => scheme.id === otherwise)
  const colors = byId(colorSchemes, theme.colors, DEFAULT_THEME.colors) ?? OFFICE
  const fonts = byId(fontSchemes, theme.fonts, DEFAULT_THEME.fonts) ?? CALIBRI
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
