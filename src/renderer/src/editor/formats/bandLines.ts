// The line of a header or a footer, as files have it: three texts with tabs between them, and codes for what changes.
import { type BandKind, type DocLayout, PAGE_OF_PAGES, todayInBands } from '../pageLayout/model'
import { PAGE_SIGNS } from '../pageLayout/model/bandFields'
import { BETWEEN, bandTexts, numberSlot } from '../pageLayout/model/bands'
import { SIDE_MARKS } from '../pageLayout/model/bandWords'
import { cleanCarriedPages, isUntouched } from '../pageLayout/model/carried'
import type { NodeJson } from '../schema/json'
import { isParagraph, ownSide } from '../schema/sides'
import type { TabStop } from '../schema/tabStops'
import type { SaveInput } from './records'

const LATIN = /[a-z]/i
const PAGE = '\ufffc' // with this program's words around it
const NUMBERS = PAGE_SIGNS
/** That of the page, or how many there are. */
export type PageNumber = keyof typeof NUMBERS
const CODES = /(\{title\}|\{date\}|[\ufffa-\ufffc])/

interface BandSlot {
  rtl: boolean
  text: string
}

export interface BandLine {
  rtl: boolean
  /** In the order in which the line runs. */
  slots: BandSlot[]
}

/** What the line is made of. */
export type BandSource = Pick<SaveInput, 'layout' | 'title' | 'carried'>

/** Null when all slots are empty. */
export const bandLine = (source: BandSource, kind: BandKind): BandLine | null =>
  lineOfFile(source, kind) ?? lineOfSettings(source.layout, kind, source.title)

function lineOfSettings(layout: DocLayout, kind: BandKind, title: string): BandLine | null {
  const texts = bandTexts(layout, kind)
  const numbered = numberSlot(layout, kind)
  const wordsOf = (text: string) => text.replaceAll('{title}', title).replaceAll('{date}', '')
  const pageWords =
    numbered && layout.pageNumberFormat === 'pageOfPages'
      ? PAGE_OF_PAGES[layout.pageNumberWords].join(' ')
      : ''
  const saysPage = pageWords !== '' && layout.pageNumberWords === 'ar'
  const side = ownSide(null, wordsOf(texts.center || texts.right || texts.left))
  const rtl = side ? side === 'rtl' : saysPage
  const slots = (['left', 'center', 'right'] as const).map((name): BandSlot => {
    const text = name === numbered ? [texts[name], PAGE].filter(Boolean).join(BETWEEN) : texts[name]
    const words = wordsOf(texts[name]) || (name === numbered ? pageWords : '')
    const slot = slotOf(text, words, rtl, LATIN.test(wordsOf(text)))
    return saysPage && !(rtl && slot.rtl) ? { ...slot, text: withArabicNumber(slot.text) } : slot
  })
  if (!slots.some(({ text }) => text)) return null
  return { rtl, slots: rtl ? slots.reverse() : slots }
}

function slotOf(text: string, words: string, isLineRtl: boolean, hasLatin: boolean): BandSlot {
  const side = ownSide(null, words) ?? (isLineRtl ? 'rtl' : 'ltr')
  const isMixed = (side === 'rtl') !== isLineRtl || (isLineRtl && hasLatin)
  return { rtl: side === 'rtl', text: isMixed && text ? withMarks(text, SIDE_MARKS[side]) : text }
}

/** "صفحة 1 من 3" behind Latin words, or in their line: its ends would take the side of these. */
const withArabicNumber = (text: string): string =>
  text.replace(/\u200e?\ufffc\u200e?/, SIDE_MARKS.rtl + PAGE + SIDE_MARKS.rtl)

