// The writer counts in the stage's measures. Masters that came with the deck count in those of their file's slides, and
// then the slides before them do too.

import type { Fit } from '../slideSize'
import { EMU_PER_PX } from '../units'

const MEASURED =
  /<a:(?:off|ext|ln[LRTB]?|tr|gridCol|tcPr|(?:lvl\d)?pPr|bodyPr|\w*[rR]Pr|outerShdw|glow|spcPts)\s[^>]*/g
const LENGTH = / (x|y|cx|cy|w|h|sz|spc|val|mar[LRTB]|indent|[ltrb]Ins|blurRad|dist|rad)="(-?\d+)"/g
const SMALLEST_TYPE = 100

/** Without `fit`, the XML as it is. */
export function fitted(xml: string, fit?: Fit): string {
  if (!fit) return xml
  const { scale, mapping } = fit
  const start: Record<string, number> = { x: mapping.x * EMU_PER_PX, y: mapping.y * EMU_PER_PX }
  return xml.replace(MEASURED, element =>
    element.replace(LENGTH, (_all, name: string, length: string) => {
      const measured = Math.round((Number(length) - (start[name] ?? 0)) / scale)
      return ` ${name}="${name === 'sz' ? Math.max(SMALLEST_TYPE, measured) : measured}"`
    }),
  )
}
