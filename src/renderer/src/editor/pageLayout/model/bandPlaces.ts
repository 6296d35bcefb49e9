// Where the texts of a header's or footer's line stand: at its start, and behind tabs at their stops. A text for a place that
// has none yet comes into the line of the file in which that place is free, and no other text moves.
import type { TabStop } from '../../schema/tabStops'
import { BAND_PLACES, type BandPlace, type BandWords } from './bandWords'

export interface LineSetup {
  rtl: boolean
  align: 'start' | 'center' | 'end'
  stops: readonly TabStop[]
}

const MIRRORED = { left: 'right', center: 'center', right: 'left' } as const
const ALIGNED = { start: 'left', center: 'center', end: 'right' } as const

const stopsBehind = ({ stops }: LineSetup) => stops.filter(({ at }) => at > 0)

/** Of as many texts with tabs between them; null where its stops do not tell. */
export function placesOfTexts(line: LineSetup, count: number): BandPlace[] | null {
  const behind = stopsBehind(line)
  const places = [ALIGNED[line.align], ...Array.from({ length: count - 1 }, (_, i) => behind[i]?.align)]
  const isClear = places.every(
    (place, i) => BAND_PLACES.some(name => name === place) && places.indexOf(place) === i,
  )
  return isClear ? (places as BandPlace[]).map(place => (line.rtl ? MIRRORED[place] : place)) : null
}

/** Where stops do not tell, three texts stand in their order. */
function placesOf({ setup, shown }: BandLine): BandPlace[] {
  const places = shown && placesOfTexts(setup, shown.length)
  if (places || shown?.length !== BAND_PLACES.length) return places ?? []
  return setup.rtl ? [...BAND_PLACES].reverse() : [...BAND_PLACES]
}

/** What a place of a line shows; words around a page number belong to that. */
export type Shown = 'text' | 'number' | 'picture' | null

export interface BandLine {
  setup: LineSetup
  /** In the order of the line, between its tabs; null where some of them stand in other rows. */
  shown: readonly Shown[] | null
  /** Its pictures leave no room for a text beside them. */
  isFull?: boolean
}

/** `pictures` are how wide those of the line are, in px. */
export const fillLine = (pictures: readonly number[], width: number): boolean =>
  pictures.reduce((sum, one) => sum + one, 0) > (width * 2) / 3

export interface FreePlace {
  /** -1 for a new one under the others. */
  line: number
  place: BandPlace
  /** A page number stands there, and stays behind the text. */
  hasNumber: boolean
}

export const isEmpty = ({ shown }: BandLine): boolean => !!shown?.every(one => !one)

export function freePlace(
  lines: readonly BandLine[],
  { place, isAlone }: Pick<BandWords, 'place' | 'isAlone'>,
): FreePlace {
  const shownAt = (line: BandLine, at: BandPlace): Shown | undefined => {
    const places = placesOf(line)
    return places.length ? (line.shown![places.indexOf(at)] ?? null) : undefined
  }
  const empty = { line: lines.findLastIndex(isEmpty), place, hasNumber: false }
  if (isAlone) return empty
  const numbered = lines.findLastIndex(line => shownAt(line, place) === 'number')
  if (numbered >= 0) return { line: numbered, place, hasNumber: true }
  const free = lines.findLastIndex(line => !isEmpty(line) && !line.isFull && shownAt(line, place) === null)
  if (free >= 0) return { line: free, place, hasNumber: false }
  // Pages that face each other have their texts the other way round.
  const other = MIRRORED[place]
  const facing = lines.findLastIndex(line => shownAt(line, place) === 'text' && shownAt(line, other) === null)
  if (facing >= 0) return { line: facing, place: other, hasNumber: false }
  return empty
}

/** The texts of a line, and the stops of all but the first; without `stops` where the line stands as it did. */
export interface LineTexts<T> {
  texts: T[][]
  stops?: TabStop[]
}

/** `texts` are those of the line, with one more of `words` at the place that is free. `width` is the line's, in px. */
export function withText<T>(
  line: BandLine,
  texts: readonly T[][],
  place: BandPlace,
  words: readonly T[],
  width: number,
): LineTexts<T> {
  const { setup, shown } = line
  const were = placesOf(line)
  // A page number stays behind the words.
  if (were.includes(place))
    return { texts: texts.map((text, i) => (were[i] === place ? [...words, ...text] : text)) }
  const [start, ...others] = setup.rtl ? [...BAND_PLACES].reverse() : BAND_PLACES
  const behind = others.filter(one => one === place || shown?.[were.indexOf(one)])
  const stopOf = (one: BandPlace): TabStop => {
    const at = were.indexOf(one)
    const own = at > 0 ? stopsBehind(setup)[at - 1] : undefined
    return own ?? (one === 'center' ? { at: width / 2, align: 'center' } : { at: width, align: 'right' })
  }
  const textAt = (one: BandPlace) => (one === place ? [...words] : (texts[were.indexOf(one)] ?? []))
  // What shows nothing in the line, as a picture beside it, hangs on its start.
  const rest = texts.filter((_text, i) => were[i] !== start && !behind.includes(were[i])).flat()
  return {
    texts: [[...rest, ...textAt(start)], ...behind.map(textAt)],
    stops: behind.map(stopOf),
  }
}
