// XML Spreadsheet 2003 files: values, formulas, merged areas, sizes and simple styles, written and read.

import { translateFormulaToA1, translateFormulaToR1C1 } from '@borgar/fx'
import { attribute, declaredEncoding, decodeText, escapeXml, textIn, type XmlElement } from '../../office'
import { END, OPEN, readText, XmlScanner } from '../../office/xmlScanner'
import { fromFileFormula, toFileFormula } from '../calc/fileFormula'
import { cellName, key, parseRange } from '../model/address'
import { isCellLink } from '../model/checks'
import {
  type BookData,
  type CellRecord,
  type CellStyle,
  type CellValue,
  DEFAULT_COL_WIDTH,
  MAX_COLS,
  MAX_ROWS,
} from '../model/records'
import { DATE_TIME, SHORT_DATE } from '../model/text/formats'
import { utf8 } from './delimitedText'
import { formOf, isPlainFormula } from './formulaForms'
import { formulasLost, type WrittenFile } from './losses'
import { type Attributes, attributesXml, Numbered, onceForAlike, tag, tagIfAny, textTag } from './markup'
import { BookReader, type ReadSheet } from './readBook'
import { FileError } from './records'
import { fileSheetNames, renaming } from './sheetNames'
import { type BookSnapshot, CellRows, type SheetSnapshot, type WrittenCell } from './snapshot'
import type { Intersections } from './xlsx/intersections'
import { intersectionsOf } from './xlsx/names'
import { first, flag, numberOf } from './xlsx/parts'
import { DEFAULT_FONT } from './xlsx/styles'
import { readTree } from './xlsx/trees'
import { isoSerial } from './xlsx/values'
import { percentOf, zoomFrom } from './zoom'

// Writing

const SPREADSHEET = 'urn:schemas-microsoft-com:office:spreadsheet'
/**
 * The encoding named here must match the `utf8` call that turns the finished text into bytes. The
 * second instruction tells Windows to open the file as a spreadsheet although it ends in .xml.
 */
const HEAD = '<?xml version="1.0" encoding="UTF-8"?>\r\n<?mso-application progid="Excel.Sheet"?>\r\n'
/**
 * An inch has 96 pixels or 72 points, so a point is 4/3 pixel: a row of 20 px is written as 15 pt,
 * and reading multiplies it back to 20.
 */
const PX_PER_POINT = 96 / 72

/**
 * Settings that have their usual value are left out, as the reader takes a missing element for the
 * usual one. A hidden sheet is written as visible if it is the active one, which happens when all
 * sheets are hidden.
 */
function optionsXml(sheet: SheetSnapshot, isActive: boolean) {
  const { rtl, hidden, freezeRows, freezeCols, gridlines } = sheet
  // With two frozen rows both the split and the top row of the lower pane are 2: the first is a
  // count, the second a row counted from 0, and the row after two frozen ones has the index 2.
  const options = [
    hidden && !isActive ? textTag('Visible', 'SheetHidden') : '',
    rtl ? tag('DisplayRightToLeft') : '',
    percentOf(sheet) === 100 ? '' : textTag('Zoom', String(percentOf(sheet))),
    gridlines === false ? tag('DoNotDisplayGridlines') : '',
    freezeRows || freezeCols ? tag('FreezePanes') + tag('FrozenNoSplit') : '',
    freezeRows
      ? textTag('SplitHorizontal', `${freezeRows}`) + textTag('TopRowBottomPane', `${freezeRows}`)
      : '',
    freezeCols
      ? textTag('SplitVertical', `${freezeCols}`) + textTag('LeftColumnRightPane', `${freezeCols}`)
      : '',
  ]
  // These elements belong to another namespace than the rest of the workbook. The default
  // namespace set here also holds for the children, which are written without a prefix.
  return tagIfAny('WorksheetOptions', {}, options.join('')).replace(
    '<WorksheetOptions',
    '<WorksheetOptions xmlns="urn:schemas-microsoft-com:office:excel"',
  )
}

/**
 * Serves both directions, so `center` and `middle` give the same word. An alignment that is not
 * listed gives undefined.
 */
