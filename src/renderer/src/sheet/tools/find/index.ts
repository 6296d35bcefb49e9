// Find and Replace: the commands and keys that open its panel.

import { commandGroup, type KeyBinding } from '../../commands'
import { FIND_DIALOG } from './FindDialog'

export { FIND_DIALOG }

interface FindCommands {
  find(): void
  replace(): void
}

declare module '../../commands/contract' {
  interface SheetCommands extends FindCommands {}
}

export const FIND = commandGroup<FindCommands>({
  find: { needs: 'cells', commits: true, run: ctl => ctl.show(FIND_DIALOG, 'find') },
  replace: { needs: 'cells', commits: true, run: ctl => ctl.show(FIND_DIALOG, 'replace') },
})

export const FIND_KEYS: readonly KeyBinding[] = [
  { keys: ['Ctrl+F'], run: ctl => ctl.cmd.find() },
  { keys: ['Ctrl+H'], run: ctl => ctl.cmd.replace() },
]
