// Headers and footers of Word files, read into the three slots of each band and the place of the page number.
import type { XmlElement } from '../../../../office'
import { attribute, childrenNamed } from '../../../../office'
import type { DocLayout } from '../../../pageLayout/model'
import { hasRtlLetters } from '../../cssTerms'
import { SLOTS } from '../names'
import { child, type Element, isOn } from './elements'

/** Texts stand in the order in which the line runs. */
export interface HeaderFooterBand {
  slots: string[]
  rtl: boolean
  /** The slot of the page number. */
  pageSlot?: number
  pageOfPages: boolean
  /** The words around the number are English. */
  inEnglish?: boolean
  line: boolean
  /** Beside a watermark, which is read by itself. */
  hasPictures?: boolean
  /** Words stood in several paragraphs. */
  hasLines?: boolean
}

const EMPTY_BAND: HeaderFooterBand = { slots: [''], rtl: false, pageOfPages: false, line: false }
const NOT_SHOWN = ['rPr', 'del', 'moveFrom']

/** What stands in the file beside the page number that this program writes: a dash, and the words around "1 of 2". */
const JOINT = /\s*—\s*$/
const PAGE_OF = /(?<!\p{L})((ال)?صفحة\s*من(\s*أصل)?|page\s*of)(?!\p{L})/iu
const PAGE_OF_ENGLISH = /page\s*of/i

/** This program's, where a slot runs otherwise than its line: in a file of another one only around whole texts. */
const SIDE_MARKS = /[\u200e\u200f]/g
const OUTER_MARKS = /^[\u200e\u200f]+|[\u200e\u200f]+$/g

/** What this program writes as fields of a band, and keeps by these names. */
const OWN_FIELDS = [
  [/^\s*TITLE\b/, '{title}'],
  [/^\s*DATE\b/, '{date}'],
] as const

export function readHeaderFooter(root: Element, keepsFields = false): HeaderFooterBand {
  if (!root) return EMPTY_BAND
  const band: HeaderFooterBand = { slots: [''], rtl: false, pageOfPages: false, line: false }
  let code = ''
  let isNumber = false // inside the result of a page number
  let lines = 0
  const note = () => {
    const isCount = /\bNUMPAGES\b/i.test(code)
    const isPage = !isCount && /\bPAGE\b/i.test(code)
    if (isCount) band.pageOfPages = true
    if (isPage) band.pageSlot = band.slots.length - 1
    const own = keepsFields && OWN_FIELDS.find(([name]) => name.test(code))
    if (own) band.slots[band.slots.length - 1] += own[1]
    return isCount || isPage || Boolean(own)
  }
  const visit = (element: XmlElement, parent: string) => {
    const { local } = element
    if (local === 't') {
      if (!isNumber) band.slots[band.slots.length - 1] += textOf(element)
    } else if (local === 'tab' || local === 'ptab') {
      if (parent === 'r') band.slots.push('')
    } else if (local === 'instrText') code += textOf(element)
    else if (local === 'fldChar') {
      const type = attribute(element, 'fldCharType')
      if (type === 'separate') isNumber = note()
      if (type === 'end' && !isNumber) note()
      if (type !== 'separate') isNumber = false
      code = ''
    } else if (local === 'fldSimple') {
      code = attribute(element, 'instr')
      const isPage = note()
      code = ''
      if (!isPage) visitAll(element)
    } else if (local === 'pBdr') band.line = true
    else if (local === 'blip' || local === 'imagedata') band.hasPictures = true
    else if (local === 'shape' && /watermark/i.test(attribute(element, 'id'))) return
    else if (local === 'bidi') band.rtl ||= isOn(element)
    else if (local === 'p') {
      // The lines of a band become one.
      const last = band.slots.length - 1
      if (band.slots[last].trim()) band.slots[last] += ' '
      const [before, linesBefore] = [band.slots.join('').trim(), lines]
      visitAll(element)
      const isInnermost = lines === linesBefore // a text box holds paragraphs of its own
      if (isInnermost && band.slots.join('').trim() !== before && ++lines > 1) band.hasLines = true
    } else if (local === 'AlternateContent') visitAll(child(element, 'Choice') ?? element)
    else if (!NOT_SHOWN.includes(local)) visitAll(element)
  }
  const visitAll = (element: XmlElement) => {
    for (const inner of element.children) if (typeof inner !== 'string') visit(inner, element.local)
  }
  visitAll(root)
  band.slots = band.slots.map(text => text.replace(keepsFields ? SIDE_MARKS : OUTER_MARKS, ''))
  const words = band.slots.join(' ')
  const isForeign = !keepsFields && !band.rtl && /\p{L}/u.test(words) && !hasRtlLetters(words)
  band.inEnglish = isForeign || PAGE_OF_ENGLISH.test(words)
  return band
}

