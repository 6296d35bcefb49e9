// The catalogue of slide transitions.

import type { SlideTransition } from '../model'
import { BARS, type EffectOption, options, SPLITS, TURNINGS } from './options'

/** Where the new slide comes from. */
const SIDES = options({ r: 'من اليمين', l: 'من اليسار', u: 'من الأعلى', d: 'من الأسفل' })

/**
 * Order matters: the first entry is what an unknown kind falls back to, and the first twelve fill
 * the ribbon's row. `dur` is in seconds. `as const` keeps the ids as literals for the type below.
 */
const TRANSITIONS = [
  { id: 'none', label: 'بلا', dur: 0 },
  { id: 'morph', label: 'تحويل (Morph)', dur: 2 },
  { id: 'fade', label: 'تلاشي', dur: 0.7, opts: options({ smooth: 'بسلاسة', black: 'عبر الأسود' }) },
  { id: 'push', label: 'دفع', dur: 1, opts: SIDES },
  { id: 'wipe', label: 'مسح تدريجي', dur: 1, opts: SIDES },
  { id: 'split', label: 'تقسيم', dur: 1.5, opts: SPLITS },
  { id: 'reveal', label: 'كشف', dur: 1.6, opts: options({ r: 'بسلاسة من اليمين', l: 'بسلاسة من اليسار' }) },
  { id: 'cut', label: 'قطع', dur: 0.1, opts: options({ smooth: 'مباشرة', black: 'عبر الأسود' }) },
  { id: 'randomBars', label: 'أشرطة عشوائية', dur: 1, opts: BARS.toReversed() },
  { id: 'shape', label: 'شكل', dur: 2, opts: options({ circle: 'دائرة', diamond: 'معيّن', plus: 'زائد' }) },
  { id: 'uncover', label: 'كشف الغطاء', dur: 1, opts: SIDES },
  { id: 'cover', label: 'تغطية', dur: 1, opts: SIDES },
  { id: 'zoom', label: 'تكبير/تصغير', dur: 0.8, opts: options({ in: 'للداخل', out: 'للخارج' }) },
  { id: 'flash', label: 'وميض', dur: 0.8 },
  { id: 'blinds', label: 'ستائر', dur: 1.6, opts: BARS },
  { id: 'clock', label: 'ساعة', dur: 2, opts: TURNINGS },
] as const

/**
 * Taken from the list, so a new entry there won't compile until the table of plans in
 * transitions.ts has one for it too.
 */
export type TransitionKind = (typeof TRANSITIONS)[number]['id']

export interface TransitionInfo {
  id: TransitionKind
  label: string
  dur: number
  opts?: readonly EffectOption[] // the first is the default
}

/**
 * The wider type lets `opts` be read on every entry, including those that have none.
 */
export const TRANSITION_LIST: readonly TransitionInfo[] = TRANSITIONS
/** Those of the ribbon's own row. */
export const MAIN_TRANSITIONS = TRANSITION_LIST.slice(0, 12)

/** An unknown kind counts as none. */
export const infoOf = (kind?: string): TransitionInfo =>
  TRANSITION_LIST.find(({ id }) => id === kind) ?? TRANSITION_LIST[0]

/**
 * Asks the catalogue instead of comparing the kind itself, so a missing or unknown kind has no
 * motion either.
 */
export const hasMotion = (transition?: SlideTransition): transition is SlideTransition =>
  infoOf(transition?.kind).id !== 'none'

/**
 * A duration of 0 counts as not set: a push with 0 takes the catalogue's 1 s. Without motion the
 * result is 0, whatever duration is stored.
 */
export const transitionSeconds = (transition?: SlideTransition): number =>
  hasMotion(transition) ? transition.dur || infoOf(transition.kind).dur : 0

/** Undefined for one that says nothing: it is never stored. */
export function unlessEmpty(transition: SlideTransition): SlideTransition | undefined {
  // `click` says something only when it is false, while `after` does with any value: 0 is kept,
  // because it is compared with undefined and not tested for truth.
  const { kind, sound, click, after } = transition
  return kind === 'none' && !sound && click !== false && after === undefined ? undefined : transition
}
