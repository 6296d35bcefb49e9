// How far a formula reads: records that are added to a list move the ends of its ranges, and nothing else of it.

import { MAX_COLS, MAX_ROWS } from '../records'
import { rewriteRefs } from '../references'

/** The formula without the ends of its ranges, and those. */
export function reachOf(formula: string) {
  const ends: { bottom: number; right: number; isFixed: boolean }[] = []
  const shape = rewriteRefs(formula, ({ range }) => {
    const { bottom, right, $bottom } = range ?? {}
    ends.push({ bottom: bottom ?? MAX_ROWS, right: right ?? MAX_COLS, isFixed: !!$bottom })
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

/** The formula without what it reads: cells may have moved since. */
const wordsOf = (formula: string) => rewriteRefs(formula, () => '_')

/**
 * Whether two formulas that have come from one say the same, and only reach further since records were added to their list. What stood
 * there `before` may name cells by their former places.
 */
export function haveGrown(before?: string, mine?: string, theirs?: string): boolean {
  if (!before || !mine || !theirs) return false
  return reachOf(mine).shape === reachOf(theirs).shape && wordsOf(mine) === wordsOf(before)
}

/** Of two such formulas: as far as both of them reach. */
export function grown(mine: string, theirs: string): string {
  const { ends } = reachOf(mine)
  return rewriteRefs(theirs, reference => {
    const { range } = reference
    const { bottom, right } = ends.shift()!
    if (typeof range?.bottom !== 'number' || typeof range.right !== 'number') return reference
    const reach = { bottom: Math.max(range.bottom, bottom), right: Math.max(range.right, right) }
    return { ...reference, range: { ...range, ...reach } }
  })
}
