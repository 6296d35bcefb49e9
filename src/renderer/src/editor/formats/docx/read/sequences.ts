// The numbers of captions in a Word file, wherever they stand.
import { attribute } from '../../../../office'
import { allNamed, type Element } from './elements'
import { fieldNode } from './fields'
import { codeOf } from './formulas'

/**
 * The codes of all fields, also in drawings that are not read, each of which is told again for older programs. Word parts a code
 * where its letters run the other way.
 */
function codesIn(body: Element): string[] {
  const parts = ['fldChar', 'instrText', 'fldSimple']
  const others = new Set(
    allNamed(body, 'del', 'moveFrom', 'Fallback').flatMap(one => allNamed(one, ...parts)),
  )
  const codes: string[] = []
  const open: string[] = []
  for (const element of allNamed(body, ...parts)) {
    if (others.has(element)) continue
    if (element.local === 'fldSimple') codes.push(codeOf(element))
    else if (element.local === 'instrText') open.push((open.pop() ?? '') + codeOf(element))
    else if (attribute(element, 'fldCharType') === 'begin') open.push('')
    else if (attribute(element, 'fldCharType') === 'end') codes.push(open.pop() ?? '')
  }
  return codes
}

/** How many numbers there are of each label. What is struck out does not count. */
export function sequencesIn(body: Element): ReadonlyMap<string, number> {
  const counts = new Map<string, number>()
  for (const code of codesIn(body)) {
    if (!/^\s*SEQ\b/i.test(code)) continue
    const label = String(fieldNode(code, new Set())?.attrs?.label)
    counts.set(label, (counts.get(label) ?? 0) + 1)
  }
  return counts
}
