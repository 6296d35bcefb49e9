// Protection: what a protected sheet lets through.

import {
  type Cleaner,
  filledWith,
  listOf,
  recordOf,
  text,
  withoutGaps,
  word,
} from '../../../../common/cleaning'
import { inRange, rangeName } from './address'
import { range } from './checks'
import { sameValue } from './plain'
import type {
  CellPosition,
  CellRecord,
  CellStyle,
  EditRange,
  SheetProtection,
  WorkbookProtection,
} from './records'
import type { Sheet } from './workbook'

/** The actions that Protect Sheet can allow, in the order of its dialog. */
export const PROTECT_OPTIONS = [
  { value: 'formatCells', label: 'تنسيق الخلايا' },
  { value: 'formatColumns', label: 'تنسيق الأعمدة' },
  { value: 'formatRows', label: 'تنسيق الصفوف' },
  { value: 'insertColumns', label: 'إدراج أعمدة' },
  { value: 'insertRows', label: 'إدراج صفوف' },
  { value: 'insertHyperlinks', label: 'إدراج ارتباطات تشعبية' },
  { value: 'deleteColumns', label: 'حذف أعمدة' },
  { value: 'deleteRows', label: 'حذف صفوف' },
  { value: 'sort', label: 'فرز' },
  { value: 'autoFilter', label: 'استخدام التصفية التلقائية' },
  { value: 'pivot', label: 'استخدام PivotTable وPivotChart' },
  { value: 'objects', label: 'تحرير الكائنات' },
] as const

export type ProtectAction = (typeof PROTECT_OPTIONS)[number]['value']

export interface WriteVerdict {
  ok: boolean
  /** The title of the edit range whose password is missing. */
  range?: string
}

const CONTENTS = ['v', 'f', 'pic', 'link', 'note', 'dt'] as const
/** What a look says of the protection itself. */
const LOCKS = ['unlocked', 'hiddenF'] as const
const ALLOWED: WriteVerdict = { ok: true }

type MaybeRecord = CellRecord | null | undefined

const hasNewContents = (before: MaybeRecord, after: MaybeRecord): boolean =>
  CONTENTS.some(field => !sameValue(before?.[field], after?.[field]))

const isLockedAlike = (before: MaybeRecord, after: MaybeRecord): boolean =>
  LOCKS.every(lock => !before?.s?.[lock] === !after?.s?.[lock])

/** How an edit range stands in the set of unlocked ones. */
export const unlockKey = (sheet: Sheet, title: string): string => `${sheet.id}:${title}`

export function actionAllowed(sheet: Sheet, action: ProtectAction | 'never'): boolean {
  const protect = sheet.field('protect')
  return !protect || (action !== 'never' && !!protect.allow?.includes(action))
}

export function writeAllowed(
  sheet: Sheet,
  r: number,
  c: number,
  stored: MaybeRecord,
  after: MaybeRecord,
  unlocked: ReadonlySet<string>,
): WriteVerdict {
  if (!sheet.field('protect')) return ALLOWED
  const open = sheet.field('editRanges')?.find(({ range }) => inRange(range, r, c))
  if (open) {
    return !open.hash || unlocked.has(unlockKey(sheet, open.title))
      ? ALLOWED
      : { ok: false, range: open.title }
  }
  // A cell that is not stored yet is unlocked as its row or column is.
  const before = stored ?? sheet.typedCell(r, c)
  const newContents = hasNewContents(before, after)
  if (newContents && !before?.s?.unlocked) return { ok: false }
  // Whoever may format cells could open them all otherwise.
  if (!newContents && !isLockedAlike(before, after)) return { ok: false }
  // The format that a typed date or percentage brings along is no formatting.
  const look = ({ fmt, ...rest }: CellStyle = {}) => (newContents || !fmt ? rest : { ...rest, fmt })
  return { ok: sameValue(look(before?.s), look(after?.s)) || actionAllowed(sheet, 'formatCells') }
}

/** A new look with the locks of the old one. */
export const keepLocks = (own: CellStyle | undefined, look: CellStyle | undefined): CellStyle =>
  withoutGaps({ ...look, unlocked: own?.unlocked, hiddenF: own?.hiddenF })

/**
 * What a protected sheet takes of records that are written together, as a paste does. Each cell keeps its own locks, and
 * its own look where looks may not be changed: then contents and their number format alone come in. A step that changes
 * nothing but what is kept stays whole, so that it is refused.
 */
export function takenRecords(
  sheet: Sheet,
  cells: readonly CellPosition[],
  records: readonly (CellRecord | null)[],
): (CellRecord | null)[] {
  const before = cells.map(({ r, c }) => sheet.typedCell(r, c))
  const mayFormat = actionAllowed(sheet, 'formatCells')
  let isChange = records.some((after, i) => hasNewContents(before[i], after))
  if (!isChange && !mayFormat) return [...records]
  const taken = records.map((after, i) => {
    const own = before[i]?.s ?? {}
    const isOpen = sheet.field('editRanges')?.some(({ range }) => inRange(range, cells[i].r, cells[i].c))
    const look = mayFormat || isOpen ? after?.s : { ...own, fmt: after?.s?.fmt ?? own.fmt }
    const s = keepLocks(own, look)
    isChange ||= !sameValue(s, own)
    return { ...after, s }
  })
  return isChange ? taken : [...records]
}

export const hidesFormula = (sheet: Sheet, cell: CellRecord | undefined): boolean =>
  !!cell?.s?.hiddenF && !!sheet.field('protect')

/** How older programs keep a password: sixteen bits, as hexadecimal digits, without a salt. */
export const OLD_HASH = /^[\dA-F]{4}$/

export function oldHash(password: string): string {
  let hash = 0
  for (let i = password.length - 1; i >= -1; i--) {
    hash = ((hash >> 14) & 1) | ((hash << 1) & 0x7fff)
    hash ^= i < 0 ? password.length ^ 0xce4b : password.charCodeAt(i) & 0xff
  }
  return hash.toString(16).toUpperCase().padStart(4, '0')
}

// Records from outside. What cannot be read of one is left out; the protection itself stays on.

export const cleanSecret = filledWith<WorkbookProtection>({ hash: text, salt: text }, { hash: '', salt: '' })

export const cleanProtection = (value: unknown): SheetProtection => ({
  ...cleanSecret(value),
  allow: listOf(text)(recordOf(value)?.allow) ?? [],
})

export const cleanEditRange: Cleaner<EditRange> = value => {
  const { title, range: place } = recordOf(value) ?? {}
  const open = range(place)
  const secret = cleanSecret(value)
  return open && { title: word(title) ?? rangeName(open), range: open, ...(secret.hash && secret) }
}
