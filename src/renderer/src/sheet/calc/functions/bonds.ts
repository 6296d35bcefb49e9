// Bonds: prices, yields and durations of securities with coupons, and depreciation by accounting periods.

import { addMonths, calendarDate, serialOf } from '../../model/dates'
import { type FunctionTable, fail } from '../define'
import { needSteps } from '../effort'
import { ERR } from '../values'
import { isLeap } from './dates'
import { MOST_PERIODS } from './finance'
import { rootBetween } from './numbers'

/** Years of 360 days in which every month has 30; February's end is no exception. */
function days360(from: number, to: number): number {
  const a = calendarDate(from)
  const b = calendarDate(to)
  const first = Math.min(a.day, 30)
  // An end on the 31st counts as the 30th only if the start is the 30th or 31st: 31 January to 31
  // March is 60 days, 15 January to 31 March is 76.
  const last = b.day === 31 && first === 30 ? 30 : b.day
  return 360 * (b.year - a.year) + 30 * (b.month - a.month) + last - first
}

const is360 = (basis: number) => basis === 0 || basis === 4

/**
 * Serial numbers may carry a time of day, which is cut off so that whole days are counted.
 */
const dayCount = (from: number, to: number, basis: number) =>
  is360(basis) ? days360(from, to) : Math.floor(to) - Math.floor(from)

function yearDays(serial: number, basis: number): number {
  if (is360(basis) || basis === 2) return 360
  if (basis === 3) return 365
  // The year of this one date decides, even where a term runs over several years.
  return isLeap(calendarDate(serial).year) ? 366 : 365
}

interface Coupons {
  /** The last coupon date on or before settlement, and the first after it. */
  previous: number
  next: number
  /** Coupon dates left, maturity included. */
  count: number
}

function coupons(settlement: number, maturity: number, frequency: number): Coupons {
  const end = Math.floor(maturity)
  // Coupons of a security that ends with a month are due at the ends of months.
  const isMonthEnd = calendarDate(end + 1).day === 1
  // Counts from maturity each time, not from the coupon date found before, so a day cut short by a
  // short month is not carried on to the next date.
  const back = (periods: number) => {
    const date = addMonths(end, (-periods * 12) / frequency)
    if (!isMonthEnd) return date
    const { year, month } = calendarDate(date)
    // Day 0 of the following month is the last day of this one. Maturity on 28 February 2025 with
    // two coupons a year thus gives 31 August and not the 28th.
    return serialOf(year, month + 1, 0)
  }
  let n = 0
  // Stops at the first date that is not after settlement. With maturity on 1 January 2026, two
  // coupons a year and settlement on 1 March 2025, n ends at 1: previous is 1 January 2025, next 1
  // July 2025 and count 2.
  while (back(n + 1) > settlement) n++
  return { previous: back(n + 1), next: back(n), count: n + 1 }
}

/** A term has an end after its start, and the amounts that go with it are more than nothing. */
function checkTerm(from: number, to: number, basis: number, ...amounts: number[]): void {
  // Whole days are compared, so two times on the same day are not a term.
  const isTerm = from >= 0 && Math.floor(from) < Math.floor(to) && basis >= 0 && basis <= 4
  if (!isTerm || !amounts.every(amount => amount > 0)) fail(ERR.num)
}

function check(settlement: number, maturity: number, frequency: number, basis: number): void {
  checkTerm(settlement, maturity, basis)
  if (![1, 2, 4].includes(frequency)) fail(ERR.num)
}

/** The schedule with the days of its current period, and of the parts before and after settlement. */
function schedule(settlement: number, maturity: number, frequency: number, basis: number) {
  const dates = coupons(settlement, maturity, frequency)
  const { previous, next } = dates
  const isActual = basis === 1 || ![0, 2, 3, 4].includes(basis)
  // Actual days vary from period to period, while the other bases use an even share of the year:
  // 182.5 days for basis 3 with two coupons.
  const period = isActual ? next - previous : (basis === 3 ? 365 : 360) / frequency
  const passed = dayCount(previous, settlement, basis)
  // With 30-day months the two parts add up to the period. With the other bases the real days to
  // the next coupon count, so the sum may differ from `period`.
  const left = is360(basis) ? period - passed : next - Math.floor(settlement)
  return { ...dates, period, passed, left }
}

