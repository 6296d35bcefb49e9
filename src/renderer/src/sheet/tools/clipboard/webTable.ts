// A table copied from a web page, a document or another workbook: its texts as lines of fields between tabs, and the looks that come along.

import { beginsAt, type ClipCell, cellsOf, onlyTable, parseHtml, readTable } from '../../../lib/clipboard'
import { key } from '../../model/address'
import { cellStyle } from '../../model/checks'
import { rowsInView, withAllDigits } from '../../model/clipboard'
import type { BorderLine, CellRange, CellStyle } from '../../model/records'
import { orderOf } from '../../model/text/typedDates'
import { asTyped, MAY_BE_MORE } from '../../model/text/typedFields'
import {
  decimalEvidence,
  EVIDENCE,
  inPlainDecimals,
  readNumber,
  type TypedNumber,
} from '../../model/text/typedNumbers'
import type { Brought } from '../../model/textToCells'
import { toText } from '../../model/values'
import type { CellWrites, Sheet } from '../../model/workbook'

/** Null where other content stands beside the table, or there is none. */
export function htmlTableToText(html: string): string | null {
  const table = onlyTable(parseHtml(html).body)
  if (!table) return null
  const isCalculated = tellsNumbers(table)
  const isOwn = isFromWorkbook(html)
  return readTable(table)
    .map(row =>
      row.map(cell => quotedField((isOwn && cell.ownNumber) || fieldOf(cell, isCalculated))).join('\t'),
    )
    .join('\n')
}

/** Of this program, which tells of each cell what its text alone would lose. */
export const isFromWorkbook = (html: string): boolean => /<table\b[^>]*\sdata-gridmont-dates=/i.test(html)

/** How the texts of a copied table are to be taken; as if they were typed where it tells nothing more. */
export function broughtIn(html: string, hasLooks: boolean): Brought | undefined {
  const isOwn = isFromWorkbook(html)
  return isOwn || OF_SHEETS.test(html) ? { isOwn, hasLooks } : undefined
}

