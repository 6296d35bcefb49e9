// Settings of line numbers and of hyphenation.

import { among, filledWith, flag, rounded, within } from '../../../../../common/cleaning'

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

export const cleanLineNumbers = filledWith<LineNumberSettings>(
  {
    mode: among('none', 'continuous', 'page', 'section'),
    start: rounded(1, 32767),
    countBy: rounded(1, 100),
    distance: within(0, 200),
  },
  NO_LINE_NUMBERS,
)

export const cleanHyphenation = filledWith<HyphenationSettings>(
  { mode: among('none', 'auto', 'manual'), zone: within(0, 200), limit: rounded(0, 32767), caps: flag },
  NO_HYPHENATION,
)
