// Schemes from files, storage and other devices: tested before anything draws with them.
import { type Cleaner, matching, NEEDED, number, recordWith, text, wholeList } from '../../../common/cleaning'
import { HEX } from './colors'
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

const hex = matching(HEX)
export const SAFE_ID = /^[a-z0-9_-]{1,40}$/i

export const schemeId = matching(SAFE_ID)
export const fontName = matching(/^[\p{L}\p{N} _-]{1,60}$/u)
export const safeFont = (value: unknown, fallback: string): string => fontName(value) ?? fallback

/** No half of a character stays where a long name is cut. */
export const schemeName: Cleaner<string> = value =>
  (text(value) ?? String(number(value) ?? '')).slice(0, 60).replace(/[\ud800-\udbff]$/, '') || undefined

export const IDENTITY = { id: 'custom', name: 'مخصص' }

export const cleanColorScheme = recordWith<ColorScheme>(
  {
    id: schemeId,
    name: schemeName,
    dk2: hex,
    lt2: hex,
    accents: value => {
      const six = Array.isArray(value) && wholeList(hex)(value.slice(0, 6))
      return six && six.length === 6 ? six : undefined
    },
    hlink: hex,
    folHlink: hex,
    soft: hex,
  },
  { dk2: NEEDED, lt2: NEEDED, accents: NEEDED, ...IDENTITY, hlink: '#0563C1', folHlink: '#954F72' },
)

export const cleanFontScheme = recordWith<FontScheme>(
  { id: schemeId, name: schemeName, heading: fontName, body: fontName },
  { ...IDENTITY, heading: 'Calibri', body: 'Calibri' },
)
