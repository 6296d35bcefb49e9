// Text boxes that are as high as their words.

import type { DeckTheme, Direction, ElementPatch, SlideElement } from '../model'
import { wordsHeights } from './render'

/** Above and below the words together, in px. */
export const WORD_MARGINS = 12

/** Boxes of a layout keep their room, and one that hangs at its foot would push its words down. */
export const canGrow = ({ kind, ph, field, rot, valign }: SlideElement): boolean =>
  kind === 'text' && !ph && !field && !rot && valign !== 'bottom'

/** One that is as high as its words stays so where it becomes wider or narrower. */
export function withWordsHeight(
  el: SlideElement,
  size: ElementPatch,
  theme: DeckTheme,
  dir: Direction,
): ElementPatch {
  const { w = el.w, h = el.h } = size
  if (w === el.w || h !== el.h || !el.text || !canGrow(el)) return size
  const [before, after] = wordsHeights([el, { ...el, w }], theme, dir).map(height => height + WORD_MARGINS)
  return Math.abs(before - el.h) > 1 ? size : { ...size, h: after }
}
