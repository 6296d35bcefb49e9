// Formulas in their line: as large as the text around them, and as low as their signs reach.
import { drawingOf } from '../../drawing/spec'

/** The size of the text, in px, beside which a formula's picture has its own size. */
const FORMULA_TEXT = 18.55

export interface FormulaPlace {
  /** In em of the text around it; none for a formula that somebody gave a size of its own. */
  width?: number
  /** The share of its height that hangs below the line. */
  depth: number
  /** Higher than a line of text, as fractions are. */
  isHigh: boolean
}

/** For a picture's attributes; null for what is no formula. */
export function formulaPlace(attrs: Record<string, any>): FormulaPlace | null {
  const drawing = drawingOf(attrs)
  if (drawing?.kind !== 'equation') return null
  // The picture's origin is on the line.
  const [, top, , height] = (/ viewBox="([^"]+)"/.exec(drawing.svg)?.[1] ?? '').split(' ').map(Number)
  const depth = height > 0 ? Math.max(0, (top + height) / height) : 0
  const inText = drawing.w === attrs.width && drawing.h === attrs.height
  const isHigh = drawing.h > 1.5 * FORMULA_TEXT
  return { depth, isHigh, ...(inText && { width: attrs.width / FORMULA_TEXT }) }
}
