// The groups of the Data tab that work on lists.

import { Btn, CommandMenu, Group, Icon, type MenuRow, Split } from '../../../ui'
import { useCommands, useWatch } from '../../commands'

/**
 * Draws two ribbon groups for lists: sorting and filtering, and the data tools. The buttons do no
 * work themselves; a click goes to the command object, either directly or through its `data` part.
 * What is pressed or greyed out comes from sheet state: the first group watches the sheet's filter
 * fields, and the second reads `data.circling` while it builds its menu rows.
 */
export function SortFilterGroup() {
  const cmd = useCommands()
  // The two filters are separate fields of the sheet. Clearing and reapplying are enabled when
  // either is there, but the filter button lights up for `filter` alone. Reduced to booleans,
  // since the buttons need only their presence.
  const has = useWatch(({ sheet }) => ({
    filter: !!sheet.field('filter'),
    advanced: !!sheet.field('advFilter'),
  }))
  return (
    <Group title="فرز وتصفية">
      <div className="rb-rows">
        <Btn
          icon={<Icon name="sort-up" />}
          label="فرز من الأصغر إلى الأكبر"
          onClick={() => cmd.sort(false)}
        />
        <Btn
          icon={<Icon name="sort-down" />}
          label="فرز من الأكبر إلى الأصغر"
          onClick={() => cmd.sort(true)}
        />
      </div>
      <Btn icon={<Icon name="sort" />} label="فرز" large onClick={() => cmd.sortDialog()} />
      <Btn
        icon={<Icon name="filter" />}
        label="تصفية"
        shortcut="Ctrl+Shift+L"
        large
        active={has.filter}
        onClick={() => cmd.toggleFilter()}
      />
      <div className="rb-col">
        <Btn
          icon={<Icon name="filter-clear" />}
          label="مسح"
          showLabel
          disabled={!has.filter && !has.advanced}
          onClick={() => cmd.data.clearAll()}
        />
        <Btn
          icon={<Icon name="refresh" />}
          label="إعادة تطبيق"
          showLabel
          disabled={!has.filter && !has.advanced}
          onClick={() => cmd.data.reapply()}
        />
        <Btn
          icon={<Icon name="options" />}
          label="خيارات متقدمة"
          en="Advanced"
          showLabel
          onClick={() => cmd.data.advanced()}
        />
      </div>
    </Group>
  )
}

/**
 * Validation can be reached twice on purpose of the layout: the button half of the split opens it
 * directly, and the first menu row does the same beside the circle commands.
 */
export function DataToolsGroup() {
  const cmd = useCommands()
  const { data } = cmd
  // A function and not a ready list, so `data.circling` is read when the menu's content is drawn,
  // not fixed when the group was last rendered.
  const validationRows = (): MenuRow[] => [
    { label: 'التحقق من صحة البيانات…', icon: <Icon name="validation" />, run: () => data.validation() },
    {
      label: 'وضع دائرة حول البيانات غير الصالحة',
      icon: <Icon name="circle" />,
      run: () => data.circleInvalid(),
    },
    {
      label: 'مسح دوائر التحقق',
      icon: <Icon name="erase" />,
      disabled: !data.circling,
      // Disabled while no circles are shown, whereas drawing them stays available so that it can
      // be repeated after edits.
      run: () => data.clearCircles(),
    },
  ]
  return (
    <Group title="أدوات البيانات">
      <Btn
        icon={<Icon name="text-to-columns" />}
        label="نص إلى أعمدة"
        large
        onClick={() => cmd.textToColumns()}
      />
      <div className="rb-col">
        <Btn
          icon={<Icon name="flash-fill" />}
          label="تعبئة سريعة"
          shortcut="Ctrl+E"
          showLabel
          onClick={() => data.flashFill()}
        />
        <Btn
          icon={<Icon name="remove-duplicates" />}
          label="إزالة التكرارات"
          showLabel
          onClick={() => cmd.removeDuplicates()}
        />
        <Split
          label="التحقق من صحة البيانات"
          button={
            <Btn
              icon={<Icon name="validation" />}
              label="التحقق من صحة البيانات"
              showLabel
              onClick={() => data.validation()}
            />
          }
        >
          {close => <CommandMenu rows={validationRows()} close={close} />}
        </Split>
      </div>
      <Btn
        icon={<Icon name="merge-files" />}
        label="دمج"
        en="Consolidate"
        large
        onClick={() => data.consolidate()}
      />
    </Group>
  )
}
