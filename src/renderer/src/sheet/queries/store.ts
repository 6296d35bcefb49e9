// The queries that a workbook keeps.

import type { QueryDef } from '../model/records'
import { setPropStep } from '../model/undo/propSteps'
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

/** What a load stores; undo goes with the cells that it wrote. */
export function saveQuery(book: Workbook, id: string, query: QueryDef): void {
  book.setProp('queries', cleanQueries({ ...queriesOf(book), [id]: query }))
}

/** What the user changes of a query: a step that can be undone. Null deletes it. */
export function changeQuery(book: Workbook, id: string, query: QueryDef | null): void {
  setPropStep(book, 'queries', cleanQueries({ ...queriesOf(book), [id]: query }))
}
