// The workbook as it was opened, with the same rows and columns moved since: what today's is compared with.

import * as Y from 'yjs'
import { isSameRecord } from '../../../../office'
import { Calc } from '../../../calc'
import { type ChartData, chartDataInFile } from '../../../charts'
import { key } from '../../../model/address'
import { loadBookData } from '../../../model/bookData'
import { shiftsSince } from '../../../model/fileLines'
import { filteredRows } from '../../../model/lists/filteredRows'
import { moveLines, renameSheet } from '../../../model/positions'
import type {
  BookData,
  BookSheetData,
  CellRecord,
  CellValue,
  ChartDef,
  FileSheet,
} from '../../../model/records'
import { type Shift, shiftIndex } from '../../../model/shift'
import { Workbook } from '../../../model/workbook'
import { type BookSnapshot, type SheetSnapshot, snapshotOf, storedMaps } from '../../snapshot'

export interface MovedLines {
  /** Its place among the sheets of the file. */
  sheet: number
  shift: Shift
}

export interface Renamed {
  /** Its place among the sheets of the file. */
  sheet: number
  from: string
  to: string
}

interface LiveBook {
  book: Workbook
  calc: Calc
}

export class Then {
  readonly moves: readonly MovedLines[]
  readonly renames: readonly Renamed[]
  private live: LiveBook | undefined
  private opened: LiveBook | undefined
  private whole: BookSnapshot | undefined
  private bare: BookSnapshot | undefined

  constructor(
    private readonly read: BookData,
    now: BookSnapshot,
  ) {
    const froms = now.sheets.flatMap(({ fromFile }) => fromFile ?? [])
    this.moves = froms.flatMap((from: FileSheet) =>
      shiftsSince(from).map(shift => ({ sheet: from.sheet, shift })),
    )
    this.renames = renamesIn(read, now)
  }

  /** Cells stand elsewhere, or are called otherwise. */
  get hasMoved(): boolean {
    return this.moves.length > 0 || this.renames.length > 0
  }

  /** The stored cells of a sheet, by their keys. */
  cells(sheet: number): Readonly<Record<string, CellRecord>> {
    if (!this.hasMoved) return this.read.sheets[sheet].cells ?? {}
    return this.book.book.sheets()[sheet].cells.toJSON()
  }

  /** Where the sheet with this id stands among those of the file, once anything has moved. */
  placeOf = (id: string): number => this.book.book.sheets().findIndex(sheet => sheet.id === id)

  /** The tables of a sheet as the file has them. */
  tablesRead = (sheet: number) => this.read.sheets[sheet].tables ?? {}

  /** What a chart showed. */
  chartData(sheet: number, chart: ChartDef): ChartData | null {
    const { book, calc } = this.book
    return chartDataInFile(book, calc, book.sheets()[sheet], chart)
  }

  /**
   * What the cell that stands here now came to when the workbook was opened, before anything moved; undefined for one
   * in a new row or column.
   */
  valueRead(sheet: number, r: number, c: number): CellValue | undefined {
    const place = { rows: r, cols: c }
    for (const { sheet: moved, shift } of this.moves.toReversed()) {
      if (moved !== sheet) continue
      const before = shiftIndex(place[shift.axis], { ...shift, count: -shift.count })
      if (before === null) return undefined
      place[shift.axis] = before
    }
    const { book, calc } = this.bookRead
    return calc.value(book.sheets()[sheet], place.rows, place.cols)
  }

  /** Rows that a filter hid when the workbook was opened, where they stand now; undefined without a filter. */
  filteredRead(sheet: number): number[] | undefined {
    if (!this.read.sheets[sheet].filter) return undefined
    const { book, calc } = this.bookRead
    const rows = [...filteredRows(book.sheets()[sheet], calc)]
    return this.moves.reduce(
      (left, { sheet: moved, shift }) =>
        moved === sheet && shift.axis === 'rows' ? left.flatMap(r => shiftIndex(r, shift) ?? []) : left,
      rows,
    )
  }

  /** All of it as writers take it. Whoever needs no results does without: the whole workbook is calculated for it. */
  get snapshot(): BookSnapshot {
    this.whole ??= this.taken(true)
    return this.whole
  }

  private get withoutResults(): BookSnapshot {
    this.bare ??= this.whole ?? this.taken(false)
    return this.bare
  }

  private taken(hasResults: boolean): BookSnapshot {
    const { book, calc } = this.book
    const snapshot = snapshotOf(book, calc, hasResults)
    book.sheets().forEach((sheet, i) => {
      snapshot.sheets[i].stored = storedMaps(sheet)
      keepLost(snapshot.sheets[i], this.read.sheets[i])
    })
    return JSON.parse(JSON.stringify(snapshot))
  }

  get names(): BookSnapshot['props']['names'] {
    return this.hasMoved ? this.withoutResults.props.names : this.read.props?.names
  }

