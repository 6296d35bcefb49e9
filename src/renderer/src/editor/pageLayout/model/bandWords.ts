// Other words in an opened file's own header or footer, such as the name of a new head of office: all else of it, its
// pictures and looks, stays as it came.
import { EMBEDDED, holdsBothSides, ownSide, type Side } from '../../schema/sides'
import { fieldPieces } from './bandFields'

export const BAND_PLACES = ['left', 'center', 'right'] as const
export type BandPlace = (typeof BAND_PLACES)[number]

/** A text of a header or footer, or one of its lines, as the settings had it and as they have it now. */
export interface BandWords {
  place: BandPlace
  was: string
  now: string
  /** In a line without other texts. */
  isAlone?: boolean
}

/** What stands in a line and is no text, as a picture. */
export const OBJECT = '\ufffc'
/** The numbers of pages are no text of the settings. */
const PAGE_SIGN = /[\ufffa\ufffb]/
/** Around what runs otherwise than its line. */
export const SIDE_MARKS = { rtl: '\u200f', ltr: '\u200e' }
const SIDE_MARK = /[\u200e\u200f\u202a-\u202c]/

const isLetter = (letter: string) => /[^\s\ufffc]/.test(letter) && !SIDE_MARK.test(letter)
const wordsIn = (text: unknown): string[] =>
  String(text ?? '').match(/[^\s\ufffc\u200e\u200f\u202a-\u202c]+/g) ?? []

/** From these words on, how many both texts have in common at most. */
function commonWords(was: readonly string[], now: readonly string[]): number[][] {
  const common = Array.from({ length: was.length + 1 }, () => new Array<number>(now.length + 1).fill(0))
  for (let i = was.length - 1; i >= 0; i--)
    for (let j = now.length - 1; j >= 0; j--)
      common[i][j] =
        was[i] === now[j] ? common[i + 1][j + 1] + 1 : Math.max(common[i + 1][j], common[i][j + 1])
  return common
}

/** Words `was[from]` to `was[to]` (without it) have given way to `now`. */
interface Change {
  from: number
  to: number
  now: string
}

/** A page number may stand between two of them. What is left over goes with the last. */
function wordByWord({ from, to }: Pick<Change, 'from' | 'to'>, now: readonly string[]): Change[] {
  if (from === to || !now.length) return [{ from, to, now: now.join(' ') }]
  return Array.from({ length: to - from }, (_, i) => {
    const words = now.slice(i, from + i + 1 === to ? undefined : i + 1)
    return { from: from + i, to: from + i + 1, now: words.join(' ') }
  })
}

function changesIn(was: readonly string[], now: readonly string[]): Change[] {
  const common = commonWords(was, now)
  const changes: Change[] = []
  for (let i = 0, j = 0; i < was.length || j < now.length; i++, j++) {
    const [from, first] = [i, j]
    while ((i < was.length || j < now.length) && was[i] !== now[j]) {
      if (j >= now.length || (i < was.length && common[i + 1][j] >= common[i][j + 1])) i++
      else j++
    }
    if (i > from || j > first) changes.push(...wordByWord({ from, to: i }, now.slice(first, j)))
  }
  return changes
}

/** A letter of a band. */
interface Spot {
  line: number
  at: number
}

