// biome-ignore-all lint/suspicious/noArrayIndexKey: boxes keep their places, so that sorting only changes their values
// The editor of a recipient list. It works on a copy: nothing reaches the document before Save.

import { type KeyboardEvent, memo, useCallback, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { tr, trWith } from '../../../i18n'
import { ChoiceInput, EntryCell, Frame, Icon, type IconName, SearchBox, useAskedClose } from '../../../ui'
import { columnFor, RULE_OPS } from '../../mailings/model/conditions'
import { findDuplicates, matchingRows, sortBy } from '../../mailings/model/listEdits'
import {
  freeName,
  MAX_RECIPIENTS,
  newRow,
  type RecipientList,
  type RecipientRow,
} from '../../mailings/model/recipients'

/**
 * Edits the columns, rows and skip rule of a recipient list in local state and assembles a new
 * list on saving. The rows are narrowed by the search, then cut into pages, and of a page just the
 * slice near the scroll position is drawn. Changes go to the full rows by id, so search and paging
 * do not affect what is saved. A row's values belong to the columns by position, and the skip rule
 * too holds a position until made turns it back into a name.
 */
const PAGE_SIZE = 100
const ROW_HEIGHT = 33 // px, as the style sheet has it
/** Rows drawn above those in sight, for the Tab key to reach. */
const SPARE = 2
const AROUND_ROWS = 300 // px of the window that the rest of the dialog takes at least
const NEEDS_NO_VALUE = ['empty', 'notEmpty']

/** Its column goes by position, so that renaming never hands the rule to another one. */
interface SkipRule {
  column: number
  op: string
  value: string
}

/**
 * Shared as a constant, so it must not be changed in place; the handlers below spread it into a
 * new rule.
 */
const NEW_RULE: SkipRule = { column: 0, op: 'equals', value: '' }

const Action = ({ label, ...button }: { label: string; disabled?: boolean; onClick: () => void }) => (
  <button type="button" className="btn" {...button}>
    {tr(label)}
  </button>
)

const Small = (props: { icon: IconName; name: string; tip: string; onClick: () => void }) => (
  <button
    type="button"
    className="icon-btn"
    aria-label={props.name}
    title={tr(props.tip)}
    onClick={props.onClick}
  >
    <Icon name={props.icon} size={16} />
  </button>
)

interface RowProps {
  row: RecipientRow
  columns: readonly string[]
  /** Null deletes the row. */
  onChange: (id: string, row: RecipientRow | null) => void
}

/**
 * memo pays off because changeRow keeps its identity and untouched rows stay the same objects:
 * typing in one box redraws one row. Edits therefore have to copy, as with() does, and never write
 * into row.values.
 */
const Row = memo(({ row, columns, onChange }: RowProps) => (
  <tr className={row.included ? undefined : 'unticked'}>
    <td>
      <input
        type="checkbox"
        aria-label={tr('إرسال لهذا المستلم')}
        checked={row.included}
        onChange={({ target }) => onChange(row.id, { ...row, included: target.checked })}
      />
    </td>
    {columns.map((name, at) => (
      <td key={at} translate="no">
        <EntryCell
          aria-label={name}
          value={row.values[at]}
          onChange={value => onChange(row.id, { ...row, values: row.values.with(at, value) })}
        />
      </td>
    ))}
    <td>
      <Small icon="trash" name={tr('حذف المستلم')} tip="حذف" onClick={() => onChange(row.id, null)} />
    </td>
  </tr>
))

/**
 * A rule of null means that skipping is off; the fields then show NEW_RULE, disabled. Switching it
 * off drops the rule, so switching it on again starts from NEW_RULE and not from the earlier
 * values.
 */
function SkipFields(props: {
  rule: SkipRule | null
  columns: readonly string[]
  onChange: (rule: SkipRule | null) => void
}) {
  const { columns, onChange } = props
  const isOff = !props.rule
  const rule = props.rule ?? NEW_RULE
  const options = columns.map((label, value) => ({ value, label, own: true }))
  // A rule whose field fits no column has the position -1. This adds an entry for it, so the box
  // can show that state instead of a column the rule does not mean.
  if (rule.column < 0) options.unshift({ value: rule.column, label: '(غير مطابق)', own: false })
  return (
    <fieldset className="merge-line recipients-skip">
      <legend>{tr('تخطي المستلم إذا')}</legend>
      <label className="check">
        <input
          type="checkbox"
          aria-label={tr('تفعيل التخطي')}
          checked={!isOff}
          onChange={() => onChange(isOff ? NEW_RULE : null)}
        />
        {tr('مفعّل')}
      </label>
      <ChoiceInput
        label="عمود التخطي"
        disabled={isOff}
        value={rule.column}
        options={options}
        onChange={column => onChange({ ...rule, column })}
      />
      <ChoiceInput
        label="شرط التخطي"
        disabled={isOff}
        value={rule.op}
        options={RULE_OPS}
        onChange={op => onChange({ ...rule, op })}
      />
      {!NEEDS_NO_VALUE.includes(rule.op) && (
        <input
          dir="auto"
          aria-label={tr('قيمة التخطي')}
          disabled={isOff}
          value={rule.value}
          onChange={({ target }) => onChange({ ...rule, value: target.value })}
        />
      )}
    </fieldset>
  )
}

/**
 * Turns the stored field name into a column position for the time of editing. If columnFor finds
 * no column the position is -1 and the rule is kept, not dropped.
 */
function ruleOf({ columns, skip }: RecipientList): SkipRule | null {
  if (!skip) return null
  const name = columnFor(columns, skip.field)
  return { column: name === null ? -1 : columns.indexOf(name), op: skip.op, value: skip.value }
}

/**
 * Blanks count as empty, and the tick of the row plays no part.
 */
const isEmpty = ({ values }: RecipientRow) => values.every(value => !value.trim())

interface RecipientsProps {
  list: RecipientList
  /** Also told is what the list was when the dialog was opened. */
  onSave: (list: RecipientList, seen: RecipientList) => void
  onClose: () => void
}

export function RecipientsDialog({ list, onSave, onClose }: RecipientsProps) {
  // Keeps the list as it was on opening, even if the list prop changes. Saving hands it back for
  // comparison, and made and giveUp rely on it as well.
  const [seen] = useState(list)
  const [columns, setColumns] = useState(list.columns)
  const [rows, setRows] = useState(list.rows)
  const [rule, setRule] = useState(() => ruleOf(list))
  const [wantedPage, setPage] = useState(0)
  const [ascending, setAscending] = useState<number | null>(null) // the column that was last sorted so
  const [search, setSearch] = useState('')
  const [note, setNote] = useState('')
  const [topRow, setTopRow] = useState(0)
  const table = useRef<HTMLTableElement>(null)

  const matching = useMemo(() => matchingRows(rows, search), [rows, search])
  const pages = Math.max(1, Math.ceil(matching.length / PAGE_SIZE))
  // The wanted page may no longer exist after rows were deleted. With 201 rows there are 3 pages;
  // deleting one while on the last leaves 2, and index 2 becomes 1.
  const page = Math.min(wantedPage, pages - 1)
  const onPage = matching.slice(page * PAGE_SIZE, (page + 1) * PAGE_SIZE)
  // Only the rows in sight are drawn: a page may hold thousands of boxes.
  const drawn = Math.ceil((innerHeight - AROUND_ROWS) / ROW_HEIGHT) + 2 * SPARE
  // Index of the first row to draw. In a window 960 px high, 24 rows are drawn: 20 that fit and 2
  // spare at each end. Scrolled to row 10 of 100, drawing starts at 8; scrolled to row 90, it
  // starts at 76, so the last rows still fill the slice. A page shorter than the slice starts at
  // 0.
  const first = Math.max(0, Math.min(topRow - SPARE, onPage.length - drawn))
  // Counts over all rows, whatever the search or page shows, to match the tick-all box, which also
  // acts on every row.
  const ticked = rows.filter(row => row.included).length

  // Takes the rows from the updater instead of the closure, so it needs no dependencies and stays
  // the same function for the memoised rows. For a deletion next is null, and the empty array
  // makes flatMap leave the row out.
  const changeRow = useCallback<RowProps['onChange']>(
    (id, next) => setRows(all => all.flatMap(row => (row.id === id ? (next ?? []) : row))),
    [],
  )
  // Sorting the same column twice running passes true the second time to turn the order round. The
  // state is then cleared, so a third click sorts ascending again.
  const sort = (column: number) => {
    setRows(sortBy(rows, column, ascending === column))
    setAscending(ascending === column ? null : column)
    setPage(0)
  }
  const find = (text: string) => {
    setSearch(text)
    setPage(0)
  }
  // Turns the scroll offset into a row number: 70 px is 2 whole rows of 33 px. This holds as long
  // as ROW_HEIGHT agrees with the style sheet.
  const showTop = () => setTopRow(Math.floor(table.current!.scrollTop / ROW_HEIGHT))
  // The new row has to be in the DOM before it can be scrolled to and focused, hence flushSync.
  // The page comes from the old length, which is the index of the new row: with 200 rows it is
  // index 200, on page 2 counted from 0.
  const addRow = () => {
    flushSync(() => {
      setRows([...rows, newRow(columns.map(() => ''))])
      setSearch('') // no search finds an empty row
      setPage(Math.floor(rows.length / PAGE_SIZE))
    })
    // The browser cuts this down to the greatest possible offset, so the table ends up at its
    // bottom.
    table.current!.scrollTop = table.current!.scrollHeight
    // The scroll event would arrive too late for the next line, so the position is read by hand
    // and drawn at once. Otherwise the last row might not exist yet when its first box is looked
    // up.
    flushSync(showTop)
    table.current!.querySelector<HTMLElement>('tbody tr:last-child td:nth-child(2) input')?.focus()
  }
  /** Tab leads from row to row, and behind the last one begins a new one, past the buttons: a blank in the next name would press these. */
  const goOn = (event: KeyboardEvent<HTMLElement>) => {
    const line = (event.target as HTMLElement).closest('tr')!
    // Leaves out the first cell with its tick box, so the last entry is the box of the last
    // column. Tab from any other box, and Shift+Tab, are left to the browser.
    const boxes = line.querySelectorAll('td:not(:first-child) input')
    if (event.key !== 'Tab' || event.shiftKey || event.target !== boxes[boxes.length - 1]) return
    const following = line.nextElementSibling?.querySelector<HTMLInputElement>('td:nth-child(2) input')
    // True when the page ends with the last row of the whole list, no search hides others and
    // there is room for one more. A new row appended in any other case would not follow the one
    // being left.
    const isLast = onPage.at(-1) === rows.at(-1) && !search && rows.length < MAX_RECIPIENTS
    // Tab keeps its usual course if there is no next row and none may be added. An empty last row
    // also stops here, so that repeated Tabs do not pile up blank rows.
    if (!following && (!isLast || isEmpty(rows.at(-1)!))) return
    // Called once it is certain that the focus will be moved by hand; earlier it would trap the
    // Tab key.
    event.preventDefault()
    if (!following) return addRow()
    following.focus()
    following.select()
  }
  // Columns and rows must grow together, since a value is found by the position of its column.
  // freeName is given the present columns so that it can choose a name for the new one.
  const addColumn = () => {
    setColumns([...columns, freeName('عمود جديد', columns)])
    setRows(rows.map(row => ({ ...row, values: [...row.values, ''] })))
  }
  // Duplicates lose their tick and are not deleted, so the user can still look at them and tick
  // them again.
  const untickDuplicates = () => {
    const found = findDuplicates(rows)
    setRows(found.rows)
    setNote(found.count ? trWith('أُلغي تحديد {0} مكرر.', found.count) : tr('لا توجد تكرارات.'))
  }
  const made = (): RecipientList => {
    // The position becomes a name again, so a renamed column takes its rule along. For position -1
    // the lookup gives undefined and the field name from opening is kept, so an unmatched rule is
    // saved as it was.
    const skip = rule && {
      field: columns[rule.column] ?? seen.skip?.field ?? '',
      op: rule.op,
      value: rule.value,
    }
    // Tab behind the last row begins a new one that may be left blank. Such a row is dropped on
    // saving if it came into being in this dialog; a blank row that was in the list before, or the
    // sole row, stays.
    const isBegun =
      rows.length > 1 && isEmpty(rows.at(-1)!) && !seen.rows.some(({ id }) => id === rows.at(-1)!.id)
    // Spreads the opened list first, so whatever else it carries is passed on unchanged.
    return { ...seen, columns, rows: isBegun ? rows.slice(0, -1) : rows, skip }
  }
  // Compares the list that would be saved with the opened one, so a blank row just begun behind
  // the others does not count as a change by itself.
  const giveUp = useAskedClose(() => JSON.stringify(made()) !== JSON.stringify(seen), onClose)

  return (
    <Frame label={tr('قائمة المستلمين')} className="recipients" ignoresBackdrop onClose={giveUp}>
      <header className="merge-line">
        <h2>{tr('قائمة المستلمين')}</h2>
        <span className="merge-grow">{trWith('{0} من {1} مستلم', ticked, rows.length)}</span>
        <Small icon="close" name={tr('إغلاق القائمة')} tip="إغلاق" onClick={giveUp} />
      </header>
      <table ref={table} onScroll={showTop}>
        <thead>
          <tr>
            <th>
              <input
                type="checkbox"
                aria-label={tr('تحديد الكل')}
                checked={ticked > 0 && ticked === rows.length}
                onChange={({ target }) => setRows(rows.map(row => ({ ...row, included: target.checked })))}
              />
            </th>
            {columns.map((name, at) => (
              <th key={at}>
                <EntryCell
                  aria-label={trWith('اسم العمود {0}', at + 1)}
                  value={name}
                  onChange={text => setColumns(columns.with(at, text))}
                />
                <Small icon="sort" name={trWith('فرز حسب {0}', name)} tip="فرز" onClick={() => sort(at)} />
              </th>
            ))}
            <th />
          </tr>
        </thead>
        <tbody
          style={{ height: onPage.length * ROW_HEIGHT, paddingTop: first * ROW_HEIGHT }}
          onKeyDown={goOn}
        >
          {onPage.slice(first, first + drawn).map((row, at) => (
            <Row key={first + at} row={row} columns={columns} onChange={changeRow} />
          ))}
        </tbody>
      </table>
      <div className="merge-line recipients-tools">
        <Action label="مستلم جديد" disabled={rows.length >= MAX_RECIPIENTS} onClick={addRow} />
        <Action label="عمود جديد" onClick={addColumn} />
        <Action label="إيجاد التكرارات" onClick={untickDuplicates} />
        <SearchBox label="البحث في المستلمين" placeholder="بحث عن مستلم" value={search} onChange={find} />
        <span className="merge-grow" role="status">
          {note}
        </span>
        {pages > 1 && (
          <>
            <Action label="السابق" disabled={page === 0} onClick={() => setPage(page - 1)} />
            <span>{`${page + 1} / ${pages}`}</span>
            <Action label="التالي" disabled={page === pages - 1} onClick={() => setPage(page + 1)} />
          </>
        )}
      </div>
      <SkipFields rule={rule} columns={columns} onChange={setRule} />
      <div className="modal-actions">
        <button type="button" className="btn primary" onClick={() => onSave(made(), seen)}>
          {tr('حفظ')}
        </button>
        <Action label="إلغاء" onClick={onClose} />
      </div>
    </Frame>
  )
}
