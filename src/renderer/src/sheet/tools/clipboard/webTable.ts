// A table copied from a web page, a document or another workbook: its texts as lines of fields between tabs, and the looks that come along.

import { type ClipCell, cellsOf, numberBehind, onlyTable, parseHtml, readTable } from '../../../lib/clipboard'
import { key } from '../../model/address'
import { cellStyle } from '../../model/checks'
import { rowsInView, withAllDigits } from '../../model/clipboard'
import type { BorderLine, CellRange, CellStyle } from '../../model/records'
import { orderOf } from '../../model/text/typedDates'
import { asTyped, MAY_BE_MORE } from '../../model/text/typedFields'
import { inPlainDecimals, readNumber, type TypedNumber } from '../../model/text/typedNumbers'
import { toText } from '../../model/values'
import type { CellWrites, Sheet } from '../../model/workbook'

/** Null where other content stands beside the table, or there is none. */
export function htmlTableToText(html: string): string | null {
  const table = onlyTable(parseHtml(html).body)
  if (!table) return null
  const tellsNumbers = !!table.querySelector('[sdval]')
  return readTable(table)
    .map(row => row.map(cell => quotedField(fieldOf(cell, tellsNumbers))).join('\t'))
    .join('\n')
}

/** `tellsNumbers`: where the table tells which cells are numbers, all others are texts. */
function fieldOf({ text, exact, day, number }: ClipCell, tellsNumbers: boolean): string {
  if (day !== undefined) return day
  if (exact !== undefined) return exact || `'${text}`
  if (number !== undefined) return shownNumber(text, number)?.typed ?? asTyped(text)
  return tellsNumbers && MAY_BE_MORE.test(text) ? `'${text}` : asTyped(text)
}

/**
 * What to type for a number that another program shows in the signs of its own language, such as 13,601, and the format that
 * shows it so; null where the text is no such number, but a date.
 */
function shownNumber(text: string, number: number): { typed: string; fmt: string } | null {
  const isMeant = ({ value }: TypedNumber) =>
    Math.abs(value - number) <= Math.max(Math.abs(number) * 0.01, 0.01)
  for (const plain of [text, inPlainDecimals(text)]) {
    const read = readNumber(plain, '.')
    if (!read || !isMeant(read)) continue
    const decimals = /\.\d+/.exec(plain)?.[0].replace(/\d/g, '0') ?? ''
    return { typed: withAllDigits(number, plain) ?? toText(number), fmt: read.fmt ?? `0${decimals}` }
  }
  return null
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
  const looks = new Map(rows.flat().map(cell => [cell, edgesOf(cell, isRtl)]))
  const written = rowsInView(range.top, rows.length, hidden)
  rows.forEach((row, i) => {
    row.forEach((cell, j) => {
      const [r, c] = [written[i], range.left + j]
      if (r === undefined || r > range.bottom || c > range.right) return
      const { bt, bb, bl, br } = looks.get(cell)!
      const record = sheet.typedCell(r, c)
      const { format } = cell.dataset
      const number = typeof record?.v === 'number' ? numberBehind(cell) : undefined
      const shown = number === undefined ? null : shownNumber(cell.textContent.trim(), number)
      const look: CellStyle = {
        ...(shown && shown.fmt !== '0' && { fmt: shown.fmt }),
        ...(orderOf(format) && (record?.f || typeof record?.v === 'number') && { fmt: format }),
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
