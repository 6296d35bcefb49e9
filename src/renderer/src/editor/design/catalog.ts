// The built-in designs: fonts, spacing and style sets, in the order of their galleries.

import type { HeadingLook, ParagraphSpacing, Spacing, StyleSet } from './types'

/** The fonts that the dialogs of own fonts and watermarks offer. */
export const DESIGN_FONTS = [
  'Calibri',
  'Calibri Light',
  'Arial',
  'Times New Roman',
  'Cambria',
  'Georgia',
  'Verdana',
  'Tahoma',
  'Segoe UI',
  'Segoe UI Semibold',
  'Courier New',
  'Sakkal Majalla',
  'Traditional Arabic',
  'Simplified Arabic',
  'Arabic Typesetting',
  'Dubai',
  'Dubai Medium',
  'Aptos',
]

/**
 * The built-in rows write their three distances in the order before, after, line: space(0, 8,
 * 1.15) leaves nothing above, 8 below, and sets lines at 1.15.
 */
const space = (before: number, after: number, line: number): Spacing => ({ before, after, line })

/**
 * The numbers lie flat beside id and name, the shape that cleanSpacing reads back from stored
 * settings. designOf takes such a record in place of the style set's body spacing. New rows have
 * to stay within the ranges in clean.ts, 0 to 200 for the distances and 0.5 to 5 for the line, or
 * a value will be replaced there.
 */
export const SPACING_SCHEMES: ParagraphSpacing[] = [
  { id: 'none', name: 'بلا مسافة بين الفقرات', ...space(0, 0, 1) },
  { id: 'compact', name: 'مضغوط', ...space(0, 4, 1) },
  { id: 'tight', name: 'ضيق', ...space(0, 6, 1.15) },
  { id: 'open', name: 'مفتوح', ...space(0, 10, 1.15) },
  { id: 'relaxed', name: 'مريح', ...space(0, 6, 1.5) },
  { id: 'double', name: 'مزدوج', ...space(0, 8, 2) },
]

/** An undefined field takes back what the level above gave. */
type Change = Partial<HeadingLook>

/**
 * The extras are spread last, so they win over the three false defaults and may add a line, a
 * shade or an alignment. Colours are mostly names such as dk2 or accent1, which resolveColor looks
 * up in the colour scheme, so a style set follows a change of scheme.
 */
const look = (
  size: number,
  color: string,
  before: number,
  after: number,
  more: Change = {},
): HeadingLook => ({
  size,
  color,
  bold: false,
  italic: false,
  caps: false,
  before,
  after,
  ...more,
})

/** Six levels out of what changes from one to the next. */
function six(first: HeadingLook, second: Change, third: Change, fourth: Change = {}): HeadingLook[] {
  // Only the list is new here; its first entry is the very object that was passed in.
  const levels = [first]
  // Each change is laid over the level just made, not over the first, so a field lasts until a
  // later change replaces it. In 'elegant' the second level keeps caps from the first but loses
  // its line, because line is there as undefined; leaving the key out would keep the line.
  for (const change of [second, third, fourth]) levels.push({ ...levels.at(-1)!, ...change })
  // Level five copies level four except for its size, which is that of level three but at most 11.
  // In 'title' level three has 14, so five gets 11 although four has 12.
  const fifth = { ...levels[3], size: Math.min(levels[2].size, 11) }
  // Level six differs from five only by being italic. Where italic was already on, as from level
  // four in 'word2013', the last two levels look the same.
  return [...levels, fifth, { ...fifth, italic: true }]
}

/**
 * The place in headings is the level: index 0 is h1, and withModifiedStyles matches styles by that
 * index. cleanStyleSet accepts six entries and no other number.
 */
const set = (id: string, name: string, body: Spacing, headings: HeadingLook[]): StyleSet => ({
  id,
  name,
  body,
  headings,
})

/**
 * The first row must stay the default one, since designOf falls back to it for an id it cannot
 * find. Its levels are written out because six() could not make them: level five has closer
 * spacing than four, and level six is italic without being bold. Ids are stored in documents and
 * named by themes, so renaming one sends those documents to the fallback.
 */