const SIDES: Readonly<Record<string, string>> = {
  left: 'Left',
  center: 'Center',
  right: 'Right',
  top: 'Top',
  middle: 'Center',
  bottom: 'Bottom',
}

/**
 * Gives the inside of a `Style` element without its ID, so that equal looks give equal text and
 * can share one number. An unlocked cell needs an explicit 0, because a missing `Protected` means
 * locked.
 */
function styleXml({
  font,
  size,
  b,
  i,
  u,
  strike,
  color,
  fill,
  ha,
  va,
  wrap,
  fmt,
  unlocked,
}: CellStyle): string {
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
    tagIfAny('Protection', { 'ss:Protected': unlocked && 0 }),
  ].join('')
}

/**
 * An empty cell gets no `Data` at all. Booleans become 1 or 0, which `readContent` compares with
 * '1', and what is left after the plain types is an error, stored by its message.
 */
function dataXml(value: CellValue): string {
  const data = (type: string, text: string | number) => `<Data ss:Type="${type}">${text}</Data>`
  if (value === null) return ''
  if (typeof value === 'number') return data('Number', value)
  if (typeof value === 'boolean') return data('Boolean', Number(value))
  // Line breaks are replaced after the escaping, or the ampersand of their own code would be
  // escaped with the rest.
  if (typeof value === 'string') return data('String', escapeXml(value).replaceAll('\n', '&#10;'))
  return data('Error', escapeXml(value.message))
}

/**
 * Builds the sheets first and the list of styles after them, since styles get their numbers while
 * cells are written. Formulas that the format cannot hold leave their results behind and are
 * reported as lost.
 */
