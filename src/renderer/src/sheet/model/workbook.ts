// The workbook: a view over the document that devices share, through which everything reads and changes its sheets.

import * as Y from 'yjs'
import { cellCount, inRange, inReadingOrder, key, overlaps, unkey } from './address'
import { cellIndex } from './cellIndex'
import { newId } from './ids'
import { isChanging } from './indexes'
import { keptInSight } from './keptInSight'
import { formatLines, setEntry } from './lineFormats'
import { mergeIndex, mergeRange } from './mergeIndex'
import { copyValue, sameValue } from './plain'
import { takenRecords } from './protection'
import {
  type BookProps,
  type CellKey,
  type CellPosition,
  type CellRange,
  type CellRecord,
  type CellStyle,
  type ColProps,
  DEFAULT_COL_WIDTH,
  DEFAULT_ROW_HEIGHT,
  EXTRA,
  type ExtraMaps,
  type ExtraName,
  type MergeSpan,
  type RowProps,
  SHEET_FIELDS,
  type SheetFields,
  type TableDef,
} from './records'
import { isFilled, storedIn, writtenPart } from './regions'
import { followsContents, resultWidths } from './resultWidths'
import type { Axis, Shift } from './shift'
import { type ShiftPlan, shiftSheet } from './shiftSheet'
import { finish, STEP, type Steps } from './slices'
import { inChosenFormat } from './text/chosenFormats'
import { type Birth, BirthList, leaving, writeCut } from './together/births'
import type { Overruled } from './together/contested'
import { watchCutBlocks } from './together/cutBlocks'
import { watchMoves } from './together/merging'
import { forgetMoves, logMove, type Move, ownClock } from './together/moves'
import type { LineBack } from './together/placing'
import { watchRenamed } from './together/renamedSheets'
import { mostReplaced, type PlannedMove, putMoved } from './together/renewal'
import { watchReplaced } from './together/replaced'
import { watchThreads } from './together/threadMerging'
import { watchWholeRecords } from './together/wholeRecords'
import { History } from './undo/history'
import {
  bytesNeeded,
  entriesOf,
  MOST_CELLS,
  MOST_ENTRIES,
  memoryLimit,
  OutOfMemory,
  SMALL_STEP,
} from './undo/memory'

export interface WriteGuard {
  /** Asked before a cell is written; false leaves the cell as it was. The guard tells the user itself. */
  (sheet: Sheet, r: number, c: number, before: CellRecord | undefined, after: CellRecord | null): boolean
  /** Whether it lets everything pass on a sheet, so that it need not be asked for each of a million cells. */
  isOpen?(sheet: Sheet): boolean
}

/** Gives a cell's new record; the old one is its own. */
export type CellChange = (record: CellRecord, r: number, c: number) => CellRecord | null

type StyleOfCells = Partial<CellStyle> | ((style: CellStyle) => CellStyle)

/** Cells of one sheet to be written: keys, and beside each its record as `clean` leaves it. */
export interface CellWrites {
  sheet: Sheet
  keys: CellKey[]
  records: (CellRecord | null)[]
  /** The cells stay what they are, with another look or something put right: whoever has cut them takes that along. */
  areSame?: boolean
  /** When cells change places: beside each key, where its cell stood before. */
  from?: CellKey[]
  /** Of cells that were cut: what they were, beside each key. */
  cut?: (Birth | null)[]
  /** The sheet on which that was, if it was another one. */
  cutFrom?: Sheet
}

export interface MovedCells extends CellWrites {
  from: CellKey[]
  /** The entries that stood there, where they are known: to find a million of them takes long. */
  items?: (Y.Item | undefined)[]
  /** What cells that come back were, by their places; whoever has heard of the write `told` knows that they were gone. */
  returned?: { births: ReadonlyMap<CellKey, Birth>; told: number }
  /** Made beforehand; nothing may be written in the sheet between that and the step. */
  plan?: PlannedMove
}

