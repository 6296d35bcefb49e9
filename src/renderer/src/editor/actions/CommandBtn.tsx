// A ribbon button that runs a command and shows its state.

import { Btn, Icon } from '../../ui'
import { type Command, type EditorContext, isAllowed, runCommand, useFollow } from './index'

interface CommandBtnProps {
  command: Command
  context: EditorContext
  large?: boolean
  showLabel?: boolean
  isTool?: boolean
  /** Keys that the browser answers itself, such as "Ctrl+V". */
  shortcut?: string
}

export function CommandBtn({ command, context, large, showLabel, isTool, shortcut }: CommandBtnProps) {
  const { label, en, icon, keys } = command
  const { allowed, active } = useFollow(
    context.editor,
    () => ({ allowed: isAllowed(command, context), active: command.active?.(context) }),
    [command, context.actions],
  )
  return (
    <Btn
      icon={icon && <Icon name={icon} />}
      label={label}
      en={en}
      large={large}
      showLabel={showLabel}
      isTool={isTool}
      shortcut={shortcut ?? keys?.[0]}
      active={active}
      disabled={!allowed}
      onClick={() => runCommand(command, context)}
    />
  )
}
