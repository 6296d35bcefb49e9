// Where macros are reached: the View tab's group, and the status bar's button while a recording runs.

import { tr } from '../../../i18n'
import { Btn, CommandMenu, Group, Icon, type MenuRow, Split, stop } from '../../../ui'
import { type SheetCommands, useCommands, useWatch } from '../../commands'

/**
 * Draws the two places from which macros are controlled, a split button with a menu and a button
 * that ends a recording. Both read the state of the view commands and call them, and keep none of
 * their own.
 */
const TITLE = 'وحدات الماكرو'

/**
 * One command both starts and stops a recording, so only the label changes. The choice of relative
 * references is locked while a recording runs.
 */
const rowsOf = (view: SheetCommands['view']): MenuRow[] => [
  { label: 'عرض وحدات الماكرو', run: () => view.macros() },
  { label: view.recording ? 'إيقاف التسجيل' : 'تسجيل ماكرو…', run: () => view.record() },
  {
    label: 'استخدام المراجع النسبية',
    checked: view.relative,
    disabled: view.recording,
    run: () => view.toggleRelative(),
  },
]

export function MacrosGroup() {
  const { view } = useCommands()
  return (
    <Group title={TITLE}>
      <Split
        label={TITLE}
        button={<Btn icon={<Icon name="macro" />} label={TITLE} large onClick={() => view.macros()} />}
      >
        {close => <CommandMenu rows={rowsOf(view)} close={close} />}
      </Split>
    </Group>
  )
}

export function StopRecording() {
  const { view } = useCommands()
  // Watched, so the button appears and goes with the recording.
  if (!useWatch(() => view.recording)) return null
  return (
    <button type="button" className="stop-recording" onMouseDown={stop} onClick={() => view.record()}>
      <span aria-hidden="true">■</span> {tr('إيقاف التسجيل')}
    </button>
  )
}
