// The dialog in which one conditional rule is made or changed.

import { type ReactNode, useState } from 'react'
import { dialogResult } from '../../../../../common/bothChanges'
import { tr } from '../../../i18n'
import { CheckBox, ChoiceBox, ColorInput, IS_GONE } from '../../../ui'
import { type Hosted, type HostedProps, useController } from '../../commands'
import { COLOR_SCALES, ICON_SETS } from '../../conditional'
import { shiftReference } from '../../model/positions'
import type { CondKind, CondRule } from '../../model/records'
import { OkDialog, TextBox } from '../parts'
import { followedFormula, useFollowedDraft } from '../picking'
import { DRAWN_KINDS, formOf, hasTwoBounds, KINDS, OPERATORS, type RuleForm, ruleOf } from './ruleForm'
import './conditional.css'

/**
 * Edits one conditional rule as a form and turns the form back into a rule. `formOf` fills the
 * form from the rule to be edited or from the selection, the draft follows cells that move
 * meanwhile, and `ruleOf` is tried on each render to see whether the form makes a rule. Saving
 * either adds a new rule or merges the changes into the rule as the sheet now has it. Both saving
 * and cancelling end in `leave`, which may lead back to the manager.
 */
export interface RuleOpening {
  edit?: CondRule
  /** It returns to the rules manager. */
  back?: boolean
}

export const RULE_DIALOG: Hosted<RuleOpening> = { slot: 'styles', View: RuleDialog }

const choicesOf = (list: readonly { id: string; label: string }[]) =>
  list.map(({ id, label }) => ({ value: id, label }))

/**
 * The names of those form fields that hold a boolean: the others map to `never` and drop out of
 * the union, so `tick` takes `percent` but not `range`.
 */
type Flag = { [Name in keyof RuleForm]: RuleForm[Name] extends boolean ? Name : never }[keyof RuleForm]