/** The texts of the settings with their numbers; null where some of it changes by itself. */
function textsSet(layout: DocLayout, kind: BandKind): string[] | null {
  const texts = bandTexts(layout, kind)
  if (/\{(title|date)\}/.test(Object.values(texts).join())) return null
  const [page, of] = PAGE_OF_PAGES[layout.pageNumberWords]
  const number =
    layout.pageNumberFormat === 'pageOfPages'
      ? `${page} ${NUMBERS.page} ${of} ${NUMBERS.pages}`
      : NUMBERS.page
  const numbered = numberSlot(layout, kind)
  return (['left', 'center', 'right'] as const).map(name =>
    [texts[name], name === numbered ? number : ''].filter(Boolean).join(BETWEEN),
  )
}

/** Behind a tab, by its stop. */
const PLACES: Partial<Record<TabStop['align'], number>> = { center: 1, right: 2 }

/** The line of an opened file that nobody has changed; null where the settings say the same. */
function lineOfFile({ layout, carried }: BandSource, kind: BandKind): BandLine | null {
  const pages = cleanCarriedPages(carried)
  if (!pages || !isUntouched(pages, layout, kind)) return null
  const part = pages.sections[pages.last]?.[kind].default ?? ''
  const blocks = pages.shown[part] ?? []
  const lines = blocks.flatMap(paragraphsIn).filter(line => lettersIn(line).trim())
  const isRtl = (line: NodeJson) => ownSide(line.attrs?.dir, lettersIn(line)) === 'rtl'
  const texts = ['', '', '']
  for (const line of lines) {
    const { textAlign, stops = [] } = line.attrs ?? {}
    const behind = (stops as TabStop[]).filter(({ at }) => at > 0)
    const pieces = lettersIn(line).split('\t')
    const isSpread = pieces.length === 3 && !behind.length
    const isInside = !blocks.includes(line) // a table or a box, which has another width
    let place =
      isInside || textAlign === 'center' ? 1 : textAlign === (isRtl(line) ? 'left' : 'right') ? 2 : 0
    pieces.forEach((piece, i) => {
      if (isSpread) place = i
      else if (i && !isInside) place = PLACES[behind[i - 1]?.align] ?? place
      texts[place] = [texts[place], piece.trim()].filter(Boolean).join(' ')
    })
  }
  const set = textsSet(layout, kind)
  if (!lines.length || !set) return null
  const rtl = isRtl(lines[0])
  const isSame = texts.join('\t').replace(/[\u200e\u200f]/g, '') === (rtl ? set.reverse() : set).join('\t')
  if (isSame) return null
  return { rtl, slots: texts.map(text => slotOf(text, text, rtl, LATIN.test(text))) }
}

const paragraphsIn = (node: NodeJson): NodeJson[] =>
  isParagraph(node.type) ? [node] : (node.content ?? []).flatMap(paragraphsIn)

const lettersIn = ({ content = [] }: NodeJson): string =>
  content
    .map(({ type, text = ' ', attrs, marks }) => {
      if (marks?.some(({ type }) => type === 'deletion')) return ''
      return type === 'docField' ? (NUMBERS[attrs?.kind as PageNumber] ?? '') : text
    })
    .join('')

/** Readers take the side of what changes from its neighbours, and of a text's ends from the line. */
const withMarks = (text: string, mark: string): string =>
  text
    .split(CODES)
    .filter(Boolean)
    .map(piece => mark + piece)
    .join('') + mark

interface BandWriters {
  text: (words: string) => string
  title: () => string
  date: (today: string, rtl: boolean) => string
  page: () => string
  number: (kind: PageNumber) => string
}

/** A slot as a file has it. An Arabic date has marks that would exchange its parts in a line from left to right. */
export const writeSlot = ({ text, rtl }: BandSlot, write: BandWriters): string =>
  text
    .split(CODES)
    .map(piece => {
      if (piece === '{title}') return write.title()
      if (piece === '{date}')
        return write.date(rtl ? todayInBands() : todayInBands().replaceAll(SIDE_MARKS.rtl, ''), rtl)
      if (piece === NUMBERS.page) return write.number('page')
      if (piece === NUMBERS.pages) return write.number('pages')
      return piece === PAGE ? write.page() : piece && write.text(piece)
    })
    .join('')
