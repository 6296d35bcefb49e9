// Making a slide of a layout, and giving a slide another one.

import { isFilled } from '../designs'
import {
  type Box,
  beginsLists,
  type Deck,
  type ElementPatch,
  hasMixedSizes,
  hasOwnSizes,
  isEmptyText,
  levelSize,
  type NewElement,
  type RichText,
  type SlideData,
  textOf,
  withoutStyles,
} from '../model'
import { deckDir } from '../text/direction'
import { newFields } from './fields'
import { layoutBeside, layoutBesideCover, type Setting, settingOf } from './fileDesign'

/** One column after the other, from the side where the deck begins. */
function inReadingOrder<B extends Box>(boxes: readonly B[], deck: Deck): readonly B[] {
  const leftFirst = deckDir(deck) === 'ltr' ? -1 : 1
  return boxes.toSorted((a, b) => (a.x + a.w <= b.x ? leftFirst : b.x + b.w <= a.x ? -leftFirst : a.y - b.y))
}

function newSetting(deck: Deck, layout: string, near?: string): Setting {
  const { boxes, fileLayout } = settingOf(deck, layout, near)
  const listing = (box: NewElement) => {
    const { plain, bullet } = box.levels?.[0] ?? {}
    const isList = box.ph === 'body' && !plain && (!!bullet || beginsLists(layout))
    return isList ? { ...box, text: textOf([''], true) } : box
  }
  return { boxes: inReadingOrder(boxes, deck).map(listing), fileLayout }
}

const settingAt = (deck: Deck, layout: string, place: number): Setting =>
  newSetting(deck, layout, layoutBeside(deck, layout, deck.all()[place - 1]?.fileLayout))

const settingOn = (deck: Deck, layout: string, slide?: SlideData): Setting =>
  newSetting(deck, layout, layoutBesideCover(deck, layout, slide?.fileLayout))

const sampleOf = (layout: string, { boxes, fileLayout }: Setting): SlideData => ({
  id: layout,
  layout,
  fileLayout,
  els: boxes.map((box, i) => ({ ...box, id: layout + i })),
})

/** What a new slide will look like. */
export const newSlideSample = (deck: Deck, layout: string, place: number): SlideData =>
  sampleOf(layout, settingAt(deck, layout, place))

/** What a slide will look like under another layout, without its words. */
export const layoutSample = (deck: Deck, layout: string, slide?: SlideData): SlideData =>
  sampleOf(layout, settingOn(deck, layout, slide))

/** With the header and footer that all slides have. Answers its id. */
export function addLayoutSlide(deck: Deck, layout: string, at?: number): string {
  const place = at ?? deck.all().length
  const { boxes, fileLayout } = settingAt(deck, layout, place)
  const fields = newFields(deck, { layout, fileLayout }, place)
  return deck.addSlide({ layout, fileLayout, els: [...boxes, ...fields] }, at)
}

const SIDES = ['start', 'left', 'right'] // a text that stands at its side, as opened files say it

/** What a layout says of all words in a box, besides their sizes and their side. */
const LOOKS = ['valign', 'bold', 'color', 'font', 'caps', 'lineHeight'] as const

const LISTS = ['bulletList', 'orderedList']
const ROUNDING = 0.15 // of points

/** Each word has the size that its level has in the old layout. */
function hasLevelSizes(node: RichText, el: NewElement, old: NewElement, depth = 0): boolean {
  if (node.type !== 'text') {
    const inside = depth + Number(LISTS.includes(node.type ?? ''))
    return (node.content ?? []).every(child => hasLevelSizes(child, el, old, inside))
  }
  const size = node.marks?.find(({ attrs }) => attrs?.fontSize)?.attrs?.fontSize
  const expected = levelSize(old.size ?? 0, old.levels?.[Math.max(0, depth - 1)])
  return Math.abs((size ? Number.parseFloat(size) : (el.size ?? 0)) - expected) < ROUNDING
}

