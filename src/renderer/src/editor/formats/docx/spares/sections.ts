// Sections that begin on an odd or even page: LibreOffice saves each of them as one that begins on the next page, with a first
// page of its own.
import {
  type Archive,
  attribute,
  childNamed,
  elementsIn,
  readRelationships,
  tag,
  type XmlElement,
} from '../../../../office'

const sectionOf = (one: XmlElement): XmlElement | undefined =>
  one.local === 'sectPr'
    ? one
    : one.local === 'p'
      ? childNamed(childNamed(one, 'pPr') ?? one, 'sectPr')
      : undefined

const typeOf = (section: XmlElement) => attribute(childNamed(section, 'type'), 'val') || 'nextPage'

/** What stands in each of them, to its end. */
function sectionsIn(body: XmlElement): { section: XmlElement; elements: XmlElement[] }[] {
  let elements: XmlElement[] = []
  return elementsIn(body).flatMap(one => {
    elements.push(one)
    const section = sectionOf(one)
    const whole = section ? [{ section, elements }] : []
    if (section) elements = []
    return whole
  })
}

const firstParagraph = (one: XmlElement): XmlElement | undefined =>
  one.local === 'p' ? one : elementsIn(one).map(firstParagraph).find(Boolean)

/** Where they begin, and how. */
export const sectionStarts = (body: XmlElement): { paragraph: XmlElement; spare: string }[] =>
  sectionsIn(body).flatMap(({ section, elements }, number) => {
    const type = typeOf(section)
    const paragraph = /^(odd|even)Page$/.test(type) && elements.map(firstParagraph).find(Boolean)
    return paragraph ? [{ paragraph, spare: tag('type', { type, number }) }] : []
  })

/** Page numbers are those of the first page that has them. */
const RESULTS = /"separate"\/>.*?"end"\/>/gs

/** `spareAt` tells how a section began that had its beginning in an element. It may have more text above that, or be no more. */
export function putTypesBack(
  archive: Archive,
  part: string,
  body: XmlElement,
  spareAt: (element: XmlElement) => XmlElement | undefined,
): void {
  const relationships = readRelationships(archive, part)
  const contentOf = (reference: XmlElement) =>
    archive.text(relationships.get(attribute(reference, 'id'))?.target ?? '')?.replace(RESULTS, '')
  for (const [number, { section, elements }] of sectionsIn(body).entries()) {
    const first = elements.findIndex(spareAt)
    const spare = first < 0 ? undefined : spareAt(elements[first])
    const isSameSection = !first || attribute(spare, 'number') === String(number)
    if (!number || !spare || !isSameSection) continue
    if (typeOf(section) !== 'nextPage' || !childNamed(section, 'titlePg')) continue
    const bands = elementsIn(section).filter(({ local }) => /^(header|footer)Reference$/.test(local))
    const ofFirst = bands.filter(band => attribute(band, 'type') === 'first')
    const isSame = ofFirst.every(first =>
      bands.some(
        band =>
          band.local === first.local &&
          attribute(band, 'type') === 'default' &&
          contentOf(band) === contentOf(first),
      ),
    )
    section.children = section.children.flatMap((one): (XmlElement | string)[] => {
      if (typeof one === 'string') return [one]
      if (one.local === 'type') return [{ ...one, attributes: { 'w:val': attribute(spare, 'type') } }]
      return isSame && (one.local === 'titlePg' || ofFirst.includes(one)) ? [] : [one]
    })
  }
}
