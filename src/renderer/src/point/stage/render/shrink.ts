// Fitting words to their room: those of another program's file, whose fonts and list spacing differ, and those that
// another layout gives less room.

import {
  type Deck,
  type DeckData,
  type DeckTheme,
  type Direction,
  isEmptyText,
  plainText,
  type RichText,
  resolveTheme,
  type SlideElement,
} from '../../model'
import { deckDir } from '../../text/direction'
import { wordsHeights } from './wordsHeights'

/** By element, in px. */
type Headroom = ReadonlyMap<string, number>

const SCALES = [0.95, 0.9, 0.85, 0.8, 0.75, 0.7, 0.6, 0.5]
const MOST_BOXES = 2000 // measuring holds up the page

const scaled = (points: number, scale: number) => Math.max(1, Math.round(points * scale * 10) / 10)

const scaledText = (node: RichText, scale: number): RichText => ({
  ...node,
  ...(node.content && { content: node.content.map(each => scaledText(each, scale)) }),
  ...(node.marks && {
    marks: node.marks.map(mark => {
      const points = Number.parseFloat(mark.attrs?.fontSize)
      return points ? { ...mark, attrs: { ...mark.attrs, fontSize: `${scaled(points, scale)}pt` } } : mark
    }),
  }),
})

/** Empty lines at the end of a text may well stand outside its room. */
function withoutEmptyEnd(node: RichText): RichText {
  const content = [...(node.content ?? [])]
  while (content.length > 1 && !plainText(content.at(-1)).trim()) content.pop()
  return { ...node, content }
}

const overflowing = (els: SlideElement[], theme: DeckTheme, dir: Direction, headroom: Headroom) => {
  const written = els.map(el => ({ ...el, text: withoutEmptyEnd(el.text!) }))
  const heights = wordsHeights(written, theme, dir)
  return els.filter((el, i) => heights[i] > headroom.get(el.id)!)
}

/** Changes the elements. Words that nothing makes fit stay as they are: they stand out of their box. */
export function shrinkWords(els: SlideElement[], theme: DeckTheme, dir: Direction, headroom: Headroom): void {
  const before = new Map(els.map(el => [el, { size: el.size ?? 18, text: el.text! }]))
  let over = els
  for (const scale of SCALES) {
    if (!over.length) break
    over = overflowing(over, theme, dir, headroom)
    for (const el of over) {
      const { size, text } = before.get(el)!
      Object.assign(el, { size: scaled(size, scale), text: scaledText(text, scale) })
    }
  }
  if (over.length) for (const el of overflowing(over, theme, dir, headroom)) Object.assign(el, before.get(el))
}

/** Words of these slides that their layout gives less room become smaller: of all their placeholders, or of some. */
export function shrinkOnSlides(
  deck: Deck,
  slideIds: readonly string[],
  dir: Direction,
  only?: readonly string[],
): void {
  const isMeant = ({ id, ph, text }: SlideElement) => ph && !isEmptyText(text) && (only?.includes(id) ?? true)
  const texts = slideIds.flatMap(slideId =>
    deck.slide(slideId)!.els.flatMap(el => (isMeant(el) ? [{ slideId, el }] : [])),
  )
  const measured = texts.slice(0, MOST_BOXES)
  const boxes = measured.map(({ el }) => ({ ...el }))
  shrinkWords(boxes, deck.drawnTheme, dir, new Map(boxes.map(({ id, h }) => [id, h])))
  for (const [i, { slideId, el }] of measured.entries()) {
    const { size, text } = boxes[i]
    if (size !== el.size) deck.updateEl(slideId, el.id, { size, text })
  }
}

/** Changes the elements of a deck that was just read. */
export function shrinkToFit(deck: DeckData, headroom: Headroom = new Map()): DeckData {
  const boxes = deck.slides.flatMap(({ els }) => els.filter(({ id, text }) => text && headroom.has(id)))
  shrinkWords(boxes.slice(0, MOST_BOXES), resolveTheme(deck.theme, deck.look), deckDir(deck), headroom)
  return deck
}
