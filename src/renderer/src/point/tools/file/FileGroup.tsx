// The File tab's one group, and the Share menu at the end of the tab strip.

import { Btn, Group, Icon } from '../../../ui'
import { type PointProps, Slot } from '../../commands'
import { MenuDrop, MenuItem } from '../pickers'

export function FileGroup({ controller, cmd }: PointProps) {
  return (
    <Group title="عرض تقديمي">
      <Btn large icon={<Icon name="file-new" />} label="جديد" onClick={cmd.newDeck} />
      <Btn large icon={<Icon name="folder-open" />} label="فتح" onClick={cmd.open} />
      <Btn
        large
        icon={<Icon name="save-as" />}
        label="حفظ نسخة"
        en="Save a Copy"
        shortcut="Ctrl+S"
        onClick={cmd.saveAs}
      />
      <Slot name="file.output" controller={controller} />
      <Btn large icon={<Icon name="close" />} label="إغلاق" onClick={cmd.close} />
    </Group>
  )
}

export function ShareMenu({ controller, cmd }: PointProps) {
  return (
    <span className="rb-share">
      <MenuDrop showLabel icon={<Icon name="share" size={16} />} label="مشاركة">
        {close => (
          <>
            <Slot name="share" controller={controller} close={close} />
            <MenuItem label="حفظ نسخة على الجهاز" close={close} onClick={cmd.saveAs} />
          </>
        )}
      </MenuDrop>
    </span>
  )
}
