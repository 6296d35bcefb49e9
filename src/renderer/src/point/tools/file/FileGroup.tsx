// The buttons of the file commands: the File tab's one group, the Share menu, Save as Show.

import { Btn, Group, Icon } from '../../../ui'
import { type PointProps, Slot } from '../../commands'
import { MenuDrop, MenuItem } from '../pickers'

/**
 * The commands are handed over as bare functions, which works because `fileCommands` builds them
 * without `this`. Its `saveAs` takes no argument, so a click event passed on cannot end up as the
 * extension to offer first.
 */
export function FileGroup({ controller, cmd }: PointProps) {
  return (
    <Group title="عرض تقديمي">
      <Btn large icon={<Icon name="file-new" />} label="جديد" onClick={cmd.newDeck} />
      <Btn large icon={<Icon name="folder-open" />} label="فتح" shortcut="Ctrl+O" onClick={cmd.open} />
      <Btn large icon={<Icon name="save-as" />} label="حفظ باسم" shortcut="F12" onClick={cmd.saveAs} />
      <Slot name="file.output" controller={controller} />
      <Btn large icon={<Icon name="share" />} label="مشاركة" onClick={cmd.shareByEmail} />
      <Btn large icon={<Icon name="close" />} label="إغلاق" onClick={cmd.close} />
    </Group>
  )
}

/**
 * The same dialog as Save As with the show format put first; the true or false that comes back is
 * dropped here.
 */
export const SaveAsShowButton = ({ cmd }: PointProps) => (
  <Btn large icon={<Icon name="slideshow" />} label="حفظ كعرض" onClick={cmd.saveAsShow} />
)

/**
 * The two entries differ in format: mail takes a PPTX, while saving on the device lets the user
 * pick among the registered formats.
 */
export function ShareMenu({ cmd }: PointProps) {
  return (
    <span className="rb-share">
      <MenuDrop showLabel icon={<Icon name="share" size={16} />} label="مشاركة">
        {close => (
          <>
            <MenuItem label="إرسال نسخة بالبريد الإلكتروني" close={close} onClick={cmd.shareByEmail} />
            <MenuItem label="حفظ نسخة على الجهاز" close={close} onClick={cmd.saveAs} />
          </>
        )}
      </MenuDrop>
    </span>
  )
}
