// Clean queries: the records of a file or of another device, with every field that a load relies on.

import {
  among,
  byName,
  type Cleaner,
  index,
  listOf,
  NEEDED,
  notEmpty,
  number,
  recordOf,
  recordWith,
  text,
  wholeList,
  yes,
} from '../../../../common/cleaning'
import { col, row } from '../model/checks'
import { MAX_COLS, MAX_ROWS, type QueryDef, type QuerySteps } from '../model/records'

const word: Cleaner<string> = value => text(value) ?? ''

const source = recordWith<QueryDef['source']>({
  range: text,
  url: text,
  table: index(Number.MAX_SAFE_INTEGER),
  path: text,
  sheet: text,
})

const filter = recordWith<NonNullable<QuerySteps['filters']>[number]>(
  {
    col,
    op: value => text(value) as NonNullable<QuerySteps['filters']>[number]['op'] | undefined,
    value: value => text(value) ?? String(number(value) ?? ''),
  },
  { col: NEEDED, op: NEEDED, value: '' },
)

const steps = recordWith<QuerySteps>({
  filters: notEmpty(listOf(filter)),
  sort: recordWith<NonNullable<QuerySteps['sort']>>({ col, desc: yes }, { col: NEEDED, desc: false }),
  dedupe: yes,
  cols: notEmpty(value => {
    const cols = listOf(col)(value)
    return cols && [...new Set(cols)]
  }),
})

const NOWHERE: QueryDef['target'] = { sheetId: '', r: 0, c: 0 }

/** A place that is none names no sheet, and a block that leaves the sheet is forgotten: a load would empty it. */
const target: Cleaner<QueryDef['target']> = value => {
  const { sheetId, r, c, rows, cols, columns, titles, contents, records } = recordOf(value) ?? {}
  const [top, left] = [row(r), col(c)]
  if (top === undefined || left === undefined) return { ...NOWHERE }
  const [height, width] = [index(MAX_ROWS - top + 1)(rows), index(MAX_COLS - left + 1)(cols)]
  const place = { sheetId: text(sheetId) ?? '', r: top, c: left }
  if (!height || !width) return place
  const all = wholeList(i => (i === -1 ? i : index(width)(i)))(columns)
  const [sums, each] = [contents, records].map(list => all && wholeList(index(2 ** 32))(list))
  const names = all && wholeList(text)(titles)
  return {
    ...{ ...place, rows: height, cols: width },
    ...(all && { columns: all }),
    ...(names && { titles: names }),
    ...(sums && { contents: sums }),
    ...(each && { records: each }),
  }
}

const query = recordWith<QueryDef>(
  {
    name: text,
    kind: among('range', 'web', 'csv', 'json', 'xlsx', 'picture'),
    source,
    header: yes,
    skipsTitles: yes,
    steps,
    headings: wholeList(text),
    target,
    rows: listOf(line => listOf(word)(line) ?? []),
    at: number,
    refreshOnOpen: yes,
  },
  { kind: NEEDED, name: '', header: false, source: {}, steps: {}, target: NOWHERE },
)

/** Drops what is of no known kind; fills in the rest. */
export const cleanQueries = (value: unknown): Record<string, QueryDef> => byName(query)(value) ?? {}
