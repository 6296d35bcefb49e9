// What the rule dialog holds while it is open, and the rule that it makes.

import { latinNumerals } from '../../../../../common/digits'
import type { Choice } from '../../../ui'
import { BAR_COLORS, COLOR_SCALES, DATE_OPS, ICON_SETS } from '../../conditional'
import { parseRange, rangeName } from '../../model/address'
import { calendarDate } from '../../model/dates'
import { sameValue } from '../../model/plain'
import type { CellRange, CellStyle, CondKind, CondRule } from '../../model/records'
import { type Manner, readTyped, typingIn } from '../../model/text/entry'
import { showsDate } from '../../model/text/formatCodes'
import type { Sheet } from '../../model/workbook'
import { typedCount } from '../parts/TextBox'

/**
 * Turns a conditional rule into flat, editable fields and back again. `formOf` fills the form from
 * a rule, or with defaults when there is none. `ruleOf` parses the range, settles the operator,
 * lets the kind's entry in `SETTINGS` add the fields that kind uses, and has `styleOf` add the
 * look. The edited rule is handed in again at that point, because the parts that the form cannot
 * hold are copied from it.
 */
export const KINDS: readonly Choice<CondKind>[] = [
  { value: 'cell', label: 'تنسيق الخلايا حسب قيمتها' },
  { value: 'text', label: 'تنسيق الخلايا التي تحتوي على نص' },
  { value: 'date', label: 'تنسيق الخلايا حسب التاريخ' },
  { value: 'blank', label: 'تنسيق الخلايا الفارغة' },
  { value: 'noBlank', label: 'تنسيق الخلايا غير الفارغة' },
  { value: 'error', label: 'تنسيق الخلايا ذات الأخطاء' },
  { value: 'top', label: 'تنسيق القيم العليا أو الدنيا فقط' },
  { value: 'average', label: 'تنسيق القيم الأعلى أو الأقل من المتوسط' },
  { value: 'duplicate', label: 'تنسيق القيم المكررة' },
  { value: 'unique', label: 'تنسيق القيم الفريدة' },
  { value: 'formula', label: 'استخدام صيغة لتحديد الخلايا' },
  { value: 'bars', label: 'شريط بيانات' },
  { value: 'scale', label: 'مقياس ألوان' },
  { value: 'icons', label: 'مجموعة أيقونات' },
]

/**
 * `first` stands in when the form has no operator yet. `ruleOf` takes an operator that is set as
 * it is, so it must belong to the form's kind.
 */
export const OPERATORS: Partial<Record<CondKind, { first: string; all: readonly Choice<string>[] }>> = {
  cell: {
    first: 'gt',
    all: [
      { value: 'gt', label: 'أكبر من' },
      { value: 'lt', label: 'أقل من' },
      { value: 'ge', label: 'أكبر من أو يساوي' },
      { value: 'le', label: 'أقل من أو يساوي' },
      { value: 'eq', label: 'يساوي' },
      { value: 'ne', label: 'لا يساوي' },
      { value: 'between', label: 'بين' },
      { value: 'notBetween', label: 'ليس بين' },
    ],
  },
  text: {
    first: 'contains',
    all: [
      { value: 'contains', label: 'يحتوي على' },
      { value: 'notContains', label: 'لا يحتوي على' },
      { value: 'begins', label: 'يبدأ بـ' },
      { value: 'ends', label: 'ينتهي بـ' },
    ],
  },
  date: { first: 'today', all: DATE_OPS.map(({ id, label }) => ({ value: id, label })) },
  average: {
    first: 'above',
    all: [
      { value: 'above', label: 'أعلى من المتوسط' },
      { value: 'below', label: 'أقل من المتوسط' },
      { value: 'eqAbove', label: 'يساوي المتوسط أو أعلى' },
      { value: 'eqBelow', label: 'يساوي المتوسط أو أقل' },
    ],
  },
}

/** Kinds that draw something of their own, and have no style. */
export const DRAWN_KINDS: readonly CondKind[] = ['bars', 'scale', 'icons']

/**
 * Holds the fields of all kinds side by side; `ruleOf` reads just those that the chosen kind
 * needs. Bounds and counts stay as typed text until then.
 */
export interface RuleForm {
  kind: CondKind
  range: string
  op: string | undefined
  a: string
  b: string
  n: string
  percent: boolean
  bottom: boolean
  hasFill: boolean
  fill: string
  hasColor: boolean
  color: string
  bold: boolean
  italic: boolean
  barColor: string
  /** Empty for a rule's own colours, which are none of the scales. */
  scale: string
  icons: string
  reverse: boolean
}

/**
 * Decides whether `b` reaches the rule: text left in it is dropped once the operator takes a
 * single bound.
 */
export const hasTwoBounds = ({ kind, op }: RuleForm) =>
  kind === 'cell' && (op === 'between' || op === 'notBetween')

