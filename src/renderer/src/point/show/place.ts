// Where a show stands, and where each request takes it.

import type { SlideData } from '../model'
import { type AnimGroup, sequence, timing, triggers } from '../motion'

export interface Plan {
  order: readonly SlideData[]
  /** The others are passed over, and come only when they are asked for. */
  plays: ReadonlySet<SlideData>
  loops: boolean
  noAnimation: boolean
}

export interface Place {
  /** In the order; its length is the end screen. */
  position: number
  /** The click groups that count as played. */
  step: number
  /** The triggers that were clicked on this slide, in order. */
  fired: readonly string[]
  /** It came in forwards: its transition and a first group that needs no click play. */
  entering: boolean
  /** Counts every going to a slide, also to the one that is shown. */
  visit: number
}

const stepsOf = (slide?: SlideData): number => (slide ? sequence(slide).groups.length : 0)

function firstStep({ noAnimation }: Plan, slide?: SlideData): number {
  if (!slide) return 0
  if (noAnimation) return stepsOf(slide)
  return sequence(slide).auto ? 1 : 0
}

export const stepsLeft = ({ order }: Plan, { position, step }: Place): number =>
  Math.max(0, stepsOf(order[position]) - step)

export const hasStepsLeft = (plan: Plan, place: Place): boolean => stepsLeft(plan, place) > 0

/** How long the group plays that leads from one place to the next on the same slide, or into the slide. */
export function playedSeconds({ order, noAnimation }: Plan, before: Place | null, place: Place): number {
  const slide = order[place.position]
  if (!slide || noAnimation || (before ? place.step <= before.step : !place.entering)) return 0
  const group: AnimGroup = sequence(slide).groups[place.step - 1] ?? []
  return Math.max(0, ...timing(group).map(({ end }) => end))
}

/** The first position from this one on whose slide plays; the end screen where none is left. */
export function playingFrom({ order, plays }: Plan, position: number): number {
  const found = order.findIndex((slide, i) => i >= position && plays.has(slide))
  return found < 0 ? order.length : found
}

/** The last position before this one whose slide plays; -1 where there is none. */
export const playingBefore = ({ order, plays }: Plan, position: number): number =>
  order.findLastIndex((slide, i) => i < position && plays.has(slide))

export function goTo(plan: Plan, { visit }: Pick<Place, 'visit'>, target: number, entering = true): Place {
  const { order, loops } = plan
  const position = target >= order.length && loops ? playingFrom(plan, 0) : target
  const step = entering ? firstStep(plan, order[position]) : stepsOf(order[position])
  return { position, step, fired: [], entering, visit: visit + 1 }
}

/** To a slide as it stood when it was left. */
export const returnTo = ({ visit }: Place, left: Place): Place => ({
  ...left,
  entering: false,
  visit: visit + 1,
})

/** Null: the show is over. */
export function next(plan: Plan, place: Place): Place | null {
  if (place.position >= plan.order.length) return null
  return hasStepsLeft(plan, place)
    ? { ...place, step: place.step + 1 }
    : goTo(plan, place, playingFrom(plan, place.position + 1))
}

export function previous(plan: Plan, place: Place): Place {
  const { position, step } = place
  if (step > firstStep(plan, plan.order[position])) return { ...place, step: step - 1 }
  const before = playingBefore(plan, position)
  return before < 0 ? place : goTo(plan, place, before, false)
}

/** Null where the element is no trigger. */
export function fire({ order }: Plan, place: Place, id: string): Place | null {
  const slide = order[place.position]
  return slide && triggers(slide).has(id) ? { ...place, fired: [...place.fired, id] } : null
}
