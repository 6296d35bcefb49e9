// Making a slide of a layout, and giving a slide another one.

import { isFilled } from '../designs'
import {
  type Box,
  type Deck,
  type ElementPatch,
  hasMixedSizes,
  hasOwnSizes,
  isEmptyText,
  mapMarks,
  type NewElement,
  type RichText,
  type SlideData,
  type SlideElement,
  type TextMark,
  textOf,
} from '../model'
import { deckDir } from '../text/direction'
import { fieldEls, fieldsBeside } from './fields'
import { type Setting, settingOf } from './fileDesign'

/** Their texts begin as lists. */
const LISTING = ['titleContent', 'twoContent']

/** One column after the other, from the side where the deck begins. */
function inReadingOrder<B extends Box>(boxes: readonly B[], deck: Deck): readonly B[] {
  const leftFirst = deckDir(deck) === 'ltr' ? -1 : 1
  return boxes.toSorted((a, b) => (a.x + a.w <= b.x ? leftFirst : b.x + b.w <= a.x ? -leftFirst : a.y - b.y))
}

function newSetting(deck: Deck, layout: string, near?: string): Setting {
  const { boxes, fileLayout } = settingOf(deck, layout, near)
  const listing = (box: NewElement) =>
    box.ph === 'body' && LISTING.includes(layout) ? { ...box, text: textOf([''], true) } : box
  return { boxes: inReadingOrder(boxes, deck).map(listing), fileLayout }
}

/** With the header and footer that all slides have. Answers its id. */
export function addLayoutSlide(deck: Deck, layout: string, at?: number): string {
  const { headerFooter, stageW } = deck
  const slides = deck.all()
  const place = at ?? slides.length
  const { boxes, fileLayout } = newSetting(deck, layout, slides[place - 1]?.fileLayout)
  const isSet = Object.keys(headerFooter).length > 0
  const given = headerFooter.all ? fieldEls(headerFooter, layout, stageW) : []
  const fields = isSet ? given : fieldsBeside(slides, place, { layout, fileLayout })
  return deck.addSlide({ layout, fileLayout, els: [...boxes, ...fields] }, at)
}

const SIDES = ['start', 'left', 'right'] // a text that stands at its side, as opened files say it

/** What the new box looks like, where the text looked as the old layout has it. What was chosen for it stays. */
function lookIn(box: NewElement, el: SlideElement, old?: NewElement): ElementPatch {
  const align = SIDES.includes(el.align ?? '') ? undefined : el.align
  const isMeasured = hasMixedSizes(el.text) && el.size !== old?.size // its sizes go together
  return {
    ...(!hasOwnSizes(el.text) && !isMeasured && { size: box.size, levels: box.levels }),
    ...(align === old?.align && align !== box.align && { align: box.align }),
    ...(el.valign === old?.valign && { valign: box.valign }),
    ...(el.bold === old?.bold && { bold: box.bold }),
  }
}

/** All as the layout has it. */
const plainLook = (box: NewElement, { text }: SlideElement): ElementPatch => {
  const { size, align, valign, bold, color, font, levels } = box
  const plain = text && mapMarks(withoutSides(text), marks => marks.flatMap(withoutColor))
  return { size, align, valign, bold, color, font, levels, text: plain }
}

/** Words have the colours and the font of the design again. */
function withoutColor(mark: TextMark): TextMark[] {
  if (mark.type !== 'textStyle') return [mark]
  const { color: _color, fontFamily: _font, ...attrs } = mark.attrs ?? {}
  return Object.keys(attrs).length ? [{ ...mark, attrs }] : []
}

const withoutSides = (node: RichText): RichText => {
  const { textAlign: _side, ...attrs } = node.attrs ?? {}
  const content = node.content?.map(withoutSides)
  return { ...node, ...(node.attrs && { attrs }), ...(content && { content }) }
}

/** Texts of one role that are too many share its last box. */
function share(box: NewElement, els: readonly SlideElement[]): [SlideElement, NewElement][] {
  const h = Math.round(box.h / els.length)
  return els.map((el, i) => [el, { ...box, y: box.y + i * h, h }])
}

/**
 * The box of a new layout for each text: the one where it stands, else one of its own role, else any but the title's.
 * None where there is no room.
 */
function placesIn(
  boxes: readonly NewElement[],
  texts: readonly SlideElement[],
): Map<SlideElement, NewElement> {
  const free = [...boxes]
  const places = new Map<SlideElement, NewElement>()
  const place = (fits: (box: NewElement, el: SlideElement) => boolean) => {
    for (const el of texts) {
      const at = places.has(el) ? -1 : free.findIndex(box => fits(box, el))
      if (at >= 0) places.set(el, free.splice(at, 1)[0])
    }
  }
  place((box, el) => box.ph === el.ph && box.x === el.x && box.y === el.y && box.w === el.w)
  place((box, el) => box.ph === el.ph)
  place((box, el) => box.ph !== 'title' && el.ph !== 'title')
  const left = texts.filter(el => !places.has(el) && el.ph !== 'title')
  const last = boxes.findLast(({ ph }) => ph !== 'title')
  const holder = [...places].find(([, box]) => box === last)?.[0]
  if (!last || !holder || !left.length) return places
  return new Map([...places, ...share(last, [holder, ...left])])
}

/** Texts move into the layout's boxes and take on their look; empty placeholders give way to its own. */
export function applyLayout(deck: Deck, slideId: string, layout: string, look = lookIn): void {
  const slide = deck.slide(slideId)
  if (!slide) return
  const { boxes, fileLayout } = newSetting(deck, layout, slide.fileLayout)
  const before = settingOf(deck, slide.layout, slide.fileLayout).boxes
  const texts = slide.els.filter(({ ph, text }) => ph && !isEmptyText(text))
  const places = placesIn(boxes, inReadingOrder(texts, deck))
  const isThere = (box: NewElement) =>
    (box.ph === 'body' && isFilled(box, slide.els)) ||
    deck.slide(slideId)!.els.some(({ ph, x, y }) => ph === box.ph && x === box.x && y === box.y)
  deck.transact(() => {
    deck.removeEls(
      slideId,
      slide.els.filter(el => el.ph && !texts.includes(el)).map(({ id }) => id),
    )
    for (const [el, box] of places) {
      const { ph, x, y, w, h } = box
      const old = before.find(box => box.ph === el.ph)
      deck.updateEl(slideId, el.id, { ph, x, y, w, h, ...look(box, el, old) })
    }
    for (const box of boxes) if (!isThere(box)) deck.addEl(slideId, box)
    deck.setSlide(slideId, { layout, fileLayout })
  })
}

/** The slide's own layout, also where texts were made to look otherwise. */
export const resetLayout = (deck: Deck, { id, layout }: SlideData): void =>
  deck.transact(() => {
    applyLayout(deck, id, layout, plainLook)
    deck.setSlide(id, { bg: null, backdrop: null })
  })
