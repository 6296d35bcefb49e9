// What a table has for its rows, columns and cells beside the words: heights, widths, looks, and which cells are joined. Records list
// all that by place, as earlier versions of the program read it. Where several people may change rows and columns at once, the record
// says beside it whose places these are (`grid`), and each thing is found by the names of its row and column.

import * as Y from 'yjs'
import { isRecord, withoutGaps } from '../../../../common/cleaning'
import { type ColumnNames, columnNames, joinedOrder, keyOf } from '../../lib/columns'
import type { CellLine } from './cellPlace'
import type { CellLook, SlideTable } from './records'
import { CELL_END } from './runs'

/** Letters that end the rows, and one that ends a cell of each column. */
interface Ends {
  rows: readonly string[]
  cols: readonly string[]
}

type Placed = Pick<SlideTable, 'widths' | 'heights' | 'looks'>
/**
 * As a record keeps it. `from`: those of the last record that did not say them, as earlier versions write it. `gone`: what belongs to
 * rows and columns that may come back.
 */
type StoredTable = SlideTable & { grid?: Ends & { from?: Ends; gone?: Gone } }

const LINES = ['rows', 'cols'] as const

const idOf = (end: string) => {
  const [client, clock] = end.split('.').map(Number)
  return Y.createID(client, clock)
}

/** A letter stands for its row or column before that has a name. */
const nameOf = (names: ColumnNames, line: keyof Ends, end: string) =>
  names.of(idOf(end))[LINES.indexOf(line)] ?? end

const namesOf = (names: ColumnNames, { rows, cols }: Ends): Ends => ({
  rows: rows.map(end => nameOf(names, 'rows', end)),
  cols: cols.map(end => nameOf(names, 'cols', end)),
})

const textsIn = (list: unknown): string[] =>
  Array.isArray(list) ? list.filter(each => typeof each === 'string') : []

const cleanEnds = (value: unknown): Ends | undefined =>
  isRecord(value) ? { rows: textsIn(value.rows), cols: textsIn(value.cols) } : undefined
const endsOf = ({ grid }: StoredTable) => cleanEnds(grid)
const endsBefore = ({ grid }: StoredTable) => cleanEnds(grid?.from)

type IsThere = (item: Y.Item) => boolean
const stands: IsThere = ({ deleted }) => !deleted

function endsIn(letters: Y.Text, names: ColumnNames, isThere = stands): Ends {
  const rows: string[] = []
  const cols: string[] = []
  const isNamed: boolean[] = []
  let col = 0
  for (let item = letters._start; item; item = item.right) {
    if (!isThere(item) || !(item.content instanceof Y.ContentString)) continue
    const { str } = item.content
    for (let i = 0; i < str.length; i++) {
      if (str[i] !== CELL_END && str[i] !== '\n') continue
      const id = Y.createID(item.id.client, item.id.clock + i)
      if (str[i] === '\n') {
        rows.push(keyOf(id))
        col = 0
        continue
      }
      if (!isNamed[col]) {
        const hasName = names.of(id).length > 1
        if (hasName || !cols[col]) cols[col] = keyOf(id)
        isNamed[col] = hasName
      }
      col++
    }
  }
  return { rows, cols }
}

/** What the rows and columns of a table are known by, in their order. */
export function linesIn(letters: Y.Text, isThere?: IsThere): Record<CellLine, readonly string[]> {
  const names = columnNames(letters.doc!)
  const { rows, cols } = namesOf(names, endsIn(letters, names, isThere))
  return { row: rows, col: cols }
}

const isPlaced = ({ widths, heights, looks }: Placed) => !!(widths || heights || looks)

/** The rows and columns that letters have before a change. */
const earlier = new WeakMap<object, Ends>()

/** To be called before the letters of a stored table change. */
export function noteGrid(table: unknown, letters: Y.Text): void {
  if (isRecord(table) && !table.grid && isPlaced(table))
    earlier.set(table, endsIn(letters, columnNames(letters.doc!)))
}

/** The table as it is stored in place of `before`: in the places that its letters have now. */
export function withGrid(table: SlideTable, letters: Y.Text, before: StoredTable): StoredTable {
  if (!isPlaced(table)) return table
  const names = columnNames(letters.doc!)
  const ends = endsIn(letters, names)
  const unsaid = () => firstOf(before, letters, namesOf(names, ends)) ?? earlier.get(before) ?? ends
  const from = before.grid ? endsBefore(before) : isPlaced(before) ? unsaid() : undefined
  const was = endsOf(before) ?? from
  const gone = was && goneOf(allOf(before, namesOf(names, was), names), namesOf(names, ends))
  return { ...table, grid: { ...ends, ...(from && { from }), ...(gone && { gone }) } }
}

