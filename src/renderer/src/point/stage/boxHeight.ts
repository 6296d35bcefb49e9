// Text boxes that are as high as their words.

import type { Deck, DeckTheme, Direction, ElementPatch, SlideElement } from '../model'
import { deckDir } from '../text/direction'
import { wordsHeights } from './render'

/** Above and below the words together, in px. */
export const WORD_MARGINS = 12

/** Boxes of a layout keep their room, and one that hangs at its foot would push its words down. */
export const canGrow = ({ kind, ph, field, rot, valign }: SlideElement): boolean =>
  kind === 'text' && !ph && !field && !rot && valign !== 'bottom'

/** What changes how high the words are. */
const LAID_OUT = ['w', 'text', 'size', 'font', 'lineHeight', 'spacing', 'cols'] as const

/**
 * One that is as high as its words stays so when they or their room change, and one that holds them goes on holding them. They may
 * reach into its margins, as on a slide that was made smaller.
 */
export function withWordsHeight(
  el: SlideElement,
  patch: ElementPatch,
  theme: DeckTheme,
  dir: Direction,
): ElementPatch {
  const next: SlideElement = { ...el, ...patch }
  if (next.h !== el.h || LAID_OUT.every(key => next[key] === el[key])) return patch
  if (!el.text || !next.text || !canGrow(el)) return patch
  const [before, after] = wordsHeights([el, next], theme, dir).map(height => height + WORD_MARGINS)
  const isAsHigh = Math.abs(before - el.h) <= 1
  const isHeld = before - WORD_MARGINS <= el.h
  const isChanged = after !== before && (isAsHigh || (isHeld && after > Math.max(el.h, before)))
  return isChanged ? { ...patch, h: after } : patch
}

/** One step of undo, in which text boxes anywhere in the deck stay as high as the words that `change` gives them. */
export function withBoxHeights<Answer>(deck: Deck, change: () => Answer): Answer {
  const slides = () => [...deck.all(), deck.master()].flatMap(slide => slide ?? [])
  return deck.transact(() => {
    const before = new Map(slides().map(({ id, els }) => [id, new Map(els.map(el => [el.id, el]))]))
    const answer = change()
    for (const { id, els } of slides()) {
      for (const el of els) {
        const was = before.get(id)?.get(el.id)
        if (!was || was === el) continue
        const { h } = withWordsHeight(was, el, deck.drawnTheme, deckDir(deck))
        deck.updateEl(id, el.id, { h })
      }
    }
    return answer
  })
}