/** Where the words of a text stand, letter by letter; null where the lines don't have them. */
function spotsOf(words: readonly string[], lines: readonly string[], taken: Set<string>): Spot[][] | null {
  if (!words.length) return []
  const hasNumber = PAGE_SIGN.test(words.join(''))
  const isOwn = (letter: string) => isLetter(letter) && (hasNumber || !PAGE_SIGN.test(letter))
  const spots = lines.flatMap((text, line) =>
    [...text.split('').keys()].filter(at => isOwn(text[at])).map((at): Spot => ({ line, at })),
  )
  let letters = spots.map(({ line, at }) => (taken.has(`${line} ${at}`) ? '\n' : lines[line][at])).join('')
  /** How a stretch ends: within a word, between words, or where no more text stands. */
  const endAt = (i: number, step: 1 | -1): number => {
    const { line, at } = spots[i]
    const next = spots[i + step]
    if (next?.line !== line) return 2
    const between = step > 0 ? lines[line].slice(at + 1, next.at) : lines[line].slice(next.at + 1, at)
    return /[\t\n\ufffa-\ufffc]/.test(between) ? 2 : between ? 1 : 0
  }
  /** The best place of these letters from there on. */
  const find = (text: string, start: number): number => {
    const found: [at: number, ends: number][] = []
    for (let at = letters.indexOf(text, start); at >= 0; at = letters.indexOf(text, at + 1)) {
      const ends = [endAt(at, -1), endAt(at + text.length - 1, 1)]
      if (ends.every(Boolean)) found.push([at, ends[0] + ends[1]])
    }
    const best = Math.max(...found.map(([, ends]) => ends))
    return found.find(([, ends]) => ends === best)?.[0] ?? -1
  }
  // Words around a page number are no text of the settings, and pages that face each other have theirs in another order:
  // then each is looked for alone.
  const isWhole = find(words.join(''), 0) >= 0
  let end = isWhole ? find(words.join(''), 0) : 0
  const own = words.map(word => {
    const behind = isWhole ? end : find(word, end)
    const at = behind < 0 ? find(word, 0) : behind
    if (at < 0) return null
    end = at + word.length
    letters = letters.slice(0, at) + '\n'.repeat(word.length) + letters.slice(end)
    return spots.slice(at, end)
  })
  if (own.some(word => !word)) return null
  for (const { line, at } of own.flatMap(word => word!)) taken.add(`${line} ${at}`)
  return own as Spot[][]
}

/** What becomes of the letters of the lines: other text before or behind them, or in their place. */
interface Edits {
  gone: Set<string>
  before: Map<string, string>
  behind: Map<string, string>
}

const nameOf = ({ line, at }: Spot) => `${line} ${at}`

function editsOf(lines: readonly string[], texts: readonly BandWords[]): Edits | null {
  const edits: Edits = { gone: new Set(), before: new Map(), behind: new Map() }
  const taken = new Set<string>()
  for (const { was, now } of texts) {
    const words = wordsIn(was)
    if (!words.length) continue
    const spots = spotsOf(words, lines, taken)
    if (!spots) return null
    for (const change of changesIn(words, wordsIn(now))) edit(lines, spots, change, edits)
  }
  return edits
}

function edit(lines: readonly string[], words: readonly Spot[][], change: Change, edits: Edits): void {
  const { from, to, now } = change
  const { gone, before, behind } = edits
  if (from === to) {
    if (from) behind.set(nameOf(words[from - 1].at(-1)!), ` ${now}`)
    else before.set(nameOf(words[0][0]), `${now} `)
    return
  }
  /** Spaces go with the words between which they stand. */
  const remove = ({ line, at }: Spot, end: number) => {
    const between = lines[line].slice(at + 1, end)
    if (/^[^\S\t\n]+$/.test(between)) for (let i = at + 1; i < end; i++) gone.add(nameOf({ line, at: i }))
  }
  for (let i = from; i < to; i++) {
    for (const spot of words[i]) gone.add(nameOf(spot))
    const next = words[i + 1]
    const [last, first] = [words[i].at(-1)!, next?.[0]]
    const isFirst = words[i - 1]?.at(-1)?.line !== last.line && !(now && i === from)
    if (first?.line === last.line && (i + 1 < to || isFirst)) remove(last, first.at)
  }
  if (now) before.set(nameOf(words[from][0]), now)
  else if (from) {
    const [last, first] = [words[from - 1].at(-1)!, words[from][0]]
    if (last.line === first.line) remove(last, first.at)
  }
}

/** The pieces of lines with the other words in them, which look like the first letter whose place they take. */
export function withChangedWords(
  lines: readonly (readonly string[])[],
  texts: readonly BandWords[],
): string[][] {
  const edits = editsOf(
    lines.map(pieces => pieces.join('')),
    texts,
  )
  if (!edits) return lines.map(pieces => [...pieces])
  const { gone, before, behind } = edits
  return lines.map((pieces, line) => {
    let at = 0
    return pieces.map(piece =>
      piece
        .split('')
        .map(letter => {
          const name = nameOf({ line, at: at++ })
          return (before.get(name) ?? '') + (gone.has(name) ? '' : letter) + (behind.get(name) ?? '')
        })
        .join(''),
    )
  })
}