/** The names that rows and columns got first, by their places then. */
const firstLines = (letters: Y.Text, line: 'r' | 'c', count: number): string[] =>
  Array.from({ length: count }, (_, i) => `${keyOf(letters._item!.id)}/${line}${i}`)

/** For a table whose letters have come with the present change: as it was before. */
export const linesAtFirst = (
  letters: Y.Text,
  rows: readonly (readonly string[])[],
): Record<CellLine, readonly string[]> => ({
  row: firstLines(letters, 'r', rows.length),
  col: firstLines(letters, 'c', Math.max(0, ...rows.map(cells => cells.length))),
})

/** Undo may bring back a record that did not say the names of its lines. */
function firstNames({ widths, heights, looks }: Placed, letters: Y.Text): Ends {
  const longest = (...lists: (readonly unknown[] | undefined)[]) =>
    Math.max(...lists.map(list => list?.length ?? 0))
  return {
    rows: firstLines(letters, 'r', longest(heights, looks)),
    cols: firstLines(letters, 'c', longest(widths, ...(looks ?? []))),
  }
}

/** The rows and columns of a record that does not say them, unless the table has none of these names. */
function firstOf(table: Placed, letters: Y.Text, now: Ends): Ends | undefined {
  const first = firstNames(table, letters)
  const isKnown = LINES.every(
    line => !first[line].length || first[line].some(name => now[line].includes(name)),
  )
  return isKnown ? first : undefined
}

/** The stored table, with everything in the place that its row and column have now. */
export function inPlace(stored: StoredTable, letters: Y.Text): SlideTable {
  const names = columnNames(letters.doc!)
  const { grid: _grid, ...table } = stored
  if (!isPlaced(table)) return table
  const ends = endsOf(stored)
  const now = namesOf(names, endsIn(letters, names))
  const was = ends ? namesOf(names, ends) : firstOf(table, letters, now)
  if (!was || LINES.every(line => was[line].join() === now[line].join())) return withWordsSeen(table)
  return withWordsSeen({ ...table, ...placed(allOf(stored, was, names), now) })
}

/**
 * Joined cells begin where their words are. These stay in the next column where two people have deleted the first one, and only one
 * takes that back.
 */
function withWordsSeen(table: SlideTable): SlideTable {
  const { rows, looks } = table
  const moved = (looks ?? []).flatMap((line, row) =>
    line.flatMap(({ cols = 1, rows: height = 1, ...look }, col) => {
      if (cols * height < 2 || rows[row]?.[col]) return []
      const area = Array.from({ length: cols * height }, (_, i) => [Math.floor(i / cols), i % cols])
      const first = area.find(([down, along]) => rows[row + down]?.[col + along])
      return first ? [{ row, col, first, look, cols, height }] : []
    }),
  )
  if (!moved.length) return table
  const now = looks!.map(line => [...line])
  for (const { row, col, first, look, cols, height } of moved) {
    const [down, along] = first
    now[row][col] = look
    now[row + down][col + along] = {
      ...now[row + down][col + along],
      ...(cols - along > 1 && { cols: cols - along }),
      ...(height - down > 1 && { rows: height - down }),
    }
  }
  return { ...table, looks: now }
}

// By name

/** A set, so that two people can add to it and take from it. */
type Names = Record<string, true>
type Lines = Record<(typeof LINES)[number], Names>

interface NamedLook extends Omit<CellLook, 'cols' | 'rows' | 'text'> {
  /** As one value. */
  text?: string
  /** Of the cells that are one with it, where there are any. */
  over?: Lines
}

interface Named {
  /** Those that the table has. */
  lines?: Lines
  widths?: Record<string, number>
  heights?: Record<string, number>
  looks?: Record<string, Record<string, NamedLook>>
}

const named = <T, U>(names: readonly string[], list: readonly T[] = [], of: (item: T, at: number) => U) =>
  Object.fromEntries(list.slice(0, names.length).map((item, at) => [names[at], of(item, at)]))

const same = <T>(value: T) => value

function byName({ widths, heights, looks }: Placed, { rows, cols }: Ends): Named {
  const setOf = (names: readonly string[], at: number, count = 1): Names =>
    named(names.slice(at, at + count), Array<true>(count).fill(true), same)
  const namedLook = ({ cols: width, rows: height, text, ...look }: CellLook, row: number, col: number) => ({
    ...look,
    ...(text && { text: JSON.stringify(text) }),
    ...((width ?? 1) * (height ?? 1) > 1 && {
      over: { rows: setOf(rows, row, height), cols: setOf(cols, col, width) },
    }),
  })
  return withoutGaps({
    lines: { rows: setOf(rows, 0, rows.length), cols: setOf(cols, 0, cols.length) },
    widths: widths && named(cols, widths, same),
    heights: heights && named(rows, heights, same),
    looks:
      looks && named(rows, looks, (line, row) => named(cols, line, (look, col) => namedLook(look, row, col))),
  })
}

