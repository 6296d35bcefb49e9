// OpenDocument spreadsheets, read: values, formulas with their names, merged areas, formats, sizes and views.

import { attribute, openArchive } from '../../../office'
import { CLOSE, END, OPEN, readText, TEXT, XmlScanner } from '../../../office/xmlScanner'
import { parseRange, splitReference } from '../../model/address'
import {
  type BookData,
  type CellRecord,
  type CellStyle,
  type ColProps,
  MAX_COLS,
  MAX_ROWS,
  type RowProps,
} from '../../model/records'
import { countedFrom } from '../../model/references'
import { BookReader, type ReadSheet } from '../readBook'
import { FileError, type OpenedBook } from '../records'
import { definedNames, type FileName, intersectionsOf } from '../xlsx/names'
import { Parts } from '../xlsx/parts'
import { readTree } from '../xlsx/trees'
import { isoSerial } from '../xlsx/values'
import { WARNINGS, type Warning } from '../xlsx/warnings'
import { DATA_STYLES } from './formats'
import { fromOdsFormula, fromOdsReference } from './formulas'
import { readViews, shownIn } from './settings'
import { OdsStyles, pixels } from './styles'

/** Files repeat a style to the sheet's end: how often one is stored in each direction, and in the whole workbook. */
const MOST_REPEATS = 2000
const MOST_REPEATED_LOOKS = 200_000
/**
 * The most blanks that one element for repeated blanks can add to a text.
 */
const MOST_BLANKS = 32_767
/** Columns and rows that nothing stands in keep their sizes so far past the last used one. */
const PAST_END = 50

/** What is not read, by the element that holds it. */
const LEFT_OUT: Readonly<Record<string, Warning>> = {
  'content-validation': WARNINGS.validation,
  'conditional-format': WARNINGS.conditional,
  'data-pilot-table': WARNINGS.pivots,
  'sparkline-group': WARNINGS.sparklines,
  'filter-condition': WARNINGS.filters,
  scenario: WARNINGS.scenarios,
  'table-row-group': WARNINGS.groups,
  'table-column-group': WARNINGS.groups,
  control: WARNINGS.controls,
}
/** Of a drawing in a cell or on a sheet: what its frame holds. */
const DRAWN: Readonly<Record<string, Warning>> = {
  image: WARNINGS.somePictures,
  object: WARNINGS.charts,
  'object-ole': WARNINGS.embedded,
  'custom-shape': WARNINGS.shapes,
  'text-box': WARNINGS.shapes,
  line: WARNINGS.shapes,
  control: WARNINGS.controls,
}

/**
 * The shared styles have to be known before the content is read, as cells look theirs up on the
 * way; the content adds its own styles as they come. Views are joined last, by the sheets' names.
 */
export function readOds(bytes: Uint8Array): OpenedBook {
  const parts = new Parts(openArchive(bytes))
  const content = parts.archive.bytes('content.xml')
  if (!content) throw new FileError('no content')
  const styles = new OdsStyles()
  for (const group of parts.tree('styles.xml')?.children ?? []) {
    if (typeof group === 'string' || !/^(?:styles|automatic-styles|font-face-decls)$/.test(group.local))
      continue
    for (const style of group.children) if (typeof style !== 'string') styles.add(style)
  }
  const reader = new ContentReader(new XmlScanner(content), styles)
  const book = reader.read()
  const settings = parts.tree('settings.xml')
  const views = readViews(settings)
  for (const sheet of book.sheets) Object.assign(sheet, views.get(sheet.name ?? ''))
  // Only a sheet other than the first needs to be named as the front one; with none found the
  // index is -1 and nothing is set.
  const front = book.sheets.findIndex(({ name }) => name === shownIn(settings))
  if (front > 0) book.props = { ...book.props, front: `#${front}` }
  return { book, warnings: [...reader.warnings] }
}

