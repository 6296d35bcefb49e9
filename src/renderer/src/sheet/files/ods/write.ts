// OpenDocument spreadsheets, written: values, formulas, merged areas and simple styles.

import { escapeXml, writeArchive, XML_HEAD } from '../../../office'
import { formattedText } from '../../model/formats'
import type { CellRange, CellStyle } from '../../model/records'
import { formOf } from '../formulaForms'
import { LOSSES, type WrittenFile } from '../losses'
import { type Attributes, Numbered, onceForAlike, tag, tagIfAny } from '../markup'
import { fileSheetNames, renaming } from '../sheetNames'
import { type BookSnapshot, CellRows, type SheetSnapshot, type WrittenCell } from '../snapshot'
import { intersectionsOf } from '../xlsx/names'
import { toOdsFormula } from './formulas'

const MEDIA_TYPE = 'application/vnd.oasis.opendocument.spreadsheet'
const OASIS = 'urn:oasis:names:tc:opendocument:xmlns'
const NS_ODS = {
  'xmlns:office': `${OASIS}:office:1.0`,
  'xmlns:style': `${OASIS}:style:1.0`,
  'xmlns:text': `${OASIS}:text:1.0`,
  'xmlns:table': `${OASIS}:table:1.0`,
  'xmlns:fo': `${OASIS}:xsl-fo-compatible:1.0`,
  'xmlns:number': `${OASIS}:datastyle:1.0`,
  'xmlns:of': `${OASIS}:of:1.2`,
  'office:version': '1.2',
}
const MANIFEST = tag(
  'manifest:manifest',
  { 'xmlns:manifest': `${OASIS}:manifest:1.0`, 'manifest:version': '1.2' },
  tag('manifest:file-entry', {
    'manifest:full-path': '/',
    'manifest:version': '1.2',
    'manifest:media-type': MEDIA_TYPE,
  }) + tag('manifest:file-entry', { 'manifest:full-path': 'content.xml', 'manifest:media-type': 'text/xml' }),
)

const ALIGNMENTS: Readonly<Record<string, string>> = { left: 'start', center: 'center', right: 'end' }

/** Formulas compare texts as here, where "*" and "?" stand for other letters: without this they are no such signs. */
const COMPARISON = tag('table:calculation-settings', {
  'table:case-sensitive': 'false',
  'table:automatic-find-labels': 'false',
  'table:use-regular-expressions': 'false',
  'table:use-wildcards': 'true',
})

interface Context {
  styleOf: (style: CellStyle) => string | undefined
  formulaOf: (cell: WrittenCell) => Attributes
}

export function writeOds({ sheets }: BookSnapshot): WrittenFile {
  const lost = new Set<string>()
  const styles = new Numbered()
  const names = fileSheetNames(sheets.map(({ name }) => name))
  const rename = renaming(
    sheets.map(({ name }) => name),
    names,
  )
  const intersections = intersectionsOf([])
  const context: Context = {
    styleOf: onceForAlike(style => {
      const xml = styleXml(style)
      return xml ? `ce${styles.of(xml) + 1}` : undefined
    }),
    formulaOf(cell) {
      const form = formOf(cell, intersections)
      const text = form && toOdsFormula(rename(form.text))
      if (!text) lost.add(LOSSES.formulas)
      return text ? { 'table:formula': text, ...(form.isArray && spans('matrix-', cell.spill)) } : {}
    },
  }
  const tables = sheets.map((sheet, i) =>
    tag('table:table', { 'table:name': names[i] }, rowsXml(sheet, context)),
  )
  const looks = styles.all.map((xml, i) =>
    tag('style:style', { 'style:name': `ce${i + 1}`, 'style:family': 'table-cell' }, xml),
  )
  const body = tag('office:body', {}, tag('office:spreadsheet', {}, COMPARISON + tables.join('')))
  const content = tag(
    'office:document-content',
    NS_ODS,
    tag('office:automatic-styles', {}, looks.join('')) + body,
  )
  const bytes = writeArchive([
    { name: 'mimetype', content: MEDIA_TYPE, stored: true },
    { name: 'META-INF/manifest.xml', content: XML_HEAD + MANIFEST },
    { name: 'content.xml', content: XML_HEAD + content },
  ])
  return { bytes, lost: [...lost] }
}

function styleXml({ fill, ha, font, size, b, i, color, u }: CellStyle): string {
  return (
    tagIfAny('style:table-cell-properties', { 'fo:background-color': fill }) +
    tagIfAny('style:paragraph-properties', { 'fo:text-align': ha && ALIGNMENTS[ha] }) +
    tagIfAny('style:text-properties', {
      'style:font-name': font,
      'fo:font-family': font,
      'fo:font-size': size && `${size}pt`,
      'fo:font-weight': b && 'bold',
      'fo:font-style': i && 'italic',
      'fo:color': color,
      'style:text-underline-style': u && 'solid',
      // Arabic letters take these in place of the three above.
      'style:font-size-complex': size && `${size}pt`,
      'style:font-weight-complex': b && 'bold',
      'style:font-style-complex': i && 'italic',
    })
  )
}

