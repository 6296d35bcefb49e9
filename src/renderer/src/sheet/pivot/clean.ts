// Clean PivotTables: a definition from a file or another device, with only what the engine can work with.

import { isRecord } from '../../../../common/cleaning'
import { cellCount } from '../model/address'
import { isWithin } from '../model/checks'
import {
  type CellPosition,
  type CellRange,
  MAX_COLS,
  MAX_ROWS,
  type PivotCalcField,
  type PivotDef,
  type PivotGroup,
  type PivotValueField,
} from '../model/records'
import { SHOW_LABELS } from './shows'
import { MOST_CELLS } from './source'
import { FN_LABELS } from './summaries'

type Plain = Record<string, unknown>

const GROUPINGS: readonly unknown[] = ['month', 'quarter', 'year', 'day', 'range']

const isText = (value: unknown): value is string => typeof value === 'string'
const isNumber = (value: unknown): value is number => Number.isFinite(value)
const isField = (value: unknown): value is number => isWithin(value, MAX_COLS)
const isKey = (value: unknown, table: object): value is string => isText(value) && Object.hasOwn(table, value)
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
const fieldsOf = (value: unknown) => [...new Set(listOf(value).filter(isField))]

function byField<T>(value: Plain, clean: (entry: unknown) => T | null): Record<string, T> {
  const kept: Record<string, T> = {}
  for (const [field, entry] of Object.entries(value)) {
    const cleaned = /^\d{1,5}$/.test(field) ? clean(entry) : null
    if (cleaned) kept[field] = cleaned
  }
  return kept
}

function cleanValue({ col, fn, calc, show, fmt }: Plain): PivotValueField[] {
  const what = isText(calc) ? { col: -1, calc } : isField(col) && { col }
  if (!what) return []
  const how = { ...(isKey(show, SHOW_LABELS) && { show }), ...(isText(fmt) && { fmt }) }
  return [{ ...what, fn: isKey(fn, FN_LABELS) ? fn : 'sum', ...how }]
}

function cleanGroup(value: unknown): PivotGroup | null {
  if (!isRecord(value)) return null
  const { by, start, step, end } = value
  return {
    by: GROUPINGS.includes(by) ? (by as PivotGroup['by']) : 'day',
    ...(isNumber(start) && { start }),
    ...(isNumber(step) && { step }),
    ...(isNumber(end) && { end }),
  }
}

const cleanCalcField = ({ name, formula }: Plain): PivotCalcField[] =>
  isText(name) && isText(formula) ? [{ name, formula }] : []

/** The next refresh empties this block: one that no refresh can have written is dropped. */
function cleanOutput(value: unknown, at: CellPosition): CellRange | null {
  if (!isRecord(value) || value.top !== at.r || value.left !== at.c) return null
  const { bottom, right } = value
  if (!isWithin(bottom, MAX_ROWS) || !isField(right) || bottom < at.r || right < at.c) return null
  const out = { top: at.r, left: at.c, bottom, right }
  return cellCount(out) > MOST_CELLS ? null : out
}

/** Null without a source or a place. */
export function cleanPivot(value: unknown): PivotDef | null {
  if (!isRecord(value) || !isText(value.source) || !isRecord(value.at)) return null
  const { r, c } = value.at
  if (!isWithin(r, MAX_ROWS) || !isField(c)) return null
  const { name, filters, groups, calcFields, sort, layout, subtotals, rowGrand, colGrand, look } = value
  const out = cleanOutput(value.out, { r, c })
  return {
    source: value.source,
    name: isText(name) && name ? name : 'PivotTable',
    rows: fieldsOf(value.rows),
    cols: fieldsOf(value.cols),
    values: listOf(value.values).filter(isRecord).flatMap(cleanValue),
    ...(isRecord(filters) && { filters: byField(filters, texts => listOf(texts).filter(isText)) }),
    ...(isRecord(groups) && { groups: byField(groups, cleanGroup) }),
    ...(Array.isArray(calcFields) && { calcFields: calcFields.filter(isRecord).flatMap(cleanCalcField) }),
    ...(isRecord(sort) && { sort: { desc: sort.desc === true, ...(isField(sort.by) && { by: sort.by }) } }),
    ...((layout === 'tabular' || layout === 'compact') && { layout }),
    ...(typeof subtotals === 'boolean' && { subtotals }),
    ...(typeof rowGrand === 'boolean' && { rowGrand }),
    ...(typeof colGrand === 'boolean' && { colGrand }),
    ...(isText(look) && { look }),
    at: { r, c },
    ...(out && { out }),
    ...(value.stale === true && { stale: true }),
  }
}
