// The grid's contract: what the screen gives it, what it reports, and the handle by which it is steered.

import type { ReactNode, Ref } from 'react'
import type { Calc } from '../calc'
import type { ShownCell } from '../cellLook'
import type { CellPosition, CellRange, Color } from '../model/records'
import type { Sheet } from '../model/workbook'
import type { Pane } from '../objects/anchors'

export interface SheetSelection {
  active: CellPosition
  /** The corner that stays while the range is extended. */
  anchor: CellPosition
  range: CellRange
  /** Further ranges, selected before the main one. */
  areas?: CellRange[]
}

/** CSS pixels from the grid's top left corner on screen. */
export interface Box {
  x: number
  y: number
  w: number
  h: number
}

export interface ScrollPosition {
  /** From the row header's side, so never negative. */
  x: number
  y: number
}

/** A block that the formula being edited refers to. */
export interface Highlight {
  range: CellRange
  color: Color
}

export interface TraceArrow {
  to: CellPosition
  /** Null for a source on another sheet. */
  from: CellRange | null
  color: Color
}

/** What layers over the grid place themselves by. */
export interface GridGeometry extends Pane {
  /** The cell's own box, not widened to a merged area. */
  box(r: number, c: number): Box
  /** A point of the window in the grid's pixels. */
  pointAt(clientX: number, clientY: number): { x: number; y: number }
  headW: number
  headH: number
  height: number
  /** The grid's size without its scrollbars. */
  client: { w: number; h: number }
}

export interface GridHandle {
  /** Scrolls until the cell, and what follows it up to `end`, is in the part that is not frozen. */
  reveal(r: number, c: number, end?: CellPosition): void
  /** The box of the merged area that holds the cell, else of the cell. */
  cellBox(r: number, c: number): Box
  /** The step of Page Up and Page Down. */
  pageRows(): number
  redraw(): void
  scrollToRatio(ratio: number): void
  scrollPos(): ScrollPosition
  scrollTo(x: number, y: number): void
}

export type GridPlace = 'row' | 'col' | 'cell'

/** What is drawn. */
export interface GridContent {
  sheet: Sheet
  calc: Calc
  /** Raised at every change of the workbook. */
  version: number
  /** Rows that filters hide; another object whenever they change. */
  filtered: ReadonlySet<number>
  sel: SheetSelection
  /** The cell that is being written in. */
  open?: CellPosition | null
  zoom: number
  showFormulas: boolean
  /** The blocks on the clipboard. */
  copied: readonly CellRange[]
  highlights: readonly Highlight[]
  arrows?: readonly TraceArrow[]
  /** The deepest outline levels. */
  outline?: { rows: number; cols: number }
  viewMode?: 'normal' | 'breaks'
  focusColor?: Color | null
  typeIcons?: boolean
}

/** What the pointer asks for. The grid changes nothing itself. */
export interface GridEvents {
  onSelect(selection: SheetSelection, how: 'click' | 'drag' | 'end'): void
  onPoint(range: CellRange, how: 'click' | 'drag' | 'givenUp'): void
  onEdit(): void
  onFill(from: CellRange, to: CellRange): void
  /** `size` in pixels at 100 %. */
  onResize(what: 'rows' | 'cols', indexes: number[], size: number | 'auto'): void
  onContextMenu(clientX: number, clientY: number, where: GridPlace): void
  onFilterButton(col: number, clientX: number, clientY: number): void
  onLink(link: string): void
  onToggleCheck(r: number, c: number): void
  /** `ratio` runs from 0 at the top to 1 at the end of the scroll range. */
  onScrolled?(ratio: number, position: ScrollPosition): void
}

export interface GridProps extends GridContent, GridEvents {
  /** A formula is being edited, and a press picks a reference. */
  pointing: boolean
  /** Numbers that a drawing had no room for. True where a column became wider: then it is drawn again. */
  onCut?(sheet: Sheet, cells: readonly ShownCell[]): boolean
  /** Drawn again at every scroll. */
  overlay?(geometry: GridGeometry): ReactNode
  ref?: Ref<GridHandle>
}
