// Where letters belong that were typed here while someone else, who did not know them, split, joined or remade their
// lines: beside the letters that they stood beside, of which he has written copies.
import { type Letter, LINE } from './letters'

/** A letter that the sender knew, as he found it, and what it has become: itself, its copy, or nothing. */
export type Successors = Map<Letter, Letter | undefined>

export interface Place {
  beside: Letter
  isBehind: boolean
}

/**
 * Beside which letter of the present text a place stands that lay before `letters[at]` in the earlier one. With `isInLine`
 * none will do that stood in another line.
 */
export function placeOf(
  at: number,
  letters: readonly Letter[],
  successors: Successors,
  isInLine = false,
): Place | null {
  const known = (i: number) => letters[i].before >= 0 && !letters[i].follows
  const follower = (isSameLine: boolean) => {
    for (let next = at; next < letters.length; next++) {
      if (!known(next)) continue
      if (isSameLine && letters[next].char === LINE) return undefined
      if (isSameLine && letters[next].strayed) continue
      const beside = successors.get(letters[next])
      if (beside) return beside
    }
  }
  for (let i = at - 1; i >= 0; i--) {
    if (letters[i].before < 0) continue
    const beside = known(i) ? successors.get(letters[i]) : undefined
    if (letters[i].char !== LINE) {
      if (beside) return { beside, isBehind: true }
      continue
    }
    // At the start of a line, a place goes with the letter behind it, if that was at home there.
    const next = follower(true)
    if (next) return { beside: next, isBehind: false }
    if (beside) return { beside, isBehind: true }
    if (isInLine && known(i)) return null
  }
  const next = isInLine ? undefined : follower(false)
  return next ? { beside: next, isBehind: next.char === LINE } : null
}
