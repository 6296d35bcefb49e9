// Keyframes at work on drawn nodes, in whichever window they stand.

export interface Move extends KeyframeEffectOptions {
  frames: Keyframe[]
}

export interface Playing {
  /** Settles when it has ended or was stopped; never fails. */
  finished: Promise<void>
  /** Jumps to the end. */
  stop: () => void
}

/**
 * Without a graphics card the compositor takes several times longer over a moving clip than painting does.
 * A property that it cannot animate, and that shows nothing, keeps the clip away from it.
 */
const painted = (frames: Keyframe[]): Keyframe[] =>
  frames.map((frame, index) => (frame.clipPath ? { ...frame, outlineOffset: `${index}px` } : frame))

/** Plays the moves together. Once all have ended none of them stays in force, and `tidy` runs before the next paint. */
export function playMoves(moves: readonly (readonly [Element, Move])[], tidy?: () => void): Playing {
  const animations = moves.map(([node, { frames, ...timing }]) => node.animate(painted(frames), timing))
  let stopped = false
  const stop = () => {
    if (stopped) return
    stopped = true
    for (const animation of animations) animation.cancel()
    tidy?.()
  }
  // A cancelled animation rejects.
  const finished = Promise.allSettled(animations.map(animation => animation.finished)).then(stop)
  return { finished, stop }
}

export const stageIn = (frame: Element): HTMLElement | null => frame.querySelector('.slide-stage')

/** The slide's own elements by id: those of the master and of zooms can have the same ids. */
export function nodesIn(frame: Element): Map<string, HTMLElement> {
  const nodes = stageIn(frame)?.querySelectorAll<HTMLElement>(
    ':scope > .slide-el, :scope > :not(.slide-master) > .slide-el',
  )
  return new Map(Array.from(nodes ?? [], node => [node.dataset.el ?? '', node]))
}
