// The Record tab.

import { Btn, Group, Icon } from '../../../ui'
import { type PointProps, type RibbonTab, Slot } from '../../commands'
import { CameraGroup } from '../media'
import { MenuDrop, MenuItem } from '../pickers'

/**
 * Lays out the Record tab as groups of buttons and menus that hand over to `cmd`; no state of a
 * recording is kept here. `RECORD_TAB` gathers the groups, together with the camera group from the
 * media tools. The preview button is disabled while `cmd.hasRecording` is false.
 */
const PreviewGroup = ({ cmd }: PointProps) => (
  <Group title="معاينة">
    <Btn
      large
      icon={<Icon name="eye" />}
      label="معاينة التسجيل"
      disabled={!cmd.hasRecording}
      onClick={cmd.previewRecording}
    />
  </Group>
)

/**
 * The first two buttons share one command and differ only in the word that says where to begin.
 */
const RecordGroup = ({ cmd }: PointProps) => (
  <Group title="تسجيل">
    <Btn large icon={<Icon name="play-circle" />} label="من البداية" onClick={() => cmd.record('start')} />
    <Btn large icon={<Icon name="play" />} label="من الشريحة الحالية" onClick={() => cmd.record('current')} />
    <Btn large icon={<Icon name="slideshow" />} label="تسجيل الشاشة" onClick={cmd.screenRecording} />
    <Btn large icon={<Icon name="microphone" />} label="صوت" en="Audio" onClick={() => cmd.audio('record')} />
  </Group>
)

/**
 * In both menus the flag is the reach of the command: false for the current slide, true for all
 * slides. The compiler can't tell the two apart, so a label and its flag must be changed together.
 */
const EditGroup = ({ cmd }: PointProps) => (
  <Group title="تحرير">
    <MenuDrop large icon={<Icon name="erase" />} label="مسح التسجيل">
      {close => (
        <>
          <MenuItem
            label="مسح التسجيل على الشريحة الحالية"
            close={close}
            onClick={() => cmd.clearRecording(false)}
          />
          <MenuItem
            label="مسح التسجيل على كل الشرائح"
            close={close}
            onClick={() => cmd.clearRecording(true)}
          />
        </>
      )}
    </MenuDrop>
    <MenuDrop large icon={<Icon name="camera-off" />} label="إعادة التعيين إلى Cameo">
      {close => (
        <>
          <MenuItem label="على الشريحة الحالية" close={close} onClick={() => cmd.resetCameo(false)} />
          <MenuItem label="على كل الشرائح" close={close} onClick={() => cmd.resetCameo(true)} />
        </>
      )}
    </MenuDrop>
  </Group>
)

/**
 * With nothing in the `record.export` slot this gives undefined, which React draws as nothing, so
 * no empty group with a title appears.
 */
const ExportGroup = ({ controller }: PointProps) =>
  controller.lists.slots['record.export'] && (
    <Group title="تصدير">
      <Slot name="record.export" controller={controller} />
    </Group>
  )

const HelpGroup = ({ cmd }: PointProps) => (
  <Group title="مساعدة">
    <Btn large icon={<Icon name="help" />} label="معرفة المزيد" onClick={cmd.learnRecording} />
  </Group>
)

/**
 * The groups are listed as components, not as elements, since they still need the props that carry
 * `cmd` and `controller`.
 */
export const RECORD_TAB: RibbonTab = {
  label: 'تسجيل',
  groups: [PreviewGroup, CameraGroup, RecordGroup, EditGroup, ExportGroup, HelpGroup],
}
