// Web pages: every visible sheet written as a table, and every table of a page read as a sheet. Both need the page.

import { numberBehind, partLines } from '../../lib/clipboard'
import { declaredEncoding, decodeText, escapeXml } from '../../office'
import type { Calc } from '../calc'
import { backgroundCss, borderCss, cssAlign, plainVa, textCssText } from '../cellLook'
import { cellName, key } from '../model/address'
import { SAFE_LINK } from '../model/checks'
import { filteredRows } from '../model/lists/filteredRows'
import {
  type BookData,
  type CellRecord,
  type CellStyle,
  type ColProps,
  MAX_COLS,
  type RowProps,
} from '../model/records'
import { shownFormat } from '../model/text/cellText'
import { cellToEntry } from '../model/text/entry'
import { showsDate } from '../model/text/formatCodes'
import { formattedText } from '../model/text/formats'
import { fieldReader, mannersOf } from '../model/text/typedFields'
import type { Sheet, Workbook } from '../model/workbook'
import { utf8 } from './delimitedText'
import { isPlainFormula } from './formulaForms'
import { formulasLost, type WrittenFile } from './losses'
import { type Attributes, attributesXml } from './markup'
import { gridOf, shown } from './plainText'
import { BookReader, type ReadSheet } from './readBook'
import { FileError } from './records'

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

/**
 * Builds the declarations in a fixed order and drops the empty ones. Sides are swapped for a
 * right-to-left sheet, and a number without an alignment of its own is set against the end of the
 * line.
 */
