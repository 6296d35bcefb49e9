// Headers, footers and page setup of the Word file that a document came from: each section has its own again, where
// nobody has set anything else.

import {
  attribute,
  carriedTarget,
  copyName,
  elementsIn,
  elementXml,
  openParts,
  type PackageWriter,
  parseXml,
  putBackParts,
  XML_HEAD,
  type XmlElement,
} from '../../../../office'
import { type BandKind, type DocLayout, pageDimensions } from '../../../pageLayout/model'
import {
  type CarriedPages,
  type CarriedSection,
  changedFirst,
  cleanCarriedPages,
  goesOn,
  type HeldBands,
  heldBands,
  isUntouched,
  pageWhenOpened,
  SETUP_FIELDS,
  type SectionBands,
  sectionNames,
} from '../../../pageLayout/model/carried'
import { type OwnPage, ownText, turnedPaper, unmovedBands } from '../../../pageLayout/model/ownPage'
import type { PageHeights } from '../../pictures'
import type { SaveInput } from '../../records'
import { countKey, type OwnCount, type Section, textWidth } from '../../sections'
import { textRoom } from '../lineRoom'
import { withOwnCount } from '../ownCounts'
import { readThemeFonts } from '../read/properties'
import { readStyles } from '../read/styles'
import { type DocxWriteContext, wordType } from './context'
import { inLine, withBandChanges } from './rewordedBand'

export function openCarriedPages({ carried }: SaveInput): DocxWriteContext['carried'] {
  const pages = cleanCarriedPages(carried)
  const parts = pages && openParts(carried)
  return pages && parts ? { pages, parts } : undefined
}

/** What a section has in place of the document's own page setup. */
export interface CarriedSetup {
  elements: Record<string, string>
  unmoved?: ReturnType<typeof unmovedBands>
  /** Nothing where neither header nor footer came along. */
  hasFirst?: boolean
}

export interface SectionOfFile {
  section: CarriedSection
  setup: CarriedSetup
}

/** For each section of the document that of the file; undefined where the file says nothing of it. */
export function carriedSections(
  { carried, input: { layout } }: Pick<DocxWriteContext, 'carried' | 'input'>,
  sections: readonly Section[],
): (SectionOfFile | undefined)[] {
  if (!carried) return []
  const { pages } = carried
  const names = sectionNames(
    pages,
    sections.slice(0, -1).map(({ setup }) => setup),
  )
  const hasBands = heldBands(pages, layout, 'header') || heldBands(pages, layout, 'footer')
  return names.map((name, i) => {
    if (!pages.sections[name]) return undefined
    const isOpening = i === 0 || sections[i].beginsDocument
    const isSecondHalf = goesOn(names, i) && !isOpening
    const elements: Record<string, string> = {}
    for (const element of Object.keys(SETUP_FIELDS)) {
      if (isUntouched(pages, layout, element)) elements[element] = ''
    }
    const turned = 'pgSz' in elements ? null : onTurnedPaper(pages, name, layout)
    if (turned) elements.pgSz = ''
    const section = turned ?? pages.sections[name]
    for (const element of section.setup) {
      const { local } = element
      if (!Object.hasOwn(SETUP_FIELDS, local) || local in elements)
        elements[local] = elementXml(isSecondHalf && local === 'pgNumType' ? withoutStart(element) : element)
    }
    if (sections[i].beginsDocument) Object.assign(elements, countingAnew(elements))
    const hasFirst = (isOpening ? changedFirst(pages, layout) : null) ?? (section.hasFirst && !isSecondHalf)
    const margins = section.setup.find(({ local }) => local === 'pgMar')
    const unmoved = unmovedBands(margins, pageWhenOpened(pages), layout)
    return { section, setup: { elements, unmoved, ...(hasBands && { hasFirst }) } }
  })
}

/** What the file says of numbers, in a section with which pages and lines begin again. */
function countingAnew({ pgNumType, lnNumType }: Record<string, string>): Record<string, string> {
  const goesOn = pgNumType !== undefined && !pgNumType.includes(' w:start=')
  return {
    ...(goesOn && { pgNumType: (pgNumType || '<w:pgNumType/>').replace('/>', ' w:start="1"/>') }),
    ...(lnNumType && { lnNumType: lnNumType.replace('="continuous"', '="newSection"') }),
  }
}

/** Null where the document's new paper holds for the section. */
function onTurnedPaper(pages: CarriedPages, name: string, layout: DocLayout): CarriedSection | null {
  const section = pages.sections[name]
  const given = section.setup.find(({ local }) => local === 'pgSz')
  const paper = turnedPaper(given, pageWhenOpened(pages), layout)
  return paper ? { ...section, setup: section.setup.map(one => (one === given ? paper : one)) } : null
}

/** An element of its setup that a section still has from the file. */
const carriedElement = (one: SectionOfFile | undefined, name: string): XmlElement | undefined =>
  one?.setup.elements[name] ? one.section.setup.find(({ local }) => local === name) : undefined

export const ownPage = (one: SectionOfFile | undefined): OwnPage => ({
  pgSz: carriedElement(one, 'pgSz'),
  pgMar: carriedElement(one, 'pgMar'),
})

/** What pictures may have of its pages, where `usual` holds for those of the document. */
export function heightsOn(
  one: SectionOfFile | undefined,
  layout: DocLayout,
  usual: PageHeights,
): PageHeights {
  const own = ownText(ownPage(one), layout)
  if (!own) return usual
  const higher = own.height / 15 - (pageDimensions(layout).h - layout.marginTop - layout.marginBottom)
  return { ...usual, text: usual.text + higher, sheet: usual.sheet + higher }
}

