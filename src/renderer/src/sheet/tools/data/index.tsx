// The groups of the Data tab that work on lists.

import { Btn, Group, Icon } from '../../../ui'
import { useCommands, useWatch } from '../../commands'

export function SortFilterGroup() {
  const cmd = useCommands()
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
      </div>
    </Group>
  )
}

export function DataToolsGroup() {
  const cmd = useCommands()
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
          icon={<Icon name="remove-duplicates" />}
          label="إزالة التكرارات"
          showLabel
          onClick={() => cmd.removeDuplicates()}
        />
      </div>
    </Group>
  )
}
