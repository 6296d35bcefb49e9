// The parts that speak of the presentation as a whole: its slides, sections and shows, and its title.

import { PACKAGE_ROOT, tag, tagIfAny, textTag } from '../../../../office'
import { type DeckData, type SlideData, STAGE_H } from '../../../model'
import { OWN_DESIGN, OWN_NAMESPACE, PROGRAM_NAME } from '../names'
import type { FileContext } from './context'
import { MASTER, NOTES_MASTER, NOTES_PAGE } from './masters'
import { NAMESPACES, OFFICE_TYPE, P14, partType } from './namespaces'
import { emu, hex } from './paint'

const MAIN = 'ppt/presentation.xml'
const PACKAGE = 'http://schemas.openxmlformats.org/package/2006'
const FIRST_SLIDE_ID = 256
export const SECTIONS = '{521415D9-36F7-43E2-AB2F-B90AF26B5E84}'
const SHOW_TYPES = { kiosk: '<p:kiosk/>', window: '<p:browse/>' }

/** Nothing without sections. `ids` are the slides' own; `idOf` knows a section that was there before. */
export function sectionsList(
  slides: readonly SlideData[],
  ids: readonly (string | number)[],
  defaultSection = 'Default Section',
  idOf: (name: string) => string | undefined = () => undefined,
): string {
  if (slides.every(({ section }) => section === undefined)) return ''
  const sections: { name: string; slides: string }[] = []
  slides.forEach(({ section }, index) => {
    if (section !== undefined || !index)
      sections.push({ name: (section ?? defaultSection) || ' ', slides: '' })
    sections[sections.length - 1].slides += tag('p14:sldId', { id: ids[index] })
  })
  const taken = new Set<string>()
  const listed = sections.map(({ name, slides }, index) => {
    const known = idOf(name)
    const id =
      known && !taken.has(known) ? known : `{5C1E4E52-6A3B-4F43-9E2C-${String(index + 1).padStart(12, '0')}}`
    taken.add(id)
    return tag('p14:section', { name, id }, tag('p14:sldIdLst', {}, slides))
  })
  return tag('p14:sectionLst', { 'xmlns:p14': P14 }, listed.join(''))
}

function sectionsXml({ deck, defaultSection }: FileContext): string {
  const ids = deck.slides.map((_slide, index) => FIRST_SLIDE_ID + index)
  const list = sectionsList(deck.slides, ids, defaultSection)
  return list && tag('p:ext', { uri: SECTIONS }, list)
}

/** For this program alone: others know the design by the theme's colours and fonts. */
function designXml({ deck: { theme, look } }: FileContext): string {
  const own = tag(`s:${OWN_DESIGN}`, { 'xmlns:s': OWN_NAMESPACE, theme, look: look && JSON.stringify(look) })
  return tag('p:ext', { uri: '{7C1D2E94-5B0A-4F7E-9D3C-0A6B8E2F4C15}' }, own)
}

/** `relationships` has the id of each slide's, in their order. */
export function customShowsXml(deck: DeckData, relationships: readonly string[]): string {
  const slideNumbers = new Map(deck.slides.map(({ id }, index) => [id, index + 1]))
  const shows = (deck.customShows ?? []).map(({ name, slides }, id) => {
    const numbers = slides.flatMap(slide => slideNumbers.get(slide) ?? [])
    const listed = numbers.map(number => tag('p:sld', { 'r:id': relationships[number - 1] }))
    return tag('p:custShow', { name, id }, tag('p:sldLst', {}, listed.join('')))
  })
  return tagIfAny('p:custShowLst', {}, shows.join(''))
}

export function showXml({ show = {}, customShows = [] }: DeckData): string {
  if (!Object.keys(show).length) return ''
  const { type, range, penColor = '#e81123' } = show
  const custom = customShows.findIndex(({ id }) => id === show.custom)
  const inOrder = range ? tag('p:sldRg', { st: range.from, end: range.to }) : '<p:sldAll/>'
  const attributes = {
    loop: show.loop || type === 'kiosk',
    showNarration: Number(!show.noNarration),
    showAnimation: show.noAnimation && 0,
    useTimings: show.useTimings === false && 0,
  }
  const children = [
    type ? SHOW_TYPES[type] : '<p:present/>',
    custom < 0 ? inOrder : tag('p:custShow', { id: custom }),
    tag('p:penClr', {}, tag('a:srgbClr', { val: hex(penColor, 'FF0000') })),
  ]
  return tag('p:showPr', attributes, children.join(''))
}

export function addShowSettings({ writer, deck }: FileContext): void {
  const xml = tag('p:presentationPr', NAMESPACES, showXml(deck))
  writer.addXml('ppt/presProps.xml', xml, partType('presProps'))
  writer.relate(MAIN, 'presProps', 'presProps.xml')
}

export function addPresentation(file: FileContext): void {
  const { writer, deck, stageW, rtl, asShow } = file
  const relate = (kind: string, target: string) => writer.relate(MAIN, kind, target)
  const carried = file.carried?.masters() ?? []
  const masters = [
    ...(file.ownMaster ? [{ id: file.ownMaster, target: MASTER, theme: 'theme/theme1.xml' }] : []),
    ...carried,
  ]
  const listed = masters.map(({ id, target }) =>
    tag('p:sldMasterId', { id, 'r:id': relate('slideMaster', target) }),
  )
  const slides = deck.slides.map((_slide, index) => relate('slide', `slides/slide${index + 1}.xml`))
  const content = [
    tag('p:sldMasterIdLst', {}, listed.join('')),
    tag('p:notesMasterIdLst', {}, tag('p:notesMasterId', { 'r:id': relate('notesMaster', NOTES_MASTER) })),
    tag(
      'p:sldIdLst',
      {},
      slides.map((id, i) => tag('p:sldId', { id: FIRST_SLIDE_ID + i, 'r:id': id })).join(''),
    ),
    tag('p:sldSz', { ...(file.fit ? file.carried?.deck.size : { cx: emu(stageW), cy: emu(STAGE_H) }) }),
    tag('p:notesSz', { cx: emu(NOTES_PAGE.w), cy: emu(NOTES_PAGE.h) }),
    customShowsXml(deck, slides),
    tag('p:extLst', {}, sectionsXml(file) + designXml(file)),
  ]
  const xml = tag('p:presentation', { ...NAMESPACES, rtl }, content.join(''))
  writer.addXml(MAIN, xml, partType(asShow ? 'slideshow.main' : 'presentation.main'))
  writer.relate(PACKAGE_ROOT, 'officeDocument', MAIN)

  addShowSettings(file)
  const { theme } = masters[0]
  if (theme) relate('theme', theme)
}

export function addProperties({ writer, title }: FileContext): void {
  const namespaces = {
    'xmlns:cp': `${PACKAGE}/metadata/core-properties`,
    'xmlns:dc': 'http://purl.org/dc/elements/1.1/',
  }
  const core = tag('cp:coreProperties', namespaces, textTag('dc:title', title))
  writer.addXml('docProps/core.xml', core, 'application/vnd.openxmlformats-package.core-properties+xml')
  writer.relate(PACKAGE_ROOT, `${PACKAGE}/relationships/metadata/core-properties`, 'docProps/core.xml')

  const xmlns = 'http://schemas.openxmlformats.org/officeDocument/2006/extended-properties'
  const extended = tag('Properties', { xmlns }, textTag('Application', PROGRAM_NAME))
  writer.addXml('docProps/app.xml', extended, `${OFFICE_TYPE}.extended-properties+xml`)
  writer.relate(PACKAGE_ROOT, 'extended-properties', 'docProps/app.xml')
}
