// The query editor: a source is shaped beside its preview, then loaded into a sheet.

import { useDeferredValue, useEffect, useMemo, useRef, useState } from 'react'
import { dialogResult } from '../../../../../common/bothChanges'
import { tr, trAs, trWith } from '../../../i18n'
import { CheckBox, ChoiceBox, IS_GONE, RadioGroup, TextBox } from '../../../ui'
import { type Hosted, type HostedProps, useController } from '../../commands'
import { cellName, colName } from '../../model/address'
import { newId } from '../../model/ids'
import {
  applySteps,
  earlierHeadings,
  followHeadings,
  loadTables,
  type QueryDraft,
  queryOf,
  type SourceTable,
  tableRows,
  titlesOf,
} from '../../queries'
import { FieldBox, OkDialog, Waiting } from '../parts'
import { contextOf, messageOf } from './context'
import { closeAndLoad } from './loading'
import { Preview } from './Preview'
import { StepFields } from './StepFields'

/**
 * Works on a draft held in local state; the workbook is untouched until the dialog is submitted.
 * Opening reads the source's tables, then the chosen table becomes rows, the steps turn those into
 * the result, and the result feeds the preview. Steps refer to columns by position, so once the
 * source is read they are moved to follow its present headings. Submitting passes the query to
 * `closeAndLoad`, which places and loads it; for a stored query, the version opened, the version
 * edited and the version stored now are combined first.
 */
interface EditorArgs {
  draft: QueryDraft
  /** Of the stored query that is edited. */
  id?: string
}

const PLACES = [
  { value: 'new', label: 'ورقة جديدة' },
  { value: 'here', label: 'الورقة الحالية، بدءًا من' },
]

/**
 * The placeholder takes the names of the missing columns, joined with commas.
 */
const LEFT_OUT = 'لم تعد هذه الأعمدة تصل من المصدر: {0}. حُذفت من الخطوات؛ راجعها قبل التحميل.'

/** Its headings as the source that it read has them now. */
function headingsOf(query: QueryDraft, tables: readonly SourceTable[]): string[] | undefined {
  // A table number that the source no longer has falls back to its first table. The result is
  // undefined when the query uses no header row or the source has no tables.
  const table = tables[query.source.table ?? 0] ?? tables[0]
  return query.header && table ? titlesOf(tableRows(table.rows, query), true) : undefined
}

function tableChoice({ rows }: SourceTable, value: number) {
  // Rows may differ in length, so the widest one counts: lengths 3, 5 and 4 give 5. The table at
  // index 1 with 10 such rows is labelled 2 (10 × 5).
  const width = rows.reduce((most, row) => Math.max(most, row.length), 0)
  return { value, label: `${tr('جدول')} ${value + 1} (${rows.length} × ${width})`, own: true }
}

