// A slide's animations as its tree of time nodes.

import { type Attributes, tag, tagIfAny } from '../../../../office'
import { type SlideAnimation, type SlideData, textKind } from '../../../model'
import { animInfo, type EffectId, optionOf } from '../../../motion/effects'
import { type AnimGroup, sequence, timing, triggers } from '../../../motion/steps'
import {
  BARS_SUB,
  EMPHASIS_PRESETS,
  ENTRANCE_PRESETS,
  EXITS,
  SHAPE_PRESETS,
  SIDE_SUB,
  SPLIT_SUB,
} from '../presets'
import { behavioursXml, motionPath, type Playing } from './behaviours'

/**
 * The root and the main sequence have fixed numbers, so that others can refer to them; every other
 * node is numbered from 3 on.
 */
const [ROOT, MAIN] = [1, 2]
export const NODE_TYPES = { click: 'clickEffect', with: 'withEffect', after: 'afterEffect' }
const SEQUENCE = { concurrent: 1, nextAc: 'seek' }

/**
 * A side that isn't known counts as the bottom.
 */
const side = (option: string) => SIDE_SUB[option] ?? SIDE_SUB.b
/**
 * The subtype that goes with an effect's option. Effects not listed here get 0 in `preset`.
 */
const SUBTYPES: Partial<Record<EffectId, (option: string) => number>> = {
  flyIn: side,
  wipe: side,
  split: option => SPLIT_SUB[option] ?? SPLIT_SUB['vert-out'],
  randomBars: option => BARS_SUB[option] ?? BARS_SUB.horz,
  shape: () => 16,
  wheel: () => 1,
  zoom: () => 16,
}

const ms = (seconds: number) => Math.round(seconds * 1000)
/**
 * Aims at the whole shape, or with `points` at a range of its paragraphs, from the first to the
 * last.
 */
const target = (spid: string, points?: readonly number[]) => {
  const range = points && tag('p:txEl', {}, tag('p:pRg', { st: points[0], end: points[1] }))
  return tag('p:tgtEl', {}, tag('p:spTgt', { spid }, range))
}
/**
 * The delay is in milliseconds, or `indefinite` for a node that waits to be set off.
 */
const after = (delay: number | string) => tag('p:cond', { delay })
const onEvent = (evt: string, content: string) => tag('p:cond', { evt, delay: 0 }, content)
const children = (nodes: string) => tag('p:childTnLst', {}, nodes)
/**
 * Nodes that play side by side, once the conditions hold. The conditions must come before the
 * children.
 */
const par = (attributes: Attributes, conditions: string, nodes: string) =>
  tag('p:par', {}, tag('p:cTn', attributes, tag('p:stCondLst', {}, conditions) + children(nodes)))

/**
 * Finds the numbers by which other programs know an effect. An effect without any gets 0 for both.
 */
export function preset(anim: SlideAnimation): [id: number, subtype: number] {
  // An exit shares its number with the entrance it reverses, so it is traced back to that one
  // first; the class written beside the number tells them apart.
  const entrance = Object.entries(EXITS).find(([, exit]) => exit === anim.effect)?.[0]
  const effect = (entrance ?? anim.effect) as EffectId
  const option = optionOf(anim)
  // `floatIn` has a number for each direction: its first option takes the first, any other the
  // second. The options are read from the effect as given, since an exit has its own.
  const isOther = effect === 'floatIn' && option !== animInfo(anim.effect)?.opts?.[0].id
  const id = (ENTRANCE_PRESETS[effect] ?? EMPHASIS_PRESETS[effect])?.[isOther ? 1 : 0]
  if (!id) return [0, 0]
  return [effect === 'shape' ? (SHAPE_PRESETS[option] ?? id) : id, SUBTYPES[effect]?.(option) ?? 0]
}

/** What a file said of effects that nobody changed. */
export interface KeptEffects {
  /**
   * The markup to write again for this effect, or undefined if it has to be built anew.
   */
  effect(anim: SlideAnimation): string | undefined
  /** What plays recordings, behind the sequences. */
  clips: string
  /** How many groups of effects a shape has there. */
  groups: ReadonlyMap<string, number>
}

export const NOTHING_KEPT: KeptEffects = {
  effect: () => undefined,
  clips: '',
  groups: new Map(),
}

