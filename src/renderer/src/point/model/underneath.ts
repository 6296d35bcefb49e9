// What lies under an element: the colour of its slide, or of what covers that there.

import type { Box, NewElement, SlideElement } from './records'
import type { DeckTheme } from './themes'

/** A colour, or a picture where there is none. */
type Area = Box & Pick<SlideElement, 'fill'>

/** What lies behind a slide's own elements. */
export interface Ground {
  color?: string // none where a picture fills the slide
  farColor?: string // where it runs into another
  areas: Area[] // artwork on it, bottom first
}

export function areaOf({ kind, shape, fill, hide, x, y, w, h }: NewElement, { accent }: DeckTheme): Area[] {
  if (hide || kind === 'ink' || shape === 'line' || fill === 'none' || (kind === 'text' && !fill)) return []
  return [{ x, y, w, h, fill: fill ?? (kind === 'shape' ? accent : undefined) }]
}

/** The middle of the other element lies on this one. */
export const covers = (area: Area, { x, y, w, h }: Box): boolean =>
  area.fill !== 'none' &&
  Math.abs(x + w / 2 - area.x - area.w / 2) < area.w / 2 &&
  Math.abs(y + h / 2 - area.y - area.h / 2) < area.h / 2

/** None where that is a picture. */
export function colorUnder(el: Box, { color, areas }: Ground): string | undefined {
  const area = areas.findLast(area => covers(area, el))
  return area ? area.fill : color
}
