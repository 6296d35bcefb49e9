// What stands in the editing screen. A new tab, pane, dialog, view, status-bar item or set of commands is a line here.
// Only the screen, the ribbon and the menus import this file; what is listed imports `./index`.

import { FORMAT_COMMANDS } from '../format/commands'
import { FontDialog } from '../format/FontDialog'
import { ParagraphDialog } from '../format/ParagraphDialog'
import { fileTab } from '../ribbon/FileTab'
import { homeTab } from '../ribbon/home/HomeTab'
import { INSERT_COMMANDS } from '../ribbon/insert/commands'
import { insertTab } from '../ribbon/insert/InsertTab'
import { layoutTab } from '../ribbon/LayoutTab'
import { StylesPane } from '../styles/StylesPane'
import type { Command } from './command'
import type { RibbonTab, ScreenDialog, ScreenView, SidePane, StatusItem } from './parts'
import type { DialogName, PaneName, ViewMode } from './types'

/** Commands with keys answer them; all of them can be recorded and replayed. */
export const COMMANDS: readonly Command[] = [...FORMAT_COMMANDS, ...Object.values(INSERT_COMMANDS)]

/** In the order of the strip; the contextual ones last. */
export const TABS: readonly RibbonTab[] = [fileTab, homeTab, insertTab, layoutTab]

export const PANES: Partial<Record<PaneName, SidePane>> = { styles: StylesPane }

export const DIALOGS: Partial<Record<DialogName, ScreenDialog>> = {
  font: FontDialog,
  paragraph: ParagraphDialog,
}

export const VIEWS: Record<ViewMode, ScreenView> = {
  print: { mode: 'print', label: 'تخطيط الطباعة', icon: 'page', paged: true },
  web: { mode: 'web', label: 'تخطيط ويب', icon: 'globe', paged: false },
}

export const STATUS_ITEMS: readonly StatusItem[] = []
