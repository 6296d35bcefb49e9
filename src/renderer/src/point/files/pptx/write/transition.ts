// A slide's transition with its sound and its advance.

import { type Attributes, readDataUrl, tag } from '../../../../office'
import type { SlideTransition } from '../../../model'
import { infoOf, type TransitionKind, transitionSeconds } from '../../../motion/transitionList'
import { TOWARD, TRANSITION_NAMES } from '../transitionNames'
import type { SlideContext } from './context'
import { MC, P14, P159 } from './namespaces'

/**
 * A direction that isn't known is treated as `r`.
 */
const toward = (opt: string) => ({ dir: TOWARD[opt] ?? TOWARD.r })
const throughBlack = (opt: string) => ({ thruBlk: opt === 'black' })

/**
 * Kinds that aren't listed have no attributes. An empty or unknown option falls to the last
 * choice: `split` then goes vertical and out, `blinds` horizontal.
 */
const OPTIONS: Partial<Record<TransitionKind, (opt: string) => Attributes>> = {
  fade: throughBlack,
  cut: throughBlack,
  push: toward,
  wipe: toward,
  cover: toward,
  uncover: toward,
  split: opt => ({
    orient: opt.startsWith('horz') ? 'horz' : 'vert',
    dir: opt.endsWith('in') ? 'in' : 'out',
  }),
  randomBars: opt => ({ dir: opt === 'horz' ? 'horz' : 'vert' }),
  zoom: opt => ({ dir: opt === 'out' ? 'out' : 'in' }),
  blinds: opt => ({ dir: opt === 'vert' ? 'vert' : 'horz' }),
  clock: () => ({ spokes: 1 }),
  // The two sides are swapped: `l` is written as `r`, and anything else as `l`.
  reveal: opt => ({ dir: opt === 'l' ? 'r' : 'l' }),
  morph: () => ({ option: 'byObject' }),
}

/** Those that the format's first edition lacks. */
const PREFIXES: Partial<Record<TransitionKind, string>> = { reveal: 'p14', flash: 'p14', morph: 'p159' }

/** `choice` is for a reader that knows the namespace of the prefix `requires`, `fallback` for any other. */
export function effectXml({ kind, opt = '' }: SlideTransition): {
  choice: string
  fallback: string
  requires: string
} {
  const { id } = infoOf(kind)
  if (id === 'none') return { choice: '', fallback: '', requires: 'p14' }
  if (id === 'clock' && opt === 'ccw')
    return {
      choice: '<p14:wheelReverse spokes="1"/>',
      fallback: '<p:wheel spokes="1"/>',
      requires: 'p14',
    }
  // `shape` has its diamond and plus as elements of their own; its other options go by the usual
  // name.
  const name = id === 'shape' && (opt === 'diamond' || opt === 'plus') ? opt : TRANSITION_NAMES[id]
  const prefix = PREFIXES[id]
  const choice = tag(`${prefix ?? 'p'}:${name}`, OPTIONS[id]?.(opt))
  // A plain effect serves both readers, while one with a prefix falls back to a fade. Even a plain
  // one requires `p14`, as `transitionXml` puts the exact duration in that namespace.
  return { choice, fallback: prefix ? '<p:fade/>' : choice, requires: prefix ?? 'p14' }
}

/**
 * The sound is either a data URL or a name to look up among the file's sounds. Without bytes
 * nothing is written, and the transition stays silent.
 */
function soundXml(slide: SlideContext, sound: string): string {
  const isFile = sound.startsWith('data:')
  const bytes = isFile ? readDataUrl(sound)?.bytes : slide.file.sounds?.get(sound)
  if (!bytes?.length) return ''
  // Named after the slide, so that two slides never write to the same part.
  const part = `media/slidmere-sound-${slide.number}.wav`
  slide.file.writer.addMedia(`ppt/${part}`, bytes, 'audio/wav')
  // A fixed id will do, since a slide has one transition and so one such sound.
  const id = slide.relate('audio', `../${part}`, { id: 'rIdSlidmereSnd' })
  return `<p:sndAc><p:stSnd>${tag('p:snd', { 'r:embed': id, name: `${isFile ? 'sound' : sound}.wav` })}</p:stSnd></p:sndAc>`
}

export function transitionXml(slide: SlideContext, transition: SlideTransition): string {
  const { choice, fallback, requires } = effectXml(transition)
  const { click, after } = transition
  const sound = transition.sound ? soundXml(slide, transition.sound) : ''
  const ms = Math.round(transitionSeconds(transition) * 1000)
  // The older attribute knows three speeds only: 500 milliseconds is still `fast`, 501 is `med`,
  // and from 1001 on it is `slow`.
  const spd = ms <= 500 ? 'fast' : ms <= 1000 ? 'med' : 'slow'
  // A click advances unless told otherwise, so only a plain `false` is written. An `after` of 0
  // counts as set and moves on at once.
  const advance = { advClick: click === false && 0, advTm: after !== undefined && Math.round(after * 1000) }
  // Sound and advance go into both forms, as a reader takes only one of them. The exact duration
  // is in the first alone; the second has just the speed.
  const forms = [
    tag(
      'mc:Choice',
      { 'xmlns:p14': P14, 'xmlns:p159': requires === 'p159' && P159, Requires: requires },
      tag('p:transition', { spd, 'p14:dur': ms, ...advance }, choice + sound),
    ),
    tag('mc:Fallback', {}, tag('p:transition', { spd, ...advance }, fallback + sound)),
  ]
  return tag('mc:AlternateContent', { 'xmlns:mc': MC }, forms.join(''))
}
