// What a revision is called in the pane and in balloons.

import type { Node as PmNode } from '@tiptap/pm/model'
import { COMMA, tr, trAs, trWith } from '../../../i18n'
import type { Revision } from '../../review'

export const KIND_NAMES = { ins: 'إدراج', del: 'حذف', format: 'تنسيق' }
const LONGEST_TEXT = 300

const LOOK_NAMES = new Map<string, [label: string, en?: string]>([
  ['bold', ['غامق']],
  ['italic', ['مائل']],
  ['underline', ['تسطير']],
  ['strike', ['يتوسطه خط']],
  ['textStyle', ['خط أو لون']],
  ['highlight', ['تمييز']],
  ['subscript', ['منخفض', 'Subscript']],
  ['superscript', ['مرتفع', 'Superscript']],
])

export const authorName = (author: string): string => author || trAs('بلا اسم', 'No name')

function lookName(mark: string): string {
  const [label, en] = LOOK_NAMES.get(mark) ?? [mark]
  return trAs(label, en)
}

/**
 * An absent record fails to parse as an empty string, and JSON that is no array fails at map; both
 * end as an empty list, so each known mark of the text then counts as new.
 */
function looksIn(before = ''): string[] {
  try {
    return JSON.parse(before).map(({ type }: { type: unknown }) => String(type))
  } catch {
    return [] // a damaged record
  }
}

/**
 * Compares mark types, not their attributes. With bold before and italic now, it names italic,
 * then "without bold". Marks of now that have no entry in LOOK_NAMES, such as a comment, are
 * skipped, while a former one appears under its raw name.
 */
export function describeFormat(doc: PmNode, { from, before }: Revision): string {
  const now = doc.nodeAt(from)?.marks.map(({ type }) => type.name) ?? []
  const earlier = looksIn(before)
  const words = [
    ...now.filter(mark => LOOK_NAMES.has(mark) && !earlier.includes(mark)).map(lookName),
    ...earlier.filter(mark => !now.includes(mark)).map(mark => trWith('بلا {0}', lookName(mark))),
  ]
  // Red text turned blue has textStyle on both sides, which yields no words, so the general phrase
  // stands in.
  return words.join(COMMA) || tr('تغيّر الشكل')
}

/**
 * The order of the checks matters: a paragraph revision is named as such even when its kind is
 * format, and a row gets its name only when it has no visible text.
 */
export function revisionText(doc: PmNode, revision: Revision): string {
  const { kind, text, block } = revision
  if (block === 'paragraph') return tr('فقرة')
  if (kind === 'format') return describeFormat(doc, revision)
  const words = text.trim().slice(0, LONGEST_TEXT)
  if (words) return words
  if (block === 'row') return tr('صف في جدول')
  return text.includes('\n') ? '¶' : tr('(مسافة)')
}
