// The workbook's document properties, and what an inspection before publishing finds.

import type { WorkbookDocProps } from '../../model/records'
import type { Sheet, Workbook } from '../../model/workbook'

/**
 * Defines the editable document properties, writes changes to them and inspects a workbook before
 * it is published. The keys of `FIELDS` are the names in the stored record, so they serve the
 * editing fields and the inspection alike. `changeDocProps` keeps empty values out of that record,
 * and `inspect` only reads, turning a row of checks into the names to show.
 */
export const FIELDS = {
  title: { label: 'العنوان', en: 'Title', invitation: 'إضافة عنوان' },
  tags: { label: 'الوسوم', en: 'Tags', invitation: 'إضافة وسم' },
  category: { label: 'الفئات', en: 'Categories', invitation: 'إضافة فئة' },
  subject: { label: 'الموضوع', en: 'Subject', invitation: 'إضافة موضوع' },
  comments: { label: 'التعليقات', en: 'Comments', invitation: 'إضافة تعليقات' },
  status: { label: 'الحالة', en: 'Status', invitation: 'إضافة حالة' },
  company: { label: 'الشركة', en: 'Company', invitation: 'إضافة شركة' },
  manager: { label: 'المدير', en: 'Manager', invitation: 'إضافة مدير' },
  author: { label: 'المؤلف', en: 'Author', invitation: 'إضافة مؤلف' },
}
export type FieldName = keyof typeof FIELDS

/** Empty texts remove their fields, and the last of them the whole record. */
export function changeDocProps(book: Workbook, change: WorkbookDocProps): void {
  // The change wins over what is stored, then empty values fall out: `{ title: 'Tea', tags: 'x' }`
  // with `{ title: '' }` leaves `{ tags: 'x' }`.
  const fields = Object.entries({ ...book.prop('docProps'), ...change }).filter(([, value]) => value)
  book.setProp('docProps', fields.length ? Object.fromEntries(fields) : null)
}

/**
 * Units are steps of 1024: 1023 gives '1023 B', 1536 gives '1.5 KB' and 2 ** 20 gives '1.0 MB'.
 */
export function formatSize(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`
  return bytes < 2 ** 20 ? `${(bytes / 1024).toFixed(1)} KB` : `${(bytes / 2 ** 20).toFixed(1)} MB`
}

/**
 * Takes iterators such as those of a Map directly and stops at the first hit, so a large sheet
 * need not be copied into an array. Nothing to go through means false.
 */
function some<T>(items: Iterable<T>, test: (item: T) => unknown): boolean {
  for (const item of items) if (test(item)) return true
  return false
}

const hasRemarks = (sheet: Sheet) =>
  sheet.peek('comments')?.size || some(sheet.cells.values(), ({ note }) => note)
const hidesLines = ({ rows, cols }: Sheet) =>
  some([...rows.values(), ...cols.values()], ({ hidden }) => hidden)
/**
 * A missing record and an empty one count the same.
 */
const hasAny = (record: object | undefined) => Object.keys(record ?? {}).length > 0

/** Arabic names of what the workbook holds that its readers may not be meant to see. */
export function inspect(book: Workbook, isLinked: boolean): string[] {
  const sheets = book.sheets()
  // Looks at the fields in `FIELDS` alone; a record with nothing but `lastPrinted` is no finding.
  const hasProps = Object.keys(FIELDS).some(name => book.prop('docProps')?.[name as FieldName])
  // The first three exclude each other, so properties and path together make one line instead of
  // two. The order here is the order shown.
  const findings: [string, unknown][] = [
    ['خصائص المستند والمسار الكامل للملف', hasProps && isLinked],
    ['خصائص المستند', hasProps && !isLinked],
    ['المسار الكامل للملف', !hasProps && isLinked],
    ['تعليقات وملاحظات', sheets.some(hasRemarks)],
    ['أوراق مخفية', sheets.some(sheet => sheet.field('hidden'))],
    ['صفوف أو أعمدة مخفية', sheets.some(hidesLines)],
    ['اتصالات ببيانات خارجية', hasAny(book.prop('queries'))],
    ['وحدات ماكرو أو نصوص Office Scripts', hasAny(book.prop('macros')) || hasAny(book.prop('scripts'))],
  ]
  return findings.filter(([, isThere]) => isThere).map(([name]) => name)
}
