// A slide's animations, from the effects in its timing tree.

import type { XmlElement } from '../../../../office'
import { newId, type SlideAnimation } from '../../../model'
import { pathEnd } from '../../../motion/animatedLook'
import { type AnimType, animInfo, type EffectId, GROWTHS } from '../../../motion/effects'
import {
  BARS_SUB,
  EMPHASIS_PRESETS,
  ENTRANCE_PRESETS,
  EXITS,
  SHAPE_PRESETS,
  SIDE_SUB,
  SPLIT_SUB,
} from '../presets'
import { PER_DEGREE } from '../units'
import { wayAlong } from './motionPath'
import { all, attr, child, children, first, keyOf, lookUp, type Node, num } from './nodes'

interface EffectNode {
  node: XmlElement
  trigger?: string // a shape's id
}

export interface ReadEffect extends EffectNode {
  shape: string
  /** When it plays, where what comes before it is played as well. */
  start: SlideAnimation['start']
  /** Nothing for one that plays a clip, or that moves what is not shown here. */
  anims: SlideAnimation[]
}

const TYPES: Record<string, AnimType> = { emph: 'emph', exit: 'exit', path: 'path' }
const STARTS: Record<string, SlideAnimation['start']> = { withEffect: 'with', afterEffect: 'after' }
const COMMANDS = ['mediacall', 'verb'] // they play a clip or open an object, which stays in sight
const HALF_TURN_BELOW = 250 * PER_DEGREE

function effectNodes(parent: Node, trigger?: string, found: EffectNode[] = []): EffectNode[] {
  for (const node of children(parent)) {
    const isTime = node.local === 'cTn'
    const isInteractive = isTime && attr(node, 'nodeType') === 'interactiveSeq'
    if (isTime && attr(node, 'presetClass')) found.push({ node, trigger })
    else effectNodes(node, isInteractive ? attr(first(node, 'spTgt'), 'spid') : trigger, found)
  }
  return found
}

const presetIn = (table: typeof ENTRANCE_PRESETS, preset: number) =>
  (Object.keys(table) as EffectId[]).find(effect => table[effect]!.includes(preset))

function wayOf(path = ''): string {
  const [y = 0, x = 0] = (path.match(/-?\d*\.?\d+(e-?\d+)?/gi) ?? []).map(Number).reverse()
  if (Math.abs(x) > Math.abs(y)) return x < 0 ? 'left' : 'right'
  return y < 0 ? 'up' : 'down'
}

function spinOf(by: number | undefined): string | undefined {
  if (by === undefined || by >= HALF_TURN_BELOW) return undefined
  return by < 0 ? 'ccw' : 'half'
}

function growthIn(node: XmlElement): string | undefined {
  const by = child(first(node, 'animScale'), 'by')
  const percent = Math.round(((num(by, 'x') ?? 0) + (num(by, 'y') ?? 0)) / 2000)
  return percent > 0 ? (keyOf(GROWTHS, percent) ?? String(percent)) : undefined
}

function transparencyOf(node: XmlElement): string | undefined {
  const opacity = Number(attr(first(first(node, 'to'), 'strVal'), 'val') ?? Number.NaN)
  return opacity >= 0 && opacity < 1 ? String(Math.round(100 * (1 - opacity))) : undefined
}

const EMPHASIS_OPTIONS: Partial<Record<EffectId, (node: XmlElement) => string | undefined>> = {
  spin: node => spinOf(num(first(node, 'animRot'), 'by')),
  growShrink: growthIn,
  transparency: transparencyOf,
}

/** Of the slide on the stage. */
export interface SlideArea {
  w: number
  h: number
}

type Effect = Pick<SlideAnimation, 'opt' | 'way'> & { effect: EffectId }

function pathOf(node: XmlElement, size: SlideArea): Effect {
  const path = attr(first(node, 'animMotion'), 'path') ?? ''
  const lines = { effect: 'lines', opt: wayOf(path) } as const
  const way = wayAlong(path, size)
  const { x, y } = pathEnd(lines)
  const isUsual = way?.length === 4 && way.every((at, i) => Math.abs(at - [0, 0, x, y][i]) < 1)
  return isUsual ? lines : { ...lines, way }
}

