// What makes a workbook hard to use for people with disabilities.

import { isolate, tr } from '../../i18n'
import { contrast } from '../../themes'
import { cellName, rangeName, unkey } from '../model/address'
import type { CellPosition, CellRange, SheetObject } from '../model/records'
import { STEP, type Steps } from '../model/slices'
import type { Sheet, Workbook } from '../model/workbook'
import { stackOf } from '../objects'

export interface AccessibilityIssue {
  level: 'error' | 'warning' | 'tip'
  /** Both in the interface's language. */
  title: string
  detail: string
  sheetId: string
  at?: CellPosition
  /** The id of an object that lacks its alternative text. */
  object?: string
}

const RULES = {
  alt: { level: 'error', title: 'نص بديل مفقود' },
  header: { level: 'error', title: 'جدول بلا صف عناوين' },
  tableName: { level: 'tip', title: 'اسم الجدول الافتراضي' },
  merged: { level: 'warning', title: 'خلايا مدمجة' },
  faint: { level: 'warning', title: 'نص صعب القراءة' },
  sheetName: { level: 'tip', title: 'اسم الورقة الافتراضي' },
  hidden: { level: 'tip', title: 'ورقة مخفية' },
} as const

const KIND_WORDS: Partial<Record<SheetObject['kind'], string>> = {
  chart: 'مخطط',
  map: 'مخطط',
  picture: 'صورة',
}
/**
 * Matched in exact letter case and as the whole name, so "Table1" counts as a default and "table1"
 * or "Table1 old" does not.
 */
const DEFAULT_TABLE = /^Table\d+$/
/**
 * Ignores letter case and takes at most one space before the digits: "sheet 2" matches, while
 * "Sheet 10a" does not because the digits must end the name.
 */
const DEFAULT_SHEET = /^(?:Sheet|ورقة)\s?\d+$/i
const LEAST_CONTRAST = 4.5
const MOST_FAINT = 20 // of a sheet

const cornerOf = ({ top, left }: CellRange): CellPosition => ({ r: top, c: left })
const advice = (name: string, text: string) => `${isolate(name)}: ${tr(text)}`

/**
 * Pauses after every STEP cells read, so that a long sheet can be gone through in slices; the list
 * is handed over only at the end.
 */
function* faintCells(sheet: Sheet): Steps<CellPosition[]> {
  const found: CellPosition[] = []
  let read = 0
  for (const [k, { v, f, s }] of sheet.cells.entries()) {
    // Colour on a cell without value or formula shows nothing and is passed over. A missing fill
    // is taken as white, and a ratio of exactly LEAST_CONTRAST passes.
    if (s?.color && (f || v !== undefined) && contrast(s.color, s.fill ?? '#ffffff') < LEAST_CONTRAST) {
      const [r, c] = unkey(k)
      // push returns the new length, so the twentieth find ends the reading and the rest of the
      // sheet stays unread.
      if (found.push({ r, c }) === MOST_FAINT) break
    }
    if (++read % STEP === 0) yield
  }
  return found
}

function* sheetIssues(sheet: Sheet): Steps<AccessibilityIssue[]> {
  const issues: AccessibilityIssue[] = []
  // Returns how many issues the sheet has so far, which the loop over merged areas uses to decide
  // when to pause.
  const add = (rule: keyof typeof RULES, detail: string, place?: Pick<AccessibilityIssue, 'at' | 'object'>) =>
    issues.push({
      level: RULES[rule].level,
      title: tr(RULES[rule].title),
      detail,
      sheetId: sheet.id,
      ...place,
    })
  const here = (what: string) => `${isolate(what)} (${isolate(sheet.name)})`

  for (const [object, { kind, alt, name, anchor }] of stackOf(sheet)) {
    // A text of spaces alone counts as missing. Ink is left out whether it has a text or not.
    if (kind === 'ink' || alt?.trim()) continue
    add('alt', here(name || tr(KIND_WORDS[kind] ?? 'شكل')), { at: { r: anchor.r, c: anchor.c }, object })
  }
  for (const { name, header, range } of sheet.peek('tables')?.values() ?? []) {
    const at = cornerOf(range)
    if (!header) add('header', here(name), { at })
    if (DEFAULT_TABLE.test(name)) add('tableName', advice(name, 'اختر اسمًا يصف محتواه'), { at })
  }
  for (const area of sheet.mergeList()) {
    if (add('merged', here(rangeName(area)), { at: cornerOf(area) }) % STEP === 0) yield
  }
  // yield* passes the pauses of faintCells on to the caller and then gives its finished list, so
  // these issues are added in one go.
  for (const at of yield* faintCells(sheet)) add('faint', here(cellName(at.r, at.c)), { at })
  // A sheet without used cells is not asked for a better name, though it can still be reported as
  // hidden.
  if (DEFAULT_SHEET.test(sheet.name) && sheet.usedEnd().row >= 0) {
    add('sheetName', advice(sheet.name, 'أعد تسمية الورقة باسم يصف محتواها'))
  }
  if (sheet.field('hidden')) add('hidden', isolate(sheet.name))
  return issues
}

export function* accessibilityIssues(book: Workbook): Steps<AccessibilityIssue[]> {
  const all: AccessibilityIssue[][] = []
  for (const sheet of book.sheets()) all.push(yield* sheetIssues(sheet))
  return all.flat()
}
