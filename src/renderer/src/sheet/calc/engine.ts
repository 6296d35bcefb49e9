// The engine: works out the formulas that are asked for, remembers their results, and forgets what a change affects.

import type * as Y from 'yjs'
import { append } from '../../../../common/longLists'
import { inRange, key, overlaps, sameRange } from '../model/address'
import type { Evaluator } from '../model/evaluator'
import { type CellRange, type CellValue, MAX_COLS, MAX_ROWS } from '../model/records'
import { storedOrder } from '../model/text/storedOrder'
import type { Sheet, Workbook } from '../model/workbook'
import { Assumptions, type Overrides } from './assumptions'
import { CachedLists } from './cachedLists'
import { type Entry, FormulaCell, isLarge, type Read, SheetCells, TOPICS, type Topic } from './cells'
import { followChanges } from './changes'
import { isSpent, spend, turnTo } from './effort'
import { expressionOf } from './formula'
import { evaluate, type Place, rangeOf } from './interpreter'
import { Names } from './names'
import { namedCells } from './precedents'
import { mayGiveMany } from './spilling'
import { ERR, Lambda, markOpen, Ref, type Rows, readDatesIn, scalar, type Value } from './values'

type Visit = (value: CellValue, r: number, c: number) => void
/** Says of a cell, before it is worked out, that it does not count. */
export type Skips = (entry: Entry, r: number, cells: SheetCells) => boolean

/** Formulas that may wait for one another on the call stack; deeper ones are worked out first and by themselves. */
const MAX_DEPTH = 60

/** Thrown when a cell lies too deep: `deferred` names it. */
const DEFERRED = Symbol('deferred')

/** Ranges longer than this are left to the formula that reads them. */
const SHORT = 100

/** In steps of a formula's effort. */
const CALL_STEPS = 400
const VALUE_STEPS = 24

/** Of a range as an array: 47 whole columns. One cell in a far corner would make a hundred times as many of a sheet. */
const MOST_VALUES = 5e7

/** What the cell's record has beside its formula: the result that was read from a file. */
const storedResult = ({ home, r, c }: FormulaCell): number | undefined => {
  const { v } = home.sheet.cells.get(key(r, c)) ?? {}
  return typeof v === 'number' ? v : undefined
}

/** Programs end an iteration once it changes less than this, unless they are told otherwise. */
const LAST_STEP = 0.001
const isNear = (a: number, b: number) => Math.abs(a - b) <= Math.max(LAST_STEP, 1e-6 * Math.abs(b))

const isUnderWay = (cell: FormulaCell) => cell.isBusy || cell.isWaiting

export class Engine {
  readonly book: Workbook
  readonly names: Names
  /** What the model's own functions ask; set by whoever made the engine. */
  evaluator: Evaluator | null = null
  /** Called for every formula and every call of a LAMBDA. Once it throws it has to go on throwing: that ends the answer. */
  interrupt: (() => void) | null = null
  readonly cache = new CachedLists(this)
  readonly assumptions = new Assumptions(this)
  readonly sheets = new Map<string, SheetCells>()
  private readonly byTopic = new Map<number, Set<FormulaCell>>()
  /** Formulas that may cover other cells and have no result yet. */
  private readonly unsettled = new Set<FormulaCell>()
  private current: FormulaCell | null = null
  /** Data-table cells that work formulas out under assumptions: they depend on all that is read meanwhile. */
  private readonly witnesses: FormulaCell[] = []
  private deferred: FormulaCell | null = null
  private depth = 0
  /** Counts the walks down from a cell. */
  private turns = 0
  private isAsked = false
  /** Counts the cells that were read while they were being worked out. */
  circles = 0
  private begun = 0

  readonly follow = (transaction: Y.Transaction) => followChanges(this, transaction)

  constructor(book: Workbook) {
    this.book = book
    this.names = new Names(book)
    book.ydoc.on('beforeObserverCalls', this.follow)
  }

  close(): void {
    this.book.ydoc.off('beforeObserverCalls', this.follow)
  }

  /** Forgets everything, and reads the workbook anew when it is next asked. */
  clear(): void {
    this.assumptions.clear()
    this.sheets.clear()
    this.byTopic.clear()
    this.unsettled.clear()
    this.cache.clear()
    this.names.clear()
  }

