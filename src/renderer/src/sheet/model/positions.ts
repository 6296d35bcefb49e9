// Positions: everything in a workbook that names rows, columns, cells or sheets, and how it follows them.
// Whatever stores a position has its line in one of the three tables here.

import type * as Y from 'yjs'
import { withoutGaps } from '../../../../common/cleaning'
import { cellName, key, parseRange, quoted, splitAreas, splitReference, unkey } from './address'
import { condRuleOn, formulasOf, isAnchored, validationOn, withFormulas } from './anchoredRules'
import { withOwnSeries } from './chartLines'
import { fileSheetAfter } from './fileLines'
import { newId } from './ids'
import { moveLists, shiftFilter, shiftTable } from './lists/movedLists'
import { followOrder, orderedMerge } from './lists/recordOrder'
import { shiftHiding } from './lists/storedHiding'
import { refreshTotals } from './lists/tables'
import { keepingRuns } from './lists/wideRuns'
import { moveOutputs, placeAfterMove } from './movedOutputs'
import { liftRanges } from './movedRanges'
import { sameValue } from './plain'
import type {
  AdvancedFilter,
  BookProps,
  CellPosition,
  CellRange,
  CellRecord,
  ChartDef,
  ChartSeriesDef,
  CondLimit,
  CustomView,
  ExtraMaps,
  MergeSpan,
  PivotDef,
  QueryDef,
  SheetFields,
  SheetPageSetup,
  SheetScenario,
  ViewLook,
} from './records'
import {
  type BlockMove,
  changeNamed,
  followMove,
  movesNamed,
  reachesAround,
  renameSheetIn,
  renameTableIn,
  rewriteRefs,
  shiftFormula,
} from './references'
import { changeWithRuns, hasRuns, joinRuns, partRuns, tabsOf } from './runs'
import {
  type Axis,
  limitOf,
  moveEntries,
  placeAfter,
  type Shift,
  shiftFrozen,
  shiftIn,
  shiftIndex,
  shiftKey,
  shiftLine,
  shiftMerge,
  shiftRange,
} from './shift'
import { planShift, type ShiftPlan, shiftAround } from './shiftSheet'
import type { Steps } from './slices'
import { blockMoved, carried, placedInOrder, reaching, renamed, withLink } from './together/carried'
import { hasGoneRows, rowParts } from './together/goneRows'
import { forward, type Move, type OrderMove } from './together/moves'
import { writeUntyped } from './together/untyped'
import { changeProp } from './undo/propSteps'
import type { Sheet, Workbook } from './workbook'

/** One change of rows, columns or names, seen from one sheet. */
interface Change {
  /**
   * A formula that stands on this sheet; `at` is the cell that it counts from, where there is one. With `isRule` its
   * references without $ mean other cells in each cell of a range that stays.
   */
  formula(formula: string, at?: CellPosition, isRule?: boolean, range?: CellRange): string
  /** What happens to the rows or columns of a sheet; without a name, of this one. */
  shiftOf(sheetName: string | null): Shift | null
}

// What moves alike in several records

const moveRange = (range: CellRange, shift: Shift | null) => (shift ? shiftRange(range, shift) : range)

/** A formula, or a plain value that merely stands where a formula may. */
const moveEntry = <T extends string | undefined>(
  text: T,
  change: Change,
  at?: CellPosition,
  isRule?: boolean,
  range?: CellRange,
): T => (text?.startsWith('=') ? change.formula(text, at, isRule, range) : text) as T

type Rule = { a?: string; b?: string; limits?: CondLimit[]; range: CellRange }

function moveOperands(rule: Rule, change: Change) {
  const { a, b, limits, range } = rule
  const at = { r: range.top, c: range.left }
  const isRule = isAnchored(rule)
  return {
    a: moveEntry(a, change, at, isRule, range),
    b: moveEntry(b, change, at, isRule, range),
    ...(limits && {
      limits: limits.map(limit => ({ ...limit, value: moveEntry(limit.value, change, at, isRule, range) })),
    }),
  }
}

/** A reference outside formulas, where a sheet's name needs no quotes. It keeps its form unless it moves. */
function moveReference(text: string, change: Change): string {
  if (!text) return text
  const areas = splitAreas(text)
  if (areas.length > 1) {
    const moved = areas.map(area => moveReference(area, change))
    return moved.filter(area => !area.includes('#REF!')).join(',') || '#REF!'
  }
  const { sheet, range } = splitReference(text)
  const formula = `=${sheet === null ? '' : quoted(sheet)}${range}`
  const moved = change.formula(formula)
  return moved === formula || moved === rewriteRefs(formula, reference => reference) ? text : moved.slice(1)
}

