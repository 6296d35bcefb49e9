// What a script reads from the cells of a range, and writes into them.

import { type Calc, isError } from '../../calc'
import { cellCount, rangeName } from '../../model/address'
import { SAFE_LINK } from '../../model/checks'
import { CLEARED, clearCells } from '../../model/clearing'
import { hidesFormula } from '../../model/protection'
import type { CellRecord, CellStyle } from '../../model/records'
import { moveFormula } from '../../model/references'
import { storedIn } from '../../model/regions'
import { shownText } from '../../model/text/cellText'
import { cellToEntry, entryToCell, typedAt } from '../../model/text/entry'
import type { Sheet } from '../../model/workbook'
import { FAILURES } from '../limits'
import type { Run } from '../run'
import {
  badValue,
  clippedPlace,
  colorOf,
  memberOf,
  numberOf,
  type Operations,
  type Place,
  placeOf,
  refuse,
  textOf,
} from './arguments'

type Entry = string | number | boolean

/** More than these would not fit into the interpreter. */
const MOST_READ = 5_000_000
const MOST_READ_CHARACTERS = 60_000_000

const READERS: Record<string, (sheet: Sheet, calc: Calc, r: number, c: number) => Entry> = {
  value(sheet, calc, r, c) {
    const value = calc.value(sheet, r, c)
    return isError(value) ? value.message : ((value as Entry | null) ?? '')
  },
  text: shownText,
  formula: (sheet, _, r, c) => (hidesFormula(sheet, sheet.cell(r, c)) ? '' : cellToEntry(sheet.cell(r, c))),
}

const CLEARINGS = new Map<unknown, (cell: CellRecord) => CellRecord | null>([
  ['Contents', CLEARED.contents],
  ['Formats', CLEARED.formats],
  ['Hyperlinks', withoutLink],
])

function withoutLink(cell: CellRecord): CellRecord {
  const { link, s: { u: _u, color: _color, ...s } = {}, ...rest } = cell
  return link ? { ...rest, s } : cell
}

const flag = (value: unknown) => value === true
const word = (words: string) => (value: unknown) => (words.split(' ').includes(textOf(value)) ? value : '')

/** The fields of a style that a script can set. An empty value takes the field off. */
const STYLE_FIELDS: { [Field in keyof CellStyle]: (value: unknown) => unknown } = {
  b: flag,
  i: flag,
  u: flag,
  wrap: flag,
  color: colorOf,
  fill: colorOf,
  size: value => (value === '' ? '' : numberOf(value, 1, 409)),
  font: value => textOf(value, 255),
  fmt: value => textOf(value, 255),
  ha: word('left center right'),
  va: word('top middle bottom'),
}

function entryOf(value: unknown): Entry {
  if (typeof value === 'boolean' || Number.isFinite(value)) return value as Entry
  return textOf(value)
}

const lengthOf = (entry: unknown) => (typeof entry === 'string' ? entry.length : 0)

/** A text is entered as if it were typed, in the same way on all computers. */
function valueCell(value: Entry, sheet: Sheet, r: number, c: number, cell: CellRecord): CellRecord {
  if (value && typeof value === 'string') return typedAt(sheet, r, c, value, cell, true)
  return { ...cell, f: undefined, v: value }
}

/** Cells that a merged area covers are left alone, or a value set on the whole area would take it apart. */
function write(
  run: Run,
  { sheet, range }: Place,
  characters: number,
  change: (cell: CellRecord, r: number, c: number) => CellRecord,
  areSame = false,
): void {
  run.spend(cellCount(range), characters)
  const hasMerges = sheet.mergesIn(range).length > 0
  const write = (cell: CellRecord, r: number, c: number) => {
    run.checkTime()
    const area = hasMerges && sheet.mergeAt(r, c)
    return area && (area.top !== r || area.left !== c) ? cell : change(cell, r, c)
  }
  run.book.updateCells(sheet, range, write, areSame)
}

export const CELL_OPERATIONS: Operations = {
  getAddress(run, at) {
    const { sheet, range } = placeOf(run, at)
    return `${sheet.name}!${rangeName(range)}`
  },

  readCell(run, at, what) {
    const { sheet, range } = placeOf(run, at)
    return memberOf(READERS, what)(sheet, run.calc, range.top, range.left)
  },

  readCells(run, at, what) {
    const { sheet, range } = clippedPlace(run, at)
    const read = memberOf(READERS, what)
    if (cellCount(range) > MOST_READ) refuse(FAILURES.memory)
    const rows: Entry[][] = []
    let characters = 0
    for (let r = range.top; r <= range.bottom; r++) {
      const row: Entry[] = []
      for (let c = range.left; c <= range.right; c++) {
        run.checkTime()
        row.push(read(sheet, run.calc, r, c))
        characters += lengthOf(row.at(-1))
      }
      if (characters > MOST_READ_CHARACTERS) refuse(FAILURES.memory)
      rows.push(row)
    }
    return rows
  },

  getStyle(run, at) {
    const { sheet, range } = placeOf(run, at)
    return sheet.cell(range.top, range.left)?.s ?? {}
  },

  getHyperlink(run, at) {
    const { sheet, range } = placeOf(run, at)
    const address = sheet.cell(range.top, range.left)?.link
    return address ? { address } : undefined
  },

  setValue(run, at, value) {
    const place = clippedPlace(run, at)
    const entry = entryOf(value)
    write(run, place, cellCount(place.range) * lengthOf(entry), (cell, r, c) =>
      valueCell(entry, place.sheet, r, c, cell),
    )
  },

  setValues(run, at, given) {
    const place = placeOf(run, at)
    const { top, left, bottom, right } = place.range
    const [height, width] = [bottom - top + 1, right - left + 1]
    const isList = (value: unknown, length: number): value is unknown[] =>
      Array.isArray(value) && value.length === length
    if (!isList(given, height) || !given.every(row => isList(row, width))) {
      refuse('أبعاد القيم لا تطابق النطاق ({0} × {1}).', height, width)
    }
    // A gap in a list arrives as null.
    const rows = (given as unknown[][]).map(row => row.map(value => entryOf(value ?? '')))
    const characters = rows.flat().reduce<number>((sum, entry) => sum + lengthOf(entry), 0)
    write(run, place, characters, (cell, r, c) => valueCell(rows[r - top][c - left], place.sheet, r, c, cell))
  },

  setFormula(run, at, formula) {
    const place = clippedPlace(run, at)
    const { top, left } = place.range
    const text = textOf(formula)
    write(run, place, cellCount(place.range) * text.length, (cell, r, c) =>
      entryToCell(text.startsWith('=') ? moveFormula(text, r - top, c - left) : text, cell),
    )
  },

  setHyperlink(run, at, address) {
    const place = clippedPlace(run, at)
    const link = textOf(address).trim()
    if (link && !SAFE_LINK.test(link)) badValue(link)
    if (link) run.need('insertHyperlinks', place.sheet)
    write(run, place, cellCount(place.range) * link.length, cell => ({ ...cell, link }), true)
  },

  setStyle(run, at, field, given) {
    const { sheet, range } = clippedPlace(run, at)
    const value = memberOf(STYLE_FIELDS, field)(given)
    run.spend(cellCount(range), cellCount(range) * lengthOf(value))
    run.book.styleCells(sheet, range, style => {
      run.checkTime()
      return { ...style, [String(field)]: value }
    })
  },

  clear(run, at, what) {
    const { sheet, range } = placeOf(run, at)
    const cells = storedIn(sheet, range)
    run.spend(cells.length)
    clearCells(run.book, sheet, cells, CLEARINGS.get(what) ?? CLEARED.all)
  },
}
