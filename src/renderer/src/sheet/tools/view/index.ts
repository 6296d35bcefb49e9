// The View tab: what is shown, the zoom, and the windows.

import { commandGroup } from '../../commands'
import { zoomDialog } from './zoomDialog'
import './view.css'

export { FOCUS_CELL, focusBands } from './focusCell'
export { ShowGroup, ZoomGroup } from './ShowGroup'
export { WindowGroup } from './WindowGroup'
export { leadPartner, WINDOWS, watchWindows } from './windows'

interface ShowCommands {
  readonly typeIcons: boolean
  toggleTypeIcons(): void
  zoomDialog(): void
}

declare module '../../commands/contract' {
  interface ViewCommands extends ShowCommands {}
}

export const SHOW = commandGroup<ShowCommands>(
  {
    typeIcons: { read: ({ sheet }) => sheet.field('typeIcons') !== false },
    toggleTypeIcons: {
      needs: 'cells',
      run: ({ cmd }) => cmd.setSheet({ typeIcons: cmd.view.typeIcons ? false : null }),
    },
    zoomDialog: { needs: 'cells', commits: true, run: ctl => void zoomDialog(ctl) },
  },
  'view',
)