export function formOf(range: CellRange, rule?: CondRule): RuleForm {
  const { style, colors } = rule ?? {}
  // A rule keeps its colours but no scale id, so the id is found by comparing contents. A scale
  // rule whose colours match none gets '', which later tells `SETTINGS.scale` to keep the edited
  // rule's colours.
  const scale = COLOR_SCALES.find(each => sameValue(each.colors, colors))
  // Without a rule, fill and text colour start switched on. With one, they are on only if its
  // style has them; the default colour then merely waits in its box.
  return {
    kind: rule?.kind ?? 'formula',
    range: rangeName(range),
    op: rule?.op,
    a: rule?.a ?? '',
    b: rule?.b ?? '',
    n: String(rule?.n ?? 10),
    percent: !!rule?.percent,
    bottom: !!rule?.bottom,
    hasFill: !rule || !!style?.fill,
    fill: style?.fill ?? '#ffc7ce',
    hasColor: !rule || !!style?.color,
    color: style?.color ?? '#9c0006',
    bold: !!style?.b,
    italic: !!style?.i,
    barColor: colors?.[0] ?? BAR_COLORS[0],
    scale: scale?.id ?? (rule?.kind === 'scale' && colors?.length ? '' : COLOR_SCALES[0].id),
    icons: rule?.icons ?? ICON_SETS[0].id,
    reverse: !!rule?.reverse,
  }
}

/**
 * What cells hold as numbers would be compared as a text: Arabic digits, percentages, amounts, dates. `manner` is
 * that of the cells that it is for.
 */
export function typedOperand(text: string, manner?: Manner): string {
  // `Number` reads blank text as 0, so the trim test keeps an empty operand from passing as a
  // number.
  const latin = latinNumerals(text)
  if (latin.trim() && Number.isFinite(Number(latin))) return latin
  // Formulas are left as typed, and so is anything that `readTyped` finds no value in.
  const typed = text.startsWith('=') ? null : readTyped(text, manner)
  if (typed === null) return text
  const { value, fmt } = typed
  if (typeof value === 'boolean') return value ? 'TRUE' : 'FALSE'
  // Only a whole number in a date format goes on to become a date. A value such as 45000.5, which
  // has a time of day, is returned as plain digits.
  if (!fmt || !showsDate(fmt) || !Number.isInteger(value)) return String(value)
  // In the dialog it still reads as a date, and means the same day on every computer.
  const { year, month, day } = calendarDate(value)
  // Months count from zero here and from one in the formula: year 2024, month 2, day 15 gives
  // `=DATE(2024,3,15)`.
  return `=DATE(${year},${month + 1},${day})`
}

type Settings = Partial<CondRule>

/** The limits of a rule from a file stay: the dialog has no controls for them. */
function drawnAs(kind: CondKind, edited?: CondRule): Settings {
  // Taken over only while the kind is unchanged, since limits made for bars would mean something
  // else to icons. A new rule has none.
  const { limits, bare } = edited?.kind === kind ? edited : {}
  return { ...(limits && { limits }), ...(bare && { bare }) }
}

/**
 * Returns just the fields of its own kind. A kind with no entry in `SETTINGS`, such as `blank` or
 * `average`, needs no more than its kind and operator.
 */
type Reading = (form: RuleForm, edited?: CondRule, manner?: Manner) => Settings

const SETTINGS: Partial<Record<CondKind, Reading>> = {
  cell: (form, _, manner) => ({
    a: typedOperand(form.a, manner),
    ...(hasTwoBounds(form) && { b: typedOperand(form.b, manner) }),
  }),
  text: ({ a }) => ({ a }),
  // `A1>5` becomes `=A1>5`, while an empty box stays empty instead of turning into a lone equals
  // sign.
  formula: ({ a }) => ({ a: a && !a.startsWith('=') ? `=${a}` : a }),
  top: ({ n, percent, bottom }) => ({ n: typedCount(n), percent, bottom }),
  bars: ({ barColor }, edited) => ({ colors: [barColor], ...drawnAs('bars', edited) }),
  // The colours are spread into a new array, so the rule never shares one with `COLOR_SCALES` or
  // with the edited rule.
  scale: ({ scale }, edited) => ({
    colors: [...(COLOR_SCALES.find(({ id }) => id === scale)?.colors ?? edited?.colors ?? [])],
    ...drawnAs('scale', edited),
  }),
  icons: ({ icons, reverse }, edited) => ({ icons, reverse, ...drawnAs('icons', edited) }),
}

/** What the dialog has no control for, such as the borders of a rule from a file, stays. */
function styleOf(
  form: RuleForm,
  { fill: _fill, color: _color, b: _b, i: _i, ...rest }: CellStyle = {},
): CellStyle {
  // The old fill, colour, bold and italic were taken out of `rest`, so switching one off really
  // removes it. Those switched off leave no key behind.
  return {
    ...rest,
    ...(form.hasFill && { fill: form.fill }),
    ...(form.hasColor && { color: form.color }),
    ...(form.bold && { b: true }),
    ...(form.italic && { i: true }),
  }
}

/** Null while the form's range is not one block. */
export function ruleOf(form: RuleForm, edited?: CondRule, sheet?: Sheet): Omit<CondRule, 'id'> | null {
  const range = parseRange(form.range)
  // Corners in reverse order are refused just like text that cannot be parsed.
  if (!range || range.top > range.bottom || range.left > range.right) return null
  const { kind } = form
  const op = form.op ?? OPERATORS[kind]?.first
  // `stop` survives a change of kind, but `set` does not. Operands are read in the manner of the
  // cells in the new range, and without one when no sheet is given.
  return {
    range,
    kind,
    ...(edited?.stop && { stop: true }),
    ...(edited?.set && edited.kind === kind && { set: edited.set }),
    ...(op && { op }),
    ...SETTINGS[kind]?.(form, edited, sheet && typingIn(sheet, range)),
    ...(!DRAWN_KINDS.includes(kind) && { style: styleOf(form, edited?.style) }),
  }
}
