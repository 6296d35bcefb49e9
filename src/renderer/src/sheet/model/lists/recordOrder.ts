// Record order: what is tied to the cells of a list goes along when its rows change places.

import type * as Y from 'yjs'
import { overlaps, splitReference, unkey } from '../address'
import { condRuleOn, joinedRules, saysSame, validationOn } from '../anchoredRules'
import { isComparing, isSameTest } from '../copiedRules'
import { newId } from '../ids'
import type { CellRange, CondRule, MergeSpan, SparklineDef, ValidationRule } from '../records'
import { orderFormula } from '../references'
import { moveEntries } from '../shift'
import { forward, type Move } from '../together/moves'
import type { Sheet, Workbook } from '../workbook'
import { orderHiding } from './storedHiding'

export type OrderMove = Extract<Move, { kind: 'order' }>

/** A rule that would fall into more parts stays where it is, but those that cover its cells by pieces go along. */
const MOST_PARTS = 200

/** A merged area in one row goes along with it. One over several rows would cover cells of others. */
export function orderedMerge<S extends MergeSpan | null>(
  k: string,
  span: S,
  move: OrderMove,
): [string, S] | null {
  const to = forward(move, k)
  if (!span || to === null) return to === null ? null : [to, span]
  const [top, left] = unkey(k)
  const isApart = !overlaps({ top, left, ...span }, move.range)
  if (isApart || span.bottom > top) return isApart ? [k, span] : null
  return [to, { ...span, bottom: unkey(to)[0] }]
}

/** Comment threads, sparklines and merged areas. The cells themselves are written by the caller. */
export function followCells(sheet: Sheet, move: OrderMove): void {
  const follow = <V>(map: Y.Map<V> | null, change = (record: V, _from: number, _to: number) => record) => {
    if (!map?.size) return
    moveEntries(map, (k, record) => {
      const to = forward(move, k)
      return to === null ? null : [to, to === k ? record : change(record, unkey(k)[0], unkey(to)[0])]
    })
  }
  follow(sheet.peek('comments'))
  follow(sheet.peek('sparks'), (spark, from, to) => movedSpark(spark, sheet, move.range, from, to))
  if (sheet.merges._map.size) moveEntries(sheet.merges, (k, span) => orderedMerge(k, span, move))
}

/** The same, and the rules of single records. */
export function followOrder(book: Workbook, sheet: Sheet, move: OrderMove): void {
  followCells(sheet, move)
  orderHiding(book, sheet, move)
  const validations = moveRules(sheet.field('validations'), move, saysSame, validationOn)
  const cond = moveRules(
    sheet.field('cond'),
    move,
    (one, other) => !isComparing(one) && isSameTest(one, other),
    condRuleOn,
  )
  if (validations) book.setSheet(sheet.id, { validations })
  if (cond) book.setSheet(sheet.id, { cond })
}

function movedSpark(
  spark: SparklineDef,
  { name }: Sheet,
  list: CellRange,
  from: number,
  to: number,
): SparklineDef {
  const { sheet, range } = splitReference(spark.range)
  if (sheet !== null && sheet.toLowerCase() !== name.toLowerCase()) return spark
  const moved = orderFormula(`=${range}`, name, list, from, to).slice(1)
  return { ...spark, range: spark.range.slice(0, spark.range.length - range.length) + moved }
}

/** Null when no rule changes. One over all rows of the list belongs to the column, and stays. */
function moveRules<R extends CondRule | ValidationRule>(
  rules: readonly R[] = [],
  move: OrderMove,
  isSame: (one: R, other: R) => boolean,
  ruleOn: (rule: R, range: CellRange) => R,
): R[] | null {
  // Those that compare the cells of their range with each other belong to the column.
  const partsOf = (rule: R) => ('kind' in rule && isComparing(rule) ? null : partsAfter(rule.range, move))
  if (!rules.some(partsOf)) return null
  const withParts = (each: readonly R[]) => each.map(rule => ({ rule, parts: partsOf(rule) }))
  const isTorn = ({ parts }: { parts: readonly CellRange[] | null }) => (parts?.length ?? 0) > MOST_PARTS
  const joined = withParts(joinedRules(rules, isSame, ruleOn))
  return (joined.some(isTorn) ? withParts(rules) : joined).flatMap(({ rule, parts }) =>
    !parts || isTorn({ parts })
      ? [rule]
      : parts.map((range, i) => ruleOn(i && 'id' in rule ? { ...rule, id: newId() } : rule, range)),
  )
}

/** The ranges that the cells of a range make in the new order; null when it stays as it is. */
function partsAfter(range: CellRange, { range: list, order }: OrderMove): CellRange[] | null {
  if (!overlaps(range, list) || (range.top <= list.top && range.bottom >= list.bottom)) return null
  const top = Math.max(range.top, list.top)
  const bottom = Math.min(range.bottom, list.bottom)
  const rows = order.flatMap((from, to) => {
    const r = list.top + from
    return r >= top && r <= bottom ? [list.top + to] : []
  })
  const left = Math.max(range.left, list.left)
  const right = Math.min(range.right, list.right)
  const runs: CellRange[] = []
  for (const r of rows) {
    const last = runs.at(-1)
    if (last?.bottom === r - 1) last.bottom = r
    else runs.push({ top: r, left, bottom: r, right })
  }
  if (runs.length === 1 && runs[0].top === top && runs[0].bottom === bottom) return null
  const around = [
    { ...range, bottom: top - 1 },
    { ...range, top, bottom, right: left - 1 },
    { ...range, top, bottom, left: right + 1 },
    { ...range, top: bottom + 1 },
  ]
  return [...runs, ...around.filter(part => part.top <= part.bottom && part.left <= part.right)]
}
