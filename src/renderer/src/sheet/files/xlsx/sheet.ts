// Worksheets: one part of the package as the record of a sheet.

import { highest } from '../../../../../common/longLists'
import { attribute, childrenNamed, textIn, type XmlElement } from '../../../office'
import { CUSTOM_PART } from '../../../office/customProperties'
import { AreaIndex } from '../../calc/areas'
import { inRange, key, normalize, parseRange, unkey } from '../../model/address'
import { isCellLink } from '../../model/checks'
import { newId } from '../../model/ids'
import { hidingOf } from '../../model/lists/storedHiding'
import {
  type BookSheetData,
  type CellRange,
  type CellRecord,
  type CellStyle,
  type ColProps,
  DEFAULT_COL_WIDTH,
  DEFAULT_ROW_HEIGHT,
  MAX_COLS,
  type MergeSpan,
  type RowProps,
  type TableDef,
} from '../../model/records'
import { isFilled } from '../../model/regions'
import { formattedText } from '../../model/text/formats'
import { CODE_NAME } from '../cleanBook'
import type { TurnedText } from '../records'
import { zoomFrom } from '../zoom'
import type { CellPictures } from './cellPictures'
import type { ReadColor } from './colors'
import { conversationsOn } from './conversations'
import { readFilter } from './filters'
import { type FileFormula, type FormulaContext, placeFormulas } from './formulas'
import { readPage } from './page'
import { first, flag, numberOf, type Parts } from './parts'
import { readSheetProtection } from './protection'
import { newerLists, readCondRules, readValidations } from './rules'
import { type Cells, type FileRow, readSheetData } from './sheetData'
import type { FileStyles } from './styles'
import { keptLook } from './tableLooks'
import { hasKnownStyle, readTable, readTitle } from './tables'
import { scalarOf, type ValueContext } from './values'
import { WARNINGS, type Warn } from './warnings'

export interface SheetContext extends FormulaContext {
  parts: Parts
  styles: FileStyles
  color: ReadColor
  values: ValueContext
  pictures: CellPictures
  /** Array formulas marked in the cells' metadata fill as many cells as they have values. */
  hasDynamicArrays: boolean
  /** LibreOffice has saved the file. */
  isOfCalc: boolean
  /** Formulas are left out, and their cells keep the results that the file stores. */
  valuesOnly: boolean
  /** Told, then, of a formula without one. */
  onNoResult(): void
  /** By the part of each sheet, the rows that its own filter hides: they are not hidden by hand. */
  filtered: Map<string, Set<number>>
  /** What cells with turned texts showed, formulas too, in rows whose height nobody has set. */
  turned: TurnedText[]
  warn: Warn
  /** How much of this part is read, from 0 to 1. */
  tell?: (part: string, done: number) => void
}

const PX_PER_POINT = 96 / 72

export const widthToPx = (characters: number): number => Math.round(characters * 7 + 5)
export const ptToPx = (points: number): number => Math.round(points * PX_PER_POINT)

/** The elements beside the cells, by their local names. */
type Around = (local: string) => XmlElement[]

