// The comments of slides.

import type { Deck, SlideComment, SlideData } from '../model'

/** A list that stays as it was is not written, and one left empty is removed. */
export function changeComments(
  deck: Deck,
  slideId: string,
  change: (comments: readonly SlideComment[]) => SlideComment[],
): void {
  deck.transact(() => {
    const before = deck.slide(slideId)?.comments ?? []
    const after = change(before)
    if (after.length === before.length && after.every((comment, i) => comment === before[i])) return
    deck.setSlide(slideId, { comments: after.length ? after : null })
  })
}

/** The nearest slide with comments after the one at `from`, or before it: round the ends, and that one last. */
export function commentedSlide(
  slides: readonly SlideData[],
  from: number,
  dir: 1 | -1,
): SlideData | undefined {
  return slides
    .map((_, i) => slides.at((from + dir * (i + 1)) % slides.length))
    .find(slide => slide?.comments?.length)
}
