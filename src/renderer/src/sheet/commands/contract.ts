// SheetCommands: the one object through which ribbon, keys, menus, macros and scripts read the screen and act on it.
// Values are worked out when they are read; every operation has passed the gate.
//
// It is the sum of the groups that `workspace/lists.ts` names. A tool adds its own members beside their code:
//
//   interface PinCommands { readonly pinned: boolean; pin(): void }
//   declare module '../../commands/contract' { interface ViewCommands extends PinCommands {} }
//   export const PINS = commandGroup<PinCommands>({ pinned: { read: … }, pin: { needs: 'objects', run: … } }, 'view')

import type { SensitivityValue } from '../../lib/sensitivity'
import type { Calc } from '../calc'
import type { SheetSelection } from '../grid/props'
import type { PasteMode } from '../model/clipboard'
import type { SortKey } from '../model/lists/sorting'
import type { CellRange, CellStyle, CellValue, SheetFields, TableDef } from '../model/records'
import type { Axis } from '../model/shift'
import type { Sheet, Workbook } from '../model/workbook'

/** Fields given as nothing, false or an empty text are removed. */
export type StyleChange = Partial<CellStyle> | ((style: CellStyle) => CellStyle)
export type ClearKind = 'all' | 'contents' | 'formats' | 'notes' | 'links'
export type InsertKind = Axis | 'cellsDown' | 'cellsRight'
export type RemoveKind = Axis | 'cellsUp' | 'cellsLeft'
export type FillDirection = 'down' | 'right' | 'up' | 'left'
export type MergeKind = 'center' | 'across' | 'merge' | 'unmerge'
export type FreezeKind = 'none' | 'row' | 'col' | 'panes'

export interface WorkbookCommands {
  readonly book: Workbook
  readonly sheet: Sheet
  readonly calc: Calc
  readonly sel: SheetSelection
  /** Of the active cell. */
  readonly style: CellStyle
  readonly value: CellValue
  readonly activeTable: TableDef | null
  readonly sensitivity: SensitivityValue | undefined
  readonly canUndo: boolean
  readonly canRedo: boolean
  undo(): void
  redo(): void
  /** Plain fields of the sheet shown; one given as nothing is removed. */
  setSheet(fields: { [F in keyof SheetFields]?: SheetFields[F] | null }): void
  setSensitivity(label?: SensitivityValue | null): void
}

export interface EntryCommands {
  insertFunction(name: string): void
  autoSum(fn?: string): void
  insertDate(): void
  link(): void
  note(): void
  pickFromList(): void
  /** A reference, also to several ranges, a defined name or "__region". False when it names no cells. */
  goToText(text: string): boolean
}

export interface ClipboardCommands {
  copy(): void
  cut(): void
  paste(mode?: PasteMode): void
  /** What the system's clipboard held. */
  pasteData(text: string, html: string, mode?: PasteMode): void
}

export interface FormatCommands {
  readonly painter: boolean
  setStyle(change: StyleChange): void
  merge(kind: MergeKind): void
  togglePainter(): void
  applyPainter(): void
}

export interface CellCommands {
  clear(kind: ClearKind): void
  insert(kind: InsertKind): void
  remove(kind: RemoveKind): void
  fill(direction: FillDirection): void
  /** The fill handle: `to` holds `from` and goes on in one direction. */
  fillRange(from: CellRange, to: CellRange): void
  toggleCheck(r: number, c: number): void
}

export interface SizeCommands {
  askSize(what: Axis): void
  autoFit(what: Axis): void
  resize(what: Axis, indexes: readonly number[], size: number | 'auto'): void
  hide(what: Axis, hidden: boolean): void
}

export interface ListCommands {
  sort(descending: boolean): void
  sortDialog(): void
  /** The list that the sheet's filter is on. */
  sortFiltered(key: SortKey): void
  sortRows(range: CellRange, keys: readonly SortKey[], header: boolean): void
  textToColumns(): void
  removeDuplicates(): void
}

export interface TabCommands {
  addSheet(): void
  startRenaming(id: string): void
  renameSheet(id: string, name: string): void
  deleteSheet(id: string): void
  duplicateSheet(id: string): void
  /** `to` counts hidden sheets too. */
  moveSheet(id: string, to: number): void
  colorSheet(id: string, color: string | null): void
  hideSheet(id: string, hidden: boolean): void
  mirrorSheet(id: string): void
}

export interface DisplayCommands {
  readonly zoom: number
  readonly showFormulas: boolean
  readonly formulaBar: boolean
  setZoom(factor: number): void
  zoomToSelection(): void
  toggleFormulas(): void
  toggleFormulaBar(): void
  freeze(kind: FreezeKind): void
}

export interface FileCommands {
  /** Into the file that was saved to before, else as `saveAs`. */
  save(): void
  saveAs(): void
  open(): void
  newBook(): void
  newWindow(): void
}

export interface SplitCommands {
  readonly split: boolean
  toggleSplit(): void
}

export interface CalculationCommands {
  /** Calculation is manual, and the workbook has changed since the last one. */
  readonly stale: boolean
  calculateNow(): void
  calculateSheet(): void
}

export interface ViewCommands extends SplitCommands {}
// biome-ignore lint/suspicious/noEmptyInterface: its members are declared by the tools
export interface InsertCommands {}
// biome-ignore lint/suspicious/noEmptyInterface: its members are declared by the tools
export interface ReviewCommands {}
export interface FormulasCommands extends CalculationCommands {}

export interface SheetCommands
  extends WorkbookCommands,
    EntryCommands,
    ClipboardCommands,
    FormatCommands,
    CellCommands,
    SizeCommands,
    ListCommands,
    TabCommands,
    DisplayCommands,
    FileCommands {
  readonly ins: InsertCommands
  readonly review: ReviewCommands
  readonly view: ViewCommands
  readonly formulas: FormulasCommands
}