export function readSheet(part: string, context: SheetContext): BookSheetData {
  const cells: Cells = {}
  const rows: Record<string, RowProps> = {}
  const formulas: FileFormula[] = []
  const rowLooks = new Map<number, number>()
  const elements = new Map<string, XmlElement[]>()
  const end = { row: -1, col: -1 }
  const { styles, values } = context
  /** The row that is being read, where it has a height that nobody set. */
  let fitted: RowProps | undefined
  const turned = new Map<string, TurnedText>()

  readSheetData(context.parts.bytes(part), {
    tell: done => context.tell?.(part, done),
    row(row) {
      const { s, customFormat } = row.attributes
      if (s && isOn(customFormat)) rowLooks.set(row.r, Number(s))
      const look = rowLooks.size <= MOST_STYLED ? rowLooks.get(row.r) : undefined
      const style = look === undefined ? undefined : (styles.cell(look) ?? {})
      const props = rowProps(row, usualHeight(elements.get('sheetFormatPr')?.[0]))
      if (props || style) rows[row.r] = style ? { ...props, s: style } : props!
      fitted = props?.h && !isOn(row.attributes.customHeight) ? rows[row.r] : undefined
      if (fitted) fitted.auto = true
    },
    cell(cell) {
      const { r, c, look, attributes } = cell
      const truth = context.isOfCalc ? TRUTHS.get(cell.formula) : undefined
      const formula = truth === undefined ? cell.formula : undefined
      const read = truth ?? scalarOf(cell, values)
      const value = typeof read === 'number' && styles.isOfTicks(look) ? read !== 0 : read
      const style = styles.cell(look)
      const hasValue = value !== undefined && value !== ''
      if (fitted && style?.rot && hasValue)
        turned.set(key(r, c), { row: fitted, text: formattedText(value, style.fmt), style })
      const pic = cell.valueMetadata && formula === undefined && context.pictures.address(cell.valueMetadata)
      const record: CellRecord = hasValue
        ? style
          ? { v: value, s: style }
          : { v: value }
        : style
          ? { s: style }
          : {}
      // Cells hold errors and the empty text only as formulas. A formula of the file that can be used replaces them.
      if (pic) {
        delete record.v
        record.pic = pic
      } else if (cell.type === 'e' && value) record.f = `=${value}`
      else if (value === '' && cell.type !== 'e') record.f = '=""'
      if (formula !== undefined) {
        const isDynamic = cell.hasMetadata && context.hasDynamicArrays
        formulas.push({ r, c, record, text: formula, attributes, isDynamic })
      } else if (isEmpty(record)) return
      cells[key(r, c)] = record
      if (r > end.row) end.row = r
      if (c > end.col) end.col = c
    },
    part(element) {
      const list = elements.get(element.local)
      if (list) list.push(element)
      else elements.set(element.local, [element])
    },
  })

  const around: Around = local => elements.get(local) ?? []
  const sheet: BookSheetData = { cells, rows, cols: {}, merges: {} }
  const dataTables = context.valuesOnly ? [] : placeFormulas(formulas, cells, context)
  if (context.valuesOnly && formulas.some(({ record: { v, f } }) => v === undefined && !f))
    context.onNoResult()
  if (dataTables.length) sheet.dataTables = dataTables
  for (const { r, c, record } of formulas) if (isEmpty(record)) delete cells[key(r, c)]
  readUsualSizes(sheet, around('sheetFormatPr')[0])
  const colLooks = readColumns(sheet, around('cols'), end.col, styles)
  spreadLooks(cells, end, rowLooks, colLooks, styles)
  readMerges(sheet, around('mergeCells')[0])
  for (const [k, text] of turned) if (!(k in sheet.merges!)) context.turned.push(text)
  readLinks(cells, around('hyperlinks')[0], part, context)
  readNotes(cells, part, context)
  readView(sheet, around, context)
  if (sheet.rtl) dropCommonDirection(cells)
  readRules(sheet, around, context)
  readTables(sheet, around, part, context)
  Object.assign(
    sheet,
    readSheetProtection(
      around('sheetProtection')[0],
      childrenNamed(around('protectedRanges')[0], 'protectedRange'),
      () => context.warn(WARNINGS.passwords),
    ),
  )
  const page = readPage(local => around(local)[0])
  if (page) sheet.page = page
  if (around('picture').length) context.warn(WARNINGS.background)
  if (around('legacyDrawingHF').length) context.warn(WARNINGS.somePictures)
  if (around('oleObjects').length) context.warn(WARNINGS.embedded)
  if (around('controls').length) context.warn(WARNINGS.controls)
  return sheet
}

/** LibreOffice has no truth values but these formulas, and may leave them without results. */
const TRUTHS: ReadonlyMap<string | undefined, boolean> = new Map([
  ['TRUE()', true],
  ['FALSE()', false],
])

function isEmpty(record: CellRecord): boolean {
  for (const _ in record) return false
  return true
}

// Rows and columns

/** Rows that keep a format for what is typed there later. */
const MOST_STYLED = 5000

const isOn = (text: string | undefined) => text === '1' || text === 'true'

function rowProps({ attributes }: FileRow, usual: number): RowProps | null {
  const { ht, customHeight, hidden, outlineLevel } = attributes
  if (!ht && !hidden && !outlineLevel) return null
  const props: RowProps = {}
  const height = Number(ht)
  // Some programs write the usual height into each row, and say that nobody set it: large letters still make it taller.
  const isUsual = !!customHeight && !isOn(customHeight) && height === usual
  if (height > 0 && !isUsual) props.h = ptToPx(height)
  if (isOn(hidden)) props.hidden = true
  if (Number(outlineLevel) > 0) props.lvl = Number(outlineLevel)
  return isEmpty(props as CellRecord) ? null : props
}

