// Data Validation: what the selected cells accept, the message beside them, and the alert for a wrong entry.

import { useMemo, useState } from 'react'
import { dialogResult } from '../../../../../common/bothChanges'
import { withoutGaps } from '../../../../../common/cleaning'
import { COMMA, isolate, tr } from '../../../i18n'
import { CheckBox, type Choice, ChoiceBox, DialogTabs, FieldRow } from '../../../ui'
import { cellRange, type Hosted, type HostedProps, tellGone, useController } from '../../commands'
import { rangeName } from '../../model/address'
import { validationOn } from '../../model/anchoredRules'
import type { CellPosition, CellRange, ValidationRule } from '../../model/records'
import { typingIn } from '../../model/text/entry'
import { storedOrderOf } from '../../model/text/storedOrder'
import type { Sheet } from '../../model/workbook'
import {
  hasTwoLimits,
  listItems,
  type RuleSettings,
  setValidation,
  storedRule,
  typedRule,
  VALIDATION_OPS,
  VALIDATION_TYPES,
  validationAt,
} from '../../validation'
import { OkDialog, TextBox } from '../parts'
import { followedFormula, RangeBox, useFollowedDraft, useFollowedRanges, usePinned } from '../picking'

interface ValidationArgs {
  sheet: Sheet
  ranges: readonly CellRange[]
  /** The active cell: what is typed counts from it. */
  active: CellPosition
  /**
   * The active cell's rule when the dialog was opened; null starts the draft from NEW_RULE.
   */
  current: ValidationRule | null
}

export const VALIDATION_DIALOG: Hosted<ValidationArgs> = { slot: 'dataDialog', View: ValidationDialog }

const NEW_RULE: RuleSettings = {
  type: 'any',
  op: 'between',
  blank: true,
  dropdown: true,
  error: { style: 'stop' },
}

const TABS: readonly Choice<string>[] = [
  { value: 'settings', label: 'إعدادات' },
  { value: 'input', label: 'رسالة إدخال' },
  { value: 'error', label: 'تنبيه الخطأ' },
]

/**
 * 'off' is a choice of this box only. The draft keeps it as a flag beside the style, so the style
 * chosen earlier is still there.
 */
const STYLES: readonly Choice<'stop' | 'warning' | 'info' | 'off'>[] = [
  { value: 'stop', label: 'إيقاف', en: 'Stop' },
  { value: 'warning', label: 'تحذير' },
  { value: 'info', label: 'معلومات' },
  { value: 'off', label: 'بلا تنبيه' },
]

/**
 * Used when the rule has a single value to fill in. A date between two limits takes the label of
 * the lower limit instead, and a type that is absent here gets the general one.
 */
const FIRST_LABELS: Partial<Record<ValidationRule['type'], string>> = {
  list: 'المصدر',
  custom: 'الصيغة',
  date: 'التاريخ',
  time: 'الوقت',
}

const ITEMS_SHOWN = 8

/** What is allowed is one thing: half of it would be another rule. */
const apart = ({ type, op, a, b, counts, ...others }: RuleSettings) => ({
  ...others,
  allowed: [type, op, a, b, counts] as const,
})

/** What the dialog has made of the rule that it showed, where others have changed that since. */
function settingsResult(seen: RuleSettings, made: RuleSettings, now: RuleSettings): RuleSettings {
  const { allowed, ...others } = dialogResult(apart(seen), apart(made), apart(now))
  // The tuple carries no names, so this order must be the one in `apart`.
  const [type, op, a, b, counts] = allowed
  return withoutGaps({ ...others, type, op, a, b, counts })
}

/**
 * All tabs edit one draft, which holds the rule as typed text, so what is entered on one tab
 * survives a switch to another. `asTyped` makes that text from a stored rule; `save` merges the
 * draft with the rule the cell has by then and turns the result back for storing; `store` writes
 * it to the ranges, or clears them when it is given null.
 */
