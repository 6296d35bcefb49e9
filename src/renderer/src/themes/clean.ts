// Schemes from files, storage and other devices: tested before anything draws with them.
import { type Fields, recordOf } from '../../../common/cleaning'
import { isHex } from './colors'
import type { ColorScheme, EffectId, FontScheme } from './types'

/** The effects that a design puts on drawings. */
export const EFFECTS: { id: EffectId; name: string }[] = [
  { id: 'none', name: 'بدون' },
  { id: 'subtle', name: 'ظل خفيف' },
  { id: 'shadow', name: 'ظل قوي' },
  { id: 'glow', name: 'توهج' },
  { id: 'bevel', name: 'بارز' },
  { id: 'soft', name: 'حواف ناعمة' },
]

export const SAFE_ID = /^[a-z0-9_-]{1,40}$/i
export const SAFE_FONT = /^[\p{L}\p{N} _-]{1,60}$/u

export function safeFont(value: unknown, fallback: string): string {
  return typeof value === 'string' && SAFE_FONT.test(value) ? value : fallback
}

export const isId = (value: unknown): value is string => typeof value === 'string' && SAFE_ID.test(value)

export function nameOf(value: unknown, fallback: string): string {
  const name = typeof value === 'string' || typeof value === 'number' ? String(value).slice(0, 60) : ''
  return name.replace(/[\ud800-\udbff]$/, '') || fallback
}

export const identity = ({ id, name }: Fields) => ({
  id: isId(id) ? id : 'custom',
  name: nameOf(name, 'مخصص'),
})

export function cleanColorScheme(value: unknown): ColorScheme | null {
  const record = recordOf(value)
  if (!record) return null
  const { dk2, lt2, hlink, folHlink, soft } = record
  const accents = Array.isArray(record.accents) ? record.accents.slice(0, 6) : []
  if (!isHex(dk2) || !isHex(lt2) || accents.length < 6 || !accents.every(isHex)) return null
  return {
    ...identity(record),
    dk2,
    lt2,
    accents,
    hlink: isHex(hlink) ? hlink : '#0563C1',
    folHlink: isHex(folHlink) ? folHlink : '#954F72',
    ...(isHex(soft) ? { soft } : {}),
  }
}

export function cleanFontScheme(value: unknown): FontScheme | null {
  const record = recordOf(value)
  if (!record) return null
  return {
    ...identity(record),
    heading: safeFont(record.heading, 'Calibri'),
    body: safeFont(record.body, 'Calibri'),
  }
}
