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

type Say = (words: string) => string

/** Left to right within the sentence: a sign stays before its number, and "=" before its formula. */
const operand = (text = '') => (/\p{Script=Arabic}|^\d*$/u.test(text) ? text : `\u2066${text}\u2069`)

const compared = (op: string, { a, b }: CondRule, say: Say) =>
  `${say(OPERATORS[op] ?? '')} ${operand(a)}${b ? ` ${say('و')} ${operand(b)}` : ''}`

const WORDS: Readonly<Record<string, string | ((rule: CondRule, say: Say) => string)>> = {
  cell: (rule, say) => compared(rule.op ?? 'gt', rule, say),
  text: (rule, say) => compared(rule.op ?? 'contains', { ...rule, b: undefined }, say),
  date: ({ op = 'today' }, say) => say(DATE_OPS.find(({ id }) => id === op)?.label ?? ''),
  duplicate: 'القيم المكررة',
  unique: 'القيم الفريدة',
  top: ({ bottom, n = 10, percent }, say) => `${say(bottom ? 'الأدنى' : 'الأعلى')} ${n}${percent ? '%' : ''}`,
  average: ({ op = '' }, say) =>
    say(op === 'below' || op === 'eqBelow' ? 'أقل من المتوسط' : 'أعلى من المتوسط'),
  blank: 'فارغة',
  noBlank: 'غير فارغة',
  error: 'أخطاء',
  noError: 'بلا أخطاء',
  formula: ({ a = '' }) => a,
  bars: 'أشرطة البيانات',
  scale: 'مقياس ألوان',
  icons: 'مجموعة أيقونات',
}

/** `say` translates the program's own words; the operands are the user's. */
export function describeRule(rule: CondRule, say: Say = words => words): string {
  const words = Object.hasOwn(WORDS, rule.kind) ? WORDS[rule.kind] : ''
  return typeof words === 'string' ? say(words) : words(rule, say)
}
