// The query editor's controls for the steps: columns, conditions, order and duplicates.

import { tr } from '../../../i18n'
import { CheckBox, type Choice, ChoiceInput, IconButton } from '../../../ui'
import type { QuerySteps } from '../../model/records'
import { FILTER_OPS, type QueryFilter } from '../../queries'
import { FieldBox } from '../parts'

/**
 * Edits a query's steps without keeping any state: each control builds a new `QuerySteps` from the
 * one it was given and hands it up through `onChange`. Column numbers in `cols`, in the filters
 * and in the sort are all positions in `titles`. A part that is absent has a meaning of its own:
 * every column is kept, no row is filtered, nothing is sorted.
 */
const OPERATORS = Object.entries(FILTER_OPS).map(([op, { label, en }]) => ({
  value: op as QueryFilter['op'],
  label,
  en,
}))
/**
 * These two values stand for the boolean `desc` of the stored sort.
 */
const ORDERS = [
  { value: 'up', label: 'تصاعدي' },
  { value: 'down', label: 'تنازلي' },
]
/**
 * A column position is 0 or more, so -1 can stand for no sorting in the same list of numbers.
 */
const UNSORTED = { value: -1, label: '—', own: true }

interface ConditionProps {
  filter: QueryFilter
  /**
   * Each choice's value is the column's position, which is what `filter.col` stores.
   */
  columns: readonly Choice<number>[]
  /** Null deletes it. */
  onChange: (filter: QueryFilter | null) => void
}

/**
 * Sends up a whole new filter for each edit. The value box is hidden for `notempty`, but the typed
 * value stays in the filter and is there again when another operator is chosen.
 */
function Condition({ filter, columns, onChange }: ConditionProps) {
  return (
    <div className="query-line">
      <ChoiceInput
        label="العمود"
        value={filter.col}
        options={columns}
        onChange={col => onChange({ ...filter, col })}
      />
      <ChoiceInput
        label="الشرط"
        value={filter.op}
        options={OPERATORS}
        onChange={op => onChange({ ...filter, op })}
      />
      {filter.op !== 'notempty' && (
        <input
          dir="auto"
          aria-label={tr('القيمة')}
          value={filter.value}
          onChange={({ target }) => onChange({ ...filter, value: target.value })}
        />
      )}
      <IconButton icon="trash" name={tr('حذف')} title={tr('حذف')} onClick={() => onChange(null)} />
    </div>
  )
}

interface StepFieldsProps {
  /**
   * One label for each source column, including unticked ones, since the index is the column's
   * number.
   */
  titles: readonly string[]
  steps: QuerySteps
  onChange: (steps: QuerySteps) => void
}

export function StepFields({ titles, steps, onChange }: StepFieldsProps) {
  const columns = titles.map((label, value) => ({ value, label, own: true }))
  // Absent `cols` means every column, while an empty list means none. With three titles, unticking
  // the second turns the absent list into [0, 2].
  const { cols = [...titles.keys()], filters = [], sort } = steps
  // A key present with the value undefined still overrides the old one, which is how choosing no
  // sort column removes the sort.
  const change = (patch: QuerySteps) => onChange({ ...steps, ...patch })
  // Keeps the list in source order whatever the order of ticking: adding 1 to [0, 2] gives [0, 1,
  // 2]. The comparison must be numeric, as the default sort would put 10 before 2.
  const tick = (col: number, on: boolean) =>
    change({ cols: on ? [...cols, col].sort((a, b) => a - b) : cols.filter(other => other !== col) })
  return (
    <>
      <FieldBox title="الأعمدة" en="Columns">
        <div className="query-columns">
          {columns.map(({ value, label }) => (
            <label key={value} className="check">
              <input
                type="checkbox"
                checked={cols.includes(value)}
                onChange={({ target }) => tick(value, target.checked)}
              />
              <span dir="auto">{label}</span>
            </label>
          ))}
        </div>
      </FieldBox>
      <FieldBox title="تصفية الصفوف">
        {filters.map((filter, i) => (
          <Condition
            // biome-ignore lint/suspicious/noArrayIndexKey: a condition has only its place
            key={i}
            filter={filter}
            columns={columns}
            onChange={next => change({ filters: next ? filters.with(i, next) : filters.toSpliced(i, 1) })}
          />
        ))}
        <button
          type="button"
          className="link-btn"
          onClick={() => change({ filters: [...filters, { col: 0, op: 'contains', value: '' }] })}
        >
          {tr('إضافة شرط')}
        </button>
      </FieldBox>
      <FieldBox title="فرز">
        <div className="query-line">
          <ChoiceInput
            label="فرز حسب"
            value={sort?.col ?? UNSORTED.value}
            options={[UNSORTED, ...columns]}
            onChange={col => change({ sort: col < 0 ? undefined : { col, desc: !!sort?.desc } })}
          />
          <ChoiceInput
            label="الترتيب"
            en="Order"
            value={sort?.desc ? 'down' : 'up'}
            options={ORDERS}
            disabled={!sort}
            onChange={order => change({ sort: sort && { ...sort, desc: order === 'down' } })}
          />
        </div>
      </FieldBox>
      <CheckBox label="إزالة الصفوف المكررة" value={!!steps.dedupe} onChange={dedupe => change({ dedupe })} />
    </>
  )
}