/** The row or column that takes the place of a deleted one is the next that is left. */
function moveIndex(i: number, axis: Axis, shift: Shift | null, column?: number): number {
  if (shift?.axis !== axis) return i
  return Math.min(placeAfter(i, shiftIn(shift, column, column)), limitOf(axis) - 1)
}

/** Rows or columns by number; deleted ones are left out. */
function moveIndexes(list: readonly number[], axis: Axis, shift: Shift | null): number[] {
  if (shift?.axis !== axis) return [...list]
  return list.map(i => shiftIndex(i, shift)).filter(i => i !== null)
}

/** What nothing is left of goes. */
const moveRest = (text: string, change: Change) => {
  const moved = moveReference(text, change)
  return moved.includes('#REF!') ? '' : moved
}

/** A series goes with its values. */
function moveSeries({ values, text, ...cells }: ChartSeriesDef, change: Change): ChartSeriesDef[] {
  const moved = moveRest(values, change)
  const rest = Object.entries(cells).flatMap(([name, reference]) => {
    const next = reference && moveRest(reference, change)
    return next ? [[name, next]] : []
  })
  return moved ? [{ ...Object.fromEntries(rest), ...(text !== undefined && { text }), values: moved }] : []
}

function moveChart(chart: ChartDef, change: Change): ChartDef {
  const { range, parts, series, titleCell, ...rest } = chart
  const moved: ChartDef = { ...rest, range: moveReference(range, change) }
  const title = titleCell && moveRest(titleCell.cells, change)
  if (title) moved.titleCell = { ...titleCell, cells: title }
  if (parts) {
    const cells = Object.entries(parts).map(([name, text]) => [name, moveRest(text, change)])
    moved.parts = Object.fromEntries(cells)
  }
  if (series) moved.series = series.flatMap(each => moveSeries(each, change))
  return withOwnSeries(chart, moved, text => moveRest(text, change))
}

function moveAdvanced(filter: AdvancedFilter, change: Change): AdvancedFilter | null {
  const range = moveRange(filter.range, change.shiftOf(null))
  return range && { ...filter, range, criteria: moveReference(filter.criteria, change) }
}

function movePage(page: SheetPageSetup, shift: Shift | null): SheetPageSetup {
  if (!shift) return page
  const { area, titleRows, titleCols, rowBreaks, colBreaks, ...moved }: SheetPageSetup = page
  const titles = ([first, last]: [number, number], axis: Axis): [number, number] | undefined => {
    const whole = { top: 0, left: 0, bottom: 0, right: 0 }
    const range =
      axis === 'rows' ? { ...whole, top: first, bottom: last } : { ...whole, left: first, right: last }
    const next = shift.axis === axis ? shiftRange(range, shift) : range
    return next ? (axis === 'rows' ? [next.top, next.bottom] : [next.left, next.right]) : undefined
  }
  const breaks = (list: number[], axis: Axis) => moveIndexes(list, axis, shift).filter(i => i > 0)
  return withoutGaps({
    ...moved,
    area: area && (shiftRange(area, shift) ?? undefined),
    titleRows: titleRows && titles(titleRows, 'rows'),
    titleCols: titleCols && titles(titleCols, 'cols'),
    rowBreaks: rowBreaks && breaks(rowBreaks, 'rows'),
    colBreaks: colBreaks && breaks(colBreaks, 'cols'),
  })
}

const moveFrozen = (count: number, axis: Axis, shift: Shift | null): number =>
  shift?.axis === axis ? shiftFrozen(count, shift) : count

function moveLook<L extends ViewLook>(look: L, change: Change): L {
  const shift = change.shiftOf(null)
  const moved = { ...look }
  if (look.freezeRows) moved.freezeRows = moveFrozen(look.freezeRows, 'rows', shift)
  if (look.freezeCols) moved.freezeCols = moveFrozen(look.freezeCols, 'cols', shift)
  if (look.hiddenRows) moved.hiddenRows = moveIndexes(look.hiddenRows, 'rows', shift)
  if (look.hiddenCols) moved.hiddenCols = moveIndexes(look.hiddenCols, 'cols', shift)
  if (look.filter) moved.filter = shiftFilter(look.filter, shift)
  if (look.advFilter) moved.advFilter = moveAdvanced(look.advFilter, change)
  if (look.page) moved.page = movePage(look.page, shift)
  return moved
}

