// The Review tab's group that tracks changes and works through them.

import { Btn, type BtnProps, CommandMenu, Group, Icon, type IconName, type MenuRow, Split } from '../../../ui'
import { type EditorContext, type Tracking, useFollow } from '../../actions'
import { hasOpenNotes, hasRevisions, PROTECTED } from '../../review'
import { goToChange, type ResolveScope, resolve } from './resolving'

/**
 * Draws the ribbon's controls for switching tracking, accepting or rejecting changes, and stepping
 * between them. The two verdict buttons come from one builder and differ only in kind, icon and
 * label. Each LargeSplit pairs a main press with a menu of variants. What is enabled follows the
 * document, through useFollow, and the protection of the layout.
 */
const TRACKINGS: readonly { value: Tracking; label: string }[] = [
  { value: 'everyone', label: 'للجميع' },
  { value: 'mine', label: 'لي فقط' },
  { value: 'off', label: 'إيقاف التعقب' },
]

/**
 * Each row holds the wording for both verdicts, so the two menus offer the same scopes in the same
 * order.
 */
const SCOPES: readonly { scope: ResolveScope; accept: string; reject: string }[] = [
  { scope: 'next', accept: 'قبول والانتقال إلى التالي', reject: 'رفض والانتقال إلى التالي' },
  { scope: 'this', accept: 'قبول هذا التغيير', reject: 'رفض هذا التغيير' },
  { scope: 'shown', accept: 'قبول كل التغييرات المعروضة', reject: 'رفض كل التغييرات المعروضة' },
  { scope: 'all', accept: 'قبول كل التغييرات', reject: 'رفض كل التغييرات' },
  { scope: 'stop', accept: 'قبول كل التغييرات وإيقاف التعقب', reject: 'رفض كل التغييرات وإيقاف التعقب' },
]

/**
 * Callers give the icon by name, while Btn takes an element, so icon is set apart from the other
 * props. disabled reaches both the Split and the button in it.
 */
function LargeSplit({ icon, rows, ...button }: Omit<BtnProps, 'icon'> & { icon: IconName; rows: MenuRow[] }) {
  return (
    <Split
      label={button.label}
      disabled={button.disabled}
      button={<Btn large icon={<Icon name={icon} />} {...button} />}
    >
      {close => <CommandMenu rows={rows} close={close} />}
    </Split>
  )
}

export function TrackingGroup(context: EditorContext) {
  const { tracking, justMine, setTracking, layout } = context.actions
  // Kept apart from the notes because stepping needs a revision in the document itself. With
  // changes in notes alone, the verdicts are enabled and the steps are not.
  const isRevised = useFollow(context.editor, ({ state }) => hasRevisions(state.doc))
  const isNoteRevised = useFollow(context.editor, ({ state }) => hasOpenNotes(state.doc))
  // The two flags are joined into one Tracking value: the kind that is on, or that a main press
  // would turn on. With tracking on and justMine false, 'everyone' is ticked; with tracking off,
  // 'off' is ticked whatever justMine says.
  const whenOn = justMine ? 'mine' : 'everyone'
  // Any protection mode disables the verdicts, and only then does the tip give the reason. A main
  // press takes the 'next' scope, the same as the first row of the menu.
  const verdict = (kind: 'accept' | 'reject', label: string) => (
    <LargeSplit
      icon={kind}
      label={label}
      disabled={!(isRevised || isNoteRevised) || !!layout.protection.mode}
      tip={layout.protection.mode ? PROTECTED : undefined}
      onClick={() => resolve(context, kind === 'accept', 'next')}
      rows={SCOPES.map(row => ({
        label: row[kind],
        run: () => resolve(context, kind === 'accept', row.scope),
      }))}
    />
  )
  // Unlike the verdicts, stepping stays enabled under protection.
  const step = (icon: IconName, label: string, forward: boolean) => (
    <Btn
      showLabel
      icon={<Icon name={icon} />}
      label={label}
      disabled={!isRevised}
      onClick={() => goToChange(context, forward)}
    />
  )
  return (
    <Group title="التعقب">
      <LargeSplit
        icon="track"
        label="تعقب التغييرات"
        active={tracking}
        onClick={() => setTracking(tracking ? 'off' : whenOn)}
        rows={TRACKINGS.map(({ value, label }) => ({
          label,
          checked: value === (tracking ? whenOn : 'off'),
          run: () => setTracking(value),
        }))}
      />
      {verdict('accept', 'قبول')}
      {verdict('reject', 'رفض')}
      <div className="rb-col">
        {step('previous-change', 'التغيير السابق', false)}
        {step('next-change', 'التغيير التالي', true)}
      </div>
    </Group>
  )
}
