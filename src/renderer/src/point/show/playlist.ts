// Which slides a show plays.

import type { DeckData, SlideData } from '../model'

export interface StartWish {
  /** The id of a custom show. */
  custom?: string
  fromStart?: boolean
  presenterHere?: boolean
}

/** The slides that a custom show or the show settings name; undefined where the deck plays as it stands. */
export function slideList(
  { slides, show = {}, customShows = [] }: Pick<DeckData, 'slides' | 'show' | 'customShows'>,
  start: number,
  { custom, fromStart }: StartWish,
): string[] | undefined {
  const named = (wanted?: string) => customShows.find(({ id }) => id === wanted)?.slides
  if (custom) return named(custom)
  if (!fromStart && start > 0) return undefined
  const range = show.range && slides.slice(Math.max(0, show.range.from - 1), show.range.to)
  return named(show.custom) ?? range?.filter(({ hidden }) => !hidden).map(({ id }) => id)
}

/** The first slide that is not hidden; the very first where all are. */
export const beginningOf = (slides: readonly SlideData[]): number =>
  Math.max(
    0,
    slides.findIndex(({ hidden }) => !hidden),
  )

/** Without a list, the slide to start with plays even when it is hidden. */
export function shownSlides(slides: readonly SlideData[], start: number, slideIds?: readonly string[]) {
  if (slideIds)
    return { shown: slideIds.flatMap(id => slides.find(slide => slide.id === id) ?? []), first: 0 }
  const shown = slides.filter(({ hidden }, i) => !hidden || i === start)
  return { shown, first: Math.max(0, shown.indexOf(slides[start])) }
}