/** A formula that stands in no record after rows or columns of `sheet`, its own or another, came or went. */
export const shiftedFormula = (formula: string, sheet: Sheet, isOwn: boolean, shift: Shift): string =>
  changeWithRuns(
    formula,
    () => tabsOf(sheet),
    each => shiftFormula(each, sheet.name, isOwn, shift),
  )

const shifting = (sheet: Sheet, isOwn: boolean, shift: Shift): Change => ({
  formula: formula => shiftedFormula(formula, sheet, isOwn, shift),
  shiftOf: () => (isOwn ? shift : null),
})

/** What stands in no record, such as in a view or an open dialog, follows rows or columns of `sheet`, its own or another. */
export const shiftLook = (look: ViewLook, ...shifted: Parameters<typeof shifting>): ViewLook =>
  moveLook(look, shifting(...shifted))

export const shiftReference = (text: string, ...shifted: Parameters<typeof shifting>): string =>
  moveReference(text, shifting(...shifted))

export const shiftChart = (chart: ChartDef, ...shifted: Parameters<typeof shifting>): ChartDef =>
  moveChart(chart, shifting(...shifted))

export function shiftFields<P extends PivotFields>(pivot: P, ...shifted: Parameters<typeof shifting>): P {
  const change = shifting(...shifted)
  return { ...pivot, source: moveReference(pivot.source, change), ...moveFields(pivot, change) }
}

/** What stands in no record, under a sheet's new name. */
export function renameInLook(look: ViewLook, from: string, name: string): ViewLook {
  return moveLook(look, { formula: formula => renameSheetIn(formula, from, name), shiftOf: () => null })
}

const MAX_CHANGING_CELLS = 32

/** The changing cells of a scenario: at most 32, and at most 32 rows and columns of each range. */
export function scenarioCells(text: string): [number, number][] {
  const cells: [number, number][] = []
  for (const part of text.split(/[,،;]/)) {
    const range = parseRange(part)
    if (!range) continue
    for (let r = range.top; r <= Math.min(range.bottom, range.top + 31); r++) {
      for (let c = range.left; c <= Math.min(range.right, range.left + 31); c++) cells.push([r, c])
    }
  }
  return cells.slice(0, MAX_CHANGING_CELLS)
}

function moveScenario(scenario: SheetScenario, change: Change): SheetScenario | null {
  const values = scenario.values.map(value => moveEntry(value, change))
  const shift = change.shiftOf(null)
  if (!shift) return { ...scenario, values }
  const old = scenarioCells(scenario.cells)
  const moved = old.map(([r, c]) => shiftKey(key(r, c), shift))
  if (moved.every((k, i) => k === key(...old[i]))) return { ...scenario, values }
  // Each value belongs to a cell by its place in the list, so the cells are named one by one.
  const kept = moved.flatMap((k, i) =>
    k === null ? [] : [{ name: cellName(...unkey(k)), value: values[i] ?? '' }],
  )
  if (!kept.length) return null
  return { ...scenario, cells: kept.map(cell => cell.name).join(','), values: kept.map(cell => cell.value) }
}

function movePivot(pivot: PivotDef, change: Change): PivotDef {
  const shift = change.shiftOf(null)
  const at = { r: moveIndex(pivot.at.r, 'rows', shift, pivot.at.c), c: moveIndex(pivot.at.c, 'cols', shift) }
  const moved: PivotDef = { ...pivot, source: moveReference(pivot.source, change), at }
  if (pivot.out) moved.out = moveRange(pivot.out, shift) ?? undefined
  return withoutGaps({ ...moved, ...moveFields(pivot, change) })
}

type PivotFields = Pick<PivotDef, 'source' | 'rows' | 'cols' | 'values'> & Partial<PivotDef>

/** Fields are columns counted within the source, so they change when columns come or go inside it. */
function moveFields(pivot: PivotFields, change: Change): Partial<PivotDef> {
  const { sheet, range } = splitReference(pivot.source)
  const source = parseRange(range)
  const shift = change.shiftOf(sheet)
  const next = source && shift?.axis === 'cols' ? shiftRange(source, shift) : null
  if (!source || !shift || !next) return {}
  const field = (i: number) => {
    if (i < 0) return i
    const c = shiftIndex(source.left + i, shift)
    return c === null ? null : c - next.left
  }
  const fields = (list: number[]) => list.map(field).filter(i => i !== null)
  const byField = <V>(record: Record<string, V>) =>
    Object.fromEntries(
      Object.entries(record).flatMap(([i, value]) => {
        const moved = field(Number(i))
        return moved === null ? [] : [[moved, value]]
      }),
    ) as Record<string, V>
  const shown = [...pivot.rows, ...pivot.cols, ...pivot.values.map(({ col }) => col)]
  return {
    rows: fields(pivot.rows),
    cols: fields(pivot.cols),
    values: pivot.values.flatMap(value => {
      const col = field(value.col)
      return col === null ? [] : [{ ...value, col }]
    }),
    filters: pivot.filters && byField(pivot.filters),
    groups: pivot.groups && byField(pivot.groups),
    ...(shown.some(i => field(i) === null) && { stale: true }),
  }
}

