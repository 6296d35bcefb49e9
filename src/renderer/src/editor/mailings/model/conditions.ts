// Conditions: the test of one recipient that the list's skip rule and the document's rules share.
import type { RecipientRecord } from './addressBlock'
import { type MergeTest, textOf } from './mergeNodes'

export type MergeCondition = Required<MergeTest>

interface RuleOp {
  value: string
  label: string
  en?: string
  holds: (value: string, wanted: string) => boolean
}

const lower = (text: string) => text.toLocaleLowerCase()

export const RULE_OPS: readonly RuleOp[] = [
  { value: 'equals', label: 'يساوي', holds: (a, b) => lower(a) === lower(b) },
  { value: 'notEquals', label: 'لا يساوي', holds: (a, b) => lower(a) !== lower(b) },
  { value: 'contains', label: 'يحتوي على', holds: (a, b) => lower(a).includes(lower(b)) },
  { value: 'empty', label: 'فارغ', en: 'Is blank', holds: a => !a },
  { value: 'notEmpty', label: 'غير فارغ', holds: a => !!a },
  { value: 'greater', label: 'أكبر من', holds: (a, b) => order(a, b) > 0 },
  { value: 'less', label: 'أصغر من', holds: (a, b) => order(a, b) < 0 },
  { value: 'greaterEq', label: 'أكبر من أو يساوي', holds: (a, b) => order(a, b) >= 0 },
  { value: 'lessEq', label: 'أصغر من أو يساوي', holds: (a, b) => order(a, b) <= 0 },
]

const COLLATOR = new Intl.Collator(['ar', 'en'])
const DECIMAL = /^[+-]?(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?$/i

function amountOf(text: string): number {
  const plain = text
    .replace(/[,\u066c\s]/g, '')
    .replace('\u066b', '.')
    .replace(/[\u0660-\u0669\u06f0-\u06f9]/g, digit => String(digit.charCodeAt(0) % 16))
  return DECIMAL.test(plain) ? Number(plain) : Number.NaN
}

function order(a: string, b: string): number {
  const difference = amountOf(a) - amountOf(b)
  return Number.isNaN(difference) ? COLLATOR.compare(a, b) : difference
}

/** Field codes write the blanks in a column's name as underscores. */
export function columnFor(columns: readonly string[], field: string): string | null {
  if (columns.includes(field)) return field
  return columns.find(column => column.trim().replace(/\s+/g, '_') === field) ?? null
}

/** Null when the recipient has no such column. */
export function valueIn(record: RecipientRecord, field: string): string | null {
  const column = Object.hasOwn(record, field) ? field : columnFor(Object.keys(record), field)
  return column === null ? null : record[column]
}

export function testRule({ field, op, value }: MergeTest, record: RecipientRecord): boolean {
  const own = valueIn(record, textOf(field)) ?? ''
  return RULE_OPS.find(rule => rule.value === op)?.holds(own.trim(), textOf(value).trim()) ?? false
}
