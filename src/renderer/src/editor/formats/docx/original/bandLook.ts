// A header or footer that is written anew into an opened file looks like the one whose place it takes: another word in it is
// no other look.
import { attribute, elementXml, type XmlElement } from '../../../../office'
import type { BandKind } from '../../../pageLayout/model'
import type { WordFile } from '../read'
import { allNamed, child } from '../read/elements'
import { elementsFrom, PARAGRAPH_ORDER, RUN_ORDER, withElements } from './changedLooks'

/** The first line with words on usual pages. */
function modelOf({ document, relationships, parsed }: WordFile, kind: BandKind): XmlElement | undefined {
  const references = allNamed(document, `${kind}Reference`)
  const usual = references.find(one => (attribute(one, 'type') || 'default') === 'default')
  const target = relationships.get(attribute(usual, 'id'))?.target
  const root = target && parsed(target)
  return root ? allNamed(root, 'p').find(line => allNamed(line, 't').length) : undefined
}

const tabsIn = (line: XmlElement) => allNamed(line, 'r').flatMap(run => allNamed(run, 'tab')).length

/** `xml` is the paragraph as this program writes it. */
export function dressedBand(file: WordFile, kind: BandKind, xml: string): string {
  const model = modelOf(file, kind)
  const [line] = elementsFrom(xml)
  if (!model || !line) return xml
  const xmlOf = (holder: XmlElement | undefined, name: string) => {
    const element = child(holder, name)
    return element ? elementXml(element) : ''
  }
  const look = child(
    allNamed(model, 'r').find(run => allNamed(run, 't').length),
    'rPr',
  )
  const own = child(line, 'pPr')
  const given = child(model, 'pPr')
  // Its words stand at the stops of the file where they stood at such before.
  const settings =
    given && tabsIn(model) === tabsIn(line)
      ? withElements(given, { bidi: xmlOf(own, 'bidi') }, PARAGRAPH_ORDER)
      : own
  const dressed = (element: XmlElement): XmlElement => {
    const children = element.children.map(one => (typeof one === 'string' ? one : dressed(one)))
    if (element.local !== 'r' || !look || child(element, 'pict')) return { ...element, children }
    const props = child(element, 'rPr')
    const run = withElements(look, { rtl: xmlOf(props, 'rtl'), lang: xmlOf(props, 'lang') }, RUN_ORDER)
    const rest = children.filter(one => typeof one === 'string' || one.local !== 'rPr')
    return { ...element, children: [run, ...rest] }
  }
  const content = line.children.filter(one => typeof one === 'string' || one.local !== 'pPr')
  return elementXml(dressed({ ...line, children: [...(settings ? [settings] : []), ...content] }))
}