export function writeXmlSpreadsheet({ sheets }: BookSnapshot): WrittenFile {
  const styles = new Numbered()
  // Numbers start at 0 in `styles` and at 1 in the file, here as in the list below: the two must
  // shift alike. A look that this format has no markup for gets no ID.
  const idOf = onceForAlike((style: CellStyle) => {
    const xml = styleXml(style)
    return xml ? `s${styles.of(xml) + 1}` : undefined
  })
  const before = sheets.map(({ name }) => name)
  const names = fileSheetNames(before)
  // Sheets may get other names in the file, so formulas that mention them have to be renamed in
  // the same way.
  const formulaOf = formulaWriter(renaming(before, names))
  const valuesOnly: string[] = []
  // The first sheet in view, or the first of all when `findIndex` gives -1 because every sheet is
  // hidden.
  const active = Math.max(
    0,
    sheets.findIndex(({ hidden }) => !hidden),
  )
  const worksheets = sheets.map((sheet, i) => {
    const cells = new CellRows(sheet)
    const merged = new Map(sheet.merges.map(range => [key(range.top, range.left), range]))
    const covered = coveredCells(sheet, cells)
    const filtered = new Set(sheet.filtered)
    // Rows that have a size or are filtered out but hold no cells need an entry too, since `map`
    // below skips the holes of the array.
    for (const r of [...Object.keys(sheet.rows), ...filtered]) cells.rows[Number(r)] ??= []
    const cellXml = (cell: WrittenCell, r: number, c: number) => {
      const { value, f, s, link, note } = cell
      const id = s && idOf(s)
      const merge = merged.get(key(r, c))
      // A covered cell is left out even if it has content, as its place belongs to the merged
      // area. The top left cell of an area is written even when empty, because it carries the size
      // of the area.
      if (covered.has(cell) || (value === null && !f && !id && !merge && !note)) return ''
      const formula = f && formulaOf(cell, r, c)
      // The cell itself is still written below, with its last result as a plain value.
      if (f && !formula) valuesOnly.push(`${sheet.name}!${cellName(r, c)}`)
      // Positions count from 1, but merges count the cells beyond the first: for C3:E4,
      // `MergeAcross` is 4 - 2 = 2 and `MergeDown` is 3 - 2 = 1.
      const attributes = {
        'ss:Index': c + 1,
        'ss:StyleID': id,
        'ss:MergeAcross': merge && merge.right - c,
        'ss:MergeDown': merge && merge.bottom - r,
        'ss:HRef': link && isCellLink(link) ? link : undefined,
        ...(formula || {}),
      }
      const comment = note ? tag('Comment', {}, `<ss:Data>${escapeXml(note)}</ss:Data>`) : ''
      return tag('Cell', attributes, dataXml(value) + comment)
    }
    const rows = cells.rows.map((row, r) => {
      const { h, auto, hidden } = sheet.rows[r] ?? {}
      const attributes = {
        'ss:AutoFitHeight': h && Number(!!auto),
        'ss:Height': h && h / PX_PER_POINT,
        'ss:Hidden': hidden || filtered.has(r),
      }
      const content = row.map((cell, c) => cellXml(cell, r, c)).join('')
      // The 0 of `AutoFitHeight` does not count here, but it comes with a height, which does.
      // Empty rows can be dropped because those that remain carry their own index.
      const hasOwn = Object.values(attributes).some(Boolean)
      return content || hasOwn ? tag('Row', { 'ss:Index': r + 1, ...attributes }, content) : ''
    })
    // A hidden column without a width of its own is written with the sheet's default, so that it
    // has a sensible width when shown again.
    const columns = Object.entries(sheet.cols).map(([c, { w, hidden }]) =>
      w || hidden
        ? tag('Column', {
            'ss:Index': Number(c) + 1,
            'ss:AutoFitWidth': 0,
            'ss:Width': (w ?? sheet.colW ?? DEFAULT_COL_WIDTH) / PX_PER_POINT,
            'ss:Hidden': hidden,
          })
        : '',
    )
    return tag(
      'Worksheet',
      { 'ss:Name': names[i] },
      tag(
        'Table',
        {
          'ss:DefaultColumnWidth': sheet.colW && sheet.colW / PX_PER_POINT,
          'ss:DefaultRowHeight': sheet.rowH && sheet.rowH / PX_PER_POINT,
        },
        columns.join('') + rows.join(''),
      ) + optionsXml(sheet, i === active),
    )
  })
  // Must stay after the loop over the sheets, which fills `styles`, although the list stands
  // before them in the file.
  const list = tag(
    'Styles',
    {},
    styles.all.map((xml, i) => tag('Style', { 'ss:ID': `s${i + 1}` }, xml)).join(''),
  )
  // The same namespace is declared twice: elements go without a prefix, but an attribute without
  // one would belong to no namespace.
  const namespaces = attributesXml({ xmlns: SPREADSHEET, 'xmlns:ss': SPREADSHEET })
  const bytes = utf8(`${HEAD}<Workbook${namespaces}>${list}${worksheets.join('')}</Workbook>\r\n`)
  return { bytes, lost: formulasLost(valuesOnly) }
}

/**
 * Collects the cell objects themselves, not their addresses, so the writer must ask with the same
 * objects from `cells`.
 */
function coveredCells({ merges }: SheetSnapshot, cells: CellRows): Set<WrittenCell> {
  const covered = new Set<WrittenCell>()
  // Merges are cut to the rows and columns that hold cells. One over a whole column then costs no
  // more steps than there are used rows.
  const [height, width] = [cells.rows.length, cells.width]
  for (const { top, left, bottom, right } of merges) {
    for (let r = top; r <= Math.min(bottom, height - 1); r++)
      for (let c = left; c <= Math.min(right, width - 1); c++) {
        // The top left cell is passed over, as it is the one that shows the content of the area.
        const cell = (r !== top || c !== left) && cells.rows[r]?.[c]
        if (cell) covered.add(cell)
      }
  }
  return covered
}

/** Before functions that came after the format: its readers would show an error in place of the result. */
const NEWER = '_xl'