  /** Works one sheet's formulas out again; what reads them elsewhere stays as it is. */
  clearSheet(id: string): void {
    this.assumptions.set(null)
    for (const cell of this.sheets.get(id)?.formulas() ?? []) this.forget(cell, [])
  }

  // Questions

  /** Answers a question that may need any number of cells, under the assumptions given. */
  ask<T>(overrides: Overrides | null, answer: () => T): T {
    if (this.isAsked) return answer() // a function that asks for cells while a formula is worked out
    this.isAsked = true
    turnTo()
    readDatesIn(storedOrder(this.book))
    try {
      if (!this.sheets.size) this.readSheets()
      this.assumptions.set(overrides)
      this.settle()
      return this.persist(answer)
    } finally {
      this.isAsked = false
    }
  }

  /** An answer under further assumptions in the middle of a formula. */
  suppose<T>(overrides: Overrides, answer: () => T): T {
    const { current, depth } = this
    if (current) this.witnesses.push(current)
    this.current = null
    this.depth = 0
    this.assumptions.push(overrides)
    try {
      this.settle()
      return this.persist(answer)
    } finally {
      this.assumptions.pop()
      if (current) this.witnesses.pop()
      this.current = current
      this.depth = depth
    }
  }

  /** Whether a formula waits for an answer under other assumptions than its own. */
  get isSupposing(): boolean {
    return this.witnesses.length > 0
  }

  private persist<T>(answer: () => T): T {
    for (;;) {
      try {
        return answer()
      } catch (error) {
        if (error !== DEFERRED) throw error
        this.finish(this.deferred!)
      }
    }
  }

  /** Works a cell out on an empty call stack, and before it the cells that turn out to lie too deep below it. */
  private finish(first: FormulaCell): void {
    const waiting = [first]
    first.isWaiting = true
    first.begun = ++this.begun
    if (this.deferred === first) this.prepare(first)
    try {
      while (waiting.length) {
        const cell = waiting.at(-1)!
        try {
          this.work(cell)
        } catch (error) {
          if (error !== DEFERRED) throw error
          const next = this.deferred!
          this.prepare(next)
          if (next.isKnown) continue
          next.isWaiting = true
          next.begun = ++this.begun
          waiting.push(next)
          continue
        }
        cell.isWaiting = false
        waiting.pop()
      }
    } finally {
      for (const cell of waiting) cell.isWaiting = false
    }
  }

  /**
   * Goes down from a cell through what the formulas name, and works it out from the bottom up: a balance that runs
   * through 100,000 rows needs no deep call stack, nor an exception for every few rows.
   */
  private prepare(first: FormulaCell): void {
    const left = [first]
    const turn = ++this.turns
    while (left.length) {
      const cell = left.at(-1)!
      if (cell.isKnown || cell.isBusy || cell.turn === turn) {
        left.pop()
        if (!cell.isKnown && !cell.isBusy && cell !== first) this.attempt(cell)
        continue
      }
      cell.turn = turn
      this.addUnknown(cell, left)
    }
  }

  private attempt(cell: FormulaCell): void {
    try {
      this.work(cell)
    } catch (error) {
      if (error !== DEFERRED) throw error // whoever needs it asks again
    }
  }

  /** Adds the formulas without a result that a formula names; long ranges are left to the formula itself. */
  private addUnknown(cell: FormulaCell, list: FormulaCell[]): void {
    for (const expr of namedCells(cell.expr)) {
      const { sheet } = expr
      const named = sheet && (sheet.length === 1 ? this.names.sheet(sheet[0]) : null)
      if (sheet && !named) continue
      const cells = named ? this.cellsOf(named) : cell.home
      const { top, left, bottom, right } = rangeOf(expr, cell.r, cell.c)
      if ((bottom - top + 1) * (right - left + 1) > SHORT) continue
      for (let c = left; c <= right; c++) {
        for (let r = top; r <= bottom; r++) {
          const entry = cells.get(r, c)
          if (entry instanceof FormulaCell && !entry.isKnown && entry.turn !== cell.turn) list.push(entry)
        }
      }
    }
  }

  /** Formulas whose results cover other cells come first: whoever reads those cells finds them. */
  private settle(): void {
    if (!this.unsettled.size) return
    // Formulas that cover what another one reads may push each other on for ever.
    let left = this.unsettled.size * 5 + 100
    for (const cell of this.unsettled) {
      this.unsettled.delete(cell)
      if (left-- < 0) break
      const isThere = cell.home.get(cell.r, cell.c) === cell
      if (isThere && !cell.isKnown && !cell.isBusy && !cell.isWaiting) this.finish(cell)
    }
    this.unsettled.clear()
  }

