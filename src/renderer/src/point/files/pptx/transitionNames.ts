// What slide transitions are called in a presentation file.

import type { TransitionKind } from '../../motion/transitionList'

/** The local name of each kind's element. A shape may also be a `diamond` or a `plus`. */
export const TRANSITION_NAMES: Readonly<Record<Exclude<TransitionKind, 'none'>, string>> = {
  fade: 'fade',
  push: 'push',
  wipe: 'wipe',
  cover: 'cover',
  uncover: 'pull',
  split: 'split',
  cut: 'cut',
  randomBars: 'randomBar',
  shape: 'circle',
  zoom: 'zoom',
  blinds: 'blinds',
  clock: 'wheel',
  reveal: 'reveal',
  flash: 'flash',
  morph: 'morph',
}

/** A deck names the side that a slide comes from, a file the way it moves. The table serves both ways. */
export const TOWARD: Readonly<Record<string, string>> = { r: 'l', l: 'r', u: 'd', d: 'u' }
