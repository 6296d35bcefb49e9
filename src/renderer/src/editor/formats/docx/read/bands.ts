// Headers and footers of Word files, read into the three slots of each band and the place of the page number.
import type { XmlElement } from '../../../../office'
import { attribute, childrenNamed, elementsIn } from '../../../../office'
import type { DocLayout } from '../../../pageLayout/model'
import { type LineSetup, placesOfTexts } from '../../../pageLayout/model/bandPlaces'
import { hasRtlLetters } from '../../cssTerms'
import { SLOTS } from '../names'
import { allNamed, child, type Element, isOn, valueIn } from './elements'
import { layOver, readParaProps } from './properties'
import type { StyleTable } from './styles'
import { isSign, signText } from './symbols'

type Place = (typeof SLOTS)[number]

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
  /** Where its texts stand, where one line has them all. */
  places?: readonly Place[]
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
const SIDE_MARKS = /[\u200e\u200f\u202a-\u202c]/g
const OUTER_MARKS = /^[\u200e\u200f\u202a-\u202c]+|[\u200e\u200f\u202a-\u202c]+$/gm

/** What this program writes as fields of a band, and keeps by these names. */
const OWN_FIELDS = [
  [/^\s*TITLE\b/, '{title}'],
  [/^\s*DATE\b/, '{date}'],
] as const

export function readHeaderFooter(root: Element, styles: StyleTable, keepsFields = false): HeaderFooterBand {
  if (!root) return EMPTY_BAND
  const reader = new BandReader(keepsFields)
  const table = columnsOf(root)
  if (table) reader.readColumns(table.columns)
  else reader.readAll(root)
  const { band } = reader
  if (table) band.places = table.places
  const lines = allNamed(root, 'p').filter(line => SHOWN.some(name => allNamed(line, name).length))
  if (lines.length === 1 && root.children.includes(lines[0])) Object.assign(band, placesIn(lines[0], styles))
  else if (!table && areApart(lines) && band.slots.length > 1)
    Object.assign(band, textsOfLines(lines, styles, keepsFields))
  band.slots = band.slots.map(text => text.replace(keepsFields ? SIDE_MARKS : OUTER_MARKS, ''))
  const words = band.slots.join(' ')
  const isForeign = !keepsFields && !band.rtl && /\p{L}/u.test(words) && !hasRtlLetters(words)
  band.inEnglish = isForeign || PAGE_OF_ENGLISH.test(words)
  return band
}

/** What shows in a line: its words, and the numbers of pages. */
const SHOWN = ['t', 'fldSimple', 'instrText', 'sdt']

const hasWords = (element: XmlElement) => SHOWN.some(name => allNamed(element, name).length > 0)

/** The cells of a table that is all of the band, column by column: two or three, without tabs of their own. */
function columnsOf(root: XmlElement): { columns: XmlElement[][]; places: readonly Place[] } | null {
  const [table, ...others] = elementsIn(root).filter(one => one.local === 'tbl' || hasWords(one))
  if (table?.local !== 'tbl' || others.length || allNamed(table, 'tbl').length) return null
  const rows = childrenNamed(table, 'tr').map(row => childrenNamed(row, 'tc'))
  const count = rows[0]?.length
  const places = count === 2 ? (['left', 'right'] as const) : count === 3 ? SLOTS : null
  const hasTabs = allNamed(table, 'r').some(run => elementsIn(run).some(({ local }) => /^p?tab$/.test(local)))
  if (!places || hasTabs || rows.some(({ length }) => length !== count)) return null
  const isRtl = isOn(child(child(table, 'tblPr'), 'bidiVisual'))
  const columns = places.map((_place, i) => rows.map(cells => cells[i]))
  return { columns, places: isRtl ? [...places].reverse() : places }
}

/** None is in a text box of another one. */
const areApart = (lines: readonly XmlElement[]) =>
  !lines.some(line => elementsIn(line).some(inner => allNamed(inner, 'p').length))

/** The texts of several lines, in the place where each stands; one below the other where a line does not tell. */
function textsOfLines(
  lines: readonly XmlElement[],
  styles: StyleTable,
  keepsFields: boolean,
): Pick<HeaderFooterBand, 'slots' | 'places' | 'pageSlot'> {
  const read = lines.map(line => {
    const reader = new BandReader(keepsFields)
    reader.readAll(line)
    return { ...reader.band, places: placesIn(line, styles).places }
  })
  const places = read.every(line => line.places) ? SLOTS : (['center'] as const)
  const slotOf = (line: (typeof read)[number], i: number) =>
    places.length > 1 ? SLOTS.indexOf(line.places![i]) : 0
  const numbered = read.findLast(({ pageSlot }) => pageSlot !== undefined)
  return {
    places,
    slots: places.map((_place, slot) =>
      read.flatMap(line => line.slots.filter((_text, i) => slotOf(line, i) === slot)).join('\n'),
    ),
    pageSlot: numbered && slotOf(numbered, numbered.pageSlot!),
  }
}