  // Cells

  cellsOf(sheet: Sheet): SheetCells {
    const known = this.sheets.get(sheet.id)
    if (known?.sheet.map === sheet.map) return known
    const made = new SheetCells(sheet, this.newFormula)
    this.sheets.set(sheet.id, made)
    return made
  }

  /** Every sheet's formulas have to be known before cells that they may cover can be read. */
  readSheets(): void {
    for (const sheet of this.book.sheets()) this.cellsOf(sheet)
  }

  readonly newFormula = (home: SheetCells, r: number, c: number, text: string): FormulaCell => {
    const expr = expressionOf(text, r, c)
    const cell = new FormulaCell(home, r, c, text, expr, mayGiveMany(expr))
    this.unsettle(cell)
    return cell
  }

  /** A formula that may cover other cells is worked out before the next answer. */
  unsettle(cell: FormulaCell): void {
    if (cell.maySpill && !cell.isKnown) this.unsettled.add(cell)
  }

  /** The value of a cell; whoever is being worked out is noted as its reader. */
  valueAt(cells: SheetCells, r: number, c: number): CellValue {
    this.note(cells, r, c, r, c)
    return this.peek(cells, r, c)
  }

  /** The same for a cell that is noted already, as part of a range. */
  peek(cells: SheetCells, r: number, c: number): CellValue {
    const entry = cells.get(r, c)
    if (entry === undefined) return cells.blocks.size ? this.covered(cells, r, c) : null
    return entry instanceof FormulaCell ? this.result(entry) : entry
  }

  /** What a formula's several values show in a cell that holds nothing itself; blank elements show 0. */
  private covered(cells: SheetCells, r: number, c: number): CellValue {
    return this.coverAt(cells, r, c, anchor => scalarAt(anchor, r, c)) ?? null
  }

  /** The first formula, from the top, whose values cover the cell. */
  private coverAt<T>(
    cells: SheetCells,
    r: number,
    c: number,
    answer: (anchor: FormulaCell) => T,
  ): T | undefined {
    const anchors: FormulaCell[] = []
    cells.covers.at(r, c, anchor => anchors.push(anchor))
    anchors.sort((a, b) => a.r - b.r || a.c - b.c)
    for (const anchor of anchors) {
      if (this.isHidden(anchor)) continue
      this.result(anchor)
      if (anchor.block && inRange(anchor.block.range, r, c)) return answer(anchor)
    }
    return undefined
  }

  result(cell: FormulaCell): CellValue {
    if (cell.isKnown) {
      const { circle } = cell
      if (circle && isUnderWay(circle)) this.joinCircle(circle)
      return cell.value
    }
    if (isUnderWay(cell)) {
      this.joinCircle(cell)
      return storedResult(cell) ?? 0
    }
    if (this.depth >= MAX_DEPTH) return this.defer(cell)
    this.work(cell)
    return cell.value
  }

  /**
   * All cells of a circle show 0: what one of them came to would contradict the others. Only where a file was calculated
   * by iteration, and nothing has changed since that the circle reads, do the results that it holds fit together.
   */
  private joinCircle(first: FormulaCell): void {
    this.circles++
    for (let cell = this.current; cell; cell = cell.caller) {
      if (!cell.circle || cell.circle.begun > first.begun) cell.circle = first
      if (cell === first) return
    }
  }

  /** A formula does not see what it covers itself: those cells are blank to it. */
  private isHidden(anchor: FormulaCell): boolean {
    if (!isUnderWay(anchor)) return false
    this.circles++
    return true
  }

  private defer(cell: FormulaCell): never {
    this.deferred = cell
    throw DEFERRED
  }

  private work(cell: FormulaCell): void {
    this.interrupt?.()
    const outer = this.current
    const steps = turnTo()
    this.current = cell
    this.depth++
    if (!cell.isWaiting) cell.begun = ++this.begun
    cell.caller = outer
    cell.circle = null
    cell.isBusy = true
    try {
      // A second time when what it had read changed meanwhile, as when another formula came to cover it.
      for (let turn = 0; turn < 3; turn++) {
        cell.isOutdated = false
        cell.isKnown = false
        cell.met = null
        cell.noted = 0
        this.show(cell, this.outcome(cell))
        if (cell.gathered > 4 * cell.noted + 64) this.forgetReads(cell)
        if (!cell.isOutdated) break
      }
      cell.isSettled = false
      if (cell.circle) this.closeCircle(cell, cell.circle)
      // It covers cells that it reads itself, by way of others.
      if (cell.isOutdated) this.circles++
    } finally {
      cell.isBusy = false
      cell.caller = null
      this.depth--
      this.current = outer
      turnTo(steps)
    }
  }

