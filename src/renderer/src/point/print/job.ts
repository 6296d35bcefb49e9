// What one print holds.

import { type Deck, type HandoutSettings, type SlideData, STAGE_H } from '../model'
import { type PageSize, pageSize, printedWidth } from './pages'

export type PrintLayout = 'slides' | 'notes' | 'outline' | 'handouts'

export interface PrintJob {
  layout: PrintLayout
  perPage: HandoutSettings['perPage']
  color: 'color' | 'gray' | 'bw'
  hidden: boolean // hidden slides are printed too
  frame: boolean
}

/**
 * Keeps the number with the slide, so leaving out hidden ones does not renumber the rest.
 */
export interface NumberedSlide {
  slide: SlideData
  number: number // its place in the deck, from 1
}

export const defaultJob = ({ perPage }: HandoutSettings): PrintJob => ({
  layout: 'slides',
  perPage,
  color: 'color',
  hidden: false,
  frame: false,
})

/**
 * Numbered before the filter: with the second of three slides hidden, the others print as 1 and 3.
 */
export const printedSlides = (slides: readonly SlideData[], { hidden }: PrintJob): NumberedSlide[] =>
  slides.map((slide, i) => ({ slide, number: i + 1 })).filter(({ slide }) => hidden || !slide.hidden)

/**
 * Slides get a page of their own proportions. Notes and handouts follow the deck's settings, and
 * the outline is always upright, 720 × 960.
 */
export function paperOf(layout: PrintLayout, deck: Deck): PageSize {
  if (layout === 'slides') return { w: deck.stageW, h: STAGE_H }
  const landscape = { notes: deck.notesMaster.landscape, handouts: deck.handout.landscape, outline: false }[
    layout
  ]
  return pageSize(printedWidth(landscape), landscape)
}
