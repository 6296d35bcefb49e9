// The commands that make, order and remove a sheet's conditional rules.

import type { DialogField } from '../../../ui'
import {
  type BridgeKeys,
  cellRange,
  commandGroup,
  pinSelection,
  rangesOf,
  type SheetController,
  tellGone,
} from '../../commands'
import { CondView, DATE_OPS, HIGHLIGHTS } from '../../conditional'
import type { SheetSelection } from '../../grid'
import { holds, parseRange } from '../../model/address'
import { condRuleOn } from '../../model/anchoredRules'
import { isComparing } from '../../model/copiedRules'
import { newId } from '../../model/ids'
import type { CondRule } from '../../model/records'
import { typingIn } from '../../model/text/entry'
import { FORMAT_DIALOG, type FormatTab } from '../formatCells'
import { typedCount } from '../parts'
import { cellWatch, followedFormula } from '../picking'
import { RULES_MANAGER } from './ManageRulesDialog'
import { RULE_DIALOG, type RuleOpening } from './RuleDialog'
import { typedOperand } from './ruleForm'

/** Without a range it covers the selection, and its formulas count from the active cell. */
export type NewRule = Omit<CondRule, 'id' | 'range'> & Partial<Pick<CondRule, 'range'>>

/**
 * What `setDialog` can show, told apart by `kind`. The opening arguments of the rule dialog stand
 * beside its `kind`, so the same object can be passed on to it.
 */
type StylesDialog =
  { kind: 'format'; tab?: FormatTab } | { kind: 'manage' } | ({ kind: 'rule' } & RuleOpening)

/**
 * The members that return a promise ask through a form and end in `addRule`; the others act
 * without asking.
 */
interface ConditionalCommands {
  compare(op: 'gt' | 'lt' | 'between' | 'eq', title: string): Promise<void>
  textRule(): Promise<void>
  dateRule(): Promise<void>
  duplicates(): Promise<void>
  topRule(bottom: boolean, percent: boolean): Promise<void>
  averageRule(op: 'above' | 'below'): Promise<void>
  /** In front of the sheet's rules: one for each selected area, where it brings no range of its own. */
  addRule(rule: NewRule, sel?: SheetSelection): void
  setRules(rules: readonly CondRule[]): void
  clearRules(what: 'selection' | 'sheet'): void
  /** One of them shows at a time; null closes it. */
  setDialog(dialog: StylesDialog | null): void
}

declare module '../../commands/contract' {
  interface StylesCommands extends ConditionalCommands {}
}

const rulesOf = ({ sheet }: SheetController) => sheet.field('cond') ?? []

/**
 * Replaces the whole list. An empty one is stored as null, which `rulesOf` reads back as an empty
 * array.
 */
function setRules({ book, sheet }: SheetController, rules: readonly CondRule[]): void {
  book.setSheet(sheet.id, { cond: rules.length ? [...rules] : null })
}

function addRule(ctl: SheetController, { range, ...rule }: NewRule, sel = ctl.sel): void {
  // A range that the rule brings is used alone, and the selection is then ignored for placing it.
  const [first, ...others] = range ? [range] : rangesOf(sel)
  // Without a range the rule is first set on the active cell, from which its formulas count;
  // `condRuleOn` then carries it over to the first area.
  const typed: CondRule = { ...rule, range: range ?? cellRange(sel.active), id: newId() }
  const added = condRuleOn(typed, first)
  // Over several areas a comparing rule gets a `set` id. It has to be assigned before the copies
  // are made from `added`, so that they can carry the same one.
  if (others.length && isComparing(added)) added.set = newId()
  // Each further area gets a rule with its own id: with A1:A3 and C1:C3 selected, two rules are
  // added in front of the old ones.
  const copies = others.map(area => ({ ...condRuleOn(added, area), id: newId() }))
  setRules(ctl, [added, ...copies, ...rulesOf(ctl)])
}

function clearRules(ctl: SheetController, what: 'selection' | 'sheet'): void {
  const selected = rangesOf(ctl.sel)
  // A rule counts as inside only when a single selected area holds its whole range. With A1:A5
  // selected, a rule on A1:A10 stays.
  const isInside = ({ range }: CondRule) => selected.some(area => holds(area, range))
  const kept = what === 'sheet' ? [] : rulesOf(ctl).filter(rule => !isInside(rule))
  // Nothing is written when no rule was dropped.
  if (kept.length < rulesOf(ctl).length) setRules(ctl, kept)
}

function setDialog(ctl: SheetController, dialog: StylesDialog | null): void {
  if (!dialog) ctl.hide(RULE_DIALOG)
  else if (dialog.kind === 'format') ctl.show(FORMAT_DIALOG, dialog.tab)
  else if (dialog.kind === 'rule') ctl.show(RULE_DIALOG, dialog)
  else ctl.show(RULES_MANAGER)
}

/**
 * The first entry is preselected unless a value is given, so a list passed without one must not be
 * empty.
 */
function choice(
  name: string,
  label: string,
  list: readonly { id: string; label: string }[],
  value = list[0].id,
): DialogField {
  return { name, label, value, options: list.map(({ id, label }) => ({ value: id, label })) }
}