/** A new sheet as it is stored, not yet in a document. */
export function newSheetMap(name: string): Y.Map<unknown> {
  const map = new Y.Map<unknown>()
  map.set('name', name)
  for (const part of ['cells', 'rows', 'cols', 'merges', ...EXTRA]) map.set(part, new Y.Map())
  return map
}

/** What is stored of a record: a formula before a value, and nothing that is empty. Null when nothing is left. */
export function clean(record: CellRecord | null): CellRecord | null {
  if (!record) return null
  const kept: CellRecord = {}
  if (record.f) {
    kept.f = record.f
    if (record.whole) kept.whole = record.whole
  } else if (record.v !== undefined && record.v !== null && record.v !== '') kept.v = record.v
  if (record.s && Object.keys(record.s).length) kept.s = record.s
  if (record.link) kept.link = record.link
  if (record.note) kept.note = record.note
  if (record.pic) kept.pic = record.pic
  if (record.dt) kept.dt = record.dt
  for (const _ in kept) return kept
  return null
}

/** Formulas that stand in no sheet are handed to `change`, with the cells from which they count. */
export type HeldFormulas = (change: (record: CellRecord, on: Sheet, at: CellPosition) => CellRecord) => void

/** Made only by `Workbook`. */
export class Sheet {
  readonly id: string
  readonly map: Y.Map<unknown>

  constructor(id: string, map: Y.Map<unknown>) {
    this.id = id
    this.map = map
  }

  get cells(): Y.Map<CellRecord> {
    return this.map.get('cells') as Y.Map<CellRecord>
  }
  get rows(): Y.Map<RowProps> {
    return this.map.get('rows') as Y.Map<RowProps>
  }
  get cols(): Y.Map<ColProps> {
    return this.map.get('cols') as Y.Map<ColProps>
  }
  get merges(): Y.Map<MergeSpan> {
    return this.map.get('merges') as Y.Map<MergeSpan>
  }

  // These five are for writing: a sheet that lacks the map gets it. Whoever reads uses `peek`.
  get objects(): Y.Map<ExtraMaps['objects']> {
    return this.extra('objects')
  }
  get tables(): Y.Map<ExtraMaps['tables']> {
    return this.extra('tables')
  }
  get sparks(): Y.Map<ExtraMaps['sparks']> {
    return this.extra('sparks')
  }
  get comments(): Y.Map<ExtraMaps['comments']> {
    return this.extra('comments')
  }
  get pivots(): Y.Map<ExtraMaps['pivots']> {
    return this.extra('pivots')
  }

  extra<N extends ExtraName>(name: N): Y.Map<ExtraMaps[N]> {
    const there = this.peek(name)
    if (there) return there
    const made = new Y.Map<ExtraMaps[N]>()
    this.map.set(name, made)
    return made
  }

  peek<N extends ExtraName>(name: N): Y.Map<ExtraMaps[N]> | null {
    return (this.map.get(name) as Y.Map<ExtraMaps[N]> | undefined) ?? null
  }

  get name(): string {
    const name = this.map.get('name')
    return typeof name === 'string' ? name : ''
  }

  /** One plain field of the sheet. */
  field<F extends keyof SheetFields>(name: F): SheetFields[F] | undefined {
    return (this.map.get(name) ?? undefined) as SheetFields[F] | undefined
  }

  info(): SheetFields & { id: string } {
    const info: Record<string, unknown> = { id: this.id, name: this.name }
    for (const field of SHEET_FIELDS) {
      const value = this.map.get(field)
      if (field !== 'name' && value !== undefined && value !== null) info[field] = value
    }
    return info as unknown as SheetFields & { id: string }
  }

  cell(r: number, c: number): CellRecord | undefined {
    const { cells } = this
    // Among a million keys the index is ten times quicker, but in the midst of a change it would catch up each time.
    return isChanging(cells) ? cells.get(key(r, c)) : cellIndex(cells).at(r, c)
  }

