// Sheet data: the rows and cells of a worksheet part, read as they come; all around them as small trees.

import type { XmlElement } from '../../../office'
import { CLOSE, END, OPEN, readRuns, readText, TEXT, XmlScanner } from '../../../office/xmlScanner'
import { type CellRecord, MAX_COLS, MAX_ROWS } from '../../model/records'
import { MOST_CELLS } from '../../model/undo/memory'
import { FileError } from '../records'
import { readTree } from './trees'

export type Attributes = Readonly<Record<string, string>>

/** The records of a sheet by their keys. */
export type Cells = Record<string, CellRecord>

/** A cell before its value is understood. */
export interface FileCell {
  r: number
  c: number
  /** The number of its look. */
  look: number
  /** "s" for a shared text, "b", "e", "str", "inlineStr", "d"; nothing for a number. */
  type: string | undefined
  /** Undefined when the file holds none. */
  value: string | number | undefined
  formula: string | undefined
  /** Of the formula. */
  attributes: Attributes
  /** Its formula may fill as many cells as it has values. */
  hasMetadata: boolean
  /** Leads to what its value is, such as a picture. */
  valueMetadata: string | undefined
}

export interface FileRow {
  r: number
  attributes: Attributes
}

export interface SheetReader {
  row(row: FileRow): void
  /** The record is used again for the next cell. */
  cell(cell: FileCell): void
  /** How much of the sheet is read, from 0 to 1. */
  tell?(done: number): void
  /** An element beside the cells, such as the columns' widths or the merged areas, in the order of the file. */
  part(element: XmlElement): void
}

const NONE: Attributes = {}
/** Rows and cells between two tellings. */
const TOLD = 20_000

export function readSheetData(bytes: Uint8Array, reader: SheetReader): void {
  const scanner = new XmlScanner(bytes)
  for (let token = scanner.next(); token !== END; token = scanner.next()) {
    if (token !== OPEN || scanner.depth !== 2) continue
    if (scanner.name === 'sheetData') readRows(scanner, reader, bytes.length)
    else reader.part(readTree(scanner))
  }
}

function readRows(scanner: XmlScanner, reader: SheetReader, size: number): void {
  const { depth } = scanner
  const cell: FileCell = {
    r: -1,
    c: -1,
    look: 0,
    type: undefined,
    value: undefined,
    formula: undefined,
    attributes: NONE,
    hasMetadata: false,
    valueMetadata: undefined,
  }
  let count = 0
  for (;;) {
    const token = scanner.next()
    if (token === CLOSE && scanner.depth < depth) return
    if (token !== OPEN) continue
    if (++count > MOST_CELLS) throw new FileError('too_large', cell.r)
    if (count % TOLD === 0) reader.tell?.(scanner.at / size)
    if (scanner.name === 'row') {
      const number = scanner.numberIn('r')
      cell.r = number > 0 ? number - 1 : cell.r + 1
      cell.c = -1
      if (cell.r < MAX_ROWS) reader.row({ r: cell.r, attributes: scanner.attributes() })
    } else if (scanner.name === 'c') {
      readCell(scanner, cell)
      if (cell.r >= 0 && cell.r < MAX_ROWS && cell.c < MAX_COLS) reader.cell(cell)
    }
  }
}

function readCell(scanner: XmlScanner, cell: FileCell): void {
  const place = scanner.cell('r')
  if (place < 0) cell.c++
  else {
    cell.r = Math.floor(place / MAX_COLS)
    cell.c = place % MAX_COLS
  }
  cell.look = Math.max(0, scanner.numberIn('s'))
  cell.type = scanner.attribute('t')
  cell.hasMetadata = scanner.attribute('cm') !== undefined
  cell.valueMetadata = cell.type === 'e' ? scanner.attribute('vm') : undefined
  cell.value = undefined
  cell.formula = undefined
  cell.attributes = NONE
  const { depth } = scanner
  for (;;) {
    const token = scanner.next()
    if (token === CLOSE && scanner.depth < depth) return
    if (token !== OPEN) continue
    if (scanner.name === 'v') readValue(scanner, cell)
    else if (scanner.name === 'is') cell.value = readRuns(scanner)
    else if (scanner.name === 'f') {
      cell.attributes = scanner.attributes()
      cell.formula = readText(scanner)
    }
  }
}

/** Numbers, also those of shared texts, never become a text. */
function readValue(scanner: XmlScanner, cell: FileCell): void {
  const isNumber = cell.type === undefined || cell.type === 'n' || cell.type === 's'
  if (!isNumber) {
    cell.value = readText(scanner)
    return
  }
  const { depth } = scanner
  for (let token = scanner.next(); scanner.depth >= depth; token = scanner.next()) {
    if (token !== TEXT) continue
    const { number } = scanner
    cell.value = Number.isNaN(number) ? scanner.text : number
  }
}