/** Null for a formula that the file does not hold: it may name cells alone. */
function formulaWriter(rename: (formula: string) => string) {
  const intersections = intersectionsOf([])
  return (cell: WrittenCell, r: number, c: number): Attributes | null => {
    const form = formOf(cell, intersections)
    if (!form || !isPlainFormula(form.text)) return null
    // The translation works on the text without its equals sign, which is put back further down.
    // The test for newer functions follows it, because it looks at the text as the file would hold
    // it.
    const text = toFileFormula(rename(form.text).slice(1))
    if (text.includes(NEWER)) return null
    const { spill } = cell
    // The corner is relative to the cell: a result that spills from B2 down to B4 gives R[2]C[0],
    // and the range becomes RC:R[2]C[0]. An array formula that does not spill covers just its own
    // cell, RC.
    const corner = spill && `R[${spill.bottom - r}]C[${spill.right - c}]`
    // References are written relative to the cell, which is why its name is needed: `=A1` in B2
    // becomes `=R[-1]C[-1]`.
    return {
      'ss:Formula': translateFormulaToR1C1(`=${text}`, cellName(r, c)),
      'ss:ArrayRange': form.isArray && (corner ? `RC:${corner}` : 'RC'),
    }
  }
}

// Reading

export function readXmlSpreadsheet(bytes: Uint8Array): BookData {
  const book = new BookReader()
  try {
    // The bytes are decoded by the encoding that the file declares and encoded again, so the
    // scanner gets UTF-8 whatever the source was.
    const scanner = new XmlScanner(utf8(decodeText(bytes, declaredEncoding)))
    if (scanner.next() !== OPEN || scanner.name !== 'Workbook') throw new FileError('not a spreadsheet')
    new WorkbookReader(scanner, book).read()
  } catch (error) {
    // Whatever the scanner or the readers throw on broken markup ends as the same `FileError`,
    // while one thrown on purpose passes unchanged.
    throw error instanceof FileError ? error : new FileError('not a spreadsheet')
  }
  return book.finish()
}

/**
 * Walks through the file once, without building a tree of the whole. A style must therefore come
 * before the cells that name it, and the current sheet, row and last places are kept between
 * elements.
 */
class WorkbookReader {
  private readonly styles = new Map<string | undefined, CellStyle>()
  private readonly intersections = intersectionsOf([])
  private sheet: ReadSheet | undefined
  private r = 0
  /** What comes without a number follows these. */
  private lastRow = -1
  /**
   * Starts again with each row, the other two with each sheet.
   */
  private lastCell = -1
  private lastColumn = -1

  constructor(
    private readonly scanner: XmlScanner,
    private readonly book: BookReader,
  ) {}

  read(): void {
    const { scanner } = this
    for (let token = scanner.next(); token !== END; token = scanner.next())
      if (token === OPEN) this.readElement()
  }

  /**
   * Reads an element by the state that earlier ones left. Until the first sheet is open,
   * everything but styles is passed over.
   */
  private readElement(): void {
    const { scanner, sheet } = this
    if (scanner.name === 'Style') this.readStyle()
    else if (scanner.name === 'Worksheet') {
      this.sheet = this.book.addSheet(scanner.attribute('Name'))
      this.lastRow = this.lastColumn = -1
    } else if (!sheet) return
    else if (scanner.name === 'WorksheetOptions') readOptions(readTree(scanner), sheet)
    else if (scanner.name === 'Column') this.readColumn(sheet)
    else if (scanner.name === 'Row') this.readRow(sheet)
    else if (scanner.name === 'Cell') this.readCell(sheet)
  }

  /**
   * Files count from 1 and may leave the index out: `Index` 5 gives 4, and an element after it
   * without an index gives 5.
   */
  private placeAfter(last: number): number {
    const index = this.scanner.numberIn('Index')
    return index > 0 ? index - 1 : last + 1
  }

  /** How many more it also stands for. */
  private more(name: string): number {
    return Math.max(0, this.scanner.numberIn(name))
  }

  /** Nothing where a row or column is like any other. */
  private lineProps(name: string, field: 'w' | 'h') {
    // A missing or unreadable size fails the test `size > 0` even as NaN, so it counts as none.
    // Sizes are rounded to whole pixels.
    const size = Number(this.scanner.attribute(name)) * PX_PER_POINT
    const hidden = this.scanner.attribute('Hidden') === '1'
    if (!(size > 0) && !hidden) return null
    return { ...(size > 0 && { [field]: Math.round(size) }), ...(hidden && { hidden }) }
  }