  /** The format that a cell without a record has from its row, its column or the sheet. */
  lineStyle(r: number, c: number): CellStyle | undefined {
    return this.rows.get(String(r))?.s ?? this.cols.get(String(c))?.s ?? this.field('style')
  }

  /** The cell as it is typed into: one that is not stored yet has the format of its row or column. */
  typedCell(r: number, c: number): CellRecord | undefined {
    const cell = this.cell(r, c)
    const s = cell ? undefined : this.lineStyle(r, c)
    return s ? { s } : cell
  }

  /** Of columns and rows without a size of their own. */
  get usualWidth(): number {
    return this.field('colW') ?? DEFAULT_COL_WIDTH
  }
  get usualHeight(): number {
    return this.field('rowH') ?? DEFAULT_ROW_HEIGHT
  }

  /** As all windows have it: in this one, a column may be wider for results. */
  storedWidth(c: number): number {
    const props = this.cols.get(String(c))
    return props?.hidden && keptInSight(this).cols !== c ? 0 : (props?.w ?? this.usualWidth)
  }

  colWidth(c: number): number {
    const [stored, own] = [this.storedWidth(c), resultWidths(this).get(c) ?? 0]
    return own > stored && followsContents(this.cols.get(String(c))) ? own : stored
  }

  rowHeight(r: number): number {
    const props = this.rows.get(String(r))
    return props?.hidden && keptInSight(this).rows !== r ? 0 : (props?.h ?? this.usualHeight)
  }

  /** The last row and the last column that hold a stored cell; -1 when there is none. */
  usedEnd(): { row: number; col: number } {
    const { rows, cols } = cellIndex(this.cells)
    return { row: rows.last, col: cols.last }
  }

  mergeList(): CellRange[] {
    const list: CellRange[] = []
    this.merges.forEach((span, k) => {
      list.push(mergeRange(k, span))
    })
    return list
  }

  mergeAt(r: number, c: number): CellRange | null {
    return mergeIndex(this.merges).at(r, c)
  }

  /** The merged areas that overlap the range. */
  mergesIn(range: CellRange): CellRange[] {
    return mergeIndex(this.merges).over(range)
  }

  tableAt(r: number, c: number): [string, TableDef] | null {
    for (const entry of this.peek('tables')?.entries() ?? []) {
      if (inRange(entry[1].range, r, c)) return entry
    }
    return null
  }
}

export class Workbook {
  readonly ydoc: Y.Doc
  /** Sheet ids in tab order. It may hold an id twice or one without a sheet: read it through `sheets`. */
  readonly order: Y.Array<string>
  readonly sheetsMap: Y.Map<Y.Map<unknown>>
  /** The workbook's properties (`BookProps`); never undone. */
  readonly props: Y.Map<any>
  readonly undo: History
  guard: WriteGuard | null = null
  /** Told of cells whose values of this window gave way to those of another device. */
  onOverruled: ((cells: readonly Overruled[]) => void) | null = null
  /** Told of rows and columns that were deleted in this window, and stand again since another device has written in them. */
  onBack: ((sheet: Sheet, lines: readonly LineBack[]) => void) | null = null
  /** Of cut cells over which something else was written: whatever rewrites the formulas of the sheets rewrites them too. */
  readonly heldFormulas = new Set<HeldFormulas>()
  /** The bytes that the workbook may take. */
  memory = memoryLimit()
  /** How many replaced entries a sheet may keep before a step that moves cells renews its map. */
  mostReplaced = mostReplaced
  private readonly known = new Map<string, Sheet>()
  private isMoving = false

  constructor(ydoc: Y.Doc) {
    this.ydoc = ydoc
    this.order = ydoc.getArray('sheetOrder')
    this.sheetsMap = ydoc.getMap('sheets')
    this.props = ydoc.getMap('book')
    this.undo = new History(this)
    watchReplaced(this)
    watchRenamed(this)
    watchMoves(this)
    watchCutBlocks(this)
    watchThreads(this)
    watchWholeRecords(this)
  }

