// What shapes look like: those that a deck offers, and those that come in files, under the names that they have there.
import { OWN } from './own'
import { presetOutline } from './presets'

export { isPresetFigure, presetOutline } from './presets'

interface Outline {
  data: string
  rule?: 'evenodd' | 'nonzero'
}

/** A shape of a later version is a rectangle. */
export function shapeOutline(
  shape: string,
  w: number,
  h: number,
  guides?: Readonly<Record<string, number>>,
): Outline {
  if (Object.hasOwn(OWN, shape)) return { data: OWN[shape](w, h) }
  return presetOutline(shape, w, h, guides) ?? { data: OWN.rect(w, h) }
}
