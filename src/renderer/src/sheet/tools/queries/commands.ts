// The commands of queries, and the ways to them: key and bridge.

import { dialogResult } from '../../../../../common/bothChanges'
import { IS_GONE, untouched, YES_NO } from '../../../ui'
import { type BridgeKeys, commandGroup, type KeyBinding, type SheetController } from '../../commands'
import { inRange } from '../../model/address'
import type { QueryDef } from '../../model/records'
import { blockOf, changeQuery, queriesOf, queryOf, recentSources, type SourceKind } from '../../queries'
import { type DataKind, getData, openSource } from './getData'
import { QUERIES_PANE } from './QueriesPane'
import { QUERY_EDITOR } from './QueryEditor'
import { refreshAll, refreshes } from './refreshAll'

/**
 * Defines what the Data tab, the shortcut and the bridge can ask of queries, and connects it to
 * the dialogs, the pane and the refresh. Readable values are computed from the controller on each
 * read, while the commands act on it. Those that ask the user something look the query up again
 * after the answer, because it may have changed or gone in the meantime. Getting data and
 * reopening a connection end in the query editor, which does the loading.
 */
interface QueryCommands {
  readonly recent: readonly { name: string; kind: SourceKind; go(): void }[]
  readonly refreshing: boolean
  readonly queriesOpen: boolean
  readonly hasQueries: boolean
  getData(kind: DataKind): void
  existing(): void
  refreshAll(): Promise<void>
  queriesPane(): void
  properties(): void
}

/**
 * Merges these members into the shared `DataCommands`, so that they are typed on `cmd.data`
 * everywhere.
 */
declare module '../../commands/contract' {
  interface DataCommands extends QueryCommands {}
}

/**
 * Opens the editor on a copy of a stored query. No id is passed, so loading it creates a second
 * query and leaves the chosen one alone.
 */
async function existing(ctl: SheetController): Promise<void> {
  const { book, dialogs } = ctl
  const title = 'الاتصالات الموجودة'
  const options = Object.entries(queriesOf(book)).map(([value, { name }]) => ({
    value,
    label: name,
    own: true,
  }))
  if (!options.length) {
    return dialogs.info(title, 'لا توجد اتصالات في هذا المصنف بعد. اجلب بيانات من «إحضار البيانات» أولًا.')
  }
  const field = { name: 'id', label: 'اختر اتصالًا لتحميله مرة أخرى', value: options[0].value, options }
  const answer = await dialogs.form(title, [field], 'فتح')
  const query = answer && queryOf(book, answer.id)
  if (!query) return
  // Without its target the copy starts with a new sheet instead of the original's cells; the time
  // of the last load doesn't apply to it either.
  const { target: _target, at: _at, ...copy } = query
  ctl.show(QUERY_EDITOR, { draft: { ...copy, name: `${query.name} (2)` } })
}

async function properties(ctl: SheetController): Promise<void> {
  const { book, sheet, sel, dialogs } = ctl
  const queries = Object.entries(queriesOf(book))
  if (!queries.length) return
  // Prefers the query whose loaded block contains the active cell; when none does, the first query
  // is used.
  const here = queries.find(([, { target }]) => {
    // A target without a size counts as a single cell, because the defaults come before the
    // spread.
    const block = blockOf({ rows: 1, cols: 1, ...target })!
    return target.sheetId === sheet.id && inRange(block, sel.active.r, sel.active.c)
  })
  const [id, seen] = here ?? queries[0]
  // Used for the dialog as well as for both sides of the later comparison, so all three have the
  // same field names and the same yes/no form.
  const fieldsOf = ({ name, refreshOnOpen }: QueryDef) => [
    { name: 'name', label: 'الاسم', value: name },
    {
      name: 'onOpen',
      label: 'تحديث البيانات عند فتح الملف',
      value: refreshOnOpen ? 'yes' : 'no',
      options: YES_NO,
    },
  ]
  const answer = await dialogs.form('خصائص الاستعلام', fieldsOf(seen))
  // Looked up again, as the dialog may have been open for a while.
  const query = queryOf(book, id)
  if (!answer) return
  if (!query) return ctl.toast(IS_GONE)
  // Takes the values as first shown, as answered and as stored now, so that the answer is weighed
  // against a change made elsewhere meanwhile.
  const { name, onOpen } = dialogResult(untouched(fieldsOf(seen)), answer, untouched(fieldsOf(query)))
  // A name of only spaces trims to nothing, and the stored name is kept.
  const changed = { ...query, name: name.trim() || query.name, refreshOnOpen: onOpen === 'yes' }
  ctl.apply('cells', () => changeQuery(book, id, changed))
}

/** For a command that waits for the user's answer. */
const asking = <Args extends unknown[]>(ask: (ctl: SheetController, ...args: Args) => Promise<void>) => ({
  needs: 'cells' as const,
  commits: true,
  // The command itself returns nothing; the promise goes to `returnFocusAfter`, which needs it to
  // know when the asking is over.
  run: (ctl: SheetController, ...args: Args) => void ctl.returnFocusAfter(ask(ctl, ...args)),
})

export const QUERIES = commandGroup<QueryCommands>(
  {
    recent: {
      read: ctl =>
        recentSources().map(source => ({
          name: source.name,
          kind: source.kind,
          // Unlike the commands below, this is a plain function in a read value, so it commits the
          // open cell edit itself and opens nothing if that fails.
          go: () => ctl.editing.commit('none') && void ctl.returnFocusAfter(openSource(ctl, source)),
        })),
    },
    refreshing: { read: ctl => refreshes.get(ctl).running > 0 },
    queriesOpen: { read: ctl => ctl.isShown(QUERIES_PANE) },
    hasQueries: { read: ({ book }) => Object.keys(queriesOf(book)).length > 0 },
    getData: asking(getData),
    existing: asking(existing),
    properties: asking(properties),
    refreshAll: { needs: 'cells', commits: true, run: refreshAll },
    queriesPane: {
      needs: 'cells',
      // A toggle: callers that only want the pane open must check `queriesOpen` first.
      run: ctl => (ctl.isShown(QUERIES_PANE) ? ctl.hide(QUERIES_PANE) : ctl.show(QUERIES_PANE)),
    },
  },
  'data',
)

export const REFRESH_KEY: KeyBinding = { keys: ['Ctrl+Alt+F5'], run: ({ cmd }) => void cmd.data.refreshAll() }

/**
 * `place` is a URL for the web kind and a file path for the others. No bytes come with it, so a
 * workbook is read from its path.
 */
export const QUERY_BRIDGE: BridgeKeys = {
  openSource: (ctl, kind: SourceKind, place: string, name: string) =>
    void openSource(ctl, kind === 'web' ? { kind, name, url: place } : { kind, name, path: place }),
}