/** In points. */
const usualHeight = (format: XmlElement | undefined) => numberOf(format, 'defaultRowHeight') ?? 15

/** Without a width, columns have room for so many digits, and the next full eight pixels. */
const USUAL_DIGITS = 8

function readUsualSizes(sheet: BookSheetData, format: XmlElement | undefined): void {
  if (!format) return
  const digits = numberOf(format, 'baseColWidth') ?? USUAL_DIGITS
  const width = numberOf(format, 'defaultColWidth') ?? (Math.ceil((digits * 7 + 5) / 8) * 8) / 7
  const [w, h] = [widthToPx(width), ptToPx(usualHeight(format))]
  if (w > 0 && w !== DEFAULT_COL_WIDTH) sheet.colW = w
  if (h > 0 && h !== DEFAULT_ROW_HEIGHT) sheet.rowH = h
}

/** Widths of columns that nothing stands in are kept for so many past the last used one. */
export const PAST_END = 50

/** Gives the looks of whole columns, by column. */
function readColumns(
  sheet: BookSheetData,
  lists: readonly XmlElement[],
  lastUsed: number,
  styles: FileStyles,
): Map<number, number> {
  const looks = new Map<number, number>()
  const cols: Record<string, ColProps> = {}
  const usual = styles.cell(0)
  if (usual) sheet.style = usual
  let next = 0 // columns come in their order, and each only once
  for (const element of lists.flatMap(list => childrenNamed(list, 'col'))) {
    const from = Math.max(next, (numberOf(element, 'min') ?? 1) - 1)
    const to = Math.min(MAX_COLS, numberOf(element, 'max') ?? from + 1) - 1
    next = Math.max(next, to + 1)
    const width = numberOf(element, 'width')
    const level = numberOf(element, 'outlineLevel')
    const look = numberOf(element, 'style')
    const hidden = flag(element, 'hidden')
    const s = look ? styles.cell(look) : undefined
    if (s && to === MAX_COLS - 1) {
      // The rest of the sheet, but not what came before it.
      sheet.style = s
      for (let c = 0; c < from; c++) cols[c] = { s: usual ?? {}, ...cols[c] }
    }
    const last = hidden ? to : Math.min(to, Math.max(lastUsed, from) + PAST_END)
    for (let c = from; c <= last; c++) {
      const props: ColProps = {
        ...(width && { w: widthToPx(width) }),
        ...(width && flag(element, 'bestFit') && { auto: true }),
        ...(hidden && { hidden: true }),
        ...(level && { lvl: level }),
        ...(s && s !== sheet.style && { s }),
      }
      if (!isEmpty(props as CellRecord)) cols[c] = props
      if (look && c <= lastUsed) looks.set(c, look)
    }
  }
  sheet.cols = cols
  return looks
}

/** Records that the looks of whole rows and columns may add to a sheet. */
const MOST_ADDED = 20_000

/** Looks of whole rows and columns, where an empty cell shows them and only as far as the sheet is used. */
function spreadLooks(
  cells: Cells,
  end: { row: number; col: number },
  rowLooks: ReadonlyMap<number, number>,
  colLooks: ReadonlyMap<number, number>,
  styles: FileStyles,
): void {
  let left = MOST_ADDED
  const add = (r: number, c: number, style: CellStyle) => {
    const k = key(r, c)
    if (k in cells) return
    cells[k] = { s: style }
    left--
  }
  for (const [r, look] of rowLooks) {
    const style = styles.cell(look)
    if (r > end.row || !style || !isSeenEmpty(style) || end.col >= left) continue
    for (let c = 0; c <= end.col; c++) add(r, c, style)
  }
  for (const [c, look] of colLooks) {
    const style = styles.cell(look)
    if (!style || !isSeenEmpty(style) || end.row >= left) continue
    for (let r = 0; r <= end.row; r++) if (!rowLooks.has(r)) add(r, c, style)
  }
}

const isSeenEmpty = ({ fill, pat, grad, bt, bb, bl, br }: CellStyle) =>
  !!(fill || pat || grad || bt || bb || bl || br)

// Merged areas

/** Cells gone through one by one in merged areas; beyond that the stored cells are. */
const MOST_MERGED = 500_000

