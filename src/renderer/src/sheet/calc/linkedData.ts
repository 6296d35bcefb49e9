// Linked data: the fields of a stock or a pair of currencies that a cell holds, by their names in two languages.

import type { CellValue, LinkedRecord } from '../model/records'
import type { Engine } from './engine'
import { ERR, type Ref } from './values'

export const FIELD_NAMES: Readonly<
  Record<LinkedRecord['type'], Readonly<Record<string, readonly string[]>>>
> = {
  stock: {
    price: ['Price', 'السعر'],
    // Arabic data: a formula may leave the shadda out.
    change: ['Change', 'التغيّر', 'التغير'],
    // Arabic data: likewise.
    changePercent: ['Change (%)', 'Change%', 'نسبة التغيّر', 'نسبة التغير'],
    previousClose: ['Previous close', 'الإغلاق السابق'],
    dayHigh: ['High', 'أعلى سعر اليوم'],
    dayLow: ['Low', 'أدنى سعر اليوم'],
    yearHigh: ['52 week high', 'أعلى سعر خلال 52 أسبوعًا'],
    yearLow: ['52 week low', 'أدنى سعر خلال 52 أسبوعًا'],
    volume: ['Volume', 'حجم التداول'],
    currency: ['Currency', 'العملة'],
    exchange: ['Exchange', 'البورصة'],
    name: ['Name', 'الاسم'],
    ticker: ['Ticker symbol', 'Ticker', 'الرمز'],
    lastTrade: ['Last trade time', 'وقت آخر تداول'],
  },
  currency: {
    price: ['Price', 'Rate', 'السعر'],
    from: ['From currency', 'من العملة'],
    to: ['To currency', 'إلى العملة'],
    name: ['Name', 'الاسم'],
    lastTrade: ['Last trade time', 'آخر تحديث'],
  },
}

const plain = (name: string) => name.toLowerCase().replace(/\s/g, '')

/** The field of the linked data in a reference's first cell. */
export function linkedField(engine: Engine, { sheet, range }: Ref, name: string): CellValue {
  const cells = engine.cellsOf(sheet)
  engine.valueAt(cells, range.top, range.left)
  engine.noteTopic('looks') // a new quote changes the record, not the cell's value
  const record = cells.record(range.top, range.left)?.dt
  if (!record) return ERR.value
  const wanted = plain(name)
  const key = Object.keys(record.fields).find(field => plain(field) === wanted)
  if (key) return record.fields[key]
  const known = Object.entries(FIELD_NAMES[record.type] ?? {}).find(([, names]) =>
    names.some(each => plain(each) === wanted),
  )
  return (known && record.fields[known[0]]) ?? ERR.na
}
