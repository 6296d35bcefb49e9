// The ruler above each page, in centimetres from the sheet's start side.

import { span, toolState } from '../../commands'

const CM = 96 / 2.54 // px
export const RULER_HEIGHT = 24 // px

export const rulerState = toolState(() => ({ shown: true }))

export function Ruler({ width, rtl }: { width: number; rtl: boolean }) {
  return (
    <div
      className="paper-ruler"
      dir={rtl ? 'rtl' : 'ltr'}
      style={{ height: RULER_HEIGHT }}
      aria-hidden="true"
    >
      {span(0, Math.floor(width / CM)).map(mark => (
        <span key={mark} style={{ width: CM }}>
          {mark}
        </span>
      ))}
    </div>
  )
}