/** Whether a section stands between the margins of the document's own page setup. */
export function hasUsualMargins(one: SectionOfFile | undefined, layout: DocLayout): boolean {
  const own = ownText(ownPage(one), layout)
  if (!own) return true
  const margins = carriedElement(one, 'pgMar')
  const left = margins ? Number(attribute(margins, 'left')) / 15 : layout.marginLeft
  return Math.abs(left - layout.marginLeft) < 1 && Math.abs(own.width / 15 - textWidth(layout)) < 1
}

function withoutStart(element: XmlElement): XmlElement {
  const { 'w:start': _start, ...attributes } = element.attributes
  return { ...element, attributes }
}

/** What the document still has of the headers or footers that it was opened with. */
const heldIn = ({ carried, input }: DocxWriteContext, kind: BandKind): HeldBands | null =>
  carried ? heldBands(carried.pages, input.layout, kind) : null

/** On usual pages. */
export const hasCarriedBand = (context: DocxWriteContext, kind: BandKind): boolean =>
  heldIn(context, kind)?.pages.includes('default') === true

/** The first page was the same as the others in the file, and is to be without header and footer. */
export const losesFirst = ({ carried, input }: DocxWriteContext): boolean =>
  carried !== undefined && changedFirst(carried.pages, input.layout) === true

/**
 * Adds the parts of these sections, and tells the targets of those that each has. `markOf` gives the run that every header
 * begins with.
 */
export function addCarriedBands(
  context: DocxWriteContext,
  sections: readonly (SectionOfFile | undefined)[],
  counts: readonly OwnCount[],
  markOf: (part: string, index: number) => string,
): (kind: BandKind, section: number) => SectionBands | undefined {
  const { carried, pack } = context
  if (!carried) return () => undefined
  const partsOf = (kind: BandKind) => [
    ...new Set(sections.flatMap(one => (one ? Object.values(heldOf(context, one.section, kind)) : []))),
  ]
  const [headers, footers] = [partsOf('header'), partsOf('footer')]
  const changed = new Map<string, string>()
  const stylesXml = carried.parts.text(carried.pages.styles)
  const styles = readStyles(stylesXml ? parseXml(stylesXml) : undefined, readThemeFonts(undefined))
  const { layout, title } = context.input
  const page = { styles, width: textWidth(layout), title }
  for (const kind of ['header', 'footer'] as const) {
    const held = heldIn(context, kind)
    if (!held) continue
    for (const part of kind === 'header' ? headers : footers) {
      const changes = held.changesOf(part)
      const one = sections.find(section => section && Object.values(section.section[kind]).includes(part))
      const [pgSz, pgMar] = PAGE.map(name => one?.section.setup.find(({ local }) => local === name))
      const [was, is] = [{ pgSz, pgMar }, ownPage(one)].map(own => textRoom(own, layout) / 15)
      const given = parseXml(carried.parts.text(part) ?? '')
      const root = inLine(given, styles, { was, is })
      if (changes || root !== given)
        changed.set(part, XML_HEAD + elementXml(changes ? withBandChanges(root, kind, changes, page) : root))
    }
  }
  headers.forEach((part, i) => {
    const mark = markOf(carriedTarget(part).slice(1), i)
    const xml = mark && (changed.get(part) ?? carried.parts.text(part))
    if (xml)
      changed.set(
        part,
        xml.replace(FIRST_PARAGRAPH, start => start + mark),
      )
  })
  const parts = [...headers, ...footers]
  putBackParts(pack, carried.parts, parts, changed)
  const counting = new Map(parts.map(part => [part, countingPart(pack, carriedTarget(part).slice(1))]))
  return (kind, i) => {
    const section = sections[i]?.section
    if (!section) return undefined
    const held = Object.entries(heldOf(context, section, kind))
    return Object.fromEntries(
      held.map(([pages, part]) => [pages, `/${counting.get(part)!(kind, counts[i])}`]),
    )
  }
}

/** Documents with other numbers of pages have a copy of a part that says them, as not every program counts those of a section. */
function countingPart(pack: PackageWriter, name: string) {
  const xml = pack.text(name) ?? ''
  const made = new Map<string, string>()
  return (kind: BandKind, count: OwnCount | undefined): string => {
    const key = countKey(count)
    const known = made.get(key)
    if (known) return known
    const counted = withOwnCount(xml, count)
    const copy = made.size && counted !== xml ? copyName(name, made.size) : name
    made.set(key, copy)
    if (copy !== name) {
      pack.addPart(copy, counted, wordType(kind))
      for (const { id, type, target, external } of pack.relationshipsOf(name))
        pack.relate(copy, type, target, { id, external })
    } else if (counted !== xml) pack.rewrite(name, counted)
    return copy
  }
}

const PAGE = ['pgSz', 'pgMar'] as const

/** With its properties, which its runs follow. */
const FIRST_PARAGRAPH = /<w:p(?: [^>]*)?>(?:<w:pPr>.*?<\/w:pPr>)?/s

function heldOf(context: DocxWriteContext, section: CarriedSection, kind: BandKind): SectionBands {
  const pages: readonly string[] = heldIn(context, kind)?.pages ?? []
  return Object.fromEntries(Object.entries(section[kind]).filter(([name]) => pages.includes(name)))
}

/** The styles that these parts use, for the document's styles part. */
export function carriedStyles({ carried }: DocxWriteContext): string {
  const xml = carried?.parts.text(carried.pages.styles)
  if (!xml) return ''
  return elementsIn(parseXml(xml)).map(elementXml).join('')
}

export const hasEvenBands = (context: DocxWriteContext): boolean =>
  context.carried?.pages.hasEven === true &&
  (hasCarriedBand(context, 'header') || hasCarriedBand(context, 'footer'))
