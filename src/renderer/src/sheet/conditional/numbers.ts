// Numbers behind conditional looks: colours between two, the places of sorted values, and periods of dates.

import { calendarDate, serialOf, weekday } from '../model/dates'
import type { Color } from '../model/records'

/** The colour at a fraction of the way from one to the other. */
export function mixColor(from: Color, to: Color, fraction: number): Color {
  const [a, b] = [Number.parseInt(from.slice(1, 7), 16), Number.parseInt(to.slice(1, 7), 16)]
  const channel = (shift: number) => {
    const start = (a >> shift) & 255
    return Math.round(start + (((b >> shift) & 255) - start) * fraction) << shift
  }
  return `#${(channel(16) | channel(8) | channel(0)).toString(16).padStart(6, '0')}`
}

/** The value at that part of a sorted list, between two values when it falls there. */
export function percentile(sorted: readonly number[], p: number): number {
  if (!sorted.length) return 0
  const at = (sorted.length - 1) * p
  const low = sorted[Math.floor(at)]
  return low + (sorted[Math.ceil(at)] - low) * (at - Math.floor(at))
}

/** The local calendar's date. */
export function todaySerial(): number {
  const now = new Date()
  return serialOf(now.getFullYear(), now.getMonth(), now.getDate())
}

/** First day and the day after the last, from today's serial. Weeks start on Sunday. */
const PERIODS: Readonly<Record<string, (today: number) => [from: number, to: number]>> = {
  yesterday: today => [today - 1, today],
  today: today => [today, today + 1],
  tomorrow: today => [today + 1, today + 2],
  last7: today => [today - 6, today + 1],
  lastWeek: today => weekFrom(today, -7),
  thisWeek: today => weekFrom(today, 0),
  nextWeek: today => weekFrom(today, 7),
  lastMonth: today => monthFrom(today, -1),
  thisMonth: today => monthFrom(today, 0),
  nextMonth: today => monthFrom(today, 1),
}

function weekFrom(today: number, days: number): [number, number] {
  const start = today - weekday(today) + days
  return [start, start + 7]
}

function monthFrom(today: number, months: number): [number, number] {
  const { year, month } = calendarDate(today)
  return [serialOf(year, month + months, 1), serialOf(year, month + months + 1, 1)]
}

export function matchesDate(serial: number, period: string, today: number): boolean {
  if (!Object.hasOwn(PERIODS, period)) return false
  const [from, to] = PERIODS[period](today)
  return serial >= from && serial < to
}
