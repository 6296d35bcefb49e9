// Results that follow from a change: told by what formulas name, so that the workbook as it was needs no calculating.

import { inRange, parseRange, splitReference } from '../../../model/address'
import type { CellRange } from '../../../model/records'
import { formulaRefs } from '../../../model/references'

export interface ChangedResult {
  /** In small letters, as formulas name it. */
  sheet: string
  r: number
  c: number
  f: string
}

export interface ChangedPlace {
  sheet: string
  r: number
  c: number
}

/** They read cells that their text does not name. */
const READS_OTHERS = /\b(?:INDIRECT|OFFSET|CELL|GETPIVOTDATA|RAND|RANDBETWEEN|RANDARRAY|NOW|TODAY)\s*\(|#/i
/** Pairs of changed cells and references: more would take longer than calculating. */
const MOST_PAIRS = 3_000_000

export interface Following {
  /** They lead back to a changed cell, one by way of another. */
  found: ReadonlySet<ChangedResult>
  /** Whether that holds for all of them: some texts do not tell what they read. */
  isWhole: boolean
}

/** The results that are none of these differ from what the file holds because another program calculated it. */
export function followingFrom(
  changed: readonly ChangedPlace[],
  results: readonly ChangedResult[],
): Following {
  const reads = new Map<ChangedResult, { sheet: string; range: CellRange }[]>()
  let [count, isWhole] = [0, true]
  for (const result of results) {
    const ranges = formulaRefs(result.f, true).map(({ text, named }) => {
      const { sheet, range } = splitReference(text.replaceAll('$', ''))
      const cells = named || sheet?.includes(':') ? null : parseRange(range)
      return cells && { sheet: (sheet ?? result.sheet).toLowerCase(), range: cells }
    })
    const known = ranges.filter(range => range !== null)
    if (known.length < ranges.length || READS_OTHERS.test(result.f)) isWhole = false
    count += known.length
    reads.set(result, known)
  }
  const found = new Set<ChangedResult>()
  if (count * (changed.length + results.length) > MOST_PAIRS) return { found, isWhole: false }
  let news: readonly ChangedPlace[] = changed
  while (news.length) {
    const reached = ({ sheet, range }: { sheet: string; range: CellRange }) =>
      news.some(at => at.sheet === sheet && inRange(range, at.r, at.c))
    const next = results.filter(result => !found.has(result) && reads.get(result)!.some(reached))
    for (const result of next) found.add(result)
    news = next
  }
  return { found, isWhole }
}