/** The block of a query's last load grows and shrinks with its rows and columns. */
function moveTarget(target: QueryDef['target'], shift: Shift | null): QueryDef['target'] {
  if (!shift) return target
  const { sheetId, r, c, rows, cols, columns, titles, contents, records } = target
  const block =
    rows && cols ? shiftRange({ top: r, left: c, bottom: r + rows - 1, right: c + cols - 1 }, shift) : null
  const left = moveIndex(c, 'cols', shift)
  const columnAfter = (i: number) => {
    const place = i < 0 ? null : shift.axis === 'cols' ? shiftIndex(c + i, shift) : c + i
    return place === null ? -1 : place - left
  }
  return {
    sheetId,
    r: moveIndex(r, 'rows', shift),
    c: left,
    ...(block && { rows: block.bottom - block.top + 1, cols: block.right - block.left + 1 }),
    ...(block && columns && { columns: columns.map(columnAfter) }),
    ...(block && titles && { titles }),
    ...(block && contents && { contents }),
    ...(block && records && { records }),
  }
}

// The registry

/** Records that are dropped where nothing is left of them. */
function moveEach<R extends { range: CellRange }>(
  list: readonly R[],
  change: Change,
  more: (record: R) => Partial<R> | null = () => ({}),
): R[] | null {
  const moved = list.flatMap(record => {
    const range = moveRange(record.range, change.shiftOf(null))
    const rest = range && more(record)
    return range && rest ? [withoutGaps({ ...record, range, ...rest })] : []
  })
  return moved.length ? moved : null
}

/** Formulas are moved as they read for the first cell that is left, and then stated for the range's new first cell. */
function moveRules<R extends Rule>(
  rules: readonly R[],
  change: Change,
  ruleOn: (rule: R, range: CellRange) => R,
): R[] | null {
  const whole = change.shiftOf(null)
  return moveEach(rules, change, rule => {
    if (!whole) return moveOperands(rule, change) as Partial<R>
    const { top, left, right } = rule.range
    const shift = shiftIn(whole, left, right)
    if (isAnchored(rule) && formulasOf(rule).some(formula => reachesAround(formula, { r: top, c: left }))) {
      const moved = ruleOn(rule, shiftRange(rule.range, shift)!)
      return withFormulas(moved, formula => changeNamed(formula, change.formula))
    }
    const [first, last] = shift.axis === 'rows' ? (['top', 'bottom'] as const) : (['left', 'right'] as const)
    let i = rule.range[first]
    while (i < rule.range[last] && shiftIndex(i, shift) === null) i++
    const operands = moveOperands(ruleOn(rule, { ...rule.range, [first]: i }), change)
    // Whole columns keep their range when rows are inserted at the top.
    const range = shiftRange(rule.range, shift)!
    return ruleOn({ ...rule, ...operands, range: { ...range, [first]: placeAfter(i, shift) } }, range)
  })
}