function ValidationDialog({ args, onClose }: HostedProps<ValidationArgs>) {
  const ctl = useController()
  const { sheet, current } = args
  // The active cell is followed at the head of the same list and split off again, so `ranges[0]`
  // is the first selected range.
  const [active, ...ranges] = useFollowedRanges([cellRange(args.active), ...args.ranges])
  const places = usePinned(args.ranges)
  const [tab, setTab] = useState('settings')
  // The rule is first restated for the active cell and only then turned into text, because the
  // limits shown in the dialog count from that cell.
  const asTyped = (stored: ValidationRule | null): RuleSettings =>
    stored
      ? typedRule(validationOn(stored, active), storedOrderOf(sheet), typingIn(sheet, ranges[0], stored))
      : NEW_RULE
  // The second function carries the draft along when the sheet's cells shift. Only `a` and `b` can
  // hold formulas, so the other fields pass through unchanged; a missing limit is treated as empty
  // text.
  const {
    draft: rule,
    setDraft: setRule,
    seen,
  } = useFollowedDraft(
    () => asTyped(current),
    ({ a = '', b = '', ...others }, ...shifted) => ({
      ...others,
      a: followedFormula(a, ...shifted),
      b: followedFormula(b, ...shifted),
    }),
  )
  // Works on the latest draft rather than the one of this render, so two changes in a row both
  // count.
  const change = (fields: Partial<RuleSettings>) => setRule(now => ({ ...now, ...fields }))
  // A rule without alert settings, or without a style in them, counts as 'stop', the same default
  // that `checkEntry` uses.
  const error = { style: 'stop' as const, ...rule.error }
  const store = (result: RuleSettings | null) => {
    onClose()
    // When none of the selected places is left, nothing is written and the user is told. The
    // dialog has closed by then in either case.
    if (!places.current.some(Boolean)) return tellGone(ctl)
    const { book } = ctl
    // The result counts from the active cell, so it is restated for each range before it is set. A
    // null result stays null and clears the rule there.
    const put = (each: CellRange) =>
      setValidation(book, sheet, each, result && validationOn({ ...result, range: active }, each))
    // One transaction covers the ranges, so they do not reach the document as separate changes.
    ctl.apply('never', () => book.transact(() => ranges.forEach(put)), sheet)
  }
  const save = () => {
    // Read again at this moment, since the rule may have changed while the dialog was open. `seen`
    // is what the draft began from, which lets the merge tell the user's changes from those of
    // others.
    const now = asTyped(validationAt(sheet, active.top, active.left))
    const result = settingsResult(seen, rule, now)
    // The typing is taken for the merged result, whose type may differ from that of the rule first
    // shown.
    store(storedRule(result, typingIn(sheet, ranges[0], result)))
  }
  return (
    <OkDialog
      title="التحقق من صحة البيانات"
      actions={
        <button type="button" className="btn" onClick={() => store(null)}>
          {tr('مسح الكل')}
        </button>
      }
      onSubmit={save}
      onClose={onClose}
    >
      <DialogTabs options={TABS} value={tab} onChange={setTab} />
      <div className="validation-tab">
        {tab === 'settings' && <Settings {...{ sheet, ranges, active, rule }} onChange={change} />}
        {tab === 'input' && (
          <Message label="رسالة الإدخال" value={rule.input} onChange={input => change({ input })} />
        )}
        {tab === 'error' && (
          <>
            <ChoiceBox
              label="النمط"
              options={STYLES}
              value={error.off ? 'off' : error.style}
              onChange={style =>
                change({
                  error: style === 'off' ? { ...error, off: true } : { ...error, style, off: undefined },
                })
              }
            />
            <Message
              label="رسالة الخطأ"
              value={error}
              onChange={words => change({ error: { ...error, ...words } })}
            />
          </>
        )}
      </div>
    </OkDialog>
  )
}

