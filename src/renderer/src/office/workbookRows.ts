// The sheets of a workbook as plain rows: the values that its program last worked out, or that are worked out for it.
import { format, getFormatFromId } from 'numfmt'
import { roundTo } from '../../../common/rounding'
import { SHORT_DATE } from '../i18n/dateOrder'
import { type Archive, openArchive } from './archive'
import { readRelationships } from './package'
import { parseXml, type XmlElement } from './xml'
import { attribute, attributeNamed, childNamed, childrenNamed } from './xmlReading'
import { END, OPEN, readRuns, readText, utf8Part, XmlScanner } from './xmlScanner'

export const MAX_ROWS_PER_SHEET = 5000
export const MAX_COLUMNS = 40
/** Some workbooks count their days from 1904. */
const DAYS_TO_1904 = 1462
const MOST_XML = 200 * 2 ** 20 // bytes of one part

const WORKBOOK = 'xl/workbook.xml'

type Format = 'date' | 'percent' | 'number' | 'general'

interface XfStyle {
  bold: boolean
  italic: boolean
  fill?: string // "#" and six digits
  format: Format
  code?: string // of a date, or of a number with leading zeros
  decimals: number
  thousands: boolean
}

export interface GridCell {
  text: string
  bold?: boolean
  italic?: boolean
  fill?: string
  colspan: number
  rowspan: number
  /** Inside a merged area whose first cell this is not. */
  covered?: boolean
}

export interface SheetGrid {
  rows: (GridCell[] | undefined)[] // rows and cells may be missing
  columns: number
  /** Of its columns, in px. */
  widths: number[]
  truncated: boolean
  filter?: string // its range, such as "A3:F30"
  /** Formulas whose results the file does not store are shown themselves. */
  lacksResults?: true
  /** Rows in which a column is summed up. */
  totals?: Set<number>
}

/** What the cells of each sheet hold, by row and column from 0 ("3,1"): for formulas whose results the file does not store. */
export type Results = ReadonlyMap<string, Readonly<Record<string, string | number | boolean>>>

/** One visible sheet as plain rows of the texts its cells show, all of one length. */
export interface SheetTable {
  name: string
  rows: string[][]
  /** The places of rows that stand behind empty ones. */
  gaps?: number[]
  /** How many rows stand above the names of the columns: titles, and what is above the sheet's filter. */
  above?: number
  /** The places of rows that sum up those above them. */
  totals?: number[]
  /** It has more rows or columns than are read. */
  truncated?: true
}

interface LoadedSheets {
  archive: Archive
  sheets: { name: string; grid: SheetGrid }[]
  hiddenSheets: number
}

/** Throws an error "not_xlsx", or the archive's own, for what is no workbook. */
export function loadSheets(data: Uint8Array, results?: Results): LoadedSheets {
  const archive = openArchive(data)
  const top = [...readRelationships(archive, '').values()].find(
    ({ kind }) => kind === 'officeDocument',
  )?.target
  const main = top && archive.has(top) ? top : WORKBOOK
  if (!archive.has(main)) throw new Error('not_xlsx')
  const relationships = readRelationships(archive, main)
  const partOf = (kind: string, usual: string) =>
    [...relationships.values()].find(one => one.kind === kind)?.target ?? usual
  const workbook = partIn(archive, main)
  if (main !== WORKBOOK && workbook?.local !== 'workbook') throw new Error('not_xlsx')
  const strings = readPart(archive, partOf('sharedStrings', 'xl/sharedStrings.xml'), readSharedStrings) ?? []
  const date1904 = isTrue(attribute(childrenNamed(workbook, 'workbookPr')[0], 'date1904'))
  const styles = readStyles(partIn(archive, partOf('styles', 'xl/styles.xml')))
  const loaded: LoadedSheets = { archive, sheets: [], hiddenSheets: 0 }
  for (const sheet of childrenNamed(childrenNamed(workbook, 'sheets')[0], 'sheet')) {
    const state = attributeNamed(sheet, 'state')
    if (state && state !== 'visible') {
      loaded.hiddenSheets++
      continue
    }
    const target = relationships.get(attributeNamed(sheet, 'id'))?.target
    if (!target || !archive.has(target)) continue
    const name = attributeNamed(sheet, 'name')
    const own = results?.get(name)
    const grid =
      readPart(archive, target, bytes => readSheet(bytes, strings, styles, date1904, own)) ?? emptyGrid()
    loaded.sheets.push({ name, grid })
  }
  return loaded
}

