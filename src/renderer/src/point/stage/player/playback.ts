// What moves on the player's layers as one cue follows another.

import type { DeckTheme, SlideAnimation, SlideData } from '../../model'
import {
  type AnimGroup,
  asSeen,
  hasMotion,
  looksAfter,
  type Playing,
  playedAt,
  playGroup,
  playSound,
  playTransition,
  sequence,
  startLooks,
  transitionSeconds,
  triggers,
} from '../../motion'
import { effectFilter } from '../render'

/** A slide at one moment of its playing. */
export interface Cue {
  slide: SlideData
  number: number // in the deck, from 1
  /** With every new value the slide is entered anew. */
  visit: number
  /** It comes in forwards: with its transition, its sound and the group that plays by itself. */
  entering?: boolean
  /** How many groups have played. */
  step: number
  /** The triggers that were clicked, in order. */
  fired?: readonly string[]
  /** In place of the slide's own click groups. */
  groups?: readonly AnimGroup[]
}

export interface Manner {
  theme: DeckTheme
  /** Looks change at once, and no transition plays. */
  still?: boolean
  /** Transitions make no sound. */
  silent?: boolean
  /** No group plays by itself. */
  noAnimation?: boolean
}

export interface Layer {
  cue: Cue
  node: HTMLElement
}

export const playedBy = ({ slide, step, fired, groups }: Cue): SlideAnimation[] =>
  playedAt(slide, step, fired, groups)

/** The group that leads from one cue of a visit to the next. */
function groupBetween(before: Cue, { slide, step, fired = [], groups }: Cue): AnimGroup | undefined {
  if (step > before.step) return (groups ?? sequence(slide).groups)[step - 1]
  return fired.length > (before.fired?.length ?? 0) ? triggers(slide).get(fired[fired.length - 1]) : undefined
}

export class Playback {
  #transition?: Playing
  readonly #elements = new Map<string, Playing>()

  /** Settles when the transition has ended. */
  enter(layer: Layer, outgoing: Layer | undefined, manner: Manner & { stageW: number }): Promise<void> {
    this.stop()
    // They stay at the picture that they had reached, and none goes on to fill the screen.
    for (const medium of outgoing?.node.querySelectorAll<HTMLMediaElement>('audio, video') ?? []) {
      medium.pause()
      if (medium.matches(':fullscreen')) void medium.ownerDocument.exitFullscreen()
    }
    const { slide, entering, step } = layer.cue
    const { transition } = slide
    if (entering && !manner.silent) playSound(transition?.sound)
    if (!entering || manner.still) return Promise.resolve()

    if (hasMotion(transition)) {
      const slides = outgoing && {
        from: asSeen(outgoing.cue.slide.els, looksAfter(outgoing.cue.slide, playedBy(outgoing.cue))),
        to: asSeen(slide.els, manner.noAnimation ? this.#unseenOnly(layer.cue) : startLooks(slide)),
      }
      this.#transition = playTransition(layer.node, outgoing?.node, transition, slides)
    }
    const { groups, auto } = sequence(slide)
    if (auto && step > 0 && !manner.noAnimation) {
      void this.#play(layer, groups[0], [], manner, transitionSeconds(transition))
    }
    return this.#transition?.finished ?? Promise.resolve()
  }

  /** Within one visit. Where a group plays, it settles when that has ended. */
  advance(layer: Layer, before: Cue, manner: Manner & { stageW: number }): Promise<unknown> | undefined {
    if (layer.cue.step < before.step) this.stop()
    const group = groupBetween(before, layer.cue)
    if (!group) return undefined
    if (manner.still) return Promise.resolve()
    this.#transition?.stop()
    return this.#play(layer, group, playedBy(before), manner, 0)
  }

  /** Everything jumps to its end. */
  stop(): void {
    this.#transition?.stop()
    this.#transition = undefined
    for (const playing of this.#elements.values()) playing.stop()
    this.#elements.clear()
  }

  /** Morph moves an element from its stored frame, also one that is drawn elsewhere. */
  #unseenOnly(cue: Cue) {
    const looks = looksAfter(cue.slide, playedBy(cue))
    return new Map(Array.from(looks, ([id, { hidden }]) => [id, { hidden }]))
  }

  #play(
    { node, cue }: Layer,
    group: AnimGroup,
    before: readonly SlideAnimation[],
    { theme, stageW }: Manner & { stageW: number },
    wait: number,
  ): Promise<unknown> {
    // An earlier animation that outlasted these would take the element back to its own look.
    for (const { el } of group) this.#elements.get(el)?.stop()
    const started = playGroup(node, cue.slide, group, before, {
      stageW,
      filterOf: el => effectFilter(el, theme),
      wait,
    })
    for (const [id, playing] of started) this.#elements.set(id, playing)
    return Promise.all(Array.from(started.values(), playing => playing.finished))
  }
}
