// Where letters belong that were typed here while someone else, who did not know them, split, joined or remade their
// lines: beside the letters that they stood beside, of which he has written copies.
import { type Letter, LINE } from './letters'

/** A letter that the sender knew, as he found it, and what it has become: itself, its copy, or nothing. */
export type Course = Map<Letter, Letter | undefined>

/** Only such a line is known by itself: the binding takes the element of one that holds text for another line. */
function isEmptyLine(letters: readonly Letter[], at: number): boolean {
  let next = at + 1
  while (letters[next]?.isUnseen) next++
  return letters[next]?.char === LINE || next >= letters.length
}

/** The letters that are still there divide both texts; between them, what is alike at the ends is the same. */
export function followCopies(letters: readonly Letter[]): Course {
  const course: Course = new Map()
  let old: Letter[] = []
  let made: Letter[] = []
  const match = () => {
    const shorter = Math.min(old.length, made.length)
    let head = 0
    while (head < shorter && old[head].char === made[head].char) head++
    let tail = 0
    while (tail < shorter - head && old.at(-1 - tail)!.char === made.at(-1 - tail)!.char) tail++
    old.forEach((letter, i) => {
      const fromEnd = old.length - i
      course.set(letter, i < head ? made[i] : fromEnd <= tail ? made[made.length - fromEnd] : undefined)
    })
    old = []
    made = []
  }
  letters.forEach((letter, i) => {
    if (letter.isUnseen) return
    const isKept = letter.before >= 0 && letter.after >= 0
    if (isKept && (letter.char !== LINE || isEmptyLine(letters, i))) {
      match()
      course.set(letter, letter)
      return
    }
    if (letter.before >= 0) old.push(letter)
    if (letter.after >= 0) made.push(letter)
  })
  match()
  return course
}

/** Beside which letter of the present text a place stands that lay before `letters[at]` in the earlier one. */
export interface Place {
  beside: Letter
  isBehind: boolean
}

export function placeOf(at: number, letters: readonly Letter[], course: Course): Place | null {
  const known = (i: number) => letters[i].before >= 0 && !letters[i].isUnseen
  for (let i = at - 1; i >= 0; i--) {
    if (!known(i)) continue
    const beside = course.get(letters[i])
    if (letters[i].char !== LINE) {
      if (beside) return { beside, isBehind: true }
      continue
    }
    // At the start of a line, a place goes with the letter behind it.
    for (let next = at; next < letters.length; next++) {
      if (!known(next)) continue
      if (letters[next].char === LINE) break
      const follower = course.get(letters[next])
      if (follower) return { beside: follower, isBehind: false }
    }
    if (beside) return { beside, isBehind: true }
  }
  return null
}
