// Queries: tables that come from a range, a file or the web, shaped by a few steps, and loaded again when asked.

export { blockOf } from './block'
export { cleanQueries } from './clean'
export { hasOwnChanges } from './contents'
export { earlierHeadings } from './earlierHeadings'
export { loadQuery, type QueryContext, runQuery } from './load'
export type { SourceTable, TextRows } from './readers'
export { isKnownAddress, type RecentSource, recentSources, rememberSource, type SourceKind } from './recent'
export { loadTables, type SourceHost, UNREADABLE_BOOK } from './sources'
export { applySteps, FILTER_OPS, followHeadings, type QueryFilter, titlesOf } from './steps'
export { changeQuery, type QueryDraft, queriesOf, queryOf } from './store'
export { tableRows } from './titleRows'
