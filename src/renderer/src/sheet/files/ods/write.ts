// OpenDocument spreadsheets, written: values, formulas, merged areas, formats, sizes and views.

import { escapeXml, writeArchive, XML_HEAD } from '../../../office'
import { cellName } from '../../model/address'
import { isCellLink, isFileLink, isOpenLink } from '../../model/checks'
import {
  type CellRange,
  type CellStyle,
  type ColProps,
  DEFAULT_COL_WIDTH,
  MAX_COLS,
} from '../../model/records'
import { formattedText } from '../../model/text/formats'
import { formOf } from '../formulaForms'
import { formulasLost, type WrittenFile } from '../losses'
import { type Attributes, Numbered, onceForAlike, tag } from '../markup'
import { fileSheetNames, renaming } from '../sheetNames'
import { type BookSnapshot, CellRows, type SheetSnapshot, type WrittenCell } from '../snapshot'
import { intersectionsOf } from '../xlsx/names'
import { DEFAULT_FONT, DEFAULT_SIZE } from '../xlsx/styles'
import { formatXml } from './formats'
import { toOdsFormula } from './formulas'
import { settingsXml } from './settings'
import { cellStyleXml, inches } from './styles'

/**
 * Stands both in the manifest and in the mimetype entry, and the two must agree.
 */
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
  'xmlns:xlink': 'http://www.w3.org/1999/xlink',
  'office:version': '1.2',
}
/**
 * The names listed here must match the entries that writeOds puts into the archive: a part added
 * there needs its line here.
 */
const MANIFEST = tag(
  'manifest:manifest',
  { 'xmlns:manifest': `${OASIS}:manifest:1.0`, 'manifest:version': '1.2' },
  tag('manifest:file-entry', {
    'manifest:full-path': '/',
    'manifest:version': '1.2',
    'manifest:media-type': MEDIA_TYPE,
  }) +
    ['content.xml', 'styles.xml', 'settings.xml']
      .map(name =>
        tag('manifest:file-entry', { 'manifest:full-path': name, 'manifest:media-type': 'text/xml' }),
      )
      .join(''),
)

/** Cells without a font of their own would stand in that of the reading program, and may not fit their columns. */
const USUAL_LOOK = tag(
  'office:document-styles',
  NS_ODS,
  tag(
    'office:styles',
    {},
    tag(
      'style:default-style',
      { 'style:family': 'table-cell' },
      cellStyleXml({ font: DEFAULT_FONT, size: DEFAULT_SIZE }),
    ),
  ),
)

/** Formulas compare texts as here, where "*" and "?" stand for other letters: without this they are no such signs. */
const COMPARISON = tag('table:calculation-settings', {
  'table:case-sensitive': 'false',
  'table:automatic-find-labels': 'false',
  'table:use-regular-expressions': 'false',
  'table:use-wildcards': 'true',
})

/**
 * One context serves all sheets, so style names are unique in the file and cells that look alike
 * share a style across sheets. Calling its functions also records what has to be written later.
 */
interface Context {
  styleOf: (style: CellStyle) => string
  /** The name of a style for a sheet, a row or a column. */
  lineStyle: (kind: keyof typeof LINE_STYLES, properties: string) => string
  /**
   * Empty when the formula can't be written. The cell then keeps its value alone, and its place is
   * noted for the report of losses.
   */
  formulaOf: (cell: WrittenCell, place: string) => Attributes
}

/** The first letters of their names, and their families. */
const LINE_STYLES = { ta: 'table', co: 'table-column', ro: 'table-row' }

/**
 * The tables are built before the styles, although they follow them in the file: writing cells,
 * rows and columns is what fills the three numbered lists. Turning the order round would leave the
 * styles empty.
 */
