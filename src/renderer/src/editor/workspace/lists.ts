// What stands in the editing screen. A new tab, pane, dialog, view, status-bar item or set of commands is a line here.
// Only the screen, the ribbon and the menus import this file; what is listed imports `./index`.

import type { Command } from '../actions/command'
import type { RibbonTab, ScreenDialog, ScreenView, SidePane, StatusItem } from '../actions/parts'
import type { DialogName, PaneName, ViewMode } from '../actions/types'
import { ClipboardPane } from '../tools/clipboard/ClipboardPane'
import { designTab } from '../tools/design/DesignTab'
import { developerTab } from '../tools/developer/DeveloperTab'
import { drawTab } from '../tools/draw/DrawTab'
import { fileTab } from '../tools/file/FileTab'
import { FORMAT_COMMANDS } from '../tools/formatting/commands'
import { FontDialog } from '../tools/formatting/FontDialog'
import { ParagraphDialog } from '../tools/formatting/ParagraphDialog'
import { Feedback, HELP_PANES, helpTab, SHOW_HELP } from '../tools/help/HelpTab'
import { homeTab } from '../tools/home/HomeTab'
import { INSERT_COMMANDS } from '../tools/insert/commands'
import { insertTab } from '../tools/insert/InsertTab'
import { MacroList, NewMacro } from '../tools/macros/dialogs'
import { recordingItem } from '../tools/macros/RecordingItem'
import { mailingsTab } from '../tools/mailings/MailingsTab'
import { GO_TO } from '../tools/navigation/goToItem'
import { NavigationPane } from '../tools/navigation/NavigationPane'
import { formatTab } from '../tools/objectFormat/FormatTab'
import { outlineTab } from '../tools/outline/OutlineTab'
import { layoutTab } from '../tools/pageLayout/LayoutTab'
import { CHECK_SPELLING, SHOW_THESAURUS } from '../tools/proofing/commands'
import { referencesTab } from '../tools/references/ReferencesTab'
import { accessibilityItem } from '../tools/review/AccessibilityPane'
import { hiddenChangesItem } from '../tools/review/HiddenChanges'
import { REVIEW_DIALOGS, REVIEW_PANES } from '../tools/review/parts'
import { reviewTab } from '../tools/review/ReviewTab'
import { SelectionPane } from '../tools/selection/SelectionPane'
import { StylesPane } from '../tools/styles/StylesPane'
import { tableDesignTab } from '../tools/table/TableDesignTab'
import { tableLayoutTab } from '../tools/table/TableLayoutTab'
import { immersiveTab } from '../tools/view/ImmersiveTab'
import { PropertiesDialog } from '../tools/view/PropertiesDialog'
import { viewTab } from '../tools/view/ViewTab'
import { ZoomDialog } from '../tools/view/ZoomDialog'

/** Commands with keys answer them; all of them can be recorded and replayed. */
export const COMMANDS: readonly Command[] = [
  ...FORMAT_COMMANDS,
  ...Object.values(INSERT_COMMANDS),
  GO_TO,
  SHOW_HELP,
  CHECK_SPELLING,
  SHOW_THESAURUS,
]

/** In the order of the strip; the contextual ones last. */
export const TABS: readonly RibbonTab[] = [
  fileTab,
  homeTab,
  insertTab,
  drawTab,
  designTab,
  layoutTab,
  referencesTab,
  mailingsTab,
  reviewTab,
  viewTab,
  developerTab,
  helpTab,
  tableDesignTab,
  tableLayoutTab,
  outlineTab,
  immersiveTab,
  formatTab,
]

/**
 * Partial, so a pane name may have no entry here and a lookup can give undefined. The spreads come
 * last: a key that they share with a line above would replace it, and REVIEW_PANES would win over
 * HELP_PANES.
 */
export const PANES: Partial<Record<PaneName, SidePane>> = {
  styles: StylesPane,
  navigation: NavigationPane,
  selection: SelectionPane,
  clipboard: ClipboardPane,
  ...HELP_PANES,
  ...REVIEW_PANES,
}

/**
 * The key is the dialog's name and need not resemble the component: `macros` holds MacroList and
 * `record` holds NewMacro. As with the panes, a name may be absent, and a key repeated in
 * REVIEW_DIALOGS would replace the line above it.
 */
export const DIALOGS: Partial<Record<DialogName, ScreenDialog>> = {
  feedback: Feedback,
  font: FontDialog,
  paragraph: ParagraphDialog,
  zoom: ZoomDialog,
  properties: PropertiesDialog,
  macros: MacroList,
  record: NewMacro,
  ...REVIEW_DIALOGS,
}

/**
 * A full Record, so a new ViewMode without a line here is a type error. `mode` repeats the key
 * because the status bar walks the values alone and compares and sets the view by `mode`; the two
 * must stay the same. An icon also decides whether the status bar has a button for the view, and
 * the order of the lines is the order of those buttons.
 */
export const VIEWS: Record<ViewMode, ScreenView> = {
  print: { mode: 'print', icon: 'page' },
  read: { mode: 'read', icon: 'read-mode', readOnly: true },
  web: { mode: 'web', icon: 'globe' },
  outline: { mode: 'outline' },
  draft: { mode: 'draft' },
}

/**
 * These follow the status bar's own items on whichever side their `end` puts them, in this order.
 * Their names serve as React keys beside the own ones, so a new item must not be called page,
 * words, tracking, views or zoom, nor share a name with another here.
 */
export const STATUS_ITEMS: readonly StatusItem[] = [hiddenChangesItem, accessibilityItem, recordingItem]
