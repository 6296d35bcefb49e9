// The ways to show revisions and comments, as the ribbon and the options name them.

import type { Choice } from '../../../ui'
import type { ReviewOptions } from '../../actions'

/**
 * Ties each list below to the type of its option in ReviewOptions, so a value that the option does
 * not allow fails to compile. A value that a list leaves out is not noticed.
 */
type Choices<Key extends 'display' | 'balloons' | 'insStyle' | 'delStyle' | 'barPos'> = readonly Choice<
  ReviewOptions[Key]
>[]

/**
 * The const assertion keeps each option name a literal type instead of widening it to string, so
 * it can still serve as a key.
 */
export const SWITCHES = [
  { option: 'comments', label: 'التعليقات' },
  { option: 'ink', label: 'الحبر' },
  { option: 'insDel', label: 'الإدراج والحذف' },
  { option: 'formatting', label: 'التنسيق' },
] as const

/**
 * A patch changes just the keys it names. The first one alone empties hiddenAuthors; under the
 * three others, authors who were hidden stay hidden. None of them touches the ink switch.
 */
export const FILTERS: readonly { label: string; patch: Partial<ReviewOptions> }[] = [
  { label: 'كل العلامات', patch: { insDel: true, formatting: true, comments: true, hiddenAuthors: [] } },
  { label: 'الإدراج والحذف فقط', patch: { insDel: true, formatting: false, comments: false } },
  { label: 'التنسيق فقط', patch: { insDel: false, formatting: true, comments: false } },
  { label: 'التعليقات فقط', patch: { insDel: false, formatting: false, comments: true } },
]

/** Every change is marked in the text. Comments may stay hidden. */
export const MARKED: Partial<ReviewOptions> = {
  display: 'all',
  insDel: true,
  formatting: true,
  hiddenAuthors: [],
}

/**
 * MARKED above sets one of these values, so a renamed value has to change there too; the labels
 * can change freely.
 */
export const DISPLAYS: Choices<'display'> = [
  { value: 'simple', label: 'بسيط' },
  { value: 'all', label: 'كل العلامات' },
  { value: 'none', label: 'بلا علامات' },
  { value: 'original', label: 'الأصلي' },
]

export const BALLOONS: Choices<'balloons'> = [
  { value: 'all', label: 'إظهار المراجعات في البالونات' },
  { value: 'inline', label: 'إظهار كل المراجعات داخل النص' },
  { value: 'format', label: 'إظهار التنسيق فقط في البالونات' },
]

export const INSERTION_LOOKS: Choices<'insStyle'> = [
  { value: 'underline', label: 'تسطير' },
  { value: 'double', label: 'تسطير مزدوج' },
  { value: 'bold', label: 'غامق' },
  { value: 'italic', label: 'مائل' },
  { value: 'color', label: 'اللون فقط' },
]

export const DELETION_LOOKS: Choices<'delStyle'> = [
  { value: 'strike', label: 'يتوسطه خط' },
  { value: 'double', label: 'خطان في الوسط' },
  { value: 'color', label: 'اللون فقط' },
]

export const BAR_PLACES: Choices<'barPos'> = [
  { value: 'start', label: 'عند بداية السطر' },
  { value: 'end', label: 'عند نهاية السطر' },
  { value: 'none', label: 'بلا خط' },
]
