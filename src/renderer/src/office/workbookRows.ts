// The sheets of a workbook as plain rows: the values that its program last worked out.
import { type Archive, openArchive } from './archive'
import { readRelationships } from './package'
import { parseXml, type XmlElement } from './xml'
import { attributeNamed, childNamed, elementsIn, textIn } from './xmlReading'

export const MAX_ROWS_PER_SHEET = 5000
export const MAX_COLUMNS = 40
const MS_PER_DAY = 86_400_000
const EXCEL_EPOCH_UTC = Date.UTC(1899, 11, 30)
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
  truncated: boolean
}

/** One visible sheet as plain rows of the texts its cells show, all of one length. */
export interface SheetTable {
  name: string
  rows: string[][]
  /** It has more rows or columns than are read. */
  truncated?: true
}

interface LoadedSheets {
  archive: Archive
  sheets: { name: string; grid: SheetGrid }[]
  hiddenSheets: number
}

/** Throws an error "not_xlsx", or the archive's own, for what is no workbook. */
export function loadSheets(data: Uint8Array): LoadedSheets {
  const archive = openArchive(data)
  const top = [...readRelationships(archive, '').values()].find(
    ({ kind }) => kind === 'officeDocument',
  )?.target
  const main = top && archive.has(top) ? top : WORKBOOK
  if (!archive.has(main)) throw new Error('not_xlsx')
  const relationships = readRelationships(archive, main)
  const partOf = (kind: string, usual: string) =>
    partIn(archive, [...relationships.values()].find(one => one.kind === kind)?.target ?? usual)
  const workbook = partIn(archive, main)
  if (main !== WORKBOOK && workbook?.local !== 'workbook') throw new Error('not_xlsx')
  const strings = readSharedStrings(partOf('sharedStrings', 'xl/sharedStrings.xml'))
  const date1904 = isTrue(attributeOf(named(workbook, 'workbookPr')[0], 'date1904'))
  const styles = readStyles(partOf('styles', 'xl/styles.xml'))
  const loaded: LoadedSheets = { archive, sheets: [], hiddenSheets: 0 }
  for (const sheet of named(named(workbook, 'sheets')[0], 'sheet')) {
    const state = attributeNamed(sheet, 'state')
    if (state && state !== 'visible') {
      loaded.hiddenSheets++
      continue
    }
    const target = relationships.get(attributeNamed(sheet, 'id'))?.target
    if (!target || !archive.has(target)) continue
    const grid = readSheet(partIn(archive, target), strings, styles, date1904)
    loaded.sheets.push({ name: attributeNamed(sheet, 'name'), grid })
  }
  return loaded
}

/** A part that is missing or damaged holds nothing. */
function partIn(archive: Archive, name: string): XmlElement | undefined {
  if (archive.sizeOf(name) > MOST_XML) throw new Error('too_large')
  const bytes = archive.bytes(name)
  if (!bytes) return undefined
  if (bytes.length > MOST_XML) throw new Error('too_large')
  try {
    return parseXml(archive.text(name)!)
  } catch (error) {
    console.warn('[xlsx]', name, error)
    return undefined
  }
}

const named = (element: XmlElement | undefined, local: string): XmlElement[] =>
  element ? elementsIn(element).filter(child => child.local === local) : []
const attributeOf = (element: XmlElement | undefined, local: string) =>
  element ? attributeNamed(element, local) : ''
const isTrue = (text: string) => text === '1' || text === 'true'

/** Runs joined; what is written above letters to tell how they sound is left out. */
function richText(element: XmlElement): string {
  return elementsIn(element)
    .map(child => (child.local === 't' ? textIn(child) : child.local === 'rPh' ? '' : richText(child)))
    .join('')
}

const readSharedStrings = (root: XmlElement | undefined): string[] => named(root, 'si').map(richText)

const DATE_FORMATS = [14, 15, 16, 17, 22, 27, 28, 29, 30, 31, 34, 35, 36, 45, 46, 47]
const isDateFormat = (id: number) => DATE_FORMATS.includes(id) || (id >= 50 && id <= 58)
const PERCENT_FORMATS = [9, 10]
const THOUSANDS_FORMATS = [3, 4, 37, 38, 39, 40]
const TWO_DECIMALS = [2, 4, 10, 39, 40]

