// Losses: Arabic names of what a workbook holds and a file written from it does not.

import type { CellStyle } from '../model/records'
import type { Sheet, Workbook } from '../model/workbook'

export const LOSSES = {
  names: 'بعض الأسماء المعرّفة',
  tables: 'بعض الجداول (حُفظت خلاياها)',
  filters: 'بعض معايير التصفية',
  validations: 'بعض قواعد التحقق من صحة البيانات',
  objects: 'بعض الصور والكائنات',
  background: 'الخلفية',
  pictured: 'بعض المخططات (حُفظت صورها)',
  longTexts: 'نهايات النصوص الأطول من 32767 حرفًا',
} as const

const MOST_PLACES = 4

/** The cells whose formulas were written as their values, by sheet and name. */
export const formulasLost = (cells: readonly string[]): string[] =>
  cells.length
    ? [
        `الصيغ في ${cells.slice(0, MOST_PLACES).join(' ')}${cells.length > MOST_PLACES ? ' …' : ''} (حُفظت قيمها)`,
      ]
    : []

export interface WrittenFile {
  bytes: Uint8Array
  lost: string[]
  /** It is the file that was opened, with what was changed since. */
  isOriginal?: boolean
  /** Arabic names of what a change took from that file. */
  gone?: string[]
}

const hasAny = (record: object | undefined) => Object.keys(record ?? {}).length > 0
const hasLevels = (lines: Iterable<{ lvl?: number }>) => [...lines].some(({ lvl }) => lvl)
const hasControls = (sheet: Sheet) =>
  [...(sheet.peek('objects')?.values() ?? [])].some(({ filter }) => filter)

const hasObjects = (sheet: Sheet, isChart: boolean) =>
  [...(sheet.peek('objects')?.values() ?? [])].some(
    ({ kind, filter }) => !filter && (kind === 'chart') === isChart,
  )

type OfSheets = readonly (readonly [name: string, isThere: (sheet: Sheet) => unknown])[]

const hasLook = (name: keyof CellStyle) => (sheet: Sheet) => {
  for (const { s } of sheet.cells.values()) if (s?.[name]) return true
  return false
}

/** What XLSX holds, but no other file. */
const OF_XLSX: OfSheets = [
  ['المخططات', sheet => hasObjects(sheet, true)],
  ['الكائنات', sheet => hasObjects(sheet, false)],
  ['أشكال', sheet => sheet.field('fileShapes')?.length],
  ['التعليقات', sheet => sheet.peek('comments')?.size],
  ['تنسيق شرطي', sheet => sheet.field('cond')?.length],
  ['التحقق من صحة البيانات', sheet => sheet.field('validations')?.length],
  ['الحماية', sheet => sheet.field('protect')],
  ['مستويات التجميع', sheet => hasLevels(sheet.rows.values()) || hasLevels(sheet.cols.values())],
  ['الجداول (حُفظت خلاياها)', sheet => sheet.peek('tables')?.size],
  ['التصفية', sheet => sheet.field('filter')],
  ['إعداد الصفحة', sheet => sheet.field('page')],
  ['مربعات الاختيار (حُفظت قيمها)', hasLook('check')],
]

const OF_SHEETS: OfSheets = [
  ['خطوط المؤشر', sheet => sheet.peek('sparks')?.size],
  ['جداول PivotTable', sheet => sheet.peek('pivots')?.size],
  ['أداة تقسيم البيانات', hasControls],
  ['السيناريوهات', sheet => sheet.field('scenarios')?.length],
  ['التصفية المتقدمة', sheet => sheet.field('advFilter')],
  ['طرق عرض الورقة', sheet => sheet.field('sheetViews')?.length],
]

type OfBook = readonly (readonly [name: string, isThere: (book: Workbook) => unknown])[]

const OF_BOOK: OfBook = [
  ['أنماط الخلايا المخصصة', book => book.prop('cellStyles')?.length],
  ['وحدات الماكرو', book => hasAny(book.prop('macros')) || hasAny(book.prop('scripts'))],
  ['اتصالات ببيانات خارجية', book => hasAny(book.prop('queries'))],
  ['طرق عرض مخصصة', book => book.prop('customViews')?.length],
]
const OF_XLSX_BOOK: OfBook = [
  ['الحماية', book => book.prop('protectBook')],
  ['الأسماء المعرّفة', book => hasAny(book.prop('names'))],
]

const inSheets = (sheets: readonly Sheet[], list: OfSheets) =>
  list.filter(([, isThere]) => sheets.some(isThere)).map(([name]) => name)
const inBook = (book: Workbook, list: OfBook) =>
  list.filter(([, isThere]) => isThere(book)).map(([name]) => name)

/** What the XLSX writer never writes. */
export const notInXlsx = (book: Workbook): string[] => [
  ...inSheets(book.sheets(), OF_SHEETS),
  ...inBook(book, OF_BOOK),
]

/** What is not written where a file holds little more than cells. */
export const notInCells = (book: Workbook): string[] => [
  ...new Set([...inSheets(book.sheets(), OF_XLSX), ...inBook(book, OF_XLSX_BOOK), ...notInXlsx(book)]),
]

const hasNotes = (sheet: Sheet) => [...sheet.cells.values()].some(({ note }) => note)

export const notInWebPage = (book: Workbook): string[] => [
  ...(book.sheets().some(sheet => sheet.field('hidden')) ? ['الأوراق المخفية'] : []),
  ...inSheets(book.sheets(), [['الملاحظات', hasNotes]]),
  ...notInCells(book),
]

/** A number's format is kept in how the text spells it. */
const hasLooks = ({ fmt: _, ...looks }: CellStyle) => hasAny(looks)

/** What a file leaves out that holds one sheet. */
export const notOnSheet = (sheets: readonly Sheet[]): string[] =>
  sheets.length > 1 ? ['الأوراق الأخرى'] : []

/** Texts hold what the cells of one sheet show. */
export const notInText = (book: Workbook, sheet: Sheet): string[] => [
  ...notOnSheet(book.sheets()),
  ...inSheets(
    [sheet],
    [
      ['الصيغ (حُفظت قيمها)', ({ cells }) => [...cells.values()].some(({ f }) => f)],
      ['التنسيقات', ({ cells }) => [...cells.values()].some(({ s }) => s && hasLooks(s))],
      ['الملاحظات', hasNotes],
      ['خلايا مدمجة', ({ merges }) => merges.size],
      ...OF_XLSX,
    ],
  ),
]
