// The commands of a deck's theme, look, backgrounds and slide size.

import type { Controller } from '../../commands'
import { restyle } from '../../designs'
import {
  baseTheme,
  type DeckLook,
  type DeckTheme,
  MASTER_ID,
  NARROW_STAGE_W,
  type SlidePatch,
  type SlideSize,
  variantsOf,
} from '../../model'
import { changeTheme, leaveFileDesign, resizeSlides } from '../../structure'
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

/**
 * Each key is written out as undefined, so that laid over a look it clears the old value; a key
 * left out would clear nothing. `size` is not among them.
 */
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
  // Without an id it paints every slide and the master too, in one transaction.
  const paint = (ground: Pick<SlidePatch, 'bg' | 'backdrop'>, id?: string) =>
    deck.transact(() => {
      for (const each of id ? [id] : [...deck.ids(), MASTER_ID]) deck.setSlide(each, ground)
    })
  return {
    // Getters, so that each reading asks the deck anew instead of keeping what held when the
    // commands were made.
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
        // The file's own design is left before the theme changes, and all of it runs inside one
        // `restyle`.
        leaveFileDesign(deck)
        changeTheme(deck, () => {
          deck.setTheme(id)
          deck.setLook(THEME_ALONE)
        })
      }),
    setLook: patch => restyle(deck, () => changeTheme(deck, () => deck.setLook(patch))),
    slideSize(size) {
      const isWider = deck.stageW < NARROW_STAGE_W // as an upright page is
      // No question where nothing gets narrower: for 16:9, or from a stage narrower than
      // `NARROW_STAGE_W`. Otherwise the dialog decides, unless the deck has that size already.
      if (size === '16:9' || isWider) resizeSlides(deck, size, 'max')
      else if (deck.look.size !== size) controller.openDialog(SLIDE_SIZE_QUESTION)
    },
    resetBackgrounds: () => paint({ bg: null, backdrop: null }),
    setBackground(bg, all) {
      const { slide } = controller
      if (!slide) return
      // A slide without a background has undefined or null here; `??` makes both equal to the null
      // that asks for the theme's.
      const isItsOwn = bg === (slide.bg ?? null) // its picture goes with it to the others
      const isForAll = all || slide.id === MASTER_ID // what stands on the master is behind all slides
      // If the slide has '#fff' and a picture, '#fff' for all hands on both, while '#000' for all
      // clears the picture everywhere. Without `all` the picture is cleared even when the color
      // stays the same.
      paint({ bg, backdrop: all && isItsOwn ? slide.backdrop : null }, isForAll ? undefined : slide.id)
    },
  }
}
