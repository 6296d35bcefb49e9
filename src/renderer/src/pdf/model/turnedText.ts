// Turned text, such as a stamp's: programs may draw it letter by letter, from the left.

import { readLine } from './arabic'
import { plain } from './clusters'

/** As the renderer reads a page. */
export interface TextPiece {
  str: string
  dir?: string
  transform: readonly number[]
  width: number
}

const GAP = 0.5 // font sizes, between two pieces of a line at most
const OFF_LINE = 0.1

/** How far the second piece begins along the line of the first one; nothing where it stands on another. */
function along(first: TextPiece, second: TextPiece): number | undefined {
  const [a = 0, b = 0, c = 0, d = 0, x = 0, y = 0] = first.transform
  const [unit, size] = [Math.hypot(a, b), Math.hypot(c, d)]
  const [dx, dy] = [second.transform[4]! - x, second.transform[5]! - y]
  const isAlike = [a, b, c, d].every((value, i) => Math.abs(value - second.transform[i]!) < OFF_LINE)
  const isOnLine = Math.abs(a * dy - b * dx) / unit < OFF_LINE * size
  return isAlike && isOnLine ? (a * dx + b * dy) / unit : undefined
}

function goesOn(last: TextPiece, next: TextPiece): boolean {
  const at = along(last, next)
  return (
    at !== undefined && Math.abs(at - last.width) < GAP * Math.hypot(last.transform[2]!, last.transform[3]!)
  )
}

function joined<Piece extends TextPiece>(pieces: readonly Piece[]): Piece {
  const [first, last] = [pieces[0]!, pieces.at(-1)!]
  const signs = pieces.flatMap(({ str, dir }, object) => {
    const letters = [...str].map(letter => ({ text: plain(letter), object, source: 'font' }))
    return dir === 'rtl' ? letters.reverse() : letters
  })
  const str = readLine(signs, true)?.text ?? signs.map(({ text }) => text).join('')
  return { ...first, str, width: (along(first, last) ?? 0) + last.width }
}

/** Pieces on one line are one, as it was typed. */
export function turnedLines<Piece extends TextPiece>(pieces: readonly Piece[]): Piece[] {
  const lines: Piece[][] = []
  for (const piece of pieces) {
    const line = lines.at(-1)
    if (line && goesOn(line.at(-1)!, piece)) line.push(piece)
    else lines.push([piece])
  }
  return lines.map(line => (line.length > 1 ? joined(line) : line[0]!))
}