  /** What stands beside the cells, without the effort of the snapshot where nothing moved. */
  fields(sheet: number): ComparedFields {
    if (this.hasMoved) return comparedOf(this.withoutResults.sheets[sheet])
    const {
      cells: _cells,
      comments = {},
      rows = {},
      cols = {},
      merges = {},
      ...rest
    } = this.read.sheets[sheet]
    const { objects, tables, sparks, pivots, name, hidden, fromFile: _from, ...fields } = rest
    return { ...fields, rows, cols, merges, comments, objects, tables }
  }

  private get book(): LiveBook {
    if (!this.live) {
      const book = this.loaded()
      for (const { sheet, shift } of this.moves) moveLines(book, book.sheets()[sheet], shift)
      for (const { sheet, to } of this.renames) renameSheet(book, book.sheets()[sheet], to)
      this.live = { book, calc: new Calc(book) }
    }
    return this.live
  }

  /** Nothing moved in it. Only results that the file has otherwise need it. */
  private get bookRead(): LiveBook {
    if (!this.hasMoved) return this.book
    if (!this.opened) {
      const book = this.loaded()
      this.opened = { book, calc: new Calc(book) }
    }
    return this.opened
  }

  private loaded(): Workbook {
    const book = new Workbook(new Y.Doc())
    loadBookData(book, this.read, 'seed')
    return book
  }

  close(): void {
    this.live?.calc.close()
    this.opened?.calc.close()
  }
}

/**
 * Frozen rows, titles and print areas of which no line is left: the moved file still has their elements. Beside today's
 * sheet they stand out so, and go.
 */
function keepLost(moved: SheetSnapshot, { freezeRows, freezeCols, page = {} }: BookSheetData): void {
  if (freezeRows) moved.freezeRows ||= 1
  if (freezeCols) moved.freezeCols ||= 1
  moved.page = {
    ...moved.page,
    ...(page.titleRows && { titleRows: moved.page?.titleRows ?? [0, 0] }),
    ...(page.titleCols && { titleCols: moved.page?.titleCols ?? [0, 0] }),
    ...(page.area && { area: moved.page?.area ?? { top: 0, left: 0, bottom: 0, right: 0 } }),
  }
}

/** Two sheets may have changed their names with each other, so each in the way of another gets a third one first. */
function renamesIn({ sheets }: BookData, now: BookSnapshot): Renamed[] {
  const names = sheets.map(({ name = '' }) => name)
  const wanted = now.sheets.flatMap(({ name, fromFile }) =>
    fromFile && names[fromFile.sheet] !== name ? [{ sheet: fromFile.sheet, to: name }] : [],
  )
  const isTaken = (name: string) => names.some(each => each.toLowerCase() === name.toLowerCase())
  const first = wanted
    .filter(({ to }) => isTaken(to))
    .map(({ sheet }) => ({ sheet, to: `~${sheet}~${names[sheet]}` }))
  return [...first, ...wanted].map(({ sheet, to }) => {
    const from = names[sheet]
    names[sheet] = to
    return { sheet, from, to }
  })
}

/** What is compared of a sheet beside its cells. */
export type ComparedField = keyof ReturnType<typeof comparedOf>
export type ComparedFields = Partial<Record<ComparedField, unknown>>

/** The same of a snapshot. */
export function comparedOf({
  id: _id,
  keys: _keys,
  records: _records,
  results: _results,
  spills: _spills,
  order: _order,
  filtered: _filtered,
  grown,
  name: _name,
  hidden: _hidden,
  fromFile: _from,
  tables: _tables,
  objects: _objects,
  stored,
  merges,
  rows,
  cols,
  narrow,
  ...rest
}: SheetSnapshot) {
  const ofText = new Set(grown.map(String))
  return {
    ...rest,
    rows: Object.fromEntries(Object.entries(rows).filter(([r]) => !ofText.has(r))),
    cols: Object.fromEntries(
      Object.entries({ ...cols, ...narrow }).filter(([, props]) => Object.keys(props).length > 0),
    ),
    merges: Object.fromEntries(
      merges.map(({ top, left, bottom, right }) => [key(top, left), { bottom, right }]),
    ),
    objects: stored?.objects,
    tables: stored?.tables,
  }
}

/** The names of the fields that are others. */
export const otherFields = (a: ComparedFields, b: ComparedFields): ComparedField[] =>
  [...new Set([...Object.keys(a), ...Object.keys(b)] as ComparedField[])].filter(
    name => !isSameField(a[name], b[name]),
  )

/** An empty map and none are one. */
const isSameField = (a: unknown, b: unknown) => isSameRecord(filled(a), filled(b))
const filled = (value: unknown) =>
  value && typeof value === 'object' && !Object.keys(value).length ? undefined : value