/** Fields of a sheet; null removes the field. */
const FIELDS: { [F in keyof SheetFields]?: (value: NonNullable<SheetFields[F]>, change: Change) => unknown } =
  {
    freezeRows: (count, change) => moveFrozen(count, 'rows', change.shiftOf(null)) || null,
    freezeCols: (count, change) => moveFrozen(count, 'cols', change.shiftOf(null)) || null,
    filter: (filter, change) => shiftFilter(filter, change.shiftOf(null)),
    page: (page, change) => movePage(page, change.shiftOf(null)),
    validations: (rules, change) => moveRules(rules, change, validationOn),
    cond: (rules, change) => moveRules(rules, change, condRuleOn),
    advFilter: moveAdvanced,
    hiding: (hiding, change) => {
      const shift = change.shiftOf(null)
      return shift?.axis === 'rows' ? shiftHiding(hiding, shift) : hiding
    },
    dataTables: (tables, change) =>
      moveEach(tables, change, ({ rowInput, colInput }) => {
        const inputs = {
          rowInput: rowInput && moveReference(rowInput, change),
          colInput: colInput && moveReference(colInput, change),
        }
        return Object.values(inputs).includes('#REF!') ? null : inputs
      }),
    scenarios: (scenarios, change) => {
      const moved = scenarios
        .map(scenario => moveScenario(scenario, change))
        .filter(scenario => scenario !== null)
      return moved.length ? moved : null
    },
    editRanges: (ranges, change) => moveEach(ranges, change),
    sheetViews: (views, change) => views.map(view => moveLook(view, change)),
    // Nobody sees them here, so none goes with its rows: like objects, it moves to those that are left.
    fileShapes: (shapes, change) => {
      const shift = change.shiftOf(null)
      return shapes.map(shape => {
        const [r, c] = [moveIndex(shape.range.top, 'rows', shift), moveIndex(shape.range.left, 'cols', shift)]
        const range = moveRange(shape.range, shift) ?? { top: r, left: c, bottom: r, right: c }
        return { ...shape, range }
      })
    },
  }

/** Maps of a sheet: an entry's new key and record, or null when it goes. */
const MAPS: {
  [N in keyof ExtraMaps]: (k: string, record: ExtraMaps[N], change: Change) => [string, ExtraMaps[N]] | null
} = {
  objects: (k, object, change) => {
    const shift = change.shiftOf(null)
    const { anchor, chart, filter } = object
    const moved = { ...object }
    moved.anchor = {
      ...anchor,
      r: moveIndex(anchor.r, 'rows', shift, anchor.c),
      c: moveIndex(anchor.c, 'cols', shift),
    }
    if (chart) moved.chart = moveChart(chart, change)
    if (filter && shift?.axis === 'cols') {
      const col = shiftIndex(filter.col, shift)
      if (col === null) return null // a slicer without its column has nothing to filter
      moved.filter = { ...filter, col }
    }
    return [k, moved]
  },
  tables: (k, table, change) => {
    const moved = shiftTable(table, change.shiftOf(null))
    return moved && [k, moved]
  },
  sparks: (k, spark, change) => atCell(k, { ...spark, range: moveReference(spark.range, change) }, change),
  comments: atCell,
  pivots: (k, pivot, change) => [k, movePivot(pivot, change)],
}

/** Of an object that stands on no sheet for a while. */
export const shiftObject = (
  object: ExtraMaps['objects'],
  ...shifted: Parameters<typeof shifting>
): ExtraMaps['objects'] => MAPS.objects('', object, shifting(...shifted))?.[1] ?? object

function atCell<V>(k: string, record: V, change: Change): [string, V] | null {
  const shift = change.shiftOf(null)
  const moved = shift ? shiftKey(k, shift) : k
  return moved === null ? null : [moved, record]
}

/** Properties of the workbook. `on` gives the change as seen from a sheet, or from none. */
const PROPS: {
  [P in keyof BookProps]?: (
    value: NonNullable<BookProps[P]>,
    on: (sheetId?: string) => Change,
  ) => BookProps[P]
} = {
  names: (names, on) =>
    Object.fromEntries(
      Object.entries(names).map(([k, def]) => {
        const { formula } = on(def.scope)
        const moved = (ref: string) => changeNamed(ref, formula)
        return [k, { ...def, ref: def.ref.startsWith('=') ? moved(def.ref) : moved(`=${def.ref}`).slice(1) }]
      }),
    ),
  queries: (queries, on) =>
    Object.fromEntries(
      Object.entries(queries).map(([id, query]) => {
        const { source, target } = query
        const moved = moveTarget(target, on(target.sheetId).shiftOf(null))
        const range = source.range && moveReference(source.range, on())
        return [id, { ...query, source: range ? { ...source, range } : source, target: moved }]
      }),
    ),
  customViews: (views, on) =>
    views.map((view): CustomView => {
      const change = on(view.sheetId)
      const shift = change.shiftOf(null)
      const active = {
        r: moveIndex(view.active.r, 'rows', shift),
        c: moveIndex(view.active.c, 'cols', shift),
      }
      return { ...moveLook(view, change), active }
    }),
}