function readStyles(root: XmlElement | undefined): XfStyle[] {
  const list = (name: string, item: string) => named(named(root, name)[0], item)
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
    const [pattern] = named(fill, 'patternFill')
    const color = attributeOf(named(pattern, 'fgColor')[0], 'rgb').slice(-6)
    return attributeOf(pattern, 'patternType') === 'solid' && /^[0-9a-f]{6}$/i.test(color)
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

function numberFormat(id: number, written: string): Pick<XfStyle, 'format' | 'decimals' | 'thousands'> {
  const code = written.replace(/"[^"]*"|\[[^\]]*\]|\\./g, '').toLowerCase()
  const decimals = TWO_DECIMALS.includes(id) ? 2 : (/\.(0+)/.exec(code)?.[1].length ?? 0)
  const thousands = THOUSANDS_FORMATS.includes(id) || code.includes(',')
  const isNumber = THOUSANDS_FORMATS.includes(id) || TWO_DECIMALS.includes(id) || /[0#]/.test(code)
  const format =
    isDateFormat(id) || /[ymdh]/.test(code)
      ? 'date'
      : PERCENT_FORMATS.includes(id) || code.includes('%')
        ? 'percent'
        : isNumber
          ? 'number'
          : 'general'
  return { format, decimals, thousands }
}

export function formatNumber(text: string, style: XfStyle | undefined, date1904 = false): string {
  const value = Number(text)
  if (!text.trim() || !Number.isFinite(value)) return text
  switch (style?.format) {
    case 'date':
      return dateText(value, date1904)
    case 'percent':
      return `${fixed(value * 100, style.decimals)}%`
    case 'number':
      return style.thousands
        ? fixed(value, style.decimals).replace(/^(-?\d+)/, whole => whole.replace(/\B(?=(\d{3})+$)/g, ','))
        : fixed(value, style.decimals)
    default:
      return String(Number(value.toPrecision(11)))
  }
}

const MOST_DECIMALS = 100

function fixed(value: number, decimals: number): string {
  const text = value.toFixed(Math.min(MOST_DECIMALS, decimals))
  return /^-[0.]+$/.test(text) ? text.slice(1) : text
}

function dateText(value: number, date1904: boolean): string {
  const days = value + (date1904 ? DAYS_TO_1904 : 0)
  // Rounded to the millisecond, since 16:48 is stored as a fraction that lies a hair below it.
  const date = new Date(Math.round(EXCEL_EPOCH_UTC + days * MS_PER_DAY))
  if (Number.isNaN(date.getTime())) return String(value)
  const iso = date.toISOString()
  const [day, time] = [iso.slice(0, iso.indexOf('T')), iso.slice(iso.indexOf('T') + 1).slice(0, 5)]
  if (Number.isInteger(value)) return day
  return value < 1 ? time : `${day} ${time}`
}

/** From zero; -1 and -1 for what is no reference. */
export function cellPosition(reference: string): { column: number; row: number } {
  const [, letters, digits] = /^([A-Z]+)([1-9]\d*)$/.exec(reference) ?? []
  if (!letters) return { column: -1, row: -1 }
  let column = 0
  for (const letter of letters) column = column * 26 + letter.charCodeAt(0) - 64
  return { column: column - 1, row: Number(digits) - 1 }
}

export function readSheet(
  root: XmlElement | undefined,
  strings: readonly string[],
  styles: readonly XfStyle[],
  date1904 = false,
): SheetGrid {
  const grid: SheetGrid = { rows: [], columns: 0, truncated: false }
  const put = (row: number, column: number, cell: GridCell) => {
    grid.rows[row] ??= []
    grid.rows[row][column] = cell
  }
  for (const row of named(named(root, 'sheetData')[0], 'row')) {
    for (const element of named(row, 'c')) {
      const at = cellPosition(attributeNamed(element, 'r'))
      if (at.row < 0) continue
      if (at.row >= MAX_ROWS_PER_SHEET || at.column >= MAX_COLUMNS) {
        grid.truncated ||= elementsIn(element).length > 0 // a cell that only has a look holds nothing to lose
        continue
      }
      const style = styles[Number(attributeNamed(element, 's')) || 0]
      const text = cellText(element, strings, style, date1904)
      const { bold, italic, fill } = style ?? {}
      put(at.row, at.column, { text, bold, italic, fill, colspan: 1, rowspan: 1 })
      if (text || fill) grid.columns = Math.max(grid.columns, at.column + 1)
    }
  }
  for (const merge of named(named(root, 'mergeCells')[0], 'mergeCell')) {
    mergeArea(grid, attributeNamed(merge, 'ref'), put)
  }
  const isShown = (row: GridCell[] | undefined) => row?.some(cell => cell && (cell.text || cell.fill))
  while (grid.rows.length && !isShown(grid.rows.at(-1))) grid.rows.pop()
  return grid
}

function cellText(
  element: XmlElement,
  strings: readonly string[],
  style: XfStyle | undefined,
  date1904: boolean,
): string {
  const written = (name: string) => {
    const child = childNamed(element, name)
    return child ? textIn(child) : ''
  }
  const formula = written('f')
  const value = written('v')
  const type = attributeNamed(element, 't')
  const shown = Object.hasOwn(TYPED, type)
    ? TYPED[type](value, strings, element)
    : value && formatNumber(value, style, date1904)
  return shown || (formula && `=${formula}`)
}

/** What cells of a type of their own show; any other holds a number. */
const TYPED: Record<string, (value: string, strings: readonly string[], element: XmlElement) => string> = {
  s: (value, strings) => strings[Number(value)] ?? '',
  inlineStr: (_value, _strings, element) => richText(element),
  b: value => (value === '1' ? 'TRUE' : 'FALSE'),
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

/** The visible sheets, each with the rows that it has. */
export function xlsxTables(data: Uint8Array): SheetTable[] {
  return loadSheets(data).sheets.map(({ name, grid }) => ({
    name,
    ...(grid.truncated && { truncated: true as const }),
    rows: grid.rows.flatMap(row =>
      row ? [Array.from({ length: grid.columns }, (_, column) => row[column]?.text ?? '')] : [],
    ),
  }))
}