const textOf = (element: XmlElement) => element.children.filter(piece => typeof piece === 'string').join('')

export type BandName = 'header' | 'footer'
const KEYS = {
  header: { left: 'headerLeft', center: 'header', right: 'headerRight' },
  footer: { left: 'footerLeft', center: 'footer', right: 'footerRight' },
} as const

/** The settings that a document's header and footer come to. */
export function bandSettings(header: HeaderFooterBand, footer: HeaderFooterBand): Partial<DocLayout> {
  const settings: Partial<DocLayout> = {
    ...slotSettings('header', header),
    ...slotSettings('footer', footer),
  }
  if (header.line) settings.headerLine = true
  if (footer.line) settings.footerLine = true
  const numbered = footer.pageSlot !== undefined ? footer : header
  if (numbered.pageSlot === undefined) return settings
  const places = placesOf(numbered)
  return {
    ...settings,
    pageNumbers: true,
    pageNumberPos: numbered === footer ? 'bottom' : 'top',
    pageNumberAlign: places?.[numbered.pageSlot] ?? 'center',
    ...(numbered.pageOfPages && { pageNumberFormat: 'pageOfPages' }),
    ...(numbered.pageOfPages && numbered.inEnglish && { pageNumberWords: 'en' }),
  }
}

/** Only three slots have places of their own. */
function placesOf({ slots, rtl }: HeaderFooterBand) {
  if (slots.length !== 3) return null
  return rtl ? [...SLOTS].reverse() : SLOTS
}

function slotSettings(name: BandName, band: HeaderFooterBand): Partial<DocLayout> {
  const texts = band.slots.map((text, i) => {
    const words = band.pageOfPages ? text.replace(PAGE_OF, '') : text
    return (i === band.pageSlot ? words.replace(JOINT, '') : words).trim()
  })
  const places = placesOf(band)
  if (places) return Object.fromEntries(places.map((place, i) => [KEYS[name][place], texts[i]]))
  const text = texts.filter(Boolean).join(' ')
  return text ? { [KEYS[name].center]: text } : {}
}

export const referencesOf = (section: Element, name: BandName): XmlElement[] =>
  childrenNamed(section, `${name}Reference`)

const LOST_NAMES: Record<string, Record<BandName, string>> = {
  first: { header: 'رأس الصفحة الأولى', footer: 'تذييل الصفحة الأولى' },
  even: { header: 'رأس الصفحات الزوجية', footer: 'تذييل الصفحات الزوجية' },
  default: { header: 'رأس مقطع', footer: 'تذييل مقطع' },
}

/** A band that the file names for a kind of pages. */
export interface NamedBand {
  type: string // "first", "even" or "default"
  band: HeaderFooterBand
}

/** The Arabic names of bands whose words a document with one header and one footer cannot show. */
export function lostBands(name: BandName, shown: HeaderFooterBand, others: readonly NamedBand[]): string[] {
  const words = ({ slots }: HeaderFooterBand) => slots.join(' ').trim()
  const lost = others.filter(({ band }) => words(band) && words(band) !== words(shown))
  return [...new Set(lost.map(({ type }) => (LOST_NAMES[type] ?? LOST_NAMES.default)[name]))]
}
