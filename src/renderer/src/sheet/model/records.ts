// Records: everything a workbook stores, as plain values that can be written as JSON.
// Rows and columns are counted from 0, sizes are pixels at 100 % zoom, times are milliseconds since the epoch.

import type { ChartSettings } from '../../drawing/charts'
import type { WholeFormula } from './together/carried'

export const MAX_ROWS = 1_048_576
export const MAX_COLS = 16_384
/** Characters of a cell's text, in files of other programs too. */
export const LONGEST_TEXT = 32_767
export const DEFAULT_ROW_HEIGHT = 22
export const DEFAULT_COL_WIDTH = 72

/** Row and column joined by a comma: "0,0" is A1. */
export type CellKey = string

/** A colour as # and six hexadecimal digits. */
export type Color = string

/** Bounds are inclusive; whole columns run over every row, whole rows over every column. */
export interface CellRange {
  top: number
  left: number
  bottom: number
  right: number
}

export interface CellPosition {
  r: number
  c: number
}

// Cells

export interface BorderLine {
  /** One of the names of `BORDER_LINES`, such as "thin". */
  style: string
  color?: Color
}

export interface CellStyle {
  /** Number format code; absent means General. */
  fmt?: string
  font?: string
  /** Points; absent means 11. */
  size?: number
  b?: boolean
  i?: boolean
  u?: boolean
  /** The underline's kind when it is not a single line. */
  ul?: 'double' | 'singleAccounting' | 'doubleAccounting'
  strike?: boolean
  script?: 'super' | 'sub'
  color?: Color
  fill?: Color
  pat?: { type: string; color?: Color }
  grad?: { from: Color; to: Color; angle: number }
  ha?: 'left' | 'center' | 'right' | 'fill' | 'justify' | 'centerContinuous' | 'distributed'
  va?: 'top' | 'middle' | 'bottom' | 'justify' | 'distributed'
  indent?: number
  /** Distributed text also spreads its last line. */
  jd?: boolean
  wrap?: boolean
  shrink?: boolean
  dir?: 'ltr' | 'rtl'
  /** Degrees, counter-clockwise, -90 to 90; 255 stacks the letters. */
  rot?: number
  /** Stays editable while the sheet is protected. */
  unlocked?: boolean
  /** The formula is hidden while the sheet is protected. */
  hiddenF?: boolean
  /** Shows its TRUE or FALSE as a check box. */
  check?: boolean
  bt?: BorderLine
  bb?: BorderLine
  /** `bl` is the edge toward the previous column, `br` the one toward the next. */
  bl?: BorderLine
  br?: BorderLine
  bd?: BorderLine
  bu?: BorderLine
}

/** Linked data of a cell: a stock or a pair of currencies. */
export interface LinkedRecord {
  type: 'stock' | 'currency'
  /** What the record is fetched again by. */
  key: string
  name: string
  fields: Record<string, number | string>
  at: number
}

export interface CellRecord {
  v?: number | string | boolean
  /** Begins with "="; wins over `v`, and its result is never stored. */
  f?: string
  /** Where rows or columns that it names are deleted: the formula as it reads with them. */
  whole?: WholeFormula
  s?: CellStyle
  link?: string
  note?: string
  /** A picture in the cell, as a data URL. */
  pic?: string
  dt?: LinkedRecord
}

// What formulas give. The one value of each error kind stands in calc/values.

export interface CellError {
  /** Its text, such as "#DIV/0!". */
  readonly message: string
}
export type CellValue = number | string | boolean | null | CellError

// Rows, columns and merged areas

export interface RowProps {
  h?: number
  /** The height came from the texts in the row, and still follows them. */
  auto?: true
  hidden?: true
  /** Outline level. */
  lvl?: number
  /** The format of its cells that are not stored, and so of what is typed there. */
  s?: CellStyle
}

export interface ColProps {
  w?: number
  /** The width came from what was typed, and may still grow. */
  auto?: true
  hidden?: true
  lvl?: number
  /** As a row's; the row's comes first. */
  s?: CellStyle
}

/** Stored under the key of the merged area's top-left cell. */
export interface MergeSpan {
  bottom: number
  right: number
}

// What lies on a sheet beside its cells

export interface TableDef {
  name: string
  /** Title row, data rows and, when on, the totals row. */
  range: CellRange
  style: string
  header: boolean
  totals: boolean
  banded: boolean
  firstCol?: boolean
  /** The style's name in the file that it came from: it holds as long as `style` is the nearest one here. */
  fileStyle?: string
}

export interface SparklineDef {
  type: 'line' | 'column' | 'winloss'
  /** A1 text, with or without a sheet name. */
  range: string
  color?: Color
}

