// Text columns: their settings, the choices of the menus, and where each column lies across the text.

import { inRange } from '../../../../../common/cleaning'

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

const PRESETS: readonly unknown[] = ['one', 'two', 'three', 'left', 'right', 'custom']
const MOST_COLUMNS = 13
const NARROW_SHARE = 0.32

/** Takes the record or, as a section break holds it, its JSON text. */
export function cleanColumns(raw: unknown): ColumnSettings {
  const given = typeof raw === 'string' ? parsed(raw) : raw
  if (typeof given !== 'object' || !given || Array.isArray(given)) return ONE_COLUMN
  const { count, equal, spacing, widths, spacings, line, preset } = given as Record<string, unknown>
  const columns = Math.round(inRange(count, 1, MOST_COLUMNS, 1))
  const lengths = (list: unknown) =>
    Array.isArray(list) ? list.slice(0, MOST_COLUMNS).map(length => inRange(length, 0, 5000, 0)) : []
  return {
    count: columns,
    equal: equal !== false,
    spacing: inRange(spacing, 0, 500, ONE_COLUMN.spacing),
    widths: lengths(widths),
    spacings: lengths(spacings),
    line: Boolean(line),
    preset: PRESETS.includes(preset) ? (preset as ColumnPreset) : columns === 1 ? 'one' : 'custom',
  }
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
