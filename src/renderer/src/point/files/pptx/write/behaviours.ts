// How each animation effect plays in programs that do not know its preset number.

import { type Attributes, tag } from '../../../../office'
import type { SlideAnimation } from '../../../model'
import { type EffectId, growthOf, optionOf } from '../../../motion/effects'
import { PER_DEGREE, WHOLE } from '../units'

/** One effect as it is being written. */
export interface Playing {
  option: string
  ms: number
  path: string
  /** The `p:cBhvr` of the next behaviour, with a time node of its own. */
  common(node: Attributes, names?: string[], more?: { delay?: number; additive?: string }): string
}

type Behaviour = (playing: Playing) => string
type Way = 'in' | 'out'
type Scale = [x: number, y: number]

const PATH_PX = 200
const LOOP = 'M 0 0 C 0.07 0 0.07 0.25 0 0.25 C -0.07 0.25 -0.07 0 0 0 E'
const WIPES: Record<string, string> = { b: 'down', t: 'up', l: 'left', r: 'right' }
const OUTSIDE: Record<string, [attribute: string, value: string]> = {
  l: ['ppt_x', '0-#ppt_w/2'],
  r: ['ppt_x', '1+#ppt_w/2'],
  t: ['ppt_y', '0-#ppt_h/2'],
  b: ['ppt_y', '1+#ppt_h/2'],
}
const SPINS: Record<string, number> = { ccw: -360, half: 180 }

const textValue = (val: string) => tag('p:strVal', { val })
const held = ({ ms }: Playing, autoRev = false) => ({ dur: ms, fill: 'hold', autoRev })

function visibility({ common }: Playing, value: string, delay: number): string {
  const behaviour = common({ dur: 1, fill: 'hold' }, ['style.visibility'], { delay })
  return tag('p:set', {}, behaviour + tag('p:to', {}, textValue(value)))
}

const show: Behaviour = playing => visibility(playing, 'visible', 0)
const hide: Behaviour = playing => visibility(playing, 'hidden', playing.ms - 1)

const filter =
  (name: (option: string, way: Way) => string) =>
  (transition: Way): Behaviour =>
  ({ option, ms, common }) =>
    tag('p:animEffect', { transition, filter: name(option, transition) }, common({ dur: ms }))

const fade = filter(() => 'fade')
const wipe = filter(side => `wipe(${WIPES[side] ?? 'down'})`)
const split = filter(
  o => `barn(${o.endsWith('in') ? 'in' : 'out'}${o.startsWith('horz') ? 'Horizontal' : 'Vertical'})`,
)
const shape = filter((o, way) => `${['box', 'diamond', 'plus'].includes(o) ? o : 'circle'}(${way})`)
const wheel = filter(() => 'wheel(1)')
const bars = filter(o => `randombar(${o === 'vert' ? 'vertical' : 'horizontal'})`)

/** Between the object's own place and another. */
const move =
  (way: Way, away: (option: string) => [attribute: string, value: string]): Behaviour =>
  playing => {
    const [attribute, value] = away(playing.option)
    const ends = way === 'in' ? [value, `#${attribute}`] : [`#${attribute}`, value]
    const values = ends.map((end, i) => tag('p:tav', { tm: i * WHOLE }, tag('p:val', {}, textValue(end))))
    const behaviour = playing.common(held(playing), [attribute], { additive: 'base' })
    return tag(
      'p:anim',
      { calcmode: 'lin', valueType: 'num' },
      behaviour + tag('p:tavLst', {}, values.join('')),
    )
  }

const fly = (way: Way) => move(way, side => OUTSIDE[side] ?? OUTSIDE.b)
const float = (way: Way, above: string) => move(way, o => ['ppt_y', o === above ? '#ppt_y-.1' : '#ppt_y+.1'])

const scale =
  (ends: Record<string, Scale>, autoRev = false): Behaviour =>
  playing => {
    const body = Object.entries(ends).map(([name, [x, y]]) => tag(`p:${name}`, { x, y }))
    return tag('p:animScale', {}, playing.common(held(playing, autoRev)) + body.join(''))
  }

const scaleBy = (amount: number, autoRev = false) => scale({ by: [amount, amount] }, autoRev)
const grow = scale({ from: [0, 0], to: [WHOLE, WHOLE] })
const shrink = scale({ from: [WHOLE, WHOLE], to: [0, 0] })

