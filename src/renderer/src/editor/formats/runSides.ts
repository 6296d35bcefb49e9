// Which letters of a line run from the right. Word lets blanks, signs and brackets run like the run that they stand in, so a
// run ends wherever the line turns as it is drawn here.
import { hasRtlLetters } from './cssTerms'

type Kind = 'rtl' | 'ltr' | 'digit' | 'mark' | 'other'

/** A long text asks for each of its letters. */
const KINDS = new Map<string, Kind>()

function kindOf(sign: string): Kind {
  const known = KINDS.get(sign)
  if (known) return known
  const kind: Kind =
    hasRtlLetters(sign) || sign === '\u200f'
      ? 'rtl'
      : /[\p{L}\u200e]/u.test(sign)
        ? 'ltr'
        : /\p{N}/u.test(sign)
          ? 'digit'
          : /\p{M}/u.test(sign)
            ? 'mark'
            : 'other'
  KINDS.set(sign, kind)
  return kind
}

const CLOSING: Record<string, string> = { ')': '(', ']': '[', '}': '{' }

/** For each place in the text; `rtl` tells how the line runs. Digits go with the letters before them. */
export function runSides(text: string, rtl: boolean): boolean[] {
  const sides: (boolean | undefined)[] = []
  let letters = rtl
  for (const sign of text) {
    const kind = kindOf(sign)
    if (kind === 'rtl' || kind === 'ltr') letters = kind === 'rtl'
    const side = kind === 'other' ? undefined : kind === 'mark' ? sides.at(-1) : letters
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
  const parts: { text: string; rtl: boolean }[] = []
  let start = 0
  for (let end = 1; end <= Math.max(1, text.length); end++) {
    if (end < text.length && sides[end] === sides[start]) continue
    parts.push({ text: text.slice(start, end), rtl: sides[start] ?? false })
    start = end
  }
  return parts
}

function bracketsIn(text: string): [open: number, close: number][] {
  if (!/[([{]/.test(text)) return []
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
