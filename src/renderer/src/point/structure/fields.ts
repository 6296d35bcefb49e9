// The boxes along the bottom of a slide: date, footer and slide number. Either the slides have one or their master shows it.

import { inked, onGround } from '../designs'
import {
  type Box,
  type Deck,
  type ElementPatch,
  type FieldKind,
  groundOf,
  MASTER_ID,
  type NewElement,
  plainText,
  retyped,
  type SlideData,
  type SlideHeaderFooter,
  STAGE_H,
  slideGround,
  textOf,
} from '../model'

type Laid = Pick<SlideData, 'layout' | 'fileLayout'>

const TOP = STAGE_H - 56

const PLACES: Record<FieldKind, (stageW: number) => Pick<NewElement, 'x' | 'w' | 'align'>> = {
  date: () => ({ x: 60, w: 300, align: 'left' }),
  footer: stageW => ({ x: stageW / 2 - 240, w: 480, align: 'center' }),
  slidenum: stageW => ({ x: stageW - 220, w: 160, align: 'right' }),
}

/** It has no colour of its own, so it takes the text colour of whichever theme the deck has later. */
export function fieldBox(field: FieldKind, stageW: number): NewElement {
  return { kind: 'text', field, y: TOP, h: 40, size: 12, valign: 'middle', ...PLACES[field](stageW) }
}

function fieldEls(settings: SlideHeaderFooter, layout: string, stageW: number): NewElement[] {
  const { date, dateFormat = 'medium', dateText = '', footer, number, notOnTitle } = settings
  if (notOnTitle && layout === 'title') return []
  const els: NewElement[] = []
  if (date) {
    els.push({
      ...fieldBox('date', stageW),
      ...(date === 'auto' ? { fmt: dateFormat } : { text: textOf([dateText]) }),
    })
  }
  if (footer?.trim()) els.push({ ...fieldBox('footer', stageW), text: textOf([footer]) })
  if (number) els.push(fieldBox('slidenum', stageW))
  return els
}

const isAtEdge = ({ y, h }: Box) => Math.abs(y + h / 2 - STAGE_H / 2) > STAGE_H / 3

/**
 * In a deck whose header and footer were never set here, as in an opened file: what at least half of the slides of the
 * same layout have, as it is on the nearest, the slides before it first. Without such slides, of all but title slides; a
 * title slide takes after the other ones, whatever their layout in the file.
 */
export function fieldsBeside(
  slides: readonly SlideData[],
  at: number,
  { layout, fileLayout }: Laid,
  seen: (field: NewElement, on: SlideData) => NewElement = field => field,
): NewElement[] {
  const nearest = [...slides.slice(0, at).reverse(), ...slides.slice(at)]
  const alike = nearest.filter(slide => slide.layout === layout && slide.fileLayout === fileLayout)
  const others = nearest.filter(slide => (slide.layout === 'title') === (layout === 'title'))
  const peers = alike.length ? alike : others
  const fields = peers.flatMap(on => on.els.flatMap(el => (el.field && isAtEdge(el) ? { el, on } : [])))
  // A footer with other words, such as the source of one slide's figures, is another one.
  const words = fields.map(({ el }) => `${el.field} ${plainText(el.text)}`)
  const counts = new Map<string, number>()
  for (const each of words) counts.set(each, (counts.get(each) ?? 0) + 1)
  const usual = fields.filter((_field, i) => 2 * counts.get(words[i])! >= peers.length)
  return usual
    .filter(({ el }, i) => usual.findIndex(each => each.el.field === el.field) === i)
    .map(({ el: { id: _id, z: _z, ...field }, on }) => seen(field, on))
}

/** On every slide, until a box of that kind is set for the slides themselves. */
const shownByMaster = (deck: Deck) => deck.master()?.els.filter(el => el.field && isAtEdge(el)) ?? []

/** Without what the master shows there already. */
export function besideMaster(deck: Deck, els: readonly NewElement[], hideMaster?: boolean): NewElement[] {
  const shown = hideMaster ? [] : shownByMaster(deck)
  return els.filter(el => !el.field || !isAtEdge(el) || !shown.some(({ field }) => field === el.field))
}

const overlap = (a: Box, b: Box) => a.x < b.x + b.w && b.x < a.x + a.w && a.y < b.y + b.h && b.y < a.y + a.h

const SETTINGS = { date: 'date', footer: 'footer', slidenum: 'number' } as const

/**
 * For the master to show: the box that most slides have. They lose it, and footers with other words, such as the source of
 * one slide's figures, stand above it.
 */
