// The word of a line that the pointer stands at, on the page: strokes and wide blanks may set it elsewhere than its text.

import type { TextBlock } from './analysis'
import { drawnOrder } from './arabic'

type PrintedLine = Pick<TextBlock, 'words' | 'rtl' | 'x' | 'w'>

const LETTER = /[\p{L}\p{N}]/u
const WORD = /[\p{L}\p{N}](?:.*[\p{L}\p{M}\p{N}])?/u // without the signs around it

/** Where it begins and ends in the line's text. */
export function wordAt(
  { words, rtl, x, w }: PrintedLine,
  at: number,
): [from: number, to: number] | undefined {
  const whole = words.reduce((sum, word) => sum + word.w, 0)
  const signs = words.map(({ text }) => LETTER.exec(text)?.[0] ?? text)
  let end = x
  const found = drawnOrder(signs, rtl).find(place => {
    end += (words[place]!.w / whole) * w
    return at < end
  })
  const word = found === undefined ? null : WORD.exec(words[found]!.text)
  if (!word) return undefined
  const before = words.slice(0, found).reduce((sum, { text }) => sum + text.length, word.index)
  return [before, before + word[0].length]
}