/** Numbers the nodes as it writes them. The format allows no empty node, so what has no effect left is not written. */
class TimeTree {
  /**
   * Filled while the effects are written, so it is complete only after all sequences are done.
   */
  readonly builds: string[] = []
  /**
   * Raised before each use, so no two nodes get the same number, in whichever order they are
   * built.
   */
  private lastId = MAIN
  /**
   * The next free group number of each shape.
   */
  private readonly effectsOf: Map<string, number>
  /**
   * The group that the points of a shape share, once the first of them is written.
   */
  private readonly pointGroups = new Map<string, number>()

  constructor(
    private readonly slide: SlideData,
    private readonly shapeIds: ReadonlyMap<string, string>,
    private readonly size: { w: number; h: number },
    private readonly kept: KeptEffects,
  ) {
    // A copy, as the counts go up while writing. Starting from the kept groups keeps new ones from
    // taking their numbers.
    this.effectsOf = new Map(kept.groups)
  }

  /**
   * One node for each click, with its stages inside. Groups of which no shape was written are
   * skipped before they take a number.
   */
  mainSequence(): string {
    const { groups, auto } = sequence(this.slide)
    const nodes = groups.map((group, index) => {
      if (!group.some(this.isWritten)) return ''
      // If the slide starts by itself, its first group also begins with the main sequence, instead
      // of waiting for a click alone.
      const byItself = auto && index === 0 ? onEvent('onBegin', tag('p:tn', { val: MAIN })) : ''
      return par(this.heldNode(), after('indefinite') + byItself, this.stages(group))
    })
    if (!nodes.some(Boolean)) return ''
    const onSlide = (event: string) => onEvent(event, '<p:tgtEl><p:sldTgt/></p:tgtEl>')
    const content = [
      tag('p:cTn', { id: MAIN, dur: 'indefinite', nodeType: 'mainSeq' }, children(nodes.join(''))),
      tag('p:prevCondLst', {}, onSlide('onPrev')),
      tag('p:nextCondLst', {}, onSlide('onNext')),
    ]
    return tag('p:seq', SEQUENCE, content.join(''))
  }

