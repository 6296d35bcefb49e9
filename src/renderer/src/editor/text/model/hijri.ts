// Hijri dates with the name of their month, such as ٩ شعبان ١٣٧٤هـ.
import { latinNumerals } from '../../../../../common/digits'

const MONTHS = [
  /^(ال)?محرم$/,
  /^صفر$/,
  /^ربيع ال[اأ]ول$/,
  /^ربيع (ال[اآ]خر|الثاني)$/,
  /^جماد[ىي] ال[اأ]ول[ىي]$/,
  /^جماد[ىي] (ال[اآ]خر[ةه]|الثاني[ةه])$/,
  /^رجب$/,
  /^شعبان$/,
  /^رمضان$/,
  /^شوال$/,
  /^ذ[وي] القعد[ةه]$/,
  /^ذ[وي] الحج[ةه]$/,
]

const DATE = /^(?:\p{L}+[,،]?\s+)?(\d{1,2})\s+(\p{L}[\p{L}\s]*?),?\s+(\d{3,4})\s*(?:هـ?)?$/u
const BEFORE_FIRST = Date.UTC(622, 6, 18)
const DAY = 86_400_000

/**
 * In ms; not a number for other texts. By the calendar of 30 years, which may be a day away from what was seen: for the order of
 * dates, not to write them in another calendar.
 */
export function hijriDay(text: string): number {
  const [, day, name, written] = DATE.exec(latinNumerals(text).replace(/\p{M}/gu, '').trim()) ?? []
  const month = MONTHS.findIndex(known => known.test(name))
  if (month < 0) return Number.NaN
  const year = Number(written)
  const years = (year - 1) * 354 + Math.floor((11 * year + 3) / 30)
  return BEFORE_FIRST + (years + Math.ceil(29.5 * month) + Number(day)) * DAY
}