  /** One property of the workbook. */
  prop<P extends keyof BookProps>(name: P): BookProps[P] | undefined {
    return this.props.get(name) ?? undefined
  }

  /** Writes one property; nothing, or null, removes it. */
  setProp<P extends keyof BookProps>(name: P, value: BookProps[P] | null): void {
    this.transact(() => {
      if (value === undefined || value === null) this.props.delete(name)
      else this.props.set(name, value)
    })
  }

  // Sheets

  ensureSheet(name: string): void {
    if (this.sheets().length) return
    this.ydoc.transact(() => this.addSheet(name), 'seed')
  }

  sheets(): Sheet[] {
    const list: Sheet[] = []
    for (const id of new Set(this.order.toArray())) {
      const sheet = this.sheet(id)
      if (sheet) list.push(sheet)
    }
    return list
  }

  sheet(id: string): Sheet | null {
    const map = this.sheetsMap.get(id)
    if (!map) return null
    const known = this.known.get(id)
    if (known?.map === map) return known
    const sheet = new Sheet(id, map)
    this.known.set(id, sheet)
    return sheet
  }

  sheetByName(name: string): Sheet | null {
    const wanted = name.trim().toLowerCase()
    return this.sheets().find(sheet => sheet.name.toLowerCase() === wanted) ?? null
  }

  transact<T>(fn: () => T): T {
    return this.ydoc.transact(fn)
  }

  /**
   * Whether so many cells can be written `times` over: for a step, and again for its undo. Cells that move leave nothing
   * behind (see `renewal.ts`).
   */
  hasRoom(written: number, times = 2, isMove = false): boolean {
    // What follows from the changes of other devices has to be done.
    if (written <= SMALL_STEP || !this.undo.isOwn(this.ydoc._transaction?.origin)) return true
    // With some to spare, or what is typed after the step would take the room of its undo.
    const count = times > 1 ? written + SMALL_STEP : written
    const cells = this.sheets().reduce((sum, sheet) => sum + sheet.cells._map.size, 0)
    const lasting = isMove ? cells : entriesOf(this.ydoc)
    if (lasting + count * times > MOST_ENTRIES) return false
    // Counting the records of a large workbook takes long, and is rarely needed.
    return (
      bytesNeeded(this.ydoc, cells, count, times, entriesOf(this.ydoc)) <= this.memory ||
      bytesNeeded(this.ydoc, cells, count, times) <= this.memory
    )
  }

  /** Throws `OutOfMemory` where there is no room; asked before the first cell of a step is written. */
  needRoom(written: number, times = 2, isMove = false): void {
    if (!this.hasRoom(written, times, isMove)) throw new OutOfMemory()
  }

  /** For rows that come in from outside, with so many filled cells: what opens may hold no more either. */
  needCells(count: number, rows: number): void {
    const free = MOST_CELLS - this.sheets().reduce((sum, sheet) => sum + sheet.cells._map.size, 0)
    if (count > SMALL_STEP && count > free)
      throw new OutOfMemory(Math.max(0, Math.floor((free * rows) / count)))
  }

  /** Without `at` the sheet goes last. A copy takes everything but tables, comments and pivot tables. */
  addSheet(name: string, at?: number, copyFrom?: Sheet): string {
    if (copyFrom) this.needRoom(copyFrom.cells.size)
    const id = newId()
    this.transact(() => {
      const map = newSheetMap(name)
      this.sheetsMap.set(id, map)
      if (copyFrom) copySheet(copyFrom, new Sheet(id, map))
      this.tidyOrder()
      this.order.insert(Math.max(0, Math.min(at ?? this.order.length, this.order.length)), [id])
    })
    return id
  }

