// Morph: the objects that two slides share move from where they were to where they are.

import { plainText, type SlideElement } from '../model'
import type { Looks } from './animatedLook'
import { type Move, nodesIn, type Playing, playMoves, stageIn } from './moves'

/** The elements as they are seen when the transition begins. */
export interface MorphSlides {
  from: readonly SlideElement[]
  to: readonly SlideElement[]
}

const wordsOf = (el: SlideElement) => plainText(el.text).trim()

/** In their order of trust. A rule that the new element gives no value is passed over. */
const LIKENESSES: readonly ((el: SlideElement) => unknown)[] = [
  el => el.name,
  el => el.id,
  el => el.src,
  wordsOf,
  el => el.ph,
  el => el.kind === 'shape' && `${el.shape} ${el.fill}`,
]
const LATE_FADE = [{ opacity: 0 }, { opacity: 0, offset: 0.4 }, { opacity: 1 }]

export function morphMatch(
  el: SlideElement,
  old: readonly SlideElement[],
  taken: ReadonlySet<string>,
): SlideElement | undefined {
  const candidates = old.filter(({ id, kind }) => kind === el.kind && !taken.has(id))
  for (const likeness of LIKENESSES) {
    const value = likeness(el)
    const match = value ? candidates.find(candidate => likeness(candidate) === value) : undefined
    if (match) return match
  }
  return undefined
}

/** Without those that animations hide, and where animations have left the others. */
export function asSeen(els: readonly SlideElement[], looks: Looks): SlideElement[] {
  return els.flatMap(el => {
    const { hidden, tx = 0, ty = 0, scale = 1, rotate = 0 } = looks.get(el.id) ?? {}
    if (hidden) return []
    const [w, h] = [el.w * scale, el.h * scale]
    const [x, y] = [el.x + tx - (w - el.w) / 2, el.y + ty - (h - el.h) / 2]
    return [{ ...el, x, y, w, h, rot: (el.rot ?? 0) + (rotate % 360) }]
  })
}

/** Stretched along its own axes before it is turned: the other way round skews it. */
function morphFrames(old: SlideElement, el: SlideElement): Keyframe[] {
  const placed = ({ x, y, w, h, rot = 0 }: SlideElement) => {
    const shift = `${x + w / 2 - (el.x + el.w / 2)}px, ${y + h / 2 - (el.y + el.h / 2)}px`
    const stretch = `${el.w ? w / el.w : 1}, ${el.h ? h / el.h : 1}`
    return { '--morph': `translate(${shift}) rotate(${rot}deg) scale(${stretch})` }
  }
  return [placed(old), placed(el)]
}

/** The classes and the property `--morph` get their meaning in the player's style sheet. */
export function morph(
  incoming: HTMLElement,
  outgoing: HTMLElement,
  timing: KeyframeEffectOptions,
  { from, to }: MorphSlides,
): Playing {
  const [nodes, oldNodes] = [nodesIn(incoming), nodesIn(outgoing)]
  const taken = new Set<string>()
  const moves: [Element, Move][] = []
  for (const el of to) {
    const node = nodes.get(el.id)
    if (!node) continue
    const old = morphMatch(el, from, taken)
    if (old) {
      taken.add(old.id)
      oldNodes.get(old.id)?.style.setProperty('visibility', 'hidden')
    }
    node.classList.toggle('morphed', !!old)
    moves.push([node, { frames: old ? morphFrames(old, el) : LATE_FADE, ...timing }])
  }

  // The new background comes in by itself, over the old slide and under the new objects.
  const backdrop = incoming.ownerDocument.createElement('div')
  backdrop.className = 'slide-fill'
  backdrop.style.background = stageIn(incoming)?.style.background ?? ''
  incoming.prepend(backdrop)
  incoming.classList.add('morphing')
  moves.push([backdrop, { frames: [{ opacity: 0 }, { opacity: 1 }], ...timing }])

  return playMoves(moves, () => {
    incoming.classList.remove('morphing')
    for (const node of nodes.values()) node.classList.remove('morphed')
    backdrop.remove()
    outgoing.style.visibility = 'hidden'
  })
}