export interface SheetComment {
  author: string
  text: string
  at: number
}

export interface SheetCommentThread {
  id: string
  /** Oldest first. */
  items: SheetComment[]
  resolved: boolean
  /** It came with messages that could not be read. */
  damaged?: true
}

/** What the rows and columns of a chart's range are. References to cells of it, "" where there are none. */
export interface ChartParts {
  /** The rows at its top that name columns. */
  headings: string
  /** The columns that name rows, or hold their x. */
  labels: string
  /** Whole rows and columns that are not drawn, such as totals and notes. */
  leftOut: string
  /** `labels` again, where they are measured numbers: kinds without names draw these, too. */
  measured?: string
  /** Of `leftOut`, the days on which the rows of a plan begin: kinds that can begin their bars there draw these, too. */
  starts?: string
}

/** A series with cells of its own. References, or defined names. */
export interface ChartSeriesDef {
  values: string
  name?: string
  /** A name that stands in no cell. */
  text?: string
  /** Or x. */
  categories?: string
  /** Of bubbles. */
  sizes?: string
}

/** A chart keeps no numbers: its cells are read afresh whenever it is drawn. */
export interface ChartDef extends ChartSettings {
  /** Several areas are parted by commas. */
  range: string
  /** Decided when the chart was made. Without it, headings and labels are guessed at each drawing. */
  parts?: ChartParts
  /** In place of the range, for a chart of a file whose series form no block. */
  series?: ChartSeriesDef[]
  /** Rows and columns that are hidden are left out. */
  visibleOnly?: boolean
  byRow?: boolean
  /** Of a file: who says the title, and what it was then. A title that is typed here takes its place. */
  titleCell?: { cells: string; text: string }
}

/** The cell of the top-left corner, and the offset from that cell's start and top edge. */
export interface ObjectAnchor {
  r: number
  c: number
  dx: number
  dy: number
}

export interface SheetObject {
  kind: 'picture' | 'drawing' | 'chart' | 'map' | 'slicer' | 'timeline' | 'ink'
  anchor: ObjectAnchor
  w: number
  h: number
  z?: number
  group?: string
  name?: string
  alt?: string
  hidden?: true
  rot?: number
  flipH?: true
  flipV?: true
  /** Pictures: a data URL. */
  src?: string
  /** Drawings and ink: their record, as the drawing and ink rooms know it. */
  spec?: object
  chart?: ChartDef
  /** Slicers and timelines: a table of the same sheet and the sheet column that they filter. */
  filter?: { table: string; col: number; title?: string }
}

export interface PivotValueField {
  /** Column within the source; -1 for a calculated field. */
  col: number
  fn: string
  calc?: string
  show?: string
  fmt?: string
}

export interface PivotGroup {
  by: 'month' | 'quarter' | 'year' | 'day' | 'range'
  start?: number
  step?: number
  end?: number
}

export interface PivotCalcField {
  name: string
  formula: string
}

/** Field numbers are columns counted within `source`. */
export interface PivotDef {
  source: string
  name: string
  rows: number[]
  cols: number[]
  values: PivotValueField[]
  filters?: Record<string, string[]>
  groups?: Record<string, PivotGroup>
  calcFields?: PivotCalcField[]
  /** By the labels, or by the value field `by`: its totals, or its column with the title `under`. */
  sort?: { desc: boolean; by?: number; under?: string }
  layout?: 'tabular' | 'compact'
  subtotals?: boolean
  rowGrand?: boolean
  colGrand?: boolean
  look?: string
  /** Of the words that it writes; without it they follow the window. */
  lang?: 'ar' | 'en'
  at: CellPosition
  /** What the last refresh wrote. */
  out?: CellRange
  /** The output still shows a field whose column has since been deleted from the source. */
  stale?: true
}

// Plain fields of a sheet

export interface FilterCondition {
  op:
    | 'eq'
    | 'ne'
    | 'begins'
    | 'notBegins'
    | 'ends'
    | 'notEnds'
    | 'contains'
    | 'notContains'
    | 'gt'
    | 'ge'
    | 'lt'
    | 'le'
  v: string
}

export type FilterRule =
  | { kind: 'custom'; a: FilterCondition; b?: FilterCondition; join?: 'and' | 'or' }
  | { kind: 'color'; color: Color | null; font?: boolean }
  | { kind: 'average'; below?: boolean }
  | { kind: 'top'; n: number; percent?: boolean; bottom?: boolean }

/** `criteria` and `rules` go by the sheet's column number as text; a column never has both. */
export interface SheetFilter {
  range: CellRange
  criteria: Record<string, string[]>
  rules?: Record<string, FilterRule>
}

