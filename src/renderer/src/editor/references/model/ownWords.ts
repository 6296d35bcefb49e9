// Words that the program writes into a text: in the language of that text, whatever the window's is.
import type { Node as PmNode } from '@tiptap/pm/model'
import { HOME_SIDE, isParagraph, ownSide, type Side } from '../../schema/sides'

const ENGLISH = {
  أعلاه: 'above',
  أدناه: 'below',
  المحتويات: 'Contents',
  'جدول المحتويات': 'Table of Contents',
  المراجع: 'References',
  'الأعمال المذكورة': 'Works Cited',
  'قائمة المراجع': 'Bibliography',
}
export type OwnWord = keyof typeof ENGLISH

export const ownWord = (word: OwnWord, side: Side): string => (side === 'ltr' ? ENGLISH[word] : word)

/** As most lines of a document run that stand in no list or table. */
export function mainSide(doc: PmNode): Side {
  let balance = 0
  doc.forEach(({ type, attrs, textContent }) => {
    const side = isParagraph(type.name) ? ownSide(attrs.dir, textContent) : null
    if (side) balance += side === 'rtl' ? 1 : -1
  })
  if (!balance) return HOME_SIDE
  return balance > 0 ? 'rtl' : 'ltr'
}