export function writeOds({ sheets, props }: BookSnapshot): WrittenFile {
  const valuesOnly: string[] = []
  const [looks, formats, lines] = [new Numbered(), new Numbered(), new Numbered()]
  // The names used in the file, which may differ from the book's. Tables, formulas and views must
  // all use them, or references and settings would point to sheets that aren't there.
  const names = fileSheetNames(sheets.map(({ name }) => name))
  const rename = renaming(
    sheets.map(({ name }) => name),
    names,
  )
  const intersections = intersectionsOf([])
  const context: Context = {
    styleOf: onceForAlike(style => {
      const format = style.fmt && { 'style:data-style-name': `N${formats.of(style.fmt) + 1}` }
      const attributes = { 'style:family': 'table-cell', ...format }
      // The key is the XML itself, so styles that differ just in ways the format can't express
      // share one name. It is parsed again when the styles are written.
      return `ce${looks.of(JSON.stringify([attributes, cellStyleXml(style)])) + 1}`
    }),
    // The three kinds share one count, so the names may run ta1, co2, ro3. The kind is part of the
    // key and gives the family later.
    lineStyle: (kind, properties) => `${kind}${lines.of(JSON.stringify([kind, properties])) + 1}`,
    formulaOf(cell, place) {
      const form = formOf(cell, intersections)
      const text = form && toOdsFormula(rename(form.text))
      if (!text) valuesOnly.push(place)
      // An array formula also states the size of its result, which is one cell if it has no spill.
      return text ? { 'table:formula': text, ...(form.isArray && spans('matrix-', cell.spill)) } : {}
    },
  }
  const tables = sheets.map((sheet, i) => {
    // If all sheets are hidden, all are displayed, since a spreadsheet needs one that can be seen.
    const properties = {
      'table:display': !sheet.hidden || sheets.every(({ hidden }) => hidden) ? 'true' : 'false',
      'style:writing-mode': sheet.rtl ? 'rl-tb' : 'lr-tb',
      'table:tab-color': sheet.color,
    }
    const look = context.lineStyle('ta', tag('style:table-properties', properties))
    return tag('table:table', { 'table:name': names[i], 'table:style-name': look }, rowsXml(sheet, context))
  })
  // Position in a list plus 1 is the number already handed out to the cells, so the lists must
  // keep their order.
  const styles = [
    ...formats.all.map((code, i) => formatXml(code, `N${i + 1}`)),
    ...looks.all.map((text, i) => {
      const [attributes, xml] = JSON.parse(text)
      return tag('style:style', { 'style:name': `ce${i + 1}`, ...attributes }, xml)
    }),
    ...lines.all.map((text, i) => {
      const [kind, xml]: [keyof typeof LINE_STYLES, string] = JSON.parse(text)
      return tag('style:style', { 'style:name': `${kind}${i + 1}`, 'style:family': LINE_STYLES[kind] }, xml)
    }),
  ]
  // The format wants the calculation settings ahead of the tables.
  const body = tag('office:body', {}, tag('office:spreadsheet', {}, COMPARISON + tables.join('')))
  const content = tag(
    'office:document-content',
    NS_ODS,
    tag('office:automatic-styles', {}, styles.join('')) + body,
  )
  const views = sheets.map((sheet, i) => ({ ...sheet, name: names[i] }))
  const seen = views.filter(({ hidden }) => !hidden)
  // The front sheet if it is visible, else the first visible one. The last choice is for a book
  // with all sheets hidden, where they are displayed after all.
  const active = seen.find(({ id }) => id === props.front) ?? seen[0] ?? views[0]
  // The mimetype must come first and uncompressed, so that programs can tell the kind of file from
  // its first bytes.
  const bytes = writeArchive([
    { name: 'mimetype', content: MEDIA_TYPE, stored: true },
    { name: 'META-INF/manifest.xml', content: XML_HEAD + MANIFEST },
    { name: 'content.xml', content: XML_HEAD + content },
    { name: 'styles.xml', content: XML_HEAD + USUAL_LOOK },
    { name: 'settings.xml', content: XML_HEAD + settingsXml(OASIS, views, active.name) },
  ])
  return { bytes, lost: formulasLost(valuesOnly) }
}

/**
 * Edges are inclusive: rows 2 to 4 span 3. The kind is empty for merged areas and "matrix-" for
 * array formulas.
 */
const spans = (kind: string, range: CellRange | undefined) => ({
  [`table:number-${kind}rows-spanned`]: range ? range.bottom - range.top + 1 : 1,
  [`table:number-${kind}columns-spanned`]: range ? range.right - range.left + 1 : 1,
})

