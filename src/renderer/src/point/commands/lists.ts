// What a tool can add to the editor. The entries themselves stand in workspace/lists.ts.

import type { ComponentType } from 'react'
import type { IconName } from '../../ui'
import type { WrittenFile } from '../../ui/documentFile'
import type { SlideElement } from '../model'
import type { Point } from '../stage/gestures'
import type { PointCommands, PointProps } from './contract'
import type { Controller } from './controller'
import type { KeyEntry } from './keys'
import type { ViewId } from './state'

export type Part<More = unknown> = ComponentType<PointProps & More>

export type PaneProps = PointProps & { onClose: () => void }

export interface SliceEvents {
  onSlideChange?(): void
  /** Asks the person where leaving would throw work away. False: the editor stays. */
  mayLeave?(): Promise<boolean>
  /** Puts into the deck what is still on its way there. The editor stays until it has. */
  beforeLeaving?(): Promise<void>
  onClose?(): void
}

/** Makes the state of one tool, once for each editor. After changing it, a tool calls `controller.redraw()`. */
export type Slice<State extends object = object> = (controller: Controller) => State & SliceEvents

export interface RibbonTab {
  label: string // Arabic; it is the tab's id too
  en?: string
  /** Makes the tab a contextual one. */
  shown?: (cmd: PointCommands) => boolean
  groups: readonly Part[]
}

/** Places inside bars, groups and menus that take the controls of other tools. */
export type SlotName =
  | 'titleBar'
  | 'aboveCanvas'
  | 'file.output' // between Save a Copy and Share
  | 'home.editing' // first in the group
  | 'home.select' // after Select All
  | 'arrange' // at the end of the menu
  | 'record.export' // the Record tab's Export group
  | 'view.views' // after the listed views
  | 'view.show' // under Notes

/** `close` is given inside a menu. */
export type SlotPart = Part<{ close?: () => void }>

export interface ViewEntry {
  id: ViewId
  label: string
  icon: IconName
  /** Master views stand in a group of their own, and the ribbon turns to the tab of their label. */
  master?: boolean
  inStatusBar?: boolean
  /** What fills the body, from its start side. */
  parts: readonly Part[]
}

/** One dialog of each family can be open. */
export type DialogFamily = 'insert' | 'view' | 'review' | 'show' | 'question'

/** Opened with `controller.openDialog`. It applies its own result. */
export interface DialogEntry<Data = void> {
  family: DialogFamily
  Dialog: Part<{ data: Data; onClose: () => void }>
}

/** Drawn over the slide in stage units. It takes the pointer only where its style says so. */
export type StageLayer = Part<{
  scale: number
  stagePoint: (event: { clientX: number; clientY: number }) => Point
}>

/** Shown in place of the editing stage, such as a preview. */
export interface StandIn {
  shown: (controller: Controller) => boolean
  View: Part<{ width: number }>
}

/** While it is armed nothing opens on a double click, and Escape puts it down. */
export interface ArmedTool {
  isArmed: (controller: Controller) => boolean
  disarm: (controller: Controller) => void
  /** Its layer takes the pointer over the whole slide. */
  covers?: boolean
  /** Takes the next press on an element, which is selected afterwards. */
  press?: (controller: Controller, el: SlideElement) => void
}

/** What a double click, F2 or Enter does with an element. The first that opens it is used. */
export interface ElementOpener {
  opens: (el: SlideElement) => boolean
  open: (controller: Controller, el: SlideElement) => void
}

export interface SaveFormat {
  extension: string
  name: string
  write: (controller: Controller, path: string, title: string) => Promise<WrittenFile>
}

export interface Lists {
  commands: (controller: Controller) => PointCommands
  /** Made when the editor opens; others when they are first asked for. */
  slices: readonly Slice[]
  tabs: readonly RibbonTab[]
  stripEnd: readonly Part[]
  slots: Partial<Record<SlotName, readonly SlotPart[]>>
  /** Enter in the title bar's search box, which is shown only with it. */
  search?: (controller: Controller, text: string) => void
  views: readonly ViewEntry[]
  statusItems: readonly Part[]
  panes: Readonly<Record<string, Part<{ onClose: () => void }>>>
  /** Always mounted, over the whole screen. */
  overlays: readonly Part[]
  layersUnderFrames: readonly StageLayer[]
  layersOverFrames: readonly StageLayer[]
  standIns: readonly StandIn[]
  armedTools: readonly ArmedTool[]
  openers: readonly ElementOpener[]
  canvasKeys: readonly KeyEntry[]
  slideListKeys: readonly KeyEntry[]
  windowKeys: readonly KeyEntry[]
  /** The first is offered first, and written under a name that ends in none of them. */
  saveFormats: readonly SaveFormat[]
}
