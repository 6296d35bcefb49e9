// The File tab: commands on the document as a whole.

import { Btn, Group, Icon } from '../../../ui'
import type { EditorContext, RibbonTab } from '../../actions'

/**
 * Lays out the document-wide commands in four groups: documents, saving, printing and versions. It
 * has no state or logic, and hands each click straight to a function of the shared actions. The
 * shortcuts given here are only passed to the buttons as props; no key is listened for in this
 * panel.
 */
function FilePanel({ actions }: EditorContext) {
  return (
    <>
      <Group title="مستند">
        <Btn large icon={<Icon name="file-new" />} label="جديد" onClick={actions.newDocument} />
        <Btn large icon={<Icon name="folder-open" />} label="فتح ملف" onClick={actions.openFile} />
        <Btn large icon={<Icon name="files" />} label="مستنداتي" onClick={actions.close} />
      </Group>
      <Group title="حفظ على الجهاز">
        <Btn large icon={<Icon name="save" />} label="حفظ" shortcut="Ctrl+S" onClick={actions.save} />
        <Btn large icon={<Icon name="save-as" />} label="حفظ باسم" shortcut="F12" onClick={actions.saveAs} />
      </Group>
      <Group title="طباعة">
        <Btn large icon={<Icon name="print" />} label="طباعة" shortcut="Ctrl+P" onClick={actions.print} />
      </Group>
      <Group title="الحساب">
        <Btn large icon={<Icon name="versions" />} label="سجل النسخ" onClick={actions.showVersions} />
      </Group>
    </>
  )
}

/**
 * This tab sets whileViewing, which the Developer and Draw tabs leave out.
 */
export const fileTab: RibbonTab = { label: 'ملف', Panel: FilePanel, whileViewing: true }
