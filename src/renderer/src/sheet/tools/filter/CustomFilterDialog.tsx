// The custom filter: one or two conditions for a column.

import { useState } from 'react'
import { latinNumerals } from '../../../../../common/digits'
import type { DecimalSigns } from '../../../../../common/writtenNumbers'
import { tr, trAs } from '../../../i18n'
import { type Choice, ChoiceInput, RadioGroup } from '../../../ui'
import { type Hosted, type HostedProps, useController } from '../../commands'
import type { FilterCondition } from '../../model/records'
import { numberText } from '../../model/text/entry'
import type { DateOrder } from '../../model/text/typedDates'
import { DateInput, momentOf, OkDialog } from '../parts'
import { useColumnPlace } from './useColumn'

type ColumnKind = 'text' | 'number' | 'date'
type Operator = Choice<FilterCondition['op']>

const EQUAL: Operator = { value: 'eq', label: 'يساوي' }
const UNEQUAL: Operator = { value: 'ne', label: 'لا يساوي' }

const OPS_BY_KIND: Readonly<Record<ColumnKind, readonly Operator[]>> = {
  text: [
    EQUAL,
    UNEQUAL,
    { value: 'begins', label: 'يبدأ بـ' },
    { value: 'notBegins', label: 'لا يبدأ بـ' },
    { value: 'ends', label: 'ينتهي بـ' },
    { value: 'notEnds', label: 'لا ينتهي بـ' },
    { value: 'contains', label: 'يحتوي على' },
    { value: 'notContains', label: 'لا يحتوي على' },
  ],
  number: [
    EQUAL,
    UNEQUAL,
    { value: 'gt', label: 'أكبر من' },
    { value: 'ge', label: 'أكبر من أو يساوي' },
    { value: 'lt', label: 'أقل من' },
    { value: 'le', label: 'أقل من أو يساوي' },
  ],
  date: [
    EQUAL,
    { value: 'lt', label: 'قبل' },
    { value: 'le', label: 'في أو قبل' },
    { value: 'gt', label: 'بعد' },
    { value: 'ge', label: 'في أو بعد' },
  ],
}

const JOINS: readonly Choice<'and' | 'or'>[] = [
  { value: 'and', label: 'و', en: 'And' },
  { value: 'or', label: 'أو' },
]

const EMPTY: FilterCondition = { op: 'eq', v: '' }

interface Column {
  col: number
  kind: ColumnKind
  /** Of day and month in its dates. */
  order?: DateOrder
  /** In the numbers that are typed for it. */
  decimal?: DecimalSigns
}

export const CUSTOM_FILTER: Hosted<Column> = { slot: 'customFilter', View: CustomFilterDialog }

function CustomFilterDialog({ args, onClose }: HostedProps<Column>) {
  const { col: opened, kind, order, decimal } = args
  const { cmd, sheet } = useController()
  const place = useColumnPlace(opened, onClose)
  const stored = sheet.field('filter')?.rules?.[opened]
  const first = stored?.kind === 'custom' ? stored : null
  const asTyped = ({ op, v }: FilterCondition = EMPTY) => ({
    op,
    v: kind === 'number' ? numberText(v, undefined, decimal) : v,
  })
  const [a, setA] = useState(asTyped(first?.a))
  const [b, setB] = useState(asTyped(first?.b))
  const [join, setJoin] = useState(first?.join ?? 'and')

  const apply = () => {
    const col = place.current
    if (col === null) return
    // Typed on an Arabic keyboard, a number would be compared as a text.
    const read = ({ op, v }: FilterCondition) => ({
      op,
      v: kind === 'number' ? latinNumerals(numberText(v, decimal, '.')) : v,
    })
    onClose()
    cmd.setFilterRule(col, { kind: 'custom', a: read(a), ...(b.v.trim() ? { b: read(b) } : {}), join })
  }
  const isUnread = ({ v }: FilterCondition) => kind === 'date' && !!v.trim() && momentOf(v) === undefined
  const line = (condition: FilterCondition, set: (next: FilterCondition) => void, isFirst: boolean) => {
    const field = {
      autoFocus: isFirst,
      'aria-label': trAs('القيمة', 'Value'),
      value: condition.v,
    }
    const change = (v: string) => set({ ...condition, v })
    return (
      <div className="field-pair">
        <ChoiceInput
          label="الشرط"
          options={OPS_BY_KIND[kind]}
          value={condition.op}
          onChange={op => set({ ...condition, op })}
        />
        {kind === 'date' ? (
          <DateInput {...field} order={order} onChange={change} />
        ) : (
          <input
            {...field}
            dir={condition.v ? 'auto' : undefined}
            onChange={({ target }) => change(target.value)}
          />
        )}
      </div>
    )
  }

  return (
    <OkDialog
      title="تصفية تلقائية مخصصة"
      className="custom-filter"
      disabled={!a.v.trim() || isUnread(a) || isUnread(b)}
      onSubmit={apply}
      onClose={onClose}
    >
      {line(a, setA, true)}
      <div className="check-row">
        <RadioGroup label="الشرط" options={JOINS} value={join} onChange={setJoin} />
      </div>
      {line(b, setB, false)}
      {kind === 'text' && <p className="hint">{tr('؟ حرف واحد، و* أي نص.')}</p>}
    </OkDialog>
  )
}