/** How a line stands, and its tabs. */
export function setupOfLine(line: XmlElement, styles: StyleTable): LineSetup {
  const settings = child(line, 'pPr')
  const { para } = styles.resolve(valueIn(settings, 'pStyle') || styles.defaultPara)
  const {
    jc,
    bidi = false,
    stops = [],
  } = layOver(layOver({ ...styles.docPara }, para), readParaProps(settings))
  const align = jc === 'center' ? 'center' : jc === 'right' || jc === 'end' ? 'end' : 'start'
  return { rtl: bidi, align, stops }
}

/** The first text stands where the line does, and those behind tabs at its stops. */
function placesIn(line: XmlElement, styles: StyleTable): Pick<HeaderFooterBand, 'rtl' | 'places'> {
  const setup = setupOfLine(line, styles)
  const tabs = allNamed(line, 'r').flatMap(run =>
    elementsIn(run).filter(({ local }) => /^p?tab$/.test(local)),
  )
  const places = placesOfTexts(setup, tabs.length + 1)
  return { rtl: setup.rtl, ...(places && { places }) }
}

class BandReader {
  readonly band: HeaderFooterBand = { slots: [''], rtl: false, pageOfPages: false, line: false }
  /** Of the field that is being read. */
  private code = ''
  /** Inside the result of a page number, or of what is kept by a name. */
  private isResult = false
  private lines = 0

  constructor(private readonly keepsFields: boolean) {}

  readAll(holder: XmlElement): void {
    for (const inner of holder.children) if (typeof inner !== 'string') this.read(inner, holder.local)
  }

  readColumns(columns: readonly XmlElement[][]): void {
    for (const [i, cells] of columns.entries()) {
      if (i) this.band.slots.push('')
      for (const cell of cells) this.readAll(cell)
    }
  }

  private read(element: XmlElement, parent: string): void {
    const { band } = this
    switch (element.local) {
      case 't':
        if (!this.isResult) this.write(textOf(element))
        break
      case 'tab':
      case 'ptab':
        if (parent === 'r') band.slots.push('')
        break
      case 'br':
      case 'cr':
        this.write('\n')
        break
      case 'instrText':
        this.code += textOf(element)
        break
      case 'fldChar':
        this.readMark(attribute(element, 'fldCharType'))
        break
      case 'fldSimple':
        this.code = attribute(element, 'instr')
        if (!this.noteField()) this.readAll(element)
        break
      case 'pBdr':
        band.line = true
        break
      case 'blip':
      case 'imagedata':
        band.hasPictures = true
        break
      case 'shape':
        if (!/watermark/i.test(attribute(element, 'id'))) this.readAll(element)
        break
      case 'bidi':
        band.rtl ||= isOn(element)
        break
      case 'p':
        this.readParagraph(element)
        break
      case 'AlternateContent':
        this.readAll(child(element, 'Choice') ?? element)
        break
      default:
        if (isSign(element)) this.write(signText(element))
        else if (!NOT_SHOWN.includes(element.local)) this.readAll(element)
    }
  }

  private write(text: string): void {
    const { slots } = this.band
    slots[slots.length - 1] += text
  }

  /** Its lines stay apart in the text, which shows as one. */
  private readParagraph(paragraph: XmlElement): void {
    const { band } = this
    const words = () => band.slots.join('').trim()
    if (/\S$/.test(band.slots.at(-1)!)) this.write('\n')
    const [before, linesBefore] = [words(), this.lines]
    this.readAll(paragraph)
    const isInnermost = this.lines === linesBefore // a text box holds paragraphs of its own
    if (isInnermost && words() !== before && ++this.lines > 1) band.hasLines = true
  }

  /** The beginning or end of a field, or what parts its code from its result. */
  private readMark(type: string): void {
    if (type === 'separate') this.isResult = this.noteField()
    else {
      if (type === 'end' && !this.isResult) this.noteField()
      this.isResult = false
    }
    this.code = ''
  }

  /** Whether the band knows the field whose code was read: then its result is no text. */
  private noteField(): boolean {
    const { band, code } = this
    this.code = ''
    const isCount = /\b(NUM|SECTION)PAGES\b/i.test(code)
    const isPage = !isCount && /\bPAGE\b/i.test(code)
    if (isCount) band.pageOfPages = true
    if (isPage) band.pageSlot = band.slots.length - 1
    const own = this.keepsFields && OWN_FIELDS.find(([name]) => name.test(code))
    if (own) this.write(own[1])
    return isCount || isPage || Boolean(own)
  }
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

/** Without stops that tell, only three slots have places of their own. */
function placesOf({ slots, rtl, places }: HeaderFooterBand): readonly Place[] | null {
  if (places?.length === slots.length) return places
  if (slots.length !== 3) return null
  return rtl ? [...SLOTS].reverse() : SLOTS
}

function slotSettings(name: BandName, band: HeaderFooterBand): Partial<DocLayout> {
  const texts = band.slots.map((text, i) => {
    const words = band.pageOfPages ? text.replace(PAGE_OF, '') : text
    const lines = (i === band.pageSlot ? words.replace(JOINT, '') : words).split('\n')
    return lines.flatMap(line => line.trim() || []).join('\n')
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
