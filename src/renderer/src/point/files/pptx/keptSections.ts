// Sections in the file's own properties, too: LibreOffice saves presentations without any, and those properties as they came.

import { matches } from '../../../../../common/matches'
import { hashOf } from '../../../lib/yjs/commonItems'
import { propertyText, withProperty } from '../../../office/customProperties'
import { type DeckData, plainText, type SlideData, textKind } from '../../model'

/** In pieces: a property holds 255 letters at most. */
const propertyOf = (piece: number): string => `Slidmere Sections${piece ? ` ${piece + 1}` : ''}`
const PIECE = /.{1,127}/gsu // of letters that may count twice

/** Its words tell a slide, wherever it stands now. */
const signOf = ({ els }: SlideData): string =>
  hashOf(els.map(el => (textKind(el) && !el.field ? plainText(el.text).trim() : '')).join('')).toString(36)

/** Each slide's sign, with the name of the section that it begins behind it. */
const signed = (slide: SlideData) => [signOf(slide), slide.section].filter(one => one !== undefined)

/** The file's properties with the sections of these slides, or without any. */
export function withSections(part: string, slides: readonly SlideData[]): string {
  const hasSections = slides.some(({ section }) => section !== undefined)
  const pieces: string[] = (hasSections && JSON.stringify(slides.map(signed)).match(PIECE)) || []
  let whole = part
  for (let i = 0; i < pieces.length || propertyText(whole, propertyOf(i)) !== undefined; i++)
    whole = withProperty(whole, propertyOf(i), pieces[i])
  return whole
}

export const hasKeptSections = (part: string): boolean => propertyText(part, propertyOf(0)) !== undefined

function keptText(part: string): string {
  const pieces: string[] = []
  for (let next = propertyText(part, propertyOf(0)); next !== undefined; ) {
    pieces.push(next)
    next = propertyText(part, propertyOf(pieces.length))
  }
  return pieces.join('')
}

function read(text: string): [sign: string, section?: string][] {
  try {
    const slides: unknown = JSON.parse(text)
    const isSlide = (one: unknown) => Array.isArray(one) && one.every(each => typeof each === 'string')
    return Array.isArray(slides) && slides.every(isSlide) ? (slides as [string][]) : []
  } catch {
    return []
  }
}

/** Where slides that had these signs stand now. */
function placesOf(was: readonly string[], now: readonly string[]): Map<number, number> {
  const same = matches(was, now)
  const places = new Map(same)
  // Between two that are the same, as many as there were are those, with other words.
  let [a, b] = [-1, -1]
  for (const [i, j] of [...same, [was.length, now.length] as const]) {
    if (i - a === j - b) for (let n = 1; n < i - a; n++) places.set(a + n, b + n)
    ;[a, b] = [i, j]
  }
  const isSingle = (signs: readonly string[], sign: string) => signs.indexOf(sign) === signs.lastIndexOf(sign)
  for (const [i, sign] of was.entries()) {
    const moved = now.indexOf(sign)
    if (!places.has(i) && moved >= 0 && isSingle(was, sign) && isSingle(now, sign)) places.set(i, moved)
  }
  return places
}

/** Each section begins with the first of its slides that is still there. */
export function withKeptSections(deck: DeckData, properties: Uint8Array | undefined): DeckData {
  const text = properties && keptText(new TextDecoder().decode(properties))
  const was = text ? read(text) : []
  const places = placesOf(
    was.map(([sign]) => sign),
    deck.slides.map(signOf),
  )
  const sections = new Map<number, string>()
  let waiting: string | undefined
  for (const [i, [, section]] of was.entries()) {
    waiting = section ?? waiting
    const place = places.get(i)
    if (place === undefined || waiting === undefined) continue
    sections.set(place, waiting)
    waiting = undefined
  }
  if (!sections.size) return deck
  return { ...deck, slides: deck.slides.map((slide, i) => ({ ...slide, section: sections.get(i) })) }
}