  private closeCircle(cell: FormulaCell, first: FormulaCell): void {
    const stored = storedResult(cell)
    const isLike = stored !== undefined && typeof cell.value === 'number' && isNear(cell.value, stored)
    const own = cell.ring ?? { cells: [], isSettled: true }
    cell.ring = null
    own.cells.push(cell)
    own.isSettled &&= isLike
    this.setResult(cell, (isLike && stored) || 0)
    if (cell !== first) {
      const ring = (first.ring ??= { cells: [], isSettled: true })
      append(ring.cells, own.cells)
      ring.isSettled &&= own.isSettled
      return
    }
    const isSettled = own.isSettled && own.cells.some(each => each.value !== 0)
    for (const each of own.cells) {
      each.isSettled = isSettled
      if (!isSettled) this.setResult(each, 0)
    }
  }

  /** Before each call of a LAMBDA: one that calls itself twice would keep the window busy for years. */
  countCall(): void {
    this.interrupt?.()
    spend(CALL_STEPS)
  }

  /** For every array that is made or read: under a LAMBDA that is called often, they add up. */
  countValues(values: readonly unknown[]): void {
    const width = Array.isArray(values[0]) ? values[0].length : 1
    spend(values.length * width * VALUE_STEPS)
  }

  /** A formula that reads other cells each time has gathered many; the next turn notes those that count. */
  private forgetReads(cell: FormulaCell): void {
    for (let { reads: read } = cell; read; read = read.next) read.cells.readers.remove(read, cell)
    cell.reads = null
    cell.met = null
    cell.gathered = 0
    cell.isOutdated = true
  }

  private outcome(cell: FormulaCell): Value {
    const place: Place = { cells: cell.home, row: cell.r, col: cell.c, scope: null }
    try {
      const value = evaluate(this, cell.expr, place)
      if (isSpent()) return ERR.num // also when IFERROR has made a number of it
      return value instanceof Ref ? this.contents(value) : value
    } catch (error) {
      if (error === DEFERRED) throw error
      this.interrupt?.()
      if (isSpent()) return ERR.num
      // The call stack is full: from its beginning there may be room enough.
      if (error instanceof RangeError && this.depth > 1) this.defer(cell)
      console.error('[formula]', cell.text, error)
      return ERR.value
    }
  }

  /** A formula that comes to an empty cell shows 0: to whoever reads it, its own cell is not empty. */
  private show(cell: FormulaCell, value: Value): void {
    if (value instanceof Lambda) this.setResult(cell, ERR.calc)
    else if (!Array.isArray(value)) this.setResult(cell, (value as CellValue) ?? 0)
    else if (value.length > 1 || (value[0]?.length ?? 0) > 1) this.spill(cell, value)
    else this.setResult(cell, scalar(value) ?? 0)
  }

  private setResult(cell: FormulaCell, value: CellValue): void {
    if (cell.block) this.setBlock(cell, null)
    cell.value = value
    cell.isKnown = true
  }

  // Several values

  private spill(cell: FormulaCell, rows: Rows): void {
    const { home, r, c } = cell
    cell.maySpill = true
    const range = { top: r, left: c, bottom: r + rows.length - 1, right: c + (rows[0]?.length || 1) - 1 }
    if (range.bottom >= MAX_ROWS || range.right >= MAX_COLS) {
      this.setResult(cell, ERR.spill)
      return
    }
    // Whatever is typed into the block, or taken away from it, concerns this formula.
    this.note(home, range.top, range.left, range.bottom, range.right)
    const isFree = !home.isTaken(range, cell) && !home.sheet.mergesIn(range).length
    if (!isFree) {
      this.setResult(cell, ERR.spill)
      return
    }
    this.setBlock(cell, { rows, range })
    cell.value = rows[0]?.[0] ?? 0
    cell.isKnown = true
  }

