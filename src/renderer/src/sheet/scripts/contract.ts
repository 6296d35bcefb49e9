// What the screen hands to a run of a script, and what it gets back.

import type { Calc } from '../calc'
import type { ProtectAction } from '../model/protection'
import type { CellPosition, CellRange, CellStyle } from '../model/records'
import type { Sheet, Workbook } from '../model/workbook'

export interface ScriptContext {
  book: Workbook
  calc: Calc
  /** The workbook may be closed while the script tools load. */
  isOpen(): boolean
  title(): string
  sheetId(): string
  selection(): { range: CellRange; active: CellPosition }
  /** These two are called once the run's transaction has ended. */
  activate(sheetId: string): void
  select(sheetId: string, range: CellRange): void
  /** The test that the ribbon's commands pass. */
  permits(need: ProtectAction | 'structure', sheet?: Sheet): boolean
  /** The width in px of a text in a cell of that style. */
  measure(text: string, style: CellStyle | undefined): number
}

export type ScriptOutcome = { ok: true; result?: unknown } | { ok: false; error: string }

export type ScriptResult = ScriptOutcome & { logs: string[]; ms: number }