function QueryEditor({ args: { draft, id }, onClose }: HostedProps<EditorArgs>) {
  const ctl = useController()
  const [query, setQuery] = useState(draft)
  // The baseline for `dialogResult`. User edits go to `query` alone, while the adjustment to new
  // headings goes to both, so that it doesn't look like an edit by the user.
  const [seen, setSeen] = useState(draft)
  // Null until the source has been read, which is what the waiting message depends on.
  const [tables, setTables] = useState<SourceTable[] | null>(null)
  const [error, setError] = useState('')
  // A draft that already has a target starts at its own place; a new one starts with a new sheet.
  const [place, setPlace] = useState(draft.target ? 'here' : 'new')
  const [cell, setCell] = useState(() => {
    const { r, c } = draft.target ?? ctl.sel.active
    return cellName(r, c)
  })
  const [isBusy, setBusy] = useState(false)
  // A ref, because `closeAndLoad` asks after its awaits whether the dialog is still open, and a
  // value captured at submit would be stale by then.
  const isOpen = useRef(true)
  // The merge is shallow, so `source` and `steps` must be passed whole. It builds on this render's
  // `query`: a second call in the same render would drop the first one's patch.
  const change = (patch: Partial<QueryDraft>) => setQuery({ ...query, ...patch })

  useEffect(() => {
    // The cleanup clears this flag, so a rerun of the effect has to set it again.
    isOpen.current = true
    const show = (found: SourceTable[]) => {
      const headings = headingsOf(draft, found)
      // Headings saved with the draft are preferred; `earlierHeadings` is asked only when the
      // draft has none.
      const known = draft.headings ?? earlierHeadings(ctl.book, draft, headings ?? [])
      const follow = (query: QueryDraft) => followHeadings({ ...query, headings: known }, headings ?? [])
      const { gone } = follow(draft)
      setTables(found)
      // The updater form matters here: the user may have edited the query while the source was
      // being read, and `follow` must adjust those newer steps and not the draft's.
      for (const set of [setQuery, setSeen]) set(now => ({ ...now, steps: follow(now).steps, headings }))
      if (gone.length) setError(trWith(LEFT_OUT, gone.join(', ')))
    }
    loadTables(contextOf(ctl), draft).then(show, failure => setError(messageOf(failure)))
    return () => {
      isOpen.current = false
    }
  }, [ctl, draft])

  const { source, header, skipsTitles } = query
  // The index actually in use: 0 when no table is named or when the named one is no longer there.
  const table = tables?.[source.table ?? 0] ? (source.table ?? 0) : 0
  // Depends on the two header options and not on the whole query, so typing a name doesn't cut the
  // rows again.
  const rows = useMemo(
    () => tables?.[table] && tableRows(tables[table].rows, { header, skipsTitles }),
    [tables, table, header, skipsTitles],
  )
  // Lets the controls answer at once while a costly preview is computed from slightly older steps.
  // Loading uses `query` itself, not this deferred value.
  const steps = useDeferredValue(query.steps)
  const order = tables?.[table]?.order
  // Null without rows, which disables the submit button and leaves the preview with one empty
  // title row.
  const result = useMemo(
    () => (rows?.length ? applySteps(rows, header, steps, order) : null),
    [rows, header, steps, order],
  )
  // A blank title is replaced by its column letter, so a blank third column is offered as C.
  const titles = titlesOf(rows ?? [], header).map((title, c) => title || colName(c))

  async function load() {
    // Read at submit time, since the stored query may have been changed or deleted while the
    // dialog was open.
    const now = id && queryOf(ctl.book, id)
    if (id && !now) {
      onClose()
      return ctl.toast(IS_GONE)
    }
    setBusy(true)
    setError('')
    try {
      // The tables are present here, because the dialog can't be submitted without a result.
      // Saving the current headings gives the next opening something to compare the source with.
      const shown = { ...query, headings: headingsOf(query, tables!) }
      // Stores the index that was previewed: if table 3 was named but is gone, 0 is saved in its
      // place.
      const chosen = source.table ? { ...shown, source: { ...source, table } } : shown
      const sheetId = await closeAndLoad(
        ctl,
        id ?? newId(),
        now ? dialogResult(seen, chosen, now) : chosen,
        place === 'new' ? null : cell,
        () => isOpen.current,
      )
      // No sheet means that nothing was loaded, so a dialog that is still open stays as it is,
      // with the user's edits.
      if (!sheetId) return
      onClose()
      ctl.showSheet(sheetId)
      // The command toggles the pane, so calling it while the pane is open would hide it.
      if (!ctl.cmd.data.queriesOpen) ctl.cmd.data.queriesPane()
    } catch (failure) {
      setError(messageOf(failure))
    } finally {
      // Runs on the early return as well, so the dialog can be submitted again.
      setBusy(false)
    }
  }

  // Shows the first of these that the source has; one with none of them is labelled as a picture.
  const origin = source.url ?? source.path ?? source.range ?? trAs('صورة', 'Picture')
  return (
    <OkDialog
      title="محرر الاستعلامات"
      wide
      submit={isBusy ? 'جارٍ التحميل…' : 'إغلاق وتحميل'}
      disabled={isBusy || !result}
      onSubmit={load}
      onClose={onClose}
    >
      <div className="query-editor">
        <div className="query-side">
          <TextBox label="الاسم" value={query.name} autoFocus onChange={name => change({ name })} />
          <p className="query-source hint" dir="ltr" translate="no" title={origin}>
            {origin}
          </p>
          {tables && tables.length > 1 && (
            <ChoiceBox
              label="الجدول"
              value={table}
              options={tables.map(tableChoice)}
              onChange={table => change({ source: { ...source, table } })}
            />
          )}
          <CheckBox
            label="استخدام الصف الأول كعناوين"
            value={header}
            onChange={header => change({ header })}
          />
          <StepFields titles={titles} steps={query.steps} onChange={steps => change({ steps })} />
          <FieldBox title="تحميل إلى">
            <div className="query-place">
              <RadioGroup label="تحميل إلى" value={place} options={PLACES} onChange={setPlace} />
              <input
                dir="ltr"
                aria-label={tr('الخلية')}
                value={cell}
                disabled={place === 'new'}
                onChange={({ target }) => setCell(target.value)}
              />
            </div>
          </FieldBox>
          <CheckBox
            label="تحديث البيانات عند فتح الملف"
            value={!!query.refreshOnOpen}
            onChange={refreshOnOpen => change({ refreshOnOpen })}
          />
        </div>
        <div className="query-preview">
          {error && (
            <p className="form-error" role="alert" translate="no">
              {error}
            </p>
          )}
          {!tables && !error && <Waiting>{tr('جارٍ قراءة البيانات…')}</Waiting>}
          {tables && <Preview result={result ?? [[]]} />}
        </div>
      </div>
    </OkDialog>
  )
}

export const QUERY_EDITOR: Hosted<EditorArgs> = { slot: 'dataDialog', View: QueryEditor }
