// The word of a line that the pointer stands at, on the page: strokes and wide blanks may set it elsewhere than its text.

import type { TextBlock } from './analysis'
import { drawnOrder } from './arabic'
import type { FieldWay } from './fieldOrder'
import { LEADERS } from './lineFrame'
import { isDotted, partedAtDots } from './writtenOn'

type PrintedLine = Pick<TextBlock, 'words' | 'rtl' | 'x' | 'w'>

const LETTER = /[\p{L}\p{N}]/u
const SIGNS = /\S+/
const WORD = /[\p{L}\p{N}](?:.*[\p{L}\p{M}\p{N}])?/u // without the signs around it

type Span = [from: number, to: number]

/** Where it begins and ends in the line's text. */
export function wordAt({ words, rtl, x, w }: PrintedLine, at: number): Span | undefined {
  const whole = words.reduce((sum, word) => sum + word.w, 0)
  const signs = words.map(({ text }) => LETTER.exec(text)?.[0] ?? text)
  let end = x
  const found = drawnOrder(signs, rtl).find(place => {
    end += (words[place]!.w / whole) * w
    return at < end
  })
  const { text = '' } = words[found ?? -1] ?? {}
  const word = WORD.exec(text) ?? SIGNS.exec(text)
  if (!word) return undefined
  const before = words.slice(0, found).reduce((sum, { text }) => sum + text.length, word.index)
  return [before, before + word[0].length]
}

/** The dots there that a printed form leaves to be written on. Those before a page number belong to their line. */
export function dotsAt(line: PrintedLine, at: number): Span | undefined {
  const text = line.words.map(word => word.text).join('')
  const found = LEADERS.test(text) ? undefined : wordAt(line, at)
  return found && isDotted(text.slice(...found)) ? found : undefined
}

/** The next or last such dots in a text, from where something is selected. */
export function dotsBeside(text: string, [from, to]: Span, way: FieldWay): Span | undefined {
  if (LEADERS.test(text)) return undefined
  let end = 0
  const rows = partedAtDots(text).flatMap((part): Span[] => {
    end += part.length
    return isDotted(part) ? [[end - part.length, end]] : []
  })
  return way === 'next' ? rows.find(([start]) => start > from) : rows.findLast(([, end]) => end < to)
}

/** Those that one comes to first in a text, or going back. */
export const firstDots = (text: string, way: FieldWay) => dotsBeside(text, [-1, text.length + 1], way)
