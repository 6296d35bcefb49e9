// Clean books: a workbook's plain record from a file or another device, with only what a workbook can hold.

import {
  among,
  byName,
  type Cleaner,
  type Cleaners,
  flag,
  index,
  inOrder,
  inRange,
  isRecord,
  listOf,
  matching,
  NEEDED,
  notEmpty,
  number,
  recordOf,
  recordWith,
  text,
  that,
  wholeList,
  yes,
} from '../../../../common/cleaning'
import { cleanSensitivity } from '../../lib/sensitivity'
import { cellStyle, color, isCellLink, picture, range, row } from '../model/checks'
import {
  cleanAdvancedFilter,
  cleanCustomViews,
  cleanFilter,
  cleanPage,
  cleanSheetViews,
} from '../model/cleanViews'
import { cleanMacros } from '../model/macros'
import { cleanEditRange, cleanProtection, cleanSecret } from '../model/protection'
import {
  type BookData,
  type BookProps,
  type BookSheetData,
  type BookTheme,
  type CellRecord,
  type ColProps,
  type CondLimit,
  type CondRule,
  type CustomCellStyle,
  type DataTableDef,
  type FileLines,
  type FileShape,
  type FileSheet,
  type FilterHiding,
  type LinkedRecord,
  MAX_COLS,
  MAX_ROWS,
  type MergeSpan,
  type NameDef,
  type RowProps,
  type SheetFields,
  type SparklineDef,
  type TableDef,
  type TextFileManner,
  type ValidationRule,
  type WorkbookDocProps,
} from '../model/records'
import { cleanThread } from '../model/threads'
import { cleanObject } from '../objects'
import { cleanPivot } from '../pivot'
import { cleanQueries } from '../queries'
import { cleanScripts } from '../scripts/store'
import { cleanScenarios } from '../whatIf'

// Cells

const linkedOf = inOrder<LinkedRecord>(
  {
    // Any text passes as the type. The cast speaks to the compiler only and checks nothing.
    type: value => text(value) as LinkedRecord['type'] | undefined,
    key: text,
    name: text,
    fields: byName(value => text(value) ?? number(value)),
    at: number,
  },
  { type: NEEDED, key: '', name: NEEDED, fields: NEEDED, at: 0 },
)
/** Without a key it is fetched again by its name. */
const linkedRecord: Cleaner<LinkedRecord> = value => {
  const record = linkedOf(value)
  // A missing key arrives here as the default empty text, not as undefined, so this has to be ||
  // and not ??. A record named 'X Inc.' without a key gets the key 'X Inc.'.
  return record && { ...record, key: record.key || record.name }
}

const cell = notEmpty(
  recordWith<CellRecord>({
    // With || in place of ?? a cell holding 0 would lose its value, as 0 would be passed over like
    // a missing one.
    v: value => text(value) ?? number(value) ?? flag(value),
    f: matching(/^=./s),
    whole: () => undefined, // what was deleted before it was saved does not come back
    s: notEmpty(cellStyle),
    link: that(value => typeof value === 'string' && isCellLink(value)),
    note: text,
    pic: picture,
    dt: linkedRecord,
  }),
)

// Sheets

/** An empty table where there is none. */
const table =
  <T>(isName: (name: string) => boolean, clean: (value: unknown, name: string) => T | undefined) =>
  (value: unknown): Record<string, T> =>
    byName((entry, name) => (isName(name) ? clean(entry, name) : undefined))(value) ?? {}

/**
 * One spelling for each index: '7' passes, '07', '-7' and '7.0' do not, so two names cannot mean
 * the same row or column. The end itself is outside.
 */
const isIndex = (end: number) => (name: string) => /^(?:0|[1-9]\d*)$/.test(name) && Number(name) < end

/**
 * Keys are row, then column, both from 0 and without leading zeros or blanks, so that each cell
 * has a single key: '0,5' passes, '00,5' does not.
 */