/** Columns or rows side by side that are alike. */
interface Run<Props> {
  /**
   * Both ends belong to the run.
   */
  from: number
  to: number
  props: Props
  look?: CellStyle
}

/**
 * Goes through the content once, in its order. Methods for columns, rows and cells rely on the
 * position that earlier elements left behind, since the format gives repeat counts instead of
 * addresses. What needs the whole workbook waits until the end.
 */
class ContentReader {
  readonly warnings = new Set<Warning>()
  private readonly book = new BookReader()
  private readonly names: FileName[] = []
  /** Formulas that work with one value at a time. */
  private readonly plain: CellRecord[] = []
  private looksLeft = MOST_REPEATED_LOOKS
  /**
   * Set between the start and the end of a sheet only; cells outside are ignored, and names found
   * meanwhile belong to this sheet.
   */
  private sheet: ReadSheet | undefined
  /**
   * The first row that the current row element stands for, counted from 0.
   */
  private r = 0
  private c = 0
  private rows = 0 // that the row being read stands for
  private rowLook: CellStyle | undefined
  private cols: Run<ColProps>[] = []
  private lines: Run<RowProps>[] = []
  /**
   * The last row and column with content, -1 while there is none. Looks alone do not count.
   */
  private end = { row: -1, col: -1 }

  constructor(
    private readonly scanner: XmlScanner,
    private readonly styles: OdsStyles,
  ) {}

  read(): BookData {
    const { scanner } = this
    for (let token = scanner.next(); token !== END; token = scanner.next()) {
      if (token === OPEN) this.open(scanner.name)
      else if (token === CLOSE && scanner.name === 'table') this.closeSheet()
    }
    const intersections = intersectionsOf(this.names)
    // The names may stand behind the sheets, so formulas are marked only now that all of them are
    // known.
    for (const cell of this.plain) cell.f = intersections.mark(cell.f!) ?? cell.f
    if (this.styles.hasConditions) this.warnings.add(WARNINGS.conditional)
    const book = this.book.finish(
      this.names.length ? { names: definedNames(this.names, tab => tab) } : undefined,
    )
    // A workbook needs at least one sheet to show, so the first is brought back if all are hidden.
    if (book.sheets.every(sheet => sheet.hidden)) delete book.sheets[0].hidden
    return book
  }

  private count(name: string): number {
    // A count of zero or less is taken as 1, so that positions move on.
    return Math.max(1, this.scanner.numberIn(name))
  }

  private open(name: string): void {
    const { scanner, styles } = this
    // A warning does not end the work on an element: the contents of a group of rows, for example,
    // are still read.
    if (Object.hasOwn(LEFT_OUT, name)) this.warnings.add(LEFT_OUT[name])
    // Takes in the whole style, so its children do not come through here again.
    if (name === 'style' || name === 'font-face' || DATA_STYLES.has(name)) styles.add(readTree(scanner))
    else if (name === 'table') this.openSheet()
    else if (name === 'table-column') this.readColumn()
    else if (name === 'table-row') this.readRow()
    else if ((name === 'table-cell' || name === 'covered-table-cell') && this.sheet) this.readCell(this.sheet)
    else if (name === 'named-range' || name === 'named-expression') this.readName()
    // They hold tables of their own, which are no sheets.
    else if (name === 'shapes' || name === 'dde-links') this.skip()
  }

  /** Leaves out the element that was just opened, and names what it draws. */
  private skip(): void {
    const { scanner } = this
    const { depth } = scanner
    let hasObject = false
    // Starts as if the element had just been opened, so that it is checked itself and not only
    // what it holds. It ends when the scanner has left that element.
    for (let token: number = OPEN; scanner.depth >= depth; token = scanner.next()) {
      if (token !== OPEN) continue
      const { name } = scanner
      // Every frame starts anew; an object in one says nothing about a picture in the next.
      if (name === 'frame') hasObject = false
      // Beside an object stands a picture of it.
      if (Object.hasOwn(DRAWN, name) && !(hasObject && name === 'image')) this.warnings.add(DRAWN[name])
      if (name.startsWith('object')) hasObject = true
    }
  }

