// The small groups of the Home tab.

import type { ComponentProps } from 'react'
import { bridge } from '../../../../../bridge'
import { Btn, Group, Icon, Popover, SensitivityMenu } from '../../../ui'
import { type PointProps, Slot } from '../../commands'
import { type DropProps, LayoutPicker, MenuDrop, MenuItem } from '../pickers'

/**
 * Pasting is never disabled here, as it does not depend on the selection; cutting and copying do.
 * The painter can be started with a selection only, yet stays enabled while it is on, so that it
 * can be switched off after the selection is gone.
 */
export function ClipboardGroup({ cmd }: PointProps) {
  const nothing = !cmd.canCopy
  return (
    <Group title="الحافظة">
      <Btn large icon={<Icon name="paste" />} label="لصق" shortcut="Ctrl+V" onClick={cmd.paste} />
      <div className="rb-col">
        <Btn
          showLabel
          icon={<Icon name="cut" />}
          label="قص"
          shortcut="Ctrl+X"
          disabled={nothing}
          onClick={cmd.cut}
        />
        <Btn
          showLabel
          icon={<Icon name="copy" />}
          label="نسخ"
          shortcut="Ctrl+C"
          disabled={nothing}
          onClick={cmd.copy}
        />
        <Btn
          showLabel
          icon={<Icon name="painter" />}
          label="نسخ التنسيق"
          isTool
          active={cmd.painterOn}
          disabled={!cmd.hasSelection && !cmd.painterOn}
          onClick={cmd.painter}
        />
      </div>
    </Group>
  )
}

/**
 * Joins a popover with the layout picker. The props cmd, on and onPick are taken out for the
 * picker, and whatever is left, such as the icon, the label or large, goes to the popover.
 */
function LayoutDrop({ cmd, on, onPick, ...drop }: DropProps & ComponentProps<typeof LayoutPicker>) {
  return (
    <Popover {...drop}>
      {close => (
        <LayoutPicker
          cmd={cmd}
          on={on}
          onPick={layout => {
            // Closed here, as the picker is given no close of its own. After that the layout is
            // passed on.
            close()
            onPick(layout)
          }}
        />
      )}
    </Popover>
  )
}

/**
 * Uses the same drop twice: with "new" the chosen layout goes to cmd.newSlide, with "current" to
 * cmd.setLayout. The two must be kept in step, as on tells the picker which use it is for. In the
 * section menu, renaming and removing need a section at the current place, while adding one does
 * not.
 */
export function SlidesGroup({ cmd }: PointProps) {
  return (
    <Group title="الشرائح">
      <LayoutDrop
        large
        icon={<Icon name="slide-add" />}
        label="شريحة جديدة"
        cmd={cmd}
        on="new"
        onPick={cmd.newSlide}
      />
      <div className="rb-col">
        <LayoutDrop
          showLabel
          icon={<Icon name="slide-layout" />}
          label="تخطيط"
          cmd={cmd}
          on="current"
          onPick={cmd.setLayout}
        />
        <Btn showLabel icon={<Icon name="refresh" />} label="إعادة تعيين" onClick={cmd.resetSlide} />
        <MenuDrop showLabel icon={<Icon name="section" />} label="مقطع">
          {close => (
            <>
              <MenuItem label="إضافة مقطع" close={close} onClick={cmd.addSection} />
              <MenuItem
                label="إعادة تسمية المقطع"
                disabled={!cmd.sectionHere}
                close={close}
                onClick={cmd.renameSection}
              />
              <MenuItem
                label="إزالة المقطع"
                disabled={!cmd.sectionHere}
                close={close}
                onClick={cmd.removeSection}
              />
            </>
          )}
        </MenuDrop>
      </div>
    </Group>
  )
}

/**
 * Two slots take in controls from elsewhere: "home.editing" at the head of the group, and
 * "home.select" inside the selection menu, which also gets close so that its items can shut the
 * menu. Duplicating and deleting need a selection; the selection menu stays enabled without one,
 * since it is the way to get one.
 */
export function EditingGroup({ controller, cmd }: PointProps) {
  const disabled = !cmd.hasSelection
  return (
    <Group title="تحرير">
      <div className="rb-col rb-wrapping">
        <Slot name="home.editing" controller={controller} />
        <MenuDrop showLabel icon={<Icon name="select" />} label="تحديد">
          {close => (
            <>
              <MenuItem label="تحديد الكل" close={close} onClick={cmd.selectAll} />
              <Slot name="home.select" controller={controller} close={close} />
            </>
          )}
        </MenuDrop>
        <Btn
          showLabel
          icon={<Icon name="copy" />}
          label="تكرار"
          shortcut="Ctrl+D"
          disabled={disabled}
          onClick={cmd.duplicate}
        />
        <Btn showLabel icon={<Icon name="trash" />} label="حذف" disabled={disabled} onClick={cmd.remove} />
      </div>
    </Group>
  )
}

/**
 * Dictation is done through the bridge. Where there is no bridge, or it has no dictate, the whole
 * group is left out instead of being shown disabled.
 */
export function VoiceGroup({ cmd }: PointProps) {
  if (!bridge?.dictate) return null
  return (
    <Group title="صوت" en="Voice">
      <Btn large icon={<Icon name="microphone" />} label="إملاء" shortcut="Win+H" onClick={cmd.dictate} />
    </Group>
  )
}

/**
 * The popover's close is handed to the menu, which thus has the say on when to shut. The value is
 * read from cmd and written back through it; nothing is held here.
 */
export function SensitivityGroup({ cmd }: PointProps) {
  return (
    <Group title="الحساسية">
      <Popover large icon={<Icon name="shield-check" />} label="الحساسية">
        {close => <SensitivityMenu value={cmd.sensitivity} onChange={cmd.setSensitivity} close={close} />}
      </Popover>
    </Group>
  )
}