export function fieldForMaster(deck: Deck, kind: FieldKind): NewElement {
  const slides = deck.all()
  const usual = fieldsBeside(slides, 0, { layout: '' }).find(({ field }) => field === kind)
  const box = usual ?? fieldBox(kind, deck.stageW)
  deck.transact(() => {
    const { [SETTINGS[kind]]: _set, ...others } = deck.headerFooter
    deck.setHeaderFooter(others)
    for (const { id, els, hideMaster } of slides) {
      const own = els.filter(el => !hideMaster && el.field === kind && isAtEdge(el))
      const isOther = ({ text }: NewElement) =>
        kind === 'footer' && plainText(text) !== plainText(usual?.text)
      for (const el of own.filter(isOther))
        if (overlap(el, box)) deck.updateEl(id, el.id, { y: box.y - el.h })
      const gone = own.filter(el => !isOther(el)).map(el => el.id)
      if (gone.length) deck.removeEls(id, gone)
    }
  })
  return box
}

/** Slides that have none of their own get what the master shows. */
function takeFromMaster(deck: Deck): void {
  const shown = shownByMaster(deck)
  for (const slide of shown.length ? deck.all() : [])
    for (const { id: _id, z: _z, ...el } of slide.hideMaster ? [] : shown)
      if (!fieldOn(slide, el.field)) deck.addEl(slide.id, el)
  const ids = shown.map(({ id }) => id)
  if (ids.length) deck.removeEls(MASTER_ID, ids)
}

const fieldOn = ({ els }: SlideData, field?: FieldKind) => els.find(el => el.field === field && isAtEdge(el))

/** A box as it is, with the words of another. */
function reworded(box: NewElement, { field, fmt, text }: NewElement): ElementPatch {
  const [old, words] = [plainText(box.text), plainText(text)]
  if (field === 'slidenum' || (fmt === box.fmt && (fmt || old === words))) return {}
  return { fmt, text: old && words ? retyped(box.text, old, words) : text }
}

/** A box from another slide, in a colour that is seen on this one: it may be on a darker master. */
function seenOn(deck: Deck, el: NewElement, slide: Laid, from: SlideData): NewElement {
  const { drawnTheme, backings } = deck
  const [here, there] = [slide, from].map(each => {
    const { bg: color = drawnTheme.bg } = slideGround(each, backings) // also of one that runs into another
    return { ...groundOf(each, drawnTheme, backings), color }
  })
  return inked(onGround([el], here, there), slide, drawnTheme, backings)[0]
}

/**
 * The box as a slide at that place of the deck has it. Where the slides beside it have such a box, there the design has
 * room for it, and its colour is seen. Null where none has one.
 */
function asBeside(deck: Deck, el: NewElement, slide: Laid, at: number): NewElement | null {
  const slides = deck.all()
  const nearest = [...slides.slice(0, at).reverse(), ...slides.slice(at)]
  const alike = nearest.filter(({ fileLayout }) => fileLayout === slide.fileLayout)
  const peer = [...alike, ...nearest].find(each => fieldOn(each, el.field))
  if (!peer) return null
  const { id: _id, z: _z, ...box } = fieldOn(peer, el.field)!
  return seenOn(deck, { ...box, ...reworded(box, el) }, slide, peer)
}

/** Above the words that the design, or one of the boxes beside it, has in its place, as far as there is room at the edge. */
function clearOfWords(
  deck: Deck,
  el: NewElement,
  slide: Laid,
  beside: readonly NewElement[] = [],
): NewElement {
  const shown = deck.backings.get(slide.fileLayout)?.els.filter(other => plainText(other.text).trim()) ?? []
  const under = [...shown, ...beside].filter(other => isAtEdge(other) && overlap(other, el))
  const raised = { ...el, y: Math.min(...under.map(other => other.y)) - el.h, color: undefined }
  const hasRoom = under.length > 0 && raised.y >= 0 && isAtEdge(raised)
  return hasRoom ? inked([raised], slide, deck.drawnTheme, deck.backings)[0] : el
}

/** In one line with a box that stands at the edge already, and in its look. */
const inLineWith = (beside: NewElement, el: NewElement): NewElement => {
  const { y, h, size, color, valign, spacing } = beside
  return { ...el, ...reworded(beside, el), y, h, size, color, valign, spacing }
}