  private readStyle(): void {
    // The ID has to be taken first, since reading the style moves the scanner on. A style with
    // nothing set is not kept, so its cells count as having none.
    const id = this.scanner.attribute('ID') ?? ''
    const style = readStyle(this.scanner)
    if (Object.values(style).some(Boolean)) this.styles.set(id, style)
  }

  private readColumn(sheet: ReadSheet): void {
    const from = this.placeAfter(this.lastColumn)
    // Moved on before the early return, or columns after a plain one would land too far left.
    // `Index` 2 with `Span` 3 stands for the columns 1 to 4, counted from 0.
    this.lastColumn = from + this.more('Span')
    const props = this.lineProps('Width', 'w')
    if (!props) return
    sheet.cols ??= {}
    for (let c = from; c <= Math.min(this.lastColumn, MAX_COLS - 1); c++) sheet.cols[c] = props
  }

  private readRow(sheet: ReadSheet): void {
    this.r = this.placeAfter(this.lastRow)
    this.lastRow = this.r + this.more('Span')
    // Cells without an index in this row begin at column 0 again.
    this.lastCell = -1
    const props = this.lineProps('Height', 'h')
    if (!props || this.r >= MAX_ROWS) return
    sheet.rows ??= {}
    sheet.rows[this.r] = props
  }

  /**
   * All attributes are read before `readContent`, which moves the scanner into the cell and past
   * them.
   */
  private readCell(sheet: ReadSheet): void {
    const { scanner, book, r } = this
    const c = this.placeAfter(this.lastCell)
    const [across, down] = [this.more('MergeAcross'), this.more('MergeDown')]
    // The next cell without an index follows the merged area: after C with `MergeAcross` 2 it is
    // F.
    this.lastCell = c + across
    const s = this.styles.get(scanner.attribute('StyleID'))
    const formula = scanner.attribute('Formula')
    const link = scanner.attribute('HRef')
    const array = scanner.attribute('ArrayRange')
    // The range is relative to the cell, as in the writer: RC:R[2]C[0] in B2 becomes B2:B4, a
    // block of three rows and one column.
    const block = array && parseRange(translateFormulaToA1(`=${array}`, cellName(r, c)).slice(1))
    if (block) book.fill(sheet, r, c, block.bottom - r + 1, block.right - c + 1)
    book.merge(sheet, r, c, down + 1, across + 1)
    const { v, note, isDate } = readContent(scanner)
    // Array formulas are not passed through the marking of intersections, others are.
    const f = formula && readFormula(formula, r, c, array ? undefined : this.intersections)
    // A date arrives as a serial number and would show as one if its style brought no format.
    const look = isDate && !s?.fmt ? { ...s, fmt: 'yyyy-mm-dd' } : s
    const rest = { s: look, ...(note && { note }), ...(link && { link }) }
    // A formula that can be read replaces the stored result; if it cannot, the result is kept. A
    // cell with a style or a note is stored even without a value.
    if (f || v !== undefined || s || note) book.put(sheet, r, c, f ? { f, ...rest } : { v, ...rest })
  }
}

function readOptions(options: XmlElement, sheet: ReadSheet): void {
  const has = (name: string) => !!first(options, name)
  // Split positions mean frozen rows and columns only together with `FreezePanes`; without it they
  // count as 0.
  const count = (name: string) => {
    const element = has('FreezePanes') ? first(options, name) : undefined
    return element ? Math.trunc(Number(textIn(element))) : 0
  }
  Object.assign(sheet, has('Zoom') && zoomFrom(Number(textIn(first(options, 'Zoom')!))))
  const visible = first(options, 'Visible')
  if (visible && /^SheetHidden|^SheetVeryHidden/.test(textIn(visible))) sheet.hidden = true
  if (has('DisplayRightToLeft')) sheet.rtl = true
  if (has('DoNotDisplayGridlines')) sheet.gridlines = false
  const [freezeRows, freezeCols] = [count('SplitHorizontal'), count('SplitVertical')]
  if (freezeRows > 0) sheet.freezeRows = freezeRows
  if (freezeCols > 0) sheet.freezeCols = freezeCols
}