/** Lets everything but the cells follow a change, which is given as seen from each sheet. */
function follow(book: Workbook, on: (sheet: Sheet | null) => Change): void {
  for (const sheet of book.sheets()) {
    const change = on(sheet)
    for (const [name, move] of Object.entries(FIELDS)) {
      const value = sheet.map.get(name)
      if (value === undefined || value === null) continue
      const moved = (move as (value: unknown, change: Change) => unknown)(value, change)
      if (!sameValue(moved, value)) book.setSheet(sheet.id, { [name]: moved })
    }
    for (const [name, move] of Object.entries(MAPS)) {
      const map = sheet.peek(name as keyof ExtraMaps) as Y.Map<any> | null
      if (map) moveEntries(map, (k, record) => (move as any)(k, record, change))
    }
  }
  for (const [name, move] of Object.entries(PROPS)) {
    const value = book.props.get(name)
    if (!value) continue
    const moved = (move as any)(value, (id?: string) => on(id ? book.sheet(id) : null))
    if (!sameValue(moved, value)) changeProp(book, name as keyof BookProps, value, moved)
  }
}

type IsWritten = (sheet: Sheet, r: number, c: number) => boolean

type Rewrite = (
  formula: string,
  sheet: Sheet | null,
  at?: CellPosition,
  isRule?: boolean,
  range?: CellRange,
) => string
type RewriteCell = (record: CellRecord, sheet: Sheet, at: CellPosition) => CellRecord

/**
 * Rewrites every formula and reference of the workbook, each as seen from its sheet, or from none. Cells that the same
 * step has written already are left out: Undo would lose one that a step writes twice.
 */
export function rewriteFormulas(
  book: Workbook,
  rewrite: Rewrite,
  isWritten?: IsWritten,
  rewriteCell: RewriteCell = (record, sheet, at) => renamed(record, f => rewrite(f, sheet, at)),
): void {
  const on = (sheet: Sheet | null): Change => ({
    formula: (formula, at, isRule, range) => rewrite(formula, sheet, at, isRule, range),
    shiftOf: () => null,
  })
  const rewritten = (record: CellRecord, sheet: Sheet, at: CellPosition) =>
    withLink(record.f ? rewriteCell(record, sheet, at) : record, formula => rewrite(formula, sheet))
  const rewriteOn = (sheet: Sheet) =>
    moveEntries(sheet.cells, (k, record): [string, CellRecord] => {
      if (!record.f && !record.link) return [k, record]
      const [r, c] = unkey(k)
      return [k, isWritten?.(sheet, r, c) ? record : rewritten(record, sheet, { r, c })]
    })
  writeUntyped(book.ydoc, () => book.sheets().forEach(rewriteOn))
  for (const held of book.heldFormulas) held(rewritten)
  follow(book, on)
}

/** The same for formulas that have more or fewer records at the ends of their ranges now. */
export const rewriteEnds = (book: Workbook, rewrite: Rewrite): void =>
  rewriteFormulas(book, rewrite, undefined, (record, sheet, at) =>
    reaching(record, sheet, formula => rewrite(formula, sheet, at)),
  )

/** Rewrites what the charts of the workbook draw, each as seen from its sheet. */
export function rewriteCharts(book: Workbook, rewrite: (formula: string, sheet: Sheet) => string): void {
  for (const sheet of book.sheets()) {
    const change: Change = { formula: formula => rewrite(formula, sheet), shiftOf: () => null }
    const objects = sheet.peek('objects')
    if (objects)
      moveEntries(objects, (k, object) => [
        k,
        object.chart ? { ...object, chart: moveChart(object.chart, change) } : object,
      ])
  }
}

/**
 * Inserts (`count` above 0) or deletes rows or columns, with all that is tied to them, as one step.
 * False when filled cells would be pushed off the sheet: then nothing changes.
 */
export function shiftCells(book: Workbook, sheet: Sheet, what: Axis, at: number, count: number): boolean {
  return shiftLines(book, sheet, { axis: what, at, count })
}

/** What rows or columns of `sheet` that come or go mean for a sheet, or for none. */
function shiftOn(sheet: Sheet, shift: Shift): (here: Sheet | null) => Change {
  const { name } = sheet
  const wanted = name.toLowerCase()
  return here => ({
    formula: shifting(sheet, here === sheet, shift).formula,
    shiftOf: other => ((other === null ? here === sheet : other.toLowerCase() === wanted) ? shift : null),
  })
}

