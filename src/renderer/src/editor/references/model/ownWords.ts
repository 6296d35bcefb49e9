// Words that the program writes into a text: in the language of that text, whatever the window's is.
import type { Node as PmNode, ResolvedPos } from '@tiptap/pm/model'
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

/** Of a line that stands in no list or table. */
const sideOf = ({ type, attrs, textContent }: PmNode): Side | null =>
  isParagraph(type.name) ? ownSide(attrs.dir, textContent) : null

/** As most lines of a document run. */
export function mainSide(doc: PmNode): Side {
  let balance = 0
  doc.forEach(line => {
    const side = sideOf(line)
    if (side) balance += side === 'rtl' ? 1 : -1
  })
  if (!balance) return HOME_SIDE
  return balance > 0 ? 'rtl' : 'ltr'
}

/** As the line runs at a place, or the last one above it: articles of one document may be in two languages. */
export function sideAt($place: ResolvedPos): Side {
  const { children } = $place.doc
  for (let at = Math.min($place.index(0), children.length - 1); at >= 0; at--) {
    const side = sideOf(children[at])
    if (side) return side
  }
  return mainSide($place.doc)
}
