// What a Word file says of its pages beyond what the document keeps itself: taken along with the parts of its headers
// and footers, for the pages to show and for the next file to have again.
import {
  attribute,
  type Carried,
  elementsIn,
  elementXml,
  gatherParts,
  nameBefore,
  parseXml,
  readRelationships,
  writeArchive,
  XML_HEAD,
  type XmlElement,
} from '../../../../office'
import { DEFAULT_LAYOUT, type DocLayout } from '../../../pageLayout/model'
import {
  type CarriedPages,
  type CarriedSection,
  PAGE_KINDS,
  type SectionBands,
  settingsNow,
} from '../../../pageLayout/model/carried'
import { withoutOwnCount } from '../ownCounts'
import { type BandName, referencesOf } from './bands'
import { readBlocks } from './blocks'
import { CarriedStyles } from './carriedStyles'
import { allNamed, child, isOn } from './elements'
import { ListCounter } from './numbering'
import { gathered, ownText, type Reading } from './reading'
import { DELETIONS, INSERTIONS } from './revisions'
import { beginsDocument } from './sections'
import type { WordFile } from './wordFile'

/** Of a section's properties the document itself keeps these. */
const OWN_ELEMENTS = [
  'headerReference',
  'footerReference',
  'footnotePr',
  'endnotePr',
  'type',
  'cols',
  'titlePg',
]
const NOT_KEPT = ['sectPrChange', 'printerSettings']
export const WORD_NAMESPACE = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main'
const FOLDER = 'carried/'
const BANDS: readonly BandName[] = ['header', 'footer']

/**
 * `layout` is what the document's own settings came to. The breaks between the sections get their names. `isCarried`
 * tells of each kind of band whether it came along.
 */
export function carryPages(
  file: WordFile,
  reading: Reading,
  properties: readonly XmlElement[],
  layout: Partial<DocLayout>,
): { carried?: Carried; isCarried: Record<BandName, boolean> } {
  const sections = properties.map(sectionOf)
  inherit(file, properties, sections)
  const isCarried = { header: false, footer: false }
  for (const band of BANDS) {
    const parts = sections.flatMap(section => Object.values(section[band]))
    // Those that this program wrote come from the document's settings, and go there again.
    isCarried[band] = reading.dialect.setsBands
      ? parts.some(part => part.startsWith(FOLDER))
      : parts.every(part => file.parsed(part)?.attributes['xmlns:w'] === WORD_NAMESPACE)
    if (!isCarried[band]) for (const section of sections) section[band] = {}
  }
  const styles = new CarriedStyles(file.part('styles'), reading.theme)
  const changed = new Map<string, string>()
  const shown: CarriedPages['shown'] = {}
  const isJoined = reading.dialect.joinsDocuments && properties.some(beginsDocument)
  for (const part of sections.flatMap(({ header, footer }) => [
    ...Object.values(header),
    ...Object.values(footer),
  ])) {
    const given = file.parsed(part)
    if (!given || nameBefore(part) in shown) continue
    const root = isJoined ? parseXml(withoutOwnCount(elementXml(given))) : given
    changed.set(part, XML_HEAD + elementXml(styles.independent(root)))
    shown[nameBefore(part)] = shownBlocks(root, part, reading)
  }
  const stylesPart = file.nameOf('styles')
  if (changed.size) changed.set(stylesPart, XML_HEAD + styles.toXml())
  const taken = gatherParts(file.archive, [...changed.keys()], changed)
  if (changed.size && !taken) return { isCarried: { header: false, footer: false } }
  if (taken?.cut.length) reading.limits.add('bandPictures')

  const prefix = crypto.randomUUID().slice(0, 8)
  const names = sections.map((_section, i) => `${prefix}-${i}`)
  nameSections(reading, prefix)
  const { header, footer, ...was } = settingsNow({ ...DEFAULT_LAYOUT, ...layout })
  const pages: CarriedPages = {
    sections: Object.fromEntries(sections.map((section, i) => [names[i], withOldNames(section)])),
    last: names.at(-1)!,
    hasEven: isOn(child(file.part('settings'), 'evenAndOddHeaders')),
    styles: stylesPart,
    shown,
    was: { ...was, ...(isCarried.header && { header }), ...(isCarried.footer && { footer }) },
  }
  return { carried: { parts: taken?.parts ?? writeArchive([]), anchors: pages }, isCarried }
}

export function nameSections({ sections }: Reading, prefix: string): void {
  sections.forEach(({ node }, i) => {
    node.attrs.setup = `${prefix}-${i}`
  })
}

const sectionOf = (properties: XmlElement): CarriedSection => ({
  header: {},
  footer: {},
  hasFirst: isOn(child(properties, 'titlePg')),
  setup: elementsIn(properties).filter(
    ({ name, local }) => name.startsWith('w:') && !OWN_ELEMENTS.includes(local) && !NOT_KEPT.includes(local),
  ),
})

/** A section without a band of its own has that of the one before it, which may be deleted some day. */
function inherit(
  file: WordFile,
  properties: readonly XmlElement[],
  sections: readonly CarriedSection[],
): void {
  for (const band of BANDS) {
    let bands: SectionBands = {}
    properties.forEach((section, i) => {
      bands = { ...bands }
      for (const reference of referencesOf(section, band)) {
        const kind = PAGE_KINDS.find(name => name === (attribute(reference, 'type') || 'default'))
        const part = file.relationships.get(attribute(reference, 'id'))?.target
        if (kind && part && file.archive.has(part)) bands[kind] = part
      }
      sections[i][band] = bands
    })
  }
}

const withOldNames = (section: CarriedSection): CarriedSection => {
  const old = (bands: SectionBands) =>
    Object.fromEntries(Object.entries(bands).map(([kind, part]) => [kind, nameBefore(part)]))
  return { ...section, header: old(section.header), footer: old(section.footer) }
}

/** Pictures are named by their parts: they stand in the pack already. */
function shownBlocks(root: XmlElement, part: string, reading: Reading) {
  const { numbering } = reading
  const own = gathered(numbering, (_picture, name) => nameBefore(name))
  const blocks = readBlocks(root, {
    ...reading,
    ...own,
    inBand: true,
    place: {
      ...ownText(reading, new ListCounter(numbering)),
      relationships: readRelationships(reading.archive, part),
      inNote: true,
      depth: 1,
    },
  })
  const { skipped, limits } = own
  const isMissing = (['pictureKinds', 'linkedPictures', 'boxPlaces'] as const).some(one => limits.has(one))
  if (skipped.shapes || isMissing) reading.limits.add('bandShapes')
  if (allNamed(root, ...INSERTIONS, ...DELETIONS).length) reading.limits.add('bandChanges')
  for (const limit of ['borderLines', 'otherLooks'] as const) if (limits.has(limit)) reading.limits.add(limit)
  return blocks
}
