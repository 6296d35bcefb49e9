// Clean books: a workbook's plain record from a file or another device, with only what a workbook can hold.

import { isRecord } from '../../../../common/cleaning'
import { cleanSensitivity } from '../../lib/sensitivity'
import {
  cleanFields,
  hasRange,
  isBoolean,
  isCellLink,
  isColor,
  isNumber,
  isRange,
  isText,
  isWithin,
  listOf,
  oneOf,
  type Plain,
  STYLE,
  type Test,
} from '../model/checks'
import { cleanAdvancedFilter, cleanCustomViews, cleanSheetViews } from '../model/cleanViews'
import { cleanMacros } from '../model/macros'
import { cleanEditRange, cleanProtection, cleanSecret } from '../model/protection'
import {
  BOOK_PROPS,
  type BookData,
  type BookProps,
  type BookSheetData,
  type CellRecord,
  type CondRule,
  EXTRA,
  MAX_COLS,
  MAX_ROWS,
  SHEET_FIELDS,
  type ValidationRule,
} from '../model/records'
import { cleanThread } from '../model/threads'
import { cleanObject } from '../objects'
import { cleanPivot } from '../pivot'
import { cleanQueries } from '../queries'
import { cleanScripts } from '../scripts/store'
import { cleanScenarios } from '../whatIf'

// Cells

const isValue: Test = value => isText(value) || isNumber(value) || isBoolean(value)

const CELL: Readonly<Record<keyof CellRecord, Test>> = {
  v: isValue,
  f: value => typeof value === 'string' && value.length > 1 && value.startsWith('='),
  s: isRecord,
  link: value => typeof value === 'string' && isCellLink(value),
  note: isText,
  pic: value => typeof value === 'string' && /^data:image\//i.test(value),
  dt: value => isRecord(value) && isText(value.type) && isText(value.name) && isRecord(value.fields),
}

/** Null when nothing is left. */
function cleanCell(value: unknown): CellRecord | null {
  if (!isRecord(value)) return null
  const cell = cleanFields(value, CELL) as CellRecord
  if (cell.s) {
    cell.s = cleanFields(cell.s as Plain, STYLE)
    if (!Object.keys(cell.s).length) delete cell.s
  }
  return Object.keys(cell).length ? cell : null
}

// Sheets

/** The entries of a map whose keys and values are sound. */
function cleanMap<T>(
  value: unknown,
  isKey: (key: string) => boolean,
  clean: (value: unknown, key: string) => T | null,
) {
  const kept: Record<string, T> = {}
  if (!isRecord(value)) return kept
  for (const key of Object.keys(value)) {
    if (key === '__proto__' || !isKey(key)) continue
    const entry = clean(value[key], key)
    if (entry !== null) kept[key] = entry
  }
  return kept
}

const isIndex = (end: number) => (key: string) => /^(?:0|[1-9]\d*)$/.test(key) && Number(key) < end

function isCellKey(key: string): boolean {
  const place = /^(0|[1-9]\d{0,6}),(0|[1-9]\d{0,4})$/.exec(key)
  return !!place && Number(place[1]) < MAX_ROWS && Number(place[2]) < MAX_COLS
}

const LINE = {
  h: isNumber,
  w: isNumber,
  hidden: (value: unknown) => value === true,
  lvl: (value: unknown) => isWithin(value, 9),
  auto: (value: unknown) => value === true,
  s: isRecord,
}
const cleanLine = (value: unknown) => (isRecord(value) ? cleanFields(value, LINE) : null)

function cleanMerge(value: unknown, key: string) {
  if (!isRecord(value)) return null
  const [top, left] = key.split(',').map(Number)
  const { bottom, right } = value
  return isRange({ top, left, bottom, right }) ? { bottom: Number(bottom), right: Number(right) } : null
}

/** Only what every reader relies on: the rest of the record is cleaned by whoever reads it. */
const wholeIf = (test: Test) => (value: unknown) => (test(value) ? value : null)

const EXTRA_CLEANERS: Readonly<Record<(typeof EXTRA)[number], (value: unknown) => unknown>> = {
  objects: cleanObject,
  tables: wholeIf(value => hasRange(value) && isText((value as Plain).name)),
  sparks: wholeIf(value => isRecord(value) && isText(value.range)),
  comments: cleanThread,
  pivots: cleanPivot,
}

