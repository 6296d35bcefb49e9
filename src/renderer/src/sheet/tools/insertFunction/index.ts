// Insert Function: the command that opens its dialog.

import { commandGroup } from '../../commands'
import { FUNCTION_DIALOG } from './InsertFunctionDialog'

/**
 * Registers the command that shows the function dialog, and exports the dialog too, so that other
 * modules can take both from here.
 */
export { FUNCTION_DIALOG }

interface FunctionCommands {
  openFunctionDialog(): void
}

declare module '../../commands/contract' {
  interface SheetCommands extends FunctionCommands {}
}

export const INSERT_FUNCTION = commandGroup<FunctionCommands>({
  openFunctionDialog: { needs: 'cells', run: ctl => ctl.show(FUNCTION_DIALOG) },
})
