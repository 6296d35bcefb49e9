// The buttons in the title row of a filtered list.

import type { Region } from '../geometry'
import { FILTER_BUTTON, FILTER_MARGIN } from '../targets'
import { ACCENT, FILTER, PAPER } from './colors'
import { fillBox, fillShape, outline, type Point, setStroke, snapped } from './pen'
import type { Scene } from './scene'

// In fractions of the button.
// biome-ignore format: one shape, one line
const FUNNEL: readonly Point[] = [[0.25, 0.3], [0.75, 0.3], [0.55, 0.55], [0.55, 0.8], [0.45, 0.72], [0.45, 0.55]]
// biome-ignore format: one shape, one line
const ARROW: readonly Point[] = [[0.3, 0.4], [0.7, 0.4], [0.5, 0.65]]

export function drawFilterButtons({ g, sheet, geo, zoom }: Scene, region: Region): void {
  const filter = sheet.field('filter')
  // Only a region that shows the title row, the first of the filter's range, has buttons to draw.
  if (!filter || !region.rows.lines.includes(filter.range.top)) return
  const { top, left, right } = filter.range
  const size = FILTER_BUTTON * zoom
  setStroke(g, FILTER.outline, 1)
  for (const c of region.cols.lines) {
    if (c < left || c > right) continue
    const cell = region.box(top, c)
    const x = geo.rtl ? cell.x + FILTER_MARGIN : cell.x + cell.w - size - FILTER_MARGIN
    const button = snapped({ x, y: cell.y + (cell.h - size) / 2, w: size, h: size })
    fillBox(g, button, PAPER)
    outline(g, button)
    // An empty list of criteria does not count as a filter, so such a column keeps its arrow
    // unless it has a rule.
    const isFiltered = !!(filter.criteria?.[c]?.length || filter.rules?.[c])
    // The half pixel matches the one by which the outline is shifted: for a button of size 16 at
    // 100, the outline runs from 100.5 to 116.5, and 0.5 across lands on its middle, 108.5.
    const place = ([across, down]: Point): Point => [
      button.x + 0.5 + across * size,
      button.y + 0.5 + down * size,
    ]
    fillShape(g, isFiltered ? ACCENT : FILTER.glyph, (isFiltered ? FUNNEL : ARROW).map(place))
  }
}
