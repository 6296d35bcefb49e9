// The commands of the current slide's animations. Every change stores the whole list, as one undo step.

import type { ArmedTool, Controller } from '../../commands'
import { animsOf, newId, type SlideAnimation } from '../../model'
import { type AnimInfo, animInfo, forPointsOf, newAnim, sequence } from '../../motion'
import { elName } from '../../structure'
import { motionOf, setMotion, startPreview } from './state'

/**
 * Reads and changes the animation list of the current slide for the tab, the pane and the painter.
 * The target of a change is derived afresh: currentOf weighs the chosen id against the selection,
 * and runOf widens the result to the matching points of a list. Changes are computed as new
 * objects and reach the deck through store, while the chosen id, the painted copies and the
 * preview live in the motion state. Commands that alter an effect store the list first and then
 * start a preview of what changed.
 */
export interface AnimationCommands {
  readonly anims: readonly SlideAnimation[]
  /** The one that the tab and the pane show and change. */
  readonly curAnim: SlideAnimation | undefined
  /** With it, those that let the other points of the same list come: what is chosen for a list holds for all of it. */
  readonly curAnims: readonly SlideAnimation[]
  readonly triggerTargets: readonly { id: string; name: string; ar: string }[]
  readonly animPainterOn: boolean
  readonly autoPreview: boolean
  /** "none" removes those of the selected elements. An unknown effect does nothing. */
  setAnimation(effect: string): void
  addAnimation(effect: string): void
  chooseAnimation(id: string): void
  removeAnimation(): void
  setAnimOpt(opt: string): void
  setAnimTiming(patch: Partial<Pick<SlideAnimation, 'start' | 'delay' | 'dur'>>): void
  moveAnimation(dir: 1 | -1): void
  setTrigger(el: string | null): void
  animPainter(): void
  /** The main sequence: from the animation with this id where it holds it, else from its start. */
  previewAnims(fromId?: string): void
  setAutoPreview(on: boolean): void
}

declare module '../../commands/contract' {
  interface PointCommands extends AnimationCommands {}
}

const listOf = ({ slide }: Controller) => (slide ? animsOf(slide) : [])

function store({ deck, slide }: Controller, anims: SlideAnimation[]): void {
  if (slide) deck.setSlide(slide.id, { anims })
}

/**
 * The chosen animation counts while nothing is selected or while it belongs to the first selected
 * element. Otherwise that element's first animation in the list is current, so a chosen id left
 * from another element does no harm.
 */
function currentOf(controller: Controller): SlideAnimation | undefined {
  const anims = listOf(controller)
  const [first] = controller.selection
  const chosen = anims.find(({ id }) => id === motionOf(controller).chosen)
  return !first || chosen?.el === first.id ? chosen : anims.find(({ el }) => el === first.id)
}

/** All that let the points of a list come in one way, unless the pane chose a single one. */
function runOf(controller: Controller, anim?: SlideAnimation): SlideAnimation[] {
  if (!anim) return []
  if (!anim.points || anim.id === motionOf(controller).chosen) return [anim]
  return listOf(controller).filter(
    ({ el, effect, points }) => points && el === anim.el && effect === anim.effect,
  )
}

const currentRun = (controller: Controller) => runOf(controller, currentOf(controller))

/**
 * The former trigger is always dropped, so null or an empty id leaves the animation without one.
 * An element cannot trigger its own animation: such a trigger is left out too.
 */
function triggeredBy({ trigger: _former, ...anim }: SlideAnimation, trigger?: string | null): SlideAnimation {
  return trigger && trigger !== anim.el ? { ...anim, trigger } : anim
}

/** A duration that the user chose stays; one that came with the old effect goes with it. */
function withEffect(
  { opt: _former, way: _way, ...anim }: SlideAnimation,
  { id, type, dur }: AnimInfo,
): SlideAnimation {
  // The duration counts as chosen if it differs from the old effect's default. With a default of
  // 0.5, a duration of 2 survives a change within the same type, while 0.5 gives way to the new
  // default. A change of type takes the new default in either case.
  const isChosen = anim.type === type && anim.dur !== animInfo(anim.effect)?.dur
  return { ...anim, effect: id, type, dur: isChosen ? anim.dur : dur }
}

export const ANIMATION_PAINTER: ArmedTool = {
  isArmed: controller => !!motionOf(controller).painted,
  disarm: controller => setMotion(controller, { painted: null }),
  press(controller, target) {
    const el = target.id
    // On another slide a trigger is not there, and its copy would never be listed.
    const onSlide = (id?: string) => controller.slide?.els.find(other => other.id === id)?.id
    // Copies need new ids, because put and remove find animations by id.
    const copies = forPointsOf(target, motionOf(controller).painted ?? []).map(anim =>
      triggeredBy({ ...anim, id: newId(), el }, onSlide(anim.trigger)),
    )
    // The copies replace whatever the target had and go to the end of the list; animations of
    // other elements keep their order.
    store(controller, [...listOf(controller).filter(anim => anim.el !== el), ...copies])
    setMotion(controller, { painted: null })
  },
}