/** How LibreOffice, Google Sheets and Excel mark what was copied from their sheets. */
const OF_SHEETS = /<td\b[^>]*\ssdval=|<[^>]+\sdata-sheets-|<meta\b[^>]*\scontent=["']?Excel\.Sheet\b/i

/**
 * LibreOffice's sheets tell of each cell whether it is a number: all others are texts. Its documents, whose cells have
 * paragraphs, tell it of results alone.
 */
const tellsNumbers = (table: HTMLTableElement) =>
  !!table.querySelector('[sdval]') && !table.querySelector('td > p, th > p')

const OF_POINTS = EVIDENCE.point | EVIDENCE.thousandsComma

function fieldOf({ text, exact, day, number }: ClipCell, isCalculated: boolean): string {
  if (day !== undefined) return day
  if (exact !== undefined) return exact || `'${text}`
  if (!isCalculated) return asTyped(text)
  const typed = number === undefined ? undefined : typedNumber(text, number)
  if (typed !== undefined) return typed
  // "12,50 EUR" tells nothing of the numbers around it, which have points by now.
  const isText = number === undefined ? MAY_BE_MORE.test(text) : decimalEvidence(text) & ~OF_POINTS
  return isText ? `'${text}` : asTyped(text)
}

/**
 * What to type for a number that another program shows in the signs of its own language, such as 13,601; undefined where the
 * text is no such number, but a date.
 */
function typedNumber(text: string, number: number): string | undefined {
  const isMeant = ({ value }: TypedNumber) =>
    Math.abs(value - number) <= Math.max(Math.abs(number) * 0.01, 0.01)
  for (const plain of [text, inPlainDecimals(text)]) {
    const read = readNumber(plain, '.')
    if (!read || !isMeant(read)) continue
    // As it is shown, 00123 keeps its zeros.
    return read.value === number ? plain : (withAllDigits(number, plain) ?? toText(number))
  }
  return undefined
}

/** The decimals in which LibreOffice shows a number that has a format there: 0.000 for 13,601. */
function decimalsShown(cell: HTMLElement): string | undefined {
  const [, , code] = (cell.getAttribute('sdnum') ?? '').split(';')
  const decimals = /^0[.,](0+)$/.exec(code ?? '')?.[1]
  return decimals && `0.${decimals}`
}

const quotedField = (text: string) => (/^"|[\t\n\r]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text)

const SOLID = [
  { from: 2.5, style: 'thick' },
  { from: 1.5, style: 'medium' },
  { from: 0, style: 'thin' },
]

/**
 * The cells that the table was pasted into, with the looks that they have in another workbook, or the borders and the formats
 * of dates of any other table; null when it has none. `onlyFormats`: of another workbook's looks, those of numbers.
 */
export function withLooks(
  html: string,
  sheet: Sheet,
  range: CellRange,
  hidden: ReadonlySet<number> = new Set(),
  onlyFormats = false,
): CellWrites | null {
  const table = /\bborder|\bdata-(?:format|gridmont-looks)=/i.test(html) && onlyTable(parseHtml(html).body)
  if (!table) return null
  const writes: CellWrites = { sheet, keys: [], records: [] }
  const isRtl = table.closest('[dir]')?.getAttribute('dir') === 'rtl'
  const rows = cellsOf(table)
  const brought = looksOf(table)
  const isOwn = isFromWorkbook(html)
  /** Those of dates alone are told of other tables. */
  const formatIn = (format = '') => (isOwn ? cellStyle({ fmt: format })?.fmt : orderOf(format) && format)
  const looks = new Map(rows.flat().map(cell => [cell, edgesOf(cell, isRtl)]))
  const written = rowsInView(range.top, rows.length, hidden)
  rows.forEach((row, i) => {
    row.forEach((cell, j) => {
      const [r, c] = [written[i], range.left + j]
      if (r === undefined || r > range.bottom || c > range.right) return
      const { bt, bb, bl, br } = looks.get(cell)!
      const record = sheet.typedCell(r, c)
      const fmt = formatIn(cell.dataset.format)
      const isFree = !onlyFormats && typeof record?.v === 'number' && !record.s?.fmt
      const decimals = isFree ? decimalsShown(cell) : undefined
      const look: CellStyle = {
        ...(decimals && { fmt: decimals }),
        ...(fmt && (record?.f || typeof record?.v === 'number') && { fmt }),
        // A cell over several has its lines around them all.
        ...(bt && rows[i - 1]?.[j] !== cell && { bt }),
        ...(bb && rows[i + 1]?.[j] !== cell && { bb }),
        ...(bl && row[j - 1] !== cell && { bl }),
        ...(br && row[j + 1] !== cell && { br }),
        ...lookIn(brought, cell, onlyFormats),
      }
      if (!Object.keys(look).length) return
      writes.keys.push(key(r, c))
      writes.records.push({ ...record, s: { ...record?.s, ...look } })
    })
  })
  return writes.keys.length ? writes : null
}

/** How the sheets, texts and slides of this program mark what was copied from them. */
const OF_THIS_PROGRAM = /\sdata-(?:gridmont-dates|pm-slice|slidmere)=/i

/** Where cells that reach over several stand in the range. Those of web pages only lay out the page. */
export function mergesIn(html: string, { top, left }: CellRange): CellRange[] {
  const hasMerges = OF_THIS_PROGRAM.test(html) && /\s(?:col|row)span="?(?!1\b)\d/i.test(html)
  const table = hasMerges ? onlyTable(parseHtml(html).body) : null
  if (!table) return []
  const rows = cellsOf(table)
  return rows.flatMap((row, r) =>
    row.flatMap(({ rowSpan, colSpan }, c) =>
      rowSpan * colSpan > 1 && beginsAt(rows, r, c)
        ? [{ top: top + r, left: left + c, bottom: top + r + rowSpan - 1, right: left + c + colSpan - 1 }]
        : [],
    ),
  )
}

/** Those of another workbook's copy, which anybody may have written. */
function looksOf({ dataset }: HTMLElement): readonly (CellStyle | undefined)[] {
  try {
    const looks: unknown = JSON.parse(dataset.gridmontLooks ?? '[]')
    return Array.isArray(looks) ? looks.map(look => cellStyle(look)) : []
  } catch {
    return []
  }
}

function lookIn(
  looks: readonly (CellStyle | undefined)[],
  { dataset }: HTMLElement,
  onlyFormats: boolean,
): CellStyle | undefined {
  const look = looks[Number(dataset.gridmontLook)]
  return onlyFormats ? (look?.fmt === undefined ? undefined : { fmt: look.fmt }) : look
}

function edgesOf(cell: HTMLElement, isRtl: boolean): CellStyle {
  // The page's policy keeps the styles of parsed markup from being worked out.
  const { style } = document.createElement('td')
  style.cssText = cell.getAttribute('style') ?? ''
  const [left, right] = (['left', 'right'] as const).map(side => lineOf(style, side))
  const [bl, br] = isRtl ? [right, left] : [left, right]
  return { bt: lineOf(style, 'top'), bb: lineOf(style, 'bottom'), bl, br }
}

function lineOf(style: CSSStyleDeclaration, side: string): BorderLine | undefined {
  const [kind, given, color] = ['style', 'width', 'color'].map(name =>
    style.getPropertyValue(`border-${side}-${name}`),
  )
  const width = Number.parseFloat(given) * (given.endsWith('pt') ? 4 / 3 : 1)
  if (!(width > 0) || !kind || kind === 'none' || kind === 'hidden') return undefined
  const hex = hexOf(color)
  const solid = SOLID.find(({ from }) => width >= from)!.style
  return {
    style: kind === 'dotted' || kind === 'dashed' || kind === 'double' ? kind : solid,
    ...(hex && hex !== '#000000' && { color: hex }),
  }
}

function hexOf(color: string): string | undefined {
  const [, ...parts] = /^rgba?\((\d+), ?(\d+), ?(\d+)/.exec(color) ?? []
  if (parts.length) return `#${parts.map(part => Number(part).toString(16).padStart(2, '0')).join('')}`
  return /^#[\da-f]{6}$/i.exec(color)?.[0].toLowerCase()
}
