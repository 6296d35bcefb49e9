// Lines that someone else deleted while this user was in them: the keyboard was there, or letters that he had not seen.
// Those are neither moved to another line, where they would tear a sentence, nor lost.
import { type Letter, LINE } from './letters'
import type { Successors } from './rebase'
import type { Whole } from './wholes'

/** What is left of a line that others have deleted up to its border, and on in the next one: it stands in one line with the rest of that. */
export interface Rest {
  /** The nearest first. */
  letters: readonly Letter[]
  /** It stood behind what was deleted. */
  isBehind: boolean
  /** The other line. */
  joined?: Letter
}

/** What was deleted of one line, or all of it. */
export interface OrphanedLine {
  /** In the earlier document. */
  from: number
  to: number
  letters: readonly Letter[]
  start: Letter
  rest?: Rest
  /** The keyboard was in the rest, and goes on there. */
  isBeside?: true
  /** What was deleted around it. */
  whole?: Whole
  /** The lines that stood above and below it in its cell, item or quote, the nearest first. */
  above?: readonly Letter[]
  below?: readonly Letter[]
  /** All lines of what was deleted around it, except in tables. Somebody may put that elsewhere later on. */
  around?: readonly Letter[]
  /** What an earlier version has in its place. */
  instead?: readonly Letter[]
}

interface Line {
  start: Letter
  letters: Letter[]
  /** Others have written in it, and not only brought words there. */
  hasNew?: boolean
}

function linesOf(letters: readonly Letter[], successors: Successors): Line[] {
  const lines: Line[] = []
  const copies = new Set(successors.values())
  for (const letter of letters) {
    const line = lines.at(-1)
    if (letter.before < 0) {
      if (line && letter.char !== LINE && !copies.has(letter)) line.hasNew = true
    } else if (letter.char === LINE) lines.push({ start: letter, letters: [] })
    else line?.letters.push(letter)
  }
  return lines
}

/**
 * `caret` is where this user's keyboard was, and `isOwn` tells which unseen letters are for this device to put right. A
 * deletion within a line is work on the same sentence, unless it takes more than its sender had written himself, as `isSenders` tells,
 * and empties the line, or reaches over its border and tears it. So is what others write in place of a line, unless it cuts off what this
 * user is just writing, or takes the words that he has lately written there (`isRecent`): whoever pastes or types over what he had marked
 * need not have read these. A line is not empty as long as words stand in it that the sender had known elsewhere: `isLeft` tells these.
 */
export function orphanedLines(
  letters: readonly Letter[],
  successors: Successors,
  caret: number | null,
  isOwn: (letter: Letter) => boolean,
  isSenders: (letter: Letter) => boolean,
  isLeft: (letter: Letter) => boolean,
  isRecent: (letter: Letter) => boolean,
): OrphanedLine[] {
  const isGone = (letter: Letter) => !letter.follows && !successors.get(letter)
  const isKept = (letter: Letter) => !letter.follows && !!successors.get(letter)
  const lines = linesOf(letters, successors)
  /** Whether what is left of two lines stands in one. It is the lower one where points of a list stand under that. */
  const isJoined = (upper?: Line, lower?: Line) =>
    !!upper &&
    !!lower &&
    (isGone(lower.start) ||
      (isGone(upper.start) &&
        upper.letters.some(
          each => (successors.get(each)?.after ?? -1) > (successors.get(lower.start) ?? lower.start).after,
        )))
  return lines.flatMap((line, n) => {
    const { start, letters, hasNew } = line
    const [above, below] = [lines[n - 1], lines[n + 1]]
    const orphan = (first: number, last: number): OrphanedLine => {
      const from = start.before + 1 + first
      const known = { from, to: from + last - first, letters: letters.slice(first, last), start }
      const isLeft = ({ letters }: Line) => letters.some(isKept)
      if (last < letters.length) {
        const joined = lines.slice(0, n).findLast(isLeft)?.start
        return { ...known, rest: { letters: letters.slice(last), isBehind: true, joined } }
      }
      if (!first) return known
      const joined = lines.slice(n + 1).find(isLeft)?.start
      return { ...known, rest: { letters: letters.slice(0, first).reverse(), isBehind: false, joined } }
    }
    const places = letters.flatMap((letter, i) => (letter.follows && isOwn(letter) ? [i] : []))
    const isCutOff = places.length > 0 && letters.some(letter => isGone(letter) && isOwn(letter))
    const head = caret === null ? -1 : caret - start.before - 1
    const hasKeyboard = head >= 0 && head <= letters.length
    if (hasKeyboard) places.push(head)
    const isRewritten = !!hasNew && !isCutOff
    // The deletion may have taken all of the line above.
    const isTornAbove = hasKeyboard && !isRewritten && (isGone(start) || (!!above && isGone(above.start)))
    for (const place of places) {
      const first = letters.slice(0, place).findLastIndex(isKept) + 1
      const rest = letters.slice(place).findIndex(isKept)
      const last = rest < 0 ? letters.length : place + rest
      const taken = letters.slice(first, last)
      // A line that this user had begun himself goes with what it stood in.
      const isAll =
        first === 0 &&
        (isGone(start) ||
          isJoined(above, line) ||
          (last < letters.length && isTornAbove) ||
          (start.follows && start.after < 0))
      const reachesOn = last === letters.length && isJoined(line, below) && taken.some(isGone)
      const isEmptied =
        taken.length === letters.length &&
        (!isRewritten || taken.some(each => isGone(each) && isRecent(each))) &&
        taken.some(each => isGone(each) && !isSenders(each)) &&
        !taken.some(isLeft)
      if (!isAll && !reachesOn && !isEmptied) continue
      if (isAll && last < letters.length && !taken.some(isGone)) continue // the line joined the one above
      return orphan(first, last)
    }
    if (!hasKeyboard) return []
    const first = letters.findIndex(each => !isGone(each))
    const last = letters.findLastIndex(each => !isGone(each)) + 1
    const torn: OrphanedLine[] = []
    const isOthers = (taken: readonly Letter[]) => !taken.every(isSenders)
    if (isTornAbove && isOthers(letters.slice(0, Math.max(0, first)))) torn.push(orphan(0, first))
    if (last && isOthers(letters.slice(last)) && isJoined(line, below))
      torn.push(orphan(last, letters.length))
    return torn.map(line => ({ ...line, isBeside: true }))
  })
}

/** The whole lines that an earlier version has changed or taken away. */
export function replacedLines(
  letters: readonly Letter[],
  successors: Successors,
  isOfVersion: (letter: Letter) => boolean,
): OrphanedLine[] {
  const written = new Map<Letter, Letter[]>()
  let last: Letter[] = []
  for (const letter of letters)
    if (letter.char === LINE) written.set(letter, (last = []))
    else if (letter.before < 0 && isOfVersion(letter)) last.push(letter)
  return linesOf(letters, successors).flatMap(({ start, letters }) => {
    const from = start.before + 1
    const instead = written.get(successors.get(start) ?? start) ?? []
    const isReplaced = instead.length || [start, ...letters].some(({ after }) => after < 0)
    return isReplaced ? [{ from, to: from + letters.length, letters, start, instead }] : []
  })
}
