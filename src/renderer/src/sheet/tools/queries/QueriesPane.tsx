// The queries pane: the workbook's queries, each to be refreshed, edited or deleted.

import { useState } from 'react'
import { tr, trAs, trWith, uiLocale } from '../../../i18n'
import { CheckBox, IconButton, PaneHead, stop } from '../../../ui'
import { type HostedProps, type SidePane, useController, useWatch } from '../../commands'
import type { QueryDef } from '../../model/records'
import { changeQuery, queriesOf, runQuery } from '../../queries'
import { contextOf, messageOf } from './context'
import { QUERY_EDITOR } from './QueryEditor'
import { keptQueries } from './replacing'

/**
 * Lists the workbook's queries from a watched read, with one entry for each stored id. An entry
 * refreshes its query through `runQuery`, rewrites or deletes it through `changeQuery`, or hands
 * it to the query editor together with its id. Refreshing and editing first commit a cell edit
 * that is under way, and go no further when that is refused.
 */
const TITLE = 'الاستعلامات والاتصالات'

/**
 * Gives an icon button its accessible name and its tooltip from one label.
 */
const named = (label: string, en?: string) => ({ name: trAs(label, en), title: trAs(label, en) })

function QueryEntry({ id, query }: { id: string; query: QueryDef }) {
  const ctl = useController()
  const [isRefreshing, setRefreshing] = useState(false)
  const { name, kind, target, at } = query
  // Stops before any reading when the open cell edit can't be committed, or when `keptQueries`
  // returns this id.
  async function refresh() {
    if (!ctl.editing.commit('none') || (await keptQueries(ctl, [id])).length) return
    setRefreshing(true)
    // The catch turns a failure into a dialog, so the next line still runs and the button doesn't
    // stay disabled.
    await runQuery(contextOf(ctl), id).catch(error => void ctl.dialogs.info('تعذّر التحديث', messageOf(error)))
    setRefreshing(false)
  }
  // The stored query is replaced whole, so callers spread `query` and change one field; null
  // deletes it.
  const change = (next: QueryDef | null) => ctl.apply('cells', () => changeQuery(ctl.book, id, next))
  // `target.rows` includes the title row: 11 stored rows are shown as 10, and a target without a
  // row count as 0.
  const count = trWith('حُمّل {0} صف', (target.rows ?? 1) - 1)
  return (
    <li className="query-entry">
      <button
        type="button"
        className="link-btn"
        onMouseDown={stop}
        onClick={() => ctl.goTo(target.sheetId, target.r, target.c)}
      >
        <span dir="auto">{name}</span>
      </button>
      <p className="hint">
        {count}
        {at !== undefined && (
          <>
            {' · '}
            <bdi>{new Date(at).toLocaleTimeString(uiLocale)}</bdi>
          </>
        )}
      </p>
      <div className="pane-line">
        <CheckBox
          label="تحديث عند الفتح"
          value={!!query.refreshOnOpen}
          onChange={refreshOnOpen => change({ ...query, refreshOnOpen })}
        />
        <IconButton
          icon="refresh"
          {...named('تحديث', 'Refresh')}
          aria-busy={isRefreshing}
          disabled={kind === 'picture' || isRefreshing}
          onClick={refresh}
        />
        <IconButton
          icon="pencil"
          {...named('تحرير', 'Edit')}
          onClick={() => ctl.editing.commit('none') && ctl.show(QUERY_EDITOR, { draft: query, id })}
        />
        <IconButton icon="trash" {...named('حذف')} onClick={() => change(null)} />
      </div>
    </li>
  )
}

function QueriesPane({ onClose }: HostedProps<void>) {
  // The pairs keep each query's id, which serves as the React key and is what every change is
  // addressed to.
  const queries = Object.entries(useWatch(({ book }) => queriesOf(book)))
  return (
    <aside className="side-pane" aria-label={tr(TITLE)}>
      <PaneHead icon="database" title={TITLE} onClose={onClose} />
      <div className="pane-body">
        {queries.length ? (
          <ul>
            {queries.map(([id, query]) => (
              <QueryEntry key={id} id={id} query={query} />
            ))}
          </ul>
        ) : (
          <p className="hint">{tr('لا توجد استعلامات في هذا المصنف. اجلب بيانات من «إحضار البيانات».')}</p>
        )}
      </div>
    </aside>
  )
}

export const QUERIES_PANE: SidePane = { slot: 'side', View: QueriesPane }
