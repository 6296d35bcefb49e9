// Other words in an opened file's own header or footer, such as the name of a new head of office: all else of it, its
// pictures and looks, stays as it came.
import { ownSide, type Side } from '../../schema/sides'

/** Words that others take the place of, wherever they stand in the lines of the same header. */
export interface ChangedWords {
  from: string
  to: string
}

const wordsIn = (text: unknown): string[] => String(text ?? '').match(/\S+/g) ?? []

/** From these words on, how many both texts have in common at most. */
function commonWords(was: readonly string[], now: readonly string[]): number[][] {
  const common = Array.from({ length: was.length + 1 }, () => new Array<number>(now.length + 1).fill(0))
  for (let i = was.length - 1; i >= 0; i--)
    for (let j = now.length - 1; j >= 0; j--)
      common[i][j] =
        was[i] === now[j] ? common[i + 1][j + 1] + 1 : Math.max(common[i + 1][j], common[i][j + 1])
  return common
}

const hasCommonWords = (was: readonly string[], now: readonly string[]) => commonWords(was, now)[0][0] > 0

function changesIn(was: readonly string[], now: readonly string[]): ChangedWords[] {
  if (was.join(' ') === now.join(' ')) return []
  const common = commonWords(was, now)
  const changes: ChangedWords[] = []
  const add = (start: number, end: number, first: number, last: number) => {
    // What is only added or taken out goes with a neighbour, and so do words that stand in the text more than once.
    const isOnce = () => was.join(' ').split(was.slice(start, end).join(' ')).length === 2
    const isClear = () => start < end && first < last && isOnce()
    while (!isClear() && start > 0 && was[start - 1] === now[first - 1])
      [start, first] = [start - 1, first - 1]
    while (!isClear() && end < was.length && was[end] === now[last]) [end, last] = [end + 1, last + 1]
    changes.push({ from: was.slice(start, end).join(' '), to: now.slice(first, last).join(' ') })
  }
  for (let i = 0, j = 0; i < was.length || j < now.length; i++, j++) {
    const [start, first] = [i, j]
    while ((i < was.length || j < now.length) && was[i] !== now[j]) {
      if (j >= now.length || (i < was.length && common[i + 1][j] >= common[i][j + 1])) i++
      else j++
    }
    if (i > start || j > first) add(start, i, first, j)
  }
  return changes
}

const patternOf = (words: string) =>
  new RegExp(
    `(?<!\\S)${words.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&').replaceAll(' ', '[^\\S\\t]+')}(?!\\S)`,
    'g',
  )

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

const TEXTS = 3

/** The words before and now, line by line: a text has as many lines as it had, or is another one. */
function linesOfTexts(was: unknown, now: unknown): string[][][] {
  const [before, after] = [was, now].map(text => String(text ?? '').split('\n'))
  const isSame = before.length === after.length || !now
  return isSame ? before.map((line, i) => [wordsIn(line), wordsIn(after[i])]) : [[wordsIn(was), wordsIn(now)]]
}

/**
 * What was written into a header or footer between two states of its settings, as `settingsNow` tells them; null where it has
 * become another one, as a text without any of the former words. Where it has several, they are translated. `lines` are
 * those that it has in the file.
 */
export function changedBandWords(
  was: string | undefined,
  now: string,
  lines: () => readonly string[],
): ChangedWords[] | null {
  if (was === now) return []
  if (was === undefined) return null
  const [before, after]: unknown[][] = [JSON.parse(was), JSON.parse(now)]
  if (JSON.stringify(before.slice(TEXTS)) !== JSON.stringify(after.slice(TEXTS))) return null
  const sides = before.slice(0, TEXTS).map((text, i) => linesOfTexts(text, after[i]))
  const texts = sides.flat()
  const own = texts.filter(([was]) => was.length)
  if (own.length < 2 && !own.some(([was, now]) => hasCommonWords(was, now))) return null
  // Words cannot be written into an empty place. One of several lines may lose its own.
  const hasLines = sides.some(side => side.length > 1) && own.some(([, now]) => now.length)
  if (texts.some(([was, now]) => (now.length ? !was.length : was.length && !hasLines))) return null
  const [whole, wanted] = [0, 1].map(state => texts.map(text => text[state].join(' ')).join('\t'))
  const fits = (changes: readonly ChangedWords[]) =>
    changes.every(({ from }) => lines().some(line => patternOf(from).test(line))) &&
    withChangedWords([whole], changes).join('') === wanted
  // Words that other texts have as well are told by all of their own.
  const byWords = texts.flatMap(([was, now]) => changesIn(was, now))
  if (fits(byWords)) return byWords
  const byTexts = texts
    .map(([was, now]) => ({ from: was.join(' '), to: now.join(' ') }))
    .filter(({ from, to }) => from !== to)
  return fits(byTexts) ? byTexts : null
}

/** The pieces of a line with the other words in them, which look like the first letter whose place they take. */
export function withChangedWords(pieces: readonly string[], changes: readonly ChangedWords[]): string[] {
  let now = [...pieces]
  for (const { from, to } of changes)
    for (const { 0: found, index } of [...now.join('').matchAll(patternOf(from))].reverse())
      now = replaced(now, index, index + found.length, to)
  return now
}

function replaced(pieces: readonly string[], from: number, to: number, words: string): string[] {
  let end = 0
  let rest = words
  return pieces.map(piece => {
    const start = end
    end += piece.length
    if (end <= from || start >= to) return piece
    const now = piece.slice(0, Math.max(0, from - start)) + rest + piece.slice(to - start)
    rest = ''
    return now
  })
}

/** The side that a line with other words turns to; null where these run as the former ones did. */
export function turnedSide(was: string, now: string): Side | null {
  const side = ownSide(null, now)
  return side === ownSide(null, was) ? null : side
}