/** What the new box says of all words in it, where the text looked as the old one has them, or says nothing. */
function looksIn(box: NewElement, el: NewElement, old?: NewElement): ElementPatch {
  const isUnset = (look: string) => (look === 'color' && !el.color) || (look === 'font' && !el.font)
  const unchosen = LOOKS.filter(look => isUnset(look) || el[look] === old?.[look])
  return Object.fromEntries(unchosen.map(look => [look, box[look]]))
}

/** What the new box looks like, where the text looked as the old layout has it. What was chosen for it stays. */
function lookIn(box: NewElement, el: NewElement, old?: NewElement): ElementPatch {
  const align = SIDES.includes(el.align ?? '') ? undefined : el.align
  // A file that was saved here names the size of every word.
  const isSized = hasOwnSizes(el.text) || hasMixedSizes(el.text)
  const isLevelled = isSized && !!old && hasLevelSizes(el.text!, el, old)
  const text = isLevelled ? withoutStyles(el.text!, 'fontSize') : el.text
  const isMeasured = hasMixedSizes(text) && el.size !== old?.size // its sizes go together
  return {
    ...(isLevelled && { text }),
    ...(!hasOwnSizes(text) && !isMeasured && { size: box.size, levels: box.levels }),
    ...(align === old?.align && align !== box.align && { align: box.align }),
    ...looksIn(box, el, old),
  }
}

/** All as the layout has it. */
const plainLook = (box: NewElement, { text }: NewElement): ElementPatch => {
  const { size, align, levels } = box
  // The layout of a file says where lines and their bullets stand on each level.
  const own = levels ? ['textAlign', 'room', 'bullet'] : ['textAlign']
  const plain = text && withoutStyles(withoutAttrs(text, own), 'color', 'fontFamily', 'fontSize')
  return { size, align, levels, text: plain, ...Object.fromEntries(LOOKS.map(look => [look, box[look]])) }
}

function withoutAttrs(node: RichText, names: readonly string[]): RichText {
  const attrs = Object.entries(node.attrs ?? {}).filter(([name]) => !names.includes(name))
  const content = node.content?.map(child => withoutAttrs(child, names))
  return { ...node, ...(node.attrs && { attrs: Object.fromEntries(attrs) }), ...(content && { content }) }
}

/** Texts of one role that are too many share its last box. */
function share<El extends NewElement>(box: NewElement, els: readonly El[]): [El, NewElement][] {
  const h = Math.round(box.h / els.length)
  return els.map((el, i) => [el, { ...box, y: box.y + i * h, h }])
}

const isAt = (box: Box, { x, y, w }: Box) => box.x === x && box.y === y && box.w === w

const isOver = (box: Box, { x, y, w, h }: Box) =>
  Math.abs(x + w / 2 - box.x - box.w / 2) < box.w / 2 && Math.abs(y + h / 2 - box.y - box.h / 2) < box.h / 2

/**
 * The box of a new layout for each text: the one where it stands, else one of its own role, else any but the title's.
 * Where there is none left, the last one is shared, or the text has none.
 */
function placesIn<El extends NewElement>(
  boxes: readonly NewElement[],
  texts: readonly El[],
  isSharing = true,
): Map<El, NewElement> {
  const free = [...boxes]
  const places = new Map<El, NewElement>()
  const place = (fits: (box: NewElement, el: El) => boolean) => {
    for (const el of texts) {
      const at = places.has(el) ? -1 : free.findIndex(box => fits(box, el))
      if (at >= 0) places.set(el, free.splice(at, 1)[0])
    }
  }
  place((box, el) => box.ph === el.ph && isAt(box, el))
  place((box, el) => box.ph === el.ph && isOver(box, el))
  place((box, el) => box.ph === el.ph)
  place((box, el) => box.ph !== 'title' && el.ph !== 'title')
  const left = texts.filter(el => !places.has(el) && el.ph !== 'title')
  const last = boxes.findLast(({ ph }) => ph !== 'title')
  const holder = [...places].find(([, box]) => box === last)?.[0]
  if (!isSharing || !last || !holder || !left.length) return places
  return new Map([...places, ...share(last, [holder, ...left])])
}

