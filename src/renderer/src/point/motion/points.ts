// Points of a text that come one by one. While a slide plays, each stands in a box of its own over that of the others, so
// that every effect moves it like any element.

import type { RichText, SlideAnimation, SlideData, SlideElement } from '../model'
import type { AnimGroup } from './steps'

type Points = readonly number[]

const homes = new WeakMap<SlideElement, SlideElement>()
const known = new WeakMap<SlideData, SlideData>()

/** The element of the slide that a played one is part of. */
export const homeOf = (el: SlideElement): SlideElement => homes.get(el) ?? el

const targetOf = ({ el, points }: SlideAnimation): string => (points ? `${el} ${points.join('-')}` : el)

const retargeted = (anim: SlideAnimation): SlideAnimation =>
  anim.points ? { ...anim, el: targetOf(anim) } : anim

export const pointGroups = (groups?: readonly AnimGroup[]): readonly AnimGroup[] | undefined =>
  groups?.map(group => group.map(retargeted))

/** All paragraphs keep their places, and those that are not meant are not seen. */
function showing(text: RichText, isSeen: (paragraph: number) => boolean): RichText {
  let at = 0
  const visit = (node: RichText): RichText =>
    node.type === 'paragraph'
      ? { ...node, attrs: { ...node.attrs, unseen: !isSeen(at++) } }
      : { ...node, ...(node.content && { content: node.content.map(visit) }) }
  return visit(text)
}

/** `ink` is the colour of words on an element that names none. */
export function withPoints(slide: SlideData, ink: (el: SlideElement) => string | undefined): SlideData {
  if (!slide.anims?.some(({ points }) => points)) return slide
  const ready = known.get(slide)
  if (ready) return ready
  const ranges = new Map<string, Map<string, Points>>()
  for (const anim of slide.anims) {
    if (!anim.points) continue
    const own = ranges.get(anim.el) ?? new Map<string, Points>()
    ranges.set(anim.el, own.set(targetOf(anim), anim.points))
  }
  const els = slide.els.flatMap(el => {
    const own = ranges.get(el.id)
    const { text } = el
    if (!own || !text) return el
    const isIn =
      ([from, to]: Points) =>
      (at: number) =>
        at >= from && at <= to
    const rest = { ...el, text: showing(text, at => ![...own.values()].some(range => isIn(range)(at))) }
    const bare = {
      shadow: undefined,
      glow: undefined,
      line: undefined,
      fill: el.kind === 'shape' ? 'none' : undefined,
    }
    const points = Array.from(own, ([id, range]) => ({
      ...{ ...el, ...bare, id, color: el.color ?? ink(el) },
      text: showing(text, isIn(range)),
    }))
    for (const one of [rest, ...points]) homes.set(one, el)
    return [rest, ...points]
  })
  const played = { ...slide, els, anims: slide.anims.map(retargeted) }
  known.set(slide, played)
  return played
}