function readMerges(sheet: BookSheetData, list: XmlElement | undefined): void {
  const merges: Record<string, MergeSpan> = {}
  const cells = sheet.cells!
  const index = new AreaIndex<CellRange>()
  let covered = 0
  const areas: CellRange[] = []
  for (const element of childrenNamed(list, 'mergeCell')) {
    const range = parseRange(attribute(element, 'ref'))
    if (!range || (range.top === range.bottom && range.left === range.right)) continue
    let isTaken = false
    index.over(range, () => {
      isTaken = true
    })
    if (isTaken) continue
    index.add(range, range)
    areas.push(range)
    covered += (range.bottom - range.top + 1) * (range.right - range.left + 1)
    merges[key(range.top, range.left)] = { bottom: range.bottom, right: range.right }
    closeBorders(cells, range)
  }
  sheet.merges = merges
  const drop = (r: number, c: number, { top, left }: CellRange) => {
    if (r !== top || c !== left) delete cells[key(r, c)]
  }
  if (covered <= MOST_MERGED) {
    for (const area of areas) {
      for (let r = area.top; r <= area.bottom; r++)
        for (let c = area.left; c <= area.right; c++) drop(r, c, area)
    }
    return
  }
  for (const k of Object.keys(cells)) {
    const [r, c] = unkey(k)
    index.at(r, c, area => {
      if (inRange(area, r, c)) drop(r, c, area)
    })
  }
}

/** The far borders of a merged area stand on its last cells, which are not kept. */
function closeBorders(cells: Cells, { top, left, bottom, right }: CellRange): void {
  const corner = cells[key(top, left)]
  if (!corner) return
  const br = cells[key(top, right)]?.s?.br
  const bb = cells[key(bottom, left)]?.s?.bb
  if (br || bb) corner.s = { ...corner.s, ...(br && { br }), ...(bb && { bb }) }
}

// Links and notes

function readLinks(cells: Cells, list: XmlElement | undefined, part: string, context: SheetContext): void {
  if (!list) return
  const targets = new Map(context.parts.related(part).map(each => [each.id, each]))
  for (const element of childrenNamed(list, 'hyperlink')) {
    const range = parseRange(attribute(element, 'ref'))
    const target = targets.get(attribute(element, 'id'))
    const place = attribute(element, 'location')
    const link = (target?.external ? target.target : '') + (place && `#${place}`)
    if (!isCellLink(link)) context.warn(WARNINGS.links)
    const cell = range && cells[key(range.top, range.left)]
    if (cell && isCellLink(link)) cell.link = link
  }
}

/** Runs are joined, and how letters sound is left out. */
export function noteText(comment: XmlElement): string {
  const text = first(comment, 'text')
  if (!text) return ''
  const runs = childrenNamed(text, 'r').flatMap(run => childrenNamed(run, 't'))
  return [...childrenNamed(text, 't'), ...runs].map(textIn).join('')
}

