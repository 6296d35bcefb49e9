// Text columns: their settings, the choices of the menus, and where each column lies across the text.

import {
  among,
  type Cleaner,
  filledWith,
  flag,
  inRange,
  listOf,
  rounded,
} from '../../../../../common/cleaning'

export type ColumnPreset = 'one' | 'two' | 'three' | 'left' | 'right' | 'custom'

/** Lengths in page px; lists in reading order. */
export interface ColumnSettings {
  count: number
  equal: boolean
  spacing: number
  widths: readonly number[] // used when the columns are unequal and there is one for each
  spacings: readonly number[]
  line: boolean // a vertical line between columns
  preset: ColumnPreset
}

export const ONE_COLUMN: ColumnSettings = {
  count: 1,
  equal: true,
  spacing: 48,
  widths: [],
  spacings: [],
  line: false,
  preset: 'one',
}

const MOST_COLUMNS = 13
const NARROW_SHARE = 0.32

const lengths: Cleaner<number[]> = value =>
  listOf(length => inRange(0, 5000)(length) ?? 0)(value)?.slice(0, MOST_COLUMNS)

const columnsOf = filledWith<Omit<ColumnSettings, 'preset'> & { preset: ColumnPreset | '' }>(
  {
    count: value => rounded(1, MOST_COLUMNS)(inRange(1, MOST_COLUMNS)(value)),
    equal: flag,
    spacing: inRange(0, 500),
    widths: lengths,
    spacings: lengths,
    line: flag,
    preset: among('one', 'two', 'three', 'left', 'right', 'custom'),
  },
  { ...ONE_COLUMN, preset: '' },
)

/** Takes the record or, as a section break holds it, its JSON text. */
export function cleanColumns(raw: unknown): ColumnSettings {
  const columns = columnsOf(typeof raw === 'string' ? parsed(raw) : raw)
  return { ...columns, preset: columns.preset || (columns.count === 1 ? 'one' : 'custom') }
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null // damaged: one column
  }
}

/** The settings of a menu's choice for a text so wide. */
export function presetColumns(preset: ColumnPreset, textWidth: number): ColumnSettings {
  if (preset === 'one') return ONE_COLUMN
  if (preset === 'two' || preset === 'three')
    return { ...ONE_COLUMN, count: preset === 'two' ? 2 : 3, preset }
  const free = textWidth - ONE_COLUMN.spacing
  const narrow = Math.round(free * NARROW_SHARE)
  const widths = [narrow, free - narrow]
  return {
    ...ONE_COLUMN,
    count: 2,
    equal: false,
    spacings: [ONE_COLUMN.spacing],
    widths: preset === 'left' ? widths : widths.reverse(),
    preset,
  }
}

export const LEAST_BLOCK = 20 // px: width of a block in a column

export interface ColumnBox {
  x: number // from the text's left edge
  w: number
}

/** The columns in reading order; from right to left the first stands at the right. */
export function columnGeometry(settings: ColumnSettings, textWidth: number, rtl: boolean): ColumnBox[] {
  const count = Math.max(1, settings.count)
  const isGiven = !settings.equal && settings.widths.length === count
  const gap = Math.min(settings.spacing, textWidth / count / 2)
  const equalWidth = (textWidth - gap * (count - 1)) / count
  const widths = Array.from({ length: count }, (_, i) => (isGiven ? settings.widths[i] : equalWidth))
  const gaps = Array.from({ length: count - 1 }, (_, i) => (isGiven ? (settings.spacings[i] ?? gap) : gap))
  const total = [...widths, ...gaps].reduce((sum, length) => sum + length, 0)
  const scale = total > textWidth ? textWidth / total : 1

  let offset = 0
  return widths.map((width, i) => {
    const w = width * scale
    const x = rtl ? textWidth - offset - w : offset
    offset += w + (gaps[i] ?? 0) * scale
    return { x, w }
  })
}
