// What the editor remembers of transitions and animations apart from the deck.

import type { Controller } from '../../commands'
import type { SlideAnimation } from '../../model'

export const ANIMATIONS_TAB = 'حركات'
export const ANIMATION_PANE = 'animations'

interface MotionState {
  chosen: string | null // the id of an animation
  painted: readonly SlideAnimation[] | null // what the painter carries
  autoPreview: boolean
  /** Without `play` it is of the transition. */
  preview: { key: number; play?: readonly SlideAnimation[] } | null
}

function motionSlice(): MotionState & { onSlideChange(): void } {
  return {
    chosen: null,
    painted: null,
    autoPreview: true,
    preview: null,
    onSlideChange() {
      this.preview = null
    },
  }
}

export const motionOf = (controller: Controller): Readonly<MotionState> => controller.slice(motionSlice)

export function setMotion(controller: Controller, patch: Partial<MotionState>): void {
  Object.assign(controller.slice(motionSlice), patch)
  controller.redraw()
}

/** It starts anew when it is asked for again. In a view without the canvas there is nowhere to play it. */
export function startPreview(controller: Controller, play?: readonly SlideAnimation[]): void {
  if (!controller.canvas || play?.length === 0) return
  controller.edit(null)
  setMotion(controller, { preview: { key: controller.getVersion(), play } })
}
