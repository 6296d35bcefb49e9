// Lists with ١ ٢ ٣: LibreOffice counts them 1 2 3, and saves them so.
import { attribute, childNamed, childrenNamed, elementsIn, tag, type XmlElement } from '../../../../office'

const DIGITS = 'hindiNumbers'

function listOf(paragraph: XmlElement): string {
  const number = childNamed(childNamed(paragraph, 'pPr') ?? paragraph, 'numPr')
  return number ? attribute(childNamed(number, 'numId'), 'val') : ''
}

/** How the levels of a list count, by its number. */
function definitionsIn(numbering: XmlElement): Map<string, XmlElement[]> {
  const definitions = new Map(
    childrenNamed(numbering, 'abstractNum').map(one => [
      attribute(one, 'abstractNumId'),
      childrenNamed(one, 'lvl'),
    ]),
  )
  const definitionOf = (list: XmlElement) => attribute(childNamed(list, 'abstractNumId'), 'val')
  return new Map(
    childrenNamed(numbering, 'num').map(list => [
      attribute(list, 'numId'),
      definitions.get(definitionOf(list)) ?? [],
    ]),
  )
}

const formatOf = (level: XmlElement) => attribute(childNamed(level, 'numFmt'), 'val')

/** The levels that count so, by the numbers of the lists that have any. */
export const listsWithDigits = (numbering: XmlElement): Map<string, string> =>
  new Map(
    [...definitionsIn(numbering)].flatMap(([list, levels]) => {
      const own = levels.filter(level => formatOf(level) === DIGITS).map(level => attribute(level, 'ilvl'))
      return own.length ? [[list, own.join(' ')]] : []
    }),
  )

/** The first lines of these lists. */
export function listStarts(
  document: XmlElement,
  lists: ReadonlyMap<string, string>,
): { paragraph: XmlElement; spare: string }[] {
  const starts = new Map<string, { paragraph: XmlElement; spare: string }>()
  const visit = (one: XmlElement) => {
    const list = one.local === 'p' ? listOf(one) : ''
    const levels = lists.get(list)
    if (levels && !starts.has(list)) starts.set(list, { paragraph: one, spare: tag('digits', { levels }) })
    if (one.local !== 'r') elementsIn(one).forEach(visit)
  }
  if (lists.size) visit(document)
  return [...starts.values()]
}

/** `starts` are those lines with their spares. A level that counts otherwise by now was changed. */
export function putDigitsBack(starts: readonly [XmlElement, XmlElement][], numbering: XmlElement): void {
  const definitions = definitionsIn(numbering)
  for (const [paragraph, spare] of starts) {
    const levels = attribute(spare, 'levels').split(' ')
    for (const level of definitions.get(listOf(paragraph)) ?? []) {
      const format = childNamed(level, 'numFmt')
      if (levels.includes(attribute(level, 'ilvl')) && format && formatOf(level) === 'decimal')
        format.attributes = { ...format.attributes, 'w:val': DIGITS }
    }
  }
}
