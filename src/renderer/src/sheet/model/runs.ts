// Runs of sheets: Jan:Dec!C10 reads the same cell of each, until cells move on one of them. Then the reference parts into what each
// sheet has, as in SUM(Jan!C11,Feb:Dec!C10), and is one again once they agree.

import type * as Y from 'yjs'
import { sameValue } from './plain'
import { type FormulaReference, partRefs, referenceAfter } from './references'
import type { Sheet } from './workbook'

/** The names of all sheets in the order of their tabs, and the place of the one whose cells move. */
export interface Tabs {
  names: readonly string[]
  at: number
}

export const hasRuns = (formula: string): boolean => formula.includes('!') && /:[^!]*!/.test(formula)

export function tabsOf({ id, map }: Sheet): Tabs {
  const sheets = map.parent as Y.Map<Y.Map<unknown>> | null
  const order = new Set(map.doc?.getArray<string>('sheetOrder').toArray())
  const ids = [...order].filter(each => sheets?.has(each))
  return { names: ids.map(each => String(sheets!.get(each)!.get('name'))), at: ids.indexOf(id) }
}

/** The first and the last tab of which the reference reads cells; null where it names none. */
function spanOf(names: readonly string[], { context = [] }: FormulaReference): [number, number] | null {
  if (context.length !== 1) return null
  const ends = context[0]
    .split(':')
    .map(end => names.findIndex(name => name.toLowerCase() === end.toLowerCase()))
  return ends.includes(-1) ? null : [Math.min(...ends), Math.max(...ends)]
}

export const runContext = (names: readonly string[]): string[] => [
  names.length > 1 ? `${names[0]}:${names.at(-1)}` : names[0],
]

/** The formula with the sheet apart wherever a run has cells of it that `change` moves, and without it where they are gone. */
export function partRuns(formula: string, { names, at }: Tabs, change: (formula: string) => string): string {
  const part = (reference: FormulaReference): FormulaReference[] | null => {
    const [first, last] = spanOf(names, reference) ?? [0, 0]
    if (first === last || at < first || at > last) return null
    const own = { ...reference, context: [names[at]] }
    const after = referenceAfter(own, change)
    if (after && sameValue(after.range, own.range)) return null
    const parts = [names.slice(first, at), after ? [names[at]] : [], names.slice(at + 1, last + 1)]
    return parts.filter(each => each.length).map(each => ({ ...reference, context: runContext(each) }))
  }
  return partRefs(formula, part, () => null)
}

/** The formula with neighbours as one that read the same cells by now; of two single sheets only with `isParted`. */
export function joinRuns(formula: string, { names, at }: Tabs, isParted: boolean): string {
  const join = (one: FormulaReference, next: FormulaReference): FormulaReference | null => {
    const [first, last] = [spanOf(names, one), spanOf(names, next)]
    if (!first || !last || first[1] + 1 !== last[0] || at < first[0] || at > last[1]) return null
    const isRun = isParted || first[0] < first[1] || last[0] < last[1]
    if (!isRun || !sameValue(one.range, next.range)) return null
    return { ...one, context: runContext(names.slice(first[0], last[1] + 1)) }
  }
  return partRefs(formula, () => null, join)
}

/** What a formula says after `change`, which follows cells of one sheet that have moved. */
export function changeWithRuns(
  formula: string,
  tabs: () => Tabs,
  change: (formula: string) => string,
): string {
  if (!hasRuns(formula)) return change(formula)
  const parted = partRuns(formula, tabs(), change)
  const changed = change(parted)
  return changed === formula ? formula : joinRuns(changed, tabs(), parted !== formula)
}
