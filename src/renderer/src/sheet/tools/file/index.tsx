// The File tab.

import { Btn, Group, Icon } from '../../../ui'
import { type RibbonTab, useCommands } from '../../commands'
import { InfoGroup } from '../info'

/**
 * Each click goes through an arrow, so the command gets no click event as an argument. The keys
 * for new, open and save as are bound in FILE_KEYS, so a shortcut changed here has to change there
 * too.
 */
function FileGroup() {
  const cmd = useCommands()
  return (
    <Group title="ملف">
      <Btn
        icon={<Icon name="file-new" />}
        label="جديد"
        shortcut="Ctrl+N"
        large
        onClick={() => cmd.newBook()}
      />
      <Btn
        icon={<Icon name="folder-open" />}
        label="فتح"
        shortcut="Ctrl+O"
        large
        onClick={() => cmd.open()}
      />
      <Btn
        icon={<Icon name="save-as" />}
        label="حفظ باسم"
        shortcut="F12"
        large
        onClick={() => cmd.saveAs()}
      />
      <Btn icon={<Icon name="print" />} label="طباعة" shortcut="Ctrl+P" large onClick={() => cmd.print()} />
    </Group>
  )
}

function WindowGroup() {
  const cmd = useCommands()
  return (
    <Group title="نافذة">
      <Btn icon={<Icon name="window-new" />} label="نافذة جديدة" large onClick={() => cmd.newWindow()} />
    </Group>
  )
}

/**
 * The groups are given as components, not as elements: each calls useCommands, a hook, which works
 * only while rendering.
 */
export const FILE_TAB: RibbonTab = { label: 'ملف', groups: [FileGroup, InfoGroup, WindowGroup] }
