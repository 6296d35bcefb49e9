// Playing a transition between two stacked frames on black, the incoming one on top.

import type { SlideTransition } from '../model'
import { barsClip, randomBarClips, shapeClips, splitClips, sweepClips, wipeClips } from './clips'
import { type MorphSlides, morph } from './morph'
import { type Move, type Playing, playMoves } from './moves'
import { infoOf, type TransitionKind, transitionSeconds } from './transitionList'

interface Plan {
  incoming?: Keyframe[]
  outgoing?: Keyframe[]
  glare?: Keyframe[] // of an overexposed copy that lies over the incoming frame
  raised?: boolean // the outgoing frame lies on top
  /**
   * For both frames; `incomingTiming` is laid over it for the incoming one alone. The glare
   * follows neither and keeps the basic timing.
   */
  timing?: KeyframeEffectOptions
  incomingTiming?: KeyframeEffectOptions
}
interface Scene {
  option: string
  ms: number
  alone: boolean // there is no outgoing frame
}

const SHORTEST_MS = 50
const SHORTEST_BLACK_MS = 150
const FLASH_PEAK = 0.35
const FADE_IN = [{ opacity: 0 }, { opacity: 1 }]
const FADE_OUT = FADE_IN.toReversed()
/**
 * With both frames held at 0 the black behind them shows.
 */
const UNSEEN = [{ opacity: 0 }, { opacity: 0 }]
const LINEAR = { easing: 'linear' }
const TOWARD = new Map([
  ['l', [-100, 0]],
  ['u', [0, -100]],
  ['d', [0, 100]],
])
const WIPE_SIDES = new Map([
  ['l', 'l'],
  ['u', 't'],
  ['d', 'b'],
])

/**
 * The place one full frame away on `side`, or opposite it with sign -1. For 'u', 1 gives '0%
 * -100%', above, and -1 gives '0% 100%', below. Right is not in the map: it is the fallback, also
 * for an unknown side.
 */
function beyond(side: string, sign: 1 | -1): Keyframe {
  const [x, y] = TOWARD.get(side) ?? [100, 0]
  return { translate: `${sign * x}% ${sign * y}%` }
}
const arriving = (side: string) => [beyond(side, 1), { translate: '0% 0%' }]
/**
 * Moves the opposite way from the side the new slide comes from. With equal timing, a push keeps
 * the two frames edge to edge.
 */
const leaving = (side: string) => [{ translate: '0% 0%' }, beyond(side, -1)]
const clipped = (clips: readonly string[]) => clips.map(clipPath => ({ clipPath }))

const shapeFrames = (shape: string) => clipped(shapeClips(shape, { circle: 72, diamond: 105 }))
const clockFrames = (option: string) => clipped(sweepClips(36, option === 'ccw' ? -1 : 1))

