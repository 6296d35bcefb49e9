// Where a show stands, and where each request takes it.

import type { SlideData } from '../model'
import { type AnimGroup, sequence, timing, triggers } from '../motion'

export interface Plan {
  shown: readonly SlideData[]
  loops: boolean
  noAnimation: boolean
}

export interface Place {
  /** Among the shown slides; their count is the end screen. */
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

export const stepsLeft = ({ shown }: Plan, { position, step }: Place): number =>
  Math.max(0, stepsOf(shown[position]) - step)

export const hasStepsLeft = (plan: Plan, place: Place): boolean => stepsLeft(plan, place) > 0

/** How long the group plays that leads from one place to the next on the same slide, or into the slide. */
export function playedSeconds({ shown, noAnimation }: Plan, before: Place | null, place: Place): number {
  const slide = shown[place.position]
  if (!slide || noAnimation || (before ? place.step <= before.step : !place.entering)) return 0
  const group: AnimGroup = sequence(slide).groups[place.step - 1] ?? []
  return Math.max(0, ...timing(group).map(({ end }) => end))
}

export function goTo(plan: Plan, { visit }: Pick<Place, 'visit'>, target: number, entering = true): Place {
  const { shown, loops } = plan
  const position = target < shown.length ? Math.max(0, target) : loops ? 0 : shown.length
  const step = entering ? firstStep(plan, shown[position]) : stepsOf(shown[position])
  return { position, step, fired: [], entering, visit: visit + 1 }
}

/** Null: the show is over. */
export function next(plan: Plan, place: Place): Place | null {
  if (place.position >= plan.shown.length) return null
  return hasStepsLeft(plan, place)
    ? { ...place, step: place.step + 1 }
    : goTo(plan, place, place.position + 1)
}

export function previous(plan: Plan, place: Place): Place {
  const { position, step } = place
  if (step > firstStep(plan, plan.shown[position])) return { ...place, step: step - 1 }
  return position > 0 ? goTo(plan, place, position - 1, false) : place
}

/** Null where the element is no trigger. */
export function fire({ shown }: Plan, place: Place, id: string): Place | null {
  const slide = shown[place.position]
  return slide && triggers(slide).has(id) ? { ...place, fired: [...place.fired, id] } : null
}
