// The boxes along the bottom of a slide: date, footer and slide number.

import {
  type Box,
  type Deck,
  type FieldKind,
  type NewElement,
  plainText,
  type SlideData,
  type SlideHeaderFooter,
  STAGE_H,
  textOf,
} from '../model'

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

export function fieldEls(settings: SlideHeaderFooter, layout: string, stageW: number): NewElement[] {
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
 * same layout have, as it is on the nearest, the slides before it first. Without such slides, of all but title slides.
 */
export function fieldsBeside(
  slides: readonly SlideData[],
  at: number,
  { layout, fileLayout }: Pick<SlideData, 'layout' | 'fileLayout'>,
): NewElement[] {
  const nearest = [...slides.slice(0, at).reverse(), ...slides.slice(at)]
  const alike = nearest.filter(slide => slide.layout === layout && slide.fileLayout === fileLayout)
  const others = layout === 'title' ? [] : nearest.filter(slide => slide.layout !== 'title')
  const peers = alike.length ? alike : others
  const fields = peers.flatMap(({ els }) => els.filter(el => el.field && isAtEdge(el)))
  // A footer with other words, such as the source of one slide's figures, is another one.
  const words = fields.map(({ field, text }) => `${field} ${plainText(text)}`)
  const counts = new Map<string, number>()
  for (const each of words) counts.set(each, (counts.get(each) ?? 0) + 1)
  const usual = fields.filter((_field, i) => 2 * counts.get(words[i])! >= peers.length)
  return usual
    .filter(({ field }, i) => usual.findIndex(each => each.field === field) === i)
    .map(({ id: _id, z: _z, ...field }) => field)
}

/** To one slide, or without one to all, and then to new slides too. */
export function applyHeaderFooter(deck: Deck, settings: SlideHeaderFooter, slideId?: string): void {
  deck.transact(() => {
    deck.setHeaderFooter({ ...settings, all: slideId ? undefined : true })
    for (const id of slideId ? [slideId] : deck.ids()) {
      const slide = deck.slide(id)
      if (!slide) continue
      deck.removeEls(
        id,
        slide.els.flatMap(el => (el.field ? [el.id] : [])),
      )
      for (const el of fieldEls(settings, slide.layout, deck.stageW)) deck.addEl(id, el)
    }
  })
}
