// Documents that were joined into one text are sections of a Word file. What fields say of the number of pages goes for each.
import type { Section } from '../../sections'

export interface OwnCount {
  pages: number
  /** The document begins with this section. */
  isOpening: boolean
  /** Word counts those of a section, and the document has several. */
  isLocked: boolean
}

/** By section; none where the text is one document. `pages` are those of each document. */
export function ownCounts(sections: readonly Section[], pages: readonly number[] = []): OwnCount[] {
  if (!sections.some(section => section.beginsDocument)) return []
  const sizes = [0]
  const documents = sections.map(({ beginsDocument }) => {
    if (beginsDocument) sizes.push(0)
    sizes[sizes.length - 1]++
    return sizes.length - 1
  })
  return documents.map((at, i) => ({
    pages: pages[at] ?? 1,
    isOpening: at !== documents[i - 1],
    isLocked: sizes[at] > 1,
  }))
}

const CODE = /(<w:instrText[^>]*>\s*|w:instr="\s*)NUMPAGES\b/g
/** Up to what the field shows: of one made of runs, and of one that is an element. */
const FIELDS = [
  /(<w:fldChar)( w:fldCharType="begin"\/>(?:(?!<w:fldChar).)*?>\s*SECTIONPAGES\b(?:(?!<w:fldChar).)*<w:fldChar w:fldCharType="separate"\/>(?:(?!<w:fldChar).)*?<w:t\b[^>]*>)[^<]*/gs,
  /(<w:fldSimple)( w:instr="\s*SECTIONPAGES\b[^>]*>(?:(?!<\/w:fldSimple).)*?<w:t\b[^>]*>)[^<]*/gs,
]

/** A finished text whose fields count the pages of a section. */
export function withOwnCount(xml: string, count: OwnCount | undefined): string {
  const own = count && xml.replace(CODE, '$1SECTIONPAGES')
  if (!own || own === xml) return xml
  const lock = count.isLocked ? ' w:fldLock="true"' : ''
  return FIELDS.reduce((text, field) => text.replace(field, `$1${lock}$2${count.pages}`), own)
}
