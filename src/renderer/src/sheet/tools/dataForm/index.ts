// The data form, and the command that opens it.

import './dataForm.css'

import { commandGroup, listRange, type SheetController } from '../../commands'
import { DATA_FORM_DIALOG } from './DataFormDialog'

/**
 * Makes the `form` command, which shows the data form over the range that `listRange` finds, and
 * declares it among the insert commands for the type checker.
 */
export { DATA_FORM_DIALOG }

interface FormCommands {
  form(): void
}

declare module '../../commands/contract' {
  interface InsertCommands extends FormCommands {}
}

function form(ctl: SheetController): void {
  ctl.show(DATA_FORM_DIALOG, { range: listRange(ctl) })
}

export const DATA_FORM = commandGroup<FormCommands>(
  { form: { needs: 'objects', commits: true, run: form } },
  'ins',
)
