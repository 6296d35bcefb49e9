// A slide's effects once some of them were changed: those that nobody touched keep their XML, with all that is unknown here.
import { matches } from '../../../../../../common/matches'
import { keyOf, parseXml, type Span, type XmlElement } from '../../../../office'
import type { SlideAnimation, SlideData, SlideElement } from '../../../model'
import { attr, child, children, first } from '../read/nodes'
import { isWritable, type ReadEffect, readEffects } from '../read/timing'
import { narratedTimingXml } from '../write/narration'
import { type KeptEffects, NODE_TYPES, timingXml } from '../write/timing'

export interface MovedSlide {
  source: string
  spans: ReadonlyMap<XmlElement, Span>
  /** What was read of the slide, and its elements by the shapes that move them, the topmost first. */
  before: readonly SlideAnimation[]
  elsByShape: ReadonlyMap<string, string[]>
  /** The slide now, and its effects with the ids that its elements had in the file. */
  slide: SlideData
  now: readonly SlideAnimation[]
  shapeIds: ReadonlyMap<string, string>
  size: { w: number; h: number }
  /** Elements that were pieces of another object, and have effects of their own now. */
  divided: ReadonlySet<string>
  /** The object that holds a narration which the file has not started yet. */
  speaker?: string
  /** Whether the object is still there. */
  isThere(shape: string): boolean
}

export interface ChangedTiming {
  xml: string
  /** An effect was changed that the program does not have, and plays as another one now. */
  isPoorer: boolean
}

const keyFor = ({ id: _id, start: _start, delay: _delay, ...rest }: SlideAnimation) => keyOf(rest)
const keyOfAnyLine = (anim: SlideAnimation) => keyFor({ ...anim, points: anim.points && [] })

/** Where lines came or went before those that move, the effects are the same ones in other places. */
function samePairs(before: readonly SlideAnimation[], now: readonly SlideAnimation[]) {
  const [old, is] = [before, now].map(anims => anims.map(keyFor))
  const isShifted = old.length === is.length && old.toSorted().join() !== is.toSorted().join()
  return isShifted ? matches(before.map(keyOfAnyLine), now.map(keyOfAnyLine)) : matches(old, is)
}

interface Step {
  anim: SlideAnimation
  effect?: ReadEffect
}

/** Stands for an object that only the file knows. */
const standIn = (shape: string): SlideElement => ({ id: `~${shape}`, kind: 'shape', x: 0, y: 0, w: 0, h: 0 })

