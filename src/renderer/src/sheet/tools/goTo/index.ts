// Go To and Go To Special: the commands and the key that open them.

import { commandGroup, type KeyBinding } from '../../commands'
import { GO_TO_DIALOG } from './GoToDialog'
import { SPECIAL_DIALOG } from './SpecialDialog'

export { GO_TO_DIALOG, SPECIAL_DIALOG }

interface GoToCommands {
  goTo(): void
  goSpecial(): void
}

/**
 * Two merges: these commands join EditingCommands, to which other tools can add their own, and the
 * sheet's commands get the `editing` member that holds them.
 */
declare module '../../commands/contract' {
  interface EditingCommands extends GoToCommands {}
  interface SheetCommands {
    readonly editing: EditingCommands
  }
}

/**
 * The last argument, 'editing', has to match the member declared above, since callers reach these
 * as `cmd.editing.goTo` and `cmd.editing.goSpecial`.
 */
export const GO_TO = commandGroup<GoToCommands>(
  {
    goTo: { needs: 'cells', commits: true, run: ctl => ctl.show(GO_TO_DIALOG) },
    goSpecial: { needs: 'cells', commits: true, run: ctl => ctl.show(SPECIAL_DIALOG) },
  },
  'editing',
)

/**
 * The keys call the command and don't show the dialog themselves, so `needs` and `commits` of goTo
 * apply to them as they do to the menu row.
 */
export const GO_TO_KEYS: readonly KeyBinding[] = [
  { keys: ['Ctrl+G'], run: ctl => ctl.cmd.editing.goTo() },
  { keys: ['F5'], ignores: ['Ctrl', 'Alt', 'Shift'], run: ctl => ctl.cmd.editing.goTo() },
]
