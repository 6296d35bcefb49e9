// Getting data into the workbook, and refreshing it.

import './queries.css'

export { QUERIES, QUERY_BRIDGE, REFRESH_KEY } from './commands'
export { GetDataGroup, QueriesGroup } from './groups'
export { QUERIES_PANE } from './QueriesPane'
export { QUERY_EDITOR } from './QueryEditor'
export { refreshOnOpen } from './refreshAll'
