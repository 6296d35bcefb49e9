// The line of a header or a footer, as files have it: three texts with tabs between them, and codes for what changes.
import { type BandKind, PAGE_OF_PAGES, todayInBands } from '../pageLayout/model'
import { PAGE_SIGNS } from '../pageLayout/model/bandFields'
import { BETWEEN, bandTexts, numberSlot } from '../pageLayout/model/bands'
import { SIDE_MARKS } from '../pageLayout/model/bandWords'
import { ownSide } from '../schema/sides'
import type { SaveInput } from './records'
import { textWidth } from './sections'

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
  /** In the order in which the line runs. Without the middle one there is no stop in the middle either. */
  slots: BandSlot[]
}

// px, of most fonts at the size of headers and footers
const LETTER = 6.5
const CAPITAL = 9

/** About how wide words are in a header or footer, in px. */
export const bandWidth = (words: string): number =>
  [...words].reduce((width, letter) => width + (/\p{Lu}/u.test(letter) ? CAPITAL : LETTER), 0)

/** What the line is made of. */
export type BandSource = Pick<SaveInput, 'layout' | 'title' | 'carried'>

/** Null when all slots are empty. */
export function bandLine({ layout, title }: BandSource, kind: BandKind): BandLine | null {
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
  const [left, center, right] = slots
  // A text that goes beyond the middle passes its stop: the next tab would lead to the end, and the last to another line.
  const isBeyond = [left, right].some(({ text }) => bandWidth(text) > textWidth(layout) / 2)
  const shown = center.text || !isBeyond ? slots : [left, right]
  return { rtl, slots: rtl ? shown.reverse() : shown }
}

function slotOf(text: string, words: string, isLineRtl: boolean, hasLatin: boolean): BandSlot {
  const side = ownSide(null, words) ?? (isLineRtl ? 'rtl' : 'ltr')
  const isMixed = (side === 'rtl') !== isLineRtl || (isLineRtl && hasLatin)
  return { rtl: side === 'rtl', text: isMixed && text ? withMarks(text, SIDE_MARKS[side]) : text }
}

/** "صفحة 1 من 3" behind Latin words, or in their line: its ends would take the side of these. */
const withArabicNumber = (text: string): string =>
  text.replace(/\u200e?\ufffc\u200e?/, SIDE_MARKS.rtl + PAGE + SIDE_MARKS.rtl)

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
