// The number of the page in an opened file's own header or footer, with what the file says around it, as in "Page 1 of 5".
import { PAGE_SIGNS } from './bandFields'
import { PAGE_OF_PAGES } from './bands'
import type { BandPlace, BandWords } from './bandWords'

/** As the settings have it. */
export interface BandNumber {
  place: BandPlace
  /** The language of "Page 1 of 5"; null for the number alone. */
  words: 'ar' | 'en' | null
}

/** Null where there is none. */
export interface NumberChange {
  was: BandNumber | null
  now: BandNumber | null
  /** Its place has a text: it comes under that. */
  isAlone?: boolean
}

const { page: PAGE, pages: PAGES } = PAGE_SIGNS
// Arabic data: what headers and footers of other programs say there
const [BEFORE, BETWEEN] = ['(?:ال)?صفحة|page', 'من(?:\\s*أصل)?|of|/']
const JOINT = '[—–|·-]'
/** Up to how many there are, whatever is said between. */
const NUMBER = new RegExp(`(?:(${BEFORE})\\s*)?${PAGE}(?:([^\\t\\n\\ufffc${PAGE}${PAGES}]*)${PAGES})?`, 'i')
/** With what parts it from the words beside it. */
const WITH_JOINTS = new RegExp(
  `(?:${JOINT}\\s*)?${NUMBER.source}(?:\\s*${JOINT}(?:\\s*(?:${BEFORE}))?)?`,
  'i',
)

const isWhole = (pattern: string, text: string) => new RegExp(`^\\s*(?:${pattern})\\s*$`, 'i').test(text)

function textOf({ words }: BandNumber): string {
  const [before, between] = words ? PAGE_OF_PAGES[words] : []
  return words ? `${before} ${PAGE} ${between} ${PAGES}` : PAGE
}

/** What becomes of the number in these lines, be that in another place or form. */
export function numberTexts(lines: readonly string[], { was, now, isAlone }: NumberChange): BandWords[] {
  const line = lines.findLast(text => NUMBER.test(text))
  const [own, before = '', between] = (line !== undefined && NUMBER.exec(line)) || []
  if (line === undefined || own === undefined)
    return now ? [{ place: now.place, was: '', now: textOf(now), isAlone }] : []
  const [whole] = WITH_JOINTS.exec(line)!
  const place = was?.place ?? now?.place ?? 'center'
  if (!now) return [{ place, was: whole, now: '' }]
  const isOther = was ? was.words !== now.words : false
  // Words that nobody knows here are a text of the header, and stay.
  const isKnown = between === undefined || !now.words || (before && isWhole(BETWEEN, between))
  const text = isOther && isKnown ? textOf(now) : own
  if (was && was.place !== now.place)
    return [
      { place, was: whole, now: '' },
      { place: now.place, was: '', now: text, isAlone },
    ]
  return text === own ? [] : [{ place, was: own, now: text }]
}
