// Text boxes that are as high as their words.

import type { DeckTheme, Direction, ElementPatch, SlideElement } from '../model'
import { wordsHeights } from './render'

/** Above and below the words together, in px. */
export const WORD_MARGINS = 12

/** Boxes of a layout keep their room, and one that hangs at its foot would push its words down. */
export const canGrow = ({ kind, ph, field, rot, valign }: SlideElement): boolean =>
  kind === 'text' && !ph && !field && !rot && valign !== 'bottom'

/** What changes how high the words are. */
const LAID_OUT = ['w', 'text', 'size', 'font', 'lineHeight', 'spacing', 'cols'] as const

/** One that is as high as its words stays so when they or their room change, and one that holds them goes on holding them. */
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
  const isChanged = after !== before && (isAsHigh || (before < el.h && after > el.h))
  return isChanged ? { ...patch, h: after } : patch
}
