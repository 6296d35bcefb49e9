// What the layers over the cells share: their box, and a wheel that still scrolls the grid.

import type { CSSProperties, WheelEvent } from 'react'
import type { SheetController } from '../../commands'
import type { GridGeometry } from '../../grid'

/** The pane without its headers and scrollbars, in the grid's pixels. */
export function cellArea({ rtl, width, headW, headH, client }: GridGeometry) {
  const area = {
    left: rtl ? width - client.w : headW,
    top: headH,
    width: client.w - headW,
    height: client.h - headH,
  }
  return area satisfies CSSProperties
}

/** A layer stands beside the element that scrolls, which never hears of a wheel over it. */
export function wheelGrid({ grid, sheet }: SheetController, event: WheelEvent): void {
  if (!grid || event.ctrlKey) return
  const { x, y } = grid.scrollPos()
  if (event.shiftKey) grid.scrollTo(x + (event.deltaY || event.deltaX), y)
  else grid.scrollTo(x + (sheet.field('rtl') ? -event.deltaX : event.deltaX), y + event.deltaY)
}
