// The Arrange group: stacking, aligning, grouping and turning the selected objects.

import { Btn, CommandMenu, Group, Icon, type IconName, type MenuRow, Split } from '../../../ui'
import { useCommands, useWatch } from '../../commands'
import type { Alignment, Ordering, Turn } from '../../objects/arrange'
import { MenuButton } from '../parts'

/**
 * Each menu of the group is a constant list of choices, and `rowsOf` turns such a list into menu
 * rows that call one `layout` command with the chosen value. The type parameter ties a list to its
 * command, so an alignment cannot be handed to the command that rotates. The component itself only
 * watches how many objects are selected and whether the selection pane is open, and greys out what
 * the count does not allow.
 */
type Choices<Value> = readonly { value: Value; label: string; en?: string; icon: IconName }[]

const FORWARD: Choices<Ordering> = [
  { value: 'forward', label: 'إحضار للأمام', icon: 'up' },
  { value: 'front', label: 'إحضار إلى المقدمة', icon: 'bring-front' },
]

const BACKWARD: Choices<Ordering> = [
  { value: 'backward', label: 'إرسال للخلف', icon: 'down' },
  { value: 'back', label: 'إرسال إلى الخلفية', icon: 'send-back' },
]

const ALIGNMENTS: Choices<Alignment> = [
  { value: 'left', label: 'محاذاة لليسار', icon: 'objects-left' },
  { value: 'center', label: 'توسيط', en: 'Align Center', icon: 'objects-center' },
  { value: 'right', label: 'محاذاة لليمين', icon: 'objects-right' },
  { value: 'top', label: 'محاذاة للأعلى', icon: 'objects-top' },
  { value: 'middle', label: 'توسيط عمودي', icon: 'objects-middle' },
  { value: 'bottom', label: 'محاذاة للأسفل', icon: 'objects-bottom' },
  { value: 'distH', label: 'توزيع أفقي', icon: 'distribute-horizontal' },
  { value: 'distV', label: 'توزيع عمودي', icon: 'distribute-vertical' },
]

/**
 * The value goes straight to `layout.group`: true groups and false takes apart.
 */
const GROUPINGS: Choices<boolean> = [
  { value: true, label: 'تجميع', icon: 'group' },
  { value: false, label: 'فك التجميع', icon: 'ungroup' },
]

const TURNS: Choices<Turn> = [
  { value: 'right', label: 'تدوير لليمين 90°', icon: 'rotate-right' },
  { value: 'left', label: 'تدوير لليسار 90°', icon: 'rotate-left' },
  { value: 'flipV', label: 'قلب عمودي', icon: 'flip-vertical' },
  { value: 'flipH', label: 'قلب أفقي', icon: 'flip-horizontal' },
]

/**
 * What is left in `words` after value and icon, the label and any `en`, passes into the row
 * unchanged. A new field in `Choices` would reach the menu the same way.
 */
function rowsOf<Value>(choices: Choices<Value>, act: (value: Value) => void): MenuRow[] {
  return choices.map(({ value, icon, ...words }) => ({
    ...words,
    icon: <Icon name={icon} size={18} />,
    run: () => act(value),
  }))
}

/**
 * Stacking, grouping and turning need one selected object, aligning needs two. The selection
 * pane's button stays usable with none, since it does not act on the selection.
 */
export function ArrangeGroup() {
  const { layout } = useCommands()
  const count = useWatch(() => layout.selectionCount)
  const isPaneOpen = useWatch(() => layout.selectionPane)
  const stacking = (choices: Choices<Ordering>) => {
    // The first choice gives the button its action and label, the second its icon: the button for
    // `FORWARD` runs 'forward' under the 'bring-front' icon. A list therefore needs two entries,
    // and their order matters.
    const [{ value, label }, { icon }] = choices
    const button = (
      <Btn
        icon={<Icon name={icon} />}
        label={label}
        showLabel
        disabled={!count}
        onClick={() => layout.order(value)}
      />
    )
    // The menu repeats the button's own choice beside the stronger one. `layout.order` is passed
    // as a bare function, here as in the menus below, so these commands must work without `this`.
    return (
      <Split label={label} button={button} disabled={!count}>
        {close => <CommandMenu rows={rowsOf(choices, layout.order)} close={close} />}
      </Split>
    )
  }
  return (
    <Group title="ترتيب">
      <div className="rb-col">
        {stacking(FORWARD)}
        {stacking(BACKWARD)}
      </div>
      <Btn
        icon={<Icon name="selection-pane" />}
        label="جزء التحديد"
        large
        isOpen={isPaneOpen}
        onClick={() => layout.toggleSelectionPane()}
      />
      <MenuButton
        icon="objects-left"
        label="محاذاة"
        en="Align"
        large
        disabled={count < 2}
        rows={() => rowsOf(ALIGNMENTS, layout.align)}
      />
      <MenuButton
        icon="group"
        label="تجميع"
        large
        disabled={!count}
        rows={() => rowsOf(GROUPINGS, layout.group)}
      />
      <MenuButton
        icon="rotate-right"
        label="تدوير"
        large
        disabled={!count}
        rows={() => rowsOf(TURNS, layout.rotate)}
      />
    </Group>
  )
}