// Rows and columns that are gone

type Gone = Pick<Named, 'widths' | 'heights'> & { looks?: Record<string, Record<string, GoneLook>> }
type GoneLook = Omit<NamedLook, 'text'> & Pick<CellLook, 'text'>
const MOST_GONE = 20

function keyed<T, U>(record: unknown, nameOf: (key: string) => string, of: (value: T, key: string) => U) {
  const entries = Object.entries(Object(record)) as [string, T][]
  return Object.fromEntries(entries.map(([key, value]) => [nameOf(key), of(value, key)]))
}

/** By name, with what belongs to rows and columns that are gone. */
function allOf({ grid, ...table }: StoredTable, ends: Ends, names: ColumnNames): Named {
  const own = byName(table, ends)
  if (!isRecord(grid?.gone)) return own
  // They may have got names since.
  const [row, col] = LINES.map(line => (end: string) => nameOf(names, line, end))
  const setOf = (set: unknown, name: typeof row): Names => keyed(set, name, () => true as const)
  const lookOf = ({ text, over, ...look }: GoneLook): NamedLook => ({
    ...look,
    ...(isRecord(text) && { text: JSON.stringify(text) }),
    ...(isRecord(over) && { over: { rows: setOf(over.rows, row), cols: setOf(over.cols, col) } }),
  })
  const { widths, heights, looks } = grid.gone as Gone
  const lines = keyed(looks, row, line => keyed(line, col, look => lookOf(Object(look))))
  return withoutGaps({
    ...own,
    widths: own.widths && { ...keyed(widths, col, Number), ...own.widths },
    heights: own.heights && { ...keyed(heights, row, Number), ...own.heights },
    looks: own.looks && {
      ...lines,
      ...keyed(own.looks, same, (line: object, name) => ({ ...lines[name], ...line })),
    },
  })
}

/** What belongs to others than these rows and columns. */
function goneOf({ widths, heights, looks = {} }: Named, { rows, cols }: Ends): Gone | undefined {
  const others = (all: readonly string[], there: readonly string[]) =>
    [...new Set(all)].filter(name => !there.includes(name)).slice(-MOST_GONE)
  const lostRows = others([...Object.keys(heights ?? {}), ...Object.keys(looks)], rows)
  const lostCols = others([...Object.keys(widths ?? {}), ...Object.values(looks).flatMap(Object.keys)], cols)
  if (!lostRows.length && !lostCols.length) return undefined
  const only = <T>(record: Record<string, T>, names: readonly string[]) =>
    Object.fromEntries(Object.entries(record).filter(([name]) => names.includes(name)))
  const lines = keyed(only(looks, [...rows, ...lostRows]), same, (line: Record<string, NamedLook>, row) =>
    keyed(
      only(line, rows.includes(row) ? lostCols : [...cols, ...lostCols]),
      same,
      ({ text, ...look }: NamedLook): GoneLook => ({ ...look, ...(text && { text: JSON.parse(text) }) }),
    ),
  )
  return { widths: only(widths ?? {}, lostCols), heights: only(heights ?? {}, lostRows), looks: lines }
}

export type NamedTable = Omit<SlideTable, keyof Placed> & Named

/** What nobody has measured is like the one beside it. */
function measures(names: readonly string[], known: Record<string, number>): number[] | undefined {
  const first = names.map(name => known[name]).find(measure => measure)
  let last = first
  return first ? names.map(name => (last = known[name] ?? last)!) : undefined
}

interface Area {
  row: number
  col: number
  rows: number
  cols: number
}

/** What is left of joined cells, with a row or column that has come in between. */
function areaOf(over: Lines, grid: Ends): Area | null {
  const [[row, rows], [col, cols]] = LINES.map(line => {
    const places = Object.keys(over[line]).flatMap(name => {
      const at = grid[line].indexOf(name)
      return at < 0 ? [] : [at]
    })
    const first = Math.min(...places)
    return [first, Math.max(...places) - first + 1]
  })
  return Number.isFinite(row + col) ? { row, col, rows, cols } : null
}

