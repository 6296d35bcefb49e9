// When a slide's animations play: click steps, triggers and the times inside a group.

import { animsOf, type SlideAnimation, type SlideData } from '../model'

export type Animated = Pick<SlideData, 'els' | 'anims'>
export type AnimGroup = readonly SlideAnimation[]

export interface TimedAnimation {
  anim: SlideAnimation
  at: number // seconds from the start of its group
  end: number
}

export function clickGroups(anims: readonly SlideAnimation[]): SlideAnimation[][] {
  const groups: SlideAnimation[][] = []
  for (const anim of anims) {
    if (anim.start === 'click' || !groups.length) groups.push([anim])
    else groups[groups.length - 1].push(anim)
  }
  return groups
}

/** With `auto` the first group plays by itself as the slide comes in. */
export function sequence(slide: Animated): { groups: SlideAnimation[][]; auto: boolean } {
  const main = animsOf(slide).filter(({ trigger }) => !trigger)
  return { groups: clickGroups(main), auto: main.length > 0 && main[0].start !== 'click' }
}

/** What a click on each element plays. */
export function triggers(slide: Animated): Map<string, SlideAnimation[]> {
  const found = new Map<string, SlideAnimation[]>()
  for (const anim of animsOf(slide)) {
    if (anim.trigger) found.set(anim.trigger, [...(found.get(anim.trigger) ?? []), anim])
  }
  return found
}

export function timing(group: AnimGroup): TimedAnimation[] {
  const timed: TimedAnimation[] = []
  for (const anim of group) {
    const last = timed.at(-1)
    const base = last ? { click: 0, with: last.at - last.anim.delay, after: last.end }[anim.start] : 0
    const at = base + anim.delay
    timed.push({ anim, at, end: at + anim.dur })
  }
  return timed
}

/** The clicks at which each element is animated; 0 is the group that plays by itself. */
export function stepNumbers(slide: Animated): Map<string, number[]> {
  const { groups, auto } = sequence(slide)
  const numbers = new Map<string, number[]>()
  groups.forEach((group, index) => {
    for (const el of new Set(group.map(anim => anim.el))) {
      numbers.set(el, [...(numbers.get(el) ?? []), auto ? index : index + 1])
    }
  })
  return numbers
}

/** The animations of the first `step` groups, then those of the triggers that were clicked. */
export function playedAt(
  slide: Animated,
  step: number,
  fired: readonly string[] = [],
  groups: readonly AnimGroup[] = sequence(slide).groups,
): SlideAnimation[] {
  const triggered = triggers(slide)
  return [...groups.slice(0, step).flat(), ...fired.flatMap(id => triggered.get(id) ?? [])]
}
