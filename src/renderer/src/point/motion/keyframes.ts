// The keyframes of the animation effects, from the look that an element has before them.

import { type SlideAnimation, type SlideElement, STAGE_H } from '../model'
import { type AnimLook, after, pathEnd } from './animatedLook'
import { FULL, randomBarClips, shapeClips, splitClips, sweepClips, upTo, wipeClips } from './clips'
import { animInfo, type EffectId, optionOf } from './effects'

/** How an element is drawn apart from its animations. */
export interface Setting {
  stageW: number
  ownFilter?: string // its shadow and glow
}

/**
 * What an effect needs to build its frames. `before` and `next` have their defaults filled in, so
 * no effect has to check for absent values. `opacity` is the one from before, so an element made
 * half transparent enters up to that value and not up to 1.
 */
interface Scene extends Setting {
  el: SlideElement
  option: string
  before: Required<AnimLook>
  next: Required<AnimLook>
  end: { x: number; y: number } // of a path
  opacity: number
  /** Away from where the element stands. */
  at: (dx: number, dy: number) => Keyframe
}
type Frames = (scene: Scene) => Keyframe[]

/**
 * Spread beneath a look, these values stand in for the fields it lacks.
 */
const UNTOUCHED = { hidden: false, opacity: 1, tx: 0, ty: 0, scale: 1, rotate: 0, filter: '' }
const OFF_STAGE = 20 // px
const LINEAR = new Set(['wheel', 'randomBars', 'randomBarsOut'])

const turned = (degrees: number) => ({ rotate: `${degrees}deg` })
/**
 * An empty string is no valid filter, so an element with neither its own nor an animated one gets
 * 'none'.
 */
const filtered = (own: string | undefined, filter: string) => ({
  filter: `${own ?? ''} ${filter}`.trim() || 'none',
})

/**
 * The shift that puts the element's box just outside the stage. At x 100 on a stage 960 wide,
 * coming from the right gives 960 - 100 + 20 = 880. Options other than l, r and t mean the bottom.
 */
function sideOffset({ el: { x, y, w, h }, option, stageW }: Scene): [number, number] {
  if (option === 'l') return [-(x + w + OFF_STAGE), 0]
  if (option === 'r') return [stageW - x + OFF_STAGE, 0]
  return [0, option === 't' ? -(y + h + OFF_STAGE) : STAGE_H - y + OFF_STAGE]
}

/**
 * Turns an entrance into an exit. It suits only frames without an offset: reversed offsets would
 * fall instead of rise, and the browser rejects such a list. That is why 'disappear' is written
 * out in FRAMES.
 */
const backwards =
  (frames: Frames): Frames =>
  scene =>
    frames(scene).toReversed()
/**
 * The clips are made anew on each call, so random bars open in a new order each time. Without
 * offsets the browser spaces the frames evenly.
 */
const clipped =
  (clipFrames: (option: string) => string[]): Frames =>
  ({ option, opacity }) =>
    clipFrames(option).map(clipPath => ({ clipPath, opacity }))

const fade: Frames = ({ opacity }) => [{ opacity: 0 }, { opacity }]
const fly: Frames = scene =>
  [scene.at(...sideOffset(scene)), scene.at(0, 0)].map(frame => ({ ...frame, opacity: scene.opacity }))
/**
 * `above` names the option whose outer frame lies 60 px above the element; any other lies 60 px
 * below. An entrance floating down starts above, while an exit, played backwards, ends above when
 * it floats up.
 */
const float =
  (above: string): Frames =>
  ({ at, option, opacity }) => [
    { ...at(0, option === above ? -60 : 60), opacity: 0 },
    { ...at(0, 0), opacity },
  ]
/**
 * Both frames build on the scale and rotation from before, so an element that was grown or spun
 * earlier arrives in that state.
 */
const grow =
  (turn: number): Frames =>
  ({ before: { scale, rotate }, opacity }) => [
    { scale: 0.3, ...turned(rotate + turn), opacity: 0 },
    { scale, ...turned(rotate), opacity },
  ]
const zoom: Frames = ({ before: { scale }, opacity }) => [
  { scale: 0, opacity: 0 },
  { scale, opacity },
]
const split = clipped(splitClips)
const wipe = clipped(wipeClips)
/**
 * To uncover the corners, a diamond must reach 100, as a corner lies 50 across plus 50 down from
 * the centre. A circle needs about 70.7 percent, which 75 covers.
 */