const PLANS: Record<TransitionKind, (scene: Scene) => Plan> = {
  none: () => ({}),
  // Reached only when there is no outgoing frame or no slide data; otherwise playTransition hands
  // over to `morph` before it looks here.
  morph: () => ({ incoming: FADE_IN }), // with nothing to start from
  // Through black, each half takes half the time: of 700 ms the old frame fades for 350, then the
  // new one for 350. While it waits, the new one is held at opacity 0, so the old one below stays
  // in view. Without an old frame there is no wait.
  fade: ({ option, ms, alone }) =>
    option === 'black'
      ? {
          incoming: FADE_IN,
          outgoing: FADE_OUT,
          timing: { duration: ms / 2 },
          incomingTiming: { delay: alone ? 0 : ms / 2 },
        }
      : { incoming: FADE_IN },
  push: ({ option }) => ({ incoming: arriving(option), outgoing: leaving(option) }),
  wipe: ({ option }) => ({ incoming: clipped(wipeClips(WIPE_SIDES.get(option) ?? 'r')) }),
  // Inward, the old frame lies on top and the clips run backwards, so that it shrinks away. With
  // no old frame the new one is opened by the same clips in their own order.
  split: ({ option, alone }) =>
    option.endsWith('in') && !alone
      ? { outgoing: clipped(splitClips(option)).toReversed(), raised: true }
      : { incoming: clipped(splitClips(option)) },
  reveal: ({ option, alone }) =>
    alone
      ? { incoming: FADE_IN }
      : {
          incoming: [{ scale: 1.06 }, { scale: 1 }],
          outgoing: [
            { translate: '0%', opacity: 1 },
            { translate: option === 'l' ? '30%' : '-30%', opacity: 0 },
          ],
          raised: true,
        },
  // A black cut lasts at least 150 ms, so the usual 100 ms becomes 150. A plain cut has no moves:
  // playMoves then settles at once and its tidying hides the old frame.
  cut: ({ option, ms }) =>
    option === 'black'
      ? { incoming: UNSEEN, outgoing: UNSEEN, timing: { duration: Math.max(SHORTEST_BLACK_MS, ms) } }
      : {},
  randomBars: ({ option }) => ({
    incoming: clipped(randomBarClips(40, option === 'horz' ? 'horz' : 'vert')),
    timing: LINEAR,
  }),
  shape: ({ option }) => ({ incoming: shapeFrames(option) }),
  // The new frame normally lies on top, so without `raised` it would cover the old one while that
  // slides off.
  uncover: ({ option }) => ({ outgoing: leaving(option), raised: true }),
  cover: ({ option }) => ({ incoming: arriving(option) }),
  zoom: ({ option, alone }) =>
    option === 'out' && !alone
      ? {
          incoming: FADE_IN,
          outgoing: [
            { scale: 1, opacity: 1 },
            { scale: 1.6, opacity: 0 },
          ],
          raised: true,
        }
      : {
          incoming: [
            { scale: 0.3, opacity: 0 },
            { scale: 1, opacity: 1 },
          ],
        },
  // Two keyframes at one offset make a jump: the new frame is unseen until 0.35 of the time, 280
  // of 800 ms, then fully there. The glare is at its strongest at that moment and hides the jump.
  flash: () => ({
    incoming: [
      { opacity: 0 },
      { opacity: 0, offset: FLASH_PEAK },
      { opacity: 1, offset: FLASH_PEAK },
      { opacity: 1 },
    ],
    glare: [{ opacity: 0 }, { opacity: 1, offset: FLASH_PEAK }, { opacity: 0 }],
  }),
  // All six bars go from share 0 to share 1 together, so two keyframes are enough.
  blinds: ({ option }) => ({
    incoming: clipped(
      [0, 1].map(share => barsClip(Array(6).fill(share), option === 'vert' ? 'vert' : 'horz')),
    ),
  }),
  clock: ({ option }) => ({ incoming: clockFrames(option), timing: LINEAR }),
}

/** Painted once and faded. A filter that changes over a whole screen needs a graphics card. */
function addGlare(frame: HTMLElement): HTMLElement {
  // Made in the frame's own document, as the frame may stand in another window.
  const glare = frame.ownerDocument.createElement('div')
  glare.className = 'slide-fill'
  glare.inert = true
  // The frame must already be drawn: its first child element is what gets copied.
  const copy = frame.firstElementChild?.cloneNode(true) as HTMLElement
  // The copy is there only to be seen, so its media lose their source and do not play a second
  // time.
  for (const medium of copy.querySelectorAll('audio, video, iframe')) medium.removeAttribute('src')
  copy.style.filter = 'brightness(4)'
  glare.append(copy)
  frame.after(glare)
  return glare
}

/** Afterwards the incoming frame is as it was drawn, and the outgoing one is unseen until its owner removes it. */
export function playTransition(
  incoming: HTMLElement,
  outgoing: HTMLElement | undefined,
  transition: SlideTransition,
  slides?: MorphSlides,
): Playing {
  const { id, opts } = infoOf(transition.kind)
  const ms = Math.max(SHORTEST_MS, transitionSeconds(transition) * 1000)
  // 'both' holds the first keyframe during a delay and the last one until every move has ended;
  // playMoves then cancels them all.
  const timing = { duration: ms, easing: 'ease-in-out', fill: 'both' } as const
  if (id === 'morph' && outgoing && slides) return morph(incoming, outgoing, timing, slides)

  // Without a stored option the first in the catalogue counts. Kinds that have no options get an
  // empty string, which their plans don't read.
  const plan = PLANS[id]({ option: transition.opt ?? opts?.[0].id ?? '', ms, alone: !outgoing })
  const moves: [Element, Move][] = []
  if (plan.incoming) {
    // Later spreads win: the basic timing, then the plan's, then what is meant for the incoming
    // frame alone.
    moves.push([incoming, { frames: plan.incoming, ...timing, ...plan.timing, ...plan.incomingTiming }])
  }
  if (outgoing && plan.outgoing) moves.push([outgoing, { frames: plan.outgoing, ...timing, ...plan.timing }])
  if (outgoing && plan.raised) outgoing.style.zIndex = '2'
  const glare = plan.glare && addGlare(incoming)
  if (glare && plan.glare) moves.push([glare, { frames: plan.glare, ...timing }])
  return playMoves(moves, () => {
    glare?.remove()
    // This runs right after the animations are cancelled, which would otherwise bring the outgoing
    // frame back at full opacity and in its old place. It also runs when there were no moves or
    // when playing is stopped early.
    outgoing?.style.setProperty('visibility', 'hidden')
  })
}
