// A text for a place of an opened file's header or footer that had none: it comes into a line of the file.
import { attribute, elementsIn, elementXml, textIn, type XmlElement } from '../../../../office'
import { fieldPieces } from '../../../pageLayout/model/bandFields'
import {
  type BandLine,
  fillLine,
  freePlace,
  isEmpty,
  type Shown,
  withText,
} from '../../../pageLayout/model/bandPlaces'
import { BETWEEN } from '../../../pageLayout/model/bands'
import { type BandWords, runningIn } from '../../../pageLayout/model/bandWords'
import type { Side } from '../../../schema/sides'
import type { TabStop } from '../../../schema/tabStops'
import { elementsFrom, PARAGRAPH_ORDER, RUN_ORDER, withElements } from '../elementOrder'
import { setupOfLine } from '../read/bands'
import { allNamed, child } from '../read/elements'
import type { StyleTable } from '../read/styles'
import { runXml, textRun } from './fields'
import { UNALIGNED } from './props'

/** The page in whose header or footer the words stand. */
export interface BandPage {
  styles: StyleTable
  /** Between its margins, in px. */
  width: number
  /** The document's. */
  title: string
}

const TWIPS = 15 // per px
const EMU = 9525 // per px

/** Whether a field shows the number of a page, or how many there are. */
export const isNumberCode = (code: string): boolean => /\b(NUM|SECTION)?PAGES?\b/i.test(code)

const isTab = ({ local }: XmlElement) => local === 'tab' || local === 'ptab'

/** The elements of a line between its tabs; null where some of these stand in a link or a field, or the line has several rows. */
function textsOf(line: XmlElement): XmlElement[][] | null {
  const texts: XmlElement[][] = [[]]
  for (const one of elementsIn(line)) {
    if (one.local === 'pPr') continue
    if (one.local !== 'r') {
      if (allNamed(one, 'r').some(run => elementsIn(run).some(inner => isTab(inner) || inner.local === 'br')))
        return null
      texts.at(-1)!.push(one)
      continue
    }
    const look = elementsIn(one).filter(({ local }) => local === 'rPr')
    let content: XmlElement[] = []
    const close = () => {
      if (content.length) texts.at(-1)!.push({ ...one, children: [...look, ...content] })
      content = []
    }
    for (const inner of elementsIn(one)) {
      if (inner.local === 'br') return null
      if (isTab(inner)) {
        close()
        texts.push([])
      } else if (inner.local !== 'rPr') content.push(inner)
    }
    close()
  }
  return texts
}

function shownIn(text: readonly XmlElement[]): Shown {
  const all = (name: string) => text.flatMap(one => (one.local === name ? [one] : allNamed(one, name)))
  const codes = [
    ...all('instrText').map(one => one.children.join('')),
    ...all('fldSimple').map(one => attribute(one, 'instr')),
  ]
  if (codes.some(isNumberCode)) return 'number'
  if (all('t').some(one => one.children.join('').trim())) return 'text'
  return all('inline').length ? 'picture' : null
}

function bandLineOf(line: XmlElement, { styles, width }: BandPage): BandLine {
  const isPlaced = line.local !== 'p' || child(child(line, 'pPr'), 'framePr')
  const texts = isPlaced ? null : textsOf(line)
  const pictures = allNamed(line, 'inline').map(
    one => Number(attribute(child(one, 'extent'), 'cx')) / EMU || 0,
  )
  return {
    setup: setupOfLine(line, styles),
    shown: texts?.map(shownIn) ?? null,
    isFull: fillLine(pictures, width),
  }
}

const OTHER_LETTERS = { b: 'bCs', i: 'iCs', sz: 'szCs' }

/** A run's look for words of that side, which are as large and as bold as those of the other one were. */
export const lookOn = (look: XmlElement, rtl: boolean): XmlElement =>
  withElements(withLookOf(look, rtl), { rtl: rtl ? '<w:rtl/>' : '' }, RUN_ORDER)

/** The same of what may count for either, as figures do. */
export function withLookOf(look: XmlElement, rtl: boolean): XmlElement {
  const elements: Record<string, string> = {}
  for (const names of Object.entries(OTHER_LETTERS)) {
    const [from, to] = rtl ? names : [...names].reverse()
    const own = child(look, from)
    if (own && !child(look, to)) elements[to] = elementXml({ ...own, name: `w:${to}`, local: to })
  }
  return Object.keys(elements).length ? withElements(look, elements, RUN_ORDER) : look
}

