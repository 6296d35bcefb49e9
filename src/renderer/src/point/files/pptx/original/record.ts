// What the reader made of each slide of a file, and where in its part each element stands. It is kept beside the file, and
// saving compares the deck of today with it: so it does not matter which version of the reader opened the file.
import { isRecord } from '../../../../../../common/cleaning'
import { isSameRecord, openAsRead, packAsRead, signedAddress, withSigns } from '../../../../office'
import {
  type Box,
  cleanDeck,
  type DeckData,
  type RichText,
  type SlideData,
  type SlideElement,
} from '../../../model'

export interface ReadSlide {
  part: string
  slide: SlideData
  /** By element: the numbers of the children that lead to its object in the slide's tree. */
  places: Record<string, string>
  /** In the file, of elements that got more room here. */
  frames: Record<string, Box>
}

export interface ReadFile {
  slides: Record<string, ReadSlide>
  /** By slide, as it would be with the layout that it has by now. Only while saving. */
  relaid?: Record<string, ReadSlide>
  order: string[]
  /** What is set for all slides. */
  deck: DeckSettings
}

/** What the reader notes while it reads. */
export interface ReadNotes {
  parts: ReadonlyMap<string, string>
  places: ReadonlyMap<string, string>
  frames: ReadonlyMap<string, Box>
}

/** Where runs of the same look part, and the order of their marks, depend on how the text was stored. */
function joinedRuns(node: RichText): RichText {
  if (!node.content)
    return node.marks ? { ...node, marks: node.marks.toSorted((a, b) => (a.type < b.type ? -1 : 1)) } : node
  const content: RichText[] = []
  for (const next of node.content.map(joinedRuns)) {
    const before = content.at(-1)
    const isSame =
      before?.type === 'text' && next.type === 'text' && isSameRecord(before.marks ?? [], next.marks ?? [])
    if (isSame) content[content.length - 1] = { ...before, text: (before.text ?? '') + (next.text ?? '') }
    else content.push(next)
  }
  return { ...node, content }
}

export const settled = ({ over: _over, ...el }: SlideElement): SlideElement =>
  el.text ? { ...el, text: joinedRuns(el.text) } : el

/** The slide as that which it is a copy of, with signs for its pictures, so that both can be compared. */
export function homed(slide: SlideData, signed = signedAddress): SlideData {
  const taken = new Set(slide.els.map(({ id }) => id))
  const homes = new Map<string | undefined, string>()
  const els = slide.els.map(({ from, z: _place, ...el }) => {
    const home = from && !taken.has(from) ? from : el.id
    taken.add(home)
    homes.set(el.id, home)
    return settled({ ...el, id: home })
  })
  const anims = slide.anims?.map(anim => ({
    ...anim,
    id: 'any',
    el: homes.get(anim.el) ?? 'none',
    trigger: homes.get(anim.trigger),
  }))
  const { id: _id, from: _from, ...rest } = slide
  return withSigns({ ...rest, id: '', els, anims }, signed)
}

type DeckSettings = Partial<
  Pick<DeckData, 'theme' | 'look' | 'show' | 'customShows' | 'sensitivity' | 'master'>
>

/** An empty setting is none. */
export const deckRecord = (
  { theme, look, master, show, customShows, sensitivity }: DeckData,
  signed = signedAddress,
): DeckSettings => {
  const els = master?.map(({ z: _place, ...el }) => settled(el))
  const settings = Object.entries({ look, show, customShows, sensitivity, master: withSigns(els, signed) })
  const isSet = (value: unknown) => Object.values(value ?? {}).some(one => one !== undefined)
  return { theme, ...Object.fromEntries(settings.filter(([, value]) => isSet(value))) }
}

export function recordOfFile(deck: DeckData, notes: ReadNotes, signed = signedAddress): ReadFile {
  const slides = deck.slides.flatMap(slide => {
    const part = notes.parts.get(slide.id)
    const known = <T>(of: ReadonlyMap<string, T>): Record<string, T> =>
      Object.fromEntries(slide.els.flatMap(({ id }) => (of.has(id) ? [[id, of.get(id)!]] : [])))
    return part
      ? [
          [
            slide.id,
            { part, slide: homed(slide, signed), places: known(notes.places), frames: known(notes.frames) },
          ],
        ]
      : []
  })
  return {
    slides: Object.fromEntries(slides),
    order: deck.slides.map(({ id }) => id),
    deck: deckRecord(deck, signed),
  }
}

/** Once the page has fitted the words to their room: what the reader could not see to is no change by the user either. */
export function packRecord(read: ReadFile, deck: DeckData, fitted: ReadonlyMap<string, unknown>): Uint8Array {
  const slides = { ...read.slides }
  for (const { id, els } of deck.slides) {
    const known = slides[id]
    if (!known || !els.some(el => fitted.has(el.id))) continue
    const now = new Map(els.map(el => [el.id, el]))
    const settled = known.slide.els.map(el => {
      const { size, text } = now.get(el.id) ?? el
      return fitted.has(el.id) ? { ...el, size, text } : el
    })
    slides[id] = { ...known, slide: { ...known.slide, els: settled } }
  }
  return packAsRead({ ...read, slides })
}

const textsOf = (value: unknown): Record<string, string> =>
  isRecord(value)
    ? Object.fromEntries(
        Object.entries(value).filter((entry): entry is [string, string] => typeof entry[1] === 'string'),
      )
    : {}

// The cleaner wants addresses where the record has signs.
const SIGN = /^#(?=\d+-[0-9a-f]+$)/
const AS_ADDRESS = 'data:,#'

function withAddresses(value: unknown, change: (text: string) => string): unknown {
  if (typeof value === 'string') return change(value)
  if (Array.isArray(value)) return value.map(one => withAddresses(one, change))
  if (!isRecord(value)) return value
  return Object.fromEntries(Object.entries(value).map(([name, one]) => [name, withAddresses(one, change)]))
}

/** Through the cleaner that today's deck has passed: what that one drops or adds is no change by the user. */
export function openRecord(packed: Uint8Array): ReadFile | undefined {
  const record = openAsRead(packed)
  if (!isRecord(record) || !isRecord(record.slides) || !Array.isArray(record.order)) return undefined
  const read = Object.entries(record.slides).flatMap(([id, one]) =>
    isRecord(one) && typeof one.part === 'string' ? [{ id, ...one, part: one.part }] : [],
  ) as ({ id: string } & ReadSlide)[]
  const asDeck = { ...(isRecord(record.deck) && record.deck), slides: read.map(({ slide }) => slide) }
  const deck = cleanDeck(withAddresses(asDeck, text => text.replace(SIGN, AS_ADDRESS)))
  if (deck?.slides.length !== read.length) return undefined
  const signed = withAddresses(deck, text =>
    text.startsWith(AS_ADDRESS) ? text.slice(AS_ADDRESS.length - 1) : text,
  )
  const { slides } = signed as DeckData
  return {
    slides: Object.fromEntries(
      read.map(({ id, part, places, frames }, i) => [
        id,
        {
          part,
          slide: { ...slides[i], els: slides[i].els.map(settled) },
          places: textsOf(places),
          frames: isRecord(frames) ? frames : {},
        },
      ]),
    ),
    order: record.order.filter(id => read.some(one => one.id === id)),
    deck: deckRecord(signed as DeckData),
  }
}