/** Asks the fields and a highlight, and adds the rule that the answers make. */
async function quickRule(
  ctl: SheetController,
  title: string,
  fields: readonly DialogField[],
  ruleOf: (answer: Record<string, string>) => NewRule,
): Promise<void> {
  // Remembered to notice, after the wait, that the user has gone to another sheet.
  const { sheet } = ctl
  // Pinned before the form opens and asked for again after the answer, because the selected cells
  // may move or vanish while it is open.
  const pinned = pinSelection(ctl)
  const answer = await ctl.dialogs.form(title, [...fields, choice('look', 'مع', HIGHLIGHTS)])
  const sel = pinned()
  // A cancelled form or a changed sheet ends quietly; only a selection that is gone is reported.
  if (!answer || sheet !== ctl.sheet) return
  if (!sel) return tellGone(ctl)
  const { style } = HIGHLIGHTS.find(({ id }) => id === answer.look) ?? HIGHLIGHTS[0]
  // Goes through the command and not the local function, so that what `addRule` needs is asked for
  // at this moment too, after the wait.
  ctl.cmd.styles.addRule({ ...ruleOf(answer), style }, sel)
}

const VALUE: readonly DialogField[] = [{ name: 'a', label: 'القيمة' }]
const BOUNDS: readonly DialogField[] = [
  { name: 'a', label: 'من', en: 'From' },
  { name: 'b', label: 'إلى' },
]
const REPEATS = [
  { id: 'duplicate', label: 'مكررة' },
  { id: 'unique', label: 'فريدة' },
]
const TOP_TITLES = {
  top: { count: 'الأعلى عددًا', percent: 'الأعلى نسبة' },
  bottom: { count: 'الأدنى عددًا', percent: 'الأدنى نسبة' },
}

const GUARDED = { needs: 'formatCells', commits: true } as const

export const CONDITIONAL_COMMANDS = commandGroup<ConditionalCommands>(
  {
    compare: {
      ...GUARDED,
      run(ctl, op, title) {
        const watch = cellWatch(ctl, followedFormula)
        // `between` shows two boxes and the other operators one; each box gets the same watch.
        const fields = (op === 'between' ? BOUNDS : VALUE).map(field => ({ ...field, watch }))
        // `b` is read only for `between`, since the form has no such field otherwise; spreading
        // false adds no key.
        return quickRule(ctl, title, fields, ({ a, b }) => {
          const manner = typingIn(ctl.sheet, ctl.sel.range)
          return {
            kind: 'cell',
            op,
            a: typedOperand(a.trim(), manner),
            ...(op === 'between' && { b: typedOperand(b.trim(), manner) }),
          }
        })
      },
    },
    textRule: {
      ...GUARDED,
      run: ctl =>
        quickRule(ctl, 'النص الذي يحتوي على', [{ name: 'a', label: 'النص' }], ({ a }) => ({
          kind: 'text',
          op: 'contains',
          a,
        })),
    },
    dateRule: {
      ...GUARDED,
      // The list of periods starts at `today` instead of its first entry.
      run: ctl =>
        quickRule(ctl, 'تاريخ يقع في', [choice('op', 'الفترة', DATE_OPS, 'today')], ({ op }) => ({
          kind: 'date',
          op,
        })),
    },
    duplicates: {
      ...GUARDED,
      run: ctl =>
        quickRule(
          ctl,
          'القيم المكررة',
          [choice('kind', 'تنسيق الخلايا التي تحتوي', REPEATS)],
          ({ kind }) => ({
            kind: kind === 'unique' ? 'unique' : 'duplicate',
          }),
        ),
    },
    topRule: {
      ...GUARDED,
      run(ctl, bottom, percent) {
        // With `bottom` true and `percent` false this picks the title under `bottom.count`.
        const title = TOP_TITLES[bottom ? 'bottom' : 'top'][percent ? 'percent' : 'count']
        const caption = percent ? { label: 'النسبة %' } : { label: 'العدد', en: 'Count' }
        const field: DialogField = { name: 'n', type: 'number', value: '10', ...caption }
        // The form answers in text, so the preset '10' passes through `typedCount` before it
        // becomes the rule's `n`.
        return quickRule(ctl, title, [field], ({ n }) => ({ kind: 'top', n: typedCount(n), percent, bottom }))
      },
    },
    averageRule: {
      ...GUARDED,
      // It has no fields of its own, so the form asks only for the highlight.
      run: (ctl, op) =>
        quickRule(ctl, op === 'above' ? 'أعلى من المتوسط' : 'أقل من المتوسط', [], () => ({
          kind: 'average',
          op,
        })),
    },
    addRule: { ...GUARDED, run: addRule },
    setRules: { ...GUARDED, run: setRules },
    clearRules: { ...GUARDED, run: clearRules },
    setDialog: {
      // Opening the manager or the rule dialog needs `formatCells`. Closing with null and showing
      // the format dialog need only `cells`.
      needs: dialog => (dialog && dialog.kind !== 'format' ? 'formatCells' : 'cells'),
      commits: true,
      run: setDialog,
    },
  },
  'styles',
)

export const CONDITIONAL_BRIDGE: BridgeKeys = {
  // Looks at the top left cell of the reference, so 'B2:C3' asks about B2. Text that does not
  // parse as a range gives back the empty result of `parseRange`.
  condAt({ sheet, calc }, reference: string) {
    const cell = parseRange(reference)
    return cell && new CondView(sheet, calc).at(cell.top, cell.left)
  },
}