export function changedTiming(timing: XmlElement, moved: MovedSlide): ChangedTiming {
  const { source, spans, before, elsByShape, slide, now, isThere } = moved
  const xmlOf = (node: XmlElement) => source.slice(spans.get(node)!.start, spans.get(node)!.end)
  const effects = readEffects(timing, elsByShape, moved.size).filter(({ shape }) => isThere(shape))
  const read = effects.flatMap(effect => effect.anims.map(anim => ({ effect, anim })))
  const keys = before.length === read.length ? before : read.map(({ anim }) => anim)
  const found = samePairs(keys, now)
  const pairs = new Map(found.map(([was, is]) => [is, was]))
  // One effect moves all that its object became, as long as that moves together.
  const moves = new Map<ReadEffect, SlideAnimation[]>()
  for (const [was, is] of found)
    moves.set(read[was].effect, [...(moves.get(read[was].effect) ?? []), now[is]])
  const isWhole = ({ anims }: ReadEffect, [first, ...rest]: readonly SlideAnimation[]) =>
    anims.length === rest.length + 1 &&
    rest.every(({ start, delay }) => start === 'with' && delay === first.delay)
  for (const [was, is] of found)
    if (!isWhole(read[was].effect, moves.get(read[was].effect)!)) pairs.delete(is)

  // What cannot be shown here follows the effect behind which it stood.
  const followers = new Map<ReadEffect | undefined, ReadEffect[]>()
  const stays = new Set([...pairs.values()].map(was => read[was].effect))
  let last: ReadEffect | undefined
  for (const effect of effects) {
    if (stays.has(effect)) last = effect
    else if (!effect.anims.length) followers.set(last, [...(followers.get(last) ?? []), effect])
  }
  const elementOf = (shape = '') => {
    const own = slide.els.find(({ id }) => moved.shapeIds.get(id) === shape)
    return own?.id ?? `~${shape}`
  }
  const unread = (effect: ReadEffect): Step => {
    const anim = { id: '', type: 'entr', effect: 'appear', dur: 0, delay: 0, start: effect.start } as const
    const trigger = effect.trigger && elementOf(effect.trigger)
    return { anim: { ...anim, el: `~${effect.shape}`, trigger }, effect }
  }
  const steps: Step[] = (followers.get(undefined) ?? []).map(unread)
  for (const [i, anim] of (slide.anims ?? []).entries()) {
    const was = pairs.get(i)
    const effect = was === undefined ? undefined : read[was].effect
    const isMoved = effect && steps.some(step => step.effect === effect)
    const before = steps.at(-1)?.anim
    const shape = moved.shapeIds.get(anim.el)
    const isPiece =
      anim.start === 'with' && before?.el !== anim.el && shape === moved.shapeIds.get(before?.el ?? '')
    if ((isMoved && !moved.divided.has(anim.el)) || isPiece) continue
    const isOwed = effect && anim.start === 'click' && effect.start !== 'click' && steps.at(-1)?.effect
    const start = isOwed && !steps.at(-1)!.effect!.anims.length ? effect.start : anim.start
    steps.push({ anim: { ...anim, start }, effect: isMoved ? undefined : effect })
    if (effect && !isMoved) steps.push(...(followers.get(effect) ?? []).map(unread))
  }

  const anims = steps.map(({ anim }, i) => ({ ...anim, id: String(i) }))
  const shapes = new Set(
    steps.flatMap(({ anim }) => [anim.el, anim.trigger ?? '']).filter(id => id[0] === '~'),
  )
  const groups = new Map<string, number>()
  for (const { node, shape } of effects)
    groups.set(shape, Math.max(groups.get(shape) ?? 0, Number(attr(node, 'grpId') ?? 0) + 1))
  const root = child(first(timing, 'tnLst'), 'par', 'cTn', 'childTnLst')
  const clips = children(root).filter(
    node => node.local !== 'seq' && isThere(attr(first(node, 'spTgt'), 'spid') ?? ''),
  )
  const kept: KeptEffects = {
    effect: anim => {
      const { effect } = steps[Number(anim.id)]
      return effect && `<p:par>${timed(xmlOf(effect.node), anim, effect)}</p:par>`
    },
    clips: clips.map(xmlOf).join(''),
    groups,
  }
  const animated = { ...slide, els: [...slide.els, ...[...shapes].map(id => standIn(id.slice(1)))], anims }
  const shapeIds = new Map([...moved.shapeIds, ...[...shapes].map(id => [id, id.slice(1)] as const)])
  const xml = moved.speaker
    ? narratedTimingXml(animated, shapeIds, moved.size, moved.speaker, kept)
    : timingXml(animated, shapeIds, moved.size, kept)
  const retimed = new Set(now.flatMap(({ el }, i) => (pairs.has(i) ? [] : el)))
  const isPoorer = effects.some(
    effect => !stays.has(effect) && retimed.has(effect.anims[0]?.el) && !isWritable(effect.node),
  )
  return { xml: withBuilds(xml, children(child(timing, 'bldLst')).map(xmlOf)), isPoorer }
}

/** At another moment, where it was given one, and for the lines where they stand now. */
function timed(source: string, { start, delay, points }: SlideAnimation, effect: ReadEffect): string {
  const xml = points
    ? source.replace(/(<p:pRg\b[^>]*?\bst=")\d+("[^>]*?\bend=")\d+/g, `$1${points[0]}$2${points[1]}`)
    : source
  const head = /^<[^>]*>/.exec(xml)![0]
  const rest = xml.slice(head.length)
  const moved =
    effect.start === start ? head : head.replace(/nodeType="\w+"/, `nodeType="${NODE_TYPES[start]}"`)
  const own = effect.anims[0]
  if (!own || own.delay === delay) return moved + rest
  return moved + rest.replace(/(<p:cond\b[^>]*?delay=")[^"]*/, `$1${Math.round(delay * 1000)}`)
}

const BUILD = /^<[^>]*?\sspid="(\d+)"[^>]*?\sgrpId="(\d+)"/

/** How texts are built stands apart from their effects, one entry for each group of them. */
function withBuilds(xml: string, before: readonly string[]): string {
  if (!xml) return ''
  const timing = parseXml(xml)
  const played = new Set(
    readEffects(timing, new Map(), { w: 0, h: 0 }).map(
      ({ node, shape }) => `${shape} ${attr(node, 'grpId') ?? 0}`,
    ),
  )
  const nameOf = (build: string) => BUILD.exec(build)?.slice(1).join(' ') ?? ''
  const kept = before.filter(build => played.has(nameOf(build)))
  const names = new Set(kept.map(nameOf))
  const [, made = ''] = /<p:bldLst>([\s\S]*)<\/p:bldLst>/.exec(xml) ?? []
  const added = (made.match(/<p:bld\w+[^>]*\/>/g) ?? []).filter(build => !names.has(nameOf(build)))
  const list = [...kept, ...added].join('')
  const rest = xml.replace(/<p:bldLst>[\s\S]*<\/p:bldLst>/, '')
  return list ? rest.replace(/<\/p:timing>$/, `<p:bldLst>${list}</p:bldLst></p:timing>`) : rest
}
