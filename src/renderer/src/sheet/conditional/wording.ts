// Wording: a conditional rule in Arabic words, for the list of rules.

import type { CondRule } from '../model/records'
import { DATE_OPS } from './rules'

const OPERATORS: Readonly<Record<string, string>> = {
  gt: 'أكبر من',
  lt: 'أقل من',
  ge: 'أكبر من أو يساوي',
  le: 'أقل من أو يساوي',
  eq: 'يساوي',
  ne: 'لا يساوي',
  between: 'بين',
  notBetween: 'ليس بين',
  contains: 'يحتوي على',
  notContains: 'لا يحتوي على',
  begins: 'يبدأ بـ',
  ends: 'ينتهي بـ',
}

const compared = (op: string, { a, b }: CondRule) => `${OPERATORS[op] ?? ''} ${a ?? ''}${b ? ` و ${b}` : ''}`

const WORDS: Readonly<Record<string, string | ((rule: CondRule) => string)>> = {
  cell: rule => compared(rule.op ?? 'gt', rule),
  text: rule => compared(rule.op ?? 'contains', { ...rule, b: undefined }),
  date: ({ op = 'today' }) => DATE_OPS.find(({ id }) => id === op)?.label ?? '',
  duplicate: 'القيم المكررة',
  unique: 'القيم الفريدة',
  top: ({ bottom, n = 10, percent }) => `${bottom ? 'الأدنى' : 'الأعلى'} ${n}${percent ? '%' : ''}`,
  average: ({ op = '' }) => (op === 'below' || op === 'eqBelow' ? 'أقل من المتوسط' : 'أعلى من المتوسط'),
  blank: 'فارغة',
  noBlank: 'غير فارغة',
  error: 'أخطاء',
  noError: 'بلا أخطاء',
  formula: ({ a = '' }) => a,
  bars: 'أشرطة البيانات',
  scale: 'مقياس ألوان',
  icons: 'مجموعة أيقونات',
}

export function describeRule(rule: CondRule): string {
  const words = Object.hasOwn(WORDS, rule.kind) ? WORDS[rule.kind] : ''
  return typeof words === 'string' ? words : words(rule)
}
