// The commands on the look and the place of the selected elements.

import type { Controller } from '../../commands'
import { type Reordering, type SlideElement, withoutStyles } from '../../model'
import { wholeDegrees } from '../../stage/gestures'
import { type Alignment, aligned, restacked } from './arranging'
import { quickStyles } from './quickStyles'

/**
 * Turns each command into a patch for each selected element, applied by
 * `controller.updateSelected`. Only `arrange` goes another way, handing a new order of the slide's
 * ids to `deck.stack`. In the patches undefined stands for a property that the element is to lose.
 * The geometry and the stacking are worked out in the helpers from plain data.
 */
export interface ShapeCommands {
  fill(color: string | null): void
  outline(color: string | null): void
  quickStyle(index: number): void
  effect(kind: 'none' | 'shadow' | 'glow', color?: string): void
  rotate(degrees: number): void
  flip(axis: 'h' | 'v'): void
  alignEls(how: Alignment): void
  arrange(how: Reordering): void
}

declare module '../../commands/contract' {
  interface PointCommands extends ShapeCommands {}
}

/** A shape without a fill is painted in the theme's accent. */
const noFill = ({ kind }: SlideElement) => (kind === 'shape' ? 'none' : undefined)

export const shapeCommands = (controller: Controller): ShapeCommands => ({
  fill: color => controller.updateSelected(el => ({ fill: color ?? noFill(el) })),
  outline: color => controller.updateSelected(() => ({ line: color ?? undefined })),
  quickStyle(index) {
    // An index outside the list finds no style, and nothing changes.
    const style = quickStyles(controller.theme)[index]
    if (!style) return
    const { fill, line, lineW, color } = style
    // The four fields are named one by one, so those that the style lacks are still in the patch,
    // as undefined, and clear what an earlier style left.
    controller.updateSelected(el => ({
      ...{ fill: fill ?? noFill(el), line, lineW, color },
      ...(el.text && { text: withoutStyles(el.text, 'color') }), // or words could have the new fill's colour
    }))
  },
  effect(kind, glow) {
    // Asked once for the whole selection, before any change. If one of two elements has a shadow,
    // both get it; if both have it, both lose it.
    const isOn = controller.selection.every(el => el.shadow)
    controller.updateSelected(() => {
      if (kind === 'none') return { shadow: undefined, glow: undefined }
      return kind === 'shadow' ? { shadow: !isOn || undefined } : { glow }
    })
  },
  // An angle of 0 is stored as no `rot` at all.
  rotate: degrees =>
    controller.updateSelected(({ rot = 0 }) => ({ rot: wholeDegrees(rot + degrees) || undefined })),
  flip(axis) {
    const field = axis === 'h' ? 'flipH' : 'flipV'
    // As in a mirror, so one that is turned leans to the other side.
    controller.updateSelected(el =>
      el.kind === 'table'
        ? undefined
        : { [field]: !el[field] || undefined, rot: wholeDegrees(-(el.rot ?? 0)) || undefined },
    )
  },
  alignEls(how) {
    // The places are worked out together, since each can depend on the other elements, and then
    // looked up by id.
    const places = aligned(controller.selection, how, controller.stage)
    controller.updateSelected(({ id }) => places.get(id))
  },
  arrange(how) {
    const { slide, deck, state } = controller
    // The order covers the ids of the whole slide, not just the selected ones.
    if (!slide || !state.selected.length) return
    deck.stack(
      slide.id,
      restacked(
        slide.els.map(el => el.id),
        new Set(state.selected),
        how,
      ),
      state.selected,
    )
  },
})