/** What the filters of a sheet hide. */
export interface FilterHiding {
  /** The conditions that decided so. With others it does not count. */
  by: string
  /** The row of the titles, from which the others are found where the list was moved. */
  top: number
  /** The first and the last row of each run, one after the other. */
  rows: number[]
}

export interface AdvancedFilter {
  range: CellRange
  /** The criteria range as reference text; empty for none. */
  criteria: string
  unique?: boolean
}

export interface HeaderFooterParts {
  l?: string
  c?: string
  r?: string
}

export interface HeaderFooterSet {
  header?: HeaderFooterParts
  footer?: HeaderFooterParts
  firstHeader?: HeaderFooterParts
  firstFooter?: HeaderFooterParts
  evenHeader?: HeaderFooterParts
  evenFooter?: HeaderFooterParts
  diffFirst?: boolean
  diffOddEven?: boolean
  scaleWithDoc?: boolean
  alignMargins?: boolean
}

export interface SheetPageSetup {
  orientation?: 'portrait' | 'landscape'
  size?: string
  /** Percent, 10 to 400; not used while a fit limit is set. */
  scale?: number
  fitW?: number
  fitH?: number
  /** Older form of `fitW` 1. */
  fitWidth?: boolean
  firstPage?: number
  margins?: 'normal' | 'narrow' | 'wide' | 'custom'
  /** Centimetres. */
  custom?: { top: number; bottom: number; left: number; right: number }
  /** Centimetres from the paper's edge. */
  hfMargin?: { header: number; footer: number }
  centerH?: boolean
  centerV?: boolean
  hf?: HeaderFooterSet
  /** Older plain texts, read as centre parts. */
  header?: string
  footer?: string
  area?: CellRange
  /** First and last row or column printed on every page. */
  titleRows?: [number, number]
  titleCols?: [number, number]
  gridlines?: boolean
  blackWhite?: boolean
  draft?: boolean
  headings?: boolean
  errors?: 'blank' | 'dash' | 'na'
  chartsBW?: boolean
  /** Rows and columns before which a page break was set by hand: ascending, never 0. */
  rowBreaks?: number[]
  colBreaks?: number[]
}

export interface ValidationRule {
  range: CellRange
  type: 'any' | 'whole' | 'decimal' | 'list' | 'date' | 'time' | 'length' | 'custom'
  op?: 'between' | 'notBetween' | 'eq' | 'ne' | 'gt' | 'lt' | 'ge' | 'le'
  a?: string
  b?: string
  /** Of a received list: its source without $ counts from the cell, as other rules do. Else it is the same cells everywhere. */
  counts?: true
  blank?: boolean
  dropdown?: boolean
  input?: { title?: string; text?: string }
  /** `off`: it says nothing, and takes the entry. */
  error?: { style?: 'stop' | 'warning' | 'info'; title?: string; text?: string; off?: true }
}

export type CondKind =
  | 'cell'
  | 'text'
  | 'date'
  | 'duplicate'
  | 'unique'
  | 'top'
  | 'average'
  | 'blank'
  | 'noBlank'
  | 'error'
  | 'noError'
  | 'formula'
  | 'bars'
  | 'scale'
  | 'icons'

/** Where a bar ends, or an icon or a colour begins. A value is a number or, after "=", a formula. */
export interface CondLimit {
  type: 'min' | 'max' | 'num' | 'percent' | 'percentile' | 'formula'
  value?: string
  /** Icons: what equals the limit still has the icon below. */
  above?: true
}

/** One conditional format; a sheet keeps them newest first. Formulas count from the range's top-left cell. */
export interface CondRule {
  id: string
  range: CellRange
  /** One rule over several areas is one for each of them: what compares cells compares those of the whole set. */
  set?: string
  kind: CondKind
  op?: string
  a?: string
  b?: string
  style?: CellStyle
  stop?: boolean
  n?: number
  percent?: boolean
  bottom?: boolean
  colors?: Color[]
  icons?: string
  reverse?: boolean
  /** Of bars, scales and icons, from the lowest; absent for those that new rules have. */
  limits?: CondLimit[]
  /** Bars and icons stand alone, without the number. */
  bare?: true
}

/** Input cells are A1 names without "$"; at least one is given. */
export interface DataTableDef {
  range: CellRange
  rowInput?: string
  colInput?: string
}

export interface SheetScenario {
  name: string
  /** Changing cells as references separated by ",", "،" or ";". */
  cells: string
  values: string[]
  comment?: string
}