export function cssOf(style: CellStyle = {}, isNumber: boolean, rtl: boolean): string {
  const { font, size, b, i, color, ha, va, script, bt, bb, bl, br } = style
  // Hands back the falsy value itself when there is nothing to set, which the filter at the end
  // removes.
  const set = (name: string, value: string | false | 0 | undefined) => value && `${name}:${value}`
  // font-size can occur twice, and in CSS the later declaration wins: a raised or lowered text
  // without a size gets 0.66 * 11 = 7.3pt.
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

interface PageContext {
  calc: Calc
  /** In small letters: the sheets that are not in the page. */
  unseen: readonly string[]
  /**
   * One array shared by the tables of the page: cellHtml adds to it and writeHtml reads it once
   * the tables are built.
   */
  valuesOnly: string[]
  /** The first cells of the sheet's spills: their other cells are plain values in the page, and would stand in the way. */
  spilling: ReadonlySet<string>
}

function cellHtml(sheet: Sheet, context: PageContext, r: number, c: number, rtl: boolean): string {
  const { calc, unseen, valuesOnly, spilling } = context
  const merge = sheet.mergeAt(r, c)
  // The first cell of a merge covers these places with its spans; a td for them would push the
  // rest of the row aside.
  if (merge && (merge.top !== r || merge.left !== c)) return ''
  const { s, link, f } = sheet.cell(r, c) ?? {}
  const value = calc.value(sheet, r, c)
  const isNumber = typeof value === 'number'
  const text = escapeXml(shown(calc, sheet, r, c))
  // A constant text whose typed form differs from the text itself. It gets the format @ and an
  // x:str, which contentOf takes as text before it considers a number.
  const isCode = typeof value === 'string' && !f && cellToEntry({ v: value }) !== value
  const code = isCode ? '@' : isNumber && shownFormat(sheet, calc, r, c)
  // Inside the quoted CSS string these characters need a backslash: #,##0 becomes \#,\#\#0.
  const format = code && `mso-number-format:'${code.replace(/[\\'"@#;]/g, '\\$&')}'`
  // The name of a hidden sheet is looked for anywhere in the formula, even in a quoted text, so in
  // doubt the value is written and not a formula that points outside the page.
  const isFormula =
    !!f &&
    !spilling.has(key(r, c)) &&
    isPlainFormula(f) &&
    !unseen.some(name => f.toLowerCase().includes(name))
  if (f && !isFormula) valuesOnly.push(`${sheet.name}!${cellName(r, c)}`)
  const attributes = {
    rowspan: merge && merge.bottom - r + 1,
    colspan: merge && merge.right - c + 1,
    style: [cssOf(s, isNumber, rtl), format].filter(Boolean).join(';') || undefined,
    'data-value': isNumber && value,
    'data-format': isNumber && code,
    // The same for other programs: each has its own words, and else takes the shown text for its own country's.
    'x:num': isNumber && value,
    'x:str': isCode && value,
    'x:fmla': isFormula && f,
    sdval: isNumber && value,
    // Without it the value would not count, and General shows large numbers with fewer digits.
    sdnum: code ? `1033;0;${commonCode(code)}` : isNumber && '1033;',
  }
  return element('td', attributes, link && SAFE_LINK.test(link) ? element('a', { href: link }, text) : text)
}

/** LibreOffice drops a code that it does not have already, and a date would become a number. */
function commonCode(code: string): string {
  if (code === '@') return code
  // Quoted texts, escaped characters and brackets other than [h] go first, so that their letters
  // are not taken for hours: [$-409]h:mm leaves h:mm.
  const letters = code.replace(/"[^"]*"|\\.|\[(?!h+\])[^\]]*\]/gi, '')
  const time = /\[h/i.test(letters) ? '[HH]:MM:SS' : /h/i.test(letters) ? 'HH:MM:SS' : ''
  // Dates are settled before numbers; a date whose code also has hours keeps its time.
  if (showsDate(code)) return time ? 'YYYY-MM-DD HH:MM:SS' : 'YYYY-MM-DD'
  // However many decimals the code has, two are written: 0.0% becomes 0.00%, and 0% stays as it
  // is.
  const decimals = /\.[0#]/.test(letters) ? '.00' : ''
  return time || (letters.includes('%') ? `0${decimals}%` : `#,##0${decimals}`)
}

const collapsed = (isHidden: unknown) => (isHidden ? { style: 'visibility:collapse' } : {})

/**
 * Cells are written row by row over the whole used grid, because a td has no address and its place
 * follows from those before it.
 */
function tableHtml(sheet: Sheet, page: Omit<PageContext, 'spilling'>): string {
  const { calc } = page
  const spills = calc.spillsOf(sheet).map(({ range }) => key(range.top, range.left))
  // The keys hold row and column but no sheet, so each sheet needs a set of its own. The copy
  // still refers to the same valuesOnly array.
  const context = { ...page, spilling: new Set(spills) }
  const { rows, cols } = gridOf(sheet, calc)
  const rtl = !!sheet.field('rtl')
  const filtered = filteredRows(sheet, calc)
  const columns = Array.from({ length: cols }, (_, c) => {
    const { w = sheet.usualWidth, hidden } = sheet.cols.get(String(c)) ?? {}
    // A hidden column is written with its stored width next to the collapse, and readSizes takes
    // back both.
    return `<col style="width:${hidden ? w : sheet.colWidth(c)}px${hidden ? ';visibility:collapse' : ''}">`
  })
  const lines = Array.from({ length: rows }, (_, r) =>
    element(
      'tr',
      collapsed(sheet.rows.get(String(r))?.hidden || filtered.has(r)),
      Array.from({ length: cols }, (__, c) => cellHtml(sheet, context, r, c, rtl)).join(''),
    ),
  )
  return element(
    'table',
    { dir: rtl ? 'rtl' : 'ltr', 'data-sheet': sheet.name, ...TABLE },
    columns.join('') + lines.join('\n'),
  )
}

export function writeHtml(book: Workbook, calc: Calc, title: string): WrittenFile {
  const isHidden = (sheet: Sheet) => !!sheet.field('hidden')
  // In small letters, as cellHtml compares them with the formula in small letters.
  const unseen = book.sheets().flatMap(sheet => (isHidden(sheet) ? sheet.name.toLowerCase() : []))
  const context = { calc, unseen, valuesOnly: [] }
  const head =
    '<meta http-equiv="Content-Type" content="text/html; charset=utf-8"><meta name="ProgId" content="Excel.Sheet">' +
    element('title', {}, escapeXml(title))
  // This has to run before the losses are gathered below, since writing the cells is what fills
  // valuesOnly.
  const tables = book.sheets().flatMap(sheet => (isHidden(sheet) ? [] : [tableHtml(sheet, context)]))
  const page = element(
    'html',
    NAMESPACES,
    element('head', {}, head) + element('body', {}, tables.join('<br>')),
  )
  return { bytes: utf8(page), lost: formulasLost(context.valuesOnly) }
}

// Reading

/** The parsed page runs no scripts and fetches nothing. */
export function readHtmlTables(bytes: Uint8Array): BookData {
  const page = new DOMParser().parseFromString(decodeText(bytes, declaredEncoding), 'text/html')
  // Nested tables are found too, and each becomes a sheet of its own.
  const tables = page.querySelectorAll('table')
  if (!tables.length) throw new FileError('no tables')
  // textContent would include what stands inside these elements.
  for (const unseen of page.querySelectorAll('script, style, comment')) unseen.remove()
  // textContent knows no line breaks, so 1<br>2 would be read as 12. The breaks must be in place
  // before readTable takes any text.
  partLines(page, '\n')
  const book = new BookReader()
  for (const table of tables) readTable(table, book)
  return book.finish()
}

type FieldReader = ReturnType<typeof fieldReader>

function readTable(table: HTMLTableElement, book: BookReader): void {
  // The texts of the whole table are gathered first, because the manner of writing numbers and
  // dates is judged from them together and then used for each cell.
  const texts = Array.from(table.rows, row => Array.from(row.cells, cell => cell.textContent.trim()))
  const cellOf = fieldReader(mannersOf(texts), true)
  // An empty data-sheet gives way to the caption. Names are cut to 31 characters, the most that
  // Excel allows.
  const sheet = book.addSheet((table.dataset.sheet || table.caption?.textContent?.trim())?.slice(0, 31))
  // The nearest dir counts, so a table marked ltr stays so within a page marked rtl.
  if (table.closest('[dir]')?.getAttribute('dir') === 'rtl') sheet.rtl = true
  readSizes(table, sheet)
  /** By column, the first row that no span from above takes. */
  const freeFrom: number[] = []
  // The rows property puts the head first and the foot last, wherever they stand in the source;
  // readSizes counts the same way.
  for (const [r, row] of [...table.rows].entries()) {
    let c = 0
    for (const cell of row.cells) {
      // A cell in the first row and column with a rowspan of 2 sets freeFrom[0] to 2: row 1 starts
      // at column 1, and row 2 at column 0 again. Columns without an entry compare as false and
      // are free.
      while (freeFrom[c] > r) c++
      const rows = Math.max(1, cell.rowSpan)
      const record = recordOf(cell, cellOf)
      if (record) book.put(sheet, r, c, record)
      book.merge(sheet, r, c, rows, cell.colSpan)
      // Bounded by MAX_COLS, so that wide spans do not add entries beyond the last column.
      if (rows > 1) for (let i = c; i < Math.min(c + cell.colSpan, MAX_COLS); i++) freeFrom[i] = r + rows
      c += cell.colSpan
    }
  }
}

const isCollapsed = (element: Element) =>
  /visibility\s*:\s*collapse/i.test(element.getAttribute('style') ?? '')

function readSizes(table: HTMLTableElement, sheet: ReadSheet): void {
  const cols: Record<string, ColProps> = {}
  const rows: Record<string, RowProps> = {}
  ;[...table.querySelectorAll<HTMLTableColElement>(':scope > col, :scope > colgroup > col')]
    .slice(0, MAX_COLS)
    .forEach((col, c) => {
      const css = col.getAttribute('style') ?? ''
      // The start or a semicolon before width keeps max-width from matching. A missing attribute
      // gives 0 and a share such as 50% gives NaN, and neither passes w > 0.
      const w = Math.round(
        Number(/(?:^|;)\s*width\s*:\s*([\d.]+)px/i.exec(css)?.[1] ?? col.getAttribute('width')),
      )
      if (w > 0 || isCollapsed(col))
        cols[c] = { ...(w > 0 && { w }), ...(isCollapsed(col) && { hidden: true }) }
    })
  for (const [r, row] of [...table.rows].entries()) if (isCollapsed(row)) rows[r] = { hidden: true }
  Object.assign(sheet, { cols, rows })
}

/**
 * The low ten bits of a Windows language number name the language without its country: 1033 and
 * 2057 both give 9.
 */
const ENGLISH = 9

/** LibreOffice writes it as its own language does: in German, TT.MM.JJJJ and 0,000 are codes that mean nothing here. */
function codeBehind(cell: HTMLElement, value: number, shownText: string): string | undefined {
  // The 1033; that is written for a number without a code does not match, and leaves both
  // undefined.
  const [, language, code] = /^(\d*);\d*;(.+)$/.exec(cell.getAttribute('sdnum') ?? '') ?? []
  const isEnglish = !language || (Number(language) & 0x3ff) === ENGLISH
  // A code in another language is kept if it gives exactly the shown text here.
  return code && (isEnglish || code === '@' || formattedText(value, code) === shownText) ? code : undefined
}

/** The exact value, its format and its formula, in the words of this program and others; else the shown text. */
function contentOf(cell: HTMLTableCellElement, cellOf: FieldReader): CellRecord | null {
  const shownText = cell.textContent.trim()
  // The order is one of trust in precision: this program's own attribute, then the number found by
  // numberBehind, then x:num.
  const exact = cell.dataset.value ?? numberBehind(cell)?.toString() ?? cell.getAttribute('x:num')
  const text = cell.getAttribute('x:str')
  const f = cell.getAttribute('x:fmla')
  const code = cell.dataset.format ?? codeBehind(cell, Number(exact), shownText)
  const style = code && code !== '@' && !/^general$/i.test(code) ? { s: { fmt: code } } : {}
  // A formula comes before any value, which is not kept beside it.
  if (f?.startsWith('=')) return { f, ...style }
  // An empty x:str still says that the cell is text, namely the shown one.
  if (text !== null) return { v: text || shownText }
  // The trim matters because Number('') is 0, and an empty attribute would become a zero.
  if (exact?.trim() && Number.isFinite(Number(exact))) {
    const v = Number(exact)
    if (code) return { v, ...style }
    // A date or a share of another page: the shown text tells how its number is meant.
    const typed = cellOf(shownText, cell.cellIndex)
    // Shown numbers are rounded, hence one percent of room: 13,601 for 13.6012 is off by 0.0002,
    // well within 0.136. A zero has to match exactly.
    const isSame = typeof typed.v === 'number' && Math.abs(typed.v - v) <= Math.abs(v) * 0.01
    return isSame && typed.s?.fmt ? { v, s: { fmt: typed.s.fmt } } : { v }
  }
  // cellIndex counts the cells of the row as the texts in readTable do, without regard to spans.
  return shownText ? cellOf(shownText, cell.cellIndex) : null
}

/**
 * Adds the look and the link to what contentOf finds; a cell without content gives null, even if
 * it has a look.
 */
function recordOf(cell: HTMLTableCellElement, cellOf: FieldReader): CellRecord | null {
  const record = contentOf(cell, cellOf)
  if (!record) return null
  // From the attribute: the page's policy keeps inline styles from being worked out.
  const css = cell.getAttribute('style') ?? ''
  const look = {
    ...(/font-weight\s*:\s*bold/i.test(css) && { b: true }),
    ...(/font-style\s*:\s*italic/i.test(css) && { i: true }),
  }
  return {
    ...record,
    s: { ...record.s, ...look },
    // A place on the page is none in the workbook.
    link: cell.querySelector('a:not([href^="#"])')?.getAttribute('href') ?? undefined,
  }
}
