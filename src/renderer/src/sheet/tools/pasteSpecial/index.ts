// Paste Special: the command, the key and the menu entry that open its dialog.

import { commandGroup, type KeyBinding, type MenuEntry } from '../../commands'
import { PASTE_DIALOG } from './PasteSpecialDialog'

export { PASTE_DIALOG }

interface PasteSpecialCommands {
  pasteSpecial(): void
}

/**
 * Merges the command into the shared type, which is what lets `ctl.cmd.editing.pasteSpecial` below
 * pass the type check.
 */
declare module '../../commands/contract' {
  interface EditingCommands extends PasteSpecialCommands {}
}

export const PASTE_SPECIAL = commandGroup<PasteSpecialCommands>(
  {
    pasteSpecial: {
      needs: 'cells',
      commits: true,
      // Without copied cells there is nothing to choose from, so a message takes the dialog's
      // place.
      run(ctl) {
        if (ctl.clip) ctl.show(PASTE_DIALOG)
        else void ctl.dialogs.info('لصق خاص', 'انسخ خلايا من هذا المصنف أولًا.')
      },
    },
  },
  'editing',
)

/**
 * Goes through the command, as the menu entry does, so `needs` and `commits` are stated once for
 * both.
 */
export const PASTE_SPECIAL_KEY: KeyBinding = {
  keys: ['Ctrl+Alt+V'],
  run: ctl => ctl.cmd.editing.pasteSpecial(),
}

export const pasteSpecialEntry: MenuEntry = ({ cmd }) => [
  { label: 'لصق خاص…', shortcut: 'Ctrl+Alt+V', run: cmd.editing.pasteSpecial },
]
