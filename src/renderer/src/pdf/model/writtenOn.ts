// What a printed form has for writing on: rows of dots or strokes, and boxes to tick. Once something stands there they are
// ground like a ruled line, and no text of their line.

import { type Cluster, endOf, isBlank } from './clusters'
import type { Level, Rule } from './operations'

/** Signs beside each other. */
interface Ground {
  signs: Cluster[]
  x: number
  end: number
}

const DOTS = /^[._…‥․·]+$/ // with strokes between them for a date
const BOX = /^[☐□◻⬜▢○◯❏❑❒]$/
const FEWEST_DOTS = 4
// In font sizes.
const BESIDE = 0.6
const REACH = 0.8 // up or down, of what is written on it
const EDGE = 0.2 // where a word may end or begin

const CLEARANCE = 4.8 // points

const textOf = (signs: readonly Cluster[]) => signs.map(({ text }) => text).join('')

/** Whether it is a row of dots to write on, and nothing else. */
export const isDotted = (text: string) => DOTS.test(text) && text.length >= FEWEST_DOTS

/** The words of a text, the blanks between them, and its rows of dots. */
export const partedAtDots = (text: string): string[] => text.split(/( +|[._…‥․·]{4,})/).filter(Boolean)

/** The signs of all rows of dots among letters in the order in which they are read. */
export function dotsIn(read: readonly Cluster[]): ReadonlySet<Cluster> {
  const rows: Cluster[][] = [[]]
  for (const sign of read) {
    if (DOTS.test(sign.text)) rows.at(-1)!.push(sign)
    else if (rows.at(-1)!.length) rows.push([])
  }
  return new Set(rows.filter(row => isDotted(textOf(row))).flat())
}

function groundsIn(clusters: readonly Cluster[]): Ground[] {
  const grounds: Ground[] = []
  let last: Cluster | undefined
  for (const [i, sign] of clusters.entries()) {
    const isBetween =
      sign.text === '/' && !!last && DOTS.test(last.text) && DOTS.test(clusters[i + 1]?.text ?? '')
    const isDot = isBetween || DOTS.test(sign.text)
    if (isDot || BOX.test(sign.text)) {
      const goesOn =
        isDot &&
        !!last &&
        grounds.at(-1)?.signs.at(-1) === last &&
        !BOX.test(last.text) &&
        last.object === sign.object &&
        last.baseline === sign.baseline &&
        Math.abs(sign.x - endOf(last)) < BESIDE * sign.size
      if (goesOn) grounds.at(-1)!.signs.push(sign)
      else grounds.push({ signs: [sign], x: sign.x, end: endOf(sign) })
      grounds.at(-1)!.end = endOf(sign)
    }
    last = sign
  }
  return grounds.filter(({ signs }) => BOX.test(signs[0]!.text) || textOf(signs).length >= FEWEST_DOTS)
}

/**
 * The text of a page, the grounds that were written on, and the text objects that stand on them. These grounds part the
 * words beside them like borders.
 */
export function partedFromGround(clusters: readonly Cluster[]): {
  letters: readonly Cluster[]
  written: ReadonlySet<number>
  ground: readonly Cluster[]
  borders: readonly Rule[]
} {
  const written = new Set<number>()
  const borders: Rule[] = []
  const used = new Set<Cluster>()
  const grounds = groundsIn(clusters)
  const signs = new Set(grounds.flatMap(ground => ground.signs))
  const words = grounds.length ? clusters.filter(one => !isBlank(one) && !signs.has(one)) : []
  for (const { signs, x, end } of grounds) {
    const { text, baseline, size, object } = signs[0]!
    const edge = BOX.test(text) ? 0 : EDGE * size
    const standing = words.filter(letter => {
      const middle = letter.x + letter.w / 2
      return (
        letter.object !== object &&
        Math.abs(letter.baseline - baseline) < REACH * size &&
        middle > x + edge &&
        middle < end - edge
      )
    })
    for (const letter of standing) written.add(letter.object)
    if (!standing.length) continue
    for (const sign of signs) used.add(sign)
    borders.push({ x: (x + end) / 2, top: baseline - size, bottom: baseline })
  }
  const letters = used.size ? clusters.filter(cluster => !used.has(cluster)) : clusters
  return { letters, written, ground: [...used], borders }
}

/** Where text stands on the rows of dots and strokes. Arabic letters keep clear of dots, which would be read as theirs. */
export const writingLines = (clusters: readonly Cluster[]): Level[] =>
  groundsIn(clusters).flatMap(({ signs, x, end }) => {
    const { text, baseline } = signs[0]!
    if (BOX.test(text)) return []
    return [{ y: baseline - (text.startsWith('_') ? 0 : CLEARANCE), left: x, right: end }]
  })

/** The printed boxes to tick, each from side to side on the baseline of its line. */
export const tickBoxes = (clusters: readonly Cluster[]): Level[] =>
  groundsIn(clusters).flatMap(({ signs, x, end }) => {
    const { text, baseline } = signs[0]!
    return BOX.test(text) ? [{ y: baseline, left: x, right: end }] : []
  })