/** Whether it was made smaller for this stage is a matter of the box too. */
const placeOf = ({ ph, x, y, w, h, wide }: NewElement): ElementPatch => ({ ph, x, y, w, h, wide })

/** Texts move into the layout's boxes and take on their look; empty placeholders give way to its own. */
export function applyLayout(deck: Deck, slideId: string, layout: string, look = lookIn): void {
  const slide = deck.slide(slideId)
  if (!slide) return
  const { boxes, fileLayout } = settingOn(deck, layout, slide)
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
      const old = before.find(box => box.ph === el.ph)
      deck.updateEl(slideId, el.id, { ...placeOf(box), ...look(box, el, old) })
    }
    for (const box of boxes) if (!isThere(box)) deck.addEl(slideId, box)
    deck.setSlide(slideId, { layout, fileLayout })
  })
}

/** Bullets that its old layout gave a text are those of the new one. */
function withBullets(node: RichText, old: NewElement, box: NewElement, depth = -1): RichText {
  if (node.type !== 'paragraph') {
    const inside = depth + Number(LISTS.includes(node.type ?? ''))
    const content = node.content?.map(child => withBullets(child, old, box, inside))
    return { ...node, ...(content && { content }) }
  }
  const { bullet, ...attrs } = node.attrs ?? {}
  const hasIt = (level: number) => old.levels?.[level]?.bullet === bullet
  const level = !bullet || hasIt(depth) ? depth : (old.levels ?? []).findIndex((_level, i) => hasIt(i))
  const next = box.levels?.[level]?.bullet
  return depth < 0 || level < 0 ? node : { ...node, attrs: { ...attrs, ...(next && { bullet: next }) } }
}

const withBulletsIn = (box: NewElement, { text }: NewElement, old: NewElement): ElementPatch =>
  text ? { text: withBullets(text, old, box) } : {}

/**
 * For a slide from another design: what stands where its old layout had it, in `before`, goes where this deck has it, and
 * looks so. Nothing for all else.
 */
export function placedAnew<El extends NewElement>(
  deck: Deck,
  els: readonly El[],
  before: readonly NewElement[],
  boxes: readonly NewElement[],
): Map<El, El> {
  const places = new Map<El, NewElement>()
  for (const el of els) {
    const old = el.ph && before.find(box => box.ph === el.ph && isAt(box, el))
    if (old) places.set(el, old)
  }
  const isSame = (box: NewElement, old: NewElement) => isAt(box, old) && box.size === old.size
  return new Map(
    [...placesIn(inReadingOrder(boxes, deck), inReadingOrder([...places.keys()], deck), false)].flatMap(
      ([el, box]) => {
        const old = places.get(el)!
        const looking = { ...el, ...placeOf(box), ...lookIn(box, el, old) }
        return isSame(box, old) ? [] : [[el, { ...looking, ...withBulletsIn(box, looking, old) }]]
      },
    ),
  )
}

/** A text that its author moved keeps its place and size there, in the colours, the font and the bullets of this deck. */
export function dressedAnew<El extends NewElement>(
  el: El,
  before: readonly NewElement[],
  boxes: readonly NewElement[],
): El {
  const [old, box] = [before, boxes].map(each => each.find(({ ph }) => ph && ph === el.ph))
  return old && box ? { ...el, ...looksIn(box, el, old), ...withBulletsIn(box, el, old) } : el
}

/** The slide's own layout, also where texts were made to look otherwise. */
export const resetLayout = (deck: Deck, { id, layout }: SlideData): void =>
  deck.transact(() => {
    applyLayout(deck, id, layout, plainLook)
    deck.setSlide(id, { bg: null, backdrop: null })
  })