  /** As it was, but for the numbers of its nodes. */
  numbered(xml: string): string {
    // Two passes: the nodes get new numbers first, then the references follow. If 10 was the last
    // number, nodes 7 and 8 become 11 and 12, and a reference to 7 becomes 11. A reference to a
    // node outside this markup, such as the main sequence, stays as it is.
    const numbers = new Map<string, number>()
    const named = xml.replace(/(<p:cTn\b[^>]*?\sid=")(\d+)/g, (_all, head: string, id: string) => {
      numbers.set(id, ++this.lastId)
      return head + this.lastId
    })
    return named.replace(
      /(<p:tn\b[^>]*?\sval=")(\d+)/g,
      (_all, head: string, id: string) => head + (numbers.get(id) ?? id),
    )
  }

  interactiveSequence(trigger: string, [first, ...rest]: AnimGroup): string {
    const spid = this.shapeIds.get(trigger)
    // The click on the trigger sets off the first effect, whatever start it had of its own.
    const group: AnimGroup = [{ ...first, start: 'click' }, ...rest]
    // Without a written trigger there is nothing to click on, and the sequence is dropped.
    if (!spid || !group.some(this.isWritten)) return ''
    const click = onEvent('onClick', target(spid))
    const id = ++this.lastId
    const content = [
      tag('p:stCondLst', {}, click),
      '<p:endSync evt="end" delay="0"><p:rtn val="all"/></p:endSync>',
      children(par(this.heldNode(), after(0), this.stages(group))),
    ]
    const attributes = {
      id,
      restart: 'whenNotActive',
      fill: 'hold',
      evtFilter: 'cancelBubble',
      nodeType: 'interactiveSeq',
    }
    return tag(
      'p:seq',
      SEQUENCE,
      tag('p:cTn', attributes, content.join('')) + tag('p:nextCondLst', {}, click),
    )
  }

  /**
   * An arrow function, so that it keeps its `this` when handed to `some`.
   */
  private readonly isWritten = ({ el }: SlideAnimation) => this.shapeIds.has(el)

  private heldNode(): Attributes {
    return { id: ++this.lastId, fill: 'hold' }
  }

  /**
   * Splits a group where an effect waits for those before it. With effects at 0 and 0 seconds and
   * one after them at 2, there are two stages, delayed by 0 and 2000 milliseconds.
   */
  private stages(group: AnimGroup): string {
    const stages: { start: number; anims: SlideAnimation[] }[] = []
    for (const { anim, at } of timing(group)) {
      // The effect's own delay is taken off here because `effect` writes it on the node inside;
      // left in, it would count twice. An effect whose shape wasn't written still opens its stage,
      // so the times of later ones hold.
      if (!stages.length || anim.start === 'after') stages.push({ start: at - anim.delay, anims: [] })
      if (this.isWritten(anim)) stages[stages.length - 1].anims.push(anim)
    }
    return stages
      .filter(({ anims }) => anims.length)
      .map(({ start, anims }) =>
        par(this.heldNode(), after(ms(start)), anims.map(anim => this.effect(anim)).join('')),
      )
      .join('')
  }

  /**
   * Kept markup is written back with new numbers and skips all the counting below, as its groups
   * are already in `effectsOf`. The shape is sure to have an id, because `stages` lets only
   * written ones through.
   */
  private effect(anim: SlideAnimation): string {
    const own = this.kept.effect(anim)
    if (own) return this.numbered(own)
    const spid = this.shapeIds.get(anim.el)!
    // The points of a text are built together.
    const built = anim.points && this.pointGroups.get(spid)
    // A shape with two kept groups gets 2 for its next effect, then 3. Effects on points reuse the
    // number of the first, so the text counts as one build.
    const grpId = built ?? this.effectsOf.get(spid) ?? 0
    if (built === undefined) this.effectsOf.set(spid, grpId + 1)
    if (anim.points) this.pointGroups.set(spid, grpId)
    // Only shapes with text are listed as builds, and once for each group: by paragraph if points
    // are animated, otherwise as a whole with their background.
    if (built === undefined && this.slide.els.some(el => el.id === anim.el && textKind(el))) {
      this.builds.push(tag('p:bldP', anim.points ? { spid, grpId, build: 'p' } : { spid, grpId, animBg: 1 }))
    }
    const behaviours = behavioursXml(anim, this.playing(anim, spid))
    const [presetID, presetSubtype] = preset(anim)
    const named = { presetID, presetClass: anim.type, presetSubtype }
    const attributes = { id: ++this.lastId, ...named, fill: 'hold', grpId, nodeType: NODE_TYPES[anim.start] }
    return par(attributes, after(ms(anim.delay)), behaviours)
  }

  private playing(anim: SlideAnimation, spid: string): Playing {
    // At least one millisecond, so that an effect without length still has a duration.
    return {
      option: optionOf(anim),
      ms: Math.max(1, ms(anim.dur)),
      path: motionPath(anim, this.size.w, this.size.h),
      // The part all behaviours have in common: timing, target, then the attributes they change.
      // Each call takes a new number, so it must be called once for each behaviour written.
      common: (node, names = [], { delay, additive } = {}) => {
        const start = delay === undefined ? '' : tag('p:stCondLst', {}, after(delay))
        const named = tagIfAny('p:attrNameLst', {}, names.map(name => tag('p:attrName', {}, name)).join(''))
        return tag(
          'p:cBhvr',
          { additive },
          tag('p:cTn', { id: ++this.lastId, ...node }, start) + target(spid, anim.points) + named,
        )
      },
    }
  }
}

/** Empty for a slide on which nothing that was written is animated. `shapeIds` is by element. */
export function timingXml(
  slide: SlideData,
  shapeIds: ReadonlyMap<string, string>,
  size: { w: number; h: number },
  kept = NOTHING_KEPT,
): string {
  // One tree serves all sequences, the kept clips included, so that numbers and groups run on
  // through the slide.
  const tree = new TimeTree(slide, shapeIds, size, kept)
  let sequences = tree.mainSequence()
  for (const [trigger, anims] of triggers(slide)) sequences += tree.interactiveSequence(trigger, anims)
  sequences += tree.numbered(kept.clips)
  if (!sequences) return ''
  const root = tag(
    'p:cTn',
    { id: ROOT, dur: 'indefinite', restart: 'never', nodeType: 'tmRoot' },
    children(sequences),
  )
  // Has to come after the sequences, as writing them is what fills the list.
  const builds = tagIfAny('p:bldLst', {}, tree.builds.join(''))
  return `<p:timing><p:tnLst><p:par>${root}</p:par></p:tnLst>${builds}</p:timing>`
}
