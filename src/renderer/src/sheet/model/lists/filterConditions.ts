// Filter conditions: by what a sheet's filters decide, and how that moves with its cells.

import { key, unkey } from '../address'
import type { Evaluator } from '../evaluator'
import { sameValue } from '../plain'
import type { AdvancedFilter, SheetFilter } from '../records'
import { shiftIndex, shiftRange } from '../shift'
import { forward, type Move } from '../together/moves'
import type { Sheet } from '../workbook'
import { shiftFilter } from './movedLists'

/** The filters of a sheet, and what the criteria of the advanced one hold. */
export interface Conditions {
  filter: SheetFilter | undefined
  advanced: AdvancedFilter | undefined
  criteria: string
}

export function conditionsOf(sheet: Sheet, calc: Evaluator): Conditions {
  const advanced = sheet.field('advFilter')
  const criteria = advanced ? criteriaText(sheet, calc, advanced.criteria) : ''
  return { filter: sheet.field('filter'), advanced, criteria }
}

/** A list that has grown is filtered as before. */
export function decideAlike(a: Conditions, b: Conditions): boolean {
  if (a.filter === b.filter && a.advanced === b.advanced) return a.criteria === b.criteria
  const plain = ({ filter, advanced, criteria }: Conditions) => [
    hasConditions(filter) && [filter.range.top, filter.range.left, filter.criteria ?? {}, filter.rules ?? {}],
    advanced && [advanced.range.top, advanced.range.left, !!advanced.unique],
    criteria,
  ]
  return sameValue(plain(a), plain(b))
}

export function conditionColumns({ criteria, rules }: Partial<SheetFilter> = {}): number[] {
  const ticked = Object.entries(criteria ?? {}).flatMap(([c, texts]) => (texts?.length ? c : []))
  return [...ticked, ...Object.keys(rules ?? {})].map(Number)
}

export const hasConditions = (filter: SheetFilter | undefined): filter is SheetFilter =>
  conditionColumns(filter).length > 0

/** Whether the row is one of those among which the filters pick. */
export function isAmong({ filter, advanced }: Omit<Conditions, 'criteria'>, r: number): boolean {
  const ranges = [hasConditions(filter) && filter.range, advanced?.range]
  return ranges.some(range => !!range && r > range.top && r <= range.bottom)
}

export const isPickedFrom = (sheet: Sheet, r: number): boolean =>
  isAmong({ filter: sheet.field('filter'), advanced: sheet.field('advFilter') }, r)

/** Whether a row's fate depends on the other rows. */
export const comparesRows = ({ rules }: SheetFilter) =>
  Object.values(rules ?? {}).some(({ kind }) => kind === 'top' || kind === 'average')

/** The criteria of an advanced filter may stand on any sheet: they are few, and are compared as a text. */
function criteriaText(sheet: Sheet, calc: Evaluator, reference: string): string {
  const block = reference ? calc.resolve(reference, sheet) : null
  if (!block || !('range' in block)) return ''
  const end = block.sheet.usedEnd()
  const values: unknown[] = []
  for (let r = block.range.top; r <= Math.min(block.range.bottom, end.row); r++) {
    for (let c = block.range.left; c <= Math.min(block.range.right, end.col); c++) {
      values.push(calc.value(block.sheet, r, c))
    }
  }
  return JSON.stringify(values)
}

/** The conditions after cells of their sheet have moved. */
export function moveConditions(conditions: Conditions, move: Move): Conditions {
  if (move.kind !== 'shift') return conditions
  const { filter, advanced } = conditions
  const range = advanced && shiftRange(advanced.range, move)
  return {
    ...conditions,
    filter: (filter && shiftFilter(filter, move)) ?? undefined,
    advanced: range ? { ...advanced, range } : undefined,
  }
}

/** Where the rows that filters with these conditions hid are after a move. */
export function moveRows(
  rows: ReadonlySet<number>,
  { filter, advanced }: Conditions,
  move: Move,
): ReadonlySet<number> {
  if (!rows.size || (move.kind === 'shift' && move.axis === 'cols')) return rows
  const column = conditionColumns(filter)[0] ?? (advanced ?? filter)?.range.left ?? 0
  return new Set([...rows].flatMap(r => rowAfter(move, r, column) ?? []))
}

function rowAfter(move: Move, r: number, c: number): number | null {
  if (move.kind === 'shift') return shiftIndex(r, move)
  const to = forward(move, key(r, c))
  return to === null ? null : unkey(to)[0]
}
