// Taking from a slide what a rehearsal or a recording left on it.

import type { Deck, SlideData } from '../../model'

/**
 * A clearing changes the deck directly and opens no transaction; the caller wraps it in one.
 */
export type Clearing = (deck: Deck, slide: SlideData) => void

export const recordedCameras = ({ els }: SlideData) => els.filter(({ kind, src }) => kind === 'camera' && src)

/**
 * Removes only the automatic advance. A transition of kind 'none' with no sound and with clicks
 * still allowed has nothing left to say, so it becomes `null`; `{ kind: 'none', dur: 0, after: 4
 * }` goes entirely, while one with `click: false` is kept without `after`.
 */
export const dropTiming: Clearing = (deck, { id, transition }) => {
  if (transition?.after === undefined) return
  const { after: _after, ...rest } = transition
  const doesNothing = rest.kind === 'none' && !rest.sound && rest.click !== false
  deck.setSlide(id, { transition: doesNothing ? null : rest })
}

export const dropNarration: Clearing = (deck, { id }) => deck.setSlide(id, { narration: null })

/**
 * The camera element stays in place on the slide; only its recorded source is taken away.
 */
export const dropCameos: Clearing = (deck, slide) => {
  for (const { id } of recordedCameras(slide)) deck.updateEl(slide.id, id, { src: undefined })
}