interface SettingsProps extends Pick<ValidationArgs, 'sheet' | 'ranges'> {
  /**
   * A range here, though the dialog's arguments hold a position, because following works on
   * ranges.
   */
  active: CellRange
  rule: RuleSettings
  onChange: (fields: Partial<RuleSettings>) => void
}

/**
 * Keeps no state: each control reports only its own field, and the dialog merges it into the
 * draft. Choosing another type therefore leaves the limits as typed, so a 0 entered for a decimal
 * is still there for a whole number.
 */
function Settings({ sheet, ranges, active, rule, onChange }: SettingsProps) {
  const { calc } = useController()
  const { type, op = 'between', a = '', b = '', counts } = rule
  const { top, left } = active
  const isList = type === 'list'
  // Only these types have an operator. A list and a custom formula use `a` alone, and 'any' uses
  // neither limit.
  const compares = type !== 'any' && type !== 'custom' && !isList
  const twoLimits = compares && hasTwoLimits(op)
  // Depends on single fields, not on `rule`, because each edit makes a new rule object; ticking a
  // box would otherwise read the list again.
  const items = useMemo(
    () => (isList ? listItems(calc, sheet, { type, a, counts }, { r: top, c: left }) : []),
    [calc, sheet, isList, type, a, counts, top, left],
  )
  return (
    <>
      <div className="field-pair">
        <ChoiceBox
          label="السماح"
          options={VALIDATION_TYPES}
          value={type}
          onChange={type => onChange({ type })}
        />
        {compares && (
          <ChoiceBox label="البيانات" options={VALIDATION_OPS} value={op} onChange={op => onChange({ op })} />
        )}
      </div>
      {type !== 'any' && (
        <>
          <div className={twoLimits ? 'field-pair' : undefined}>
            <RangeBox
              fixed
              isFollowed
              dir={a.startsWith('=') ? 'ltr' : 'auto'}
              label={twoLimits ? 'الحد الأدنى' : (FIRST_LABELS[type] ?? 'القيمة')}
              placeholder={isList ? tr('نعم,لا,ربما  أو  =$A$1:$A$5').replace(/=.*/, isolate) : undefined}
              value={a}
              onChange={a => onChange({ a })}
            />
            {twoLimits && <TextBox label="الحد الأقصى" value={b} onChange={b => onChange({ b })} />}
          </div>
          <div className="check-row">
            <CheckBox
              label="تجاهل الفراغ"
              value={rule.blank !== false}
              onChange={blank => onChange({ blank })}
            />
            {isList && (
              <CheckBox
                label="قائمة منسدلة داخل الخلية"
                value={rule.dropdown !== false}
                onChange={dropdown => onChange({ dropdown })}
              />
            )}
          </div>
        </>
      )}
      {items.length > 0 && (
        <p className="hint validation-items" translate="no">
          {tr('العناصر')}: <bdi>{items.slice(0, ITEMS_SHOWN).join(COMMA)}</bdi>
        </p>
      )}
      <p className="hint">
        <bdi dir="ltr">{ranges.map(rangeName).join(', ')}</bdi>
      </p>
    </>
  )
}

type Words = NonNullable<ValidationRule['input']>

/**
 * Serves both the input message and the alert. Each edit spreads the whole value first, since for
 * the alert it also carries the style and the 'off' flag, which would be lost otherwise.
 */
function Message({
  label,
  value = {},
  onChange,
}: {
  label: string
  value?: Words
  onChange: (value: Words) => void
}) {
  const { title = '', text = '' } = value
  return (
    <>
      <TextBox label="العنوان" value={title} onChange={title => onChange({ ...value, title })} />
      <FieldRow label={label}>
        <textarea
          rows={4}
          dir={text ? 'auto' : undefined}
          translate="no"
          value={text}
          onChange={({ target }) => onChange({ ...value, text: target.value })}
        />
      </FieldRow>
    </>
  )
}
