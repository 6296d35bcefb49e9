// A slide's animations as they play.

import { newId, type SlideAnimation, type SlideData } from './records'

export const LEGACY_EFFECT: Record<string, string> = {
  appear: 'appear',
  fade: 'fade',
  fly: 'flyIn',
  zoom: 'zoom',
  wipe: 'wipe',
}

/** Leaves out those whose element or trigger is gone. A slide without a list gets one from its elements. */
export function animsOf(slide: Pick<SlideData, 'els' | 'anims'>): SlideAnimation[] {
  if (slide.anims) {
    const ids = new Set(slide.els.map(el => el.id))
    return slide.anims.filter(({ el, trigger }) => ids.has(el) && (!trigger || ids.has(trigger)))
  }
  return slide.els
    .flatMap(({ id, anim }) => (anim ? [{ id, ...anim }] : []))
    .sort((a, b) => a.order - b.order)
    .map(({ id, effect }) => ({
      id: `a${id}`,
      el: id,
      type: 'entr',
      effect: Object.hasOwn(LEGACY_EFFECT, effect) ? LEGACY_EFFECT[effect] : 'fade',
      start: 'click',
      dur: 0.5,
      delay: 0,
    }))
}

/** Those that the copies of elements have. `renamed`: the elements' old ids and their new ones. */
export function animsOfCopies(
  anims: readonly SlideAnimation[],
  renamed: ReadonlyMap<string | undefined, string>,
): SlideAnimation[] {
  return anims.flatMap(({ trigger, ...anim }) => {
    const [el, startedBy] = [renamed.get(anim.el), renamed.get(trigger)]
    if (!el) return []
    const id = el === anim.el ? anim.id : newId()
    return [{ ...anim, id, el, ...(startedBy && { trigger: startedBy }) }]
  })
}
