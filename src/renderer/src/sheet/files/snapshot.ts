// Snapshots: a workbook with its results at one moment, as a plain value from which a worker writes a file.

import { withSigns } from '../../office'
import { type Calc, Ref, type SpillBlock } from '../calc'
import type { ChartData } from '../charts'
import { unkey } from '../model/address'
import { withFormulas } from '../model/anchoredRules'
import { cellIndex } from '../model/cellIndex'
import { layoutOf } from '../model/layout'
import { filteredRows } from '../model/lists/filteredRows'
import { fixedRange } from '../model/lists/tableRemoval'
import type {
  BookProps,
  BookSheetData,
  CellKey,
  CellRange,
  CellRecord,
  CellStyle,
  CellValue,
  ChartDef,
  ColProps,
  RowProps,
  SheetCommentThread,
  SheetFields,
  SheetObject,
  TableDef,
} from '../model/records'
import { formulaRefs, sheetPrefix } from '../model/references'
import { followsContents, resultWidths } from '../model/resultWidths'
import { STEP, type Steps } from '../model/slices'
import { autoFormatOf } from '../model/text/cellText'
import { storedOrder, storedOrderOf, withPlainDates } from '../model/text/storedOrder'
import type { DateOrder } from '../model/text/typedDates'
import { type Sheet, sheetInFront, type Workbook } from '../model/workbook'
import { storedRule } from '../validation'

/** An object as a file has it: its box is the one that it covers when it is turned. */
export type PlacedObject = Omit<SheetObject, 'kind' | 'src' | 'spec' | 'chart' | 'filter'> & {
  /** None for a picture in a cell. */
  id?: string
} & (
    | { src: string; isOfChart?: boolean } // a data address of a PNG, JPEG or GIF picture
    | { chart: ChartDef; data: ChartData }
  )

export interface SheetSnapshot extends SheetFields {
  id: string
  /** Of the dates that formulas give. */
  order: DateOrder
  keys: CellKey[]
  /** Beside `keys`. */
  records: CellRecord[]
  /** Of the records that have a formula, in their order. An error is a plain record with its message. */
  results: CellValue[]
  /** With the number formats that their rows under the first show. */
  spills: (SpillBlock & { formats: (string | null)[] })[]
  /** With the heights of rows that grew with their text, which `grown` names. */
  rows: Record<string, RowProps>
  grown: number[]
  /** With the widths of columns that are wider for results, of which `narrow` has what is stored. */
  cols: Record<string, ColProps>
  narrow: Record<string, ColProps>
  filtered: number[]
  merges: CellRange[]
  tables: TableDef[]
  comments: Record<CellKey, SheetCommentThread>
  /** From the lowest to the highest. */
  objects: PlacedObject[]
  /** What lies over and between the cells, as it is stored: only for a workbook that keeps its file. */
  stored?: StoredMaps
}

export type StoredMaps = Pick<BookSheetData, 'objects' | 'tables' | 'sparks' | 'pivots'>

export interface BookSnapshot {
  sheets: SheetSnapshot[]
  props: Pick<BookProps, 'names' | 'docProps' | 'sensitivity' | 'theme' | 'protectBook' | 'calc' | 'front'>
}

/** Works out all formulas, so that the snapshot that follows finds their results ready. */
export function* calculateAll(book: Workbook, calc: Calc): Steps<void> {
  let count = 0
  for (const sheet of book.sheets()) {
    for (const [k, { f }] of sheet.cells.entries()) {
      if (f) calc.value(sheet, ...unkey(k))
      count += f ? 16 : 1
      if (count < STEP) continue
      count = 0
      yield
    }
  }
}

/** With signs in place of pictures, as what was read of the file is kept. */
export function storedMaps(sheet: Sheet): StoredMaps {
  const maps = (['objects', 'tables', 'sparks', 'pivots'] as const).flatMap(name => {
    const map = sheet.peek(name)
    return map?.size ? [[name, withSigns(map.toJSON())]] : []
  })
  return Object.fromEntries(maps)
}

/**
 * Stored records are never changed, so it shares them with the workbook. Objects are added by `drawPictures`. Without
 * results nothing is worked out for it.
 */
export function snapshotOf(book: Workbook, calc: Calc, hasResults = true): BookSnapshot {
  return {
    sheets: book.sheets().map(sheet => sheetSnapshot(sheet, calc, hasResults)),
    props: {
      names: writtenNames(book),
      docProps: book.prop('docProps'),
      sensitivity: book.prop('sensitivity'),
      theme: book.prop('theme'),
      protectBook: book.prop('protectBook'),
      calc: book.prop('calc'),
      front: sheetInFront(book).id,
    },
  }
}

function writtenNames(book: Workbook): BookProps['names'] {
  const order = storedOrder(book)
  const names = Object.entries(book.prop('names') ?? {})
  return Object.fromEntries(
    names.map(([key, name]) => [key, { ...name, ref: withPlainDates(name.ref, order) }]),
  )
}

