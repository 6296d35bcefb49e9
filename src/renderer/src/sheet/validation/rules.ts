// Validation rules: their kinds, how a sheet keeps them, and what is said when one refuses.

import { tr } from '../../i18n'
import { inRange, overlaps } from '../model/address'
import { validationOn } from '../model/anchoredRules'
import type { CellRange, ValidationRule } from '../model/records'
import { cellToEntry, type Manner, numberText, readTyped } from '../model/text/entry'
import { formattedText, PARSE_LOCALE } from '../model/text/formats'
import { type DateOrder, shortDateIn } from '../model/text/typedDates'
import type { Sheet, Workbook } from '../model/workbook'

export type RuleSettings = Omit<ValidationRule, 'range'>
export type ValidationOp = NonNullable<ValidationRule['op']>

interface Labelled<Value> {
  value: Value
  label: string
}

export const VALIDATION_TYPES: readonly Labelled<ValidationRule['type']>[] = [
  { value: 'any', label: 'أي قيمة' },
  { value: 'whole', label: 'عدد صحيح' },
  { value: 'decimal', label: 'عدد عشري' },
  { value: 'list', label: 'قائمة' },
  { value: 'date', label: 'تاريخ' },
  { value: 'time', label: 'وقت' },
  { value: 'length', label: 'طول النص' },
  { value: 'custom', label: 'مخصص' },
]

export const VALIDATION_OPS: readonly Labelled<ValidationOp>[] = [
  { value: 'between', label: 'بين' },
  { value: 'notBetween', label: 'ليس بين' },
  { value: 'eq', label: 'يساوي' },
  { value: 'ne', label: 'لا يساوي' },
  { value: 'gt', label: 'أكبر من' },
  { value: 'lt', label: 'أصغر من' },
  { value: 'ge', label: 'أكبر من أو يساوي' },
  { value: 'le', label: 'أصغر من أو يساوي' },
]

export const hasTwoLimits = (op: ValidationOp = 'between') => op === 'between' || op === 'notBetween'

export const hasInputMessage = ({ input }: RuleSettings) => !!(input?.title || input?.text)

/** What lies above, below, before and after the hole. */
function piecesAround(range: CellRange, hole: CellRange): CellRange[] {
  const shared = { top: Math.max(range.top, hole.top), bottom: Math.min(range.bottom, hole.bottom) }
  return [
    { ...range, bottom: hole.top - 1 },
    { ...range, top: hole.bottom + 1 },
    { ...range, ...shared, right: hole.left - 1 },
    { ...range, ...shared, left: hole.right + 1 },
  ].filter(({ top, left, bottom, right }) => top <= bottom && left <= right)
}

/** Cuts the range out of the older rules; null only cuts. */
export function setValidation(
  book: Workbook,
  sheet: Sheet,
  range: CellRange,
  rule: RuleSettings | null,
): void {
  const rules = (sheet.field('validations') ?? []).flatMap(old =>
    overlaps(old.range, range) ? piecesAround(old.range, range).map(piece => validationOn(old, piece)) : old,
  )
  if (rule && (rule.type !== 'any' || hasInputMessage(rule))) rules.push({ ...rule, range: { ...range } })
  book.setSheet(sheet.id, { validations: rules.length ? rules : null })
}

/** Of rules that overlap, the later one governs. */
export function validationAt(sheet: Sheet, r: number, c: number): ValidationRule | null {
  return sheet.field('validations')?.findLast(({ range }) => inRange(range, r, c)) ?? null
}

function labelOf<Value>(table: readonly Labelled<Value>[], value: Value): string {
  const entry = table.find(each => each.value === value)
  return entry ? tr(entry.label) : ''
}

// A date's limit is stored year first, and 1,250 as 1.25 where that was meant, which every computer reads alike. Older rules
// have a date as it was typed, in the order of their workbook, and files have times as numbers.

function limitAsStored(type: ValidationRule['type'], typed: string, { order, decimal }: Manner = {}): string {
  if (type === 'decimal') return numberText(typed, decimal)
  const day = type === 'date' ? readTyped(typed, { order })?.value : undefined
  if (typeof day !== 'number' || day < 1) return typed
  return formattedText(day, Number.isInteger(day) ? 'yyyy-mm-dd' : 'yyyy-mm-dd hh:mm:ss')
}

function limitAsTyped(
  type: ValidationRule['type'],
  stored: string,
  order?: DateOrder,
  manner: Manner = {},
): string {
  if (type === 'decimal') return numberText(stored, undefined, manner.decimal)
  const fmt =
    type === 'date' ? shortDateIn(manner.order ?? PARSE_LOCALE) : type === 'time' ? 'h:mm' : undefined
  const v = fmt ? readTyped(stored, { order })?.value : undefined
  return typeof v === 'number' ? cellToEntry({ v, s: { fmt } }) : stored
}

const withLimits =
  <How extends unknown[]>(convert: (type: ValidationRule['type'], limit: string, ...how: How) => string) =>
  <Rule extends RuleSettings>(rule: Rule, ...how: How): Rule => ({
    ...rule,
    ...(rule.a && { a: convert(rule.type, rule.a, ...how) }),
    ...(rule.b && { b: convert(rule.type, rule.b, ...how) }),
  })

/** Without an order of their dates the limits were typed in this window. */
export const storedRule = withLimits(limitAsStored)

/** The rule with its limits as they are typed in this window, or in the manner of their cells. */
export const typedRule = withLimits(limitAsTyped)

/** In the interface's language. */
export function ruleText(rule: RuleSettings, order?: DateOrder, manner?: Manner): string {
  const { type, op = 'between', a = '', b = '' } = typedRule(rule, order, manner)
  if (type === 'list') return tr('القيمة يجب أن تكون من القائمة.')
  if (type === 'custom') return tr('هذه القيمة لا تطابق قيود التحقق من صحة البيانات المعرّفة لهذه الخلية.')
  const limits = hasTwoLimits(op) ? `${a} ${tr('و')} ${b}` : a
  const relation = labelOf(VALIDATION_OPS, op).toLowerCase()
  return `${tr('المسموح')}: ${labelOf(VALIDATION_TYPES, type)} ${relation} ${limits}`
}
