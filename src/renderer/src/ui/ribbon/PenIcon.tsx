// The picture of one pen on a Draw tab.

import { useId } from 'react'
import type { PenSpec } from '../../ink'

/**
 * A pencil looks the same whatever its `color`: body, cone and point come from here, and the bar
 * below is `BAR`.
 */
const PENCIL = { body: '#9ca3af', cone: '#f3d9a4', point: '#374151' }
/**
 * Drawn at offsets `i / 2`, so 0, 0.5 and 1; another number of colours needs another divisor. They
 * are React keys too, and must differ.
 */
const GALAXY = ['#1e1b4b', '#6d28d9', '#0ea5e9']
const CONE = '#e5e7eb'
const SPARKLE = '#16a34a'
const BAR = '#111827'

export function PenIcon({ pen: { kind, color, width } }: { pen: PenSpec }) {
  // `url(#…)` is looked up in the whole document, so each icon needs a gradient id of its own.
  const gradient = useId()
  const pen = { body: kind === 'galaxy' ? `url(#${gradient})` : color, cone: CONE, point: color }
  const { body, cone, point } = kind === 'pencil' ? PENCIL : pen
  // Half the width, held between 0 and 4: a width of 3 gives 1.5, and 8 or more gives 4. The bar
  // starts at `40 - bar`, so it grows upwards from the bottom edge.
  const bar = Math.max(0, Math.min(4, width / 2))
  return (
    <svg className="pen-icon" width="22" height="40" viewBox="0 0 22 40" aria-hidden="true">
      {kind === 'galaxy' && (
        <linearGradient id={gradient} x2="1" y2="1">
          {GALAXY.map((stop, i) => (
            <stop key={stop} offset={i / 2} stopColor={stop} />
          ))}
        </linearGradient>
      )}
      {kind === 'highlighter' ? (
        <g>
          <rect x="4" y="0.5" width="14" height="22" rx="2" fill={color} />
          <path d="M7 22.5h8v6l-8 4z" fill={color} />
        </g>
      ) : (
        <g>
          <rect x="5" y="0.5" width="12" height="22" rx="2" fill={body} />
          <path d="M5.5 22.5h11l-3.5 7h-4z" fill={cone} />
          <path d="M9 29.5h4l-2 4.5z" fill={point} />
        </g>
      )}
      {kind === 'shape' && <path d="M3 26l2 3-2 3-2-3zM19 28l2 2.5-2 2.5-2-2.5z" fill={SPARKLE} />}
      <rect
        x="3"
        y={40 - bar}
        width="16"
        height={bar}
        opacity="0.5"
        fill={kind === 'highlighter' ? color : BAR}
      />
    </svg>
  )
}
