// Rules and dark fills of a table, taken out of its picture: the engine reads nothing between them.

export interface GrayPicture {
  /** Row by row, from 0 for black to 255 for white. */
  pixels: Uint8ClampedArray
  width: number
  height: number
}

const WHITE = 255
/** Shades that differ by less are one fill. */
const SAME_FILL = 16
/** Fainter than text, but still seen by the engine. */
const RULE = 225
/** A dark band of fewer rows is a rule. */
const THINNEST_FILL = 12
/** In a small picture a letter's stem, or the line along which Arabic letters join, is a fifth of the whole too. */
const SHORTEST_RULE = { level: 120, upright: 50 }

const rowOf = ({ pixels, width }: GrayPicture, y: number) => pixels.subarray(y * width, (y + 1) * width)

function medianOf(values: Uint8ClampedArray): number {
  const counts = new Uint32Array(WHITE + 1)
  for (const value of values) counts[value]++
  let seen = 0
  return counts.findIndex(count => {
    seen += count
    return seen * 2 >= values.length
  })
}

/** The rows from `top` to before `bottom` get a white ground, and what stood out from their fill becomes dark. */
function liftFill(picture: GrayPicture, top: number, bottom: number, fill: number): void {
  for (let y = top; y < bottom; y++) {
    const row = rowOf(picture, y)
    const isFill = (value: number) => Math.abs(value - fill) < SAME_FILL
    const last = row.findLastIndex(isFill)
    for (let x = Math.max(0, row.findIndex(isFill)); x <= last; x++) {
      row[x] = WHITE - (Math.abs(row[x] - fill) * WHITE) / Math.max(fill, WHITE - fill)
    }
  }
}

/** Coloured title rows, shaded rows, and pictures of a dark screen. */
function liftFills(picture: GrayPicture): void {
  const medians = Array.from({ length: picture.height }, (_, y) => medianOf(rowOf(picture, y)))
  for (let top = 0, y = 1; y <= picture.height; y++) {
    if (Math.abs(medians[y] - medians[top]) < SAME_FILL) continue
    if (medians[top] < WHITE - 10 && y - top >= THINNEST_FILL) liftFill(picture, top, y, medians[top])
    top = y
  }
}

/** The rows or the columns of a picture. */
interface Lines {
  count: number
  length: number
  /** Steps among the pixels: to the next of a line, and to the next line. */
  along: number
  across: number
  /** No shorter run is a rule. */
  least: number
}

function markRuns(
  pixels: Uint8ClampedArray,
  marks: Uint8Array,
  { count, length, along, across, least }: Lines,
) {
  const shortest = Math.max(length / 5, Math.min(length * 0.8, least))
  for (let line = 0; line < count; line++) {
    for (let from = 0, i = 0; i <= length; i++) {
      if (i < length && pixels[line * across + i * along] < RULE) continue
      if (i - from > shortest) for (let at = from; at < i; at++) marks[line * across + at * along] = 1
      from = i + 1
    }
  }
}

export function eraseRules(picture: GrayPicture): void {
  const { pixels, width, height } = picture
  liftFills(picture)
  const marks = new Uint8Array(pixels.length)
  markRuns(pixels, marks, {
    count: height,
    length: width,
    along: 1,
    across: width,
    least: SHORTEST_RULE.level,
  })
  markRuns(pixels, marks, {
    count: width,
    length: height,
    along: width,
    across: 1,
    least: SHORTEST_RULE.upright,
  })
  for (let i = 0; i < marks.length; i++) {
    // With the blurred edge beside the rule.
    if (marks[i] || marks[i - 1] || marks[i + 1] || marks[i - width] || marks[i + width]) pixels[i] = WHITE
  }
}