const shape = clipped(option =>
  option === 'box' ? ['inset(50% 50% 50% 50%)', FULL] : shapeClips(option, { circle: 75, diamond: 100 }),
)
/**
 * 24 steps make sectors of 15 degrees. The polygons have equally many vertices, without which the
 * browser could not blend one into the next.
 */
const wheel = clipped(() => sweepClips(24))
const randomBars = clipped(option => randomBarClips(16, option === 'vert' ? 'vert' : 'horz'))
const recolor: Frames = ({ before, next, ownFilter }) => blend(ownFilter, [before.filter, next.filter])

/** Filters blend only where both lists name the same functions, so every list names them all. */
function blend(own: string | undefined, filters: readonly string[]): Keyframe[] {
  // For 'brightness(0.6)' the list becomes 'grayscale(0) brightness(0.6) saturate(1)'. Functions
  // other than these three are dropped, and the split at spaces needs arguments without any.
  return filters.map(filter => {
    const complete = ['grayscale(0)', 'brightness(1)', 'saturate(1)'].map(
      neutral => filter.split(' ').find(part => part.split('(')[0] === neutral.split('(')[0]) ?? neutral,
    )
    // The element's own filter leads in each frame, so its shadow stays while the colours change.
    return filtered(own, complete.join(' '))
  })
}

const FRAMES: Record<EffectId, Frames> = {
  appear: ({ opacity }) => [{ opacity: 0 }, { opacity: 0, offset: 0.99 }, { opacity }],
  fade,
  flyIn: fly,
  floatIn: float('down'),
  split,
  wipe,
  shape,
  wheel,
  randomBars,
  growTurn: grow(-90),
  zoom,
  // Through `transform`: the property `rotate` may hold an earlier spin.
  swivel: ({ el, opacity }) => {
    // A keyframed `transform` replaces the element's own one while it plays, so the element's own
    // rotation has to be repeated here.
    const swivelled = (degrees: number) => ({ transform: `rotateY(${degrees}deg) rotate(${el.rot ?? 0}deg)` })
    return [
      { ...swivelled(90), opacity: 0 },
      { ...swivelled(0), opacity, offset: 0.6 },
      { ...swivelled(-20), opacity, offset: 0.8 },
      { ...swivelled(0), opacity },
    ]
  },
  bounce: ({ at, opacity }) => [
    { ...at(0, -300), opacity: 0 },
    { ...at(0, 0), opacity, offset: 0.45 },
    { ...at(0, -60), opacity, offset: 0.65 },
    { ...at(0, 0), opacity, offset: 0.8 },
    { ...at(0, -15), opacity, offset: 0.9 },
    { ...at(0, 0), opacity },
  ],

  // Multiplied by the scale from before: an element grown to 1.5 swells to 1.65 and returns, where
  // plain values would make it jump.
  pulse: ({ before }) => [1, 1.1, 1].map(times => ({ scale: before.scale * times })),
  // It ends on the filter it began with, in keeping with `after`, which records no change for this
  // effect.
  colorPulse: ({ before, ownFilter }) =>
    blend(ownFilter, [before.filter, 'brightness(1.6) saturate(1.8)', before.filter]),
  teeter: ({ before }) => [0, -6, 6, -6, 6, 0].map(degrees => turned(before.rotate + degrees)),
  // The angle is not reduced to one turn. From 0 to 360 the element spins, whereas 0 to 0 would
  // stand still.
  spin: ({ before, next }) => [turned(before.rotate), turned(next.rotate)],
  growShrink: ({ before, next }) => [{ scale: before.scale }, { scale: next.scale }],
  desaturate: recolor,
  darken: recolor,
  lighten: recolor,
  // A hidden element stays at 0 in both frames, since changing its transparency does not show it.
  transparency: ({ before, next }) =>
    [before, next].map(look => ({ opacity: look.hidden ? 0 : look.opacity })),

  disappear: ({ opacity }) => [{ opacity }, { opacity, offset: 0.99 }, { opacity: 0 }],
  fadeOut: backwards(fade),
  flyOut: backwards(fly),
  floatOut: backwards(float('up')),
  splitOut: backwards(split),
  wipeOut: backwards(wipe),
  shapeOut: backwards(shape),
  wheelOut: backwards(wheel),
  randomBarsOut: backwards(randomBars),
  shrinkTurn: backwards(grow(90)),
  zoomOut: backwards(zoom),

  lines: ({ at, end }) => [at(0, 0), at(end.x, end.y)],
  arcs: ({ at, end }) =>
    upTo(12).map(step => {
      const k = step / 12
      const bulge = 80 * Math.sin(k * Math.PI)
      // A path with a horizontal end bulges upwards, a vertical one to the right. Halfway to the
      // right this gives 100 across and 80 up. The sine brings the bulge back to 0 at the end.
      return end.x ? at(end.x * k, -bulge) : at(bulge, end.y * k)
    }),
  // The corner lies at the vertical end, so the element first goes up or down and then sideways,
  // as the option says.
  turns: ({ at, end }) => [at(0, 0), at(0, end.y), at(end.x, end.y)],
  loop: ({ at }) =>
    upTo(16).map(step => {
      const angle = (step / 16) * 2 * Math.PI
      // A circle of radius 90 that hangs below the start: a quarter of the way it is at 90, 90,
      // halfway at 0, 180, and at the end back at 0, 0.
      return at(90 * Math.sin(angle), 90 * (1 - Math.cos(angle)))
    }),
}