/** What was written where the band has nothing yet. */
export const addedWords = (texts: readonly BandWords[]): BandWords[] =>
  texts.filter(({ was, now }) => !was && now)

/**
 * The headers or footers of a file that show the same words as the one that is edited: that of even pages may have them in
 * other places. `linesOf` are those of a part.
 */
export function sameBands(
  edited: string | undefined,
  parts: readonly string[],
  linesOf: (part: string) => readonly string[],
): string[] {
  const wordsOf = (part: string) =>
    wordsIn(
      linesOf(part)
        .join(' ')
        .replace(/[\ufffa\ufffb]/g, ' '),
    )
      .sort()
      .join(' ')
  const words = edited && wordsOf(edited)
  return parts.filter(part => part === edited || (words && wordsOf(part) === words))
}

/** The text of a place, line by line where it has as many as it had. */
function linesOfText(place: BandPlace, was: string, now: string): BandWords[] {
  const [before, after] = [was, now].map(text => text.split('\n'))
  if (before.length !== after.length && now) return [{ place, was, now }]
  return before.map((line, i) => ({ place, was: line, now: after[i] ?? '' }))
}

/** All texts of a header or footer, line by line; those that stayed keep their words from the others. */
export const changedTexts = (was: Record<BandPlace, string>, now: Record<BandPlace, string>): BandWords[] =>
  (['center', 'left', 'right'] as const).flatMap(place => linesOfText(place, was[place], now[place]))

/**
 * What can be written into these lines, where `others` come first; null where they don't have a text that was changed. One
 * whose words went with the others stands by itself.
 */
export function textsIn(
  lines: readonly string[],
  texts: readonly BandWords[],
  others: readonly BandWords[] = [],
): BandWords[] | null {
  const taken = new Set<string>()
  for (const { was } of others) spotsOf(wordsIn(was), lines, taken)
  const found = texts.map(text => {
    const words = wordsIn(text.was)
    if (spotsOf(words, lines, taken)) return text
    if (words.join(' ') === wordsIn(text.now).join(' ')) return undefined
    return spotsOf(words, lines, new Set()) ? { ...text, was: '' } : null
  })
  return found.includes(null) ? null : found.filter(text => !!text)
}

/** The side that a line with other words turns to; null where these run as the former ones did. */
export function turnedSide(was: string, now: string): Side | null {
  // Marks stay from words that ran otherwise.
  const [before, side] = [was, now].map(text =>
    ownSide(null, text.replace(/[\u200e\u200f\u202a-\u202c]/g, '')),
  )
  return side === before ? null : side
}

/**
 * The beginning or end of a turned text in a line that stays: a house number there would go to the text's other end. One with
 * words of both sides, told by `isMixed`, keeps their order by both its ends.
 */
export function withEndMark(text: string, side: Side, end: 'start' | 'end', isMixed = false): string {
  const marks = end === 'start' ? /^[\u200e\u200f\u202a-\u202c]+/ : /[\u200e\u200f\u202a-\u202c]+$/
  const words = text.replace(marks, '')
  if (isMixed) return end === 'start' ? EMBEDDED[side] + words : words + SIDE_MARKS[side] + EMBEDDED.end
  if ((end === 'start' ? /^\p{L}/u : /[\p{L}\p{M}]$/u).test(words)) return words
  return end === 'start' ? SIDE_MARKS[side] + words : words + SIDE_MARKS[side]
}

/** That of a line in which nothing stands yet: it runs as its texts do, the middle one first. Null for digits alone. */
export function sideOfAdded(texts: readonly BandWords[]): Side | null {
  const wordsAt = (place: BandPlace) => texts.filter(one => one.place === place).map(({ now }) => now)
  return ownSide(null, (['center', 'right', 'left'] as const).flatMap(wordsAt).join(' '))
}

/** Whether its own words, without those of its fields, run from both sides. */
export const isMixedText = (text: string): boolean =>
  holdsBothSides(
    fieldPieces(text)
      .map(({ text, field }) => (field ? '' : text))
      .join(''),
  )

/** A text that comes into a line: between what stands there it runs by itself. */
export function runningIn(text: string, lineSide: Side): string {
  const side = ownSide(null, text)
  if (!side || side === lineSide) return text
  const isMixed = isMixedText(text)
  return withEndMark(withEndMark(text, side, 'start', isMixed), side, 'end', isMixed)
}
