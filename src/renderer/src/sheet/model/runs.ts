// Runs of sheets: Jan:Dec!C10 reads the same cell of each, until cells move on one of them. Then the reference parts into what each
// sheet has, as in SUM(Jan:Jan!C11,Feb:Dec!C10), and is one again once they agree. Each part is still written as a run: a sheet that
// somebody has named by itself, as Jan!C11, belongs to none.

import type * as Y from 'yjs'
import { sameValue } from './plain'
import { type FormulaReference, partRefs, referenceAfter } from './references'
import type { Sheet, Workbook } from './workbook'

/** The names of all sheets in the order of their tabs, and the place of the one whose cells move. */
export interface Tabs {
  names: readonly string[]
  at: number
}

/** A second name that ends at "!", in quotes or by itself. The end of A2:A9 in (A2:A9,Prices!B1) is none. */
const LAST_SHEET = /:(?:[^!'"(),;\s]*|[\s\S]*')!/

/** Whether the formula may have runs: quickly, as there can be hundreds of thousands without. */
export const hasRuns = (formula: string): boolean => formula.includes('!') && LAST_SHEET.test(formula)

export function tabsOf({ id, map }: Sheet): Tabs {
  const sheets = map.parent as Y.Map<Y.Map<unknown>> | null
  const order = new Set(map.doc?.getArray<string>('sheetOrder').toArray())
  const ids = [...order].filter(each => sheets?.has(each))
  return { names: ids.map(each => String(sheets!.get(each)!.get('name'))), at: ids.indexOf(id) }
}

/** The sheets that a reference such as Jan:Dec!A1 reads; none for any other. */
export function runOfSheets(book: Workbook, context: readonly string[] = []): readonly Sheet[] {
  const ends = context.length === 1 ? context[0].split(':').map(name => book.sheetByName(name)) : []
  if (ends.length !== 2 || ends.includes(null)) return []
  const sheets = book.sheets()
  const [from, to] = ends.map(end => sheets.indexOf(end!)).sort((a, b) => a - b)
  return sheets.slice(from, to + 1)
}

/** The first and the last tab of which the reference reads cells; null where it names none. */
function spanOf(names: readonly string[], { context = [] }: FormulaReference): [number, number] | null {
  if (context.length !== 1) return null
  const ends = context[0]
    .split(':')
    .map(end => names.findIndex(name => name.toLowerCase() === end.toLowerCase()))
  return ends.includes(-1) ? null : [Math.min(...ends), Math.max(...ends)]
}

/** What the run has of these sheets; one that is all that is left of it stands for itself. */
const partOf = (run: FormulaReference, names: readonly string[], isAll = false): FormulaReference => ({
  ...run,
  isRun: !isAll || names.length > 1,
  context: [names.length > 1 ? `${names[0]}:${names.at(-1)}` : names[0]],
})

const hasSameColumns = ({ range: one }: FormulaReference, { range: other }: FormulaReference) =>
  one.left === other.left && one.right === other.right

/** The formula with the sheet apart wherever a run has cells of it that `change` moves, and without it where they are gone. */
export function partRuns(formula: string, { names, at }: Tabs, change: (formula: string) => string): string {
  const gone = new Set<FormulaReference>()
  const part = (reference: FormulaReference, isAlone: boolean): FormulaReference[] | null => {
    if (!reference.isRun) return null
    const [first, last] = spanOf(names, reference) ?? [-1, -1]
    if (at < first || at > last) return null
    const own = partOf(reference, [names[at]])
    const after = referenceAfter(own, change)
    if (isAlone && after && hasSameColumns(after, own)) return null
    if (!after && first === last) gone.add(reference)
    if (first === last) return null
    if (after && sameValue(after.range, own.range)) return null
    const parts = [names.slice(first, at), after ? [names[at]] : [], names.slice(at + 1, last + 1)].filter(
      each => each.length,
    )
    return parts.map(each => partOf(reference, each, parts.length === 1))
  }
  const drop = (one: FormulaReference, next: FormulaReference) => {
    if (!one.isRun || !next.isRun) return null
    return gone.has(next) ? one : gone.has(one) ? next : null
  }
  return partRefs(formula, part, drop)
}

/** The formula with neighbouring parts as one that read the same cells by now. They are known by how they are written. */
export function joinRuns(formula: string, { names, at }: Tabs, _isParted?: boolean): string {
  const join = (one: FormulaReference, next: FormulaReference): FormulaReference | null => {
    const [first, last] = [spanOf(names, one), spanOf(names, next)]
    if (!first || !last || first[1] + 1 !== last[0] || at < first[0] || at > last[1]) return null
    if (!one.isRun || !next.isRun || !sameValue(one.range, next.range)) return null
    return partOf(one, names.slice(first[0], last[1] + 1))
  }
  return partRefs(formula, () => null, join)
}

/** The formula of another program, in which a run of one that stands beside no other part is that sheet by itself. */
export function withoutLoneRuns(formula: string): string {
  if (!hasRuns(formula)) return formula
  const parts = new Set<FormulaReference>()
  const gather = (one: FormulaReference, next: FormulaReference) => {
    if (one.isRun && next.isRun) parts.add(one).add(next)
    return null
  }
  partRefs(formula, () => null, gather)
  const isLone = (reference: FormulaReference) =>
    reference.isRun && !reference.context?.[0].includes(':') && !parts.has(reference)
  return partRefs(
    formula,
    reference => (isLone(reference) ? [{ ...reference, isRun: false }] : null),
    () => null,
  )
}

/** What a formula says after `change`, which follows cells of one sheet that have moved. */
export function changeWithRuns(
  formula: string,
  tabs: () => Tabs,
  change: (formula: string) => string,
): string {
  if (!hasRuns(formula)) return change(formula)
  const changed = change(partRuns(formula, tabs(), change))
  return changed === formula ? formula : joinRuns(changed, tabs())
}

/** The names of all sheets in the order of their tabs, before and after one of them came, went or changed places. */
export interface TabChange {
  sheet: string
  before: readonly string[]
  after: readonly string[]
}

const isDeletion = ({ before, after }: TabChange) => after.length < before.length

/**
 * Whether two arguments are parts of one run: cells that moved on one sheet have left its rows or its columns alike. Where those of a
 * sheet are gone, it is missing between them: then they only belong together when one is deleted.
 */
function isNextPart(change: TabChange, one: FormulaReference, next: FormulaReference): boolean {
  if (!one.isRun || !next.isRun) return false
  const [first, last] = [spanOf(change.before, one), spanOf(change.before, next)]
  const missing = first && last ? last[0] - first[1] - 1 : -1
  const isAlike = (...bounds: ('top' | 'bottom' | 'left' | 'right')[]) =>
    bounds.every(bound => one.range[bound] === next.range[bound])
  return (
    (isDeletion(change) ? missing >= 0 : missing === 0) &&
    (isAlike('left', 'right') || isAlike('top', 'bottom'))
  )
}

/**
 * The tabs of a run after the change: all between its ends. It keeps its sheets as long as they stand together. Otherwise it reaches
 * as far as an end goes, but for one that went behind the other end or beyond the reader: this has left it.
 */
function runAfter(run: readonly string[], change: TabChange, reader: string | null): readonly string[] {
  const { sheet, after } = change
  const others = run.filter(name => name !== sheet)
  if (isDeletion(change)) return others
  const isEnd = run[0] === sheet || run.at(-1) === sheet
  const own = after.filter(name => run.includes(name))
  const [first, last] = (isEnd ? [own[0], own.at(-1)!] : [run[0], run.at(-1)!]).map(end => after.indexOf(end))
  const all = after.slice(first, last + 1)
  if (!isEnd || all.length === own.length) return all
  const isTurned = after.indexOf(run[0]) > after.indexOf(run.at(-1)!)
  const readsItself = !!reader && !run.includes(reader) && all.includes(reader)
  return isTurned || readsItself ? others : all
}

/** What the parts of a run are after the change, a new tab being read as the one on its left; null where they stay. */
function partsAfter(
  parts: readonly FormulaReference[],
  change: TabChange,
  reader: string | null,
): FormulaReference[] | null {
  if (!parts[0].isRun) return null
  const { before, after } = change
  const owners = new Map<string, FormulaReference>()
  for (const part of parts) {
    const [first, last] = spanOf(before, part) ?? [0, -1]
    for (const name of before.slice(first, last + 1)) owners.set(name, part)
  }
  const run = [...owners.keys()]
  const next: { part: FormulaReference; names: string[] }[] = []
  for (const name of runAfter(run, change, reader)) {
    if (parts.length > 1 && name === reader && !owners.has(name)) continue
    const last = next.at(-1)
    const part = owners.get(name) ?? last!.part
    const isBeside = !!last && after.indexOf(last.names.at(-1)!) + 1 === after.indexOf(name)
    if (isBeside && sameValue(last.part.range, part.range)) last.names.push(name)
    else next.push({ part, names: [name] })
  }
  const isSame = next.every(({ part, names }, i) => {
    const [first, last] = spanOf(before, part)!
    return part === parts[i] && names[0] === before[first] && names.at(-1) === before[last]
  })
  if (isSame && next.length === parts.length) return null
  return next.map(({ part, names }) => partOf(part, names, next.length === 1))
}

/** A formula on the sheet `reader` after a tab came, went or changed places: neighbouring parts of one function are one run. */
export function changeTabs(formula: string, change: TabChange, reader: string | null): string {
  const runs: { first: number; parts: FormulaReference[] }[] = []
  let count = 0
  const gather = (part: FormulaReference) => {
    runs.push({ first: count++, parts: [part] })
    return null
  }
  partRefs(formula, gather, (one, next) => {
    if (!isNextPart(change, one, next)) return null
    const { parts } = runs.pop()!
    runs.at(-1)!.parts.push(...parts)
    return null
  })
  const changed = new Map<number, FormulaReference[]>()
  const dropped = new Set<number>()
  for (const { first, parts } of runs) {
    const next = partsAfter(parts, change, reader)
    if (!next) continue
    changed.set(first, next)
    for (let i = 1; i < parts.length; i++) dropped.add(first + i)
  }
  if (!changed.size) return formula
  count = 0
  const gone = new Set<FormulaReference>()
  const part = (reference: FormulaReference) => {
    if (dropped.has(count)) gone.add(reference)
    return changed.get(count++) ?? null
  }
  return partRefs(formula, part, (one, next) => (gone.has(next) ? one : null))
}
