// The host's interface language, and the English of the few texts that it shows itself.
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { INTERFACE_TABLE, squash } from '../common/interface'
import { dataFolder } from './settings'

export type Language = 'ar' | 'en'

let kept: Language | null = null

const languageFile = () => join(dataFolder(), 'language.json')

export function language(): Language {
  if (kept) return kept
  try {
    kept = JSON.parse(readFileSync(languageFile(), 'utf8')).lang === 'en' ? 'en' : 'ar'
  } catch {
    kept = 'ar' // not chosen yet, or damaged: the next choice writes it anew
  }
  return kept
}

export function setLanguage(next: unknown): void {
  const chosen = next === 'en' ? 'en' : 'ar'
  if (chosen === language()) return // every page tells its own when it starts
  kept = chosen
  try {
    writeFileSync(languageFile(), JSON.stringify({ lang: kept }))
  } catch (error) {
    console.error('[language]', error)
  }
}

export function tr(text: string): string {
  if (language() !== 'en') return text
  const key = squash(text)
  return Object.hasOwn(INTERFACE_TABLE, key) ? INTERFACE_TABLE[key]! : text
}

/** A default file name in the interface language: as a whole, else the part before its extension. */
export function trFileName(name: string): string {
  const whole = tr(name)
  const dot = name.lastIndexOf('.')
  return whole !== name || dot < 1 ? whole : tr(name.slice(0, dot)) + name.slice(dot)
}
