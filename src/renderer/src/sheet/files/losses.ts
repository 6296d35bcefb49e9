// Losses: Arabic names of what a workbook holds and a file written from it does not.

import type { Sheet, Workbook } from '../model/workbook'

export const LOSSES = {
  names: 'بعض الأسماء المعرّفة',
  tables: 'بعض الجداول (حُفظت خلاياها)',
  filters: 'بعض معايير التصفية',
  validations: 'بعض قواعد التحقق من صحة البيانات',
  objects: 'بعض الصور والكائنات',
  background: 'الخلفية',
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

/** What XLSX holds, but no other file. */
const OF_XLSX: OfSheets = [
  ['المخططات', sheet => hasObjects(sheet, true)],
  ['الكائنات', sheet => hasObjects(sheet, false)],
  ['التعليقات', sheet => sheet.peek('comments')?.size],
  ['تنسيق شرطي', sheet => sheet.field('cond')?.length],
  ['التحقق من صحة البيانات', sheet => sheet.field('validations')?.length],
  ['الحماية', sheet => sheet.field('protect')],
  ['مستويات التجميع', sheet => hasLevels(sheet.rows.values()) || hasLevels(sheet.cols.values())],
]

const OF_SHEETS: OfSheets = [
  ['خطوط المؤشر', sheet => sheet.peek('sparks')?.size],
  ['جداول PivotTable', sheet => sheet.peek('pivots')?.size],
  ['أداة تقسيم البيانات', hasControls],
  ['السيناريوهات', sheet => sheet.field('scenarios')?.length],
  ['التصفية المتقدمة', sheet => sheet.field('advFilter')],
  ['طرق عرض الورقة', sheet => sheet.field('sheetViews')?.length],
]

const OF_BOOK: readonly (readonly [name: string, isThere: (book: Workbook) => unknown])[] = [
  ['وحدات الماكرو', book => hasAny(book.prop('macros')) || hasAny(book.prop('scripts'))],
  ['اتصالات ببيانات خارجية', book => hasAny(book.prop('queries'))],
  ['طرق عرض مخصصة', book => book.prop('customViews')?.length],
]

const inSheets = (book: Workbook, list: OfSheets) =>
  list.filter(([, isThere]) => book.sheets().some(isThere)).map(([name]) => name)

/** What the XLSX writer never writes. */
export function notInXlsx(book: Workbook): string[] {
  const ofBook = OF_BOOK.filter(([, isThere]) => isThere(book)).map(([name]) => name)
  return [...inSheets(book, OF_SHEETS), ...ofBook]
}

/** What is not written where a file holds little more than cells. */
export const notInCells = (book: Workbook): string[] => [
  ...new Set([
    ...inSheets(book, OF_XLSX),
    ...(book.prop('protectBook') ? ['الحماية'] : []),
    ...notInXlsx(book),
  ]),
]
