// Appearance: the program's theme and background, for every window at once, and the colours of caption buttons.

import { useSyncExternalStore } from 'react'
import type { ChromeColors, ChromeName } from '../../../bridge'

/**
 * The first entry is also the fallback for a missing or unknown id. The ids are what storage and
 * the data-theme attribute hold, so renaming one drops the choice of whoever had it.
 */
export const THEMES = [
  { id: 'colorful', label: 'ملوّن' },
  { id: 'white', label: 'أبيض' },
  { id: 'dark', label: 'رمادي داكن' },
] as const
export type Theme = (typeof THEMES)[number]['id']

export const BACKGROUNDS = [
  { id: 'none', label: 'بدون خلفية' },
  { id: 'dots', label: 'نقاط' },
  { id: 'lines', label: 'خطوط مائلة' },
  { id: 'grid', label: 'شبكة' },
  { id: 'circles', label: 'دوائر' },
] as const
export type Background = (typeof BACKGROUNDS)[number]['id']

export interface Appearance {
  theme: Theme
  background: Background
}

const THEME_KEY = 'quorvel.theme'
const BACKGROUND_KEY = 'quorvel.background'
/**
 * Sent on this page's own window object; other windows learn of a change through the storage
 * event.
 */
const CHANGED = 'quorvel-appearance'

const DARK_FRAME: ChromeColors = { color: '#2b2d31', symbolColor: '#ffffff' }
const WHITE_FRAME: ChromeColors = { color: '#ffffff', symbolColor: '#1d2733' }
const CANVAS_FRAME: ChromeColors = { color: '#e9ecef', symbolColor: '#1d2733' }

function stored<T extends string>(key: string, choices: readonly { id: T }[]): T {
  let id: string | null = null
  try {
    id = localStorage.getItem(key)
  } catch {
    // Storage is unreliable: the first choice stands in.
  }
  return (choices.find(choice => choice.id === id) ?? choices[0]).id
}

/**
 * The browser sends no storage event to the window that wrote, so this one has to apply the change
 * itself.
 */
function store(key: string, id: string): void {
  try {
    localStorage.setItem(key, id)
  } catch (error) {
    console.error('[appearance]', error)
  }
  apply()
}

export const readTheme = (): Theme => stored(THEME_KEY, THEMES)
export const readBackground = (): Background => stored(BACKGROUND_KEY, BACKGROUNDS)
export const setTheme = (id: Theme) => store(THEME_KEY, id)
export const setBackground = (id: Background) => store(BACKGROUND_KEY, id)

/**
 * The attributes are set before the event goes out, so a listener that reads computed styles meets
 * the new ones.
 */
function apply(): void {
  const root = document.documentElement
  root.dataset.theme = readTheme()
  root.dataset.background = readBackground()
  window.dispatchEvent(new Event(CHANGED))
}

/** Called once, by the page's entry. A choice made in another window arrives as a storage event. */
export function startAppearance(): void {
  apply()
  window.addEventListener('storage', event => {
    // The key is null when the whole storage was cleared, which brings back the first choices.
    if (event.key === THEME_KEY || event.key === BACKGROUND_KEY || event.key === null) apply()
  })
}

/**
 * Answers the function that unsubscribes, as useSyncExternalStore requires.
 */
export function onAppearance(listener: () => void): () => void {
  window.addEventListener(CHANGED, listener)
  return () => window.removeEventListener(CHANGED, listener)
}

/**
 * Two separate subscriptions, as each snapshot is a text that compares equal until its choice
 * changes. One fresh object as the snapshot would look changed at every read.
 */
export function useAppearance(): Appearance {
  const theme = useSyncExternalStore(onAppearance, readTheme)
  const background = useSyncExternalStore(onAppearance, readBackground)
  return { theme, background }
}

/**
 * The order decides: a canvas bar ignores the theme, and a light bar is white only if the theme is
 * not dark. What remains is the colourful theme, whose accent is read from the page's styles at
 * each call.
 */
export function windowChromeColors(bar: ChromeName): ChromeColors {
  if (bar === 'canvas') return CANVAS_FRAME
  const theme = readTheme()
  if (theme === 'dark') return DARK_FRAME
  if (theme === 'white' || bar === 'light') return WHITE_FRAME
  const accent = getComputedStyle(document.documentElement).getPropertyValue('--accent').trim()
  return { color: accent, symbolColor: '#ffffff' }
}
