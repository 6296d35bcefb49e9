// The pens of the Draw tab. This computer keeps one list of them for all decks.

import { keyOf, NEEDED, recordWith, text, that, wholeList } from '../../../../common/cleaning'
import { readPreference, writePreference } from '../../lib/preferences'
import type { InkStyle } from './element'

/**
 * Both readPens and savePens go through this key, so changing it would make the saved list
 * unreachable and bring the default pens back.
 */
const PENS_KEY = 'slidmere.pens'

export const PEN_COLORS = [
  ...['#000000', '#ffffff', '#7f7f7f', '#e81123', '#ff8c00', '#fff100', '#00a651', '#00b7c3'],
  ...['#0b5394', '#5c2d91', '#e3008c', '#8b4513', '#c43e1c', '#2e75b6', '#3f7d3a', '#f4b740'],
]
export const HIGHLIGHTER_COLORS = ['#ffff00', '#00ff00', '#00ffff', '#ff66cc', '#ffc000', '#c39bd3']

const WRITING = { colors: PEN_COLORS, widths: [1, 2, 3, 5, 8, 12] }

/** `first` is the look of an added pen, `sample` the colour in which the kind is offered. */
export const PEN_KINDS = {
  pen: { ...WRITING, label: 'قلم', sample: '#000000', first: { color: '#ff8c00', width: 3 } },
  pencil: { ...WRITING, label: 'قلم رصاص', sample: '#7f7f7f', first: { color: '#5c2d91', width: 2 } },
  highlighter: {
    colors: HIGHLIGHTER_COLORS,
    widths: [8, 12, 14, 18, 24],
    label: 'قلم تمييز',
    sample: '#ffff00',
    first: { color: '#00ff00', width: 14 },
  },
}
export type PenKind = keyof typeof PEN_KINDS

export interface InkPen {
  id: string
  kind: PenKind
  color: string
  width: number // stage px
}

/**
 * The first entry is also the base of FALLBACK_PEN, so reordering the list changes the pen that
 * draws when the gallery is empty.
 */
export const DEFAULT_PENS: readonly InkPen[] = [
  { id: 'black', kind: 'pen', color: '#000000', width: 3 },
  { id: 'red', kind: 'pen', color: '#e81123', width: 3 },
  { id: 'pencil', kind: 'pencil', color: '#7f7f7f', width: 2 },
  { id: 'yellow', kind: 'highlighter', color: '#ffff00', width: 14 },
  { id: 'blue', kind: 'pen', color: '#0b5394', width: 2 },
  { id: 'green', kind: 'pen', color: '#00a651', width: 3 },
]

/** Draws when the gallery is empty. */
export const FALLBACK_PEN: InkPen = { ...DEFAULT_PENS[0], id: 'x' }

/**
 * Takes anything, and an unknown kind counts as a pen.
 */
export const penKindOf = (kind: unknown): PenKind => keyOf(PEN_KINDS)(kind) ?? 'pen'

/**
 * Width stays optional here because its default depends on the kind, which is known only once the
 * record has been cleaned; cleanPen fills it in. A width has to be finite and above zero.
 */
const cleanStored = recordWith<Omit<InkPen, 'width'> & { width?: number }>(
  {
    id: text,
    kind: keyOf(PEN_KINDS),
    color: text,
    width: that(value => Number.isFinite(value) && (value as number) > 0),
  },
  { id: NEEDED, color: NEEDED, kind: 'pen' },
)

function cleanPen(value: unknown): InkPen | undefined {
  const pen = cleanStored(value)
  // A highlighter stored without a usable width gets 14, a pencil 2. A rejected record passes
  // through as undefined.
  return pen && { ...pen, width: pen.width ?? PEN_KINDS[pen.kind].first.width }
}

export function readPens(): readonly InkPen[] {
  try {
    // A preference that was never written parses as null, while malformed JSON throws; both end at
    // the default pens.
    const stored: unknown = JSON.parse(readPreference(PENS_KEY) ?? 'null')
    return wholeList(cleanPen)(stored) ?? DEFAULT_PENS
  } catch {
    return DEFAULT_PENS
  }
}

export const savePens = (pens: readonly InkPen[]): void => writePreference(PENS_KEY, JSON.stringify(pens))

/**
 * Spreading false adds nothing, so an ordinary pen has neither an alpha nor a pencil key.
 */
export const styleOf = ({ kind, color, width }: InkPen): InkStyle => ({
  line: color,
  lineW: width,
  ...(kind === 'highlighter' && { alpha: 0.4 }),
  ...(kind === 'pencil' && { pencil: true }),
})