const isTrue: Test = value => value === true
const isFalse: Test = value => value === false
const isCount: Test = value => Number.isInteger(value) && (value as number) > 0
const isDataTable: Test = value =>
  hasRange(value) && ['rowInput', 'colInput'].every(input => isText((value as Plain)[input] ?? ''))

const isFileShape: Test = value =>
  hasRange(value) &&
  isText((value as Plain).part) &&
  ['index', 'above'].every(name => isWithin((value as Plain)[name], MAX_ROWS))

const isSize: Test = value => isNumber(value) && (value as number) >= 1 && (value as number) <= 2000

const isSpan: Test = value =>
  Array.isArray(value) && value.length === 2 && value.every(line => isWithin(line, MAX_ROWS))
const isFileSheet: Test = value =>
  isRecord(value) &&
  isWithin(value.sheet, MAX_ROWS) &&
  [value.rows, value.cols].every(
    lines => lines === undefined || (isRecord(lines) && [lines.gone, lines.added].every(listOf(isSpan))),
  )

/** Macros find sheets and the workbook by such names; others would cost them all. */
export const CODE_NAME = /^\p{L}[\p{L}\p{M}\d_]{0,30}$/u

const FIELDS: Readonly<Record<(typeof SHEET_FIELDS)[number], Test>> = {
  name: isText,
  color: isColor,
  hidden: isTrue,
  rtl: isTrue,
  freezeRows: isCount,
  freezeCols: isCount,
  gridlines: isFalse,
  headings: isFalse,
  zoom: value => isNumber(value) && (value as number) >= 0.1 && (value as number) <= 4,
  filter: value => hasRange(value) && isRecord((value as Plain).criteria),
  page: isRecord,
  background: value => typeof value === 'string' && /^data:image\//i.test(value),
  validations: listOf(hasRange),
  cond: listOf(value => hasRange(value) && isText((value as Plain).id) && isText((value as Plain).kind)),
  advFilter: hasRange,
  dataTables: listOf(isDataTable),
  scenarios: Array.isArray,
  protect: isRecord,
  editRanges: listOf(hasRange),
  inkHidden: isTrue,
  sheetViews: Array.isArray,
  typeIcons: isFalse,
  style: isRecord,
  codeName: value => typeof value === 'string' && CODE_NAME.test(value),
  fileShapes: listOf(isFileShape),
  fromFile: isFileSheet,
  colW: isSize,
  rowH: isSize,
}

const isWords: Test = value =>
  isRecord(value) && [value.title, value.text].every(words => words === undefined || isText(words))
const isAlertStyle = oneOf('stop warning info')

const VALIDATION: Readonly<Record<keyof ValidationRule, Test>> = {
  range: isRange,
  type: oneOf('any whole decimal list date time length custom'),
  op: oneOf('between notBetween eq ne gt lt ge le'),
  a: isText,
  b: isText,
  blank: isBoolean,
  dropdown: isBoolean,
  input: isWords,
  error: isWords,
}

/** A rule of no known type keeps only its input message. */
function cleanValidation(value: Plain): Plain {
  const { error, ...rule } = cleanFields(value, VALIDATION)
  if (!isRecord(error)) return { type: 'any', ...rule }
  const alert = { ...error, style: error.style === 'information' ? 'info' : error.style }
  return {
    type: 'any',
    ...rule,
    error: cleanFields(alert, { style: isAlertStyle, title: isText, text: isText, off: isTrue }),
  }
}

const isLimitType = oneOf('min max num percent percentile formula')
const isLimit: Test = value =>
  isRecord(value) && isLimitType(value.type) && (value.value === undefined || isText(value.value))

const COND_RULE: Readonly<Record<keyof CondRule, Test>> = {
  id: isText,
  range: isRange,
  kind: isText,
  op: isText,
  a: isText,
  b: isText,
  style: isRecord,
  stop: isBoolean,
  n: isNumber,
  percent: isBoolean,
  bottom: isBoolean,
  colors: listOf(isColor),
  icons: isText,
  reverse: isBoolean,
  limits: listOf(isLimit),
  bare: isTrue,
}

