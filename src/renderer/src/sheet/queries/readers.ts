// Readers: JSON, delimited text, web pages and sheets of a workbook file as rows of texts.

import { format, isDateFormat } from 'numfmt'
import { isRecord } from '../../../../common/cleaning'
import { parseDelimited, parted } from '../../../../common/delimited'
import { tr, trWith } from '../../i18n/words'
import { partLines } from '../../lib/clipboard'
import { unkey } from '../model/address'
import { type BookSheetData, type CellRecord, MAX_COLS } from '../model/records'
import { type DateOrder, secondsCode } from '../model/text/typedDates'
import { mannersOf, withDecimalPoints } from '../model/text/typedFields'
import { MOST_CELLS, ROWS_THAT_FIT } from '../model/undo/memory'

/** Rows need not be of one length. */
export type TextRows = string[][]

export interface SourceTable {
  rows: TextRows
  /** Of the dates that leave it open, where the source told it otherwise. */
  order?: DateOrder
}

/** Says how many of the rows would go, where that would help. */
export const tooLarge = (fitting = 0) =>
  new Error(fitting ? trWith(ROWS_THAT_FIT, fitting) : tr('البيانات أكبر من أن تتسع لها الورقة.'))

/** Asked before rows are made: two stray cells far apart span millions of empty ones. */
export function needSize(rows: number, cols: number): void {
  if (cols > MAX_COLS) throw tooLarge()
  if (rows * cols > MOST_CELLS) throw tooLarge(Math.floor(MOST_CELLS / cols))
}

// JSON

function jsonText(value: unknown): string {
  if (value === undefined || value === null) return ''
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch (error) {
    throw new Error(trWith('بيانات JSON غير سليمة ({0}).', (error as Error).message))
  }
}

export function readJson(text: string): TextRows {
  const value = parseJson(text)
  const items = isRecord(value) ? (Object.values(value).find(Array.isArray) ?? [value]) : value
  if (!Array.isArray(items)) throw new Error(tr('لم نجد قائمة في بيانات JSON.'))
  if (items.every(Array.isArray)) return items.map(item => item.map(jsonText))
  const titles = [...new Set(items.flatMap(item => (isRecord(item) ? Object.keys(item) : [])))]
  needSize(items.length, titles.length)
  const member = (item: unknown, title: string) =>
    isRecord(item) && Object.hasOwn(item, title) ? jsonText(item[title]) : ''
  return [titles, ...items.map(item => titles.map(title => member(item, title)))]
}

// Delimited text

const SEPARATORS = [',', ';', '\t', '|']

export function readDelimited(text: string): SourceTable {
  const bare = text.replace(/^\ufeff/, '').replace(/\r?\n$/, '')
  const { text: table, separator } = parted(bare, SEPARATORS)
  return withPlainNumbers(parseDelimited(table, separator), separator)
}

/** Decimal commas become points. They may be all that tells which number of a date is the day. */
function withPlainNumbers(rows: TextRows, separator?: string): SourceTable {
  const plain = withDecimalPoints(rows, separator)
  if (plain === rows) return { rows }
  const orders = new Set(mannersOf(rows, separator).flatMap(({ order }) => order ?? []))
  return { rows: plain, order: orders.size === 1 ? [...orders][0] : undefined }
}

// Web pages

const MOST_SPANNED = 20

const spanOf = (cell: Element, name: string) => Math.max(1, Math.floor(Number(cell.getAttribute(name))) || 1)

/** The tables of more than one row and column. The parsed page runs no scripts and fetches nothing. */
export function readHtmlTables(html: string): SourceTable[] {
  const page = new DOMParser().parseFromString(html, 'text/html')
  for (const unseen of page.querySelectorAll('script, style, comment')) unseen.remove()
  partLines(page, ' ')
  return [...page.querySelectorAll('table')]
    .map(tableRows)
    .filter(rows => rows.length > 1 && rows.some(row => row.length > 1))
    .map(rows => withPlainNumbers(rows))
}

function tableRows(table: Element): TextRows {
  /** For each column, the first row that no cell from above reaches. */
  const freeFrom: number[] = []
  return [...table.querySelectorAll('tr')].map((row, r) => {
    const texts: string[] = []
    for (const cell of row.querySelectorAll('th, td')) {
      while (freeFrom[texts.length] > r) texts.push('')
      const cols = Math.min(spanOf(cell, 'colspan'), MOST_SPANNED)
      for (let i = 0; i < cols; i++) {
        freeFrom[texts.length] = r + spanOf(cell, 'rowspan')
        texts.push(i ? '' : cell.textContent.replace(/\s+/g, ' ').trim())
      }
    }
    needSize(r + 1, freeFrom.length)
    return texts
  })
}

// Workbook files

/** 1 March 1900 and the day after the year 9999: outside them a number with such a format is a length of time. */
const [FIRST_DAY, END_DAY] = [61, 2_958_466]

/** The value whole, whatever its format shows of it. A date is written so that it is read back as one, and sorts by time. */
export function storedText(v: CellRecord['v'] | null, fmt: string | undefined): string {
  if (typeof v !== 'number' || !fmt || !isDateFormat(fmt)) return String(v ?? '')
  if (v >= 0 && v < 1) return format(`hh:mm:${secondsCode(fmt)}`, v)
  if (v < FIRST_DAY || v >= END_DAY) return String(v)
  const time = Number.isInteger(v) ? '' : ` hh:mm:${secondsCode(fmt)}`
  return format(`yyyy-mm-dd${time}`, v, { nbsp: false })
}

/** From the sheet's first row and column to the last that hold a cell. */
export function bookSheetRows({ cells = {} }: BookSheetData): TextRows {
  let [height, width] = [0, 0]
  for (const k in cells) {
    const [r, c] = unkey(k)
    height = Math.max(height, r + 1)
    width = Math.max(width, c + 1)
  }
  needSize(height, width)
  const rows = Array.from({ length: height }, () => Array<string>(width).fill(''))
  for (const k in cells) {
    const [r, c] = unkey(k)
    rows[r][c] = storedText(cells[k].v, cells[k].s?.fmt)
  }
  return rows
}
