// The line of a header or a footer, as files have it: three texts with tabs between them, and codes for what changes.
import { type BandKind, type DocLayout, todayInBands } from '../pageLayout/model'
import { BETWEEN, bandTexts, numberSlot } from '../pageLayout/model/bands'
import { ownSide } from '../paragraph/sides'

const MARKS = { rtl: '\u200f', ltr: '\u200e' }
const LATIN = /[a-z]/i
const PAGE = '\ufffc'
const CODES = /(\{title\}|\{date\}|\ufffc)/

interface BandSlot {
  rtl: boolean
  text: string
}

export interface BandLine {
  rtl: boolean
  /** In the order in which the line runs. */
  slots: BandSlot[]
}

/** Null when all slots are empty. */
export function bandLine(layout: DocLayout, kind: BandKind, title: string): BandLine | null {
  const texts = bandTexts(layout, kind)
  const numbered = numberSlot(layout, kind)
  const wordsOf = (text: string) => text.replaceAll('{title}', title).replaceAll('{date}', '')
  const saysPage =
    numbered !== null && layout.pageNumberFormat === 'pageOfPages' && layout.pageNumberWords === 'ar'
  const rtl = saysPage || ownSide(null, wordsOf(texts.center || texts.right || texts.left)) === 'rtl'
  const slots = (['left', 'center', 'right'] as const).map((name): BandSlot => {
    const text = name === numbered ? [texts[name], PAGE].filter(Boolean).join(BETWEEN) : texts[name]
    const side = ownSide(null, wordsOf(texts[name])) ?? (rtl ? 'rtl' : 'ltr')
    const isMixed = (side === 'rtl') !== rtl || (rtl && LATIN.test(wordsOf(text)))
    return { rtl: side === 'rtl', text: isMixed && text ? withMarks(text, MARKS[side]) : text }
  })
  if (!slots.some(({ text }) => text)) return null
  return { rtl, slots: rtl ? slots.reverse() : slots }
}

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
}

/** A slot as a file has it. An Arabic date has marks that would exchange its parts in a line from left to right. */
export const writeSlot = ({ text, rtl }: BandSlot, write: BandWriters): string =>
  text
    .split(CODES)
    .map(piece => {
      if (piece === '{title}') return write.title()
      if (piece === '{date}')
        return write.date(rtl ? todayInBands() : todayInBands().replaceAll(MARKS.rtl, ''), rtl)
      return piece === PAGE ? write.page() : piece && write.text(piece)
    })
    .join('')