function bondPrice(
  settlement: number,
  maturity: number,
  rate: number,
  annual: number,
  redemption: number,
  frequency: number,
  basis: number,
): number {
  const { count, period, passed, left } = schedule(settlement, maturity, frequency, basis)
  const coupon = (100 * rate) / frequency
  // The buyer owes the seller the interest since the last coupon, so this part is taken off the
  // price in both branches.
  const accrued = (coupon * passed) / period
  // With one coupon left, the last payment is discounted with simple interest; with more, interest
  // is compounded by period.
  if (count === 1) {
    return (redemption + coupon) / (1 + (((period - passed) / period) * annual) / frequency) - accrued
  }
  const discount = (periods: number) => (1 + annual / frequency) ** periods
  // The redemption comes with the last coupon, count - 1 whole periods after the next one.
  let price = redemption / discount(count - 1 + left / period)
  for (let k = 0; k < count; k++) price += coupon / discount(k + left / period)
  return price - accrued
}

function bondYield(
  settlement: number,
  maturity: number,
  rate: number,
  price: number,
  redemption: number,
  frequency: number,
  basis: number,
): number {
  const gap = (annual: number) =>
    bondPrice(settlement, maturity, rate, annual, redemption, frequency, basis) - price
  let high = 10
  // The price falls as the yield rises, so the upper end grows tenfold until the price there is no
  // longer above the wanted one, or the limit is reached.
  while (gap(high) > 0 && high < 1e6) high *= 10
  // The lower end of -0.99 keeps the base of the powers in bondPrice above 0.
  const found = rootBetween(gap, -0.99, high)
  // What the search finds is priced again before it counts. For a price of 100 it may be off by
  // 1e-7.
  return found !== null && Math.abs(gap(found)) <= 1e-9 * Math.max(1, price) ? found : fail(ERR.num)
}

function macaulay(
  settlement: number,
  maturity: number,
  rate: number,
  annual: number,
  frequency: number,
  basis: number,
): number {
  check(settlement, maturity, frequency, basis)
  const { count, period, left } = schedule(settlement, maturity, frequency, basis)
  let total = 0
  let weighted = 0
  for (let k = 0; k < count; k++) {
    const time = k + left / period
    // The last flow also pays back the 100 of face value.
    const flow = (100 * rate) / frequency + (k === count - 1 ? 100 : 0)
    const value = flow / (1 + annual / frequency) ** time
    total += value
    weighted += time * value
  }
  // Times were counted in coupon periods; dividing by the frequency makes them years.
  return weighted / total / frequency
}

type Schedule = ReturnType<typeof schedule>
const fromSchedule = (answer: (dates: Schedule) => number) => {
  return (settlement: number, maturity: number, frequency: number, basis = 0) => {
    // Has to come before the schedule, because coupons divides by the frequency and counts back
    // from a maturity that must lie after settlement.
    check(settlement, maturity, frequency, basis)
    return answer(schedule(settlement, maturity, frequency, basis))
  }
}

/** The parts of a year that securities paying interest at maturity count with. */
function parts(settlement: number, maturity: number, issue: number, basis: number) {
  checkTerm(settlement, maturity, basis)
  if (issue > settlement) fail(ERR.num)
  // The three parts share the year of settlement as divisor, even if the issue lies in another
  // year.
  const year = yearDays(settlement, basis)
  return {
    left: dayCount(settlement, maturity, basis) / year,
    whole: dayCount(issue, maturity, basis) / year,
    passed: dayCount(issue, settlement, basis) / year,
  }
}

function yearsLeft(settlement: number, maturity: number, basis: number, ...amounts: number[]): number {
  checkTerm(settlement, maturity, basis, ...amounts)
  return dayCount(settlement, maturity, basis) / yearDays(settlement, basis)
}

function evenDepreciation(
  cost: number,
  purchased: number,
  firstEnd: number,
  salvage: number,
  at: number,
  rate: number,
  basis = 0,
): number {
  const full = cost * rate
  const first = yearsLeft(purchased, firstEnd, basis, cost, rate) * full
  const room = cost - salvage
  const period = Math.trunc(at)
  if (period === 0) return Math.min(first, room)
  // Full amounts until the room is used up, then the rest, then 0. Cost 1000, salvage 100, rate
  // 0.3 and half a first year give 150, then 300, 300, 150 and 0, which add up to the room of 900.
  return Math.max(0, Math.min(full, room - first - (period - 1) * full))
}

function decliningDepreciation(
  cost: number,
  purchased: number,
  firstEnd: number,
  salvage: number,
  at: number,
  rate: number,
  basis = 0,
): number {
  // The loop below runs once for each period, so its length is limited before it starts.
  if (at > MOST_PERIODS) return fail(ERR.num)
  needSteps(at * 5)
  const life = 1 / rate
  // The shorter the life, the smaller the factor: a rate of 0.2 means 5 years and a factor of 2,
  // so 0.4 of the value goes each period.
  const faster = rate * (life < 3 ? 1 : life < 5 ? 1.5 : life <= 6 ? 2 : 2.5)
  // Amounts are rounded to whole units, and the rounded ones reduce the value. Cost 1000, rate 0.2
  // and half a first year give 200, then 320 of the 800 left, then 192 of 480.
  let amount = Math.round(yearsLeft(purchased, firstEnd, basis, cost, rate) * cost * faster)
  let value = cost - amount
  for (let period = 1; period <= Math.trunc(at); period++) {
    amount = Math.round(value * faster)
    value -= amount
    // Ends at the first period that takes the value below salvage, so that period and the later
    // ones give 0.
    if (value < salvage) return 0
  }
  return amount
}