function effectOf(node: XmlElement, type: AnimType, size: SlideArea): Effect {
  const preset = num(node, 'presetID') ?? 0
  const subtype = num(node, 'presetSubtype')
  if (type === 'path') return pathOf(node, size)
  if (type === 'emph') {
    const effect = presetIn(EMPHASIS_PRESETS, preset) ?? 'pulse'
    return { effect, opt: EMPHASIS_OPTIONS[effect]?.(node) }
  }
  const entrance = presetIn(ENTRANCE_PRESETS, preset) ?? 'fade'
  const effect = type === 'exit' ? (EXITS[entrance] ?? 'fadeOut') : entrance
  const options: Partial<Record<EffectId, string>> = {
    floatIn: animInfo(effect)?.opts?.[ENTRANCE_PRESETS.floatIn!.indexOf(preset)]?.id,
    split: keyOf(SPLIT_SUB, subtype),
    flyIn: keyOf(SIDE_SUB, subtype),
    wipe: keyOf(SIDE_SUB, subtype),
    shape: preset === SHAPE_PRESETS.circle ? undefined : keyOf(SHAPE_PRESETS, preset),
    randomBars: subtype === BARS_SUB.vert ? 'vert' : undefined,
  }
  return { effect, opt: options[entrance] }
}

function durationOf(node: XmlElement, effect: EffectId): number {
  const longest = all(node, 'cTn').reduce((most, each) => Math.max(most, num(each, 'dur') ?? 0), 0)
  return longest > 1 ? longest / 1000 : (animInfo(effect)?.dur ?? 0.5)
}

/** Whether an effect can be written as it is here: others are shown by one that is near. */
export function isWritable(node: XmlElement): boolean {
  const type = attr(node, 'presetClass')
  const presets = type === 'emph' ? EMPHASIS_PRESETS : ENTRANCE_PRESETS
  const isKnown =
    type === 'path'
      ? !/c/i.test(attr(first(node, 'animMotion'), 'path') ?? 'curve')
      : !!presetIn(presets, num(node, 'presetID') ?? 0)
  return isKnown && !child(node, 'iterate') && !child(node, 'subTnLst')
}

export const readTiming = (
  slide: Node,
  elsByShape: ReadonlyMap<string, string[]>,
  size: SlideArea,
): SlideAnimation[] =>
  readEffects(child(slide, 'timing') ?? first(slide, 'timing'), elsByShape, size).flatMap(
    ({ anims }) => anims,
  )

/** A shape may have become more than one element: they move together. */
export function readEffects(
  timing: Node,
  elsByShape: ReadonlyMap<string, string[]>,
  size: SlideArea,
): ReadEffect[] {
  const lastType = new Map<string, AnimType>() // by element
  let isClickOwed = false // that of an effect that was left out, for what played with it
  return effectNodes(timing).map(({ node, trigger }): ReadEffect => {
    const presetClass = attr(node, 'presetClass')!
    const type = lookUp(TYPES, presetClass) ?? 'entr'
    const start = lookUp(STARTS, attr(node, 'nodeType')) ?? 'click'
    const target = first(node, 'spTgt')
    const shape = attr(target, 'spid') ?? ''
    const words = child(target, 'txEl')
    const [el, ...others] = elsByShape.get(shape) ?? []
    const beneath = words ? [] : others
    const range = child(words, 'pRg')
    const points = range && [num(range, 'st') ?? 0, num(range, 'end') ?? 0]
    // For single letters or series all of it moves: the next ones would bring it in again.
    const isPiece = !points && !!(words ?? child(target, 'graphicEl'))
    const isRepeated = el && isPiece && lastType.get(el) === type
    if (!el || isRepeated || COMMANDS.includes(presetClass)) {
      isClickOwed ||= start === 'click'
      return { node, trigger, shape, start, anims: [] }
    }
    const { effect, opt, way } = effectOf(node, type, size)
    const anim: SlideAnimation = {
      id: newId(),
      el,
      type,
      effect,
      opt,
      start: isClickOwed ? 'click' : start,
      dur: durationOf(node, effect),
      delay: (num(first(node, 'cond'), 'delay') ?? 0) / 1000,
      trigger: elsByShape.get(trigger ?? '')?.[0],
      ...(way && { way }),
      ...(points && { points }),
    }
    lastType.set(el, type)
    isClickOwed = false
    const together = beneath.map(el => ({ ...anim, id: newId(), el, start: 'with' as const }))
    return { node, trigger, shape, start, anims: [anim, ...together] }
  })
}
