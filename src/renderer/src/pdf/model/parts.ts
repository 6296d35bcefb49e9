// The parts of a line that look otherwise than the rest: raised, smaller, bold, slanted or coloured letters.

import { matches, sameEnds } from '../../../../common/matches'
import type { Glyph } from './operations'

export interface Look {
  scale?: number // of the line's font size, as is the next one
  rise?: number // above its baseline; lowered letters have less than 0
  bold?: boolean
  italic?: boolean
  color?: string
  family?: string
  spacing?: number // between its letters, in font sizes
  blanks?: number // the page has so many where the text has one
  // What is drawn for its words:
  under?: number // a line, so far under the baseline
  isStruck?: boolean
  lineColor?: string // where it is not that of the letters
  ground?: string // the colour behind them
  links?: string // which of the line's links and remarks, as in "0-2"
}

export interface Part extends Look {
  from: number // in the line's text, as is the next one
  to: number
}

type Standing = Pick<Glyph, 'size' | 'baseline'>

const SMALLER = 0.9 // of the font size beside it, as are the next ones
const SMALLEST = 0.45 // a letter beside an initial of several lines is smaller
const LEAST_RISE = 0.08
const MOST_RISE = 0.7
const SAME_SIZE = 0.98

/** How a letter stands beside others of its line; nothing for one that stands on their baseline, or is no smaller. */
export function raisedOver(letter: Standing, line: Standing): { scale: number; rise: number } | undefined {
  const scale = letter.size / line.size
  const rise = (line.baseline - letter.baseline) / line.size
  const isSmall = scale <= SMALLER && scale >= SMALLEST
  return isSmall && Math.abs(rise) >= LEAST_RISE && Math.abs(rise) <= MOST_RISE ? { scale, rise } : undefined
}

export function standingIn(letter: Standing, line: Standing): Look {
  const scale = letter.size / line.size
  return raisedOver(letter, line) ?? (scale < SAME_SIZE ? { scale } : {})
}

const LOOKS = [
  'scale',
  'rise',
  'bold',
  'italic',
  'color',
  'family',
  'spacing',
  'blanks',
  'under',
  'isStruck',
  'lineColor',
  'ground',
  'links',
] as const satisfies readonly (keyof Look)[]
const isSame = (a: Look, b: Look) => LOOKS.every(name => a[name] === b[name])

/** What two looks have in common. */
const shared = (a: Look, b: Look): Look =>
  Object.fromEntries(Object.entries(a).filter(([name, value]) => b[name as keyof Look] === value))

function joined(parts: readonly Part[]): Part[] {
  const found: Part[] = []
  for (const part of parts) {
    const last = found.at(-1)
    if (part.from === part.to) continue
    if (last?.to === part.from && isSame(last, part)) found[found.length - 1] = { ...last, to: part.to }
    else found.push(part)
  }
  return found
}

/**
 * `letters` in reading order. A blank looks as the words on both sides do, so that what is typed behind a bold word and a
 * blank is not bold, and stands on the line.
 */
export function partsIn(letters: readonly { text: string; look: Look }[]): Part[] {
  const parts: Part[] = []
  let at = 0
  let last: Look = {}
  for (const [i, { text, look }] of letters.entries()) {
    const { blanks } = look
    const beside = last.rise ? {} : shared(last, letters[i + 1]?.look ?? {})
    const own = text !== ' ' ? look : { ...beside, ...(blanks && { blanks }) }
    if (Object.keys(own).length) parts.push({ ...own, from: at, to: at + text.length })
    at += text.length
    last = own
  }
  return joined(parts)
}

/** Typed letters look like the first one that they replace, or the one before them. */
function partTyped(parts: readonly Part[], start: number, end: number): Part | undefined {
  const at = end > start || !start ? start : start - 1
  const { blanks: _, ...part } = parts.find(({ from, to }) => from <= at && at < to) ?? { from: 0, to: 0 }
  if (isSame(part, {})) return undefined
  if (!part.rise) return part
  const isWithin = end > start ? part.to >= end : part.from < start && part.to > start
  return isWithin ? part : undefined
}

interface PartedLine {
  text: string
  parts?: readonly Part[]
}

/**
 * The line with another text. Its parts go along with what stands around them, and with words that stay as they are.
 * Letters that were typed end at the caret, which tells on which side of a blank another one came.
 */
export function retyped<Line extends PartedLine>(line: Line, text: string, caret?: number | null): Line {
  if (!line.parts?.length) return { ...line, text }
  const place = (caret ?? 0) - (text.length - line.text.length)
  const isTyped = caret && place >= 0 && place < caret
  if (isTyped && text.slice(0, place) + text.slice(caret) === line.text)
    return withOneChange(line, text, { head: place, tail: text.length - caret })
  const [old, typed] = [piecesOf(line.text), piecesOf(text)]
  const staying = matches(old, typed).filter(([place]) => old[place]!.trim())
  // From the end, so that the places before it hold.
  let [changed, end, typedEnd] = [line, old.length, typed.length]
  for (const [place, typedPlace] of [[-1, -1] as const, ...staying].reverse()) {
    const [from, to] = [place + 1, end].map(count => old.slice(0, count).join('').length)
    const between = typed.slice(typedPlace + 1, typedEnd).join('')
    changed = withOneChange(changed, changed.text.slice(0, from) + between + changed.text.slice(to))
    ;[end, typedEnd] = [place, typedPlace]
  }
  return changed
}

/** Words and the blanks between them. */
const piecesOf = (text: string): readonly string[] => text.match(/\s+|\S+/g) ?? []

function withOneChange<Line extends PartedLine>(
  line: Line,
  text: string,
  same = sameEnds(line.text, text),
): Line {
  const { text: old, parts = [] } = line
  if (old === text) return line
  const { head: start, tail: rest } = same
  const [end, moved] = [old.length - rest, text.length - old.length]
  const typed = partTyped(parts, start, end)
  const before = parts.flatMap(part => (part.from < start ? { ...part, to: Math.min(part.to, start) } : []))
  const after = parts.flatMap(part =>
    part.to > end ? { ...part, from: Math.max(part.from, end) + moved, to: part.to + moved } : [],
  )
  const between = typed ? [{ ...typed, from: start, to: end + moved }] : []
  return { ...line, text, parts: joined([...before, ...between, ...after]) }
}