/** A part that is missing or damaged holds nothing. */
function readPart<Read>(archive: Archive, name: string, read: (bytes: Uint8Array) => Read): Read | undefined {
  if (archive.sizeOf(name) > MOST_XML) throw new Error('too_large')
  const bytes = archive.bytes(name)
  if (!bytes) return undefined
  if (bytes.length > MOST_XML) throw new Error('too_large')
  try {
    return read(utf8Part(archive, name))
  } catch (error) {
    console.warn('[xlsx]', name, error)
    return undefined
  }
}

/** For the small parts. Cells and their texts are scanned: as a tree they keep the collector busy for seconds. */
const partIn = (archive: Archive, name: string) =>
  readPart(archive, name, () => parseXml(archive.text(name)!))

const isTrue = (text: string) => text === '1' || text === 'true'

function readSharedStrings(bytes: Uint8Array): string[] {
  const scanner = new XmlScanner(bytes)
  const strings: string[] = []
  for (let token = scanner.next(); token !== END; token = scanner.next())
    if (token === OPEN && scanner.name === 'si') strings.push(readRuns(scanner))
  return strings
}

const BUILT_IN_DATE_FORMATS = [14, 15, 16, 17, 18, 19, 20, 21, 22, 27, 28, 29, 30, 31, 34, 35, 36, 45, 46, 47]
const isDateFormat = (id: number) => BUILT_IN_DATE_FORMATS.includes(id) || (id >= 50 && id <= 58)
const BUILT_IN_PERCENT_FORMATS = [9, 10]
const BUILT_IN_THOUSANDS_FORMATS = [3, 4, 37, 38, 39, 40]
const BUILT_IN_FIXED_FORMATS = [2, 4, 10, 39, 40]

function readStyles(root: XmlElement | undefined): XfStyle[] {
  const list = (name: string, item: string) => childrenNamed(childrenNamed(root, name)[0], item)
  const codes = new Map(
    list('numFmts', 'numFmt').map(format => [
      Number(attributeNamed(format, 'numFmtId')),
      attributeNamed(format, 'formatCode'),
    ]),
  )
  const isOn = (font: XmlElement, name: string) => {
    const flag = childNamed(font, name)
    return flag !== undefined && !['0', 'false'].includes(attributeNamed(flag, 'val'))
  }
  const fonts = list('fonts', 'font').map(font => ({ bold: isOn(font, 'b'), italic: isOn(font, 'i') }))
  const fills = list('fills', 'fill').map(fill => {
    const [pattern] = childrenNamed(fill, 'patternFill')
    const color = attribute(childrenNamed(pattern, 'fgColor')[0], 'rgb').slice(-6)
    return attribute(pattern, 'patternType') === 'solid' && /^[0-9a-f]{6}$/i.test(color)
      ? `#${color}`
      : undefined
  })
  return list('cellXfs', 'xf').map(xf => {
    const id = (name: string) => Number(attributeNamed(xf, name)) || 0
    return {
      ...(fonts[id('fontId')] ?? { bold: false, italic: false }),
      fill: fills[id('fillId')],
      ...numberFormat(id('numFmtId'), codes.get(id('numFmtId')) ?? ''),
    }
  })
}

/** Dates that a file leaves to the computer on which they are read. */
const LOCAL_DATES: Record<number, string> = { 14: SHORT_DATE, 22: `${SHORT_DATE} h:mm` }
const ISO_DATE = 'yyyy-mm-dd'

