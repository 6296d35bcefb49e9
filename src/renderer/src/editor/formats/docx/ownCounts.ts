// Documents that were joined into one text are sections of a Word file. What fields say of the number of pages goes for each.
import type { OwnCount } from '../sections'

const CODE = /(<w:instrText[^>]*>\s*|w:instr="\s*)NUMPAGES\b/g
const OWN_CODE = new RegExp(CODE.source.replace('NUM', 'SECTION'), 'g')
const LOCKED = /(<w:fld(?:Char|Simple)) w:fldLock="true"((?:(?!<w:fld(?:Char|Simple)).)*?\bSECTIONPAGES\b)/gs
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

/** The header or footer of a file in which documents were joined, as it is for each of them here. */
export const withoutOwnCount = (xml: string): string =>
  xml.replace(LOCKED, '$1$2').replace(OWN_CODE, '$1NUMPAGES')
