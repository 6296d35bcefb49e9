// Cutting, copying and pasting, and copying a look from one text to another.

import type { Editor } from '@tiptap/core'
import { Btn, ChoiceMenu, Group, Icon, Split } from '../../../ui'
import type { EditorContext } from '../../actions'
import { CommandBtn } from '../../actions/CommandBtn'
import { copy, cut, PASTE_KINDS, paste } from '../../input/clipboard'
import { TEXT_COMMANDS } from '../formatting/commands'

/**
 * Draws the clipboard group: a large paste button with a menu of paste kinds, and cut, copy and
 * the format painter beside it. The helper `button` passes the editor to a clipboard function and
 * drops the click event, so the action gets the editor alone.
 */
export function ClipboardGroup(context: EditorContext) {
  const { editor } = context
  const button = (action: (editor: Editor) => void) => () => action(editor)
  return (
    <Group title="الحافظة" onMore={() => context.actions.showPanel('clipboard')}>
      <Split
        label="اللصق"
        button={
          <Btn large icon={<Icon name="paste" />} label="لصق" shortcut="Ctrl+V" onClick={button(paste)} />
        }
      >
        {close => (
          <ChoiceMenu
            options={PASTE_KINDS}
            onPick={kind => {
              // The menu closes before the kind runs. The kind is looked up by its value, and one
              // that isn't found does nothing.
              close()
              PASTE_KINDS.find(({ value }) => value === kind)?.run(editor)
            }}
          />
        )}
      </Split>
      <div className="rb-col">
        <Btn icon={<Icon name="cut" />} label="قص" shortcut="Ctrl+X" onClick={button(cut)} />
        <Btn icon={<Icon name="copy" />} label="نسخ" shortcut="Ctrl+C" onClick={button(copy)} />
        <CommandBtn command={TEXT_COMMANDS.formatPainter} context={context} isTool />
      </div>
    </Group>
  )
}
