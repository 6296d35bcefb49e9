// Slides that were given another layout. What their objects have from there is another look and another place by now, so
// they are compared with what the file would show if nothing but the layout were changed.
import { type Archive, isSameRecord, relationshipsPart, withTexts } from '../../../../office'
import type { SlideData, SlideElement } from '../../../model'
import { cleanCarriedDeck } from '../carried'
import { type ChosenSlides, readChosenSlides } from '../read'
import { CarriedParts } from '../write/carriedParts'
import type { PptxInput } from '../write/context'
import { type ReadFile, type ReadSlide, settled } from './record'

const LAYOUT = /<Relationship\b[^>]*\/slideLayout"[^>]*>/

/** By place, the elements that were made of one object. */
function piecesOf({ slides, places }: ChosenSlides, part: string): Map<string, SlideElement[]> {
  const pieces = new Map<string, SlideElement[]>()
  for (const el of slides.get(part)?.els ?? []) {
    const place = places.get(el.id) ?? ''
    pieces.set(place, [...(pieces.get(place) ?? []), settled(el)])
  }
  return pieces
}

const withChanges = (el: SlideElement, before: SlideElement, now: SlideElement): SlideElement => {
  const fields = Object.keys({ ...before, ...now }) as (keyof SlideElement)[]
  const others = fields.filter(field => field !== 'id' && !isSameRecord(before[field], now[field]))
  return { ...el, ...Object.fromEntries(others.map(field => [field, now[field]])) }
}

/** What has no place in the new layout is to say its own. A hair beside it, it counts as moved. */
const besideItself = (el: SlideElement): SlideElement => ({ ...el, x: el.x + 1e-9 })

function relaidSlide(known: ReadSlide, before: ChosenSlides, now: ChosenSlides): ReadSlide {
  const [was, is] = [before, now].map(read => piecesOf(read, known.part))
  const frames = { ...known.frames }
  const seen = new Map<string, number>()
  const els = known.slide.els.map(el => {
    const place = known.places[el.id] ?? ''
    const nth = seen.get(place) ?? 0
    seen.set(place, nth + 1)
    const [old, other] = [was.get(place)?.[nth], is.get(place)?.[nth]]
    if (!old) return el
    delete frames[el.id]
    if (!other) return besideItself(el)
    const frame = now.frames.get(other.id)
    if (frame) frames[el.id] = frame
    return withChanges(el, old, other)
  })
  return { ...known, frames, slide: { ...known.slide, els } }
}

/** With what the slides are compared with whose layout is another one. */
export async function relaid(
  read: ReadFile,
  file: Archive,
  { deck, plain = deck, carried }: PptxInput,
): Promise<ReadFile> {
  const anchors = cleanCarriedDeck(carried)
  if (!anchors) return read
  const parts = CarriedParts.within(anchors, file)
  const slides: Record<string, ReadSlide> = {}
  /** A part may have become several slides, each with its layout. */
  const byLayout = new Map<string, [SlideData, ReadSlide][]>()
  for (const slide of plain.slides) {
    const known = read.slides[slide.id] ?? read.slides[slide.from ?? '']
    const layout = known && known.slide.fileLayout !== slide.fileLayout && parts.layoutOf(slide)
    if (layout) byLayout.set(layout.part, [...(byLayout.get(layout.part) ?? []), [slide, known]])
  }
  for (const [layout, relaid] of byLayout) {
    const names = new Set(relaid.map(([, { part }]) => part))
    const target = parts.need(layout)
    const links = [...names].map((name): [string, string] => {
      const part = relationshipsPart(name)
      const xml = file.text(part) ?? ''
      return [part, xml.replace(LAYOUT, link => link.replace(/Target="[^"]*"/, `Target="${target}"`))]
    })
    const before = await readChosenSlides(file, names)
    const now = await readChosenSlides(withTexts(file, new Map(links)), names)
    for (const [{ id }, known] of relaid) slides[id] = relaidSlide(known, before, now)
  }
  return { ...read, relaid: slides }
}
