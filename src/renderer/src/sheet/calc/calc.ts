// Calc: the formula evaluator of a workbook, which every part of the spreadsheet asks for a cell's value.

import type { ChangeLog } from '../model/changeLog'
import type { Evaluator } from '../model/evaluator'
import { moveFilteredRows } from '../model/lists/filteredRows'
import { type CellPosition, type CellRange, type CellValue, MAX_ROWS } from '../model/records'
import { formatOf } from '../model/text/cellText'
import { onMove } from '../model/together/moves'
import { transactInStages } from '../model/undo/stages'
import type { Sheet, Workbook } from '../model/workbook'
import type { Overrides } from './assumptions'
import { FormulaCell } from './cells'
import { Engine } from './engine'
import { expressionOf, type FormulaNode, fixedExpression, nodeExpression } from './formula'
import { atOwnPlace, definedName, dereference, evaluate, type Place } from './interpreter'
import { type MissedKind, missedKind } from './missedKind'
import { missingNames } from './missingNames'
import { writtenReferences } from './precedents'
import { columnFormatOf } from './resultFormat'
import { ERR, FormulaError, Ref, type Rows, type Scope, scalar, type Value } from './values'

/** Where an expression is worked out. */
export interface EvalPosition {
  sheet: Sheet
  row: number
  col: number
  scope?: Scope | null
}

/** Several values of one formula, and the cells that show them. */
export interface SpillBlock {
  rows: Rows
  range: CellRange
}

/**
 * Follows its workbook: what a change affects is worked out again when it is next asked for. A workbook whose
 * property `calc` is "manual" keeps its results until `clear`. Whoever makes one closes it with the workbook.
 */
export class Calc implements Evaluator {
  readonly book: Workbook
  /** What cells are assumed to hold, by the sheet's id, "!" and the cell's key. */
  readonly overrides: Overrides | null
  private readonly engine: Engine
  private readonly stopMoves: (() => void) | undefined

  constructor(book: Workbook, overrides: Overrides | null = null, engine = new Engine(book)) {
    this.book = book
    this.overrides = overrides
    this.engine = engine
    if (engine.evaluator) return
    engine.evaluator = this
    this.stopMoves = onMove(book.ydoc, (id, move) => {
      const sheet = book.sheet(id)
      if (sheet) moveFilteredRows(sheet, this, move)
    })
  }

  close(): void {
    this.stopMoves?.()
    this.engine.close()
  }

  /** The same workbook, seen with other values in some cells; the workbook itself does not change. */
  withValues(values: Overrides): Calc {
    return new Calc(this.book, new Map([...(this.overrides ?? []), ...values]), this.engine)
  }

  /** Forgets every result. */
  clear(): void {
    this.engine.clear()
  }

  /** One transaction, in which results follow what has been written each time that `checkpoint` is called. */
  transact<T>(change: (checkpoint: () => void) => T): T {
    return transactInStages(this.book.ydoc, this.engine.follow, change)
  }

  /** While `work` runs, formulas end with what `check` throws. All results are forgotten afterwards. */
  interruptible<T>(check: () => void, work: () => T): T {
    this.engine.interrupt = check
    try {
      return work()
    } finally {
      this.engine.interrupt = null
      this.engine.clear()
    }
  }

  /** Forgets one sheet's results. */
  clearSheet(id: string): void {
    this.engine.clearSheet(id)
  }

  private ask<T>(answer: () => T): T {
    return this.engine.ask(this.overrides, answer)
  }

  private placeOf({ sheet, row, col, scope = null }: EvalPosition): Place {
    return { cells: this.engine.cellsOf(sheet), row, col, scope }
  }

  value(sheet: Sheet, r: number, c: number): CellValue {
    // In the midst of a change typed values are already new; formulas follow when it is complete.
    if (this.book.ydoc._transaction && !this.overrides) {
      const cell = sheet.cell(r, c)
      if (cell && !cell.f && cell.v !== undefined) return cell.v
    }
    return this.ask(() => this.engine.valueAt(this.engine.cellsOf(sheet), r, c))
  }

  /** Another log once everything has been forgotten; none under assumptions, which come and go. */
  changes(sheet: Sheet): ChangeLog | null {
    return this.overrides ? null : this.ask(() => this.engine.cellsOf(sheet).log)
  }

