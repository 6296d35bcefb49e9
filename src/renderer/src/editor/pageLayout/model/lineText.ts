// Settings of line numbers and of hyphenation.

export type LineNumberMode = 'none' | 'continuous' | 'page' | 'section'

export interface LineNumberSettings {
  mode: LineNumberMode
  start: number
  countBy: number // every line counts; its number shows when it is a multiple of this
  distance: number // px from the text; 0 is automatic
}

export const NO_LINE_NUMBERS: LineNumberSettings = { mode: 'none', start: 1, countBy: 1, distance: 0 }

export type HyphenationMode = 'none' | 'auto' | 'manual'

export interface HyphenationSettings {
  mode: HyphenationMode
  zone: number // points; this and the limit are for Word alone
  limit: number
  caps: boolean // also words written all in capitals
}

export const NO_HYPHENATION: HyphenationSettings = { mode: 'none', zone: 18, limit: 0, caps: true }

const LINE_MODES: readonly unknown[] = ['continuous', 'page', 'section']
const HYPHEN_MODES: readonly unknown[] = ['auto', 'manual']

const limited = (value: unknown, low: number, high: number, standard: number): number =>
  typeof value === 'number' && Number.isFinite(value) ? Math.min(high, Math.max(low, value)) : standard

export function cleanLineNumbers(raw: unknown): LineNumberSettings {
  const { mode, start, countBy, distance } = Object(raw) as Record<string, unknown>
  return {
    mode: LINE_MODES.includes(mode) ? (mode as LineNumberMode) : 'none',
    start: Math.round(limited(start, 1, 32767, NO_LINE_NUMBERS.start)),
    countBy: Math.round(limited(countBy, 1, 100, NO_LINE_NUMBERS.countBy)),
    distance: limited(distance, 0, 200, NO_LINE_NUMBERS.distance),
  }
}

export function cleanHyphenation(raw: unknown): HyphenationSettings {
  const { mode, zone, limit, caps } = Object(raw) as Record<string, unknown>
  return {
    mode: HYPHEN_MODES.includes(mode) ? (mode as HyphenationMode) : 'none',
    zone: limited(zone, 0, 200, NO_HYPHENATION.zone),
    limit: Math.round(limited(limit, 0, 32767, NO_HYPHENATION.limit)),
    caps: caps !== false,
  }
}