function isCellKey(name: string): boolean {
  const place = /^(0|[1-9]\d{0,6}),(0|[1-9]\d{0,4})$/.exec(name)
  // The pattern only bounds the number of digits; the size of the sheet is checked here.
  return !!place && Number(place[1]) < MAX_ROWS && Number(place[2]) < MAX_COLS
}

const level = index(9)

/**
 * A merge is stored under its top left cell and holds only the other corner. The four sides are
 * put together so that they can be checked as one range: '2,1' with bottom 4 and right 3 is tested
 * as rows 2 to 4 and columns 1 to 3.
 */
function cleanMerge(value: unknown, name: string): MergeSpan | undefined {
  // The name has passed isCellKey before this is called, so it splits into exactly two whole
  // numbers.
  const [top, left] = name.split(',').map(Number)
  const { bottom, right } = recordOf(value) ?? {}
  const merged = range({ top, left, bottom, right })
  return merged && { bottom: merged.bottom, right: merged.right }
}

/**
 * Only false is kept, so the field is either false or absent, and absent means the usual display.
 */
const no = that<false>(value => value === false)
/**
 * Zero frozen rows or columns is the same as none, so 0 is not kept either.
 */
const count = that<number>(value => Number.isInteger(value) && (value as number) > 0)
const size = inRange(1, 2000)

/**
 * Each entry is a pair of indexes; one with a single number or with three is refused.
 */
const lines = wholeList(that<readonly [number, number]>(value => wholeList(row)(value)?.length === 2))
const fileLines = recordWith<FileLines>({ gone: lines, added: lines }, { gone: NEEDED, added: NEEDED })
const fileSheet = recordWith<FileSheet>({ sheet: row, rows: fileLines, cols: fileLines }, { sheet: NEEDED })
/** All or nothing: where rows went is needed to write into the file again. */
const fromFile: Cleaner<FileSheet> = value => {
  // The stored parts are read again beside the cleaned ones, since the clean record alone cannot
  // tell a part that was never there from one that was dropped.
  const { rows, cols } = recordOf(value) ?? {}
  const sheet = fileSheet(value)
  // A part must be present in both or in neither. Stored rows without a readable 'gone' vanish in
  // cleaning, so the two sides differ and the whole record goes, even if its columns were sound.
  return !!rows === !!sheet?.rows && !!cols === !!sheet?.cols ? sheet : undefined
}

/** Macros find sheets and the workbook by such names; others would cost them all. */
export const CODE_NAME = /^\p{L}[\p{L}\p{M}\d_]{0,30}$/u

const words = recordWith<{ title?: string; text?: string }>({ title: text, text })
const alert = recordWith<NonNullable<ValidationRule['error']>>({
  // 'information' is accepted as another spelling of 'info' and stored as that; other styles must
  // be on the list.
  style: value => (value === 'information' ? 'info' : among('stop', 'warning', 'info')(value)),
  title: text,
  text,
  off: yes,
})

/** A rule of no known type keeps only its input message. */
const validation = recordWith<ValidationRule>(
  {
    range,
    type: among('any', 'whole', 'decimal', 'list', 'date', 'time', 'length', 'custom'),
    op: among('between', 'notBetween', 'eq', 'ne', 'gt', 'lt', 'ge', 'le'),
    a: text,
    b: text,
    counts: yes,
    blank: flag,
    dropdown: flag,
    input: notEmpty(words),
    error: alert,
  },
  { range: NEEDED, type: 'any' },
)

