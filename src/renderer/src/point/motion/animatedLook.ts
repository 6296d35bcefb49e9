// What the animations played so far have done to the elements of a slide.

import { animsOf, type SlideAnimation } from '../model'
import { growthOf, optionOf } from './effects'
import type { Animated } from './steps'

/**
 * A field that is absent means the element is untouched in that respect, so an empty object is a
 * valid look. The defaults are filled in where a look is read: by lookStyle for the still slide
 * and by keyframes for the moving one.
 */
export interface AnimLook {
  hidden?: boolean
  opacity?: number
  tx?: number // stage px
  ty?: number
  scale?: number
  rotate?: number // degrees, on top of the element's own
  filter?: string
}
export type Looks = ReadonlyMap<string, AnimLook>

export interface LookStyle {
  opacity?: number
  pointerEvents?: 'none'
  translate?: string
  scale?: string
  rotate?: string
  filter?: string
}

const PATH_LENGTH = 200
/**
 * Stage y grows downwards, so up is negative. Down has no entry because pathEnd falls back to it.
 */
const WAYS = new Map([
  ['up', { x: 0, y: -PATH_LENGTH }],
  ['left', { x: -PATH_LENGTH, y: 0 }],
  ['right', { x: PATH_LENGTH, y: 0 }],
])
/**
 * A spin option that is not listed counts as one full turn, 360 degrees.
 */
const SPINS = new Map([
  ['ccw', -360],
  ['half', 180],
])

/** The emphases that leave something behind. */
const LASTING = new Map<string, (look: AnimLook, option: string) => AnimLook>([
  ['growShrink', ({ scale = 1 }, option) => ({ scale: (scale * growthOf(option)) / 100 })],
  ['spin', ({ rotate = 0 }, option) => ({ rotate: rotate + (SPINS.get(option) ?? 360) })],
  ['transparency', (_, option) => ({ opacity: 1 - (Number(option) || 50) / 100 })],
  ['desaturate', () => ({ filter: 'grayscale(1)' })],
  ['darken', () => ({ filter: 'brightness(0.6)' })],
  ['lighten', () => ({ filter: 'brightness(1.45)' })],
])

/**
 * The end is relative to where the path starts. A loop comes back to its start, and 'turns' splits
 * its option into two parts, so 'up-left' gives x -200 and y -200.
 */
export function pathEnd(anim: Pick<SlideAnimation, 'effect' | 'opt'>): { x: number; y: number } {
  const option = optionOf(anim)
  if (anim.effect === 'loop') return { x: 0, y: 0 }
  if (anim.effect !== 'turns') return WAYS.get(option) ?? { x: 0, y: PATH_LENGTH }
  const [vertical, horizontal] = option.split('-')
  return {
    x: horizontal === 'left' ? -PATH_LENGTH : PATH_LENGTH,
    y: vertical === 'up' ? -PATH_LENGTH : PATH_LENGTH,
  }
}

/**
 * Returns a new look and leaves the given one as it was, so a caller can still compare the two.
 */
export function after(look: AnimLook, anim: SlideAnimation): AnimLook {
  if (anim.type === 'entr' || anim.type === 'exit') return { ...look, hidden: anim.type === 'exit' }
  // An emphasis without an entry in LASTING, such as 'pulse', spreads undefined here, which adds
  // nothing.
  if (anim.type === 'emph') return { ...look, ...LASTING.get(anim.effect)?.(look, optionOf(anim)) }
  // The points of a way count from the element's own place, so its last pair replaces the earlier
  // shift. The built-in paths below start where the element stands and add to it.
  if (anim.way) return { ...look, tx: anim.way.at(-2), ty: anim.way.at(-1) }
  const { x, y } = pathEnd(anim)
  return { ...look, tx: (look.tx ?? 0) + x, ty: (look.ty ?? 0) + y }
}

/** An element whose first animation is an entrance waits for it unseen. */
export function startLooks(slide: Animated): Map<string, AnimLook> {
  const looks = new Map<string, AnimLook>()
  for (const { el, type } of animsOf(slide)) {
    // Only the first animation of an element decides. An entrance that follows another animation
    // does not hide it from the start.
    if (!looks.has(el)) looks.set(el, type === 'entr' ? { hidden: true } : {})
  }
  return looks
}

export function looksAfter(slide: Animated, played: readonly SlideAnimation[]): Map<string, AnimLook> {
  const looks = startLooks(slide)
  // Order and repetition matter: growing by 150 percent twice gives a scale of 1.5 and then 2.25.
  for (const anim of played) looks.set(anim.el, after(looks.get(anim.el) ?? {}, anim))
  return looks
}

export function lookStyle(look?: AnimLook): LookStyle | undefined {
  const { hidden, opacity, tx = 0, ty = 0, scale = 1, rotate, filter } = look ?? {}
  const style: LookStyle = {}
  // Hidden wins over any opacity, and an element that cannot be seen must not catch clicks either.
  if (hidden) Object.assign(style, { opacity: 0, pointerEvents: 'none' })
  else if (opacity !== undefined) style.opacity = opacity
  if (tx || ty) style.translate = `${tx}px ${ty}px`
  if (scale !== 1) style.scale = String(scale)
  if (rotate) style.rotate = `${rotate}deg`
  if (filter) style.filter = filter
  // With nothing to change the result is undefined, not an empty object.
  return Object.keys(style).length ? style : undefined
}
