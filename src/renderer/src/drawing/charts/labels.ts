// Labels among marks that lie anywhere: each stands where it covers no other one.

import { type Box, type Point, text, widthOf } from './marks'

interface Letters {
  size: number
  ink: string
  weight?: number
}

type Write = (lines: readonly string[], places: readonly Point[], letters: Letters) => string

/** Writes at the first of some places that is free; where none is, nothing: two texts over each other are no text. */
export function apartLabels(): Write {
  const taken: Box[] = []
  return (lines, places, { size, ink, weight = 400 }) => {
    const height = 1.15 * size
    const [w, h] = [(Math.max(...lines.map(widthOf)) * size) / 11 / 2, (height * lines.length) / 2]
    const boxAt = ([x, y]: Point): Box => ({ left: x - w, right: x + w, top: y - h, bottom: y + h })
    const isFree = (place: Point) => {
      const { left, right, top, bottom } = boxAt(place)
      return !taken.some(box => box.left < right && left < box.right && box.top < bottom && top < box.bottom)
    }
    const place = places.find(isFree)
    if (!place) return ''
    taken.push(boxAt(place))
    const [x, y] = place
    return lines
      .map((line, i) => text(line, x, y + (i - (lines.length - 1) / 2) * height, 'middle', size, ink, weight))
      .join('')
  }
}
