// Finding, replacing and selecting.

import { ChoiceMenu, Group, Icon, Popover } from '../../../ui'
import { type Command, type EditorContext, runCommand } from '../../actions'
import { CommandBtn } from '../../actions/CommandBtn'
import { SCREEN_COMMANDS } from '../../actions/screenCommands'
import { TEXT_COMMANDS } from '../formatting/commands'

const SELECTING: readonly Command[] = [TEXT_COMMANDS.selectAll, TEXT_COMMANDS.selectParagraph]
const SELECT_CHOICES = SELECTING.map(({ id, label }) => ({ value: id, label }))

export function EditingGroup(context: EditorContext) {
  return (
    <Group title="تحرير">
      <div className="rb-col">
        <CommandBtn command={SCREEN_COMMANDS.find} context={context} showLabel />
        <CommandBtn command={SCREEN_COMMANDS.replace} context={context} showLabel />
        <Popover icon={<Icon name="select" />} label="تحديد" showLabel>
          {close => (
            <ChoiceMenu
              options={SELECT_CHOICES}
              onPick={picked => {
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