/** The formula of a rule with the cells of the tables that it names: other programs take a file with such rules for damaged. */
function withoutTables(formula: string, sheet: Sheet, calc: Calc): string {
  let result = formula
  for (const { text, start, end, named } of formulaRefs(formula, true).reverse()) {
    const cells = named ? calc.resolve(text, sheet) : null
    if (!(cells instanceof Ref)) continue
    const prefix = cells.sheet === sheet ? '' : sheetPrefix(cells.sheet.name)
    result = result.slice(0, start) + prefix + fixedRange(cells.range, '$') + result.slice(end)
  }
  return result
}

function sheetSnapshot(sheet: Sheet, calc: Calc, hasResults: boolean): SheetSnapshot {
  const keys: CellKey[] = []
  const records: CellRecord[] = []
  const results: CellValue[] = []
  const order = storedOrderOf(sheet)
  const ofCells = (formula: string) => withPlainDates(withoutTables(formula, sheet, calc), order)
  sheet.cells.forEach((record, k) => {
    keys.push(k)
    const f = record.f && withPlainDates(record.f, order)
    records.push(f === record.f ? record : { ...record, f })
    if (record.f && hasResults) results.push(calc.value(sheet, ...unkey(k)))
  })
  const rows: Record<string, RowProps> = sheet.rows.toJSON()
  const cols: Record<string, ColProps> = sheet.cols.toJSON()
  const narrow: Record<string, ColProps> = {}
  for (const [c, w] of resultWidths(sheet)) {
    if (!followsContents(cols[c]) || w <= (cols[c]?.w ?? 0)) continue
    narrow[c] = cols[c] ?? {}
    cols[c] = { ...cols[c], w, auto: true }
  }
  const layout = layoutOf(sheet)
  const spills = hasResults ? calc.spillsOf(sheet) : []
  const grown = [...cellIndex(sheet.cells).tallText.keys()].filter(r => !rows[r])
  for (const r of grown) rows[r] = { h: layout.rowH(r), auto: true }
  return {
    ...sheet.info(),
    order,
    cond: sheet.field('cond')?.map(rule => withFormulas(rule, ofCells)),
    validations: sheet.field('validations')?.map(rule => withFormulas(storedRule(rule, { order }), ofCells)),
    keys,
    records,
    results,
    spills: spills.map(spill => ({ ...spill, formats: formatsOf(calc, sheet, spill) })),
    rows,
    grown,
    cols,
    narrow,
    filtered: hasResults ? [...filteredRows(sheet, calc)] : [],
    merges: sheet.mergeList(),
    tables: [...(sheet.peek('tables')?.values() ?? [])],
    comments: sheet.peek('comments')?.toJSON() ?? {},
    objects: [],
  }
}

/** For each column the format of its first number that the formula's own cell does not show. */
function formatsOf(calc: Calc, sheet: Sheet, { range, rows }: SpillBlock): (string | null)[] {
  return rows[0].map((_, i) => {
    const first = rows.findIndex((row, r) => r + i > 0 && typeof row[i] === 'number')
    return (first >= 0 && calc.spilledFormat(sheet, range.top + first, range.left + i)) || null
  })
}

// The cells of a snapshot, as writers go through them

export interface WrittenCell {
  value: CellValue
  f?: string
  s?: CellStyle
  link?: string
  note?: string
  pic?: string
  /** The block that its formula fills. */
  spill?: CellRange
  /** In place of `f`: the formula as an XLSX writes it. */
  formulaXml?: string
}

export class CellRows {
  /** By row and column, with holes. */
  readonly rows: WrittenCell[][] = []

  constructor({ keys, records, results, spills, order }: SheetSnapshot) {
    let next = 0
    keys.forEach((k, i) => {
      const record = records[i]
      const { v = null, f, s, link, note, pic } = record
      const fmt = f && !s?.fmt && autoFormatOf(record, order)
      const [r, c] = unkey(k)
      this.rows[r] ??= []
      this.rows[r][c] = { value: f ? results[next++] : v, f, s: fmt ? { ...s, fmt } : s, link, note }
      if (pic) this.rows[r][c].pic = pic
    })
    for (const { range, rows, formats } of spills) {
      this.each(range, (cell, r, c) => {
        cell.value = rows[r - range.top]?.[c - range.left] ?? 0
        const fmt = formats[c - range.left]
        if (fmt && typeof cell.value === 'number' && !cell.f && !cell.s?.fmt) cell.s = { ...cell.s, fmt }
      })
      this.at(range.top, range.left).spill = range
    }
  }

  /** Made when it is not there. */
  at(r: number, c: number): WrittenCell {
    this.rows[r] ??= []
    this.rows[r][c] ??= { value: null }
    return this.rows[r][c]
  }

  each(
    { top, left, bottom, right }: CellRange,
    visit: (cell: WrittenCell, r: number, c: number) => void,
  ): void {
    for (let r = top; r <= bottom; r++) for (let c = left; c <= right; c++) visit(this.at(r, c), r, c)
  }

  get width(): number {
    return this.rows.reduce((most, row) => Math.max(most, row.length), 0)
  }
}