const condRule = recordWith<CondRule>(
  {
    id: text,
    range,
    // Any text passes as the kind, unlike the type of a validation rule, which must be on a list.
    // Code that reads a rule can meet a kind it does not know.
    kind: value => text(value) as CondRule['kind'] | undefined,
    op: text,
    a: text,
    b: text,
    style: cellStyle,
    stop: flag,
    n: number,
    percent: flag,
    bottom: flag,
    colors: wholeList(color),
    icons: text,
    reverse: flag,
    set: text,
    limits: wholeList(
      recordWith<CondLimit>(
        { type: among('min', 'max', 'num', 'percent', 'percentile', 'formula'), value: text, above: yes },
        { type: NEEDED },
      ),
    ),
    bare: yes,
  },
  { id: NEEDED, range: NEEDED, kind: NEEDED },
)

const dataTableOf = recordWith<DataTableDef>({ range, rowInput: text, colInput: text }, { range: NEEDED })
const dataTable: Cleaner<DataTableDef> = value => {
  const table = dataTableOf(value)
  // One input cell is enough, by row or by column; with neither, the table is dropped, as there is
  // nothing to put its values into.
  return table && (table.rowInput ?? table.colInput) !== undefined ? table : undefined
}

/**
 * Without a name or a range there is no table. What else it must have falls back to a plain look:
 * no style, header, totals or bands.
 */
const namedTable = inOrder<TableDef>(
  {
    name: text,
    range,
    style: text,
    header: flag,
    totals: flag,
    banded: flag,
    firstCol: flag,
    fileStyle: text,
  },
  { name: NEEDED, range: NEEDED, style: '', header: false, totals: false, banded: false },
)

/**
 * A sparkline of unknown type is drawn as columns, but one without a range is dropped. The range
 * is only checked to be a text here.
 */
const sparkline = inOrder<SparklineDef>(
  { type: among('line', 'column', 'winloss'), range: text, color },
  { type: 'column', range: NEEDED },
)

/** In their order, so that no file can name the same million rows again and again. */
const rowRuns: Cleaner<number[]> = value => {
  const rows = wholeList(row)(value)
  // Each row must be no smaller than the one before it; equal neighbours pass, and the first has
  // nothing to compare with. [3, 5, 9] is kept, while [3, 9, 5] is refused whole, and with it the
  // hiding record that needs the list.
  return rows?.every((r, i) => !i || r >= rows[i - 1]) ? rows : undefined
}

/**
 * Apart from the name, these have no default in sheetOf, so a field that cannot be read is simply
 * absent from the sheet.
 */
const FIELDS: Cleaners<SheetFields> = {
  name: text,
  color,
  hidden: yes,
  rtl: yes,
  freezeRows: count,
  freezeCols: count,
  gridlines: no,
  headings: no,
  zoom: inRange(0.1, 4),
  filter: cleanFilter,
  page: cleanPage,
  background: picture,
  validations: notEmpty(listOf(validation)),
  cond: notEmpty(listOf(condRule)),
  advFilter: cleanAdvancedFilter,
  hiding: recordWith<FilterHiding>(
    { by: text, top: row, rows: rowRuns },
    { by: NEEDED, top: NEEDED, rows: NEEDED },
  ),
  dataTables: notEmpty(listOf(dataTable)),
  // The shape is tested first, here and in the like fields below, so that these cleaners are only
  // called with a list or a record, and a value of another shape leaves the field out.
  scenarios: value => (Array.isArray(value) ? cleanScenarios(value) : undefined),
  protect: value => (isRecord(value) ? cleanProtection(value) : undefined),
  editRanges: notEmpty(listOf(cleanEditRange)),
  inkHidden: yes,
  sheetViews: value => (Array.isArray(value) ? cleanSheetViews(value) : undefined),
  typeIcons: no,
  style: cellStyle,
  codeName: matching(CODE_NAME),
  fileShapes: notEmpty(
    listOf(
      recordWith<FileShape>(
        { range, part: text, index: row, above: row },
        { range: NEEDED, part: NEEDED, index: NEEDED, above: NEEDED },
      ),
    ),
  ),
  colW: size,
  rowH: size,
  fromFile,
}

/**
 * Objects, tables and pivots go by free ids, so no name is refused, unlike the keys of cells, rows
 * and columns.
 */
