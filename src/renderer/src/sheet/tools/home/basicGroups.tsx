// The small groups of the Home tab: Clipboard, Styles and Sensitivity.

import { Btn, CommandMenu, Group, Icon, Popover, SensitivityMenu, Split } from '../../../ui'
import { useCommands, useWatch } from '../../commands'
import { ConditionalMenu } from '../conditional'
import { CellStylesMenu } from '../styles'

/**
 * Draws three small ribbon groups, each taking its commands from `useCommands` and keeping no
 * state of its own. What can change from outside, the format painter and the sensitivity, is read
 * through `useWatch`, so the buttons follow the controller and not their own clicks. The menus
 * hand their `close` function on to what they contain.
 */
const PASTE_MODES = [
  ['all', 'لصق'],
  ['values', 'القيم فقط'],
  ['formulas', 'الصيغ فقط'],
  ['formats', 'التنسيق فقط'],
  ['transpose', 'تبديل الصفوف والأعمدة'],
] as const

export function ClipboardGroup() {
  const cmd = useCommands()
  // Watched so that the button looks pressed for as long as the painter is on, whatever turned it
  // off.
  const painter = useWatch(ctl => ctl.cmd.painter)
  // The first row does the same as the large button, `paste('all')`. Paste Special stands apart
  // from the modes because it goes through `cmd.editing`.
  const rows = [
    ...PASTE_MODES.map(([mode, label]) => ({ label, run: () => cmd.paste(mode) })),
    { label: 'لصق خاص…', run: () => cmd.editing.pasteSpecial() },
  ]
  return (
    <Group title="الحافظة">
      <Split
        label="لصق"
        button={
          <Btn
            icon={<Icon name="paste" />}
            label="لصق"
            shortcut="Ctrl+V"
            large
            onClick={() => cmd.paste('all')}
          />
        }
      >
        {close => <CommandMenu rows={rows} close={close} />}
      </Split>
      <div className="rb-col">
        <Btn icon={<Icon name="cut" />} label="قص" shortcut="Ctrl+X" showLabel onClick={() => cmd.cut()} />
        <Btn icon={<Icon name="copy" />} label="نسخ" shortcut="Ctrl+C" showLabel onClick={() => cmd.copy()} />
        <Btn
          icon={<Icon name="painter" />}
          label="نسخ التنسيق"
          showLabel
          isTool
          active={painter}
          onClick={() => cmd.togglePainter()}
        />
      </div>
    </Group>
  )
}

export function StylesGroup() {
  // Needed for the table button alone: the two menus around it are given no props.
  const cmd = useCommands()
  return (
    <Group title="الأنماط">
      <ConditionalMenu />
      <Btn
        icon={<Icon name="table" />}
        label="تنسيق كجدول"
        large
        onClick={() => cmd.styles.formatAsTable()}
      />
      <CellStylesMenu />
    </Group>
  )
}

export function SensitivityGroup() {
  const cmd = useCommands()
  // The menu gets the value and the setter separately. `cmd.setSensitivity` is handed over
  // detached from `cmd`, so it must work without `this`.
  const value = useWatch(ctl => ctl.cmd.sensitivity)
  return (
    <Group title="الحساسية">
      <Popover icon={<Icon name="shield-check" />} label="الحساسية" large>
        {close => <SensitivityMenu value={value} onChange={cmd.setSensitivity} close={close} />}
      </Popover>
    </Group>
  )
}