function numberFormat(id: number, written: string): Omit<XfStyle, 'bold' | 'italic' | 'fill'> {
  const code = written.replace(/"[^"]*"|\[[^\]]*\]|\\./g, '').toLowerCase()
  const decimals = BUILT_IN_FIXED_FORMATS.includes(id) ? 2 : (/\.(0+)/.exec(code)?.[1].length ?? 0)
  const thousands = BUILT_IN_THOUSANDS_FORMATS.includes(id) || code.includes(',')
  const isNumber =
    BUILT_IN_THOUSANDS_FORMATS.includes(id) || BUILT_IN_FIXED_FORMATS.includes(id) || /[0#]/.test(code)
  const format =
    isDateFormat(id) || /[ymdh]/.test(code)
      ? 'date'
      : BUILT_IN_PERCENT_FORMATS.includes(id) || code.includes('%')
        ? 'percent'
        : isNumber
          ? 'number'
          : 'general'
  const dates = written || LOCAL_DATES[id] || getFormatFromId(id) || ISO_DATE
  const shown = format === 'date' ? dates : format === 'number' && hasLeadingZeros(code) ? written : undefined
  return { format, decimals, thousands, ...(shown && { code: shown }) }
}

/** As phone numbers and postal codes have them: the zeros are part of what the number says. */
function hasLeadingZeros(code: string): boolean {
  const places = code.split(/[;.e]/)[0].replace(/[^0#?]/g, '')
  return places.includes('0') && places.length - places.indexOf('0') > 1
}

export function formatNumber(text: string, style: XfStyle | undefined, date1904 = false): string {
  const value = Number(text)
  if (!text.trim() || !Number.isFinite(value)) return text
  switch (style?.format) {
    case 'date':
      return textInCode(value + (date1904 ? DAYS_TO_1904 : 0), style.code)
    case 'percent':
      return `${fixed(value * 100, style.decimals)}%`
    case 'number':
      if (style.code) return textInCode(value, style.code)
      return style.thousands
        ? fixed(value, style.decimals).replace(/^(-?\d+)/, whole => whole.replace(/\B(?=(\d{3})+$)/g, ','))
        : fixed(value, style.decimals)
    default:
      return String(Number(value.toPrecision(Math.max(GENERAL_DIGITS, wholeDigits(value)))))
  }
}

/** So many show of a number without a format, and always its whole part: a barcode is no other one. */
const GENERAL_DIGITS = 11
const wholeDigits = (value: number): number => String(Math.trunc(Math.abs(value))).length

const MOST_DECIMALS = 100

function fixed(value: number, decimals: number): string {
  const text = roundTo(value, decimals).toFixed(Math.min(MOST_DECIMALS, decimals))
  return /^-[0.]+$/.test(text) ? text.slice(1) : text
}

function textInCode(value: number, code = ISO_DATE): string {
  try {
    return format(code, value, { nbsp: false, throws: true })
  } catch {
    return String(value) // a day before all days, or a code that nobody can read
  }
}

/** From zero; -1 and -1 for what is no reference. */
export function cellPosition(reference: string): { column: number; row: number } {
  const [, letters, digits] = /^([A-Z]+)([1-9]\d*)$/.exec(reference) ?? []
  if (!letters) return { column: -1, row: -1 }
  let column = 0
  for (const letter of letters) column = column * 26 + letter.charCodeAt(0) - 64
  return { column: column - 1, row: Number(digits) - 1 }
}

const emptyGrid = (): SheetGrid => ({ rows: [], columns: 0, widths: [], truncated: false })

const DIGIT_WIDTH = 7 // px; columns are as wide as so many digits
const MOST_DIGITS = 255
const USUAL_WIDTH = 64 // px

const CELL_DEPTH = 4 // worksheet, sheetData, row, c
const COLUMN_DEPTH = 3 // worksheet, cols, col
const FILTER_DEPTH = 2 // others are those of saved views

export function readSheet(
  bytes: Uint8Array,
  strings: readonly string[],
  styles: readonly XfStyle[],
  date1904 = false,
  results?: Readonly<Record<string, string | number | boolean>>,
): SheetGrid {
  const grid = emptyGrid()
  const put = (row: number, column: number, cell: GridCell) => {
    grid.rows[row] ??= []
    grid.rows[row][column] = cell
  }
  const scanner = new XmlScanner(bytes)
  const areas: string[] = []
  let usual = USUAL_WIDTH
  const inPx = (name: string) => {
    const digits = Number(scanner.attribute(name))
    return digits > 0 ? Math.ceil(Math.min(digits, MOST_DIGITS) * DIGIT_WIDTH) : usual
  }
  for (let token = scanner.next(); token !== END; token = scanner.next()) {
    if (token !== OPEN) continue
    if (scanner.name === 'mergeCell') areas.push(scanner.attribute('ref') ?? '')
    if (scanner.name === 'autoFilter' && scanner.depth === FILTER_DEPTH)
      grid.filter = scanner.attribute('ref')
    if (scanner.name === 'sheetFormatPr') usual = inPx('defaultColWidth')
    if (scanner.name === 'col' && scanner.depth === COLUMN_DEPTH) {
      const last = Math.min(Number(scanner.attribute('max')), MAX_COLUMNS)
      for (let i = Math.max(1, Number(scanner.attribute('min'))); i <= last; i++)
        grid.widths[i - 1] = inPx('width')
    }
    if (scanner.name !== 'c' || scanner.depth !== CELL_DEPTH) continue
    const place = scanner.cell('r')
    if (place < 0) continue
    const at = { row: Math.floor(place / 2 ** 14), column: place % 2 ** 14 }
    const style = styles[Math.max(0, scanner.numberIn('s'))]
    const { formula, shown } = cellText(scanner, strings, style, date1904)
    if (shown === undefined && !results) grid.lacksResults = true
    if (formula && isTotal(formula, at)) (grid.totals ??= new Set()).add(at.row)
    const text =
      shown ??
      (results ? resultText(results[`${at.row},${at.column}`], style) : formula && `=${formula}`) ??
      ''
    if (at.row >= MAX_ROWS_PER_SHEET || at.column >= MAX_COLUMNS) {
      grid.truncated ||= text !== '' // a cell that only has a look holds nothing to lose
      continue
    }
    const { bold, italic, fill } = style ?? {}
    put(at.row, at.column, { text, bold, italic, fill, colspan: 1, rowspan: 1 })
    if (text || fill) grid.columns = Math.max(grid.columns, at.column + 1)
  }
  for (const area of areas) mergeArea(grid, area, put)
  const isShown = (row: GridCell[] | undefined) => row?.some(cell => cell && (cell.text || cell.fill))
  while (grid.rows.length && !isShown(grid.rows.at(-1))) grid.rows.pop()
  grid.widths = Array.from({ length: grid.columns }, (_, column) => grid.widths[column] ?? usual)
  return grid
}

/** Both ends are fixed, or neither is: from a fixed one to the row above goes what numbers or adds up each record. */
const TOTAL = /^(?:SUM|SUBTOTAL|AGGREGATE|AVERAGE|COUNTA?)\((?:\d+,)*\$?([A-Z]+)(\$?)\d+:\$?\1\2(\d+)\)$/
/** In a table, by the name of the column. */
const TABLE_TOTAL = /^SUBTOTAL\(\d+,[^()]*\[[^()]*\]\)$/

/** Whether a formula sums up what stands above it. */
function isTotal(formula: string, { row, column }: { row: number; column: number }): boolean {
  const [, letters, , last] = TOTAL.exec(formula) ?? []
  if (!letters) return TABLE_TOTAL.test(formula)
  const end = cellPosition(letters + last)
  return end.column === column && end.row < row
}

/** Of the cell that was just opened. Nothing is shown of a formula without a stored result, which may be the empty text. */
function cellText(
  scanner: XmlScanner,
  strings: readonly string[],
  style: XfStyle | undefined,
  date1904: boolean,
): { formula?: string; shown?: string } {
  const type = scanner.attribute('t') ?? ''
  let formula: string | undefined
  let value = ''
  while (scanner.depth >= CELL_DEPTH) {
    if (scanner.next() !== OPEN) continue
    if (scanner.name === 'f') formula = readText(scanner)
    else if (type !== 'inlineStr' && scanner.name === 'v') value = readText(scanner)
    else if (type === 'inlineStr' && scanner.name === 'is') value = readRuns(scanner)
  }
  if (formula !== undefined && !value && type !== 'str') return { formula }
  if (Object.hasOwn(TYPED, type)) return { formula, shown: TYPED[type](value, strings) }
  return { formula, shown: value && formatNumber(value, style, date1904) }
}

const resultText = (result: string | number | boolean = '', style: XfStyle | undefined): string =>
  typeof result === 'number' ? formatNumber(String(result), style) : textOf(result)

const textOf = (value: string | boolean) => (typeof value === 'string' ? value : value ? 'TRUE' : 'FALSE')

/** What cells of a type of their own show; any other holds a number. */
const TYPED: Record<string, (value: string, strings: readonly string[]) => string> = {
  s: (value, strings) => strings[Number(value)] ?? '',
  inlineStr: value => value,
  b: value => textOf(value === '1'),
  str: value => value,
  e: value => value,
}

function mergeArea(
  grid: SheetGrid,
  reference: string,
  put: (row: number, column: number, cell: GridCell) => void,
): void {
  const [start, end] = reference.split(':').map(cellPosition)
  if (!end || start.row < 0 || end.row < 0) return
  if (start.row >= MAX_ROWS_PER_SHEET || start.column >= MAX_COLUMNS) return
  const lastRow = Math.min(end.row, MAX_ROWS_PER_SHEET - 1)
  const lastColumn = Math.min(end.column, MAX_COLUMNS - 1)
  const head = grid.rows[start.row]?.[start.column] ?? { text: '', colspan: 1, rowspan: 1 }
  if (head.covered) return // inside another area
  head.colspan = Math.max(1, lastColumn - start.column + 1)
  head.rowspan = Math.max(1, lastRow - start.row + 1)
  if (head.text) grid.columns = Math.max(grid.columns, start.column + head.colspan)
  for (let row = start.row; row < start.row + head.rowspan; row++) {
    for (let column = start.column; column < start.column + head.colspan; column++) {
      put(row, column, { text: '', colspan: 1, rowspan: 1, covered: true })
    }
  }
  put(start.row, start.column, head)
}

const textsIn = (row: GridCell[] | undefined): GridCell[] => row?.filter(cell => cell?.text.trim()) ?? []

/** The row on which the sheet's filter lies, where that names each of its columns; else the first one below its titles. */
function headingRow({ rows, filter = '' }: SheetGrid): number {
  const [start, end] = filter.split(':').map(cellPosition)
  if (!end) return belowTitles(rows)
  // Of a wide sheet, only the first columns are read.
  const after = Math.min(end.column + 1, MAX_COLUMNS)
  const names = textsIn(rows[start.row]?.slice(start.column, after))
  return names.length && names.length === after - start.column ? start.row : belowTitles(rows)
}

/** Titles stand alone in their rows: merged over the columns of the list, or parted from it by an empty row. */
function belowTitles(rows: SheetGrid['rows']): number {
  const texts = Array.from(rows, textsIn)
  const first = texts.findIndex(({ length }) => length > 1)
  const titles = texts.slice(0, Math.max(first, 0)).filter(({ length }) => length)
  const isApart = !texts[first - 1]?.length || titles.some(([title]) => title.colspan > 1)
  // What stands above a smaller table is no title of it but a list of one column.
  const isList = texts.filter(({ length }) => length).length > 2 * titles.length
  return titles.length && isApart && isList ? first : 0
}

/** The visible sheets, each with the rows that it has. */
export function xlsxTables(data: Uint8Array, results?: Results): SheetTable[] {
  return loadSheets(data, results).sheets.map(({ name, grid }) => {
    const above = grid.rows.slice(0, headingRow(grid)).filter(Boolean).length
    const rows: string[][] = []
    const gaps = new Set<number>()
    const totals: number[] = []
    for (const [at, row] of grid.rows.entries()) {
      if (row && grid.totals?.has(at)) totals.push(rows.length)
      if (row) rows.push(Array.from({ length: grid.columns }, (_, column) => row[column]?.text ?? ''))
      else if (rows.length) gaps.add(rows.length)
    }
    return {
      name,
      ...(grid.truncated && { truncated: true as const }),
      ...(above && { above }),
      ...(gaps.size && { gaps: [...gaps] }),
      ...(totals.length && { totals }),
      rows,
    }
  })
}
