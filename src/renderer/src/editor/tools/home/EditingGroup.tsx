// Finding, replacing and selecting.

import { ChoiceMenu, CommandMenu, Group, Icon, Popover, Split } from '../../../ui'
import { type Command, type EditorContext, runCommand } from '../../actions'
import { CommandBtn } from '../../actions/CommandBtn'
import { SCREEN_COMMANDS } from '../../actions/screenCommands'
import { TEXT_COMMANDS } from '../formatting/commands'
import { GO_TO } from '../navigation/goToItem'

/**
 * Draws the group that finds, replaces and selects. The commands come from shared tables, apart
 * from the one here that shows the selection pane, and both menus end in runCommand with the same
 * context. The selecting menu deals in command ids, so a pick is traced back to its command
 * through SELECTING.
 */
const SELECTION_PANE: Command = {
  id: 'selectionPane',
  label: 'جزء التحديد…',
  run: ({ actions }) => actions.showPanel('selection'),
}

const SELECTING: readonly Command[] = [TEXT_COMMANDS.selectAll, TEXT_COMMANDS.selectParagraph, SELECTION_PANE]
const SELECT_CHOICES = SELECTING.map(({ id, label }) => ({ value: id, label }))

export function EditingGroup(context: EditorContext) {
  // The find button runs its command directly; the menu beside it offers the same command again,
  // followed by GO_TO.
  const finding = [SCREEN_COMMANDS.find, GO_TO].map(command => ({
    label: command.label,
    run: () => runCommand(command, context),
  }))
  return (
    <Group title="تحرير">
      <div className="rb-col">
        <Split
          label="البحث"
          button={<CommandBtn command={SCREEN_COMMANDS.find} context={context} showLabel />}
        >
          {close => <CommandMenu rows={finding} close={close} />}
        </Split>
        <CommandBtn command={SCREEN_COMMANDS.replace} context={context} showLabel />
        <Popover icon={<Icon name="select" />} label="تحديد" showLabel>
          {close => (
            <ChoiceMenu
              options={SELECT_CHOICES}
              onPick={picked => {
                // SELECT_CHOICES is derived from SELECTING, so each id offered is found here.
                const command = SELECTING.find(({ id }) => id === picked)
                if (command) runCommand(command, context)
                close()
              }}
            />
          )}
        </Popover>
      </div>
    </Group>
  )
}
