// The data form, and the command that opens it.

import './dataForm.css'

import { commandGroup, regionHere, type SheetController } from '../../commands'
import { dataRows } from '../../model/tables'
import { DATA_FORM_DIALOG } from './DataFormDialog'

export { DATA_FORM_DIALOG }

interface FormCommands {
  form(): void
}

declare module '../../commands/contract' {
  interface InsertCommands extends FormCommands {}
}

function form(ctl: SheetController): void {
  const table = ctl.cmd.activeTable
  const range = table ? { ...table.range, bottom: dataRows(table).bottom } : regionHere(ctl)
  ctl.show(DATA_FORM_DIALOG, { range })
}

export const DATA_FORM = commandGroup<FormCommands>(
  { form: { needs: 'objects', commits: true, run: form } },
  'ins',
)