/** As fast everywhere, whatever lies between its points. */
function alongWay(way: readonly number[]): Keyframe[] {
  // The way is a flat list of x and y in turn, so [0, 0, 30, 40] becomes two points. Odd positions
  // give nothing, as they were taken with the x before them.
  const points = way.flatMap((x, i) => (i % 2 ? [] : [[x, way[i + 1]]]))
  let length = 0
  const lengths = points.map(([x, y], i) => {
    const [lastX, lastY] = points[i - 1] ?? [x, y]
    length += Math.hypot(x - lastX, y - lastY)
    return length
  })
  // Each offset is the share of the length covered so far. If the points coincide the length is 0
  // and they are spaced by index, and the lower bound of 1 avoids dividing by 0 for a single
  // point.
  return points.map(([x, y], i) => ({
    translate: `${x}px ${y}px`,
    offset: length ? lengths[i] / length : i / Math.max(1, points.length - 1),
  }))
}

/** An unknown effect plays as a fade. */
export function keyframes(
  anim: SlideAnimation,
  el: SlideElement,
  look: AnimLook,
  setting: Setting,
): Keyframe[] {
  // This comes before the effect is looked up, so a stored way is followed even when the effect is
  // unknown. The look from before is not added, because the points count from the element's own
  // place.
  if (anim.way) return alongWay(anim.way)
  const before = { ...UNTOUCHED, ...look }
  const known = animInfo(anim.effect)
  const unknown = anim.type === 'exit' ? FRAMES.fadeOut : fade
  // `next` comes from the same `after` that gives the still look, so a lasting effect ends where
  // the slide is then drawn.
  return (known ? FRAMES[known.id] : unknown)({
    ...setting,
    el,
    option: optionOf(anim),
    before,
    next: { ...before, ...after(before, anim) },
    end: pathEnd(anim),
    opacity: before.opacity,
    // Shifts are added to where earlier paths left the element. Rounding also clears the tiny
    // remainders that sines leave at full turns.
    at: (dx, dy) => ({ translate: `${+(before.tx + dx).toFixed(2)}px ${+(before.ty + dy).toFixed(2)}px` }),
  })
}

/**
 * Easing over a path would undo the even speed that the offsets of alongWay give.
 */
export const easingOf = ({ type, effect }: SlideAnimation): string =>
  type === 'path' || LINEAR.has(effect) ? 'linear' : 'ease-in-out'

/** A look as one keyframe that names every property. */
export function lookFrame(look: AnimLook, { ownFilter }: Setting): Keyframe {
  // Hidden becomes opacity 0 here as well. Since no property is left out, a held frame can cover
  // what an earlier move set, and two frames can be compared name by name.
  const { hidden, opacity, tx, ty, scale, rotate, filter } = { ...UNTOUCHED, ...look }
  return {
    opacity: hidden ? 0 : opacity,
    translate: `${tx}px ${ty}px`,
    scale,
    ...turned(rotate),
    ...filtered(ownFilter, filter),
  }
}
