// Playing one group of animations on a slide that is already drawn as the group leaves it.

import type { SlideAnimation, SlideElement } from '../model'
import { type AnimLook, after, looksAfter } from './animatedLook'
import { easingOf, keyframes, lookFrame, type Setting } from './keyframes'
import { type Move, nodesIn, type Playing, playMoves } from './moves'
import { type Animated, type AnimGroup, type TimedAnimation, timing } from './steps'

const SHORTEST_MS = 10

export interface GroupSetting {
  stageW: number
  filterOf: (el: SlideElement) => string | undefined
  wait?: number // seconds before the whole group
}

const hold = (frame: Keyframe, delay: number): Move => ({ frames: [frame, frame], delay, fill: 'forwards' })

/**
 * A later move overrides an earlier one. So where an element has several animations, none but the first
 * acts while it waits, and held frames give the element its look before them and between them.
 */
function elementMoves(
  el: SlideElement,
  timed: readonly TimedAnimation[],
  before: AnimLook,
  setting: Setting,
): Move[] {
  const several = timed.length > 1
  const moves = several ? [hold(lookFrame(before, setting), 0)] : []
  let look = before
  timed.forEach(({ anim, at }, index) => {
    const delay = at * 1000
    const duration = Math.max(SHORTEST_MS, anim.dur * 1000)
    const frames = keyframes(anim, el, look, setting)
    moves.push({ frames, delay, duration, easing: easingOf(anim), fill: index ? 'none' : 'backwards' })
    const was = lookFrame(look, setting)
    look = after(look, anim)
    const changed = Object.entries(lookFrame(look, setting)).filter(([name, value]) => was[name] !== value)
    if (several && changed.length) moves.push(hold(Object.fromEntries(changed), delay + duration))
  })
  return moves
}

/** What plays, by element. Those that are not drawn are passed over. */
export function playGroup(
  frame: Element,
  slide: Animated,
  group: AnimGroup,
  playedBefore: readonly SlideAnimation[],
  { stageW, filterOf, wait = 0 }: GroupSetting,
): Map<string, Playing> {
  const looks = looksAfter(slide, playedBefore)
  const nodes = nodesIn(frame)
  const timed = timing(group).map(({ anim, at, end }) => ({ anim, at: at + wait, end: end + wait }))
  const playing = new Map<string, Playing>()
  for (const id of new Set(group.map(({ el }) => el))) {
    const own = timed.filter(({ anim }) => anim.el === id)
    const el = slide.els.find(el => el.id === id)
    const node = nodes.get(id)
    if (!el || !node) continue
    const moves = elementMoves(el, own, looks.get(id) ?? {}, { stageW, ownFilter: filterOf(el) })
    playing.set(id, playMoves(moves.map(move => [node, move])))
  }
  return playing
}
