// The fields of linked records: their order, labels and number formats.

import type { LinkedRecord } from '../model/records'

export interface LinkedField {
  key: string
  label: string
}

/**
 * The order of the entries is the order in which fieldsOf lists them, and the keys must match
 * those that the services put into a record's fields.
 */
const FIELD_LABELS: Readonly<Record<LinkedRecord['type'], Readonly<Record<string, string>>>> = {
  stock: {
    price: 'السعر',
    change: 'التغيّر',
    changePercent: 'نسبة التغيّر',
    previousClose: 'الإغلاق السابق',
    dayHigh: 'أعلى سعر اليوم',
    dayLow: 'أدنى سعر اليوم',
    yearHigh: 'أعلى سعر خلال 52 أسبوعًا',
    yearLow: 'أدنى سعر خلال 52 أسبوعًا',
    volume: 'حجم التداول',
    currency: 'العملة',
    exchange: 'البورصة',
    name: 'الاسم',
    ticker: 'الرمز',
    lastTrade: 'وقت آخر تداول',
  },
  currency: { price: 'السعر', from: 'من العملة', to: 'إلى العملة', name: 'الاسم', lastTrade: 'آخر تحديث' },
}

const AMOUNTS = ['price', 'change', 'previousClose', 'dayHigh', 'dayLow', 'yearHigh', 'yearLow']

/**
 * Keys without an entry, such as name or lastTrade, have no number format. The percent format
 * expects a fraction: 0.222222 shows as 22.22%.
 */
export const FIELD_FORMATS: ReadonlyMap<string, string> = new Map([
  ...AMOUNTS.map(key => [key, '#,##0.00'] as const),
  ['changePercent', '0.00%'],
  ['volume', '#,##0'],
])

/**
 * A type without a table gives no labels instead of throwing.
 */
const labelsOf = ({ type }: LinkedRecord) => Object.entries(FIELD_LABELS[type] ?? {})

/** Those that the record holds. */
export function fieldsOf(record: LinkedRecord | undefined): LinkedField[] {
  if (!record?.fields) return []
  // Tests for the key and not its value, so a change of 0 or an empty exchange is still listed.
  return labelsOf(record).flatMap(([key, label]) => (key in record.fields ? { key, label } : []))
}

export function labelOf(record: LinkedRecord, key: string): string {
  // A key without a label stands for itself.
  return labelsOf(record).find(([each]) => each === key)?.[1] ?? key
}
