// The numbers that a Word file gives its headings and clauses, also on levels that it has no line on.
import type { XmlElement } from '../../../../office'
import type { NodeJson } from '../../../schema/json'
import { NUMBER_LEVELS, numberKey } from '../../../schema/lineNumbers'
import type { HeadingNumber, NumberLevel } from '../../../styles/model'
import { ListCounter, levelOfStyle } from './numbering'
import { paragraphNodes } from './paragraph'
import { inside, type Reading } from './reading'

/** As the reader would number the first heading of each level. */
export function headingNumbers(reading: Reading): HeadingNumber[] {
  const { headings, numbering, styles } = reading
  return inside(reading, { lists: new ListCounter(numbering) }, () =>
    headings.styleIds.flatMap((id, i) => {
      if (!id || !styles.resolve(id).para.numId) return []
      const [heading] = paragraphNodes(sample(id, reading.mostlyRtl), [], reading).nodes
      const { numbered, numberLook, indent, textIndent } = heading?.attrs ?? {}
      return numbered ? [{ level: i + 1, numbered, numberLook, indent, textIndent }] : []
    }),
  )
}

/** The levels of the lists whose lines are numbered one by one, as the reader would number the first line of each. */
export function numberLevels(reading: Reading): NumberLevel[] {
  return listLevels(reading).map(({ level }) => level)
}

/** The number properties that belong to lines with such numbers, by `numberKey`. */
export function lineLists(reading: Reading): Map<string, string> {
  const { headings, styles } = reading
  const properties = (numbered: string, numId: string | undefined) =>
    `<w:ilvl w:val="${Number.parseInt(numbered, 10)}"/><w:numId w:val="${numId}"/>`
  const ofStyles = headingNumbers(reading).map(({ level, numbered }): [string, string] => {
    const { numId } = styles.resolve(headings.styleIds[level - 1]).para
    return [numberKey({ numbered }), properties(numbered, numId)]
  })
  const ofLists = listLevels(reading).map(({ level, numId }): [string, string][] => {
    const { numbered } = level
    const fixed = numbered.slice(0, numbered.indexOf('|', 2))
    return [fixed, numberKey(level)].map(key => [key, properties(numbered, numId)])
  })
  return new Map([...ofLists.toReversed().flat(), ...ofStyles]) // the first list goes before all others
}

function listLevels(reading: Reading): { level: NumberLevel; numId: string }[] {
  const { headings, numbering, styles } = reading
  const isOfHeading = (style: string) => headings.levelOf(style, styles.resolve(style).para) > 0
  return [...numbering].flatMap(([numId, list]) => {
    if (!list.isFirst) return []
    const levels = [...list.levels].sort(([a], [b]) => a - b).slice(0, NUMBER_LEVELS)
    return levels.flatMap(([at, { style: own }]) => {
      const style = own || headings.styleIds.find(id => stands(id, numId, at, reading)) || styles.defaultPara
      if (!list.isApart && !isOfHeading(style)) return []
      const inList = element('numPr', [
        element('ilvl', [], { 'w:val': String(at) }),
        element('numId', [], { 'w:val': numId }),
      ])
      const [line] = inside(reading, { lists: new ListCounter(numbering) }, () =>
        paragraphNodes(sample(style, reading.mostlyRtl, inList), [], reading),
      ).nodes
      const { level: heading, numbered, numberList, numberLook, indent, textIndent } = line?.attrs ?? {}
      if (!numbered) return []
      const under = headings.styleIds.flatMap((id, i) =>
        !heading && stands(styles.styles.get(id)?.next ?? '', numId, at, reading) ? i + 1 : [],
      )
      const level = { heading, numbered, numberList, numberLook, indent, textIndent }
      return [{ level: { ...level, ...(under.length && { under }) }, numId }]
    })
  })
}

/** Whether a style puts its paragraphs on that level of the list. */
function stands(style: string, numId: string, level: number, { styles, numbering }: Reading): boolean {
  const { para } = styles.resolve(style)
  return para.numId === numId && (para.ilvl ?? levelOfStyle(numbering.get(numId), style)) === level
}

/** As the reader would take a paragraph of that style with Arabic or Latin letters, which may be an item of a list. */
export function sampleOf(
  style: string,
  reading: Reading,
  rtl: boolean,
): { line?: NodeJson; isItem: boolean } {
  const { nodes, list } = inside(reading, { lists: new ListCounter(reading.numbering) }, () =>
    paragraphNodes(sample(style, rtl), [], reading),
  )
  const [line] = nodes
  return { line, isItem: Boolean(list || (line?.type === 'paragraph' && line.attrs?.numbered)) }
}

const element = (
  local: string,
  children: XmlElement['children'] = [],
  attributes: XmlElement['attributes'] = {},
): XmlElement => ({ name: `w:${local}`, local, attributes, children })

function sample(style: string, rtl: boolean, inList?: XmlElement): XmlElement {
  const settings = element('pPr', [element('pStyle', [], { 'w:val': style }), ...(inList ? [inList] : [])])
  const letters = rtl ? [element('rPr', [element('rtl')]), element('t', ['ن'])] : [element('t', ['n'])]
  return element('p', [settings, element('r', letters)])
}