  /** A formula's single value as if it stood in that cell; nothing is stored, and nothing is thrown. */
  evalAt(formula: string, sheet: Sheet, r: number, c: number): CellValue {
    return this.ask(() => {
      const place = this.placeOf({ sheet, row: r, col: c })
      return this.guarded(() =>
        dereference(this.engine, evaluate(this.engine, expressionOf(formula, r, c), place)),
      )
    })
  }

  try(formula: string, sheet: Sheet, r: number, c: number): CellValue {
    return this.evalAt(formula, sheet, r, c)
  }

  private guarded(answer: () => CellValue | Rows): CellValue {
    try {
      return scalar(answer())
    } catch (error) {
      if (error instanceof FormulaError) return error
      if (error instanceof Error) return ERR.value
      throw error // the engine's own: it works out what lies too deep, and asks again
    }
  }

  /** One node of a tree that `parseFormula` gave. */
  evaluate(node: FormulaNode, at: EvalPosition): Value {
    return this.ask(() => evaluate(this.engine, nodeExpression(node), this.placeOf(at)))
  }

  /** What a reference holds; a function gives #CALC!. */
  deref(value: Value): CellValue | Rows {
    return this.ask(() => dereference(this.engine, value))
  }

  read(ref: Ref): Rows {
    return this.ask(() => this.engine.rows(ref))
  }

  /** Of a range the cell in the formula's own row or column. */
  intersect(value: Value, at: EvalPosition): CellValue {
    return this.ask(() => atOwnPlace(this.engine, value, this.placeOf(at)))
  }

  /** The value of a defined name as seen from a place; undefined when there is none. */
  named(text: string, at: EvalPosition): Value | undefined {
    return this.ask(() => definedName(this.engine, text, this.placeOf(at)))
  }

  /** A reference text read against a sheet: an address or a table reference. */
  resolve(text: string, here: Sheet): Ref | FormulaError {
    const found = this.resolveRun(text, here)
    return found instanceof Ref && found.more.length ? ERR.ref : found
  }

  /** The same, also for the cells of several sheets, of which the first are named first. */
  resolveRun(text: string, here: Sheet): Ref | FormulaError {
    return this.ask(() => {
      const expr = fixedExpression(`=${text}`)
      if (expr.type === 'value') return expr.value instanceof FormulaError ? expr.value : ERR.name
      if (expr.type === 'name') {
        const found = this.engine.names.structured(text.slice(text.lastIndexOf('!') + 1), here, -1, -1)
        return found ? new Ref(found.sheet, found.range) : ERR.name
      }
      if (expr.type !== 'cell' && expr.type !== 'range') return ERR.name
      const value = evaluate(this.engine, expr, this.placeOf({ sheet: here, row: 0, col: 0 }))
      return value instanceof Ref ? value : ERR.ref
    })
  }

  /** The cells that a typed reference or a defined name stands for, seen from a cell; null when it names none. */
  block(typed: string, here: Sheet, { r, c }: CellPosition = { r: 0, c: 0 }): Ref | null {
    const text = typed.trim().replace(/^=/, '')
    if (!text) return null
    const direct = this.resolve(text, here)
    const found = direct instanceof Ref ? direct : this.named(text, { sheet: here, row: r, col: c })
    return found instanceof Ref ? found : null
  }

  /** The cells that a formula comes to in that cell; null for any other result. */
  referred(formula: string, sheet: Sheet, r: number, c: number): Ref | null {
    let found: Value = null
    this.ask(() =>
      this.guarded(() => {
        found = evaluate(this.engine, expressionOf(formula, r, c), this.placeOf({ sheet, row: r, col: c }))
        return null
      }),
    )
    return (found as Value) instanceof Ref ? found : null
  }

  // What formulas name

  /** How many names in a formula stand for nothing there; without end for a text that cannot be read. */
  missing(formula: string, sheet: Sheet, r: number, c: number): number {
    return this.ask(() => missingNames(this.engine, formula, this.placeOf({ sheet, row: r, col: c })))
  }