const BASIS = 'i~'

export const BONDS: FunctionTable = {
  PRICE: [
    `n n n n n n ${BASIS}`,
    (settlement, maturity, rate, annual, redemption, frequency, basis = 0) => {
      check(settlement, maturity, frequency, basis)
      if (annual < 0 || rate < 0 || redemption <= 0) return fail(ERR.num)
      return bondPrice(settlement, maturity, rate, annual, redemption, frequency, basis)
    },
  ],
  YIELD: [
    `n n n n n n ${BASIS}`,
    (settlement, maturity, rate, price, redemption, frequency, basis = 0) => {
      check(settlement, maturity, frequency, basis)
      if (price <= 0 || redemption <= 0) return fail(ERR.num)
      return bondYield(settlement, maturity, rate, price, redemption, frequency, basis)
    },
  ],
  DURATION: [
    `n n n n n ${BASIS}`,
    (s, m, rate, annual, f, basis = 0) => macaulay(s, m, rate, annual, f, basis),
  ],
  MDURATION: [
    `n n n n n ${BASIS}`,
    (s, m, rate, annual, f, basis = 0) => macaulay(s, m, rate, annual, f, basis) / (1 + annual / f),
  ],
  COUPNUM: [`n n n ${BASIS}`, fromSchedule(({ count }) => count)],
  COUPNCD: [`n n n ${BASIS}`, fromSchedule(({ next }) => next)],
  COUPPCD: [`n n n ${BASIS}`, fromSchedule(({ previous }) => previous)],
  COUPDAYS: [`n n n ${BASIS}`, fromSchedule(({ period }) => period)],
  COUPDAYBS: [`n n n ${BASIS}`, fromSchedule(({ passed }) => passed)],
  COUPDAYSNC: [`n n n ${BASIS}`, fromSchedule(({ left }) => left)],
  INTRATE: [
    `n n n n ${BASIS}`,
    (settlement, maturity, investment, redemption, basis = 0) =>
      (redemption - investment) / investment / yearsLeft(settlement, maturity, basis, investment, redemption),
  ],
  RECEIVED: [
    `n n n n ${BASIS}`,
    (settlement, maturity, investment, discount, basis = 0) => {
      const lost = discount * yearsLeft(settlement, maturity, basis, investment, discount)
      // A discount that eats up the whole amount would leave a divisor of 0 or less. With 950
      // invested and 0.05 lost, the answer is 950 / 0.95 = 1000.
      return lost >= 1 ? fail(ERR.num) : investment / (1 - lost)
    },
  ],
  YIELDDISC: [
    `n n n n ${BASIS}`,
    (settlement, maturity, price, redemption, basis = 0) =>
      (redemption - price) / price / yearsLeft(settlement, maturity, basis, price, redemption),
  ],
  PRICEMAT: [
    `n n n n n ${BASIS}`,
    (settlement, maturity, issue, rate, annual, basis = 0) => {
      const { left, whole, passed } = parts(settlement, maturity, issue, basis)
      if (rate < 0 || annual < 0) return fail(ERR.num)
      // Face value and interest for the whole term are discounted over the time left, then the
      // interest already earned at settlement is taken off.
      return (100 + whole * rate * 100) / (1 + left * annual) - passed * rate * 100
    },
  ],
  YIELDMAT: [
    `n n n n n ${BASIS}`,
    (settlement, maturity, issue, rate, price, basis = 0) => {
      const { left, whole, passed } = parts(settlement, maturity, issue, basis)
      if (rate < 0 || price <= 0) return fail(ERR.num)
      // The formula of PRICEMAT solved for the yield, with amounts for 1 of face value, hence
      // price / 100.
      return ((1 + whole * rate) / (price / 100 + passed * rate) - 1) / left
    },
  ],
  ACCRINTM: [
    `n n n n~ ${BASIS}`,
    (issue, settlement, rate, par = 1000, basis = 0) =>
      par * rate * yearsLeft(issue, settlement, basis, rate, par),
  ],
  AMORLINC: [`n n n n n n ${BASIS}`, evenDepreciation],
  AMORDEGRC: [`n n n n n n ${BASIS}`, decliningDepreciation],
}
