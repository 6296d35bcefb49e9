// Other words in an opened file's own header or footer, such as the name of a new head of office: all else of it, its
// pictures and looks, stays as it came.
import { ownSide, type Side } from '../../schema/sides'

export const BAND_PLACES = ['left', 'center', 'right'] as const
export type BandPlace = (typeof BAND_PLACES)[number]

/** A text of a header or footer, or one of its lines, as the settings had it and as they have it now. */
export interface BandWords {
  place: BandPlace
  was: string
  now: string
}

/** What stands in a line and is no text, as a picture or the number of a page. */
export const OBJECT = '\ufffc'
/** Around what runs otherwise than its line. */
const SIDE_MARK = /[\u200e\u200f]/

const isLetter = (letter: string) => /[^\s\ufffc]/.test(letter) && !SIDE_MARK.test(letter)
const wordsIn = (text: unknown): string[] => String(text ?? '').match(/[^\s\ufffc\u200e\u200f]+/g) ?? []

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
  const spots = lines.flatMap((text, line) =>
    [...text.split('').keys()].filter(at => isLetter(text[at])).map((at): Spot => ({ line, at })),
  )
  let letters = spots.map(({ line, at }) => (taken.has(`${line} ${at}`) ? '\n' : lines[line][at])).join('')
  /** How a stretch ends: within a word, between words, or where no more text stands. */
  const endAt = (i: number, step: 1 | -1): number => {
    const { line, at } = spots[i]
    const next = spots[i + step]
    if (next?.line !== line) return 2
    const between = step > 0 ? lines[line].slice(at + 1, next.at) : lines[line].slice(next.at + 1, at)
    return /[\t\n\ufffc]/.test(between) ? 2 : between ? 1 : 0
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
  const wordsOf = (part: string) => wordsIn(linesOf(part).join(' ')).sort().join(' ')
  const words = edited && wordsOf(edited)
  return parts.filter(part => part === edited || (words && wordsOf(part) === words))
}

/** The text of a place, line by line where it has as many as it had. */
function linesOfText(place: BandPlace, was: string, now: string): BandWords[] {
  const [before, after] = [was, now].map(text => text.split('\n'))
  if (before.length !== after.length && now) return [{ place, was, now }]
  return before.map((line, i) => ({ place, was: line, now: after[i] ?? '' }))
}

/** Around "1 of 2", by the language that the settings name behind all else where another one was chosen. */
const NUMBER_WORDS: Record<string, string> = { en: 'Page of', ar: 'صفحة من' }
// Arabic data: what headers and footers of other programs say there
const FOREIGN_WORDS = [...Object.values(NUMBER_WORDS), 'صفحة من أصل', 'الصفحة من', 'الصفحة من أصل']

/** They are no text of the settings; null where the file says it otherwise. */
function wordsOfNumber(lines: readonly string[], now: string): BandWords | null {
  const was = FOREIGN_WORDS.findLast(words => spotsOf(words.split(' '), lines, new Set()))
  return was ? { place: 'center', was, now } : null
}

/** They stand for what changes by itself, in a header of the document's own. */
const CODES = /\{(title|date)\}/

/**
 * What was written into a header or footer between two states of its settings, as `settingsNow` tells them; null where it has
 * become another one. `lines` are those that it has in the file.
 */
export function changedBandWords(
  was: string | undefined,
  now: string,
  lines: () => readonly string[],
): BandWords[] | null {
  if (was === now) return []
  if (was === undefined) return null
  const [before, after]: unknown[][] = [JSON.parse(was), JSON.parse(now)]
  const numberWords = after.length > before.length ? NUMBER_WORDS[String(after.at(-1))] : undefined
  const count = BAND_PLACES.length
  const rest = after.slice(count, numberWords ? -1 : undefined)
  if (JSON.stringify(before.slice(count)) !== JSON.stringify(rest)) return null
  // The settings name the one in the middle first.
  const places = (['center', 'left', 'right'] as const).map(
    (place, i) => [before[i], after[i], place] as const,
  )
  const texts = places.flatMap(([was, now, place]) =>
    linesOfText(place, String(was ?? ''), String(now ?? '')),
  )
  if (texts.some(({ was, now }) => CODES.test(now) && !CODES.test(was))) return null
  const there = lines()
  const numbered = numberWords && wordsOfNumber(there, numberWords)
  if (numbered) texts.push(numbered)
  else if (numberWords) return null
  const isShown = (line: string) => /[^\s\u200e\u200f]/.test(line)
  if (!there.some(isShown) || !editsOf(there, texts)) return null
  const left = withChangedWords(
    there.map(line => [line]),
    texts,
  )
  return left.flat().some(isShown) || addedWords(texts).length ? texts : null
}

/** The side that a line with other words turns to; null where these run as the former ones did. */
export function turnedSide(was: string, now: string): Side | null {
  const side = ownSide(null, now)
  return side === ownSide(null, was) ? null : side
}
