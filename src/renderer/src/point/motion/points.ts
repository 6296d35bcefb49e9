// Points of a text that come one by one. While a slide plays, each stands in a box of its own over that of the others, so
// that every effect moves it like any element.

import { linesOf, type RichText, type SlideAnimation, type SlideData, type SlideElement } from '../model'
import type { AnimGroup } from './steps'

type Points = readonly number[]

const homes = new WeakMap<SlideElement, SlideElement>()
const known = new WeakMap<SlideData, SlideData>()

/** The element of the slide that a played one is part of. */
export const homeOf = (el: SlideElement): SlideElement => homes.get(el) ?? el

const targetOf = ({ el, points }: SlideAnimation): string => (points ? `${el} ${points.join('-')}` : el)

/** The words that an animation moves; nothing for one that moves the whole element. */
export const pointWords = ({ points }: SlideAnimation, el?: SlideElement): string =>
  points
    ? linesOf(el?.text)
        .slice(points[0], points[1] + 1)
        .join(' ')
        .trim()
    : ''

/** Another element's animations for this one: for each of its own points, or as a whole where it has none. */
export function forPointsOf({ text }: SlideElement, anims: readonly SlideAnimation[]): SlideAnimation[] {
  const count = linesOf(text).length
  const last = Math.max(...anims.map(({ points }) => points?.[1] ?? 0))
  const isFirst = ({ effect }: SlideAnimation, i: number) =>
    anims.findIndex(each => each.points && each.effect === effect) === i
  return anims.flatMap((anim, i) => {
    const { points, ...whole } = anim
    if (!points) return anim
    if (!count) return isFirst(anim, i) ? whole : []
    const [from, to] = points
    if (from >= count) return []
    const further = to === last ? Array.from({ length: count - 1 - last }, (_, n) => last + 1 + n) : []
    return [
      { ...anim, points: [from, Math.min(to, count - 1)] },
      ...further.map(at => ({ ...anim, start: 'click' as const, points: [at, at] })),
    ]
  })
}

/** The points of each text that have boxes of their own, by the name of that box. */
function pointsIn({ anims = [] }: SlideData): Map<string, Map<string, Points>> {
  const found = new Map<string, Map<string, Points>>()
  for (const anim of anims) {
    if (!anim.points) continue
    const own = found.get(anim.el) ?? new Map<string, Points>()
    found.set(anim.el, own.set(targetOf(anim), anim.points))
  }
  return found
}

/** What moves the whole element takes its points along. One that comes in by itself does not come with its element. */
function retargeted(anims: readonly SlideAnimation[], slide: SlideData): SlideAnimation[] {
  const ranges = pointsIn(slide)
  const entering = new Set(
    slide.anims?.flatMap(anim => (anim.points && anim.type === 'entr' ? targetOf(anim) : [])),
  )
  return anims.flatMap(anim => {
    if (anim.points) return { ...anim, el: targetOf(anim) }
    const points = [...(ranges.get(anim.el)?.keys() ?? [])]
    const along = anim.type === 'entr' ? points.filter(el => !entering.has(el)) : points
    return [anim, ...along.map(el => ({ ...anim, el, start: 'with' as const }))]
  })
}

export function pointGroups(
  slide: SlideData,
  groups?: readonly AnimGroup[],
): readonly AnimGroup[] | undefined {
  return groups?.map(group => retargeted(group, slide))
}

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
  const ranges = pointsIn(slide)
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
  const played = { ...slide, els, anims: retargeted(slide.anims, slide) }
  known.set(slide, played)
  return played
}
