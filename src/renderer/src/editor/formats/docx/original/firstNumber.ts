// Another number for the first heading, written into the file's list: its other headings, and those that get its styles elsewhere, count on.
import { type Archive, attribute, childrenNamed, type XmlElement } from '../../../../office'
import type { NodeJson } from '../../../schema/json'
import { countsOn, FIRST, listOfLine, numberParts, numbersFrom } from '../../../schema/lineNumbers'
import { withElements } from '../elementOrder'
import type { FileWithSources } from '../read'
import { allNamed, child, valueIn } from '../read/elements'
import { withParts } from './archives'
import { Unpatchable } from './compare'
import { changedPart } from './parts'
import { withReplaced } from './replacedElements'

/** What the list of the headings begins with; undefined where that is no heading of its topmost level. */
export function firstNumber(node: NodeJson): number | undefined {
  const first = firstHeading(node)?.attrs
  if (!first || !countsOn(first.numbered) || numberParts(first.numbered).level) return undefined
  return numbersFrom(first)[0] ?? FIRST
}

function firstHeading(node: NodeJson): NodeJson | undefined {
  const { type, attrs = {}, content = [] } = node
  if (type === 'heading' && attrs.numbered && !listOfLine(attrs)) return node
  for (const child of content) {
    const found = firstHeading(child)
    if (found) return found
  }
  return undefined
}

/** Of the first heading that has one, itself or by its style. */
function listOfHeadings({ body, reading: { headings, styles } }: FileWithSources): string | undefined {
  for (const paragraph of allNamed(body, 'p')) {
    const settings = child(paragraph, 'pPr')
    const style = valueIn(settings, 'pStyle')
    const { para } = styles.resolve(style)
    const numId = valueIn(child(settings, 'numPr'), 'numId') || para.numId
    if (numId && numId !== '0' && headings.levelOf(style, para)) return numId
  }
  return undefined
}

/** The package with that number; null where it is the file's own. */
export function withFirstNumber(file: FileWithSources, archive: Archive, doc: NodeJson): Archive | null {
  const [was, is] = [file.content, doc].map(firstNumber)
  if (was === undefined || is === undefined || was === is) return null
  const numId = listOfHeadings(file)
  const root = file.part('numbering')
  const named = (name: string, key: string, id: string | undefined) =>
    childrenNamed(root, name).find(one => attribute(one, key) === id)
  const list = named('num', 'numId', numId)
  const definition = named('abstractNum', 'abstractNumId', valueIn(list, 'abstractNumId'))
  const top = (holder: XmlElement | undefined, name: string) =>
    childrenNamed(holder, name).find(one => attribute(one, 'ilvl') === '0')
  const own = top(list, 'lvlOverride')
  const levels = [top(definition, 'lvl'), child(own, 'lvl')].filter(one => one !== undefined)
  if (!root || !levels.length) throw new Unpatchable('headings that begin with another number')
  const start = `<w:start w:val="${is}"/>`
  const begun = new Map(levels.map(level => [level, withElements(level, { start }, ['start'])]))
  const given = child(own, 'startOverride')
  if (given) begun.set(given, { ...given, attributes: { ...given.attributes, 'w:val': String(is) } })
  const part = changedPart(file, file.nameOf('numbering'), withReplaced(root, begun))
  return withParts(archive, new Map([part]))
}
