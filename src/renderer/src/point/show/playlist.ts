// Which slides a show plays.

import type { DeckData, ShowSettings, SlideData } from '../model'

export interface StartWish {
  /** The id of a custom show. */
  custom?: string
  fromStart?: boolean
  presenterHere?: boolean
}

/** The slides from one number to another, in whichever order they were typed; without hidden ones. */
function slidesIn(slides: readonly SlideData[], { from, to }: NonNullable<ShowSettings['range']>): string[] {
  const named = slides.slice(Math.max(0, Math.min(from, to) - 1), Math.max(from, to))
  return named.filter(({ hidden }) => !hidden).map(({ id }) => id)
}

/**
 * The slides that a custom show or the show settings name; undefined where the deck plays as it stands. So it does when
 * none is left of those that the settings name.
 */
export function slideList(
  { slides, show = {}, customShows = [] }: Pick<DeckData, 'slides' | 'show' | 'customShows'>,
  start: number,
  { custom, fromStart }: StartWish,
): string[] | undefined {
  const named = (wanted?: string) => customShows.find(({ id }) => id === wanted)?.slides
  const isLeft = (id: string) => slides.some(slide => slide.id === id)
  if (custom) return named(custom)
  if (!fromStart && start > 0) return undefined
  const list = named(show.custom) ?? (show.range && slidesIn(slides, show.range))
  return list?.some(isLeft) ? list : undefined
}

/** The first slide that is not hidden; the very first where all are. */
export const beginningOf = (slides: readonly SlideData[]): number =>
  Math.max(
    0,
    slides.findIndex(({ hidden }) => !hidden),
  )

/**
 * The whole deck in playing order, and which of it plays: what the list names, or without one all but hidden slides.
 * The slide to start with plays even when it is hidden. The others come only when they are asked for; each stands after
 * the slide that it follows in the deck, so that the show goes on from there.
 */
export function playingOrder(slides: readonly SlideData[], start: number, slideIds?: readonly string[]) {
  const playing = slideIds
    ? slideIds.flatMap(id => slides.find(slide => slide.id === id) ?? [])
    : slides.filter(({ hidden }, i) => !hidden || i === start)
  const plays = new Set(playing)
  const order = [...playing]
  for (const [i, slide] of slides.entries())
    if (!plays.has(slide)) order.splice(order.indexOf(slides[i - 1]) + 1, 0, slide)
  const first = order.indexOf(slideIds ? playing[0] : slides[start])
  return { order, plays, first: first < 0 ? order.length : first }
}