/** Digests and salts are Base64, and empty when there is no password. */
export interface SheetProtection {
  hash: string
  salt: string
  allow: string[]
}

export interface EditRange {
  title: string
  range: CellRange
  hash?: string
  salt?: string
}

/** What a view keeps of a sheet; what it does not keep is absent. */
export interface ViewLook {
  zoom?: number
  freezeRows?: number
  freezeCols?: number
  hiddenRows?: number[]
  hiddenCols?: number[]
  filter?: SheetFilter | null
  advFilter?: AdvancedFilter | null
  page?: SheetPageSetup
}

export interface SheetViewDef extends Pick<ViewLook, 'hiddenRows' | 'hiddenCols' | 'filter' | 'advFilter'> {
  name: string
}

/** A shape that goes back into an XLSX as it came, to the cells that it lies on by then. */
export interface FileShape {
  range: CellRange
  /** Among the carried parts: its drawing, and its place in that. */
  part: string
  index: number
  /** How many objects of the sheet lay below it. */
  above: number
}

/** Rows or columns that came or went since the file was opened: the first line and how many, in their order. */
export interface FileLines {
  /** By their places in the file. */
  gone: readonly (readonly [start: number, count: number])[]
  /** By their places now. */
  added: readonly (readonly [start: number, count: number])[]
}

export interface FileSheet {
  /** Its place among the sheets that were read. */
  sheet: number
  rows?: FileLines
  cols?: FileLines
}

export interface SheetFields {
  name: string
  color?: Color
  hidden?: boolean
  rtl?: boolean
  freezeRows?: number
  freezeCols?: number
  gridlines?: boolean
  headings?: boolean
  /** The zoom factor that its file gives it. On screen it is the window's own. */
  zoom?: number
  filter?: SheetFilter
  page?: SheetPageSetup
  background?: string
  validations?: ValidationRule[]
  cond?: CondRule[]
  advFilter?: AdvancedFilter
  hiding?: FilterHiding
  dataTables?: DataTableDef[]
  scenarios?: SheetScenario[]
  protect?: SheetProtection
  editRanges?: EditRange[]
  inkHidden?: boolean
  sheetViews?: SheetViewDef[]
  typeIcons?: boolean
  /** The format of the cells that neither are stored nor have one from their row or column. */
  style?: CellStyle
  /** What the macros of an opened workbook call the sheet. A copy has none. */
  codeName?: string
  /** Shapes of an opened file, which are not drawn here. */
  fileShapes?: FileShape[]
  /** How large its file makes columns and rows without a size of their own. */
  colW?: number
  rowH?: number
  /** Which sheet of the opened file it is. A copy is none. */
  fromFile?: FileSheet
}

export const SHEET_FIELDS = [
  'name',
  'color',
  'hidden',
  'rtl',
  'freezeRows',
  'freezeCols',
  'gridlines',
  'headings',
  'zoom',
  'filter',
  'page',
  'background',
  'validations',
  'cond',
  'advFilter',
  'hiding',
  'dataTables',
  'scenarios',
  'protect',
  'editRanges',
  'inkHidden',
  'sheetViews',
  'typeIcons',
  'style',
  'codeName',
  'fileShapes',
  'colW',
  'rowH',
  'fromFile',
] as const satisfies readonly (keyof SheetFields)[]

/** The maps that a stored sheet may lack, with what they hold. */
export interface ExtraMaps {
  objects: SheetObject
  tables: TableDef
  sparks: SparklineDef
  comments: SheetCommentThread
  pivots: PivotDef
}
export type ExtraName = keyof ExtraMaps

export const EXTRA = [
  'objects',
  'tables',
  'sparks',
  'comments',
  'pivots',
] as const satisfies readonly ExtraName[]

// Properties of the workbook: never undone

export interface CustomCellStyle {
  name: string
  style: CellStyle
}

export interface NameDef {
  /** Formula text, with or without its leading "=". */
  ref: string
  /** The sheet that the name belongs to; absent for a name of the whole workbook. */
  scope?: string
  comment?: string
}

/** Ids of a colour scheme, a font scheme and an effect. */
export interface BookTheme {
  /** A scheme's id, or the six accents of an opened file that has another one. */
  colors: string
  fonts: string
  effect: string
}

export interface QuerySteps {
  filters?: { col: number; op: 'eq' | 'ne' | 'contains' | 'gt' | 'lt' | 'notempty'; value: string }[]
  sort?: { col: number; desc?: boolean }
  dedupe?: boolean
  cols?: number[]
}

