// The View tab's Window group.

import { isolate } from '../../../i18n'
import { Btn, Group, Icon, type IconName, type MenuRow } from '../../../ui'
import { type SheetCommands, useCommands, useWatch } from '../../commands'
import { MenuButton } from '../parts'
import { ARRANGEMENTS, type Arrangement } from './windows'

function freezeRows({ sheet, freeze }: SheetCommands): MenuRow[] {
  const isFrozen = sheet.field('freezeRows') || sheet.field('freezeCols')
  return [
    isFrozen
      ? { label: 'إلغاء تجميد الأجزاء', run: () => freeze('none') }
      : { label: 'تجميد الأجزاء', run: () => freeze('panes') },
    { label: 'تجميد الصف العلوي', run: () => freeze('row') },
    { label: 'تجميد العمود الأول', run: () => freeze('col') },
  ]
}

const arrangeRows = ({ view }: SheetCommands): MenuRow[] =>
  Object.entries(ARRANGEMENTS).map(([how, label]) => ({ label, run: () => view.arrange(how as Arrangement) }))

/** The title keeps the direction of its own text. */
const windowRow = (title: string, run: () => void) => ({ label: isolate(title), own: true, run })

const small = (icon: IconName, run: () => void) => ({
  icon: <Icon name={icon} />,
  showLabel: true,
  onClick: () => run(),
})

export function WindowGroup() {
  const cmd = useCommands()
  const { view } = cmd
  const { split, rtl, windows, hidden, paired, sync } = useWatch(({ sheet }) => ({
    split: view.split,
    rtl: !!sheet.field('rtl'),
    windows: view.windows,
    hidden: view.hiddenWindows,
    paired: view.sideBySideOn,
    sync: view.syncOn,
  }))
  return (
    <Group title="نافذة">
      <Btn icon={<Icon name="window-new" />} label="نافذة جديدة" large onClick={() => cmd.newWindow()} />
      <MenuButton icon="arrange" label="ترتيب الكل" large rows={() => arrangeRows(cmd)} />
      <MenuButton icon="freeze" label="تجميد الأجزاء" large rows={() => freezeRows(cmd)} />
      <div className="rb-col">
        <Btn label="تقسيم" isOpen={split} {...small('split', view.toggleSplit)} />
        <Btn label="إخفاء" {...small('eye-off', view.hideWindow)} />
        <MenuButton
          icon="eye"
          label="إظهار"
          showLabel
          disabled={!hidden.length}
          rows={() => hidden.map(({ id, title }) => windowRow(title, () => view.unhide(id)))}
        />
      </div>
      <div className="rb-col">
        <Btn
          label="عرض جنبًا إلى جنب"
          active={paired}
          disabled={windows.length < 2}
          {...small('side-by-side', view.sideBySide)}
        />
        <Btn label="تمرير متزامن" active={sync} disabled={!paired} {...small('both-ways', view.toggleSync)} />
        <Btn label="إعادة تعيين موضع النافذة" disabled={!paired} {...small('window', view.resetPosition)} />
      </div>
      <MenuButton
        icon="windows"
        label="تبديل النوافذ"
        large
        rows={() =>
          windows.map(({ id, title, focused }) => ({
            ...windowRow(title, () => view.focusWindow(id)),
            checked: focused,
          }))
        }
      />
      <Btn
        icon={<Icon name="rtl" />}
        label="الورقة من اليمين لليسار"
        large
        active={rtl}
        onClick={() => cmd.setSheet({ rtl: !rtl })}
      />
    </Group>
  )
}