/** The last words there, whose look the new ones have; the number of a page may have none of its own. */
function lookIn(root: XmlElement): XmlElement | undefined {
  const runs = allNamed(root, 'r').filter(run => child(run, 't'))
  return child(runs.findLast(run => /\p{L}/u.test(textIn(run))) ?? runs.at(-1), 'rPr')
}

/** Whatever the styles of the file say of its tabs. */
function settingsWith(settings: XmlElement, { setup }: BandLine, stops: readonly TabStop[]): XmlElement {
  const twips = ({ at }: TabStop) => Math.round(at * TWIPS)
  const places = stops.map(twips)
  const cleared = setup.stops.map(twips).filter(at => !places.includes(at))
  const tabs = [
    ...cleared.map(at => `<w:tab w:val="clear" w:pos="${at}"/>`),
    ...stops.map(({ align }, i) => `<w:tab w:val="${align}" w:pos="${places[i]}"/>`),
  ]
  const elements = {
    tabs: tabs.length ? `<w:tabs>${tabs.join('')}</w:tabs>` : '',
    jc: `<w:jc ${UNALIGNED}/>`,
  }
  return withElements(settings, elements, PARAGRAPH_ORDER)
}

/** A line that shows nothing turns to the side of what comes into it. */
function lineFor(line: XmlElement, side: Side | null, page: BandPage): XmlElement {
  const band = bandLineOf(line, page)
  const rtl = side === 'rtl'
  if (!side || !isEmpty(band) || band.setup.rtl === rtl) return line
  const settings = child(line, 'pPr') ?? elementsFrom('<w:pPr/>')[0]
  const bidi = `<w:bidi w:val="${rtl ? 1 : 0}"/>`
  const content = line.children.filter(one => typeof one === 'string' || one.local !== 'pPr')
  return { ...line, children: [withElements(settings, { bidi }, PARAGRAPH_ORDER), ...content] }
}

/** `side` is that of all texts that are added. */
export function withAddedText(
  root: XmlElement,
  added: BandWords,
  side: Side | null,
  page: BandPage,
): XmlElement {
  const { now } = added
  const lines = elementsIn(root)
  const free = freePlace(
    lines.map(line => bandLineOf(line, page)),
    added,
  )
  const last = child(
    lines.findLast(({ local }) => local === 'p'),
    'pPr',
  )
  const place = lines[free.line] ?? { ...elementsFrom('<w:p/>')[0], children: last ? [last] : [] }
  const line = lineFor(place, side, page)
  const look = lookIn(line) ?? lookIn(root) ?? elementsFrom('<w:rPr/>')[0]
  const dressed = (run: XmlElement): XmlElement => {
    const rtl = child(child(run, 'rPr'), 'rtl') !== undefined
    const content = elementsIn(run).filter(({ local }) => local !== 'rPr')
    return { ...run, children: [lookOn(look, rtl), ...content] }
  }
  const band = bandLineOf(line, page)
  const own = runningIn(now, band.setup.rtl ? 'rtl' : 'ltr')
  // `textRun` parts words by their sides, and would part the codes of fields too.
  const runs = fieldPieces(free.hasNumber ? own + BETWEEN : own).map(({ text, field }) =>
    field ? runXml(`<w:t>${text}</w:t>`) : textRun(text),
  )
  const words = elementsFrom(runs.join('')).map(dressed)
  const tab = elementsFrom('<w:r><w:tab/></w:r>').map(dressed)
  const { texts, stops } = withText(band, textsOf(line) ?? [[]], free.place, words, page.width)
  const settings = child(line, 'pPr') ?? elementsFrom('<w:pPr/>')[0]
  const content = texts.flatMap((text, i) => (i ? [...tab, ...text] : text))
  const other = { ...line, children: [stops ? settingsWith(settings, band, stops) : settings, ...content] }
  const children = lines.includes(place) ? lines.map(one => (one === place ? other : one)) : [...lines, other]
  return { ...root, children }
}