export const STYLE_SETS: StyleSet[] = [
  set('default', 'الافتراضي', space(0, 8, 1.15), [
    look(20, 'dk2', 18, 6, { bold: true }),
    look(16, 'dk2', 14, 5, { bold: true }),
    look(14, 'soft', 12, 4, { bold: true }),
    look(12, 'soft', 10, 4, { bold: true }),
    look(11, 'soft', 8, 3, { bold: true }),
    look(11, 'soft', 8, 3, { italic: true }),
  ]),
  set(
    'word2013',
    'حديث',
    space(0, 8, 1.08),
    six(look(16, 'accent1Dark', 12, 0), { size: 13, before: 2 }, { size: 12 }, { size: 11, italic: true }),
  ),
  set(
    'word2010',
    'كلاسيكي',
    space(0, 10, 1.15),
    six(
      look(14, 'accent1Dark', 24, 0, { bold: true }),
      { size: 13, color: 'accent1', before: 10 },
      { size: 11 },
    ),
  ),
  set(
    'word2003',
    'تقليدي',
    space(0, 0, 1),
    six(
      look(16, 'dk1', 12, 3, { bold: true }),
      { size: 14, italic: true },
      { size: 13, italic: false },
      { size: 12 },
    ),
  ),
  set(
    'elegant',
    'أنيق',
    space(0, 10, 1.2),
    six(
      look(15, 'dk1', 24, 12, { caps: true, line: 'bottom', lineColor: 'accent1' }),
      { size: 13, line: undefined, color: 'accent1', before: 18, after: 8 },
      { size: 11, bold: true, color: 'dk2' },
    ),
  ),
  set(
    'simple',
    'بسيط',
    space(0, 8, 1.15),
    six(
      look(18, 'accent1', 18, 8),
      { size: 14, before: 12, after: 6 },
      { size: 12, color: 'dk2', before: 10, after: 4 },
    ),
  ),
  set(
    'stylish',
    'راقٍ',
    space(0, 8, 1.25),
    six(
      look(24, 'dk2', 20, 8),
      { size: 16, color: 'accent1', before: 14, after: 6 },
      { size: 12, color: 'accent1', bold: true, before: 10, after: 4 },
    ),
  ),
  set(
    'casual',
    'مرح',
    space(0, 10, 1.3),
    six(
      look(20, 'accent2', 16, 8, { bold: true }),
      { size: 15, color: 'accent2', before: 12, after: 6 },
      { size: 12, color: 'accent1', before: 10, after: 4 },
    ),
  ),
  set(
    'centered',
    'في الوسط',
    space(0, 8, 1.15),
    six(
      look(16, 'accent1', 18, 10, { caps: true, align: 'center' }),
      { size: 13, color: 'dk2', before: 14, after: 8 },
      { size: 11, bold: true, before: 10, after: 6 },
    ),
  ),
  set(
    'linesDistinct',
    'خطوط مميزة',
    space(0, 8, 1.15),
    six(
      look(16, 'accent1', 18, 10, { bold: true, line: 'both', lineColor: 'accent1' }),
      { size: 13, color: 'accent1', line: 'bottom', before: 14, after: 8 },
      { size: 11, color: 'dk2', line: undefined, before: 10, after: 4 },
    ),
  ),
  set(
    'linesSimple',
    'خطوط بسيطة',
    space(0, 8, 1.15),
    six(
      look(18, 'dk2', 18, 10, { line: 'bottom', lineColor: 'lt2Dark' }),
      { size: 14, color: 'accent1', line: 'bottom', before: 14, after: 6 },
      { size: 12, color: 'accent1', line: undefined, before: 10, after: 4 },
    ),
  ),
  set(
    'linesStylish',
    'خطوط راقية',
    space(0, 8, 1.2),
    six(
      look(22, 'dk2', 22, 10, { line: 'top', lineColor: 'accent1' }),
      { size: 14, color: 'accent1', line: undefined, bold: true, before: 14, after: 6 },
      { size: 12, color: 'dk2', before: 10, after: 4 },
    ),
  ),
  set(
    'minimalist',
    'بسيط جدًا',
    space(0, 12, 1.3),
    six(
      look(15, 'dk1', 24, 6),
      { size: 13, color: 'muted', before: 16, after: 4 },
      { size: 11, color: 'muted', italic: true, before: 12, after: 4 },
    ),
  ),
  set(
    'shaded',
    'مظلل',
    space(0, 8, 1.15),
    six(
      look(14, 'white', 18, 10, { bold: true, shade: 'accent1' }),
      { size: 12, color: 'accent1Dark', shade: 'accent1Tint', before: 14, after: 8 },
      { size: 11, color: 'accent1Dark', shade: undefined, before: 10, after: 4 },
    ),
  ),
  set(
    'title',
    'عناوين كبيرة',
    space(0, 8, 1.15),
    six(
      look(28, 'accent1', 22, 10),
      { size: 18, color: 'dk2', before: 16, after: 6 },
      { size: 14, color: 'accent1', before: 12, after: 4 },
      { size: 12 },
    ),
  ),
]