  removeSheet(id: string): void {
    this.transact(() => {
      this.takeFromOrder(id)
      this.sheetsMap.delete(id)
      forgetMoves(this.ydoc, id)
    })
  }

  moveSheet(id: string, to: number): void {
    this.transact(() => {
      if (!this.takeFromOrder(id)) return
      this.order.insert(Math.max(0, Math.min(to, this.order.length)), [id])
    })
  }

  /**
   * Two devices that move a sheet at once leave its id twice, and two that add one may give the same name:
   * whoever writes the order next mends it.
   */
  private tidyOrder(): void {
    const seen = new Set<string>()
    const ids = this.order.toArray()
    const spare = ids.map(id => seen.has(id) || !this.sheetsMap.has(id) || !seen.add(id))
    for (let i = ids.length - 1; i >= 0; i--) if (spare[i]) this.order.delete(i)
    const names = new Set<string>()
    for (const sheet of this.sheets()) {
      const { name } = sheet
      let free = name
      // Formulas that use the name mean the first sheet, so the later one gives way.
      for (let n = 2; name && names.has(free.toLowerCase()); n++) free = `${name.slice(0, 27)} (${n})`
      if (free !== name) sheet.map.set('name', free)
      names.add(free.toLowerCase())
    }
  }

  private takeFromOrder(id: string): boolean {
    this.tidyOrder()
    const at = this.order.toArray().indexOf(id)
    if (at >= 0) this.order.delete(at)
    return at >= 0
  }

  /** Fields given as null or without a value are removed. */
  setSheet(id: string, fields: { [F in keyof SheetFields]?: SheetFields[F] | null }): void {
    const map = this.sheetsMap.get(id)
    if (!map) return
    this.transact(() => {
      for (const [field, value] of Object.entries(fields)) {
        if (value === undefined || value === null) map.delete(field)
        else map.set(field, value)
      }
    })
  }

  // Cells

  /** The one cell write. Callers that write several cells wrap them in `transact`. */
  setCell(sheet: Sheet, r: number, c: number, record: CellRecord | null, areSame = false): void {
    const writes = this.taken({ sheet, keys: [key(r, c)], records: [clean(record)], areSame })
    if (this.guard && !this.guard(sheet, r, c, sheet.cell(r, c), writes.records[0])) return
    putCells(writes)
  }

  private guardOf(sheet: Sheet): WriteGuard | null {
    return this.guard?.isOpen?.(sheet) ? null : this.guard
  }

  /** As far as a protected sheet takes them. */
  private taken(writes: CellWrites): CellWrites {
    const { sheet, keys, records } = writes
    if (!this.guardOf(sheet) || !sheet.field('protect')) return writes
    const cells = keys.map(unkey).map(([r, c]) => ({ r, c }))
    return { ...writes, records: takenRecords(sheet, cells, records).map(clean) }
  }

  /** Writes those of the cells that the guard allows. */
  setAllowedCells(writes: CellWrites): void {
    const { sheet, keys, records, areSame } = this.taken(writes)
    const guard = this.guardOf(sheet)
    const allowed = guard && keys.map((k, i) => guard(sheet, ...unkey(k), sheet.cells.get(k), records[i]))
    const of = <T>(list: T[]) => (allowed ? list.filter((_, i) => allowed[i]) : list)
    this.transact(() => putCells({ sheet, keys: of(keys), records: of(records), areSame }))
  }

  /** Writes all the cells, or none when the guard refuses one: for changes that make no sense in part. */
  setCells(...all: readonly CellWrites[]): boolean {
    this.needRoom(
      all.reduce((count, { keys }) => count + keys.length, 0),
      2,
      all.every(isMove),
    )
    const taken = all.map(writes => this.taken(writes))
    for (const { sheet, keys, records } of taken) {
      const guard = this.guardOf(sheet)
      if (guard && !keys.every((k, i) => guard(sheet, ...unkey(k), sheet.cells.get(k), records[i])))
        return false
    }
    this.transact(() => {
      // Records that change places bring their looks along.
      taken.forEach((writes, i) => {
        putCells(isMove(all[i]) ? all[i] : writes, this.mostReplaced)
      })
    })
    return true
  }