  private readName(): void {
    const {
      name = '',
      'cell-range-address': cells,
      expression = '',
      'base-cell-address': base = '',
    } = this.scanner.attributes()
    const formula = cells ? `=${fromOdsReference(cells)}` : fromOdsFormula(expression)
    // References of a name are relative to its base cell, so its row and column are taken back
    // from them. A base that gives no range counts as the first cell, which shifts nothing.
    const { top, left } = parseRange(splitReference(fromOdsReference(base)).range) ?? { top: 0, left: 0 }
    const ref = countedFrom(formula, -top, -left).slice(1)
    // A name inside a sheet gets that sheet's index; one outside has no tab and so holds for the
    // workbook.
    this.names.push({ name, ref, tab: this.sheet && this.book.sheets.length - 1, comment: '' })
  }

  // Sheets, columns and rows

  private openSheet(): void {
    const { scanner, styles } = this
    const look = styles.properties('table', scanner.attribute('style-name'))
    const sheet = this.book.addSheet(scanner.attribute('name'))
    const color = attribute(look, 'tab-color').toLowerCase()
    if (attribute(look, 'display') === 'false') sheet.hidden = true
    if (attribute(look, 'writing-mode') === 'rl-tb') sheet.rtl = true
    if (/^#[\da-f]{6}$/.test(color)) sheet.color = color
    if (scanner.attribute('protected') === 'true') this.warnings.add(WARNINGS.protection)
    // The sheet's name is cut off, as the area belongs to this sheet anyway. Text that does not
    // parse as a range sets no area.
    const area = parseRange(fromOdsReference(scanner.attribute('print-ranges') ?? '').replace(/^.*!/, ''))
    if (area) sheet.page = { area }
    // From here on the position starts over; leftovers from the last sheet would shift all rows of
    // this one.
    this.sheet = sheet
    this.r = 0
    this.rows = 0
    this.cols = []
    this.lines = []
    this.end = { row: -1, col: -1 }
  }

  private readColumn(): void {
    const { scanner, styles, cols } = this
    // Columns carry no number, so each run starts right behind the one before. This leaves no
    // gaps, which readCell relies on to find a column's look.
    const from = cols.length ? cols.at(-1)!.to + 1 : 0
    const w = pixels(
      attribute(styles.properties('table-column', scanner.attribute('style-name')), 'column-width'),
    )
    const visibility = scanner.attribute('visibility') ?? 'visible'
    cols.push({
      from,
      to: Math.min(from + this.count('number-columns-repeated'), MAX_COLS) - 1,
      props: { ...(w && { w }), ...(visibility !== 'visible' && { hidden: true }) },
      look: styles.cell(scanner.attribute('default-cell-style-name')),
    })
  }

  private readRow(): void {
    const { scanner, styles } = this
    // Moves past the rows of the element before. If that stood for 3 rows starting at 0, this one
    // starts at 3; for the first row of a sheet the count is still 0.
    this.r += this.rows
    this.rows = this.count('number-rows-repeated')
    this.c = 0
    const look = styles.properties('table-row', scanner.attribute('style-name'))
    // Heights that the program worked out from the content are not kept, just those that were set.
    const isOwn = attribute(look, 'use-optimal-row-height') === 'false'
    const h = isOwn && pixels(attribute(look, 'row-height'))
    const visibility = scanner.attribute('visibility') ?? 'visible'
    this.rowLook = styles.cell(scanner.attribute('default-cell-style-name'))
    if (h || visibility !== 'visible')
      this.lines.push({
        from: this.r,
        to: Math.min(this.r + this.rows, MAX_ROWS) - 1,
        props: { ...(h && { h }), ...(visibility !== 'visible' && { hidden: true }) },
      })
  }

  private closeSheet(): void {
    const { sheet, cols, lines, end } = this
    this.sheet = undefined
    // The end of a table that was not opened as a sheet has nothing to store.
    if (!sheet) return
    const spread = <Props extends object>(runs: readonly Run<Props>[], last: number) => {
      const all: Record<string, Props> = {}
      for (const { from, to, props, look } of runs) {
        const entry = look ? { ...props, s: look } : props
        if (!Object.keys(entry).length) continue
        // A run that goes on to the sheet's edge is cut: with column 4 as the last used one, a run
        // from 5 to 1023 is stored for 5 to 55.
        for (let i = from; i <= Math.min(to, Math.max(last, from) + PAST_END); i++) all[i] = entry
      }
      return all
    }
    sheet.cols = spread(cols, end.col)
    sheet.rows = spread(lines, end.row)
  }

  // Cells

  private readCell(sheet: ReadSheet): void {
    // The position is taken before the column moves on further down, so all that follows uses this
    // cell's own place.
    const { scanner, book, r, c, styles } = this
    const cols = this.count('number-columns-repeated')
    const formula = scanner.attribute('formula')
    const name = scanner.attribute('style-name')
    // A cell without a style takes its row's, then its column's. Runs lie side by side in rising
    // order, so the first one that ends at or after the cell holds it.
    const lineLook = () => this.rowLook ?? this.cols.find(({ to }) => to >= c)?.look
    const look = name ? styles.cell(name) : lineLook()
    const isMatrix = !!formula && scanner.numberIn('number-matrix-rows-spanned') > 0
    if (isMatrix) {
      const [rows, cols] = [
        this.count('number-matrix-rows-spanned'),
        this.count('number-matrix-columns-spanned'),
      ]
      // The matrix covers more cells than the one that holds the formula, so its whole area is
      // announced first.
      book.fill(sheet, r, c, rows, cols)
    }
    book.merge(sheet, r, c, this.count('number-rows-spanned'), this.count('number-columns-spanned'))
    const isPercent = scanner.attribute('value-type') === 'percentage'
    const more: Pick<CellRecord, 'note' | 'link'> = {}
    // This moves the scanner to the cell's end, so all attributes have to be read before. A
    // percentage without a format of its own falls back to "0%".
    const { v, fmt = isPercent ? '0%' : undefined } = readValue(scanner, more, () => this.skip())
    // There, line breaks make lines in every cell.
    const isBroken = typeof v === 'string' && v.includes('\n') && !look?.wrap
    // A format from the style goes over the one derived from the value.
    const s = fmt ? { fmt, ...look } : isBroken ? { ...look, wrap: true } : look
    this.c += cols
    if (formula || v !== undefined || more.note) {
      // With a formula, the stored result is not taken over.
      const cell = { ...(formula ? { f: fromOdsFormula(formula) } : { v }), s, ...more }
      // Formulas of one cell are marked at the end of read(); those of a matrix work with whole
      // areas and stay out.
      if (formula && !isMatrix) this.plain.push(cell)
      this.end = { row: r + this.rows - 1, col: Math.max(this.end.col, c + cols - 1) }
      book.put(sheet, r, c, cell, this.rows, cols)
    } else if (name && s) this.putLook(sheet, c, cols, s)
  }

  private putLook(sheet: ReadSheet, c: number, repeats: number, s: CellStyle): void {
    const rows = Math.min(this.rows, MOST_REPEATS, MAX_ROWS - this.r)
    const cols = Math.min(repeats, MOST_REPEATS, MAX_COLS - c)
    // Clipped to the sheet and to the limits. A single cell is stored even when nothing is left of
    // the budget, while larger areas that exceed it are left out.
    if (rows < 1 || cols < 1 || rows * cols > Math.max(1, this.looksLeft)) return
    // Only the repeats are charged, so single cells cost nothing. An area of 2000 by 100 uses up
    // 199,999 and leaves 1.
    this.looksLeft -= rows * cols - 1
    this.book.put(sheet, this.r, c, { s }, rows, cols)
  }
}

/** Of the cell that was just opened, which is read to its end. */
function readValue(
  scanner: XmlScanner,
  more: Pick<CellRecord, 'note' | 'link'>,
  onOther: () => void,
): { v?: CellRecord['v']; fmt?: string } {
  // The attributes have to be read first, as reading the paragraphs moves the scanner on.
  const type = scanner.attribute('value-type')
  const isNumber = type === 'float' || type === 'percentage' || type === 'currency'
  const written = scanner.attribute(isNumber ? 'value' : `${type}-value`) ?? ''
  // Read even where the value stands in an attribute, because notes and links are gathered on the
  // way.
  const text = readParagraphs(scanner, more, onOther)
  if (!type) return {}
  if (type === 'boolean') return { v: written === 'true' }
  if (isNumber && written && Number.isFinite(Number(written))) return { v: Number(written) }
  const serial = type === 'date' ? isoSerial(written) : undefined
  // A whole serial is a day; a fraction is a time of day, which the format then shows.
  if (serial !== undefined) return { v: serial, fmt: serial % 1 ? 'yyyy-mm-dd hh:mm' : 'yyyy-mm-dd' }
  const span = type === 'time' && /^(-?)P(?:(\d+)D)?T?(?:(\d+)H)?(?:(\d+)M)?(?:([\d.]+)S)?$/.exec(written)
  // What is not understood stays as written, or as the text shown; if both are empty the cell has
  // no value.
  if (!span) return { v: written || text || undefined }
  const [days, hours, minutes, seconds] = span.slice(2).map(part => Number(part ?? 0))
  // In days: PT1H30M is 5400 seconds of 86,400, so 0.0625, shown as "h:mm". PT36H gives 1.5 and
  // needs "[h]" to show more than 24 hours.
  const length = days + (hours * 3600 + minutes * 60 + seconds) / 86_400
  return { v: span[1] ? -length : length, fmt: `${length < 1 ? 'h' : '[h]'}:mm${seconds ? ':ss' : ''}` }
}

function readParagraphs(
  scanner: XmlScanner,
  more: Pick<CellRecord, 'note' | 'link'>,
  onOther: () => void,
): string {
  const { depth } = scanner
  const lines: string[] = []
  // Adds to the paragraph that was opened last.
  const add = (text: string) => {
    lines[lines.length - 1] += text
  }
  for (let token = scanner.next(); scanner.depth >= depth; token = scanner.next()) {
    const { name } = scanner
    // Text directly in the cell, such as the indentation between its children, is no content.
    if (token === TEXT && scanner.depth > depth) add(scanner.text)
    if (token !== OPEN) continue
    // Right below the cell only paragraphs make text. A note is read on its own, and everything
    // else, such as a drawing, goes to the caller, who must take it to its end.
    if (scanner.depth === depth + 1) {
      if (name === 'p') lines.push('')
      else if (name === 'annotation') more.note = readNote(scanner)
      else onOther()
    } else if (name === 'a')
      more.link = scanner
        .attribute('href')
        ?.replace(/^#(.*)\.(.*)$/, '#$1!$2')
        .replace(/^\.\.\//, '')
    else if (name === 's') add(' '.repeat(Math.min(Math.max(1, scanner.numberIn('c')), MOST_BLANKS)))
    else if (name === 'tab') add('\t')
    else if (name === 'line-break') add('\n')
  }
  return lines.join('\n')
}

function readNote(scanner: XmlScanner): string {
  const { depth } = scanner
  const lines: string[] = []
  // Just paragraphs are taken, so an author or date beside them does not get into the note.
  for (let token = scanner.next(); scanner.depth >= depth; token = scanner.next())
    if (token === OPEN && scanner.name === 'p') lines.push(readText(scanner))
  return lines.join('\n')
}
