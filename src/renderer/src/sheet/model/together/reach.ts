// How far a formula reads: records that are added to a list move the ends of its ranges, and nothing else of it.

import { MAX_COLS, MAX_ROWS } from '../records'
import { rewriteRefs } from '../references'

/** The formula without the ends of its ranges, and those. */
export function reachOf(formula: string) {
  const ends: { bottom: number; right: number }[] = []
  const shape = rewriteRefs(formula, ({ range }) => {
    ends.push({ bottom: range?.bottom ?? MAX_ROWS, right: range?.right ?? MAX_COLS })
    return `[${range?.top} ${range?.left}]`
  })
  return { shape, ends }
}

/** Whether a formula reads what another one did, and more at the ends of its ranges alone. */
export function reachesFurther(now: string, before: string): boolean {
  const [next, last] = [now, before].map(reachOf)
  const isFurther = ({ bottom, right }: { bottom: number; right: number }, i: number) =>
    bottom >= last.ends[i].bottom && right >= last.ends[i].right
  return next.shape === last.shape && next.ends.every(isFurther)
}
