// Clean queries: the records of a file or of another device, with every field that a load relies on.

import { isWithin } from '../model/checks'
import { MAX_COLS, MAX_ROWS, type QueryDef, type QuerySteps } from '../model/records'

const KINDS: readonly unknown[] = ['range', 'web', 'csv', 'json', 'xlsx', 'picture']

const textOf = (value: unknown) => (typeof value === 'string' ? value : '')
const listOf = (value: unknown): any[] => (Array.isArray(value) ? value : [])

function cleanSource(value: any): QueryDef['source'] {
  const source: QueryDef['source'] = {}
  for (const name of ['range', 'url', 'path', 'sheet'] as const) {
    if (typeof value?.[name] === 'string') source[name] = value[name]
  }
  if (isWithin(value?.table, Number.MAX_SAFE_INTEGER)) source.table = value.table
  return source
}

function cleanSteps(value: any): QuerySteps {
  const filters = listOf(value?.filters)
    .filter(filter => isWithin(filter?.col, MAX_COLS) && typeof filter.op === 'string')
    .map(({ col, op, value }) => ({
      col,
      op,
      value: typeof value === 'number' ? String(value) : textOf(value),
    }))
  const cols = [...new Set(listOf(value?.cols).filter(col => isWithin(col, MAX_COLS)))]
  const sort = value?.sort
  return {
    ...(filters.length && { filters }),
    ...(isWithin(sort?.col, MAX_COLS) && { sort: { col: sort.col, desc: sort.desc === true } }),
    ...(value?.dedupe === true && { dedupe: true }),
    ...(cols.length && { cols }),
  }
}

/** A place that is none names no sheet, and a block that leaves the sheet is forgotten: a load would empty it. */
function cleanTarget(value: any): QueryDef['target'] {
  const { sheetId, r, c, rows, cols, columns } = value ?? {}
  if (!isWithin(r, MAX_ROWS) || !isWithin(c, MAX_COLS)) return { sheetId: '', r: 0, c: 0 }
  const hasBlock = isWithin(rows, MAX_ROWS - r + 1) && isWithin(cols, MAX_COLS - c + 1) && rows * cols > 0
  const isPlace = (i: unknown) => i === -1 || isWithin(i, cols)
  const hasColumns = hasBlock && Array.isArray(columns) && columns.every(isPlace)
  return { sheetId: textOf(sheetId), r, c, ...(hasBlock && { rows, cols }), ...(hasColumns && { columns }) }
}

function cleanQuery(value: any): QueryDef {
  return {
    name: textOf(value.name),
    kind: value.kind,
    source: cleanSource(value.source),
    header: value.header === true,
    steps: cleanSteps(value.steps),
    target: cleanTarget(value.target),
    ...(Array.isArray(value.rows) && { rows: listOf(value.rows).map(row => listOf(row).map(textOf)) }),
    ...(Number.isFinite(value.at) && { at: value.at }),
    ...(value.refreshOnOpen === true && { refreshOnOpen: true }),
  }
}

/** Drops what is of no known kind; fills in the rest. */
export function cleanQueries(value: unknown): Record<string, QueryDef> {
  if (typeof value !== 'object' || !value) return {}
  return Object.fromEntries(
    Object.entries(value)
      .filter(([id, query]) => id !== '__proto__' && KINDS.includes(query?.kind))
      .map(([id, query]) => [id, cleanQuery(query)]),
  )
}
