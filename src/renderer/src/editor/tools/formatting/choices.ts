// What the formatting controls offer: sizes, colours, and the variants of lists, lines and effects.

import type { CaseMode } from '../../text'

export const SIZES = [8, 9, 10, 11, 12, 14, 16, 18, 20, 22, 24, 26, 28, 36, 48, 72] // points
/**
 * The limits reach further than the list above: 1 to 400 points, against 8 to 72 offered.
 */
export const LEAST_SIZE = 1
export const MOST_SIZE = 400

export const LINE_HEIGHTS = [1, 1.15, 1.5, 2, 2.5, 3]

/**
 * Lowercase with six digits, the form hexOf returns, so a colour converted by it can be compared
 * with these as text.
 */
export const HIGHLIGHT_COLORS = [
  '#fff59d',
  '#ffe082',
  '#a5d6a7',
  '#80deea',
  '#90caf9',
  '#ce93d8',
  '#f48fb1',
  '#e0e0e0',
]

export const SHADING_COLORS = [
  '#fff59d',
  '#ffe0b2',
  '#c8e6c9',
  '#b3e5fc',
  '#e1bee7',
  '#f8bbd0',
  '#e0e0e0',
  '#cfd8dc',
]

/**
 * Null is the plain line, which has no variant to name.
 */
export const UNDERLINE_VARIANTS = [
  { value: null, label: 'خط عادي' },
  { value: 'double', label: 'خط مزدوج' },
  { value: 'dotted', label: 'خط منقط' },
  { value: 'dashed', label: 'خط متقطع' },
  { value: 'wavy', label: 'خط متموج' },
]

/**
 * Typed by CaseMode, so that a value the text module does not know fails to compile.
 */
export const CASE_MODES: readonly { value: CaseMode; label: string }[] = [
  { value: 'sentence', label: 'حالة الجملة.' },
  { value: 'lower', label: 'أحرف صغيرة' },
  { value: 'upper', label: 'أحرف كبيرة' },
  { value: 'title', label: 'بداية كل كلمة كبيرة' },
  { value: 'toggle', label: 'عكس حالة الأحرف' },
]

/**
 * Each sample is two class names, a shared one and the value of the effect itself.
 */
export const EFFECTS = [
  { value: 'shadow', label: 'ظل', sample: 'effect-sample shadow' },
  { value: 'outline', label: 'مفرّغ', sample: 'effect-sample outline' },
  { value: 'glow', label: 'توهج', sample: 'effect-sample glow' },
]

export const BULLET_STYLES = [
  { value: 'disc', label: '● نقطة' },
  { value: 'circle', label: '○ دائرة' },
  { value: 'square', label: '■ مربع' },
  { value: 'check', label: '✓ علامة صح' },
  { value: 'arrow', label: '➤ سهم' },
]

export const NUMBER_STYLES = [
  { value: 'decimal', label: '1. 2. 3.', isSample: true },
  { value: 'arabic', label: '١. ٢. ٣.' },
  { value: 'alpha', label: 'a. b. c.', isSample: true },
  { value: 'roman', label: 'i. ii. iii.', isSample: true },
]

/**
 * "decimal" is also a value in NUMBER_STYLES. Here its label spells out the deeper levels:
 * numbers, then letters, then roman numerals.
 */
export const MULTILEVEL_STYLES = [
  { value: 'multilevel', label: '1. ثم 1.1. ثم 1.1.1.' },
  { value: 'decimal', label: '1. ثم a. ثم i.' },
]

/**
 * Null takes the borders away; the other values name where a border goes.
 */
export const BORDER_OPTIONS = [
  { value: 'box', label: 'حدود خارجية' },
  { value: 'top', label: 'حد علوي' },
  { value: 'bottom', label: 'حد سفلي' },
  { value: null, label: 'بلا حدود' },
]
