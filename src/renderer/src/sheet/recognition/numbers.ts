// Numbers, read twice: with Arabic loaded the engine drops points and digits (2.25 as 225), with English alone it rarely does.

import type { Word } from './layout'

export const isNumber = ({ text }: Word): boolean =>
  /\d/.test(text) && /^[\d.,:/%$+\-\u200e\u200f]+$/.test(text)

/** Whether they share some width, and the middle of the one lies within the height of the other. */
function meet({ bbox: a }: Word, { bbox: b }: Word): boolean {
  const middle = (a.y0 + a.y1) / 2
  return a.x0 < b.x1 && b.x0 < a.x1 && middle > b.y0 && middle < b.y1
}

/** A number takes the text of the second reading where that found one number, and no more, in the same place. */
export function withNumbersOf(second: readonly Word[], lines: readonly Word[][]): Word[][] {
  return lines.map(line =>
    line.map(word => {
      const [other, ...more] = isNumber(word) ? second.filter(each => meet(word, each)) : []
      if (!other || more.length || !isNumber(other)) return word
      return line.some(each => each !== word && meet(each, other)) ? word : { ...word, text: other.text }
    }),
  )
}