  /** `areSame` as in `CellWrites`. */
  updateCells(sheet: Sheet, range: CellRange, change: CellChange, areSame = true): void {
    this.setAllowedCells({ ...finish(this.updateSteps(sheet, [range], change)), areSame })
  }

  /** The reading half of that. */
  *updateSteps(sheet: Sheet, ranges: readonly CellRange[], change: CellChange): Steps<CellWrites> {
    const count = ranges.reduce((sum, range) => sum + cellCount(range), 0)
    this.needRoom(count)
    const writes: CellWrites = { sheet, keys: [], records: [], areSame: true }
    for (const { top, left, bottom, right } of ranges) {
      for (let r = top; r <= bottom; r++) {
        for (let c = left; c <= right; c++) {
          writes.records.push(clean(change(copyRecord(sheet.typedCell(r, c)), r, c)))
          if (writes.keys.push(key(r, c)) % STEP === 0) yield writes.keys.length / count
        }
      }
    }
    return writes
  }

  styleCells(sheet: Sheet, range: CellRange, style: StyleOfCells): void {
    finish(this.styleSteps(sheet, [range], style))()
  }

  /** The reading half of that; what it hands out writes. */
  *styleSteps(sheet: Sheet, ranges: readonly CellRange[], style: StyleOfCells): Steps<() => void> {
    const styled = (old: CellStyle = {}): CellStyle => {
      const next = typeof style === 'function' ? style(old) : { ...old, ...style }
      return Object.fromEntries(Object.entries(next).filter(([, value]) => value || value === 0))
    }
    const written = ranges.map(range => writtenPart(sheet, range))
    const isChosen = typeof style !== 'function' && 'fmt' in style ? true : undefined
    const writes = yield* this.updateSteps(sheet, written, (record, r, c) =>
      inChosenFormat(sheet, { r, c }, record, styled(record.s), isChosen),
    )
    return () =>
      this.transact(() => {
        this.setAllowedCells(writes)
        for (const range of ranges) formatLines(this, sheet, range, styled)
      })
  }

  /** Cuts very tall or wide ranges to the used area and one row or column past it. */
  clip(sheet: Sheet, range: CellRange): CellRange {
    const tall = range.bottom - range.top > 5000
    const wide = range.right - range.left > 500
    if (!tall && !wide) return { ...range }
    const end = sheet.usedEnd()
    return {
      ...range,
      bottom: tall ? Math.max(range.top, Math.min(range.bottom, end.row + 1)) : range.bottom,
      right: wide ? Math.max(range.left, Math.min(range.right, end.col + 1)) : range.right,
    }
  }

  // Rows, columns and merged areas

  setColWidth(sheet: Sheet, columns: readonly number[], w: number | null): void {
    this.setSize(sheet.cols, columns, 'w', w)
  }

  /** For what is typed: a column with a width that people chose is left alone. */
  growCol(sheet: Sheet, c: number, w: number): void {
    this.transact(() => setEntry(sheet.cols, c, { w, auto: true }))
  }

  setRowHeight(sheet: Sheet, rows: readonly number[], h: number | null): void {
    this.setSize(sheet.rows, rows, 'h', h)
  }

  /** For what stands in the row: its height still follows that. Null for none. */
  fitRow(sheet: Sheet, r: number, h: number | null): void {
    this.setSize(sheet.rows, [r], 'h', h, h === null ? undefined : true)
  }

  private setSize(
    map: Y.Map<any>,
    indexes: readonly number[],
    field: 'w' | 'h',
    size: number | null,
    auto?: true,
  ): void {
    const value = size === null ? undefined : Math.max(2, Math.round(size))
    this.transact(() => {
      for (const i of indexes) setEntry(map, i, { [field]: value, auto })
    })
  }

