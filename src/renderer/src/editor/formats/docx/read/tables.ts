// Tables of Word files: their grid with merged cells, and the look of each cell.
import { attribute, childrenNamed, elementsIn, textIn, type XmlElement } from '../../../../office'
import { fittedColumns, sum } from '../../../pageLayout/model/fittedColumns'
import type { NodeJson } from '../../../schema/json'
import { type CellBorders, type CellPadding, fillsLine } from '../../../schema/tables'
import { isDark } from '../../cssTerms'
import { lineAlone } from '../../plain'
import { readInner } from './blocks'
import {
  allNamed,
  child,
  colorOf,
  type Element,
  isLine,
  isOn,
  lookUp,
  numberOf,
  pixels,
  shadeOf,
  valueIn,
} from './elements'
import { isOpenInForm, notePrompt } from './formControls'
import { type FileCell, type FileFormula, formulasIn } from './formulas'
import { lineAt, type Reading } from './reading'
import { blockRevision } from './revisions'
import { withOwnLook } from './tableLooks'
import { CELL_SIDES, type CellStyle, TableStyle, USUAL_PADDING, withMargins } from './tableStyles'

type Attrs = Record<string, any>

interface Cell {
  element?: XmlElement // none for a place that a row leaves open
  column: number
  span: number
  merge?: 'start' | 'on'
  rows: number
}

interface Row {
  element: XmlElement
  cells: Cell[]
}

/** What rows and cells may be wrapped in. */
const WRAPPERS = ['sdt', 'sdtContent', 'customXml', 'smartTag', 'ins', 'del', 'moveFrom', 'moveTo']
const MOST_COLUMNS = 200
const HAIRLINE = 2 // px
const WHOLE_WIDTHS = ['5000', '100%']
const LEAST_INDENT = 8 // px: less only makes room for the distance in the cells
const MOST_INDENT = 300

/** Cells that stand in a control, alone or as a row, each with that: a closed form is filled in there. */
function openCells(element: XmlElement, control?: XmlElement): [cell: XmlElement, control: XmlElement][] {
  return elementsIn(element).flatMap((one): [XmlElement, XmlElement][] => {
    if (one.local === 'tc') return control ? [[one, control]] : []
    const isAround = one.local === 'tr' || WRAPPERS.includes(one.local)
    return isAround ? openCells(one, isOpenInForm(one) ? one : control) : []
  })
}

export function wrapped(element: XmlElement, local: string): XmlElement[] {
  return elementsIn(element).flatMap(one =>
    one.local === local ? [one] : WRAPPERS.includes(one.local) ? wrapped(one, local) : [],
  )
}

/** Null for a table without a cell. */
export function tableNode(table: XmlElement, reading: Reading): NodeJson | null {
  const properties = child(table, 'tblPr')
  const tableIndent = indentOf(properties)
  const { cellWidth } = reading.place
  const room = (cellWidth ?? reading.textWidth) - (tableIndent ?? 0)
  const rtl = isOn(child(properties, 'bidiVisual'))
  const ownRows = wrapped(table, 'tr').map(readRow)
  const fileRows = rtl && reading.dialect.fillsOpenEnds ? withOpenEnd(ownRows) : ownRows
  const grid = withoutHairlines(withoutOpenSides(fileRows, gridWidths(table)))
  const { rows } = grid
  // The page itself draws a table together as far as its words allow, but not one in a cell.
  const isTooWide = cellWidth !== null && sum(grid.widths) > room
  const widths = isTooWide ? fittedColumns(grid.widths, leastWidths(grid), room) : grid.widths
  mergeDown(rows)
  const lines = bordersOf(child(properties, 'tblBorders'), rtl)
  const borders = lines ?? (child(properties, 'tblStyle') ? undefined : NO_BORDERS)
  const layout = attribute(child(properties, 'tblLayout'), 'type')
  const isFitted = reading.dialect.fitsTables && layout === 'autofit'
  const isPart = attribute(child(properties, 'tblW'), 'type') === 'pct'
  // From here, a table without widths of its own: all its columns are alike.
  const isEven = reading.dialect.fitsTables && isPart && !layout
  const line = (cellWidth ?? lineAt(reading)) - (tableIndent ?? 0)
  const isWhole = isPart && WHOLE_WIDTHS.includes(attribute(child(properties, 'tblW'), 'w'))
  const isFilling = !isFitted && !isEven && (isWhole || fillsLine(sum(grid.widths), line))
  // This program writes out on the cells what a table's style gives them.
  const style = reading.dialect.writesOutLooks
    ? undefined
    : new TableStyle(properties, { rows: rows.length, columns: widths.length }, reading)
  const { padding, ownOf } = paddingsOf(properties, style, rows)
  const formulas = formulasIn(table, placesOf(rows), rtl, !reading.dialect.isKept)
  const open = new Map(reading.isForm ? openCells(table) : [])
  const content = rows.flatMap((row, at): NodeJson[] => {
    const cells = row.cells
      .filter(({ merge }) => merge !== 'on')
      .map(cell =>
        cellNode(
          cell,
          {
            row,
            at,
            widths,
            isFree: isFitted || isEven,
            padding,
            ownOf,
            borders,
            rtl,
            style,
            formulas,
            open,
          },
          reading,
        ),
      )
    if (!cells.length) return []
    const node = { type: 'tableRow', ...withAttrs(rowAttrs(row)), content: cells }
    reading.place.sources?.holders.set(node, row.element)
    return [node]
  })
  if (!content.length) return null
  // A table beside the text stands alone here, at its side.
  const side = valueIn(properties, 'jc') || placedSide(child(properties, 'tblpPr'), rtl)
  const tableAlign = lookUp(SIDES_OF_TABLES, side)?.[rtl ? 1 : 0]
  const node = {
    type: 'table',
    ...withAttrs({
      fit: isFitted ? 'contents' : isFilling ? 'window' : undefined,
      tableAlign,
      tableIndent,
      dir: rtl ? 'rtl' : 'ltr',
      // Nothing where the editor's own distances hold.
      cellPad: JSON.stringify(padding) === JSON.stringify(OWN_PADDING) ? undefined : padding,
    }),
    content,
  }
  return withOwnLook(node, properties, reading.dialect)
}

