// The shapes that can be put on a slide, and the colours offered for them.

import { tr } from '../../../i18n'
import { shapeOutline } from '../../outlines'
import './pickers.css'

/**
 * Keeps the shapes on offer as pairs of an id and an Arabic label, and draws one button for each
 * in the order of the list. An id goes two ways, to `shapeOutline` for the icon and to `onPick`
 * when its button is pressed, so both must understand it. `ShapePicker` does not use `FILLS`; that
 * list is for other callers.
 */
export const SHAPES = [
  { id: 'rect', label: 'مستطيل' },
  { id: 'roundRect', label: 'مستطيل بزوايا مستديرة' },
  { id: 'ellipse', label: 'شكل بيضاوي' },
  { id: 'triangle', label: 'مثلث' },
  { id: 'diamond', label: 'معيّن' },
  { id: 'hexagon', label: 'سداسي' },
  { id: 'star', label: 'نجمة' },
  { id: 'rightArrow', label: 'سهم لليمين' },
  { id: 'leftArrow', label: 'سهم لليسار' },
  { id: 'callout', label: 'وسيلة شرح' },
  { id: 'line', label: 'خط' },
]

/** They follow the theme's own colours. */
export const FILLS = [
  ...['#c43e1c', '#e8590c', '#f4b740', '#3f7d3a', '#0f6e6e', '#2e75b6'],
  ...['#6b4fa0', '#a8141c', '#1d2733', '#5e6b78', '#d9dde3', '#ffffff'],
]

/** Inside a margin of 2 in a box of 40 × 28. */
const shapeIcon = (shape: string) => shapeOutline({ shape, w: 36, h: 24 }).data

/**
 * Filling paints nothing for a line, which encloses no area, so that shape alone gets a stroke. A
 * stroke of 2 reaches 1 unit to each side of its path and stays within the margin.
 */
export function ShapePicker({ onPick }: { onPick: (id: string) => void }) {
  return (
    <div className="slide-shapes">
      {SHAPES.map(({ id, label }) => (
        <button
          key={id}
          type="button"
          aria-label={tr(label)}
          title={tr(label)}
          data-ar={label}
          onClick={() => onPick(id)}
        >
          <svg width={34} height={24} viewBox="-2 -2 40 28" aria-hidden="true">
            <path
              d={shapeIcon(id)}
              fill="currentColor"
              stroke={id === 'line' ? 'currentColor' : 'none'}
              strokeWidth={2}
            />
          </svg>
        </button>
      ))}
    </div>
  )
}