function cleanCondRule(value: Plain): Plain {
  const rule = cleanFields(value, COND_RULE)
  return isRecord(rule.style) ? { ...rule, style: cleanFields(rule.style, STYLE) } : rule
}

/** Takes fields that have passed `FIELDS`, and gives those that hold rules anew. */
function cleanRules({ validations, cond, advFilter }: Plain): Plain {
  return {
    ...(Array.isArray(validations) && { validations: validations.map(cleanValidation) }),
    ...(Array.isArray(cond) && { cond: cond.map(cleanCondRule) }),
    ...(isRecord(advFilter) && { advFilter: cleanAdvancedFilter(advFilter) }),
  }
}

function cleanSheet(value: unknown): BookSheetData {
  const sheet = isRecord(value) ? value : {}
  const fields: Plain = {}
  for (const name of SHEET_FIELDS) {
    const field = sheet[name]
    if (FIELDS[name](field)) fields[name] = field
    // Of a list only the entries that are no records of their kind are lost.
    else if (Array.isArray(field)) {
      const kept = field.filter(entry => FIELDS[name]([entry]))
      if (kept.length) fields[name] = kept
    }
  }
  if (fields.scenarios) fields.scenarios = cleanScenarios(fields.scenarios)
  if (fields.protect) fields.protect = cleanProtection(fields.protect)
  if (Array.isArray(fields.editRanges)) fields.editRanges = fields.editRanges.map(cleanEditRange)
  if (fields.sheetViews) fields.sheetViews = cleanSheetViews(fields.sheetViews)
  const extra: Plain = {}
  for (const name of EXTRA) {
    const entries = cleanMap(sheet[name], name === 'comments' ? isCellKey : () => true, EXTRA_CLEANERS[name])
    if (Object.keys(entries).length) extra[name] = entries
  }
  const { name = '', ...rest } = fields
  return {
    name: name as string,
    cells: cleanMap(sheet.cells, isCellKey, cleanCell),
    rows: cleanMap(sheet.rows, isIndex(MAX_ROWS), cleanLine),
    cols: cleanMap(sheet.cols, isIndex(MAX_COLS), cleanLine),
    merges: cleanMap(sheet.merges, isCellKey, cleanMerge),
    ...extra,
    ...rest,
    ...cleanRules(fields),
  }
}

// The workbook

const isList: Test = value => Array.isArray(value)

const PROPS: Readonly<Record<(typeof BOOK_PROPS)[number], Test>> = {
  cellStyles: listOf(value => isRecord(value) && isText(value.name) && isRecord(value.style)),
  names: isRecord,
  theme: isRecord,
  calc: value => value === 'manual',
  dateOrder: oneOf('en-US en-GB'),
  textFile: value =>
    isRecord(value) && [',', ';', '\t'].includes(value.separator as string) && oneOf('. ,')(value.decimal),
  queries: isRecord,
  protectBook: isRecord,
  customViews: isList,
  macros: isRecord,
  scripts: isRecord,
  docProps: isRecord,
  links: isList,
  sensitivity: value => cleanSensitivity(value) !== undefined,
}

const isName: Test = value => isRecord(value) && isText(value.ref)

function cleanProps(value: unknown): BookProps | undefined {
  if (!isRecord(value)) return undefined
  const props: Plain = {}
  for (const name of BOOK_PROPS) if (PROPS[name](value[name])) props[name] = value[name]
  if (props.protectBook) props.protectBook = cleanSecret(props.protectBook)
  if (props.queries) props.queries = cleanQueries(props.queries)
  if (props.customViews) props.customViews = cleanCustomViews(props.customViews)
  if (props.macros) props.macros = cleanMacros(props.macros)
  if (props.scripts) props.scripts = cleanScripts(props.scripts)
  if (props.links) props.links = (props.links as unknown[]).map(cleanSheet)
  if (props.names)
    props.names = cleanMap(
      props.names,
      () => true,
      name => (isName(name) ? name : null),
    )
  return props
}

/** Null for a value that is no workbook at all. Records that other parts of the program own stay whole. */
export function cleanBook(value: unknown): BookData | null {
  if (!isRecord(value) || !Array.isArray(value.sheets)) return null
  const props = cleanProps(value.props)
  return { sheets: value.sheets.map(cleanSheet), ...(props && { props }) }
}
