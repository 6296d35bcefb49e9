// The commands on comments.

import type { Controller } from '../../commands'
import { changeComments, commentedSlide } from '../../review'

export interface CommentCommands {
  /** On all slides together. */
  readonly commentTotal: number
  /** A slide with comments shows its marker. */
  readonly markup: boolean
  newComment(): void
  stepComment(dir: 1 | -1): void
  /** Those of the current slide, or the resolved ones of the deck, or all. */
  deleteComments(which: 'slide' | 'done' | 'all'): void
  toggleMarkup(): void
}

/**
 * Merges these commands into the shared contract, which gives `cmd` their types in the buttons.
 */
declare module '../../commands/contract' {
  interface PointCommands extends CommentCommands {}
}

export const COMMENTS_PANE = 'comments'

/**
 * Markers show from the start. The pane reads `focusTick` through this same function.
 */
export const commentSlice = () => ({ markup: true, focusTick: 0 })

export function commentCommands(controller: Controller): CommentCommands {
  const { deck } = controller
  // Changed in place, so whoever changes it must call `redraw` afterwards for the change to show.
  const state = controller.slice(commentSlice)
  return {
    get commentTotal() {
      return controller.slides.reduce((total, { comments }) => total + (comments?.length ?? 0), 0)
    },
    get markup() {
      return state.markup
    },
    newComment() {
      if (controller.state.view === 'master') controller.cmd.setView('normal') // comments are on slides
      // A count and not a flag: with the pane already open, going from 1 to 2 still asks for the
      // focus again.
      state.focusTick++
      controller.set({ panel: COMMENTS_PANE })
      controller.redraw()
    },
    stepComment(dir) {
      // Steps between slides, not between single comments: what is revealed is the slide found.
      const slide = commentedSlide(controller.slides, controller.index, dir)
      if (!slide) return controller.host.toast('لا توجد تعليقات في العرض')
      controller.reveal(slide.id)
      controller.set({ panel: COMMENTS_PANE })
    },
    deleteComments(which) {
      // One transaction for all slides. The filter says what stays: for 'done' the open comments,
      // for 'slide' and 'all' none, as its first test fails for each comment.
      deck.transact(() => {
        for (const slide of which === 'slide' ? [controller.slide] : deck.all()) {
          if (slide)
            changeComments(deck, slide.id, list => list.filter(({ done }) => which === 'done' && !done))
        }
      })
    },
    toggleMarkup() {
      state.markup = !state.markup
      controller.redraw()
    },
  }
}