const placesOf = (rows: readonly Row[]): FileCell[] =>
  rows.flatMap(({ cells }, row) =>
    cells.flatMap(({ element, column, span, merge, rows }) =>
      element && merge !== 'on' ? [{ element, row, column, rows, columns: span }] : [],
    ),
  )

/** A table that is moved to a side has none, and none here hangs out into the margin. */
function indentOf(properties: Element): number | undefined {
  const indent = child(properties, 'tblInd')
  const isLength = !['pct', 'auto', 'nil'].includes(attribute(indent, 'type'))
  const px = isLength ? Math.round(pixels(attribute(indent, 'w')) ?? 0) : 0
  const isFree = ['', 'left', 'start'].includes(valueIn(properties, 'jc')) && !child(properties, 'tblpPr')
  return isFree && px > LEAST_INDENT ? Math.min(px, MOST_INDENT) : undefined
}

/** On the paper, whichever way the table runs. */
function placedSide(place: Element, rtl: boolean): string {
  const side = attribute(place, 'tblpXSpec')
  return rtl && (side === 'left' || side === 'right') ? { left: 'right', right: 'left' }[side] : side
}

/** Word's sides follow the table: "left" is where its rows start. */
const SIDES_OF_TABLES: Record<string, readonly [ltr: string, rtl: string]> = {
  center: ['center', 'center'],
  right: ['right', 'left'],
  left: ['left', 'right'],
  end: ['right', 'left'],
  start: ['left', 'right'],
}

/** Only what is set. */
function withAttrs(attrs: Attrs): { attrs?: Attrs } {
  const set = Object.entries(attrs).filter(([, value]) => value !== undefined && value !== false)
  return set.length ? { attrs: Object.fromEntries(set) } : {}
}

/** px */
const gridWidths = (table: XmlElement): number[] =>
  childrenNamed(child(table, 'tblGrid'), 'gridCol').map(column =>
    Math.max(0, Math.round(pixels(attribute(column, 'w')) ?? 0)),
  )

/** In px, of a letter and of the distances beside it: there is no page to measure on. */
const [LETTER, BESIDE] = [8, 15]

const GAPS = ['br', 'cr', 'tab']
const wordsIn = (element: XmlElement) => (GAPS.includes(element.local) ? ' ' : textIn(element))

/** What the longest words of the columns need, of the width that these have. */
function leastWidths({ rows, widths }: Grid): number[] {
  const least = widths.map(() => 0)
  for (const { element, column, span } of rows.flatMap(({ cells }) => cells)) {
    if (!element || span > 1 || column >= widths.length) continue
    const texts = allNamed(element, 'p').map(line =>
      allNamed(line, 't', ...GAPS)
        .map(wordsIn)
        .join(''),
    )
    const longest = Math.max(...texts.flatMap(text => text.split(' ')).map(word => word.length), 0)
    least[column] = Math.max(least[column], Math.min(widths[column], longest * LETTER + BESIDE))
  }
  return least
}