function RuleDialog({ args: { edit, back }, onClose }: HostedProps<RuleOpening>) {
  const ctl = useController()
  const { cmd, sheet, sel } = ctl
  // Computed once, on opening. Selecting other cells later does not change the starting form, and
  // the choices below depend on it staying the same.
  const [first] = useState(() => formOf(edit?.range ?? sel.range, edit))
  // When rows or columns shift, the range and both operands are rewritten, so the draft still
  // means the same cells. `seen` is kept for the merge in `save`.
  const {
    draft: form,
    setDraft: setForm,
    seen,
  } = useFollowedDraft(
    () => first,
    (now, ...shifted) => ({
      ...now,
      range: shiftReference(now.range, ...shifted),
      a: followedFormula(now.a, ...shifted),
      b: followedFormula(now.b, ...shifted),
    }),
  )
  const set = (patch: Partial<RuleForm>) => setForm({ ...form, ...patch })
  // Without a value here the form does not make a rule: the OK button is disabled and the range
  // box is marked invalid.
  const rule = ruleOf(form, edit, sheet)

  // Closes first and opens the manager second, since both dialogs use the `styles` slot.
  const leave = () => {
    onClose()
    if (back) cmd.styles.setDialog({ kind: 'manage' })
  }
  const save = () => {
    if (!rule) return
    leave()
    if (!edit) return cmd.styles.addRule(rule)
    const rules = sheet.field('cond') ?? []
    // Looked up again by id, because the list may have changed while the dialog was open. `edit`
    // is only the rule as it was on opening.
    const now = rules.find(({ id }) => id === edit.id)
    // Merges three forms: the one the user started from, the one now filled in, and that of the
    // rule as it stands in the sheet.
    const made = now && ruleOf(dialogResult(seen, form, formOf(now.range, now)), now, sheet)
    // The rule keeps its id and its place in the order; the others pass through untouched. If the
    // rule was deleted meanwhile, nothing is written and a notice says so.
    if (made) cmd.styles.setRules(rules.map(each => (each === now ? { ...made, id: now.id } : each)))
    else ctl.toast(IS_GONE)
  }

  const text = (name: 'a' | 'b', label: string) => (
    <TextBox label={label} value={form[name]} onChange={value => set({ [name]: value })} />
  )
  const tick = (name: Flag, label: string) => (
    <CheckBox label={label} value={form[name]} onChange={on => set({ [name]: on })} />
  )
  // Picking a colour also ticks its flag. Both go in one patch, because `set` spreads the form of
  // this render and a second call would undo the first.
  const color = (name: 'fill' | 'color', flag: Flag, label: string) => (
    <input
      type="color"
      aria-label={tr(label)}
      value={form[name]}
      onChange={({ target }) => set({ [name]: target.value, [flag]: true })}
    />
  )
  const operator = (label: string) => {
    // The assertion holds only for kinds with an entry in `OPERATORS`, so a field builder may call
    // this just for those. Until an operator is chosen, the first one of the kind is shown.
    const { first, all } = OPERATORS[form.kind]!
    return <ChoiceBox label={label} options={all} value={form.op ?? first} onChange={op => set({ op })} />
  }
  // The custom entry is there only if the form opened without a known scale. Testing `first` and
  // not `form` keeps it in the list after another scale is tried.
  const scales = [...(first.scale ? [] : [{ value: '', label: 'مخصص' }]), ...choicesOf(COLOR_SCALES)]
  // The `noError` kind is offered only when the opened rule already has it, and remains available
  // after switching to another.
  const kinds = first.kind === 'noError' ? [{ value: first.kind, label: 'بلا أخطاء' }, ...KINDS] : KINDS

  // Kinds without settings of their own have no entry here, and the optional call below then
  // renders nothing.
  const fields: Partial<Record<CondKind, () => ReactNode>> = {
    cell: () => (
      <>
        {operator('الشرط')}
        <div className="field-pair">
          {text('a', 'القيمة')}
          {hasTwoBounds(form) && text('b', 'و')}
        </div>
      </>
    ),
    text: () => (
      <div className="field-pair">
        {operator('الشرط')}
        {text('a', 'النص')}
      </div>
    ),
    date: () => operator('الفترة'),
    average: () => operator('الشرط'),
    formula: () => (
      <TextBox
        label="الصيغة (للخلية الأولى في النطاق)"
        dir="ltr"
        placeholder="=A1>10"
        value={form.a}
        onChange={a => set({ a })}
      />
    ),
    top: () => (
      <>
        <TextBox label="العدد" en="Count" type="number" min={1} value={form.n} onChange={n => set({ n })} />
        <div className="check-row">
          {tick('percent', 'نسبة مئوية')}
          {tick('bottom', 'الأدنى بدل الأعلى')}
        </div>
      </>
    ),
    bars: () => (
      <ColorInput label="لون الشريط" value={form.barColor} onChange={barColor => set({ barColor })} />
    ),
    scale: () => (
      <ChoiceBox label="الألوان" options={scales} value={form.scale} onChange={scale => set({ scale })} />
    ),
    icons: () => (
      <>
        <ChoiceBox
          label="المجموعة"
          options={choicesOf(ICON_SETS)}
          value={form.icons}
          onChange={icons => set({ icons })}
        />
        {tick('reverse', 'عكس ترتيب الأيقونات')}
      </>
    ),
  }

  // Changing the kind clears `op`, since an operator of the old kind may not exist in the new one.
  // The formatting row is left out for the kinds in `DRAWN_KINDS`.
  return (
    <OkDialog
      title={edit ? 'تحرير قاعدة التنسيق' : 'قاعدة تنسيق جديدة'}
      disabled={!rule}
      onSubmit={save}
      onClose={leave}
    >
      <ChoiceBox
        label="نوع القاعدة"
        options={kinds}
        value={form.kind}
        onChange={kind => set({ kind, op: undefined })}
      />
      <TextBox
        label="تنطبق على"
        dir="ltr"
        aria-invalid={!rule}
        value={form.range}
        onChange={range => set({ range })}
      />
      {fields[form.kind]?.()}
      {!DRAWN_KINDS.includes(form.kind) && (
        <div className="rule-format">
          {tick('hasFill', 'تعبئة')}
          {color('fill', 'hasFill', 'لون التعبئة')}
          {tick('bold', 'غامق')}
          {tick('hasColor', 'لون الخط')}
          {color('color', 'hasColor', 'لون الخط')}
          {tick('italic', 'مائل')}
        </div>
      )}
    </OkDialog>
  )
}
