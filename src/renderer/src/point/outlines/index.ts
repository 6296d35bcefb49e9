// What shapes look like: those that a deck offers, those that come in files, under the names that they have there, and
// freely drawn ones.
import type { SlideElement } from '../model'
import { OWN } from './own'
import { presetOutline } from './presets'

export { isPresetFigure, presetOutline } from './presets'
export { freeSides } from './room'

/** A shape with a path of its own, made of straight lines and curves: M, L, Q, C and Z. */
export const FREE = 'free'

interface Outline {
  data: string
  rule?: 'evenodd' | 'nonzero'
}

/** A shape of a later version is a rectangle. */
export function shapeOutline(
  el: Pick<SlideElement, 'shape' | 'guides' | 'path' | 'w' | 'h' | 'vw' | 'vh'>,
): Outline {
  const { shape = '', guides, path, w, h, vw, vh } = el
  if (shape === FREE && path) {
    const [sx, sy] = [w / (vw || 1), h / (vh || 1)]
    const data = path.replace(
      /(-?[\d.]+) (-?[\d.]+)/g,
      (_all, x, y) => `${(x * sx).toFixed(2)} ${(y * sy).toFixed(2)}`,
    )
    return { data, rule: 'evenodd' }
  }
  if (Object.hasOwn(OWN, shape)) return { data: OWN[shape](w, h) }
  return presetOutline(shape, w, h, guides) ?? { data: OWN.rect(w, h) }
}
