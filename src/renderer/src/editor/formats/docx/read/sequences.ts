// The numbers of captions in a Word file, wherever they stand.
import { allNamed, type Element } from './elements'
import { fieldNode } from './fields'
import { codeOf } from './formulas'

const CODES = ['instrText', 'fldSimple']

/** How many there are of each label, also in drawings that are not read. What is struck out does not count. */
export function sequencesIn(body: Element): ReadonlyMap<string, number> {
  const struck = new Set(allNamed(body, 'del', 'moveFrom').flatMap(one => allNamed(one, ...CODES)))
  const counts = new Map<string, number>()
  for (const element of allNamed(body, ...CODES)) {
    const code = codeOf(element)
    if (struck.has(element) || !/^\s*SEQ\b/i.test(code)) continue
    const label = String(fieldNode(code, new Set())?.attrs?.label)
    counts.set(label, (counts.get(label) ?? 0) + 1)
  }
  return counts
}