  setBlock(cell: FormulaCell, block: FormulaCell['block']): void {
    const { home, block: old } = cell
    cell.block = block
    if (old && block && sameRange(old.range, block.range)) return
    if (old) home.covers.remove(old.range, cell)
    home.blocks.delete(cell)
    if (block) {
      home.covers.add(block.range, cell)
      home.blocks.add(cell)
    }
    if (old) this.rangeChanged(home, old.range, cell)
    if (block) this.rangeChanged(home, block.range, cell)
  }

  private rangeChanged(cells: SheetCells, range: CellRange, except: FormulaCell): void {
    const lost: FormulaCell[] = []
    cells.touchRange(range)
    cells.readers.over(range, reader => {
      if (reader !== except) this.forget(reader, lost)
    })
    this.spread(lost)
  }

  // Reading blocks of cells

  /** Remembers that the formula under way depends on these cells. */
  note(cells: SheetCells, top: number, left: number, bottom: number, right: number): void {
    if (this.current) noteRead(this.current, cells, top, left, bottom, right)
    for (const witness of this.witnesses) noteRead(witness, cells, top, left, bottom, right)
  }

  /** Reads cells that the formula under way has noted already, as a whole. */
  unnoted<T>(read: () => T): T {
    const { current } = this
    this.current = null
    try {
      return read()
    } finally {
      this.current = current
    }
  }

  /** Remembers that the formula under way depends on more than cells. */
  noteTopic(topic: Topic): void {
    const reader = this.current
    const bit = TOPICS[topic]
    if (!reader || reader.topics & bit) return
    reader.topics |= bit
    let cells = this.byTopic.get(bit)
    if (!cells) {
      cells = new Set()
      this.byTopic.set(bit, cells)
    }
    cells.add(reader)
  }

  /** What a reference holds: the value of one cell, or rows of values. */
  contents(ref: Ref): CellValue | Rows {
    const { sheet, range, more } = ref
    if (more.length) return more[0].sheet === sheet ? ERR.value : ERR.ref
    const single = range.top === range.bottom && range.left === range.right
    return single ? this.valueAt(this.cellsOf(sheet), range.top, range.left) : this.rows(ref)
  }

  rows({ sheet, range }: Ref): Rows {
    const cells = this.cellsOf(sheet)
    this.note(cells, range.top, range.left, range.bottom, range.right)
    const used = this.usedPart(cells, range)
    if ((used.bottom - used.top + 1) * (used.right - used.left + 1) > MOST_VALUES) throw ERR.num
    const rows: Rows = Array.from({ length: used.bottom - used.top + 1 }, () =>
      new Array(used.right - used.left + 1).fill(null),
    )
    this.forStored(cells, used, (value, r, c) => {
      rows[r - used.top][c - used.left] = value
    })
    return used === range ? rows : markOpen(rows)
  }

  /** Very tall or wide ranges end where their sheet does. */
  usedPart(cells: SheetCells, range: CellRange): CellRange {
    if (!isLarge(range)) return range
    const end = { row: -1, col: -1 }
    for (const cell of cells.blocks) {
      // Not the formula's own block, which would grow with every turn.
      if (cell === this.current || !cell.block || !overlaps(cell.block.range, range)) continue
      end.row = Math.max(end.row, cell.block.range.bottom)
      end.col = Math.max(end.col, cell.block.range.right)
    }
    if (end.row >= range.bottom && end.col >= range.right) return range
    this.noteTopic('extent')
    end.row = Math.max(end.row, cells.extent.row)
    end.col = Math.max(end.col, cells.extent.col)
    return {
      top: range.top,
      left: range.left,
      bottom: Math.min(range.bottom, Math.max(range.top, end.row)),
      right: Math.min(range.right, Math.max(range.left, end.col)),
    }
  }

  /** Visits what is not blank, column by column. */
  forValues({ sheet, range, more }: Ref, visit: Visit, skips?: Skips): void {
    const cells = this.cellsOf(sheet)
    this.note(cells, range.top, range.left, range.bottom, range.right)
    this.forStored(cells, range, visit, skips)
    for (const other of more) this.forValues(other, visit, skips)
  }