function readRow(element: XmlElement): Row {
  const cells: Cell[] = []
  let column = 0
  const place = (cell: Partial<Cell>, wanted: number) => {
    const span = Math.max(1, Math.min(Math.round(wanted) || 1, MOST_COLUMNS - column))
    cells.push({ column, span, rows: 1, ...cell })
    column += span
  }
  const properties = child(element, 'trPr')
  const before = numberOf(valueIn(properties, 'gridBefore')) ?? 0
  const after = numberOf(valueIn(properties, 'gridAfter')) ?? 0
  if (before > 0) place({}, before)
  for (const cell of wrapped(element, 'tc')) {
    const tcPr = child(cell, 'tcPr')
    const merged = child(tcPr, 'vMerge')
    const merge = merged && (attribute(merged, 'val') === 'restart' ? 'start' : 'on')
    place({ element: cell, merge }, numberOf(valueIn(tcPr, 'gridSpan')) ?? 1)
  }
  if (after > 0 && cells.length) place({}, after)
  return { element, cells }
}

interface Grid {
  rows: Row[]
  widths: number[]
}

const ALL_SIDES = ['top', 'left', 'bottom', 'right']
const hasNoLines = ({ element }: Cell): boolean => {
  const lines = child(child(element, 'tcPr'), 'tcBorders')
  return ALL_SIDES.every(side => ['nil', 'none'].includes(valueIn(lines, side)))
}

/** Whether it has nothing but empty paragraphs. */
const isBare = (element: XmlElement): boolean =>
  elementsIn(element).every(
    one => ['tcPr', 'pPr', 'rPr'].includes(one.local) || (['p', 'r'].includes(one.local) && isBare(one)),
  )

/**
 * Rows from right to left leave the rest of their line open in files of this program, and LibreOffice puts cells there that
 * nobody sees. In a table without any lines they cannot be told from its own. It paints them as the table's style does the row.
 */
function withOpenEnd(rows: Row[]): Row[] {
  const end = Math.max(...rows.map(({ cells }) => (cells.at(-1)?.column ?? 0) + (cells.at(-1)?.span ?? 0)))
  const fillOf = (cell?: Cell) => shadeOf(child(child(cell?.element, 'tcPr'), 'shd'))
  const isUnseen = (cells: readonly Cell[]) => {
    const cell = cells.at(-1)!
    const { element, column, span, merge } = cell
    const fill = fillOf(cell)
    const isLast = column > 0 && column === end - 1 && span === 1 && !merge
    return (
      isLast && element && hasNoLines(cell) && isBare(element) && (!fill || fill === fillOf(cells.at(-2)))
    )
  }
  const hasOpenEnd = rows.every(({ cells }) => cells.length > 0 && isUnseen(cells))
  if (!hasOpenEnd || rows.every(({ cells }) => cells.every(hasNoLines))) return rows
  return rows.map(({ element, cells }) => ({
    element,
    cells: cells.with(-1, { ...cells.at(-1)!, element: undefined }),
  }))
}

/** Columns at the sides in which no row has a cell only move the table. */
function withoutOpenSides(rows: Row[], widths: number[]): Grid {
  const filled = rows.flatMap(({ cells }) => cells.filter(({ element }) => element))
  const first = Math.min(...filled.map(({ column }) => column))
  const end = Math.max(...filled.map(({ column, span }) => column + span))
  const cut = ({ element, cells }: Row): Row => ({
    element,
    cells: cells.flatMap(cell => {
      const column = Math.max(cell.column, first)
      const span = Math.min(cell.column + cell.span, end) - column
      return span > 0 ? [{ ...cell, column: column - first, span }] : []
    }),
  })
  return { rows: rows.map(cut), widths: widths.slice(first, end) }
}

/**
 * Where merged cells end a hair beside those of other rows, LibreOffice makes a column of the difference. Here that would be
 * one to see, and part what is merged.
 */
function withoutHairlines(grid: Grid): Grid {
  if (!sum(grid.widths)) return grid
  return grid.widths.reduceRight(({ rows, widths }: Grid, width, at) => {
    const isAlone = ({ element, column, span }: Cell) => element && column === at && span === 1
    if (width >= HAIRLINE || rows.some(({ cells }) => cells.some(isAlone))) return { rows, widths }
    const without = (cell: Cell): Cell => ({
      ...cell,
      column: cell.column - (cell.column > at ? 1 : 0),
      span: cell.span - (cell.column <= at && at < cell.column + cell.span ? 1 : 0),
    })
    return {
      rows: rows.map(row => ({ ...row, cells: row.cells.map(without).filter(({ span }) => span > 0) })),
      widths: widths.toSpliced(at, 1),
    }
  }, grid)
}

