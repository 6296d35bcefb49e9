// Conditional rules: the ready-made looks, colours, icons and periods that they are made from.

import type { CellStyle, Color } from '../model/records'

export interface HighlightStyle {
  id: string
  label: string
  style: CellStyle
}

/**
 * Each look sets only what it changes, so "redText" leaves the cell's fill alone and "bold" its
 * colours.
 */
export const HIGHLIGHTS: readonly HighlightStyle[] = [
  { id: 'red', label: 'تعبئة حمراء فاتحة مع نص أحمر داكن', style: { fill: '#ffc7ce', color: '#9c0006' } },
  { id: 'yellow', label: 'تعبئة صفراء مع نص أصفر داكن', style: { fill: '#ffeb9c', color: '#9c5700' } },
  { id: 'green', label: 'تعبئة خضراء مع نص أخضر داكن', style: { fill: '#c6efce', color: '#006100' } },
  { id: 'lightRed', label: 'تعبئة حمراء فاتحة', style: { fill: '#ffc7ce' } },
  { id: 'redText', label: 'نص أحمر', style: { color: '#ff0000' } },
  { id: 'bold', label: 'غامق', style: { b: true } },
]

/** The first one is what a data bar without a colour gets. */
export const NEGATIVE_BAR = '#ff0000'
/**
 * Both directions of the file conversion take the first entry when a rule has no colour that can
 * be used.
 */
export const BAR_COLORS: readonly Color[] = ['#638ec6', '#63c384', '#ff555a', '#ffb628', '#008aef', '#d6007b']

export interface ColorScale {
  id: string
  label: string
  /** For the lowest value first. */
  colors: readonly Color[]
}

/**
 * The first scale is also what gets written for a rule without colours. In "gyr" the lowest value
 * is red and the highest green. The number of colours, two or three, decides how many limits a
 * rule needs.
 */
export const COLOR_SCALES: readonly ColorScale[] = [
  { id: 'gyr', label: 'أخضر - أصفر - أحمر', colors: ['#f8696b', '#ffeb84', '#63be7b'] },
  { id: 'ryg', label: 'أحمر - أصفر - أخضر', colors: ['#63be7b', '#ffeb84', '#f8696b'] },
  { id: 'gwr', label: 'أخضر - أبيض - أحمر', colors: ['#f8696b', '#ffffff', '#63be7b'] },
  { id: 'bwr', label: 'أزرق - أبيض - أحمر', colors: ['#f8696b', '#ffffff', '#5a8ac6'] },
  { id: 'wr', label: 'أبيض - أحمر', colors: ['#ffffff', '#f8696b'] },
  { id: 'wg', label: 'أبيض - أخضر', colors: ['#ffffff', '#63be7b'] },
  { id: 'gw', label: 'أخضر - أبيض', colors: ['#63be7b', '#ffffff'] },
  { id: 'yr', label: 'أصفر - أحمر', colors: ['#ffef9c', '#f8696b'] },
]

export interface IconSet {
  /**
   * A shape name followed by the count. Drawing cuts the digits off to find the shape, so a new id
   * needs a matching entry in SHAPES.
   */
  id: string
  /** Its name in workbook files. */
  file: string
  label: string
  /**
   * Must have its steps in ICON_STEPS, which knows 3, 4 and 5.
   */
  count: number
}

/**
 * The order matters: the first entry stands in for an unknown id, and the first with a given
 * leading digit in its file name stands in for unknown file sets of that size.
 */
export const ICON_SETS: readonly IconSet[] = [
  { id: 'arrows3', file: '3Arrows', label: '3 أسهم ملونة', count: 3 },
  { id: 'arrowsGray3', file: '3ArrowsGray', label: '3 أسهم رمادية', count: 3 },
  { id: 'triangles3', file: '3Triangles', label: '3 مثلثات', count: 3 },
  { id: 'traffic3', file: '3TrafficLights1', label: '3 إشارات مرور', count: 3 },
  { id: 'signs3', file: '3Signs', label: '3 علامات', count: 3 },
  { id: 'symbols3', file: '3Symbols2', label: '3 رموز', count: 3 },
  { id: 'flags3', file: '3Flags', label: '3 أعلام', count: 3 },
  { id: 'stars3', file: '3Stars', label: '3 نجوم', count: 3 },
  { id: 'arrows4', file: '4Arrows', label: '4 أسهم', count: 4 },
  { id: 'traffic4', file: '4TrafficLights', label: '4 إشارات مرور', count: 4 },
  { id: 'arrows5', file: '5Arrows', label: '5 أسهم', count: 5 },
  { id: 'quarters5', file: '5Quarters', label: '5 أرباع', count: 5 },
]

/**
 * Always gives a set, so callers can read its count without a check.
 */
export const iconSet = (id: string | undefined): IconSet =>
  ICON_SETS.find(set => set.id === id) ?? ICON_SETS[0]

/**
 * These ids are the keys of PERIODS, which tests the dates, and of DATE_FORMULAS, which writes
 * them. One that is missing there would match no date on the sheet and be written as "today".
 */
export const DATE_OPS: readonly { id: string; label: string }[] = [
  { id: 'yesterday', label: 'أمس' },
  { id: 'today', label: 'اليوم' },
  { id: 'tomorrow', label: 'غدًا' },
  { id: 'last7', label: 'آخر 7 أيام' },
  { id: 'lastWeek', label: 'الأسبوع الماضي' },
  { id: 'thisWeek', label: 'هذا الأسبوع' },
  { id: 'nextWeek', label: 'الأسبوع القادم' },
  { id: 'lastMonth', label: 'الشهر الماضي' },
  { id: 'thisMonth', label: 'هذا الشهر' },
  { id: 'nextMonth', label: 'الشهر القادم' },
]
