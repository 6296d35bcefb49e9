// What is said of a file: where it is, when it changed, why it does not open.

import { isolate, tr, trWith, uiLocale } from '../i18n'
import { fileKind, isUntitled, UNTITLED_TITLES } from './apps'

/** A document nobody named is called untitled in the interface's language, whatever it was when it was made. */
export const shownTitle = ({ id, title }: { id: string; title: string }): string =>
  isUntitled(title) ? tr(UNTITLED_TITLES[fileKind(id)]) : title

export const DAY_MS = 86_400_000
const MINUTE_MS = 60_000

const CLOCK = { hour: 'numeric', minute: '2-digit' } as const
const FORMATS = {
  exact: { dateStyle: 'short', timeStyle: 'short' },
  clock: CLOCK,
  weekday: { weekday: 'long', ...CLOCK },
  dayAndMonth: { day: 'numeric', month: 'long' },
  fullDate: { day: 'numeric', month: 'long', year: 'numeric' },
} as const

// Making one takes 20 ms, which the first paint would wait for.
const made = new Map<keyof typeof FORMATS, Intl.DateTimeFormat>()

function format(kind: keyof typeof FORMATS, time: number): string {
  const known = made.get(kind) ?? new Intl.DateTimeFormat(uiLocale, FORMATS[kind])
  made.set(kind, known)
  return known.format(time)
}

export const midnightOf = (time: number) => new Date(time).setHours(0, 0, 0, 0)

export const exactDate = (time: number): string => format('exact', time)

export function friendlyDate(time: number, now = Date.now()): string {
  if (now - time < MINUTE_MS) return tr('الآن')
  const midnight = midnightOf(now)
  if (time >= midnight) return format('clock', time)
  if (time >= midnight - 6 * DAY_MS) return format('weekday', time)
  const sameYear = new Date(time).getFullYear() === new Date(now).getFullYear()
  return format(sameYear ? 'dayAndMonth' : 'fullDate', time)
}

const partsOf = (path: string) => path.split(/[\\/]/).filter(Boolean)

/** The folder without the user's own part of its path: Documents » Reports. */
export function shortFolder(folder: string): string {
  const own = folder.replace(/^(?:[a-z]:[\\/]users|\/home)[\\/][^\\/]+(?:[\\/]|$)/i, '')
  return partsOf(own || folder).join(' » ') || folder
}

/** For a tooltip: it runs from the left, and each folder in its own direction. */
export const wholePath = (path: string): string => `\u2066${path.replace(/[^\\/]+/g, isolate)}\u2069`

export const lastPart = (path: string): string => partsOf(path).at(-1) ?? path

export const DAMAGED = 'تعذّر قراءة الملف "{0}". قد يكون تالفًا أو ليس بالصيغة التي يدل عليها اسمه.'
export const LOCKED = 'الملف "{0}" محمي بكلمة مرور. أزل كلمة المرور في البرنامج الذي حفظه، ثم افتحه.'

export const TOO_LARGE = 'الملف أكبر من أن يُفتح هنا.'
const UNREAD: Record<string, string> = {
  too_large: TOO_LARGE,
  ENOENT: 'الملف غير موجود. ربما نُقل أو حُذف.',
  EACCES: 'لا يُسمح لك بقراءة هذا الملف.',
}

/** Why the computer did not give a file that was chosen, for its user. */
export const readFault = (error: unknown): string =>
  Object.entries(UNREAD).find(([reason]) => String(error).includes(reason))?.[1] ??
  'حدث خطأ غير متوقع. حاول مرة أخرى.'

const NOT_SAVED = 'لم يُحفظ الملف. تأكد أن المجلد موجود وأن الملف غير مفتوح في برنامج آخر.'
const NO_ROOM = 'لم نتمكن من كتابة "{0}". اختر مكانًا آخر فيه مساحة كافية.'

const NOT_MADE = 'حدث خطأ أثناء تجهيز "{0}"، فلم يُكتب.'
const PROTECTED = 'لم يُحفظ الملف، فلا يُسمح لك بتغيير "{0}". احفظ باسم آخر أو في مكان آخر.'
const HALF = 'انقطعت كتابة "{0}"، فقد يكون الملف تالفًا الآن. محتواه السابق محفوظ في {1}.'
const ELSEWHERE = 'احفظ باسم آخر أو في مكان آخر.'

/** The host could not put the old bytes back, and tells where it has them. */
const KEPT = /\bEKEPT: '(.+)'/

/** The folder is gone, the disk full, the file or its folder write-protected, or the way there cut off. */
export const isWrongPlace = (error: unknown): boolean =>
  /\b(ENOENT|ENOSPC|EDQUOT|EACCES|EROFS|EKEPT)\b/.test(String(error))

/** The computer refused it. All other errors come from making the file. */
export const isRefused = (error: unknown): boolean => /\bE[A-Z]{3,}\b/.test(String(error))

/** Why a file could not be written, for its user. */
export function saveFault(error: unknown, name: string): string {
  const reason = String(error)
  if (!isRefused(error)) return trWith(NOT_MADE, isolate(name))
  const kept = KEPT.exec(reason)?.[1]
  if (kept) return `${trWith(HALF, isolate(name), isolate(kept))} ${tr(ELSEWHERE)}`
  if (/\b(ENOSPC|EDQUOT)\b/.test(reason)) return trWith(NO_ROOM, isolate(name))
  return /\b(EACCES|EROFS)\b/.test(reason) ? trWith(PROTECTED, isolate(name)) : NOT_SAVED
}
