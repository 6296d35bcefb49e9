// Fonts whose glyphs are drawings (Type 3): they may bring their own size, whatever the one that the page asks for.

import type { PdfRect } from './geometry'

const USUAL_UNIT = 0.001
const PLAUSIBLE = 2 // times the nominal size, or a part of it, that all glyphs together are high
const MISLEADING = 10 // times smaller than a glyph: such a box says nothing

type Box = ArrayLike<number>

/** In text space. Some such fonts stand on their head. */
export function emOf(size: number, matrix: Box | undefined, box: Box | undefined): number {
  if (!matrix || !box || matrix[3] === USUAL_UNIT) return size
  const height = Math.abs(box[3]! - box[1]!) * matrix[3]! || 1
  const isNominal = Math.abs(height) < PLAUSIBLE && Math.abs(height) > 1 / PLAUSIBLE
  return size > 1 && isNominal ? size : size * height
}

const BOUNDS = /^\s*(?:[-+.\d]+\s+){2}([-+.\d]+)\s+([-+.\d]+)\s+([-+.\d]+)\s+([-+.\d]+)\s+d1\b/

/** The box around a font's glyphs, from their own commands where the font's says nothing, as the renderer has it. */
export function boxAround(given: PdfRect, glyphs: () => Iterable<string>): PdfRect {
  const diagonal = ([x0, y0, x1, y1]: PdfRect) => Math.hypot(x1 - x0, y1 - y0)
  let found: PdfRect | undefined
  for (const glyph of glyphs()) {
    const bounds = BOUNDS.exec(glyph)?.slice(1).map(Number)
    if (!bounds) continue
    const [a, b, c, d] = bounds as [number, number, number, number]
    const own: PdfRect = [Math.min(a, c), Math.min(b, d), Math.max(a, c), Math.max(b, d)]
    if (own[0] === own[2] || own[1] === own[3] || diagonal(own) < MISLEADING * diagonal(given)) continue
    found = found
      ? [
          Math.min(found[0], own[0]),
          Math.min(found[1], own[1]),
          Math.max(found[2], own[2]),
          Math.max(found[3], own[3]),
        ]
      : own
  }
  return found ?? given
}