function readNotes(cells: Cells, part: string, { parts, warn }: SheetContext): void {
  const related = parts.related(part)
  if (related.some(({ kind }) => kind === 'threadedComment')) warn(WARNINGS.comments)
  const boxes = related.find(({ kind }) => kind === 'vmlDrawing')?.target
  if (boxes && /ObjectType="(?!Note)/.test(parts.archive.text(boxes) ?? '')) warn(WARNINGS.controls)
  const comments = parts.tree(related.find(({ kind }) => kind === 'comments')?.target)
  const conversations = conversationsOn(parts, part)
  for (const comment of childrenNamed(first(comments, 'commentList'), 'comment')) {
    const ref = attribute(comment, 'ref')
    const place = parseRange(ref)
    const words = conversations.get(ref) ?? noteText(comment)
    if (!place || !words) continue
    const k = key(place.top, place.left)
    cells[k] = { ...cells[k], note: words }
  }
}

// What the sheet as a whole is

function readView(sheet: BookSheetData, around: Around, { isOfCalc }: SheetContext): void {
  const view = first(around('sheetViews')[0], 'sheetView')
  const pane = first(view, 'pane')
  if (attribute(pane, 'state').startsWith('frozen')) {
    const [rows, cols] = ['ySplit', 'xSplit'].map(name => Math.trunc(numberOf(pane, name) ?? 0))
    if (rows > 0) sheet.freezeRows = rows
    if (cols > 0) sheet.freezeCols = cols
  }
  if (flag(view, 'rightToLeft')) sheet.rtl = true
  if (!flag(view, 'showGridLines', true)) sheet.gridlines = false
  // LibreOffice shows those of all sheets or of none, as the sheet in front has them.
  if (!flag(view, 'showRowColHeaders', true) && (!isOfCalc || flag(view, 'tabSelected')))
    sheet.headings = false
  // In another view than the normal one, which this program opens with, the normal zoom has a name of its own.
  const isNormal = ['', 'normal'].includes(attribute(view, 'view'))
  Object.assign(sheet, zoomFrom(numberOf(view, isNormal ? 'zoomScale' : 'zoomScaleNormal')))
}

/** When all cells of a right-to-left sheet say that they are, the sheet says it already. */
function dropCommonDirection(cells: Cells): void {
  const styled = Object.values(cells).filter(cell => cell.s)
  if (styled.length < 2 || !styled.every(cell => cell.s!.dir === 'rtl')) return
  const without = new Map<CellStyle, CellStyle | null>()
  for (const [k, cell] of Object.entries(cells)) {
    if (!cell.s) continue
    let style = without.get(cell.s)
    if (style === undefined) {
      const { dir: _dir, ...rest } = cell.s
      style = isEmpty(rest as CellRecord) ? null : rest
      without.set(cell.s, style)
    }
    if (style) cell.s = style
    else delete cell.s
    if (isEmpty(cell)) delete cells[k]
  }
}

function readRules(sheet: BookSheetData, around: Around, context: SheetContext): void {
  const extensions = around('extLst')
  const lists = [...around('conditionalFormatting'), ...newerLists(extensions, 'conditionalFormatting')]
  const cond = readCondRules(lists, context.styles, context.color, () => context.warn(WARNINGS.someRules))
  if (cond.length) sheet.cond = cond
  const checks = [
    ...childrenNamed(around('dataValidations')[0], 'dataValidation'),
    ...newerLists(extensions, 'dataValidation'),
  ]
  const validations = readValidations(checks, context.values.dayShift)
  if (validations.length) sheet.validations = validations
  if (newerLists(extensions, 'sparklineGroup').length) context.warn(WARNINGS.sparklines)
  const codeName = attribute(around('sheetPr')[0], 'codeName')
  if (CODE_NAME.test(codeName)) sheet.codeName = codeName
  const tab = context.color(first(around('sheetPr')[0], 'tabColor'))
  if (tab) sheet.color = tab
}

function readTables(sheet: BookSheetData, around: Around, part: string, context: SheetContext): void {
  const { parts, styles } = context
  const tables: Record<string, TableDef> = {}
  // A sheet has one filter: its own, else that of a table, first of all one that hides rows.
  const filters = [...around('autoFilter')]
  const kept = (name: string) => keptLook(parts.archive.text(CUSTOM_PART), name)
  for (const { kind, target } of parts.related(part)) {
    if (kind !== 'table') continue
    const element = parts.tree(target)
    const table = readTable(element, kept)
    if (!table) continue
    tables[newId()] = table
    const { top, left, right } = table.range
    for (let c = left; table.header && c <= right; c++) {
      const cell = sheet.cells![key(top, c)]
      if (cell) readTitle(cell)
    }
    if (!hasKnownStyle(element)) context.warn(WARNINGS.tableStyles)
    filters.push(...childrenNamed(element, 'autoFilter'))
  }
  if (Object.keys(tables).length) sheet.tables = tables
  const element = around('autoFilter')[0] ?? filters.find(each => each.children.length) ?? filters[0]
  const range = parseRange(attribute(element, 'ref'))
  if (!element || !range) return
  const isHidden = (r: number) => !!sheet.rows![r]?.hidden
  const { filter, isWhole } = readFilter(element, normalize(range), sheet.cells!, isHidden, styles)
  sheet.filter = filter
  const isFiltering = Object.keys(filter.criteria).length > 0 || filter.rules
  if (!isWhole) context.warn(WARNINGS.filters)
  if (!isWhole || !isFiltering) return
  const filtered = new Set<number>()
  context.filtered.set(part, filtered)
  const filled = Object.entries(sheet.cells!).filter(
    ([k, cell]) => isFilled(cell) && inRange(range, ...unkey(k)),
  )
  const last = highest(filled.map(([k]) => unkey(k)[0]))
  for (const [r, props] of Object.entries(sheet.rows!)) {
    if (!props.hidden || Number(r) <= range.top || Number(r) > range.bottom) continue
    // Empty rows below the last record come into sight: the next one is typed there.
    if (Number(r) <= last) filtered.add(Number(r))
    delete props.hidden
    if (isEmpty(props as CellRecord)) delete sheet.rows![r]
  }
  const hiding = hidingOf({ filter, advanced: undefined, criteria: '' }, filtered)
  if (hiding) sheet.hiding = hiding
}