export interface QueryDef {
  name: string
  kind: 'range' | 'web' | 'csv' | 'json' | 'xlsx' | 'picture'
  source: { range?: string; url?: string; table?: number; path?: string; sheet?: string }
  header: boolean
  /** Rows above the headings are left out. Older queries keep them, and what refers to their cells. */
  skipsTitles?: boolean
  steps: QuerySteps
  /** What the source called its columns when the steps were chosen. Without it, these go by the columns' numbers. */
  headings?: string[]
  target: {
    sheetId: string
    r: number
    c: number
    rows?: number
    cols?: number
    /** Where each of the query's columns stands, counted from `c`; -1 for one that was deleted. */
    columns?: number[]
    /** What the source called each of them. */
    titles?: string[]
    /** A sum of what the last load wrote in each of them. */
    contents?: number[]
    /** And of each record, where it wrote few enough: by these they are found again among those that the user added. */
    records?: number[]
  }
  rows?: string[][]
  at?: number
  refreshOnOpen?: boolean
}

export interface WorkbookProtection {
  hash: string
  salt: string
}

export interface CustomView extends ViewLook {
  name: string
  sheetId: string
  active: CellPosition
}

export type SheetMacroStep =
  | { kind: 'select'; top: number; left: number; bottom: number; right: number }
  | { kind: 'enter'; text: string; all?: true }
  | { kind: 'style'; change: Partial<CellStyle> }
  | { kind: 'clear'; what: 'all' | 'contents' | 'formats' }
  | { kind: 'insert'; what: 'rows' | 'cols' | 'cellsDown' | 'cellsRight' }
  | { kind: 'remove'; what: 'rows' | 'cols' | 'cellsUp' | 'cellsLeft' }

export interface SheetMacro {
  name: string
  steps: SheetMacroStep[]
  relative: boolean
  key?: string
  description?: string
  /** It came with steps that could not be read. The rest would act on the wrong cells, so it is not run. */
  damaged?: true
}

export interface SavedScript {
  name: string
  code: string
  at: number
}

export interface WorkbookDocProps {
  title?: string
  subject?: string
  tags?: string
  category?: string
  comments?: string
  company?: string
  manager?: string
  status?: string
  author?: string
  lastBy?: string
  lastPrinted?: number
}

export interface TextFileManner {
  separator: ',' | ';' | '\t' | '|'
  /** In a first line such as "sep=;". */
  isSeparatorNamed?: boolean
  decimal: '.' | ','
  /** Of day and month in its dates. */
  order?: 'en-US' | 'en-GB'
  hasDottedDates?: boolean
  /** Before parts of a second, where that is another sign than in its numbers: those of a log are 05,125 beside 13.6. */
  secondsDecimal?: '.' | ','
}

export interface BookProps {
  cellStyles?: CustomCellStyle[]
  names?: Record<string, NameDef>
  theme?: Partial<BookTheme>
  calc?: 'manual'
  /** Of day and month in the texts of formulas, criteria and rules; `storedOrder.ts` reads it. */
  dateOrder?: 'en-US' | 'en-GB'
  /** Of the text file that the workbook came from: another one is written in the same manner. */
  textFile?: TextFileManner
  queries?: Record<string, QueryDef>
  protectBook?: WorkbookProtection
  customViews?: CustomView[]
  macros?: Record<string, SheetMacro>
  scripts?: Record<string, SavedScript>
  docProps?: WorkbookDocProps
  /** What the file holds of other workbooks: sheets named "[1]Rates", with values alone. */
  links?: BookSheetData[]
  /** The id of the sheet that a window shows first: the one that was shown when the file was saved. */
  front?: string
  /** The sensitivity label; its readers clean it with `cleanSensitivity`. */
  sensitivity?: unknown
}

export const BOOK_PROPS = [
  'cellStyles',
  'names',
  'theme',
  'calc',
  'dateOrder',
  'textFile',
  'queries',
  'protectBook',
  'customViews',
  'macros',
  'scripts',
  'docProps',
  'links',
  'front',
  'sensitivity',
] as const satisfies readonly (keyof BookProps)[]

// A whole workbook as one plain value

export interface BookSheetData extends Partial<SheetFields> {
  cells?: Record<CellKey, CellRecord>
  rows?: Record<string, RowProps>
  cols?: Record<string, ColProps>
  merges?: Record<CellKey, MergeSpan>
  objects?: Record<string, SheetObject>
  tables?: Record<string, TableDef>
  sparks?: Record<CellKey, SparklineDef>
  comments?: Record<CellKey, SheetCommentThread>
  pivots?: Record<string, PivotDef>
}

/** Where `props` name a sheet, "#" and the sheet's position stand in place of its id. */
export interface BookData {
  sheets: BookSheetData[]
  props?: BookProps
}