const always = () => true

/**
 * Cells, rows, columns and merges are there even when empty, so readers need no test for them. The
 * tables under notEmpty are left out when nothing remains in them.
 */
const sheetOf = recordWith<BookSheetData>(
  {
    ...FIELDS,
    cells: table(isCellKey, cell),
    rows: table(
      isIndex(MAX_ROWS),
      recordWith<RowProps>({ h: number, auto: yes, hidden: yes, lvl: level, s: cellStyle }),
    ),
    cols: table(
      isIndex(MAX_COLS),
      recordWith<ColProps>({ w: number, auto: yes, hidden: yes, lvl: level, s: cellStyle }),
    ),
    merges: table(isCellKey, cleanMerge),
    objects: notEmpty(table(always, cleanObject)),
    tables: notEmpty(table(always, namedTable)),
    sparks: notEmpty(table(isCellKey, sparkline)),
    comments: notEmpty(table(isCellKey, cleanThread)),
    pivots: notEmpty(table(always, cleanPivot)),
  },
  { name: '', cells: {}, rows: {}, cols: {}, merges: {} },
)

/**
 * Something that is no record becomes an empty sheet instead of being dropped, so the sheets after
 * it keep their positions. No field of a sheet is marked as needed, which is why the result can be
 * asserted.
 */
const cleanSheet = (value: unknown): BookSheetData => sheetOf(recordOf(value) ?? {})!

// The workbook

const propsOf = recordWith<BookProps>({
  cellStyles: listOf(
    recordWith<CustomCellStyle>({ name: text, style: cellStyle }, { name: NEEDED, style: NEEDED }),
  ),
  names: byName(recordWith<NameDef>({ ref: text, scope: text, comment: text }, { ref: NEEDED })),
  theme: recordWith<Partial<BookTheme>>({ colors: text, fonts: text, effect: text }),
  calc: among('manual'),
  dateOrder: among('en-US', 'en-GB'),
  textFile: recordWith<TextFileManner>(
    {
      separator: among(',', ';', '\t', '|'),
      isSeparatorNamed: yes,
      decimal: among('.', ','),
      order: among('en-US', 'en-GB'),
      hasDottedDates: yes,
      secondsDecimal: among('.', ','),
    },
    { separator: NEEDED, decimal: NEEDED },
  ),
  queries: value => (isRecord(value) ? cleanQueries(value) : undefined),
  protectBook: value => (isRecord(value) ? cleanSecret(value) : undefined),
  customViews: value => (Array.isArray(value) ? cleanCustomViews(value) : undefined),
  // Leaving out a value of the wrong shape matters beyond this file: damagedParts compares the
  // stored book with the clean one, and names macros, scripts and views that held something and
  // are now gone.
  macros: value => (isRecord(value) ? cleanMacros(value) : undefined),
  scripts: value => (isRecord(value) ? cleanScripts(value) : undefined),
  docProps: recordWith<WorkbookDocProps>({
    title: text,
    subject: text,
    tags: text,
    category: text,
    comments: text,
    company: text,
    manager: text,
    status: text,
    author: text,
    lastBy: text,
    lastPrinted: number,
  }),
  links: listOf(cleanSheet),
  front: text,
  sensitivity: cleanSensitivity,
})

/** Nothing for a value that is no workbook at all. */
export const cleanBook = (value: unknown): BookData | null => {
  // The empty record lets null, a number or a text be taken apart without throwing; its sheets are
  // then undefined, and the answer is null.
  const { sheets, props } = recordOf(value) ?? {}
  const sound = propsOf(props)
  // Only a missing list of sheets refuses the workbook; an empty list passes. Properties that
  // cannot be read add no props key at all, so they never cost the sheets.
  return Array.isArray(sheets) ? { sheets: sheets.map(cleanSheet), ...(sound && { props: sound }) } : null
}
