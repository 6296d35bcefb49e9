// What stands in the editing screen. A new tab, pane, dialog, view, status-bar item or set of commands is a line here.
// Only the screen, the ribbon and the menus import this file; what is listed imports `./index`.

import type { Command } from './command'
import type { RibbonTab, ScreenDialog, ScreenView, SidePane, StatusItem } from './parts'
import type { DialogName, PaneName, ViewMode } from './types'

/** Commands with keys answer them; all of them can be recorded and replayed. */
export const COMMANDS: readonly Command[] = []

/** In the order of the strip; the contextual ones last. */
export const TABS: readonly RibbonTab[] = []

export const PANES: Partial<Record<PaneName, SidePane>> = {}

export const DIALOGS: Partial<Record<DialogName, ScreenDialog>> = {}

export const VIEWS: Record<ViewMode, ScreenView> = {
  print: { mode: 'print', label: 'تخطيط الطباعة', icon: 'page', paged: true },
  web: { mode: 'web', label: 'تخطيط ويب', icon: 'globe', paged: false },
}

export const STATUS_ITEMS: readonly StatusItem[] = []
