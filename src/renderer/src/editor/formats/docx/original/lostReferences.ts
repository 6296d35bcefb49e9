// Fields that refer to a bookmark which was deleted here: their words stay, in whose place programs would print an error.
import { attribute, elementsIn, textIn, type XmlElement } from '../../../../office'
import { allNamed } from '../read/elements'

/**
 * The name may stand in quotes and ends at a blank, quote or backslash: PAGEREF _Toc12 \h gives
 * _Toc12.
 */
const REFERENCE = /^\s*(?:REF|PAGEREF|NOTEREF)\s+"?([^\s"\\]+)/i

const bookmarksIn = (text: XmlElement) =>
  new Set(allNamed(text, 'bookmarkStart').map(mark => attribute(mark, 'name').toLowerCase()))

export function withoutLostReferences(before: XmlElement, document: XmlElement): XmlElement {
  const there = bookmarksIn(document)
  // Only names that the file had count, so a reference that led nowhere from the start stays a
  // field.
  const lost = new Set([...bookmarksIn(before)].filter(name => !there.has(name)))
  if (!lost.size) return document
  const isLost = (code: string) => lost.has(REFERENCE.exec(code)?.[1].toLowerCase() ?? '')
  const gone = new Set<XmlElement>()
  // Fields may nest, so each mark belongs to the innermost open one. Its code is joined from
  // pieces, as it can be split over several runs.
  const open: { marks: XmlElement[]; code: string }[] = []
  for (const mark of allNamed(document, 'fldChar', 'instrText')) {
    const type = attribute(mark, 'fldCharType')
    if (type === 'begin') open.push({ marks: [], code: '' })
    const field = open.at(-1)
    if (!field) continue
    field.marks.push(mark)
    if (mark.local === 'instrText') field.code += textIn(mark)
    if (type !== 'end') continue
    open.pop()
    // The words between the marks aren't collected and so outlive the field.
    if (isLost(field.code)) for (const one of field.marks) gone.add(one)
  }
  const settled = (element: XmlElement): XmlElement[] => {
    if (gone.has(element)) return []
    if (element.local === 'fldSimple' && isLost(attribute(element, 'instr'))) return elementsIn(element)
    let isSame = true
    const children = element.children.flatMap((one): (XmlElement | string)[] => {
      if (typeof one === 'string') return [one]
      const now = settled(one)
      // An element with nothing changed below it is returned itself, not as a copy.
      isSame &&= now.length === 1 && now[0] === one
      return now
    })
    if (isSame) return [element]
    // A run that held only a mark would stay behind with nothing but its properties.
    const isEmpty = children.every(one => typeof one !== 'string' && one.local === 'rPr')
    return element.local === 'r' && isEmpty ? [] : [{ ...element, children }]
  }
  return settled(document)[0]
}
