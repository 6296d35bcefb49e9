// OpenDocument spreadsheets, read: values, formulas with their names, merged areas and simple styles.

import { attribute, openArchive, type XmlElement } from '../../../office'
import { CLOSE, END, OPEN, readText, TEXT, XmlScanner } from '../../../office/xmlScanner'
import { key } from '../../model/address'
import { type BookData, type CellRecord, type CellStyle, MAX_COLS, MAX_ROWS } from '../../model/records'
import { BookReader, type ReadSheet } from '../readBook'
import { FileError } from '../records'
import { definedNames, type FileName, intersectionsOf } from '../xlsx/names'
import { first } from '../xlsx/parts'
import { MOST_CELLS } from '../xlsx/sheetData'
import { readTree } from '../xlsx/trees'
import { isoSerial } from '../xlsx/values'
import { fromOdsFormula, fromOdsReference } from './formulas'

/** Files repeat a style to the sheet's end: how often one is stored in each direction, and in the whole workbook. */
const MOST_REPEATS = 2000
const MOST_REPEATED_LOOKS = 200_000
const MOST_BLANKS = 32_767

const SIDES: Readonly<Record<string, CellStyle['ha']>> = {
  center: 'center',
  start: 'left',
  left: 'left',
  end: 'right',
  right: 'right',
}

export function readOds(bytes: Uint8Array): BookData {
  const content = openArchive(bytes).bytes('content.xml')
  if (!content) throw new FileError('no content')
  return new ContentReader(new XmlScanner(content)).read()
}

class ContentReader {
  private readonly book = new BookReader()
  private readonly looks = new Map<string | undefined, CellStyle>()
  private readonly names: FileName[] = []
  /** Formulas that work with one value at a time, and the blocks that the others fill. */
  private readonly plain: CellRecord[] = []
  private readonly blocks: { sheet: ReadSheet; r: number; c: number; rows: number; cols: number }[] = []
  private looksLeft = MOST_REPEATED_LOOKS
  private sheet: ReadSheet | undefined
  private r = 0
  private c = 0
  private rows = 0 // that the row being read stands for

  constructor(private readonly scanner: XmlScanner) {}

  read(): BookData {
    const { scanner } = this
    for (let token = scanner.next(); token !== END; token = scanner.next()) {
      if (token === OPEN) this.open(scanner.name)
      else if (token === CLOSE && scanner.name === 'table') this.sheet = undefined
    }
    const intersections = intersectionsOf(this.names)
    for (const cell of this.plain) cell.f = intersections.mark(cell.f!) ?? cell.f
    this.clearBlocks()
    return this.book.finish(this.names.length ? { names: definedNames(this.names, tab => tab) } : undefined)
  }

  private count(name: string): number {
    return Math.max(1, this.scanner.numberIn(name))
  }

  private open(name: string): void {
    const { scanner } = this
    if (name === 'style') {
      const id = scanner.attribute('name') ?? ''
      const look = lookOf(readTree(scanner))
      if (Object.keys(look).length) this.looks.set(id, look)
    } else if (name === 'table') {
      this.sheet = this.book.addSheet(scanner.attribute('name'))
      this.r = 0
      this.rows = 0
    } else if (name === 'table-row') {
      this.r += this.rows
      this.rows = this.count('number-rows-repeated')
      this.c = 0
    } else if ((name === 'table-cell' || name === 'covered-table-cell') && this.sheet)
      this.readCell(this.sheet)
    else if (name === 'named-range' || name === 'named-expression') this.readName()
    // They hold tables of their own, which are no sheets.
    else if (name === 'shapes' || name === 'dde-links') readText(scanner)
  }

  private readName(): void {
    const { name = '', 'cell-range-address': cells, expression = '' } = this.scanner.attributes()
    const ref = cells ? fromOdsReference(cells) : fromOdsFormula(expression).slice(1)
    this.names.push({ name, ref, tab: this.sheet && this.book.sheets.length - 1, comment: '' })
  }

  private readCell(sheet: ReadSheet): void {
    const { scanner, book, r, c } = this
    const cols = this.count('number-columns-repeated')
    const formula = scanner.attribute('formula')
    const look = this.looks.get(scanner.attribute('style-name'))
    const isMatrix = !!formula && scanner.numberIn('number-matrix-rows-spanned') > 0
    if (isMatrix) {
      const [rows, cols] = [
        this.count('number-matrix-rows-spanned'),
        this.count('number-matrix-columns-spanned'),
      ]
      this.blocks.push({ sheet, r, c, rows, cols })
    }
    book.merge(sheet, r, c, this.count('number-rows-spanned'), this.count('number-columns-spanned'))
    const { v, fmt } = readValue(scanner)
    const s = fmt ? { fmt, ...look } : look
    this.c += cols
    if (formula || v !== undefined) {
      const cell = formula ? { f: fromOdsFormula(formula), s } : { v, s }
      if (formula && !isMatrix) this.plain.push(cell)
      book.put(sheet, r, c, cell, this.rows, cols)
    } else if (s) this.putLook(sheet, c, cols, s)
  }

