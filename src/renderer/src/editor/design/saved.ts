// Saved design choices: a person's own schemes, style sets, watermarks and default design, kept on this device.
import type { Cleaner } from '../../../../common/cleaning'
import { scalePicture } from '../../pictures'
import type { ColorScheme, FontScheme } from '../../themes'
import { cleanColorScheme, cleanFontScheme } from '../../themes'
import { cleanDesign, cleanStyleSet, cleanWatermark } from './clean'
import type { DesignSettings, StyleSet, Watermark } from './types'

export type SavedKind = 'colors' | 'fonts' | 'sets' | 'watermarks'

const keyOf = (kind: SavedKind, userId: string) => `quorvel:design-${kind}:${userId}`
const defaultKey = (userId: string) => `quorvel:design-default:${userId}`

/** The list as stored. Items that fail their cleaner stay in it; the galleries just don't show them. */
export function readSaved(kind: SavedKind, userId: string): unknown[] {
  const saved = readJson(keyOf(kind, userId))
  return Array.isArray(saved) ? saved : []
}

/** Throws when the storage refuses: whoever asked must say that nothing was saved. */
export function writeSaved(kind: SavedKind, userId: string, items: readonly unknown[]): void {
  localStorage.setItem(keyOf(kind, userId), JSON.stringify(items))
}

const cleaned = <Item>(kind: SavedKind, userId: string, clean: Cleaner<Item>): Item[] =>
  readSaved(kind, userId).flatMap(item => clean(item) ?? [])

export const savedColorSchemes = (userId: string): ColorScheme[] =>
  cleaned('colors', userId, cleanColorScheme)
export const savedFontSchemes = (userId: string): FontScheme[] => cleaned('fonts', userId, cleanFontScheme)
export const savedStyleSets = (userId: string): StyleSet[] => cleaned('sets', userId, cleanStyleSet)
export const savedWatermarks = (userId: string): Watermark[] => cleaned('watermarks', userId, cleanWatermark)

// The storage holds a few MB for everything, the documents that wait to be sent among them.
const WATERMARK_EDGE = 800 // px; it is drawn pale, behind the text

/** Adds a watermark to the gallery, its picture made small first. Fails when the storage refuses it. */
export async function saveWatermark(userId: string, watermark: Watermark): Promise<void> {
  const kept =
    watermark.kind === 'picture'
      ? { ...watermark, src: await scalePicture(watermark.src, WATERMARK_EDGE) }
      : watermark
  writeSaved('watermarks', userId, [...readSaved('watermarks', userId), kept])
}

const DEFAULT_FIELDS = [
  'themeId',
  'colorScheme',
  'fontScheme',
  'styleSet',
  'customStyleSet',
  'paragraphSpacing',
  'effect',
  'bodySize',
] as const satisfies (keyof DesignSettings)[]

/** What new documents start with from now on. Throws when the storage refuses. */
export function saveDefaultDesign(userId: string, settings: Partial<DesignSettings>): void {
  const fields = DEFAULT_FIELDS.map(field => [field, settings[field]])
  localStorage.setItem(defaultKey(userId), JSON.stringify(Object.fromEntries(fields)))
}

export function readDefaultDesign(userId: string): Partial<DesignSettings> {
  return cleanDesign(readJson(defaultKey(userId)))
}

function readJson(key: string): unknown {
  try {
    return JSON.parse(localStorage.getItem(key) ?? 'null')
  } catch {
    return null // unreadable: as if nothing had been saved
  }
}
