// A slide's transition, with its sound and its advance.

import type { SlideTransition } from '../../../model'
import { unlessEmpty } from '../../../motion/transitionList'
import { TOWARD, TRANSITION_NAMES } from '../transitionNames'
import { attr, children, first, flag, keyOf, lookUp, type Node, num, numberOf, prefixed } from './nodes'
import type { Part, Source } from './source'

const SPEEDS: Record<string, number> = { fast: 0.5, med: 0.75 }
/** Kinds that have several names. */
const OTHER_NAMES: Record<string, string> = { diamond: 'shape', plus: 'shape', wheelReverse: 'clock' }

type Option = (effect: Node, dir?: string) => string | undefined

const black: Option = effect => (flag(effect, 'thruBlk') ? 'black' : undefined)
const side: Option = (_effect, dir) => lookUp(TOWARD, dir)

const OPTIONS: Record<string, Option> = {
  fade: black,
  cut: black,
  push: side,
  wipe: side,
  cover: side,
  pull: side,
  split: (effect, dir) =>
    `${attr(effect, 'orient') === 'vert' ? 'vert' : 'horz'}-${dir === 'in' ? 'in' : 'out'}`,
  randomBar: (_effect, dir) => (dir === 'vert' ? undefined : 'horz'),
  diamond: () => 'diamond',
  plus: () => 'plus',
  wheelReverse: () => 'ccw',
  zoom: (_effect, dir) => (dir === 'out' ? 'out' : undefined),
  blinds: (_effect, dir) => (dir === 'vert' ? 'vert' : undefined),
  reveal: (_effect, dir) => (dir === 'r' ? 'l' : undefined),
}

function kindOf(name: string | undefined): string {
  if (!name) return 'none'
  return lookUp(OTHER_NAMES, name) ?? keyOf(TRANSITION_NAMES, name) ?? 'fade'
}

function soundOf(transition: Node, { related }: Part, source: Source): string | undefined {
  const name = related.get(prefixed(first(transition, 'snd'), 'embed') ?? '')?.target
  if (!name) return undefined
  return /\.wav$/i.test(name) && source.has(name)
    ? source.address(name, 'audio/wav')
    : void source.losses.add('transitionSound')
}

export function readTransition(slide: Part, source: Source): SlideTransition | undefined {
  const node = first(slide.root, 'transition')
  if (!node) return undefined
  const effect = children(node).find(({ local }) => local !== 'sndAc' && local !== 'extLst')
  const ms = numberOf(prefixed(node, 'dur'))
  const after = num(node, 'advTm')
  const dur = ms === undefined ? (lookUp(SPEEDS, attr(node, 'spd')) ?? 1) : ms / 1000
  return unlessEmpty({
    kind: kindOf(effect?.local),
    dur: effect ? dur : 0,
    opt: lookUp(OPTIONS, effect?.local)?.(effect, attr(effect, 'dir')),
    sound: soundOf(node, slide, source),
    click: flag(node, 'advClick') === false ? false : undefined,
    after: after === undefined ? undefined : after / 1000,
  })
}