  private putLook(sheet: ReadSheet, c: number, repeats: number, s: CellStyle): void {
    const rows = Math.min(this.rows, MOST_REPEATS, MAX_ROWS - this.r)
    const cols = Math.min(repeats, MOST_REPEATS, MAX_COLS - c)
    if (rows < 1 || cols < 1 || rows * cols > Math.max(1, this.looksLeft)) return
    this.looksLeft -= rows * cols - 1
    this.book.put(sheet, this.r, c, { s }, rows, cols)
  }

  /** The stored results of a matrix formula would stand in the way of its own. */
  private clearBlocks(): void {
    let left = MOST_CELLS
    for (const { sheet, r, c, rows, cols } of this.blocks) {
      left -= rows * cols
      if (left < 0) throw new FileError('too_large')
      for (let i = 1; i < rows * cols; i++) {
        const k = key(r + Math.floor(i / cols), c + (i % cols))
        if (sheet.cells[k]) sheet.cells[k] = { s: sheet.cells[k].s }
      }
    }
  }
}

function lookOf(style: XmlElement): CellStyle {
  const text = first(style, 'text-properties')
  const color = attribute(text, 'color').toLowerCase()
  const size = Number.parseFloat(attribute(text, 'font-size'))
  const line = attribute(text, 'text-underline-style')
  const fill = attribute(first(style, 'table-cell-properties'), 'background-color').toLowerCase()
  const ha = SIDES[attribute(first(style, 'paragraph-properties'), 'text-align')]
  return {
    ...(attribute(text, 'font-weight') === 'bold' && { b: true }),
    ...(attribute(text, 'font-style') === 'italic' && { i: true }),
    ...(color && color !== '#000000' && { color }),
    ...(size > 0 && size !== 11 && { size }),
    ...(line && line !== 'none' && { u: true }),
    ...(fill && fill !== 'transparent' && { fill }),
    ...(ha && { ha }),
  }
}

/** Of the cell that was just opened, which is read to its end. */
function readValue(scanner: XmlScanner): { v?: CellRecord['v']; fmt?: string } {
  const type = scanner.attribute('value-type')
  const isNumber = type === 'float' || type === 'percentage' || type === 'currency'
  const written = scanner.attribute(isNumber ? 'value' : `${type}-value`) ?? ''
  const text = readParagraphs(scanner)
  if (!type) return {}
  if (type === 'boolean') return { v: written === 'true' }
  if (isNumber && written && Number.isFinite(Number(written))) return { v: Number(written) }
  const serial = type === 'date' ? isoSerial(written) : undefined
  if (serial !== undefined) return { v: serial, fmt: serial % 1 ? 'yyyy-mm-dd hh:mm' : 'yyyy-mm-dd' }
  const span = type === 'time' && /^(-?)P(?:(\d+)D)?T?(?:(\d+)H)?(?:(\d+)M)?(?:([\d.]+)S)?$/.exec(written)
  if (!span) return { v: written || text || undefined }
  const [days, hours, minutes, seconds] = span.slice(2).map(part => Number(part ?? 0))
  const length = days + (hours * 3600 + minutes * 60 + seconds) / 86_400
  return { v: span[1] ? -length : length, fmt: `${length < 1 ? 'h' : '[h]'}:mm${seconds ? ':ss' : ''}` }
}

function readParagraphs(scanner: XmlScanner): string {
  const { depth } = scanner
  const lines: string[] = []
  const add = (text: string) => {
    lines[lines.length - 1] += text
  }
  for (let token = scanner.next(); scanner.depth >= depth; token = scanner.next()) {
    const { name } = scanner
    if (token === TEXT && scanner.depth > depth) add(scanner.text)
    if (token !== OPEN) continue
    if (scanner.depth === depth + 1) {
      if (name === 'p') lines.push('')
      else readText(scanner) // a note or a shape
    } else if (name === 's') add(' '.repeat(Math.min(Math.max(1, scanner.numberIn('c')), MOST_BLANKS)))
    else if (name === 'tab') add('\t')
    else if (name === 'line-break') add('\n')
  }
  return lines.join('\n')
}
