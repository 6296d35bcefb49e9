// The numbers that the styles of a Word file give its headings, also on levels that it has no heading of.
import type { XmlElement } from '../../../../office'
import type { NodeJson } from '../../../schema/json'
import type { HeadingNumber } from '../../../styles/model'
import { ListCounter } from './numbering'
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

/** The number properties that belong to them, by what `numbered` says. */
export function headingLists(reading: Reading): Map<string, string> {
  const { headings, styles } = reading
  return new Map(
    headingNumbers(reading).map(({ level, numbered }) => {
      const { numId } = styles.resolve(headings.styleIds[level - 1]).para
      return [numbered, `<w:ilvl w:val="${Number.parseInt(numbered, 10)}"/><w:numId w:val="${numId}"/>`]
    }),
  )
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
  return { line: nodes[0], isItem: Boolean(list) }
}

function sample(style: string, rtl: boolean): XmlElement {
  const element = (local: string, children: XmlElement['children'], attributes = {}): XmlElement => ({
    ...{ name: `w:${local}`, local },
    ...{ attributes, children },
  })
  const settings = element('pPr', [element('pStyle', [], { 'w:val': style })])
  const letters = rtl ? [element('rPr', [element('rtl', [])]), element('t', ['ن'])] : [element('t', ['n'])]
  return element('p', [settings, element('r', letters)])
}