const turn =
  (degrees: Record<string, number>, autoRev = false): Behaviour =>
  playing => {
    const angles = Object.entries(degrees).map(([name, angle]) => [name, angle * PER_DEGREE])
    return tag('p:animRot', Object.fromEntries(angles), playing.common(held(playing, autoRev), ['r']))
  }

const opacity: Behaviour = playing => {
  const value = textValue((1 - (Number(playing.option) || 50) / 100).toFixed(2))
  return tag('p:set', {}, playing.common(held(playing), ['style.opacity']) + tag('p:to', {}, value))
}

const motion: Behaviour = playing => {
  const attributes = { origin: 'layout', path: playing.path, pathEditMode: 'relative', ptsTypes: '' }
  return tag('p:animMotion', attributes, playing.common(held(playing), ['ppt_x', 'ppt_y']))
}

const BEHAVIOURS: Record<EffectId, Behaviour[]> = {
  appear: [show],
  fade: [show, fade('in')],
  flyIn: [show, fly('in')],
  floatIn: [show, fade('in'), float('in', 'down')],
  split: [show, split('in')],
  wipe: [show, wipe('in')],
  shape: [show, shape('in')],
  wheel: [show, wheel('in')],
  randomBars: [show, bars('in')],
  growTurn: [show, grow, turn({ from: -90, to: 0 }), fade('in')],
  zoom: [show, grow, fade('in')],
  swivel: [show, fade('in'), scale({ from: [0, WHOLE], to: [WHOLE, WHOLE] })],
  bounce: [show, move('in', () => ['ppt_y', '#ppt_y-.25']), fade('in')],
  disappear: [playing => visibility(playing, 'hidden', 0)],
  fadeOut: [fade('out'), hide],
  flyOut: [fly('out'), hide],
  floatOut: [fade('out'), float('out', 'up'), hide],
  splitOut: [split('out'), hide],
  wipeOut: [wipe('out'), hide],
  shapeOut: [shape('out'), hide],
  wheelOut: [wheel('out'), hide],
  randomBarsOut: [bars('out'), hide],
  shrinkTurn: [shrink, turn({ by: 90 }), fade('out'), hide],
  zoomOut: [shrink, fade('out'), hide],
  spin: [playing => turn({ by: SPINS[playing.option] ?? 360 })(playing)],
  growShrink: [playing => scaleBy(growthOf(playing.option) * 1000)(playing)],
  pulse: [scaleBy(110_000, true)],
  colorPulse: [scaleBy(110_000, true)],
  teeter: [turn({ by: 5 }, true)],
  transparency: [opacity],
  // The preset number alone names these three.
  desaturate: [scaleBy(WHOLE)],
  darken: [scaleBy(WHOLE)],
  lighten: [scaleBy(WHOLE)],
  lines: [motion],
  arcs: [motion],
  turns: [motion],
  loop: [motion],
}

export function behavioursXml({ effect, type }: SlideAnimation, playing: Playing): string {
  const unknown = type === 'exit' ? 'fadeOut' : type === 'path' ? 'lines' : 'fade'
  const known = Object.hasOwn(BEHAVIOURS, effect) ? (effect as EffectId) : unknown
  return BEHAVIOURS[known].map(behaviour => behaviour(playing)).join('')
}

const rounded = (value: number) => (Math.sign(value) * Math.round(Math.abs(value) * 1e4)) / 1e4
const point = (x: number, y: number) => `${rounded(x)} ${rounded(y)}`

/** In fractions of a slide of w × h. */
export function motionPath(anim: SlideAnimation, w: number, h: number): string {
  if (anim.way) {
    const points = anim.way.flatMap((x, i, way) => (i % 2 ? [] : [point(x / w, way[i + 1] / h)]))
    return `M ${points.join(' L ')} E`
  }
  if (anim.effect === 'loop') return LOOP
  const option = optionOf(anim)
  const dx = (option.endsWith('left') ? -PATH_PX : PATH_PX) / w
  const dy = (option.startsWith('up') ? -PATH_PX : PATH_PX) / h
  if (anim.effect === 'turns') return `M 0 0 L ${point(0, dy)} L ${point(dx, dy)} E`
  const [x, y] = option === 'left' || option === 'right' ? [dx, 0] : [0, dy]
  if (anim.effect !== 'arcs') return `M 0 0 L ${point(x, y)} E`
  const bend = y ? point(x + 0.08, y) : point(x, y - 0.08)
  return `M 0 0 C ${bend} ${bend} ${point(x, y)} E`
}