/** What rows that change places with deleted ones among them mean for what names them by their place. */
function orderOn(sheet: Sheet, move: OrderMove): (here: Sheet | null) => Change {
  const { returns, deletions } = rowParts(move)
  return here => {
    const isHere = here === sheet
    const shiftAll = (formula: string, shifts: readonly Shift[]) =>
      shifts.reduce((now, shift) => shiftFormula(now, sheet.name, isHere, shift), formula)
    return {
      formula: (formula, _at, isRule) =>
        isRule
          ? formula
          : shiftAll(placedInOrder(shiftAll(formula, returns), sheet, isHere, move), deletions),
      shiftOf: () => null,
    }
  }
}

/** Deleted rows and columns get a name, by which they are known when they come back. */
export const named = <S extends Shift>(shift: S): S =>
  shift.count < 0 && !shift.deletion ? { ...shift, deletion: newId() } : shift

/** What can be read of a shift before it is made. */
export const plannedShift = (sheet: Sheet, shift: Shift): Steps<ShiftPlan> => planShift(sheet, named(shift))

/** The same, also for rows or columns that do not stand together: all in one pass. */
export const shiftLines = (book: Workbook, sheet: Sheet, lines: Shift, plan?: ShiftPlan): boolean =>
  keepingRuns(book, sheet, lines, () => shiftMerged(book, sheet, lines, plan))

/** The same where the steps of several people are brought together: what else belongs to a step comes with it. */
export function shiftMerged(book: Workbook, sheet: Sheet, lines: Shift, plan?: ShiftPlan): boolean {
  if (!lines.count) return true
  if (lines.count > 0 && pushesOff(sheet, lines)) return false
  const shift = plan?.shift ?? named(lines)
  book.moving(sheet, { kind: 'shift', ...shift }, () => {
    moveLines(book, sheet, shift, plan)
    if (shift.axis === 'rows') refreshTotals(sheet)
  })
  return true
}

/** Only moves what is there, as a file's own parts are moved: no formula says more than it did. */
export function moveLines(book: Workbook, sheet: Sheet, shift: Shift, plan?: ShiftPlan): void {
  book.moving(sheet, { kind: 'shift', ...shift }, () => {
    book.shift(sheet, shift, plan)
    follow(book, shiftOn(sheet, shift))
  })
}

/** What a property of the workbook that is kept aside says after moves of others. */
export const movedProp = <V extends object>(
  book: Workbook,
  name: keyof BookProps,
  value: V,
  moves: readonly { sheetId: string; move: Move }[],
): V =>
  moves.reduce((now, { sheetId, move }) => {
    const sheet = book.sheet(sheetId)
    if (!sheet || !PROPS[name] || (move.kind === 'order' && !hasGoneRows(move))) return now
    const on = move.kind === 'order' ? orderOn(sheet, move) : shiftOn(sheet, move)
    return (PROPS[name] as any)(now, (id?: string) => on(id ? book.sheet(id) : null))
  }, value)

/** Everything but the cells of the sheet follows a move; those are written by the caller. */
export function followAround(book: Workbook, sheet: Sheet, move: Move): void {
  if (move.kind === 'shift') {
    shiftAround(book, sheet, move)
    follow(book, shiftOn(sheet, move))
    return
  }
  followOrder(book, sheet, move)
  if (!hasGoneRows(move)) return
  for (const other of book.sheets())
    if (other !== sheet)
      moveEntries(other.cells, (k, record) => [k, carried(record, [move], sheet, other, k)!])
  follow(book, orderOn(sheet, move))
}

/**
 * An entry of one of a sheet's maps that is kept aside, or one of its fields, after a move on `sheet`: its key and what it
 * says then. Null when its place is gone.
 */
export function movedEntry(
  on: Sheet,
  part: string | undefined,
  k: string,
  value: any,
  sheet: Sheet,
  move: Move,
): [string, unknown] | null {
  const isHere = on === sheet
  if (part === 'cells') {
    const to = isHere ? forward(move, k) : k
    return to === null ? null : [to, carried(value, [move], sheet, on, k)]
  }
  if (move.kind === 'order') {
    if (part === 'merges') return isHere ? orderedMerge(k, value, move) : [k, value]
    const isAtCell = part === 'comments' || part === 'sparks'
    const to = isHere && isAtCell ? forward(move, k) : k
    if (to === null) return null
    return hasGoneRows(move) && value !== null && !isAtCell
      ? changedEntry(part, k, value, orderOn(sheet, move)(on))
      : [to, value]
  }
  if (part === 'rows' || part === 'cols')
    return isHere && move.axis === part ? shiftLine(k, value, move) : [k, value]
  if (part === 'merges' || value === null)
    return isHere && part !== undefined ? placeOf(part, k, value, move) : [k, value]
  if (part === undefined && k === 'fromFile') return [k, isHere ? fileSheetAfter(value, move) : value]
  return changedEntry(part, k, value, shiftOn(sheet, move)(on))
}

