// Deleted rows of a filtered list that somebody brings back: they are no new ones. What was in sight is so again, whether it
// fits or not; about all others the filters decide, as they do where nobody had deleted them.

import { linesOf, numbersOf } from '../together/lines'
import type { Move } from '../together/moves'

/** Of a deletion of more rows, all that fit are in sight when they come back. */
const MOST = 2000

export class GoneInSight {
  /** The numbers of such rows in their deletions. */
  private readonly numbers = new Map<string, Set<number>>()

  /** Before a move: `hidden` are the rows that are out of sight. */
  note(move: Move, hidden: ReadonlySet<number>): void {
    if (move.kind === 'order' || move.axis === 'cols' || !move.deletion) return
    if (move.count >= 0 || -move.count > MOST) return
    const numbers = numbersOf(move)
    const seen = linesOf(move).flatMap((r, i) => (hidden.has(r) ? [] : [numbers[i]]))
    this.numbers.set(move.deletion, new Set([...(this.numbers.get(move.deletion) ?? []), ...seen]))
  }

  /** The rows that a move brings back, without those that were in sight. */
  hiddenAgain(move: Move): number[] {
    if (move.kind === 'order' || move.axis === 'cols' || !move.deletion || move.count <= 0) return []
    const seen = this.numbers.get(move.deletion)
    const numbers = numbersOf(move)
    return linesOf(move).filter((_, i) => !seen?.has(numbers[i]))
  }

  forget(): void {
    this.numbers.clear()
  }
}
