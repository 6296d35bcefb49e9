// The commands of a deck's theme, look, backgrounds and slide size.

import type { Controller } from '../../commands'
import { restyle } from '../../designs'
import { baseTheme, type DeckLook, type DeckTheme, type SlideSize, variantsOf } from '../../model'
import { leaveFileDesign, resizeSlides } from '../../structure'
import { SLIDE_SIZE_QUESTION } from './SlideSizeQuestion'

export interface DesignCommands {
  readonly baseThemeId: string
  readonly look: DeckLook
  readonly variants: readonly DeckTheme[]
  setTheme(id: string): void
  setLook(patch: DeckLook): void
  slideSize(size: SlideSize): void
  resetBackgrounds(): void
  /** Null gives the theme's background back. */
  setBackground(color: string | null, all?: boolean): void
}

declare module '../../commands/contract' {
  interface PointCommands extends DesignCommands {}
}

const THEME_ALONE: DeckLook = {
  own: undefined,
  variant: undefined,
  colors: undefined,
  fonts: undefined,
  effects: undefined,
  bgStyle: undefined,
}

export function designCommands(controller: Controller): DesignCommands {
  const { deck } = controller
  const setBackground = (bg: string | null, all = false) =>
    deck.transact(() => {
      for (const id of all ? deck.ids() : [controller.slide?.id ?? ''])
        deck.setSlide(id, { bg, backdrop: null })
    })
  return {
    get baseThemeId() {
      return deck.theme
    },
    get look() {
      return deck.look
    },
    get variants() {
      return variantsOf(baseTheme(deck.theme, deck.look))
    },
    setTheme: id =>
      restyle(deck, () => {
        leaveFileDesign(deck)
        deck.setTheme(id)
        deck.setLook(THEME_ALONE)
      }),
    setLook: patch => restyle(deck, () => deck.setLook(patch)),
    slideSize(size) {
      if (size === '16:9') resizeSlides(deck, size, 'max')
      else if (deck.look.size !== size) controller.openDialog(SLIDE_SIZE_QUESTION)
    },
    resetBackgrounds: () => setBackground(null, true),
    setBackground,
  }
}