function changedEntry(
  part: string | undefined,
  k: string,
  value: any,
  change: Change,
): [string, unknown] | null {
  const moveIt: any = part === undefined ? FIELDS[k as keyof SheetFields] : MAPS[part as keyof ExtraMaps]
  if (!moveIt) return [k, value]
  return part === undefined ? [k, moveIt(value, change)] : moveIt(k, value, change)
}

/** Where no entry stands, only the key moves. */
function placeOf(part: string, k: string, value: MergeSpan | null, shift: Shift): [string, unknown] | null {
  if (value && part === 'merges') return shiftMerge(k, value, shift)
  if (part !== 'merges' && part !== 'comments' && part !== 'sparks') return [k, value]
  const to = shiftKey(k, shift)
  return to === null ? null : [to, value]
}

function pushesOff(sheet: Sheet, { axis, at, count }: Shift): boolean {
  const first = Math.max(at, limitOf(axis) - count)
  if (sheet.usedEnd()[axis === 'rows' ? 'row' : 'col'] < first) return false
  for (const [k, record] of sheet.cells.entries()) {
    const i = unkey(k)[axis === 'rows' ? 0 : 1]
    if (i >= first && (record.f || record.v !== undefined)) return true
  }
  return false
}

/**
 * Everything but the written cells follows blocks of cells that moved on their own from `source`, in this order;
 * conditional formats do so with `withLooks`.
 */
export function followBlocks(
  book: Workbook,
  source: Sheet,
  to: Sheet,
  isWritten: IsWritten,
  moves: readonly BlockMove[],
  withLooks: boolean,
): void {
  const putRanges = moves.map(move => liftRanges(book, source, to, move, withLooks))
  const named = movesNamed(moves)
  rewriteFormulas(
    book,
    (formula, sheet, _at, isRule, range) => {
      const name = sheet?.name ?? ''
      const rule = isRule && range ? { range } : undefined
      const follow = (now: string, move: BlockMove) =>
        changeWithRuns(
          now,
          () => tabsOf(source),
          each => followMove(each, name, name, move, rule),
        )
      return named(formula).reduce(follow, formula)
    },
    isWritten,
    (record, sheet) =>
      (record.whole ? moves : named(record.f!)).reduce(
        (now, move) => recordAfter(now, [source, to], move, sheet),
        record,
      ),
  )
  for (const move of moves) {
    moveLists(source, to, move)
    moveOutputs(book, source, to, placeAfterMove(move))
  }
  // The last one taken out goes back first: each knows the order in which it found them.
  for (const put of putRanges.reverse()) put()
}

/** What a cell on the sheet `on` says after the move; of a run of sheets, only the one that the block has left parts. */
function recordAfter(record: CellRecord, sheets: [Sheet, Sheet], move: BlockMove, on: Sheet): CellRecord {
  if (!record.f || !hasRuns(record.f)) return blockMoved(record, sheets, move, on)
  const tabs = tabsOf(sheets[0])
  const follow = (formula: string) => followMove(formula, on.name, on.name, move)
  const parted = renamed(record, formula => partRuns(formula, tabs, follow))
  const next = blockMoved(parted, sheets, move, on)
  return next === record ? record : renamed(next, formula => joinRuns(formula, tabs))
}

/** A cell that moved from `home` to `here` with its block: a link to cells goes where they are by then. */
export const linkMoved = (record: CellRecord, home: Sheet, here: Sheet, move: BlockMove): CellRecord =>
  withLink(record, formula => followMove(formula, home.name, here.name, move))

/** Gives a sheet another name, with everything that names it. The caller sees to it that the name is free. */
export function renameSheet(book: Workbook, sheet: Sheet, name: string): void {
  const from = sheet.name
  if (from === name) return
  book.transact(() => {
    book.setSheet(sheet.id, { name })
    rewriteFormulas(book, formula => renameSheetIn(formula, from, name))
  })
}

/** Gives a table another name, with every formula that names it. The caller sees to it that the name is free. */
export function renameTable(book: Workbook, sheet: Sheet, id: string, name: string): void {
  const table = sheet.peek('tables')?.get(id)
  if (!table || table.name === name) return
  book.transact(() => {
    sheet.tables.set(id, { ...table, name })
    rewriteFormulas(book, formula => renameTableIn(formula, table.name, name))
  })
}
