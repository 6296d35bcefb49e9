// A header or footer that is written anew into an opened file looks like the one whose place it takes: another word in it is
// no other look.
import { attribute, childrenNamed, elementXml, type XmlElement } from '../../../../office'
import type { BandKind } from '../../../pageLayout/model'
import { elementsFrom, PARAGRAPH_ORDER, RUN_ORDER, withElements } from '../elementOrder'
import type { FileWithSources, WordFile } from '../read'
import { allNamed, child, valueIn } from '../read/elements'
import { UNALIGNED } from '../write/props'

/** The first line with words on usual pages. */
function modelOf({ document, relationships, parsed }: WordFile, kind: BandKind): XmlElement | undefined {
  const references = allNamed(document, `${kind}Reference`)
  const usual = references.find(one => (attribute(one, 'type') || 'default') === 'default')
  const target = relationships.get(attribute(usual, 'id'))?.target
  const root = target && parsed(target)
  return root ? allNamed(root, 'p').find(line => allNamed(line, 't').length) : undefined
}

const tabsIn = (line: XmlElement) => allNamed(line, 'r').flatMap(run => allNamed(run, 'tab')).length

const TWIPS = 15 // per px

/** Its own alignment and tab stops, whatever the styles of the file say. */
function withPlaces(settings: XmlElement, { reading: { styles } }: FileWithSources): XmlElement {
  const named = valueIn(settings, 'pStyle')
  const { stops = [] } = styles.resolve(styles.styles.has(named) ? named : styles.defaultPara).para
  const own = childrenNamed(child(settings, 'tabs'), 'tab')
  const places = new Set(own.map(tab => attribute(tab, 'pos')))
  const others = stops.map(({ at }) => String(Math.round(at * TWIPS))).filter(at => !places.has(at))
  const cleared = others.map(at => `<w:tab w:val="clear" w:pos="${at}"/>`)
  const tabs = `<w:tabs>${[...cleared, ...own.map(elementXml)].join('')}</w:tabs>`
  return withElements(settings, { tabs, jc: `<w:jc ${UNALIGNED}/>` }, PARAGRAPH_ORDER)
}

/** `xml` is the paragraph as this program writes it. */
export function dressedBand(file: FileWithSources, kind: BandKind, xml: string): string {
  const [line] = elementsFrom(xml)
  const own = child(line, 'pPr')
  if (!own) return xml
  const model = modelOf(file, kind)
  const given = child(model, 'pPr')
  const look = child(model && allNamed(model, 'r').find(run => allNamed(run, 't').length), 'rPr')
  const xmlOf = (holder: XmlElement | undefined, name: string) => {
    const element = child(holder, name)
    return element ? elementXml(element) : ''
  }
  // Its words stand at the stops of the file where they stood at such before.
  const hasStops = model && given && tabsIn(model) === tabsIn(line)
  const bidi = xmlOf(own, 'bidi') || '<w:bidi w:val="0"/>'
  const settings = withElements(hasStops ? given : withPlaces(own, file), { bidi }, PARAGRAPH_ORDER)
  const dressed = (element: XmlElement): XmlElement => {
    const children = element.children.map(one => (typeof one === 'string' ? one : dressed(one)))
    if (element.local !== 'r' || !look || child(element, 'pict')) return { ...element, children }
    const props = child(element, 'rPr')
    const run = withElements(look, { rtl: xmlOf(props, 'rtl'), lang: xmlOf(props, 'lang') }, RUN_ORDER)
    const rest = children.filter(one => typeof one === 'string' || one.local !== 'rPr')
    return { ...element, children: [run, ...rest] }
  }
  const content = line.children.filter(one => typeof one === 'string' || one.local !== 'pPr')
  return elementXml(dressed({ ...line, children: [settings, ...content] }))
}
