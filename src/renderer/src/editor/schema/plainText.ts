// The plain text of inline nodes that hold no characters: what copying as text, headings and previews read.
import type { Node } from '@tiptap/pm/model'
import { english, tr, trAs, trWith } from '../../i18n'

type Attrs = Record<string, any>

/** How a test's operator reads in the summary of a merge rule. */
export const OP_WORDS: Record<string, string> = {
  equals: '=',
  notEquals: '≠',
  contains: 'يحتوي',
  empty: 'فارغ',
  notEmpty: 'غير فارغ',
  greater: '>',
  less: '<',
  greaterEq: '≥',
  lessEq: '≤',
}

/** Within a line; the interface table has them as labels. */
const OP_ENGLISH: Record<string, string> = { empty: 'is blank', notEmpty: 'is not blank' }

export function ruleSummary({ field, op, value }: Attrs): string {
  const summary = `${field} ${Object.hasOwn(OP_WORDS, op) ? trAs(OP_WORDS[op], OP_ENGLISH[op]) : ''}`
  return op === 'empty' || op === 'notEmpty' ? summary : `${summary} ${value}`
}

const RULE_LABELS: Record<string, (attrs: Attrs) => string> = {
  ask: attrs => trWith('«سؤال: {0}»', attrs.name),
  fillin: attrs => trWith('«تعبئة: {0}»', attrs.prompt),
  mergerec: () => tr('«رقم المستلم»'),
  mergeseq: () => tr('«تسلسل الدمج»'),
  next: () => tr('«المستلم التالي»'),
  nextif: attrs => trWith('«التالي إذا {0}»', ruleSummary(attrs)),
  skipif: attrs => trWith('«تخطي إذا {0}»', ruleSummary(attrs)),
  set: attrs => trWith('«تعيين {0}»', attrs.name),
}

/** How a merge node shows while no recipient is previewed. */
export function mergeFieldLabel({ type, attrs = {} }: { type: string; attrs?: Attrs }): string {
  if (type === 'mergeIf') return trWith('«إذا {0}»', attrs.field)
  if (type === 'mergeBlock') return attrs.kind === 'greeting' ? tr('«سطر التحية»') : tr('«كتلة العنوان»')
  if (type === 'mergeRule' && Object.hasOwn(RULE_LABELS, attrs.kind)) return RULE_LABELS[attrs.kind](attrs)
  return `«${attrs.name ?? ''}»`
}

/** The parts of a date pattern, longest first. */
const DATE_PARTS = /yyyy|yy|MMMM|MMM|MM|M|dddd|ddd|dd|d/g

const DATE_NAMES: Record<string, Intl.DateTimeFormatOptions> = {
  MMMM: { month: 'long' },
  MMM: { month: 'short' },
  dddd: { weekday: 'long' },
  ddd: { weekday: 'short' },
}

/** A date control may also hold words, such as a day of another calendar. */
export const isDate = (value: unknown): boolean => /^\d{4,6}-\d\d?-\d\d?$/.test(String(value))

/** What a file says may be no language at all. */
function knownLocale(language: unknown): string {
  try {
    return Intl.getCanonicalLocales(String(language || 'none!'))[0]
  } catch {
    return english ? 'en' : 'ar'
  }
}

/**
 * A pattern may say days and years in capitals, as LibreOffice does. Only months are told from minutes by them. Words in it stay
 * as they are.
 */
export const smallDatePattern = (format: string): string =>
  format.replace(/(?<!\p{Script=Latin})[dMyDY]+(?!\p{Script=Latin})/gu, part =>
    part.replaceAll('D', 'd').replaceAll('Y', 'y'),
  )

/** A date such as 2024-03-07 in a pattern such as "dd/MM/yyyy"; what is no whole date comes back as it is. */
export function formatControlDate(iso: string, format: string, language?: unknown): string {
  if (!isDate(iso)) return iso
  const [year, month, day] = iso.split('-')
  const date = new Date(Date.UTC(Number(year), Number(month) - 1, Number(day)))
  const numbers: Record<string, string> = {
    yyyy: year,
    yy: year.slice(2),
    MM: month,
    M: String(Number(month)),
    dd: day,
    d: String(Number(day)),
  }
  const nameOf = (part: string) =>
    Number.isNaN(date.getTime())
      ? part
      : date.toLocaleDateString(knownLocale(language), {
          ...DATE_NAMES[part],
          calendar: 'gregory',
          timeZone: 'UTC',
        })
  return smallDatePattern(format).replace(DATE_PARTS, part => numbers[part] ?? nameOf(part))
}

/** What a content control says in plain text. */
export function displayValue({ kind, value, dateFormat, language }: Attrs): string {
  if (kind === 'checkbox') return value === 'true' ? '☒' : '☐'
  if (kind === 'picture') return ''
  if (kind === 'date' && value) return formatControlDate(String(value), dateFormat || 'dd/MM/yyyy', language)
  return String(value ?? '')
}

const mergeLabel = (attrs: Attrs, type: string) => mergeFieldLabel({ type, attrs })

const PLAIN_TEXT: Record<string, (attrs: Attrs, type: string) => string> = {
  attachment: attrs => trWith('[مرفق: {0}]', attrs.name),
  contentControl: displayValue,
  leaderTab: () => '\t',
  mergeField: mergeLabel,
  mergeIf: mergeLabel,
  mergeRule: mergeLabel,
  mergeBlock: mergeLabel,
}

export const plainText = ({ node }: { node: Node }): string =>
  PLAIN_TEXT[node.type.name]?.(node.attrs, node.type.name) ?? ''

/** The same for the framework's own reading of text (`textContent`, `textBetween`). */
export const leafText = (name: string) =>
  Object.hasOwn(PLAIN_TEXT, name) ? { leafText: (node: Node) => plainText({ node }) } : {}