  private forStored(cells: SheetCells, range: CellRange, visit: Visit, skips?: Skips): void {
    const right = Math.min(range.right, cells.width - 1)
    for (let c = range.left; c <= right; c++) {
      cells.forColumn(c, range.top, range.bottom, (entry, r) => {
        if (skips?.(entry, r, cells)) return
        visit(entry instanceof FormulaCell ? this.result(entry) : (entry as CellValue), r, c)
      })
    }
    if (cells.blocks.size)
      this.forCovered(cells, range, (value, r, c) => {
        if (!skips?.(undefined, r, cells)) visit(value, r, c)
      })
  }

  private forCovered(cells: SheetCells, range: CellRange, visit: Visit): void {
    const { top, left, bottom, right } = range
    if ((bottom - top + 1) * (right - left + 1) < cells.blocks.size) {
      for (let c = left; c <= right; c++) {
        for (let r = top; r <= bottom; r++) {
          if (cells.get(r, c) !== undefined) continue
          const value = this.covered(cells, r, c)
          if (value !== null) visit(value, r, c)
        }
      }
      return
    }
    for (const anchor of [...cells.blocks]) {
      if (!anchor.block || !overlaps(anchor.block.range, range) || this.isHidden(anchor)) continue
      this.result(anchor)
      const area = anchor.block?.range
      if (!area) continue
      for (let r = Math.max(top, area.top); r <= Math.min(bottom, area.bottom); r++) {
        for (let c = Math.max(left, area.left); c <= Math.min(right, area.right); c++) {
          if (cells.get(r, c) === undefined) visit(scalarAt(anchor, r, c), r, c)
        }
      }
    }
  }

  // Results that no longer hold

  /** A formula that is no longer there. */
  drop(cell: FormulaCell, lost: FormulaCell[] | null): void {
    if (cell.block) {
      const { range } = cell.block
      cell.home.covers.remove(range, cell)
      cell.home.blocks.delete(cell)
      cell.block = null
      if (lost) this.rangeChanged(cell.home, range, cell)
    }
    this.forgetReads(cell)
    for (const cells of this.byTopic.values()) cells.delete(cell)
    this.unsettled.delete(cell)
  }

  /** Nothing when no formula is to lose its result. */
  forgetTopic(topic: Topic, lost: FormulaCell[] | null): void {
    if (!lost) return
    for (const cell of this.byTopic.get(TOPICS[topic]) ?? []) this.forget(cell, lost)
  }

  /** Whoever has read a formula without a result has none either, so the walk ends at those. */
  forget(cell: FormulaCell, lost: FormulaCell[]): void {
    if (cell.isBusy) cell.isOutdated = true
    if (!cell.isKnown || cell.isBusy) return
    this.assumptions.keep(cell)
    cell.isKnown = false
    if (cell.block) cell.home.touchRange(cell.block.range)
    else cell.home.touch(cell.r, cell.c)
    this.unsettle(cell)
    lost.push(cell)
  }

  spread(lost: FormulaCell[]): void {
    for (let cell = lost.pop(); cell; cell = lost.pop()) {
      const { home, r, c, block } = cell
      const visit = (reader: FormulaCell) => this.forget(reader, lost)
      if (block) home.readers.over(block.range, visit)
      else home.readers.at(r, c, visit)
    }
  }

  // What the grid asks

  /** The block of values that holds the cell, and the cell of its formula. */
  spillAt(cells: SheetCells, r: number, c: number): FormulaCell | null {
    return this.coverAt(cells, r, c, anchor => anchor) ?? null
  }

  isSpilled(cells: SheetCells, r: number, c: number): boolean {
    return cells.blocks.size > 0 && this.spillAt(cells, r, c) !== null
  }
}

function noteRead(
  reader: FormulaCell,
  cells: SheetCells,
  top: number,
  left: number,
  bottom: number,
  right: number,
): void {
  reader.noted++
  // Worked out again, a formula mostly reads the same cells in the same order.
  let read = reader.met ? reader.met.next : reader.reads
  for (let tries = 8; read && tries; tries--, read = read.next) {
    if (read.cells !== cells || read.top !== top || read.left !== left) continue
    if (read.bottom !== bottom || read.right !== right) continue
    reader.met = read
    return
  }
  const added: Read = { cells, top, left, bottom, right, next: reader.met ? reader.met.next : reader.reads }
  if (reader.met) reader.met.next = added
  else reader.reads = added
  reader.met = added
  reader.gathered++
  cells.readers.add(added, reader)
}

function scalarAt(anchor: FormulaCell, r: number, c: number): CellValue {
  return anchor.block?.rows[r - anchor.r]?.[c - anchor.c] ?? 0
}
