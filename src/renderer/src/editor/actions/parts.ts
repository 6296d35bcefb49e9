// The shapes of what joins the editing screen: tabs, panes, dialogs, views and status-bar items.

import type { ComponentType } from 'react'
import type { IconName } from '../../ui'
import type { EditorContext, ViewMode } from './types'

export interface RibbonTab {
  label: string // Arabic, unique: macros and help find the tab by it
  en?: string
  Panel: ComponentType<EditorContext>
  /** Stays usable while the document is only read. */
  whileViewing?: boolean
  /** A contextual tab, there only while this holds. It is asked for each state of the document: keep it quick. */
  shown?: (context: EditorContext) => boolean
  /** A contextual tab that is chosen when it comes. */
  selects?: boolean
  /** The tab to go to when this one is no longer shown. */
  after?: string
}

export interface PaneProps extends EditorContext {
  onClose: () => void
}
export type SidePane = ComponentType<PaneProps>
export type ScreenDialog = ComponentType<PaneProps>

export interface ScreenView {
  mode: ViewMode
  /** With one, the view has a button in the status bar. */
  icon?: IconName
  /** Only read while it is on. */
  readOnly?: boolean
}

export interface StatusItem {
  name: string
  Item: ComponentType<EditorContext>
  end?: boolean // stands at the far end of the bar
}
