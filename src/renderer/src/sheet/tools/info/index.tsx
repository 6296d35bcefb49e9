// File > Info: its command, its button and its page.

import { Btn, Group, Icon } from '../../../ui'
import { commandGroup, type Hosted, useCommands } from '../../commands'
import { SheetInfo } from './SheetInfo'

export { tellLeaving, tellRestores } from './restoring'

/**
 * Connects the Info page to the command system. The `info` command shows `INFO_PAGE`, which pairs
 * the slot with the component, and the ribbon button merely calls that command. The module
 * declaration is what makes `cmd.info` known to the type checker.
 */
interface InfoCommands {
  info(): void
}
declare module '../../commands/contract' {
  interface SheetCommands extends InfoCommands {}
}

export const INFO_PAGE: Hosted = { slot: 'info', View: SheetInfo }

export const INFO = commandGroup<InfoCommands>({
  info: { needs: 'cells', commits: true, run: ctl => ctl.show(INFO_PAGE) },
})

export function InfoGroup() {
  const cmd = useCommands()
  return (
    <Group title="معلومات">
      <Btn icon={<Icon name="info" />} label="معلومات" large onClick={() => cmd.info()} />
    </Group>
  )
}