/** Undefined for a text that is no formula: its cell keeps the stored result. */
function readFormula(
  text: string,
  r: number,
  c: number,
  intersections: Intersections | undefined,
): string | undefined {
  if (!text.startsWith('=')) return undefined
  // The writer's steps in reverse: first to A1 references, seen from this cell, then from the
  // file's function names to the sheet's own, with the equals sign taken off in between.
  const formula = `=${fromFileFormula(translateFormulaToA1(text, cellName(r, c)).slice(1))}`
  return intersections ? (intersections.mark(formula) ?? undefined) : formula
}

/** Of the cell that was just opened. A note holds `Data` of its own. */
function readContent(scanner: XmlScanner): Pick<CellRecord, 'v' | 'note'> & { isDate?: boolean } {
  const { depth } = scanner
  const cell: ReturnType<typeof readContent> = {}
  // Runs until the scanner has left the cell, which shows in a depth smaller than at the start.
  // The test for `depth + 1` below keeps the `Data` of a note from being taken for the value.
  for (let token = scanner.next(); scanner.depth >= depth; token = scanner.next()) {
    if (token !== OPEN) continue
    if (scanner.name === 'Comment') cell.note = readText(scanner).trim()
    if (scanner.name !== 'Data' || scanner.depth !== depth + 1) continue
    const type = scanner.attribute('Type')
    const text = readText(scanner)
    const serial = type === 'DateTime' ? isoSerial(text) : undefined
    // A date that cannot be read and a number that is blank or not finite fall through to the last
    // branch and stay text. Blank needs its own test, because `Number('')` is 0.
    if (serial !== undefined) Object.assign(cell, { v: serial, isDate: true })
    else if (type === 'Boolean') cell.v = text === '1'
    else if (type === 'Number' && text.trim() && Number.isFinite(Number(text))) cell.v = Number(text)
    else cell.v = text || undefined
  }
  return cell
}

/** Formats that such files name by words. */
const FORMATS: Readonly<Record<string, string>> = {
  'Short Date': SHORT_DATE,
  'General Date': DATE_TIME,
  'Long Date': 'd mmmm yyyy',
  'Medium Date': 'd-mmm-yy',
  'Short Time': 'hh:mm',
  'Medium Time': 'hh:mm AM/PM',
  'Long Time': 'h:mm:ss',
  Fixed: '0.00',
  Standard: '#,##0.00',
  Percent: '0.00%',
  Scientific: '0.00E+00',
}

/**
 * Usual values become undefined, so that a style which changes nothing can be recognised and
 * dropped.
 */
function readStyle(scanner: XmlScanner): CellStyle {
  const style = readTree(scanner)
  const font = first(style, 'Font')
  const alignment = first(style, 'Alignment')
  const ha = /^(?:Left|Center|Right)$/.exec(attribute(alignment, 'Horizontal'))?.[0]
  const code = attribute(first(style, 'NumberFormat'), 'Format')
  const other = (text: string, usual = '') => (text && text !== usual ? text : undefined)
  return {
    b: flag(font, 'Bold') || undefined,
    i: flag(font, 'Italic') || undefined,
    u: !!other(attribute(font, 'Underline'), 'None') || undefined,
    color: other(attribute(font, 'Color').toLowerCase()),
    size: numberOf(font, 'Size'),
    font: other(attribute(font, 'FontName'), DEFAULT_FONT),
    fill: other(attribute(first(style, 'Interior'), 'Color').toLowerCase()),
    fmt: FORMATS[code] ?? other(code, 'General'),
    ha: ha ? (ha.toLowerCase() as CellStyle['ha']) : undefined,
    wrap: flag(alignment, 'WrapText') || undefined,
    unlocked: !flag(first(style, 'Protection'), 'Protected', true) || undefined,
  }
}
