// The rules manager: a sheet's conditional rules in their order. Every change is saved at once.

import { tr, trAs } from '../../../i18n'
import { CheckBox, Icon, type IconName, Modal } from '../../../ui'
import { type Hosted, type HostedProps, useController, useWatch } from '../../commands'
import { describeRule } from '../../conditional'
import { rangeName } from '../../model/address'
import type { CondRule } from '../../model/records'
import { formulaText } from '../parts'

/**
 * Lists the conditional rules of the current sheet and lets the user reorder, edit, stop or delete
 * them. The list is watched, not copied into a draft: each change builds a new array from the
 * rules just shown and hands the whole of it to `setRules`. Making or editing a rule is left to
 * the rule dialog, which is told to come back here.
 */
export const RULES_MANAGER: Hosted = { slot: 'styles', View: ManageRulesDialog }

function ManageRulesDialog({ onClose }: HostedProps<void>) {
  const ctl = useController()
  const rules = useWatch(({ sheet }) => sheet.field('cond')) ?? []
  const save = ctl.cmd.styles.setRules
  // Without `edit` the dialog makes a new rule; `back` brings the manager up again when it closes.
  const openRule = (edit?: CondRule) => ctl.cmd.styles.setDialog({ kind: 'rule', edit, back: true })
  // Both values are read from the unchanged `rules`, so nothing has to be kept aside. With [A, B,
  // C], `swap(2, 1)` first gives [A, B, B] and then [A, C, B].
  const swap = (a: number, b: number) => save(rules.with(a, rules[b]).with(b, rules[a]))
  // Switching off takes the `stop` key out of the rule instead of storing false.
  const withStop = ({ stop: _stop, ...rule }: CondRule, on: boolean) => (on ? { ...rule, stop: true } : rule)
  const button = (
    icon: IconName,
    label: string,
    en: string | undefined,
    onClick: () => void,
    disabled = false,
  ) => (
    <button
      type="button"
      className="icon-btn"
      aria-label={trAs(label, en)}
      title={trAs(label, en)}
      disabled={disabled}
      onClick={onClick}
    >
      <Icon name={icon} size={16} />
    </button>
  )

  // The up button is disabled on the first rule and the down button on the last, because `with`
  // throws for an index past the end, and a negative one would count from the end. The preview
  // takes the rule's fill or, lacking one, its first colour.
  return (
    <Modal
      title="إدارة قواعد التنسيق الشرطي"
      wide
      onClose={onClose}
      actions={
        <button type="button" className="btn" onClick={() => openRule()}>
          {tr('قاعدة جديدة…')}
        </button>
      }
    >
      {!rules.length && <p className="hint">{tr('لا توجد قواعد في هذه الورقة.')}</p>}
      <ul className="rule-list">
        {rules.map((rule, i) => (
          <li key={rule.id}>
            <span
              className="rule-preview"
              style={{ background: rule.style?.fill ?? rule.colors?.[0], color: rule.style?.color }}
            >
              {tr('نص')}
            </span>
            <span className="rule-words" translate="no">
              {rule.kind === 'formula' ? (
                <bdi dir="ltr">{formulaText(rule.a ?? '')}</bdi>
              ) : (
                <bdi>{describeRule(rule, tr)}</bdi>
              )}{' '}
              — <bdi dir="ltr">{rangeName(rule.range)}</bdi>
            </span>
            <CheckBox
              label="إيقاف إذا تحقق"
              value={!!rule.stop}
              onChange={on => save(rules.with(i, withStop(rule, on)))}
            />
            <button type="button" className="btn" onClick={() => openRule(rule)}>
              {trAs('تحرير', 'Edit')}
            </button>
            {button('up', 'أعلى', 'Move up', () => swap(i, i - 1), i === 0)}
            {button('down', 'أسفل', 'Move down', () => swap(i, i + 1), i === rules.length - 1)}
            {button('trash', 'حذف القاعدة', undefined, () => save(rules.toSpliced(i, 1)))}
          </li>
        ))}
      </ul>
    </Modal>
  )
}