  /** As what the value stands there that a lookup in the cell's formula misses; null when the lookup is not at fault. */
  missedKind(sheet: Sheet, r: number, c: number): MissedKind | null {
    let missed: MissedKind | null = null
    this.ask(() => {
      const place = this.placeOf({ sheet, row: r, col: c })
      const entry = place.cells.get(r, c)
      return this.guarded(() => {
        missed = entry instanceof FormulaCell ? missedKind(this.engine, entry.expr, place) : null
        return null
      })
    })
    return missed
  }

  /** Where the formulas of a sheet, or of a block of it, stand: row by row. */
  formulas(sheet: Sheet, range?: CellRange): CellPosition[] {
    const cells = this.ask(() => this.engine.cellsOf(sheet))
    const { top = 0, left = 0, bottom = MAX_ROWS - 1, right = cells.width } = range ?? {}
    const found: CellPosition[] = []
    for (let c = left; c <= Math.min(right, cells.width - 1); c++) {
      cells.forColumn(c, top, bottom, (entry, r) => {
        if (entry instanceof FormulaCell) found.push({ r, c })
      })
    }
    return found.sort((a, b) => a.r - b.r || a.c - b.c)
  }

  /** The blocks that a cell's formula names by address, name or table reference, in the order of its text. */
  references(sheet: Sheet, r: number, c: number, isRead = false): Ref[] {
    return this.ask(() => {
      const place = this.placeOf({ sheet, row: r, col: c })
      const entry = place.cells.get(r, c)
      const found: Ref[] = []
      for (const expr of entry instanceof FormulaCell ? writtenReferences(entry.expr, isRead) : []) {
        // A name may stand for any formula, also for one that fails.
        this.guarded(() => {
          const value = evaluate(this.engine, expr, place)
          if (value instanceof Ref) found.push(value, ...value.more)
          return null
        })
      }
      return found
    })
  }

  // Several values of one formula

  /** The block that holds the cell, with the cell of its formula. */
  spillAt(sheet: Sheet, r: number, c: number): ({ range: CellRange } & CellPosition) | null {
    return this.ask(() => {
      const cells = this.engine.cellsOf(sheet)
      this.engine.valueAt(cells, r, c)
      const anchor = this.engine.spillAt(cells, r, c)
      return anchor?.block ? { range: anchor.block.range, r: anchor.r, c: anchor.c } : null
    })
  }

  spillsOf(sheet: Sheet): SpillBlock[] {
    return this.ask(() => {
      const anchors = [...this.engine.cellsOf(sheet).blocks]
      return anchors.flatMap(({ r, c }) => {
        this.engine.valueAt(this.engine.cellsOf(sheet), r, c)
        const block = this.engine.spillAt(this.engine.cellsOf(sheet), r, c)?.block
        return block ? [{ rows: block.rows, range: block.range }] : []
      })
    })
  }

  /** The number format of a cell that another cell's formula fills: the same as in its first row, or that of its source. */
  spilledFormat(sheet: Sheet, r: number, c: number): string | undefined {
    if (!this.isSpilled(sheet, r, c) || typeof this.value(sheet, r, c) !== 'number') return undefined
    const at = this.spillAt(sheet, r, c)
    const anchor = at && sheet.cell(at.r, at.c)
    if (!anchor?.f || (at!.r === r && at!.c === c)) return undefined
    return at!.c === c ? formatOf(sheet, anchor) : columnFormatOf(this, sheet, anchor.f, c - at!.c)
  }

  /** Whether a cell that goes in a circle shows what its file came to by iteration. */
  isSettled(sheet: Sheet, r: number, c: number): boolean {
    // Only cells from such a file have a result beside their formula: working out a long circle takes a minute.
    if (sheet.cell(r, c)?.v === undefined) return false
    return this.ask(() => {
      const cells = this.engine.cellsOf(sheet)
      this.engine.valueAt(cells, r, c)
      const entry = cells.get(r, c)
      return entry instanceof FormulaCell && entry.isSettled
    })
  }

  /** Whether the cell shows one of several values, the formula's own cell included. */
  isSpilled(sheet: Sheet, r: number, c: number): boolean {
    return this.ask(() => this.engine.isSpilled(this.engine.cellsOf(sheet), r, c))
  }
}