/** What these settings give a slide at that place of the deck. */
export function fieldsFor(deck: Deck, settings: SlideHeaderFooter, slide: Laid, at: number): NewElement[] {
  const usual = fieldEls(settings, slide.layout, deck.stageW)
  const placed = usual.map(el => asBeside(deck, el, slide, at))
  const beside = placed.filter(el => el !== null)
  // Not with a number: it may be white on a badge of its own, or large in a corner.
  const line = beside.find(({ field }) => field !== 'slidenum')
  return usual.map((el, i) => {
    const [here] = inked([el], slide, deck.drawnTheme, deck.backings)
    return placed[i] ?? clearOfWords(deck, line ? inLineWith(line, here) : here, slide, beside)
  })
}

/** What a new slide has: the header and footer that all slides have. */
export function newFields(deck: Deck, slide: Laid, at: number): NewElement[] {
  const { headerFooter } = deck
  const seen = (field: NewElement, on: SlideData) => seenOn(deck, field, slide, on)
  if (!Object.keys(headerFooter).length) return besideMaster(deck, fieldsBeside(deck.all(), at, slide, seen))
  return headerFooter.all ? besideMaster(deck, fieldsFor(deck, headerFooter, slide, at)) : []
}

/** The number, the date and the footer of a slide from elsewhere go where this deck has them. */
export const settledFields = (
  deck: Deck,
  els: readonly NewElement[],
  slide: Laid,
  at: number,
): NewElement[] =>
  els.map(el =>
    el.field && isAtEdge(el) ? (asBeside(deck, el, slide, at) ?? clearOfWords(deck, el, slide)) : el,
  )

function settingsOf(fields: readonly NewElement[]): SlideHeaderFooter {
  const [date, footer, number] = (['date', 'footer', 'slidenum'] as const).map(field =>
    fields.find(el => el.field === field),
  )
  return {
    ...(date && (date.fmt ? { date: 'auto', dateFormat: date.fmt } : { date: 'fixed' })),
    ...(date && !date.fmt && { dateText: plainText(date.text) }),
    ...(footer && { footer: plainText(footer.text) }),
    ...(number && { number: true }),
  }
}

/** What the slide has. One that was given nothing shows what was set for others, in an opened file what those have. */
export function headerFooterOf(deck: Deck, slide: SlideData | null): SlideHeaderFooter {
  const { headerFooter } = deck
  const onMaster = settingsOf(shownByMaster(deck))
  const own = slide?.els.filter(el => el.field && isAtEdge(el)) ?? []
  if (Object.keys(headerFooter).length) {
    const { notOnTitle, all } = headerFooter
    const wasGiven = own.length > 0 || (all && slide && !(notOnTitle && slide.layout === 'title'))
    return { ...onMaster, ...(wasGiven ? { ...settingsOf(own), notOnTitle } : headerFooter) }
  }
  const slides = deck.all()
  const usual = fieldsBeside(slides, slides.findIndex(({ id }) => id === slide?.id) + 1, { layout: '' })
  const titles = slides.filter(({ layout }) => layout === 'title')
  const spares = usual.length > 0 && titles.length > 0 && !titles.some(({ els }) => els.some(el => el.field))
  return { ...onMaster, ...settingsOf(own.length ? own : usual), ...(spares && { notOnTitle: true }) }
}

/** To one slide, or without one to all, and then to new slides too. A box that a slide has already stays in its place. */
export function applyHeaderFooter(deck: Deck, settings: SlideHeaderFooter, slideId?: string): void {
  deck.transact(() => {
    takeFromMaster(deck)
    const ids = deck.ids()
    const others = deck.all().filter(({ id }) => id !== slideId)
    // What one slide gets leaves the others as they are, and new ones take after those.
    const isAlone = !!slideId && others.some(({ els }) => els.some(el => el.field && isAtEdge(el)))
    if (!isAlone) deck.setHeaderFooter({ ...settings, all: slideId ? undefined : true })
    const given = (slideId ? [slideId] : ids).flatMap(id => {
      const slide = deck.slide(id)
      return slide ? [{ slide, fields: fieldsFor(deck, settings, slide, ids.indexOf(id)) }] : []
    })
    for (const { slide, fields } of given) {
      const kept = fields.map(({ field }) => fieldOn(slide, field)?.id)
      deck.removeEls(
        slide.id,
        slide.els.flatMap(el => (el.field && isAtEdge(el) && !kept.includes(el.id) ? [el.id] : [])),
      )
      for (const [i, field] of fields.entries()) {
        const own = fieldOn(slide, field.field)
        if (!own) deck.addEl(slide.id, field)
        else deck.updateEl(slide.id, own.id, reworded(own, fieldEls(settings, slide.layout, deck.stageW)[i]))
      }
    }
  })
}
