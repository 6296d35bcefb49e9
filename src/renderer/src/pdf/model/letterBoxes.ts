// What was written into a field with a box for each letter is one text, however far its letters stand apart.

import { leaning } from './arabic'
import { type Cluster, endOf, isBlank } from './clusters'
import { type Box, holds } from './geometry'
import type { LineFrame } from './lineFrame'
import type { Line } from './lines'

export interface LetterBoxes extends Box {
  letters: number
}

/** Whether a text begins in the last box. Numbers fill the boxes from the left on every form. */
const isFromRight = (text: string): boolean => leaning(text) > 0

/** Where a text stands in the boxes between two places. */
export const sideInBoxes = (text: string, { from, to }: Pick<LineFrame, 'from' | 'to'>) =>
  isFromRight(text) ? { rtl: true, at: to, share: 1 } : { rtl: false, at: from, share: 0 }

/** With a blank for each box that was left out between them; nothing where they do not stand in the boxes as a text does. */
function asText(letters: readonly Cluster[], { x, w, letters: count }: LetterBoxes): Cluster[] | undefined {
  const pitch = w / count
  const boxes = letters.map(letter => Math.floor(((letter.x + endOf(letter)) / 2 - x) / pitch))
  // Some programs write Arabic from the first box on as well.
  const isAtEnd = boxes.at(-1) === count - 1 && isFromRight(letters.map(({ text }) => text).join(''))
  if (!isAtEnd && boxes[0] !== 0) return undefined
  if (boxes.some((box, i) => box === boxes[i - 1])) return undefined
  return letters.flatMap((letter, i) => {
    const first = i ? boxes[i - 1]! + 1 : boxes[i]!
    const blanks = Array.from({ length: boxes[i]! - first }, (_none, n): Cluster => {
      const place = { x: x + (first + n) * pitch, w: pitch }
      return { ...letter, ...place, text: ' ', glyphs: [], source: 'font' }
    })
    return [...blanks, letter]
  })
}

/** All lines, those in one field as a single one. Tells in which it stands. */
export function joinedInBoxes(
  lines: readonly Line[],
  fields: readonly LetterBoxes[],
): { lines: Line[]; boxesOf: ReadonlyMap<Line, LetterBoxes> } {
  const boxesOf = new Map<Line, LetterBoxes>()
  let rest = [...lines]
  for (const field of fields) {
    const place = [field.x, field.y, field.x + field.w, field.y + field.h] as const
    const own = rest.filter(({ clusters, baseline }) =>
      clusters.every(letter => holds(place, (letter.x + endOf(letter)) / 2, baseline - letter.size / 4)),
    )
    const letters = own.flatMap(line => line.clusters).filter(letter => !isBlank(letter))
    const clusters = asText(
      letters.sort((a, b) => a.x - b.x),
      field,
    )
    if (!clusters) continue
    const whole = { clusters, baseline: own[0]!.baseline }
    boxesOf.set(whole, field)
    rest = [...rest.filter(line => !own.includes(line)), whole]
  }
  return { lines: rest, boxesOf }
}
