// Faces: which files of a family documents need.
import type { FontFace } from '../../bridge'

/** A weight of three or four digits, with an "i" for italic. */
const VARIANT = /^(\d{3,4})(i?)$/

export const cleanVariants = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter(variant => typeof variant === 'string' && VARIANT.test(variant)) : []

const nearest = (weights: readonly number[], wanted: number) =>
  weights.reduce((best, weight) => (Math.abs(weight - wanted) < Math.abs(best - wanted) ? weight : best))

/** A regular and a bold face, upright and italic, as far as the family has them. */
export function pickFaces(variants: readonly string[]): FontFace[] {
  const faces: FontFace[] = []
  for (const style of ['normal', 'italic'] as const) {
    const weights = variants
      .filter(variant => variant.endsWith('i') === (style === 'italic'))
      .map(variant => Number.parseInt(variant, 10))
    if (!weights.length) continue
    const [regular, bold] = [nearest(weights, 400), nearest(weights, 700)]
    faces.push({ weight: regular, style })
    if (bold > regular) faces.push({ weight: bold, style })
  }
  return faces
}
