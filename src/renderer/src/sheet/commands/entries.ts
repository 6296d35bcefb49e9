// What a tool hands to `workspace/lists.ts`. Components find the screen with `useController` and `useWatch`.

import type { ComponentType, ReactNode } from 'react'
import type { IconName } from '../../ui'
import type { OpenedBook } from '../files'
import type { GridGeometry, GridProps } from '../grid/props'
import type { CellRange, SheetMacroStep, SheetObject } from '../model/records'
import type { Sheet } from '../model/workbook'
import type { SheetController } from './controller'
import type { CommandGroup } from './gate'

export type Modifier = 'Ctrl' | 'Alt' | 'Shift'

/** A key of the grid. The first binding that matches acts. */
export interface KeyBinding {
  /** As `chordsOf` names them, such as "Ctrl+Shift+L"; a function for keys that the workbook defines. */
  keys: readonly string[] | ((ctl: SheetController) => readonly string[])
  /** Modifiers that make no difference. */
  ignores?: readonly Modifier[]
  when?: (ctl: SheetController) => boolean
  run: (ctl: SheetController, event: KeyboardEvent, chord: string) => void
}

export type MenuPlace = 'cell' | 'row' | 'col'

export interface SheetMenuCommand {
  label: string
  /** English, where the Arabic word has another meaning in the interface table. */
  en?: string
  /** The label is the user's own words. */
  own?: boolean
  shortcut?: string
  /** A swatch before the label. */
  color?: string
  disabled?: boolean
  run: () => void
}
export type SheetMenuItem = SheetMenuCommand | 'separator'

/** Lines of the grid's context menu: none for a place that it has nothing to offer in. */
export type MenuEntry = (ctl: SheetController, place: MenuPlace) => readonly SheetMenuItem[]

/** Keys of `__gridmont`. */
export type BridgeKeys = Record<string, (ctl: SheetController, ...args: any[]) => unknown>

export interface RibbonTab {
  label: string
  en?: string
  /** Each draws one `Group`, or several. */
  groups: readonly ComponentType[]
  /** A contextual tab: offered while this holds. */
  when?: (ctl: SheetController) => boolean
  /** The button's words, where they are not the label. */
  text?: (ctl: SheetController) => string
}

export interface QuickTool {
  label: string
  tip: string
  icon: IconName
  disabled?: (ctl: SheetController) => boolean
  run: (ctl: SheetController) => void
}

export interface HostedProps<Args> {
  args: Args
  /** Empties the slot and gives the keyboard back to the grid. */
  onClose: () => void
}

/**
 * A dialog or a pane, opened by `ctl.show(it, args)`. A slot holds one at a time. It applies its own result, through a
 * command or `ctl.apply`: protection is tested again then.
 */
export interface Hosted<Args = void> {
  slot: string
  View: ComponentType<HostedProps<Args>>
}

/** Stands beside the grid, which gets narrower: no cell and no scroll bar is covered. One at a time, or none is left. */
export interface SidePane<Args = void> extends Hosted<Args> {
  slot: 'side'
}

/** Stands over the main pane and is drawn again with it, at every scroll too. */
export type GridLayer = (props: { geo: GridGeometry }) => ReactNode

export interface ObjectBodyProps {
  id: string
  /** With the size of a resize that is under way. */
  object: SheetObject
}

/** The inside of a kind of floating object that is a control, not a picture. It is moved by a grip above it. */
export interface ObjectControl {
  kind: SheetObject['kind']
  /** Fills a box of the object's size at 100 %, which the layer zooms. */
  View: ComponentType<ObjectBodyProps>
}

/** A view other than the normal one, shown while `ctl.state.viewMode` names it. */
export interface SheetViewMode {
  mode: string
  /** Covers the panes; edits then stand in the formula bar. */
  Cover?: ComponentType
}

/**
 * Asked at every change of the screen: lists and records must stay the same objects while nothing changes. Callbacks
 * are taken once.
 */
export type GridAddition = (ctl: SheetController) => Partial<GridProps>

export interface WorkbookReader {
  /** In the open dialog. */
  name: string
  extensions: readonly string[]
  read: (bytes: Uint8Array, extension: string) => Promise<OpenedBook>
}

export interface WorkbookWriter {
  /** In the save dialog. */
  name: string
  /** The first one is offered. */
  extensions: readonly string[]
  /** Also serves paths whose extension no writer names. */
  fallback?: boolean
  /** False when it has told the user why it will not write this workbook. */
  accepts?: (ctl: SheetController) => Promise<boolean>
  /**
   * `lost` takes the Arabic names of what the file lacks. `held` is the sheet that a file of one sheet holds so far: empty
   * for the one that it was opened with, undefined where it holds none.
   */
  write: (
    ctl: SheetController,
    path: string,
    lost: Set<string>,
    held?: string,
  ) => WrittenWorkbook | Promise<WrittenWorkbook>
}

/** The file's bytes, or null when the host has written it; or a file with what was in it before. */
export type WrittenWorkbook = Uint8Array | null | RewrittenFile

export interface RewrittenFile {
  bytes: Uint8Array
  /** It is the file that was opened, with what was changed since. */
  isOriginal?: boolean
  /** Arabic names of what it had, and a change took from it. */
  gone: readonly string[]
  /** The one sheet that it holds. */
  part?: string
}

export interface TypedEntry {
  sheet: Sheet
  r: number
  c: number
  text: string
}

/** Null lets the entry through at once; otherwise the edit stays open until the user has answered. */
export type CommitCheck = (
  ctl: SheetController,
  entry: TypedEntry,
) => Promise<'accept' | 'retry' | 'drop'> | null

/** Runs when the workbook is on screen; what it returns runs when the screen goes. */
export type OpenListener = (ctl: SheetController) => (() => void) | undefined

export interface SheetLists {
  commands: readonly CommandGroup[]
  keys: readonly KeyBinding[]
  menu: readonly MenuEntry[]
  bridge: readonly BridgeKeys[]
  tabs: readonly RibbonTab[]
  /** At the end of the ribbon's strip of tabs. */
  stripEnd: readonly ComponentType[]
  quickTools: readonly QuickTool[]
  statusStart: readonly ComponentType[]
  statusEnd: readonly ComponentType[]
  dialogs: readonly Hosted<any>[]
  panes: readonly SidePane<any>[]
  /** Always drawn, after everything else. */
  fixtures: readonly ComponentType[]
  layers: readonly GridLayer[]
  objectControls: readonly ObjectControl[]
  views: readonly SheetViewMode[]
  gridProps: readonly GridAddition[]
  readers: readonly WorkbookReader[]
  writers: readonly WorkbookWriter[]
  commitChecks: readonly CommitCheck[]
  onOpen: readonly OpenListener[]
  onStep: readonly ((ctl: SheetController, step: SheetMacroStep, range: CellRange) => void)[]
  /** Cells were selected, or another sheet is shown. */
  onSelect: readonly ((ctl: SheetController) => void)[]
  /** The main pane was scrolled: 0 at its top, 1 at its end. */
  onScroll: readonly ((ctl: SheetController, ratio: number) => void)[]
}
