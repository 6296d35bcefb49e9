// What stands in the editing screen. A new tab, pane, dialog, view, status-bar item or set of commands is a line here.
// Only the screen, the ribbon and the menus import this file; what is listed imports `./index`.

import type { Command } from '../actions/command'
import type { RibbonTab, ScreenDialog, ScreenView, SidePane, StatusItem } from '../actions/parts'
import type { DialogName, PaneName, ViewMode } from '../actions/types'
import { designTab } from '../tools/design/DesignTab'
import { fileTab } from '../tools/file/FileTab'
import { FORMAT_COMMANDS } from '../tools/formatting/commands'
import { FontDialog } from '../tools/formatting/FontDialog'
import { ParagraphDialog } from '../tools/formatting/ParagraphDialog'
import { homeTab } from '../tools/home/HomeTab'
import { INSERT_COMMANDS } from '../tools/insert/commands'
import { insertTab } from '../tools/insert/InsertTab'
import { formatTab } from '../tools/objectFormat/FormatTab'
import { layoutTab } from '../tools/pageLayout/LayoutTab'
import { StylesPane } from '../tools/styles/StylesPane'
import { tableDesignTab } from '../tools/table/TableDesignTab'
import { tableLayoutTab } from '../tools/table/TableLayoutTab'

/** Commands with keys answer them; all of them can be recorded and replayed. */
export const COMMANDS: readonly Command[] = [...FORMAT_COMMANDS, ...Object.values(INSERT_COMMANDS)]

/** In the order of the strip; the contextual ones last. */
export const TABS: readonly RibbonTab[] = [
  fileTab,
  homeTab,
  insertTab,
  designTab,
  layoutTab,
  tableDesignTab,
  tableLayoutTab,
  formatTab,
]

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
