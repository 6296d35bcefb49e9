// Letters that a font names, but draws otherwise than the page does: a glyph that stands for "Th" may be found under "T".

import type { LetterSample } from '../model/analysis'

const SIZE = 100
const ALIKE = 0.5

/** `font` is how the named letters are set. */
export function misdrawnIn(signs: readonly LetterSample[], font: string): string[] {
  const context = new OffscreenCanvas(1, 1).getContext('2d')
  if (!context) return []
  const shapeOf = (text: string, font: string) => {
    context.font = font
    const shape = context.measureText(text)
    return [
      shape.width,
      shape.actualBoundingBoxLeft,
      shape.actualBoundingBoxRight,
      shape.actualBoundingBoxAscent,
      shape.actualBoundingBoxDescent,
    ]
  }
  const [misdrawn, right] = [new Set<string>(), new Set<string>()]
  for (const { letter, sign, font: loadedName } of signs) {
    const [first = ''] = letter
    const drawn = shapeOf(sign, `${SIZE}px ${loadedName}`)
    const isSame = shapeOf(first, font).every((value, i) => Math.abs(value - drawn[i]!) < ALIKE)
    if (letter === first) (isSame ? right : misdrawn).add(first)
    else if (isSame) misdrawn.add(first)
  }
  return [...misdrawn].filter(letter => !right.has(letter)) // a font may have several shapes of one
}
