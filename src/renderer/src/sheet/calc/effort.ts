// Effort: how much work one formula may be. A stranger's workbook must not keep its window busy for minutes, and an array
// of arguments or a LAMBDA multiplies whatever a function does. Counted, not timed: every device has to come to the same result.

import { ERR } from './values'

/** A step is about one operation with numbers; all of them take some ten seconds. */
const MOST_STEPS = 2e9

let spent = 0

/** Before work that takes so many steps. Once the formula has had all of its own, nothing more is done for it. */
export function spend(steps: number): void {
  spent += steps
  if (isSpent()) throw ERR.num
}

export const isSpent = (): boolean => !(spent <= MOST_STEPS)

/** As `spend`, for work whose size is known: what is too much by itself is not begun, and the formula goes on. */
export function needSteps(steps: number): void {
  if (!(steps <= MOST_STEPS)) throw ERR.num
  spend(steps)
}

/** Another formula's turn. Answers with what the last one has spent, to go on from there afterwards. */
export function turnTo(steps = 0): number {
  const last = spent
  spent = steps
  return last
}