/** Columns that are alike are written together. */
function columnsXml(
  { cols, style: base, colW = DEFAULT_COL_WIDTH }: SheetSnapshot,
  used: number,
  context: Context,
): string {
  // Reaches past the used cells if a column further right has properties: with 3 used columns and
  // properties at index 5 it is 6. It is at least 1.
  const last = Object.keys(cols).reduce((most, c) => Math.max(most, Number(c) + 1), Math.max(1, used))
  // A column without its own width or style takes those of the sheet.
  const written = (count: number, { w = colW, hidden, s = base }: ColProps) =>
    tag('table:table-column', {
      'table:style-name': context.lineStyle(
        'co',
        tag('style:table-column-properties', { 'style:column-width': inches(w) }),
      ),
      'table:number-columns-repeated': count > 1 && count,
      'table:visibility': hidden && 'collapse',
      'table:default-cell-style-name': s && context.styleOf(s),
    })
  let columns = ''
  // Takes a run of columns with equal properties at a time: if the first two are alike, next stops
  // at 2 and one element stands for both. Columns without properties compare as empty records.
  for (let c = 0; c < last; ) {
    const props = cols[c] ?? {}
    const text = JSON.stringify(props)
    let next = c + 1
    while (next < last && JSON.stringify(cols[next] ?? {}) === text) next++
    columns += written(next - c, props)
    c = next
  }
  // The rest of the sheet's width is written too, so that its usual width and style hold beyond
  // the last used column.
  return columns + (last < MAX_COLS ? written(MAX_COLS - last, {}) : '')
}

const emptyCells = (count: number) =>
  count > 0 ? tag('table:table-cell', { 'table:number-columns-repeated': count > 1 && count }) : ''
/**
 * Even an empty row needs a cell in this format.
 */
const emptyRows = (count: number) =>
  count > 0 ? tag('table:table-row', { 'table:number-rows-repeated': count > 1 && count }, emptyCells(1)) : ''

const rowProperties = (h: number, isFitted: boolean) =>
  tag('style:table-row-properties', {
    'style:row-height': inches(h),
    'style:use-optimal-row-height': String(isFitted),
  })

/**
 * Writes the columns, then the rows from top to bottom. Cells and rows have no address in this
 * format: their place follows from what stands before them, so each gap must be filled with the
 * exact number of empty ones.
 */
function rowsXml(sheet: SheetSnapshot, context: Context): string {
  const cells = new CellRows(sheet)
  // Keyed by the cell records themselves, not by address. Lookups must therefore use the record
  // from CellRows and not a copy.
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
    // All cells of an area but its top left corner are covered.
    cells.each(near, cell => merged.has(cell) || covered.add(cell))
  }
  const parts = [columnsXml(sheet, cells.width, context)]
  // Rows that have just properties or are filtered out get an empty list below, because forEach
  // skips the holes of an array and would lose them.
  const filtered = new Set(sheet.filtered)
  for (const r of [...Object.keys(sheet.rows), ...filtered]) cells.rows[Number(r)] ??= []
  // A cell without a style of its own would take that of its column.
  const hasLooks = !!sheet.style || Object.values(sheet.cols).some(({ s }) => s)
  // The first row not yet written. After row 0, a row with index 4 finds 1 here and puts 3 empty
  // rows before itself.
  let nextRow = 0
  cells.rows.forEach((row, r) => {
    const written: string[] = []
    let next = 0
    // Gaps between cells work the same way: with cells at 1 and 4, one empty cell goes before the
    // first and two between them.
    row.forEach((cell, c) => {
      written.push(
        emptyCells(c - next),
        covered.has(cell)
          ? '<table:covered-table-cell/>'
          : cellXml(
              hasLooks ? { ...cell, s: cell.s ?? {} } : cell,
              merged.get(cell),
              `${sheet.name}!${cellName(r, c)}`,
              context,
            ),
      )
      next = c + 1
    })
    const { h, auto, hidden, s } = sheet.rows[r] ?? {}
    // Hidden goes before filtered when a row is both, as there is one attribute for the two.
    const attributes = {
      'table:style-name': h && context.lineStyle('ro', rowProperties(h, !!auto)),
      'table:visibility': hidden ? 'collapse' : filtered.has(r) && 'filter',
      'table:default-cell-style-name': s && context.styleOf(s),
    }
    parts.push(emptyRows(r - nextRow), tag('table:table-row', attributes, written.join('') || emptyCells(1)))
    nextRow = r + 1
  })
  // A table needs at least one row, even if the sheet is empty.
  return parts.join('') + (nextRow ? '' : emptyRows(1))
}

