// The fields of an analysis tool's dialog.

import type { Choice } from '../../../ui'
import type { Tool, ToolValues } from '../../analysis'

/**
 * Works out which fields the dialog of a tool shows, and in what order. A tool's `reads` picks its
 * range fields from `RANGES`, its `options` pick from `optionFields`, and the output range closes
 * the list. The names are keys of `ToolValues`, so a field leads straight to the value that it
 * edits.
 */
export interface ToolField {
  name: keyof ToolValues
  label: string
  en?: string
  /** A text box when absent. */
  control?: 'check' | readonly Choice<string>[]
  /** The text is a reference, whose cells can be selected. */
  takesCells?: true
}

const cells = (name: keyof ToolValues, label: string): ToolField => ({ name, label, takesCells: true })

const INPUT = cells('input', 'نطاق الإدخال')
const LABELS: ToolField = { name: 'labels', label: 'تسميات في الصف الأول', control: 'check' }
const OUTPUT = cells('output', 'نطاق الإخراج (فارغ: ورقة جديدة)')

/**
 * Both variables of `samples` and both ranges of `regression` reuse the names `input` and
 * `input2`; only the labels differ.
 */
const RANGES: Record<Tool['reads'], readonly ToolField[]> = {
  nothing: [],
  one: [INPUT, LABELS],
  bins: [INPUT, cells('input2', 'نطاق الفئات (اختياري)'), LABELS],
  samples: [cells('input', 'نطاق المتغير 1'), cells('input2', 'نطاق المتغير 2'), LABELS],
  regression: [cells('input', 'نطاق Y'), cells('input2', 'نطاق X'), LABELS],
}

const GROUPINGS = [
  { value: 'cols', label: 'الأعمدة' },
  { value: 'rows', label: 'الصفوف' },
]
const DISTRIBUTIONS = [
  { value: 'uniform', label: 'منتظم' },
  { value: 'normal', label: 'طبيعي' },
]
const METHODS = [
  { value: 'random', label: 'عشوائية' },
  { value: 'periodic', label: 'دورية' },
]

/**
 * Built anew from the values, because some labels depend on other choices. With `dist` 'normal',
 * `a` and `b` are the mean and the standard deviation; otherwise they are the two ends of an
 * interval.
 */
const optionFields = ({ dist, how }: ToolValues): ToolField[] => [
  { name: 'group', label: 'مجمعة حسب', control: GROUPINGS },
  { name: 'confidence', label: 'مستوى الثقة %' },
  { name: 'alpha', label: 'ألفا' },
  { name: 'hyp', label: 'فرق المتوسطات المفترض' },
  { name: 'varA', label: 'تباين المتغير 1 (المعروف)' },
  { name: 'varB', label: 'تباين المتغير 2 (المعروف)' },
  { name: 'interval', label: 'الفترة' },
  { name: 'damping', label: 'معامل التخميد' },
  { name: 'pareto', label: 'باريتو (ترتيب تنازلي)', control: 'check' },
  { name: 'cumulative', label: 'النسبة التراكمية', control: 'check' },
  { name: 'cols', label: 'عدد المتغيرات' },
  { name: 'rows', label: 'عدد الأرقام', en: 'Number of Random Numbers' },
  { name: 'dist', label: 'التوزيع', control: DISTRIBUTIONS },
  dist === 'normal' ? { name: 'a', label: 'المتوسط' } : { name: 'a', label: 'من', en: 'From' },
  { name: 'b', label: dist === 'normal' ? 'الانحراف المعياري' : 'إلى' },
  { name: 'how', label: 'طريقة أخذ العينات', control: METHODS },
  { name: 'n', label: how === 'periodic' ? 'الفترة' : 'عدد العينات' },
]

export function fieldsOf(tool: Tool, values: ToolValues): ToolField[] {
  // The order shown is that of `optionFields`; the order within `tool.options` has no effect.
  const options = optionFields(values).filter(({ name }) => tool.options.includes(name))
  return [...RANGES[tool.reads], ...options, OUTPUT]
}
