// Format Cells: the command, the key and the menu entry that open its dialog.

import { commandGroup, type KeyBinding, type MenuEntry } from '../../commands'
import { FORMAT_DIALOG, type FormatTab } from './FormatCellsDialog'

export { FONT_SIZES } from './FontTab'
export { PLAIN_SIZE, restyled, type Sides } from './form'
export { FORMAT_DIALOG, type FormatTab }

interface FormatCellsCommands {
  openFormat(tab?: FormatTab): void
}

/**
 * Declaration merging adds the command to the shared interfaces, which is what lets
 * `cmd.styles.openFormat` below pass the type check.
 */
declare module '../../commands/contract' {
  interface StylesCommands extends FormatCellsCommands {}
  interface SheetCommands {
    readonly styles: StylesCommands
  }
}

/**
 * The group's name has to match the `styles` property declared above. `tab` goes on to the dialog
 * as given, and is undefined when the key or the menu entry opens it.
 */
export const FORMAT_CELLS = commandGroup<FormatCellsCommands>(
  { openFormat: { needs: 'cells', commits: true, run: (ctl, tab) => ctl.show(FORMAT_DIALOG, tab) } },
  'styles',
)

export const FORMAT_CELLS_KEY: KeyBinding = { keys: ['Ctrl+1'], run: ctl => ctl.cmd.styles.openFormat() }

export const formatCellsEntry: MenuEntry = ({ cmd }) => [
  { label: 'تنسيق الخلايا…', shortcut: 'Ctrl+1', run: () => cmd.styles.openFormat() },
]