export function animationCommands(controller: Controller): AnimationCommands {
  // The first one is set to start on a click, and the rest run with it, except points, which keep
  // their own start. The changes are made on copies, so the stored starts stay as they were.
  function previewTogether(anims: readonly SlideAnimation[]): void {
    if (!motionOf(controller).autoPreview) return
    startPreview(
      controller,
      anims.map((anim, index) => ({ ...anim, start: !index ? 'click' : anim.points ? anim.start : 'with' })),
    )
  }

  /** Each in the place of the one with its id; new ones at the end. */
  function put(changed: readonly SlideAnimation[]): void {
    // A Map keeps the position of a key's first insertion but takes the later value: a, b, c with
    // a changed b stays a, b, c. An empty change stores nothing and so adds no undo step.
    const byId = new Map([...listOf(controller), ...changed].map(anim => [anim.id, anim]))
    if (changed.length) store(controller, [...byId.values()])
  }

  function changeCurrent(change: (anim: SlideAnimation) => SlideAnimation): SlideAnimation[] {
    const changed = currentRun(controller).map(change)
    put(changed)
    return changed
  }

  function remove(isGone: (anim: SlideAnimation) => boolean): void {
    const anims = listOf(controller)
    if (!anims.some(isGone)) return
    store(
      controller,
      anims.filter(anim => !isGone(anim)),
    )
    // The chosen id may belong to a removed animation, and a running preview may still hold one,
    // so both are cleared.
    setMotion(controller, { chosen: null, preview: null })
  }

  return {
    get anims() {
      return listOf(controller)
    },
    get curAnim() {
      return currentOf(controller)
    },
    get curAnims() {
      return currentRun(controller)
    },
    get triggerTargets() {
      const els = controller.slide?.els ?? []
      const animated = currentOf(controller)?.el
      return els
        .filter(({ id }) => id !== animated)
        .map(el => ({ id: el.id, name: elName(el, els), ar: elName(el, els, arabic => arabic) }))
    },
    get animPainterOn() {
      return ANIMATION_PAINTER.isArmed(controller)
    },
    get autoPreview() {
      return motionOf(controller).autoPreview
    },

    setAnimation(effect) {
      const selected = controller.selection.map(({ id }) => id)
      if (effect === 'none') return remove(({ el }) => selected.includes(el))
      const info = animInfo(effect)
      if (!info) return
      // The current animation stands first, so an element with several has the chosen one changed
      // and not simply its first. Selected elements without any get a new one.
      const candidates = [currentOf(controller), ...listOf(controller)]
      const changed = selected.flatMap(el => {
        const own = candidates.find(anim => anim?.el === el)
        return own ? runOf(controller, own).map(anim => withEffect(anim, info)) : newAnim(el, info.id)
      })
      put(changed)
      // A run of several is not given a chosen id, since runOf would then narrow it to that single
      // animation.
      if (changed.length === 1) setMotion(controller, { chosen: changed[0].id })
      previewTogether(changed)
    },
    addAnimation(effect) {
      const info = animInfo(effect)
      const added = info ? controller.selection.map(({ id }) => newAnim(id, info.id)) : []
      put(added)
      if (added.length) setMotion(controller, { chosen: added[0].id })
      previewTogether(added)
    },
    chooseAnimation(id) {
      const anim = listOf(controller).find(anim => anim.id === id)
      if (!anim) return
      // Both steps are needed: currentOf ignores a chosen id while another element is selected
      // first.
      setMotion(controller, { chosen: id })
      controller.select([anim.el])
    },
    removeAnimation() {
      const current = currentRun(controller)
      remove(({ id }) => current.some(anim => anim.id === id))
    },
    // The old way is dropped when an option is set, and the changed run is previewed. Timing and
    // trigger changes play no preview.
    setAnimOpt: opt => previewTogether(changeCurrent(({ way: _way, ...anim }) => ({ ...anim, opt }))),
    setAnimTiming: patch => void changeCurrent(anim => ({ ...anim, ...patch })),
    setTrigger: el => void changeCurrent(anim => triggeredBy(anim, el)),
    moveAnimation(dir) {
      const anims = listOf(controller)
      const moved = currentRun(controller)
      const isMoved = ({ id }: SlideAnimation) => moved.some(anim => anim.id === id)
      // The neighbour is looked for beyond the edge of the run on the side of the move. At an end
      // of the list there is none. An empty run moving by 1 would give -1 + 1 = 0, a real index,
      // which is why the length is checked as well.
      const neighbour = anims[(dir < 0 ? anims.findIndex(isMoved) : anims.findLastIndex(isMoved)) + dir]
      if (!moved.length || !neighbour) return
      // Without this, the selected element's first animation could become current after the move,
      // and a second press would move a different one.
      if (moved.length === 1) setMotion(controller, { chosen: moved[0].id })
      const others = anims.filter(anim => !isMoved(anim))
      // The run is taken out and put back as a block on the far side of the neighbour. In a, b, c,
      // d with b and c moved by 1, the others are a, d and the result is a, d, b, c; by -1 it is
      // b, c, a, d.
      store(controller, others.toSpliced(others.indexOf(neighbour) + (dir < 0 ? 0 : 1), 0, ...moved))
    },
    animPainter() {
      if (ANIMATION_PAINTER.isArmed(controller)) return ANIMATION_PAINTER.disarm(controller)
      // This is read before the selection is emptied below, as it depends on the first selected
      // element.
      const painted = listOf(controller).filter(({ el }) => el === controller.selection[0]?.id)
      if (!painted.length) return
      controller.disarm()
      setMotion(controller, { painted, preview: null })
      controller.select([])
      controller.host.toast('انقر على العنصر الذي تريد نقل الحركة إليه')
    },
    previewAnims(fromId) {
      const main = controller.slide ? sequence(controller.slide).groups.flat() : []
      // A missing id, or one outside the main sequence, gives -1, which the Math.max below turns
      // into a start from the beginning.
      const from = main.findIndex(({ id }) => id === fromId)
      startPreview(controller, main.slice(Math.max(0, from)))
    },
    setAutoPreview: autoPreview => setMotion(controller, { autoPreview }),
  }
}