  setHidden(sheet: Sheet, what: Axis, indexes: readonly number[], hidden: boolean): void {
    this.transact(() => {
      for (const i of indexes) setEntry(sheet[what], i, { hidden: hidden || undefined })
    })
  }

  merge(sheet: Sheet, range: CellRange): void {
    this.mergeEach(sheet, range, [range])
  }

  /** Makes each of the areas, which lie within the block, one cell; nothing when the guard keeps a cell's contents. */
  mergeEach(sheet: Sheet, block: CellRange, areas: readonly CellRange[]): void {
    const covered: CellWrites = { sheet, keys: [], records: [] }
    for (const area of areas) {
      for (const [r, c, { s }] of storedIn(sheet, area)) {
        if (r === area.top && c === area.left) continue
        covered.keys.push(key(r, c))
        covered.records.push(s ? { s } : null)
      }
    }
    this.transact(() => {
      if (!this.setCells(covered)) return
      this.unmerge(sheet, block)
      for (const { top, left, bottom, right } of areas) {
        if (top < bottom || left < right) sheet.merges.set(key(top, left), { bottom, right })
      }
    })
  }

  unmerge(sheet: Sheet, range: CellRange): void {
    this.transact(() => {
      mendMerges(sheet)
      for (const [k, span] of [...sheet.merges.entries()]) {
        if (overlaps(mergeRange(k, span), range)) sheet.merges.delete(k)
      }
    })
  }

  /**
   * Inserts (`count` above 0) or deletes rows or columns: cells, sizes, merges and formulas.
   * `shiftCells` also moves what lies beside the cells; screens call that.
   */
  shift(sheet: Sheet, shift: Shift, plan?: ShiftPlan): void {
    if (!shift.count) return
    // Counting the cells that move takes a walk over the sheet, which is rarely needed.
    if (!this.hasRoom(sheet.cells._map.size, 2, true))
      this.needRoom(countFrom(sheet, shift.axis, shift.at), 2, true)
    this.moving(sheet, { kind: 'shift', ...shift }, () => {
      shiftSheet(this, sheet, shift, plan)
    })
  }

  /**
   * Runs a change that moves cells so that undo, and devices that edit them meanwhile, can follow.
   * The move is written down last, after all that belongs to it; one inside another is part of that.
   */
  moving<T>(sheet: Sheet, move: Move, change: () => T): T {
    if (this.isMoving) return change()
    this.isMoving = true
    try {
      return this.recordMove(sheet, move, change)
    } finally {
      this.isMoving = false
    }
  }

  private recordMove<T>(sheet: Sheet, move: Move, change: () => T): T {
    return this.ydoc.transact(transaction => {
      const from = ownClock(this.ydoc)
      const deleted = countDeleted(transaction)
      const result = change()
      const isChanged = ownClock(this.ydoc) > from || countDeleted(transaction) > deleted
      if (isChanged) logMove(this.ydoc, sheet.id, move, from)
      // Of rows that others deleted at the end of a sheet, the cells may be gone already.
      if (isChanged || !this.undo.isOwn(transaction.origin)) this.undo.moved(sheet, move)
      return result
    })
  }
}

function countFrom({ cells }: Sheet, axis: Axis, at: number): number {
  let count = 0
  for (const k of cells.keys()) if (unkey(k)[axis === 'rows' ? 0 : 1] >= at) count++
  return count
}

function countDeleted({ deleteSet }: Y.Transaction): number {
  let count = 0
  for (const items of deleteSet.clients.values()) count += items.length
  return count
}

const isMove = (writes: CellWrites): writes is MovedCells => !!writes.from

const ENTERED = Symbol('entered')

