// Apps: which of the four a window runs, the ids of their documents, and the words for their files.

import { bridge } from '../../../bridge'
import { APP_KINDS, type AppKind, type DocKind, kindOfId } from '../../../common/apps'

export type { AppKind, DocKind } from '../../../common/apps'

export const APP_NAMES: Readonly<Record<AppKind, string>> = {
  word: 'Quorvel',
  sheet: 'Gridmont',
  point: 'Slidmere',
  pdf: 'Pagora',
}

/** For who knows the work but not the name. */
export const APP_PURPOSES: Readonly<Record<AppKind, string>> = {
  word: 'رسائل ومستندات',
  sheet: 'جداول وقوائم',
  point: 'عروض تقديمية',
  pdf: 'ملفات PDF',
}

export const UNTITLED = 'مستند بدون عنوان'
export const UNTITLED_BOOK = 'مصنف بدون عنوان'
export const UNTITLED_DECK = 'عرض تقديمي بدون عنوان'

export const UNTITLED_TITLES: Readonly<Record<DocKind, string>> = {
  word: UNTITLED,
  sheet: UNTITLED_BOOK,
  point: UNTITLED_DECK,
}

/** As the English interface gives them: a name stays as it was given when the language changes. */
const ENGLISH_UNTITLED = ['Untitled document', 'Untitled workbook', 'Untitled presentation']
const NO_NAMES = new Set(['', ...Object.values(UNTITLED_TITLES), ...ENGLISH_UNTITLED])

/** Whether nobody has named the document yet. */
export const isUntitled = (title: string): boolean => NO_NAMES.has(title.trim())

export interface FileWords {
  one: string
  many: string
  my: string
  none: string
  search: string
  searchYour: string
  rename: string
  remove: string
  removed: string
  untitled: string
}

export const FILE_WORDS: Readonly<Record<AppKind, FileWords>> = {
  word: {
    one: 'مستند',
    many: 'مستندات',
    my: 'مستنداتي',
    none: 'لا توجد مستندات بعد. أنشئ أول مستند من الأعلى.',
    search: 'بحث في المستندات',
    searchYour: 'ابحث في مستنداتك',
    rename: 'إعادة تسمية المستند',
    remove: 'حذف المستند',
    removed: 'تم حذف المستند',
    untitled: UNTITLED,
  },
  sheet: {
    one: 'مصنف',
    many: 'مصنفات',
    my: 'مصنفاتي',
    none: 'لا توجد مصنفات بعد. أنشئ أول مصنف من الأعلى.',
    search: 'بحث في المصنفات',
    searchYour: 'ابحث في مصنفاتك',
    rename: 'إعادة تسمية المصنف',
    remove: 'حذف المصنف',
    removed: 'تم حذف المصنف',
    untitled: UNTITLED_BOOK,
  },
  point: {
    one: 'عرض تقديمي',
    many: 'عروض تقديمية',
    my: 'عروضي التقديمية',
    none: 'لا توجد عروض تقديمية بعد. أنشئ أول عرض من الأعلى.',
    search: 'بحث في العروض التقديمية',
    searchYour: 'ابحث في عروضك التقديمية',
    rename: 'إعادة تسمية العرض التقديمي',
    remove: 'حذف العرض التقديمي',
    removed: 'تم حذف العرض التقديمي',
    untitled: UNTITLED_DECK,
  },
  pdf: {
    one: 'ملف PDF',
    many: 'ملفات PDF',
    my: 'ملفات PDF',
    none: 'لم تفتح ملفات PDF بعد.',
    search: 'بحث في ملفات PDF',
    searchYour: 'ابحث في ملفات PDF',
    rename: 'إعادة تسمية الملف',
    remove: 'حذف الملف',
    removed: 'تم حذف الملف',
    untitled: 'ملف PDF',
  },
}

export function appOfAddress(search: string): AppKind {
  const app = new URLSearchParams(search).get('app')
  return APP_KINDS.find(kind => kind === app) ?? 'word'
}

/** The window's app: fixed for the life of the page. */
export const currentApp: AppKind = appOfAddress(globalThis.location?.search ?? '')

const VERSION_DIGIT = 14
const KIND_DIGITS: Partial<Record<DocKind, string>> = { sheet: '8', point: '9' }

/** A new document id that carries the kind. */
export function newFileId(kind: DocKind = 'word'): string {
  const id = crypto.randomUUID()
  const digit = KIND_DIGITS[kind]
  return digit ? id.slice(0, VERSION_DIGIT) + digit + id.slice(VERSION_DIGIT + 1) : id
}

export const fileKind = kindOfId

/** Brings forward a window of that app, or opens one on the given document. */
export function openApp(kind: AppKind, docId?: string): void {
  void bridge?.openApp(kind, docId)
}
