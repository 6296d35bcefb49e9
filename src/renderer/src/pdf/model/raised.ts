// Raised and lowered letters of a line: ordinals, squares, marks of footnotes, formulas.

import type { Glyph } from './operations'

export interface Raised {
  from: number // in the line's text, as is the next one
  to: number
  scale: number // of the line's font size, as is the next one
  rise: number // above its baseline; lowered letters have less than 0
}

type Standing = Pick<Glyph, 'size' | 'baseline'>

const SMALLER = 0.9 // of the font size beside it, as are the next ones
const SMALLEST = 0.45 // a letter beside an initial of several lines is smaller
const LEAST_RISE = 0.08
const MOST_RISE = 0.7

/** How a letter stands beside others of its line; nothing for one that stands on their baseline, or is no smaller. */
export function raisedOver(letter: Standing, line: Standing): Pick<Raised, 'scale' | 'rise'> | undefined {
  const scale = letter.size / line.size
  const rise = (line.baseline - letter.baseline) / line.size
  const isSmall = scale <= SMALLER && scale >= SMALLEST
  return isSmall && Math.abs(rise) >= LEAST_RISE && Math.abs(rise) <= MOST_RISE ? { scale, rise } : undefined
}

/** `letters` in reading order, each with its text. */
export function raisedIn(letters: readonly (Standing & { text: string })[], line: Standing): Raised[] {
  const found: Raised[] = []
  let at = 0
  for (const letter of letters) {
    const look = letter.text === ' ' ? undefined : raisedOver(letter, line)
    const [from, to] = [at, at + letter.text.length]
    const last = found.at(-1)
    if (look && last?.to === from && last.scale === look.scale && last.rise === look.rise) last.to = to
    else if (look) found.push({ from, to, ...look })
    at = to
  }
  return found
}

/** The line with another text. Its raised letters go along with what stands around them; those typed among them join. */
export function retyped<Line extends { text: string; raised?: readonly Raised[] }>(
  line: Line,
  text: string,
): Line {
  const { text: old, raised = [] } = line
  if (!raised.length) return { ...line, text }
  const most = Math.min(old.length, text.length)
  let start = 0
  while (start < most && old[start] === text[start]) start++
  let rest = 0
  while (rest < most - start && old[old.length - 1 - rest] === text[text.length - 1 - rest]) rest++
  const [end, moved] = [old.length - rest, text.length - old.length]
  const kept = raised.flatMap(mark => {
    const { from, to } = mark
    if (to <= start) return mark
    if (from >= end) return { ...mark, from: from + moved, to: to + moved }
    if (from <= start && to >= end) return to + moved > from ? { ...mark, to: to + moved } : []
    // Some of it was typed over: the others stay.
    return from < start
      ? { ...mark, to: start }
      : to > end
        ? { ...mark, from: end + moved, to: to + moved }
        : []
  })
  return { ...line, text, raised: kept }
}
