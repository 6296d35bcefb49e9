// Grouping: the records of a source, gathered under their row and column keys and measured.

import type { CellValue, PivotDef, PivotValueField } from '../model/records'
import { textKey } from '../model/text/sameText'
import { formulaParts } from './calculated'
import type { Field, LabelNumber, SourceReader } from './source'
import { type Figure, finite, PivotAccumulator, result } from './summaries'

/** A label as it is shown, and the number that it is in the source, if it is one. */
export interface Label {
  text: string
  number?: LabelNumber
}

/** The distinct combinations of the labels of some fields, in their order. Without fields there is one, empty. */
export interface Keys {
  count: number
  /** For each record that passed the filters, which key it has. */
  codes: Int32Array
  labelsOf(key: number): Label[]
  /** Which label of the first field the key has. */
  outerOf(key: number): number
}

/** The records behind a line of the output: those of one row key, those of one outer label, or all. */
export type Band = 'key' | 'outer' | 'all'

/** In place of a column key: all of them together. */
export const ALL_COLUMNS = -1

/** A value field's figure over the records of a band and a column key. */
export type Measure = (band: Band, row: number, col: number) => Figure

export interface Grouping {
  rows: Keys
  cols: Keys
  /** One for each value field. */
  measures: Measure[]
}

function passingRecords(reader: SourceReader, { filters = {} }: PivotDef): number[] {
  let records = [...reader.rows.keys()]
  for (const [col, allowed] of Object.entries(filters)) {
    if (!allowed.length || Number(col) >= reader.source.headers.length) continue
    const { labels, codes } = reader.field(Number(col))
    const texts = new Set(allowed.map(textKey))
    const passes = labels.map(label => texts.has(textKey(label)))
    records = records.filter(i => passes[codes[i]])
  }
  return records
}

/** Field by field, so that the keys of one outer label stand together. */
function keysOf(fields: readonly Field[], records: readonly number[]): Keys {
  const codes = new Int32Array(records.length)
  let count = 1
  for (const field of fields) {
    const pair = (i: number) => codes[i] * field.labels.length + field.codes[records[i]]
    const places = new Map<number, number>()
    for (let i = 0; i < codes.length; i++) places.set(pair(i), 0)
    for (const [place, both] of Float64Array.from(places.keys()).sort().entries()) places.set(both, place)
    for (let i = 0; i < codes.length; i++) codes[i] = places.get(pair(i))!
    count = places.size
  }
  const examples = new Int32Array(count)
  for (let i = 0; i < codes.length; i++) examples[codes[i]] = records[i]
  return {
    count,
    codes,
    labelsOf: key =>
      fields.map(({ labels, numbers, codes }) => {
        const label = codes[examples[key]]
        return { text: labels[label], number: numbers[label] }
      }),
    outerOf: key => fields[0]?.codes[examples[key]] ?? 0,
  }
}

type Accumulated = (band: Band, row: number, col: number) => PivotAccumulator | undefined

/** Each kind of total is gathered when it is first asked for: few outputs show all six. */
function accumulate(
  values: readonly CellValue[],
  records: readonly number[],
  rows: Keys,
  cols: Keys,
): Accumulated {
  const placeOf = (band: Band, row: number, col: number) =>
    (band === 'key' ? row : band === 'outer' ? rows.outerOf(row) : 0) * cols.count + Math.max(0, col)
  const gather = (band: Band, isTotal: boolean) => {
    const groups = new Map<number, PivotAccumulator>()
    for (let i = 0; i < records.length; i++) {
      const place = placeOf(band, rows.codes[i], isTotal ? ALL_COLUMNS : cols.codes[i])
      let group = groups.get(place)
      if (!group) {
        group = new PivotAccumulator()
        groups.set(place, group)
      }
      group.add(values[records[i]])
    }
    return groups
  }
  const byColumn: Partial<Record<Band, Map<number, PivotAccumulator>>> = {}
  const totals: typeof byColumn = {}
  return (band, row, col) => {
    const known = col === ALL_COLUMNS ? totals : byColumn
    known[band] ??= gather(band, col === ALL_COLUMNS)
    return known[band].get(placeOf(band, row, col))
  }
}

export function groupRecords(reader: SourceReader, def: PivotDef): Grouping {
  const { source, calc } = reader
  const records = passingRecords(reader, def)
  const fieldsOf = (list: number[]) => list.map(col => reader.field(col, def.groups?.[col]))
  const rows = keysOf(fieldsOf(def.rows), records)
  const cols = keysOf(fieldsOf(def.cols), records)
  const columns: Accumulated[] = []
  const column = (col: number) => (columns[col] ??= accumulate(reader.values(col), records, rows, cols))

  const calculated = (name: string): Measure => {
    const formula = def.calcFields?.find(field => field.name === name)?.formula
    if (formula === undefined) return () => null
    const parts = formulaParts(formula, source.headers)
    return (...place) => {
      // Every column has a group wherever there are records, so any of them tells.
      if (!column(0)(...place)) return null
      const groups = parts.map(part => (typeof part === 'string' ? part : column(part)(...place)!))
      const failed = groups.find(group => typeof group !== 'string' && group.error)
      if (failed) return (failed as PivotAccumulator).error
      const pieces = groups.map(group => (typeof group === 'string' ? group : group.sum))
      return finite(calc.evalAt(pieces.join(''), source.sheet, 0, 0))
    }
  }
  const measureOf = ({ col, fn, calc: name }: PivotValueField): Measure => {
    if (name !== undefined) return calculated(name)
    return (band, row, key) => {
      const group = column(col)(band, row, key)
      return group ? result(group, fn) : null
    }
  }
  return { rows, cols, measures: def.values.map(measureOf) }
}
