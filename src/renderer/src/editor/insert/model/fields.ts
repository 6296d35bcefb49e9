// Document fields: the kinds of field, how dates are written, and the field codes of Word files.

interface DateFormat {
  locale: string
  style: Intl.DateTimeFormatOptions
  /** The date picture of Word's field code. */
  word: string
}

/**
 * Some pictures join their parts, since LibreOffice leaves the blank between them out, and have marks that keep the day
 * first in a line from right to left. Swedish dates are year, month and day with hyphens, which no
 * English locale gives.
 */
export const DATE_FORMATS: Record<string, DateFormat> = {
  'ar-long': { locale: 'ar', style: { dateStyle: 'long' }, word: 'd\u00a0MMMM yyyy' },
  'ar-full': { locale: 'ar', style: { dateStyle: 'full' }, word: 'dddd، d\u00a0MMMM yyyy' },
  'ar-short': { locale: 'ar', style: { dateStyle: 'short' }, word: 'dd\u200f/MM\u200f/yyyy' },
  'en-long': { locale: 'en-GB', style: { dateStyle: 'long' }, word: 'd MMMM yyyy' },
  'en-full': { locale: 'en-GB', style: { dateStyle: 'full' }, word: 'dddd, d MMMM yyyy' },
  'en-short': { locale: 'en-GB', style: { dateStyle: 'short' }, word: 'dd/MM/yyyy' },
  iso: { locale: 'sv-SE', style: { dateStyle: 'short' }, word: 'yyyy-MM-dd' },
  time: { locale: 'en-GB', style: { timeStyle: 'short' }, word: 'HH:mm' },
  'date-time': {
    locale: 'en-GB',
    style: { dateStyle: 'short', timeStyle: 'short' },
    word: 'dd/MM/yyyy\u200e,\u00a0HH:mm',
  },
}

/** In the order offered. */
export const FIELD_KINDS = [
  { kind: 'date', label: 'التاريخ' },
  { kind: 'title', label: 'عنوان المستند' },
  { kind: 'author', label: 'الكاتب' },
  { kind: 'pages', label: 'عدد الصفحات' },
  { kind: 'words', label: 'عدد الكلمات' },
  { kind: 'fileName', label: 'اسم الملف' },
] as const
export type FieldKind = (typeof FIELD_KINDS)[number]['kind']

const INSTRUCTIONS: Record<FieldKind, (format: string) => string> = {
  date: format => `DATE \\@ "${knownFormat(format)?.word ?? 'dd/MM/yyyy'}"`,
  title: () => 'TITLE',
  author: () => 'AUTHOR',
  pages: () => 'NUMPAGES',
  words: () => 'NUMWORDS',
  fileName: () => 'FILENAME',
}

// Making a formatter costs more than using it, and a date field is written at every change of the document.
const formatters = new Map<string, Intl.DateTimeFormat>()

export function formatDate(name: string, moment: Date | number = Date.now()): string {
  const known = Object.hasOwn(DATE_FORMATS, name) ? name : 'ar-long'
  let formatter = formatters.get(known)
  if (!formatter) {
    const { locale, style } = DATE_FORMATS[known]
    formatter = new Intl.DateTimeFormat(locale, style)
    formatters.set(known, formatter)
  }
  return formatter.format(moment)
}

/** The instruction that a Word file holds for a field; '' for a kind that Word does not know. */
export function wordFieldInstruction(kind: string, format: string): string {
  return Object.hasOwn(INSTRUCTIONS, kind) ? INSTRUCTIONS[kind as FieldKind](format) : ''
}

function knownFormat(name: string): DateFormat | undefined {
  return Object.hasOwn(DATE_FORMATS, name) ? DATE_FORMATS[name] : undefined
}