function placed({ widths, heights, looks }: Named, grid: Ends): Placed {
  const { rows, cols } = grid
  const taken = rows.map(() => new Set<number>())
  const isFree = (area: Area) => {
    const lines = taken.slice(area.row, area.row + area.rows)
    const columns = Array.from({ length: area.cols }, (_, i) => area.col + i)
    if (lines.some(line => columns.some(col => line.has(col)))) return false
    for (const line of lines) for (const col of columns) line.add(col)
    return true
  }
  const lines = rows.map(row => {
    const line = looks?.[row] ?? {}
    // Where a row and a column cross that came from two people, the cell looks like the one beside it.
    let beside = cols.map(col => line[col]).find(look => look)
    return cols.map((col): CellLook => {
      const { over: _over, text, ...look } = line[col] ?? { ...beside, text: undefined }
      beside = line[col] ?? beside
      return { ...look, ...(text && { text: JSON.parse(text) }) }
    })
  })
  // Those whose first cell is there come before those that begin in another one now.
  const joined = Object.entries(looks ?? {}).flatMap(([row, line]) =>
    Object.entries(line).flatMap(([col, { over, ...look }]) => {
      const area = over && areaOf(over, grid)
      return area ? [{ area, look, isMoved: rows[area.row] !== row || cols[area.col] !== col }] : []
    }),
  )
  joined.sort(
    (a, b) => Number(a.isMoved) - Number(b.isMoved) || a.area.row - b.area.row || a.area.col - b.area.col,
  )
  for (const { area, look, isMoved } of joined) {
    if (area.rows * area.cols < 2 || !isFree(area)) continue
    const { text, ...own } = look
    const first = isMoved ? { ...own, ...(text && { text: JSON.parse(text) }) } : lines[area.row][area.col]
    lines[area.row][area.col] = {
      ...first,
      ...(area.cols > 1 && { cols: area.cols }),
      ...(area.rows > 1 && { rows: area.rows }),
    }
  }
  return withoutGaps({
    widths: widths && measures(cols, widths),
    heights: heights && measures(rows, heights),
    looks: looks && lines,
  })
}

// Several records of one table

const countOf = ({ rows }: SlideTable, line: keyof Ends) =>
  line === 'rows' ? rows.length : Math.max(0, ...rows.map(row => row.length))

/** Records of one table that were made of each other, or at the same time, as `withChanges` can join them. */
export class TableRecords {
  readonly #tables: readonly StoredTable[]
  readonly #names: readonly Ends[]
  readonly #all: Ends
  readonly #ends = new Map<string, string>()

  constructor(
    private readonly ydoc: Y.Doc,
    tables: readonly SlideTable[],
  ) {
    this.#tables = tables
    const names = columnNames(ydoc)
    const named = (ends: Ends | undefined) => {
      const own = ends && namesOf(names, ends)
      for (const line of LINES)
        for (const [at, name] of own?.[line].entries() ?? []) this.#ends.set(name, ends![line][at])
      return own
    }
    const first = named(tables.map(endsBefore).find(ends => ends))
    const known = tables.map(table => named(endsOf(table)))
    const inPlace = (table: SlideTable, line: keyof Ends) =>
      Array.from({ length: countOf(table, line) }, (_, i) => String(i))
    this.#names = tables.map(
      (table, i) => known[i] ?? first ?? { rows: inPlace(table, 'rows'), cols: inPlace(table, 'cols') },
    )
    const inOrder = (line: keyof Ends) => {
      const all = this.#names.map(each => each[line]).reduceRight<readonly string[]>(joinedOrder, [])
      return this.#ends.size ? all.filter(name => this.#ends.has(name)) : all
    }
    this.#all = { rows: inOrder('rows'), cols: inOrder('cols') }
  }

  /** The one at that place, by names. */
  named(at: number): NamedTable {
    const table = this.#tables[at]
    const { widths: _widths, heights: _heights, looks: _looks, grid: _grid, ...others } = table
    return { ...others, ...(isPlaced(table) && allOf(table, this.#names[at], columnNames(this.ydoc))) }
  }

  /** One as a record keeps it. */
  stored({ widths, heights, looks, lines, ...table }: NamedTable): StoredTable {
    if (!lines) return table
    const [rows, cols] = LINES.map(line => this.#all[line].filter(name => lines[line][name]))
    const [rowEnds, colEnds] = [rows, cols].map(names => names.map(name => this.#ends.get(name)!))
    const from = this.#tables.map(endsBefore).find(each => each)
    const gone = goneOf({ widths, heights, looks }, { rows, cols })
    const grid = { rows: rowEnds, cols: colEnds, ...(from && { from }), ...(gone && { gone }) }
    return {
      ...table,
      ...placed({ widths, heights, looks }, { rows, cols }),
      ...(this.#ends.size && { grid }),
    }
  }
}