function cellXml(
  cell: WrittenCell,
  merge: CellRange | undefined,
  place: string,
  { styleOf, formulaOf }: Context,
): string {
  const { value, f, s, link, note } = cell
  const text = formattedText(value, s?.fmt)
  // The value is written beside the formula, so a reader has a result without calculating, and
  // still has it when the formula was lost.
  const attributes = {
    'table:style-name': s && styleOf(s),
    ...(merge && spans('', merge)),
    ...(f && formulaOf(cell, place)),
    ...valueAttributes(cell, text),
  }
  // An empty cell gets no paragraph but may still carry a note. The note comes before the text, as
  // the format demands.
  const content = value === null ? '' : paragraphs(text, link && isCellLink(link) ? odsLink(link) : undefined)
  return tag(
    'table:table-cell',
    attributes,
    (note ? tag('office:annotation', {}, paragraphs(note)) : '') + content,
  )
}

/** Cells of the same workbook have a point before them there, and the way to a file begins inside of the workbook's own. */
function odsLink(link: string): string {
  // The first group is greedy, so the last "!" is the one replaced: "#Sheet1!A1" becomes
  // "#Sheet1.A1".
  if (isOpenLink(link)) return link.replace(/^#(.*)!(.*)$/, '#$1.$2')
  if (!isFileLink(link)) return link
  const way = link.replaceAll('\\', '/').replaceAll(' ', '%20')
  if (/^\w:/.test(way)) return `file:///${way}`
  if (way.startsWith('/')) return `file://${way.replace(/^\/\//, '')}`
  return `../${way}`
}

/**
 * Removes quoted text, escaped characters and brackets, whose letters say nothing about dates: the
 * d of "[Red]" would look like a day. Elapsed times such as "[h]" stay, since they do make a time
 * format.
 */
const lettersOf = (code: string) => code.replace(/"[^"]*"|\\.|\[(?![hms]+\])[^\]]*\]/gi, '')
export const isDateFormat = (code: string): boolean => /[dy]|mmm/i.test(lettersOf(code))
/**
 * True for a date with a time as well, so dates must be asked for first, as valueAttributes does.
 */
const isTimeFormat = (code: string) => /[hs]/i.test(lettersOf(code))

const DAY = 86_400_000
/**
 * Serial 0 is 30 December 1899, so 61 is 1 March 1900.
 */
const DAY_0 = Date.UTC(1899, 11, 30)
/**
 * 31 December 9999. Later years would be written by toISOString with a sign and six digits.
 */
const LAST_DAY = 2_958_465

/** With the time of day, where the serial has one. */
export const isoDate = (serial: number): string =>
  new Date(DAY_0 + Math.round(serial * DAY)).toISOString().replace(/(?:T00:00:00)?\.000Z$|Z$/, '')

/**
 * Hours aren't cut at 24: 1.5 days give "PT36H0M0S". Rounding to milliseconds comes first, so that
 * hours, minutes and seconds are taken from the same number.
 */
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
  // The text is repeated as an attribute just where the format shows something else than the
  // value. Otherwise the paragraph carries it. Values that are neither text, number nor boolean
  // are written as text by what they show.
  if (typeof value !== 'number')
    return typed('string', 'string-value', typeof value === 'string' && value !== text && value)
  // Falsy without a format and for numbers outside the range of dates, so these are written as
  // plain numbers whatever their format.
  const code = value >= 0 && value <= LAST_DAY && s?.fmt
  if (code && isDateFormat(code)) return typed('date', 'date-value', isoDate(value))
  return code && isTimeFormat(code)
    ? typed('time', 'time-value', duration(value))
    : typed('float', 'value', value)
}

/** Readers fold white space unless it is written as elements. */
function paragraphs(text: string, link?: string): string {
  // A run of three spaces becomes one element with a count of 3. Single spaces between words are
  // left alone, but one at the start or end of a line is replaced, as it would be lost.
  const spaced = (run: string) => (run === '\t' ? '<text:tab/>' : tag('text:s', { 'text:c': run.length }))
  return text
    .split(/\r\n?|\n/)
    .map(line => {
      // Escaping must come first, or it would turn the new elements into visible text.
      const words = escapeXml(line).replace(/\t| {2,}|^ | $/g, spaced)
      // Each line gets a link of its own, because a link can't reach across paragraphs.
      return `<text:p>${link ? tag('text:a', { 'xlink:href': link }, words) : words}</text:p>`
    })
    .join('')
}
