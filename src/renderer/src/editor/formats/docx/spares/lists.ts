// What LibreOffice drops of the definition of a list: that it counts ١ ٢ ٣, and the name of lines that are numbered one by one.
import { attribute, childNamed, childrenNamed, elementsIn, tag, type XmlElement } from '../../../../office'
import { LINE_LISTS } from '../names'

const DIGITS = 'hindiNumbers'

function listOf(paragraph: XmlElement): string {
  const number = childNamed(childNamed(paragraph, 'pPr') ?? paragraph, 'numPr')
  return number ? attribute(childNamed(number, 'numId'), 'val') : ''
}

/** By the numbers of the lists. */
function definitionsIn(numbering: XmlElement): Map<string, XmlElement> {
  const definitions = new Map(
    childrenNamed(numbering, 'abstractNum').map(one => [attribute(one, 'abstractNumId'), one]),
  )
  return new Map(
    childrenNamed(numbering, 'num').flatMap(list => {
      const definition = definitions.get(attribute(childNamed(list, 'abstractNumId'), 'val'))
      return definition ? [[attribute(list, 'numId'), definition]] : []
    }),
  )
}

const formatOf = (level: XmlElement | undefined) => attribute(level && childNamed(level, 'numFmt'), 'val')

/** What stands around the numbers of each level: another list does not take on what this one was. */
const textsOf = (levels: readonly XmlElement[]) =>
  levels.map(level => attribute(childNamed(level, 'lvlText'), 'val')).join('|')

/** The spares of the lists that lose something, by their numbers. */
export const lostOfLists = (numbering: XmlElement): Map<string, string> =>
  new Map(
    [...definitionsIn(numbering)].flatMap(([list, definition]) => {
      const levels = childrenNamed(definition, 'lvl')
      const formats = levels.map(formatOf)
      const name = attribute(childNamed(definition, 'name'), 'val')
      const isOfLines = name.startsWith(`qv-${LINE_LISTS}`)
      if (!isOfLines && !formats.includes(DIGITS)) return []
      const texts = textsOf(levels)
      return [[list, tag('list', { formats: formats.join(' '), texts, name: isOfLines ? name : undefined })]]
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
    const spare = lists.get(list)
    if (spare && !starts.has(list)) starts.set(list, { paragraph: one, spare })
    if (one.local !== 'r') elementsIn(one).forEach(visit)
  }
  if (lists.size) visit(document)
  return [...starts.values()]
}

/** `starts` are those lines with their spares. LibreOffice keeps all else of a list: what is otherwise by now was changed. */
export function putListsBack(starts: readonly [XmlElement, XmlElement][], numbering: XmlElement): void {
  const definitions = definitionsIn(numbering)
  for (const [paragraph, spare] of starts) {
    const definition = definitions.get(listOf(paragraph))
    const formats = attribute(spare, 'formats').split(' ')
    const levels = childrenNamed(definition, 'lvl').slice(0, formats.length) // those that it had
    const isLeft = formats.every(
      (format, i) => formatOf(levels[i]) === (format === DIGITS ? 'decimal' : format),
    )
    if (!definition || !isLeft || textsOf(levels) !== attribute(spare, 'texts')) continue
    levels.forEach((level, i) => {
      const format = childNamed(level, 'numFmt')!
      format.attributes = { ...format.attributes, 'w:val': formats[i] }
    })
    const name = attribute(spare, 'name')
    if (!name || childNamed(definition, 'name')) continue
    const own = { name: 'w:name', local: 'name', attributes: { 'w:val': name }, children: [] }
    definition.children = definition.children.toSpliced(definition.children.indexOf(levels[0]), 0, own)
  }
}
