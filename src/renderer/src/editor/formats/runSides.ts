// Which letters of a line run from the right. Word lets blanks, signs and brackets run like the run that they stand in, so a
// run ends wherever the line turns as it is drawn here.
import { hasRtlLetters } from './cssTerms'

const LETTER = /[\p{L}\u200e]/u
const DIGIT = /\p{N}/u
const CLOSING: Record<string, string> = { ')': '(', ']': '[', '}': '{' }

/** For each place in the text; `rtl` tells how the line runs. Digits go with the letters before them. */
export function runSides(text: string, rtl: boolean): boolean[] {
  const sides: (boolean | undefined)[] = []
  let letters = rtl
  for (const sign of text) {
    const isLetter = hasRtlLetters(sign) || sign === '\u200f' || LETTER.test(sign)
    if (isLetter) letters = !LETTER.test(sign) || hasRtlLetters(sign)
    const side = isLetter || DIGIT.test(sign) ? letters : /\p{M}/u.test(sign) ? sides.at(-1) : undefined
    for (let i = 0; i < sign.length; i++) sides.push(side)
  }
  for (const [open, close] of bracketsIn(text)) {
    const inside = sides.slice(open + 1, close).filter(side => side !== undefined)
    if (!inside.length) continue
    const before = sides.slice(0, open).findLast(side => side !== undefined) ?? rtl
    sides[open] = sides[close] = inside.includes(rtl) || before === rtl ? rtl : !rtl
  }
  const after: boolean[] = []
  for (let i = sides.length - 1; i >= 0; i--) after[i] = sides[i] ?? after[i + 1] ?? rtl
  let before = rtl
  return sides.map((side, i) => {
    if (side !== undefined) before = side
    return side ?? (before === after[i] ? before : rtl)
  })
}

/** A text cut wherever its side changes. */
export function partsBySide(text: string, sides: readonly boolean[]): { text: string; rtl: boolean }[] {
  const parts = [{ text: text.slice(0, 1), rtl: sides[0] ?? false }]
  for (let i = 1; i < text.length; i++) {
    const last = parts.at(-1)!
    if (last.rtl === sides[i]) last.text += text[i]
    else parts.push({ text: text[i], rtl: sides[i] })
  }
  return parts
}

function bracketsIn(text: string): [open: number, close: number][] {
  const open: number[] = []
  const pairs: [number, number][] = []
  for (let i = 0; i < text.length; i++) {
    if ('([{'.includes(text[i])) open.push(i)
    const at = open.findLastIndex(start => text[start] === CLOSING[text[i]])
    if (at < 0) continue
    pairs.push([open[at], i])
    open.length = at
  }
  return pairs.sort(([a], [b]) => a - b)
}
