// XML Spreadsheet 2003 files: values and simple styles, written and read.

import { attribute, declaredEncoding, decodeText, escapeXml } from '../../office'
import { END, OPEN, readText, XmlScanner } from '../../office/xmlScanner'
import type { BookData, CellRecord, CellStyle, CellValue } from '../model/records'
import { utf8 } from './delimitedText'
import { attributesXml, Numbered, onceForAlike, tag, tagIfAny } from './markup'
import { BookReader, type ReadSheet } from './readBook'
import { FileError } from './records'
import { fileSheetNames } from './sheetNames'
import { type BookSnapshot, CellRows } from './snapshot'
import { first, flag, numberOf } from './xlsx/parts'
import { DEFAULT_FONT } from './xlsx/styles'
import { readTree } from './xlsx/trees'

// Writing

const SPREADSHEET = 'urn:schemas-microsoft-com:office:spreadsheet'
const HEAD = '<?xml version="1.0" encoding="UTF-8"?>\r\n<?mso-application progid="Excel.Sheet"?>\r\n'
const RIGHT_TO_LEFT = tag(
  'WorksheetOptions',
  { xmlns: 'urn:schemas-microsoft-com:office:excel' },
  tag('DisplayRightToLeft'),
)

const SIDES: Readonly<Record<string, string>> = {
  left: 'Left',
  center: 'Center',
  right: 'Right',
  top: 'Top',
  middle: 'Center',
  bottom: 'Bottom',
}

function styleXml({ font, size, b, i, u, strike, color, fill, ha, va, wrap, fmt }: CellStyle): string {
  return [
    tagIfAny('Font', {
      'ss:FontName': font,
      'ss:Size': size,
      'ss:Bold': b,
      'ss:Italic': i,
      'ss:Underline': u && 'Single',
      'ss:StrikeThrough': strike,
      'ss:Color': color,
    }),
    tagIfAny('Interior', { 'ss:Color': fill, 'ss:Pattern': fill && 'Solid' }),
    tagIfAny('Alignment', {
      'ss:Horizontal': ha && SIDES[ha],
      'ss:Vertical': va && SIDES[va],
      'ss:WrapText': wrap,
    }),
    tagIfAny('NumberFormat', { 'ss:Format': fmt }),
  ].join('')
}

function dataXml(value: CellValue): string {
  const data = (type: string, text: string | number) => `<Data ss:Type="${type}">${text}</Data>`
  if (value === null) return ''
  if (typeof value === 'number') return data('Number', value)
  if (typeof value === 'boolean') return data('Boolean', Number(value))
  if (typeof value === 'string') return data('String', escapeXml(value).replaceAll('\n', '&#10;'))
  return data('Error', escapeXml(value.message))
}

export function writeXmlSpreadsheet({ sheets }: BookSnapshot): Uint8Array {
  const styles = new Numbered()
  const idOf = onceForAlike((style: CellStyle) => {
    const xml = styleXml(style)
    return xml ? `s${styles.of(xml) + 1}` : undefined
  })
  const names = fileSheetNames(sheets.map(({ name }) => name))
  const worksheets = sheets.map((sheet, i) => {
    const rows = new CellRows(sheet).rows.map((row, r) => {
      const cells = row.map(({ value, s }, c) => {
        const id = s && idOf(s)
        return value === null && !id
          ? ''
          : tag('Cell', { 'ss:Index': c + 1, 'ss:StyleID': id }, dataXml(value))
      })
      const content = cells.join('')
      return content && tag('Row', { 'ss:Index': r + 1 }, content)
    })
    return tag(
      'Worksheet',
      { 'ss:Name': names[i] },
      tag('Table', {}, rows.join('')) + (sheet.rtl ? RIGHT_TO_LEFT : ''),
    )
  })
  const list = tag(
    'Styles',
    {},
    styles.all.map((xml, i) => tag('Style', { 'ss:ID': `s${i + 1}` }, xml)).join(''),
  )
  const namespaces = attributesXml({ xmlns: SPREADSHEET, 'xmlns:ss': SPREADSHEET })
  return utf8(`${HEAD}<Workbook${namespaces}>${list}${worksheets.join('')}</Workbook>\r\n`)
}

// Reading

export function readXmlSpreadsheet(bytes: Uint8Array): BookData {
  const book = new BookReader()
  try {
    const scanner = new XmlScanner(utf8(decodeText(bytes, declaredEncoding)))
    if (scanner.next() !== OPEN || scanner.name !== 'Workbook') throw new FileError('not a spreadsheet')
    readWorkbook(scanner, book)
  } catch (error) {
    throw error instanceof FileError ? error : new FileError('not a spreadsheet')
  }
  return book.finish()
}

function readWorkbook(scanner: XmlScanner, book: BookReader): void {
  const styles = new Map<string | undefined, CellStyle>()
  const placeAfter = (last: number) =>
    scanner.numberIn('Index') > 0 ? scanner.numberIn('Index') - 1 : last + 1
  const more = (name: string) => Math.max(0, scanner.numberIn(name))
  let sheet: ReadSheet | undefined
  let [r, lastRow, lastCol] = [0, -1, -1]
  for (let token = scanner.next(); token !== END; token = scanner.next()) {
    if (token !== OPEN) continue
    if (scanner.name === 'Style') {
      const id = scanner.attribute('ID') ?? ''
      const style = readStyle(scanner)
      if (Object.values(style).some(Boolean)) styles.set(id, style)
    } else if (scanner.name === 'Worksheet') {
      sheet = book.addSheet(scanner.attribute('Name'))
      lastRow = -1
    } else if (scanner.name === 'Row') {
      r = placeAfter(lastRow)
      lastRow = r + more('Span')
      lastCol = -1
    } else if (scanner.name === 'Cell' && sheet) {
      const c = placeAfter(lastCol)
      lastCol = c + more('MergeAcross')
      const s = styles.get(scanner.attribute('StyleID'))
      const v = readValue(scanner)
      if (v !== undefined || s) book.put(sheet, r, c, { v, s })
    }
  }
}

/** Of the cell that was just opened. A note holds `Data` of its own, further inside. */
function readValue(scanner: XmlScanner): CellRecord['v'] {
  const { depth } = scanner
  let value: CellRecord['v']
  for (let token = scanner.next(); scanner.depth >= depth; token = scanner.next()) {
    if (token !== OPEN || scanner.name !== 'Data' || scanner.depth !== depth + 1) continue
    const type = scanner.attribute('Type')
    const text = readText(scanner)
    if (type === 'Boolean') value = text === '1'
    else if (type === 'Number' && text.trim() && Number.isFinite(Number(text))) value = Number(text)
    else value = text || undefined
  }
  return value
}

function readStyle(scanner: XmlScanner): CellStyle {
  const style = readTree(scanner)
  const font = first(style, 'Font')
  const other = (text: string, usual = '') => (text && text !== usual ? text : undefined)
  return {
    b: flag(font, 'Bold') || undefined,
    i: flag(font, 'Italic') || undefined,
    u: !!other(attribute(font, 'Underline'), 'None') || undefined,
    color: other(attribute(font, 'Color').toLowerCase()),
    size: numberOf(font, 'Size'),
    font: other(attribute(font, 'FontName'), DEFAULT_FONT),
    fill: other(attribute(first(style, 'Interior'), 'Color').toLowerCase()),
    fmt: other(attribute(first(style, 'NumberFormat'), 'Format'), 'General'),
  }
}
