// The plain text of inline nodes that hold no characters: what copying as text, headings and previews read.
import type { Node } from '@tiptap/pm/model'
import { tr } from '../../i18n'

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

export function ruleSummary({ field, op, value }: Attrs): string {
  const summary = `${field} ${Object.hasOwn(OP_WORDS, op) ? tr(OP_WORDS[op]) : ''}`
  return op === 'empty' || op === 'notEmpty' ? summary : `${summary} ${value}`
}

const RULE_LABELS: Record<string, (attrs: Attrs) => string> = {
  ask: attrs => tr(`«سؤال: ${attrs.name}»`),
  fillin: attrs => tr(`«تعبئة: ${attrs.prompt}»`),
  mergerec: () => tr('«رقم المستلم»'),
  mergeseq: () => tr('«تسلسل الدمج»'),
  next: () => tr('«المستلم التالي»'),
  nextif: attrs => tr(`«التالي إذا ${ruleSummary(attrs)}»`),
  skipif: attrs => tr(`«تخطي إذا ${ruleSummary(attrs)}»`),
  set: attrs => tr(`«تعيين ${attrs.name}»`),
}

/** How a merge node shows while no recipient is previewed. */
export function mergeFieldLabel({ type, attrs = {} }: { type: string; attrs?: Attrs }): string {
  if (type === 'mergeIf') return tr(`«إذا ${attrs.field}»`)
  if (type === 'mergeBlock') return attrs.kind === 'greeting' ? tr('«سطر التحية»') : tr('«كتلة العنوان»')
  if (type === 'mergeRule' && Object.hasOwn(RULE_LABELS, attrs.kind)) return RULE_LABELS[attrs.kind](attrs)
  return `«${attrs.name ?? ''}»`
}

/** A date such as 2024-03-07 in a pattern such as "dd/MM/yyyy"; what is no whole date comes back as it is. */
export function formatControlDate(iso: string, format: string): string {
  const [year, month, day] = iso.split('-')
  if (!year || !month || !day) return iso
  return format
    .replaceAll('yyyy', year)
    .replaceAll('yy', year.slice(2))
    .replaceAll('MM', month)
    .replaceAll('dd', day)
}

/** What a content control says in plain text. */
export function displayValue({ kind, value, dateFormat }: Attrs): string {
  if (kind === 'checkbox') return value === 'true' ? '☒' : '☐'
  if (kind === 'picture') return ''
  if (kind === 'date' && value) return formatControlDate(String(value), dateFormat || 'dd/MM/yyyy')
  return String(value ?? '')
}

const mergeLabel = (attrs: Attrs, type: string) => mergeFieldLabel({ type, attrs })

const PLAIN_TEXT: Record<string, (attrs: Attrs, type: string) => string> = {
  attachment: attrs => tr(`[مرفق: ${attrs.name}]`),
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