/** The cells of a sheet in which somebody has written something else in this change. Others have followed what they name. */
export const enteredIn = ({ meta }: Y.Transaction, sheet: Sheet): ReadonlySet<CellKey> =>
  new Set(
    ((meta.get(ENTERED) ?? []) as CellWrites[]).flatMap(writes =>
      writes.sheet === sheet ? writes.keys : [],
    ),
  )

function putCells(writes: CellWrites, most?: typeof mostReplaced): void {
  const { sheet, keys, records, cut, cutFrom } = writes
  const { cells } = sheet
  if (sheet.merges._map.size) uncover(writes)
  if (isMove(writes)) {
    putMoved(writes, most)
    return
  }
  const ydoc = cells.doc!
  const list = cut && new BirthList()
  const start = ownClock(ydoc)
  ydoc.transact(({ meta }) => {
    const entered: CellWrites[] = meta.get(ENTERED) ?? []
    if (!writes.areSame) entered.push(writes)
    meta.set(ENTERED, entered)
    for (let i = 0; i < keys.length; i++) {
      const record = records[i]
      // A cell that stays as it is has not been written: of others who change it meanwhile, nobody stands against it.
      if (!list && record && sameValue(cells.get(keys[i]), record)) continue
      if (record) list?.add(cut![i] ?? { client: ydoc.clientID, clock: ownClock(ydoc) })
      if (record) cells.set(keys[i], record)
      else if (cells.has(keys[i])) cells.delete(keys[i])
    }
  })
  if (list?.length) writeCut(ydoc, cutFrom ? leaving(cutFrom.id) : sheet.id, list, start)
}

/** Under merged areas new values would count in sums and never be seen: those areas are taken apart. */
function uncover({ sheet, keys, records }: CellWrites): void {
  // All are found before the first one goes: each question looks again at every area that the step has changed.
  const found = new Set<CellKey>()
  for (let i = 0; i < keys.length; i++) {
    const record = records[i]
    if (!record || !isFilled(record) || isFilled(sheet.cells.get(keys[i]))) continue
    const area = sheet.mergeAt(...unkey(keys[i]))
    const first = area && key(area.top, area.left)
    if (first && first !== keys[i]) found.add(first)
  }
  for (const first of found) sheet.merges.delete(first)
}

/** Stored records are shared and never changed: whoever wants to change one changes a copy. */
function copyRecord(record: CellRecord | undefined): CellRecord {
  return record ? copyValue(record) : {}
}

/** Areas merged on two devices at once may overlap: the one that starts first stays. */
function mendMerges(sheet: Sheet): void {
  const areas = sheet.mergeList().sort(inReadingOrder)
  let open: CellRange[] = []
  for (const area of areas) {
    open = open.filter(other => other.bottom >= area.top)
    if (open.some(other => overlaps(other, area))) sheet.merges.delete(key(area.top, area.left))
    else open.push(area)
  }
}

function copySheet(from: Sheet, to: Sheet): void {
  for (const field of SHEET_FIELDS) {
    const value = from.map.get(field)
    const isOwn = field === 'name' || field === 'codeName' || field === 'fromFile'
    if (!isOwn && value !== undefined && value !== null) to.map.set(field, copyValue(value))
  }
  for (const part of ['cells', 'rows', 'cols', 'merges'] as const) {
    const target = to[part] as Y.Map<unknown>
    from[part].forEach((value: unknown, k: string) => {
      target.set(k, copyValue(value))
    })
  }
  from.peek('sparks')?.forEach((spark, k) => {
    to.sparks.set(k, copyValue(spark))
  })
  from.peek('objects')?.forEach(object => {
    to.objects.set(newId(), copyValue(object))
  })
}

/** What a window shows of a workbook when it opens. */
export function sheetInFront(book: Workbook): Sheet {
  const sheets = book.sheets()
  const seen = sheets.filter(sheet => !sheet.field('hidden'))
  return seen.find(({ id }) => id === book.prop('front')) ?? seen[0] ?? sheets[0]
}
