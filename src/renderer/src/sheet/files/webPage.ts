// Web pages: every visible sheet written as a table, and every table of a page read as a sheet. Both need the page.

import { declaredEncoding, decodeText, escapeXml } from '../../office'
import type { Calc } from '../calc'
import { backgroundCss, borderCss, cssAlign, plainVa, textCssText } from '../cellLook'
import { type BookData, type CellRecord, type CellStyle, MAX_COLS } from '../model/records'
import { fieldReader } from '../model/typedFields'
import type { Sheet, Workbook } from '../model/workbook'
import { SAFE_LINK } from './cleanBook'
import { utf8 } from './delimitedText'
import { type Attributes, attributesXml } from './markup'
import { BookReader } from './readBook'
import { FileError } from './records'
import { gridOf, shown } from './shown'

// Writing

const NAMESPACES = {
  'xmlns:o': 'urn:schemas-microsoft-com:office:office',
  'xmlns:x': 'urn:schemas-microsoft-com:office:excel',
  xmlns: 'http://www.w3.org/TR/REC-html40',
}
const TABLE = { border: 1, cellspacing: 0, cellpadding: 3, style: 'border-collapse:collapse' }

/** In HTML no element with content closes itself. */
const element = (name: string, attributes: Attributes, content: string) =>
  `<${name}${attributesXml(attributes)}>${content}</${name}>`

export function cssOf(style: CellStyle = {}, isNumber: boolean, rtl: boolean): string {
  const { font, size, b, i, color, ha, va, script, bt, bb, bl, br } = style
  const set = (name: string, value: string | false | 0 | undefined) => value && `${name}:${value}`
  const declarations = [
    set('font-family', font && `'${font.replace(/['";<>]/g, '')}'`),
    set('font-size', size && `${size}pt`),
    set('font-weight', b && 'bold'),
    set('font-style', i && 'italic'),
    textCssText(style),
    set('color', color),
    set('background', backgroundCss(style, rtl)),
    set('text-align', cssAlign(ha) ?? (isNumber && (rtl ? 'left' : 'right'))),
    set('vertical-align', plainVa(va)),
    set('font-size', script && `${(0.66 * (size || 11)).toFixed(1)}pt`),
    set('border-top', borderCss(bt)),
    set('border-bottom', borderCss(bb)),
    set('border-left', borderCss(rtl ? br : bl)),
    set('border-right', borderCss(rtl ? bl : br)),
  ]
  return declarations.filter(Boolean).join(';')
}

function cellHtml(sheet: Sheet, calc: Calc, r: number, c: number, rtl: boolean): string {
  const merge = sheet.mergeAt(r, c)
  if (merge && (merge.top !== r || merge.left !== c)) return ''
  const { s, link } = sheet.cell(r, c) ?? {}
  const value = calc.value(sheet, r, c)
  const isNumber = typeof value === 'number'
  const text = escapeXml(shown(calc, sheet, r, c))
  const attributes = {
    rowspan: merge && merge.bottom - r + 1,
    colspan: merge && merge.right - c + 1,
    style: cssOf(s, isNumber, rtl) || undefined,
    'data-value': isNumber && value,
  }
  return element('td', attributes, link && SAFE_LINK.test(link) ? element('a', { href: link }, text) : text)
}

function tableHtml(sheet: Sheet, calc: Calc): string {
  const { rows, cols } = gridOf(sheet, calc)
  const rtl = !!sheet.field('rtl')
  const lines = Array.from({ length: rows }, (_, r) =>
    element('tr', {}, Array.from({ length: cols }, (__, c) => cellHtml(sheet, calc, r, c, rtl)).join('')),
  )
  return element('table', { dir: rtl ? 'rtl' : 'ltr', 'data-sheet': sheet.name, ...TABLE }, lines.join('\n'))
}

export function workbookHtml(book: Workbook, calc: Calc, title: string): string {
  const head =
    '<meta http-equiv="Content-Type" content="text/html; charset=utf-8"><meta name="ProgId" content="Excel.Sheet">' +
    element('title', {}, escapeXml(title))
  const tables = book.sheets().flatMap(sheet => (sheet.field('hidden') ? [] : [tableHtml(sheet, calc)]))
  return element('html', NAMESPACES, element('head', {}, head) + element('body', {}, tables.join('<br>')))
}

export const writeHtml = (book: Workbook, calc: Calc, title: string): Uint8Array =>
  utf8(workbookHtml(book, calc, title))

// Reading

/** The parsed page runs no scripts and fetches nothing. */
export function readHtmlTables(bytes: Uint8Array): BookData {
  const page = new DOMParser().parseFromString(decodeText(bytes, declaredEncoding), 'text/html')
  const tables = page.querySelectorAll('table')
  if (!tables.length) throw new FileError('no tables')
  for (const unseen of page.querySelectorAll('script, style')) unseen.remove()
  // Else 12 above 34 would be read as 1234.
  for (const lineBreak of page.querySelectorAll('br')) lineBreak.replaceWith('\n')
  const book = new BookReader()
  const cellOf = fieldReader()
  for (const table of tables) readTable(table, book, cellOf)
  return book.finish()
}

type FieldReader = ReturnType<typeof fieldReader>

function readTable(table: HTMLTableElement, book: BookReader, cellOf: FieldReader): void {
  const sheet = book.addSheet((table.dataset.sheet || table.caption?.textContent?.trim())?.slice(0, 31))
  /** By column, the first row that no span from above takes. */
  const freeFrom: number[] = []
  for (const [r, row] of [...table.rows].entries()) {
    let c = 0
    for (const cell of row.cells) {
      while (freeFrom[c] > r) c++
      const rows = Math.max(1, cell.rowSpan)
      const record = recordOf(cell, cellOf)
      if (record) book.put(sheet, r, c, record)
      book.merge(sheet, r, c, rows, cell.colSpan)
      if (rows > 1) for (let i = c; i < Math.min(c + cell.colSpan, MAX_COLS); i++) freeFrom[i] = r + rows
      c += cell.colSpan
    }
  }
}

function recordOf(cell: HTMLTableCellElement, cellOf: FieldReader): CellRecord | null {
  const exact = cell.dataset.value
  const text = exact ?? cell.textContent.trim()
  if (!text) return null
  const record = exact?.trim() && Number.isFinite(Number(exact)) ? { v: Number(exact) } : cellOf(text)
  // From the attribute: the page's policy keeps inline styles from being worked out.
  const css = cell.getAttribute('style') ?? ''
  const look = {
    ...(/font-weight\s*:\s*bold/i.test(css) && { b: true }),
    ...(/font-style\s*:\s*italic/i.test(css) && { i: true }),
  }
  return {
    ...record,
    s: { ...(record as CellRecord).s, ...look },
    link: cell.querySelector('a')?.getAttribute('href') ?? undefined,
  }
}
