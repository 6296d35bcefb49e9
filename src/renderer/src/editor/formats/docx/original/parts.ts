// Parts of the file with what was changed in them: the elements that stay are written letter for letter as they were.
import { elementsIn, escapeXml, spansOf, tag, XML_HEAD, type XmlElement } from '../../../../office'
import type { WordFile } from '../read'
import { NAMESPACES } from '../write/context'

/** `now` holds elements of the part as it was read, and new ones among them. */
export const changedPart = (
  { archive, parsed }: WordFile,
  name: string,
  now: XmlElement,
): [part: string, xml: string] => [name, changedXml(archive.text(name)!, parsed(name)!, now)]

/** `root` is what was read from the source. */
export function changedXml(source: string, root: XmlElement, now: XmlElement): string {
  if (now === root) return source
  const { texts, start, end } = textsIn(source, root)
  const prefixes = new Set<string>()
  const xmlOf = (child: XmlElement | string): string => {
    if (typeof child === 'string') return escapeXml(child)
    const text = texts.get(child)
    if (text !== undefined) return text
    const { name, attributes, children } = child
    for (const one of [name, ...Object.keys(attributes)]) prefixes.add(one.split(':')[0])
    return tag(name, attributes, children.map(xmlOf).join(''))
  }
  const content = now.children.map(xmlOf).join('')
  const head = source.slice(0, start)
  const isUsual = /^<\?xml/.test(head) && !/encoding=["'](?!utf-8)/i.test(head)
  const own = tag(now.name, withNamespaces(now.attributes, prefixes), content)
  return (isUsual ? head : XML_HEAD) + own + source.slice(end)
}

/** A root's attributes with the namespaces that new elements need. */
function withNamespaces(given: XmlElement['attributes'], prefixes: ReadonlySet<string>) {
  const attributes = { ...given }
  const passedOver = (given['mc:Ignorable'] ?? '').split(/\s+/)
  const newer = ['w14', 'w15'].filter(prefix => prefixes.has(prefix) && !passedOver.includes(prefix))
  for (const prefix of [...prefixes, ...(newer.length ? ['mc'] : [])])
    if (Object.hasOwn(NAMESPACES, prefix)) attributes[`xmlns:${prefix}`] ??= NAMESPACES[prefix]
  if (newer.length) attributes['mc:Ignorable'] = [...passedOver, ...newer].filter(Boolean).join(' ')
  return attributes
}

/** What each element was read from, but for those that stand on namespaces of an element around them. */
function textsIn(source: string, root: XmlElement) {
  const texts = new Map<XmlElement, string>()
  const spans = spansOf(source, root)
  const read = (element: XmlElement) => {
    const { start, end, from } = spans.get(element)!
    texts.set(element, source.slice(start, end))
    if (element === root || !source.slice(start, from).includes(' xmlns:')) elementsIn(element).forEach(read)
  }
  read(root)
  return { texts, ...spans.get(root)! }
}