const spans = (kind: string, range: CellRange | undefined) => ({
  [`table:number-${kind}rows-spanned`]: range ? range.bottom - range.top + 1 : 1,
  [`table:number-${kind}columns-spanned`]: range ? range.right - range.left + 1 : 1,
})

const emptyCells = (count: number) =>
  count > 0 ? tag('table:table-cell', { 'table:number-columns-repeated': count > 1 && count }) : ''
const emptyRows = (count: number) =>
  count > 0 ? tag('table:table-row', { 'table:number-rows-repeated': count > 1 && count }, emptyCells(1)) : ''

function rowsXml(sheet: SheetSnapshot, context: Context): string {
  const cells = new CellRows(sheet)
  const merged = new Map(sheet.merges.map(range => [cells.at(range.top, range.left), range]))
  const covered = new Set<WrittenCell>()
  const [height, width] = [cells.rows.length, cells.width]
  for (const range of sheet.merges) {
    // An area of whole rows or columns is covered only a little way past the cells.
    const near = {
      ...range,
      bottom: Math.min(range.bottom, height + 100),
      right: Math.min(range.right, width + 100),
    }
    cells.each(near, cell => merged.has(cell) || covered.add(cell))
  }
  const parts = [tag('table:table-column', { 'table:number-columns-repeated': Math.max(1, cells.width) })]
  let nextRow = 0
  cells.rows.forEach((row, r) => {
    const written: string[] = []
    let next = 0
    row.forEach((cell, c) => {
      written.push(
        emptyCells(c - next),
        covered.has(cell) ? '<table:covered-table-cell/>' : cellXml(cell, merged.get(cell), context),
      )
      next = c + 1
    })
    parts.push(emptyRows(r - nextRow), tag('table:table-row', {}, written.join('')))
    nextRow = r + 1
  })
  return parts.join('') + (nextRow ? '' : emptyRows(1))
}

function cellXml(cell: WrittenCell, merge: CellRange | undefined, { styleOf, formulaOf }: Context): string {
  const { value, f, s } = cell
  const text = formattedText(value, s?.fmt)
  const attributes = {
    'table:style-name': s && styleOf(s),
    ...(merge && spans('', merge)),
    ...(f && formulaOf(cell)),
    ...valueAttributes(cell, text),
  }
  return tag('table:table-cell', attributes, value === null ? '' : paragraphs(text))
}

const lettersOf = (code: string) => code.replace(/"[^"]*"|\\.|\[(?![hms]+\])[^\]]*\]/gi, '')
export const isDateFormat = (code: string): boolean => /[dy]|mmm/i.test(lettersOf(code))
const isTimeFormat = (code: string) => /[hs]/i.test(lettersOf(code))

const DAY = 86_400_000
const DAY_0 = Date.UTC(1899, 11, 30)
const LAST_DAY = 2_958_465

/** With the time of day, where the serial has one. */
export const isoDate = (serial: number): string =>
  new Date(DAY_0 + Math.round(serial * DAY)).toISOString().replace(/(?:T00:00:00)?\.000Z$|Z$/, '')

function duration(days: number): string {
  const ms = Math.round(days * DAY)
  return `PT${Math.floor(ms / 3_600_000)}H${Math.floor(ms / 60_000) % 60}M${(ms % 60_000) / 1000}S`
}

function valueAttributes({ value, s }: WrittenCell, text: string): Attributes {
  const typed = (type: string, name: string, written: Attributes[string]) => ({
    'office:value-type': type,
    [`office:${name}`]: written,
  })
  if (value === null) return {}
  if (typeof value === 'boolean') return typed('boolean', 'boolean-value', String(value))
  if (typeof value !== 'number')
    return typed('string', 'string-value', typeof value === 'string' && value !== text && value)
  const code = value >= 0 && value <= LAST_DAY && s?.fmt
  if (code && isDateFormat(code)) return typed('date', 'date-value', isoDate(value))
  return code && isTimeFormat(code)
    ? typed('time', 'time-value', duration(value))
    : typed('float', 'value', value)
}

/** Readers fold white space unless it is written as elements. */
function paragraphs(text: string): string {
  const spaced = (run: string) => (run === '\t' ? '<text:tab/>' : tag('text:s', { 'text:c': run.length }))
  return text
    .split(/\r\n?|\n/)
    .map(line => `<text:p>${escapeXml(line).replace(/\t| {2,}|^ | $/g, spaced)}</text:p>`)
    .join('')
}
