// The queries that a workbook keeps.

import type { QueryDef } from '../model/records'
import type { Workbook } from '../model/workbook'
import { cleanQueries } from './clean'

/** A query before it has a place. */
export type QueryDraft = Omit<QueryDef, 'target'> & { target?: QueryDef['target'] }

type Queries = Readonly<Record<string, QueryDef>>

const NONE: Queries = {}
const cleaned = new WeakMap<object, Queries>()

/** The same record while they do not change. */
export function queriesOf(book: Workbook): Queries {
  const stored = book.prop('queries')
  if (typeof stored !== 'object') return NONE
  if (!cleaned.has(stored)) cleaned.set(stored, cleanQueries(stored))
  return cleaned.get(stored)!
}

export function queryOf(book: Workbook, id: string): QueryDef | undefined {
  const queries = queriesOf(book)
  return Object.hasOwn(queries, id) ? queries[id] : undefined
}

/** Null deletes the query. */
export function saveQuery(book: Workbook, id: string, query: QueryDef | null): void {
  book.setProp('queries', cleanQueries({ ...queriesOf(book), [id]: query }))
}
