// Clean PivotTables: a definition from a file or another device, with only what the engine can work with.

import {
  among,
  byName,
  type Cleaner,
  flag,
  keyOf,
  listOf,
  NEEDED,
  number,
  recordWith,
  text,
  word,
  yes,
} from '../../../../common/cleaning'
import { cellCount } from '../model/address'
import { col, range, row } from '../model/checks'
import type {
  CellPosition,
  CellRange,
  PivotCalcField,
  PivotDef,
  PivotGroup,
  PivotValueField,
} from '../model/records'
import { SHOW_LABELS } from './shows'
import { MOST_CELLS } from './source'
import { FN_LABELS } from './summaries'

const fields: Cleaner<number[]> = value => {
  const all = listOf(col)(value)
  return all && [...new Set(all)]
}

const byField = <T>(clean: Cleaner<T>) =>
  byName((value, name) => (/^\d{1,5}$/.test(name) ? clean(value) : undefined))

const fieldOf = recordWith<Omit<PivotValueField, 'col'> & { col?: number }>(
  { col, fn: keyOf(FN_LABELS), calc: text, show: keyOf(SHOW_LABELS), fmt: text },
  { fn: 'sum' },
)
/** What is worked out by a formula of its own has no column. */
const valueField: Cleaner<PivotValueField> = value => {
  const field = fieldOf(value)
  if (field?.calc !== undefined) return { ...field, col: -1 }
  return field?.col === undefined ? undefined : { ...field, col: field.col }
}

const group = recordWith<PivotGroup>(
  { by: among('month', 'quarter', 'year', 'day', 'range'), start: number, step: number, end: number },
  { by: 'day' },
)

const definition = recordWith<PivotDef>(
  {
    source: text,
    name: word,
    rows: fields,
    cols: fields,
    values: listOf(valueField),
    filters: byField(value => listOf(text)(value) ?? []),
    groups: byField(group),
    calcFields: listOf(
      recordWith<PivotCalcField>({ name: text, formula: text }, { name: NEEDED, formula: NEEDED }),
    ),
    sort: recordWith<NonNullable<PivotDef['sort']>>({ desc: flag, by: col, under: text }, { desc: false }),
    layout: among('tabular', 'compact'),
    subtotals: flag,
    rowGrand: flag,
    colGrand: flag,
    look: text,
    lang: among('ar', 'en'),
    at: recordWith<CellPosition>({ r: row, c: col }, { r: NEEDED, c: NEEDED }),
    out: range,
    stale: yes,
  },
  { source: NEEDED, at: NEEDED, name: 'PivotTable', rows: [], cols: [], values: [] },
)

/** The next refresh empties this block: one that no refresh can have written is dropped. */
const isWritten = (out: CellRange, { r, c }: CellPosition) =>
  out.top === r && out.left === c && cellCount(out) <= MOST_CELLS

/** Nothing without a source or a place. */
export const cleanPivot: Cleaner<PivotDef> = value => {
  const pivot = definition(value)
  if (!pivot?.out || isWritten(pivot.out, pivot.at)) return pivot
  const { out: _, ...rest } = pivot
  return rest
}