/** Counts the rows that each merged cell reaches over. A row that is covered whole has no cell, and does not count. */
function mergeDown(rows: readonly Row[]): void {
  let heads = new Map<number, Cell>() // of the row above, by their column
  for (const { cells } of rows) {
    const reached = new Map<number, Cell>()
    const isCovered = cells.every(({ merge, column }) => merge === 'on' && heads.has(column))
    for (const cell of cells) {
      const head = cell.merge === 'on' ? heads.get(cell.column) : undefined
      if (head && !isCovered) head.rows++
      // A cell that goes on from nothing is a cell of its own.
      if (cell.merge === 'on' && !head) cell.merge = 'start'
      if (cell.merge) reached.set(cell.column, head ?? cell)
    }
    heads = reached
  }
}

function rowAttrs({ element }: Row): Attrs {
  const properties = child(element, 'trPr')
  return {
    trackBlock: blockRevision(properties),
    repeatHeader: child(properties, 'tblHeader') !== undefined,
    noBreak: child(properties, 'cantSplit') !== undefined,
  }
}

interface Around {
  row: Row
  at: number // of the row
  widths: readonly number[]
  isFree: boolean // no column has a width of its own
  padding: CellPadding
  /** Of a cell that has other distances. */
  ownOf: (cell: Element) => CellPadding | undefined
  borders?: CellBorders
  rtl: boolean
  style?: TableStyle
  formulas: ReadonlyMap<XmlElement, FileFormula>
  /** The controls of cells to be written in where the form is closed. */
  open: ReadonlyMap<XmlElement, XmlElement>
}

function cellNode(
  cell: Cell,
  { row, at, widths, isFree, padding, ownOf, borders, rtl, style, formulas, open }: Around,
  reading: Reading,
): NodeJson {
  const { element, column, span, rows } = cell
  const covered = widths.slice(column, column + span)
  const height = child(child(row.element, 'trPr'), 'trHeight')
  const cellHeight = Math.round(pixels(attribute(height, 'val')) ?? 0)
  const properties = child(element, 'tcPr')
  const lines = child(properties, 'tcBorders')
  if (['tl2br', 'tr2bl'].some(name => isLine(child(lines, name)))) reading.limits.add('borderLines')
  const look = style?.cell({ row: at, rows, column, columns: span }, row.element)
  const ground = groundOf(element, look, rtl, borders)
  const fill = ground.backgroundColor
  const isMeasured = covered.length === span && !covered.includes(0)
  const cellPad = ownOf(element)
  const { l, r } = cellPad ?? padding
  const control = element && open.get(element)
  const place = {
    cell: look ?? null,
    formula: element && formulas.get(element),
    ...(fill && { isOnDark: isDark(fill) }),
    ...(control && { isOpen: true }),
    ...(isMeasured && { cellWidth: Math.max(0, sum(covered) - l - r) }),
  }
  const blocks = element ? readInner(element, reading, place) : []
  if (control) notePrompt(control, blocks)
  settleSpace(blocks, reading)
  const node: NodeJson = {
    type: 'tableCell',
    ...withAttrs({
      colspan: span > 1 ? span : undefined,
      rowspan: rows > 1 ? rows : undefined,
      colwidth: isMeasured && !isFree ? covered : undefined,
      backgroundColor: fill,
      verticalAlign: lookUp(VERTICAL, valueIn(properties, 'vAlign') || (look?.vAlign ?? '')),
      textDir: lookUp(DIRECTIONS, valueIn(properties, 'textDirection')),
      borders: element ? ground.borders : NO_BORDERS,
      cellPad,
      ...(cellHeight > 0 && {
        cellHeight,
        heightRule: attribute(height, 'hRule') === 'exact' ? 'exact' : 'atLeast',
      }),
    }),
    content: blocks.length ? blocks : [{ type: 'paragraph' }],
  }
  if (element) reading.place.sources?.holders.set(node, element)
  return node
}

/** The colour and the lines of a cell, as attributes. */
export function groundOf(cell: Element, look: CellStyle | undefined, rtl: boolean, usual?: CellBorders) {
  const properties = child(cell, 'tcPr')
  return {
    backgroundColor: (shadeOf(child(properties, 'shd')) ?? look?.fill) || undefined,
    borders: cellBorders(child(properties, 'tcBorders'), rtl, look, usual),
  }
}

