// Refreshing: everything at the user's word, and on opening the queries that ask for it.

import { isolate, tr } from '../../../i18n'
import { type OpenListener, type SheetController, toolState } from '../../commands'
import { isKnownAddress, queriesOf, queryOf, runQuery } from '../../queries'
import { listed, refreshLinked } from '../linkedData'
import { refreshPivots } from '../pivot'
import { contextOf, messageOf } from './context'
import { changedQueries, keptQueries, tellKept } from './replacing'

/**
 * Refreshes a workbook's queries in two ways. refreshAll asks about loaded data that was edited,
 * then awaits the queries one by one, then pivots and linked data, and gathers the failures into
 * one closing message. refreshOnOpen waits for a timer and asks nothing: it starts its queries
 * without awaiting them and passes over the edited ones. A workbook can be closed during a wait,
 * so refreshAll looks at ctl.closed again before it goes on.
 */
const OPENING_DELAY_MS = 800

/**
 * A count and not a flag, because refreshes may overlap: two take it to 2, and the first to end
 * leaves it at 1.
 */
export const refreshes = toolState(() => ({ running: 0 }))

/** A line for each query that failed. */
async function refreshQueries(ctl: SheetController, kept: readonly string[]): Promise<string[]> {
  const lines: string[] = []
  for (const id of Object.keys(queriesOf(ctl.book)).filter(id => !kept.includes(id))) {
    // The ids were listed before the first wait, so each query is looked up again at its turn; one
    // removed meanwhile is passed over.
    const query = queryOf(ctl.book, id)
    if (ctl.closed || !query || query.kind === 'picture') continue
    // A failure becomes a line of the message here, so the queries after it still run.
    await runQuery(contextOf(ctl), id).catch(error =>
      lines.push(`${isolate(query.name)}: ${messageOf(error)}`),
    )
  }
  return lines
}

async function refreshEach(ctl: SheetController, kept: readonly string[]): Promise<string[]> {
  const lines = await refreshQueries(ctl, kept)
  // The lines so far are handed back, but the pivots and linked data of a closed workbook are left
  // alone. Pivots follow the queries because a load may change the cells they draw on.
  if (ctl.closed) return lines
  lines.push(...refreshPivots(ctl))
  const failed = await refreshLinked(ctl)
  if (failed.length) lines.push(`${tr('تعذّر تحديث')}: ${listed(failed)}`)
  return lines
}

export async function refreshAll(ctl: SheetController): Promise<void> {
  // Taken before anything runs and compared at the end: if it has moved by then, the toast of
  // success is left out.
  const { refusals } = ctl.protection
  const count = (by: number) => refreshes.set(ctl, { running: refreshes.get(ctl).running + by })
  const kept = await keptQueries(ctl, Object.keys(queriesOf(ctl.book)))
  if (ctl.closed) return
  count(1)
  // finally lowers the count even when a refresh throws, or it would stay above zero for good.
  const lines = await refreshEach(ctl, kept).finally(() => count(-1))
  if (ctl.closed) return
  ctl.calc.clear()
  ctl.refresh()
  if (lines.length) void ctl.dialogs.info('تحديث الكل', lines.join('\n'))
  else if (kept.length) tellKept(ctl, kept)
  // After a refusal the protection's own notice says what happened.
  else if (ctl.protection.refusals === refusals) ctl.toast('تم تحديث كل البيانات')
}

/** The host reads only files that were chosen on this computer; of web addresses the same is seen to here. */
export const refreshOnOpen: OpenListener = ctl => {
  const timer = setTimeout(() => {
    const asked = Object.entries(queriesOf(ctl.book)).filter(
      ([, { kind, source, refreshOnOpen }]) =>
        refreshOnOpen && kind !== 'picture' && (kind !== 'web' || isKnownAddress(source.url)),
    )
    const ids = asked.map(([id]) => id)
    // Edited queries are found before any load starts, since a load would put the source's data
    // over the edits.
    const kept = changedQueries(ctl, ids)
    if (kept.length) tellKept(ctl, kept)
    for (const id of ids) {
      if (kept.includes(id)) continue
      runQuery(contextOf(ctl), id).catch(error => console.warn('[queries]', error))
    }
  }, OPENING_DELAY_MS)
  // This cancels a timer that has not yet fired; queries already started are not stopped by it.
  return () => clearTimeout(timer)
}
