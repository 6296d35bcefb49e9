// Two correct the same words in the same way, and neither has heard of the other: each has taken them away, and has written his own in their
// place. That is one correction, and stands once. What fills a gap, such as dots or a line to write on, is no correction: each has given his
// own answer.
import type * as Y from 'yjs'

// Arabic data: the long stroke of Arabic letters, with which lines to write on are drawn.
const GAP = /^[\s._…ـ–—-]$/

export const isOfGap = (letter: string): boolean => GAP.test(letter)

/** What one of them has written there. */
export interface Written {
  text: string
  letters: Y.ID[]
  looks: Set<string>
}

/** How many letters both have written: all that one of them has, and perhaps the other went on behind that word or number. */
function lengthOfSame([first, second]: readonly Written[], isGap: boolean): number {
  const [less, more] = [first.text, second.text].sort((a, b) => a.length - b.length)
  const isSame = more.startsWith(less) && !/^\S?[\p{L}\p{M}\p{N}]/u.test(more.slice(less.length))
  const isAnswer = isGap && /[\p{L}\p{N}]/u.test(less)
  return isSame && !isAnswer ? less.length : 0
}

/** The letters of one that go, as those of the other are the same: from the first of both on, in this order. None for two corrections. */
export function doubled(written: readonly Written[], isGap: boolean, least = 1): Y.ID[] {
  const [first, second] = written
  const length = written.length === 2 ? lengthOfSame(written, isGap) : 0
  if (length < least) return []
  const hasLooksOf = (one: Written, other: Written) => [...other.looks].every(look => one.looks.has(look))
  // A caret behind the second one is still behind the word then.
  if (hasLooksOf(first, second)) return second.letters.slice(0, length)
  return hasLooksOf(second, first) && first.letters.length === length ? first.letters : []
}