/** In the editor what stands alone in its cell has no space around it, if it is not given any. */
function settleSpace(blocks: readonly NodeJson[], { normalBase, dialect }: Reading): void {
  const { line, spaces } = lineAlone(blocks) ?? {}
  if (!line || !spaces) return
  const attrs = { ...line.attrs }
  const usual = { spaceBefore: normalBase.before, spaceAfter: normalBase.after }
  // Other programs' items say that there is none below them, wherever their list stands.
  const isSaid = dialect.spacesByStyle && line !== blocks[0]
  for (const name of spaces) {
    const space = attrs[name] ?? (dialect.spacesByStyle ? Math.round(usual[name] ?? 0) : 0)
    if (space) attrs[name] = space
    else if (!isSaid) delete attrs[name]
  }
  if (Object.keys(attrs).length) line.attrs = attrs
  else delete line.attrs
}

/** What the editor gives cells that say nothing. */
export const OWN_PADDING = { t: 3, b: 3, l: 7, r: 7 }

/** Those of most cells as the table's, which the other cells have theirs beside. Programs write them on either. */
function paddingsOf(
  properties: Element,
  style: TableStyle | undefined,
  rows: readonly Row[],
): { padding: CellPadding; ownOf: (cell: Element) => CellPadding | undefined } {
  const own = child(properties, 'tblCellMar')
  const given = style?.all('tblCellMar') ?? [own]
  const usual = style || own ? [...given].reverse().reduce(withMargins, USUAL_PADDING) : OWN_PADDING
  const paddingOf = (cell: Element) => withMargins(usual, child(child(cell, 'tcPr'), 'tcMar'))
  const counts = new Map<string, number>()
  for (const { element, merge } of rows.flatMap(({ cells }) => cells)) {
    if (!element || merge === 'on') continue
    const key = JSON.stringify(paddingOf(element))
    counts.set(key, (counts.get(key) ?? 0) + 1)
  }
  const [[most] = [JSON.stringify(usual)]] = [...counts].sort(([, a], [, b]) => b - a)
  return {
    padding: JSON.parse(most),
    ownOf: cell => {
      if (!cell) return undefined
      const padding = paddingOf(cell)
      return JSON.stringify(padding) === most ? undefined : padding
    },
  }
}

/** Nothing for the plain grid that the editor draws by itself. */
function cellBorders(
  own: Element,
  rtl: boolean,
  look: CellStyle | undefined,
  usual: CellBorders | undefined,
): CellBorders | undefined {
  const set = bordersOf(own, rtl)
  if (!look) return set ?? usual
  const children = CELL_SIDES.flatMap(side => {
    const line = look.borders[side]
    return line ? [{ ...line, local: side, name: side }] : []
  })
  const given = bordersOf({ name: '', local: '', attributes: {}, children }, rtl)
  const borders: CellBorders = { ...NO_BORDERS, ...given, ...set }
  const isGrid = Object.values(borders).every(({ s, w, c }) => s === 'solid' && w === 0.5 && c === '#000000')
  return isGrid ? undefined : borders
}

const VERTICAL: Record<string, string> = { center: 'middle', bottom: 'bottom' }
const DIRECTIONS: Record<string, string> = { tbRl: 'down', tbRlV: 'down', btLr: 'up' }

const NO_BORDERS: CellBorders = {
  top: { s: 'none' },
  bottom: { s: 'none' },
  left: { s: 'none' },
  right: { s: 'none' },
}
const LINES = ['double', 'dashed', 'dotted']

/** In a table that runs from right to left Word's "left" is the side where a row starts. */
export function bordersOf(element: Element, rtl = false): CellBorders | undefined {
  const borders: CellBorders = {}
  const read = (side: keyof CellBorders, ...names: string[]) => {
    const line = names.map(name => child(element, name)).find(found => found)
    if (!line) return
    const style = attribute(line, 'val')
    borders[side] =
      style === 'nil' || style === 'none'
        ? { s: 'none' }
        : {
            s: LINES.includes(style) ? style : 'solid',
            w: (numberOf(attribute(line, 'sz')) ?? 4) / 8,
            c: colorOf(attribute(line, 'color')) ?? '#000000',
          }
  }
  read('top', 'top')
  read('bottom', 'bottom')
  read(rtl ? 'right' : 'left', 'left', 'start')
  read(rtl ? 'left' : 'right', 'right', 'end')
  return Object.keys(borders).length ? borders : undefined
}
