// Finance: loans, savings, returns and depreciation.

import type { CellValue } from '../../model/records'
import { type FunctionTable, fail, sound } from '../define'
import { needSteps } from '../effort'
import { ERR, type Rows, toNumber } from '../values'
import { yearPart } from './dates'
import { failOn, numbersIn, roundTo, sum } from './numbers'
import { rateWhere } from './rates'

/** What one paid in each period grows to. */
const growth = (rate: number, periods: number) =>
  rate ? Math.expm1(periods * Math.log1p(rate)) / rate : periods

function futureValue(rate: number, periods: number, payment: number, present = 0, type = 0): number {
  // A type other than 0 means payments at the start of each period, so each one earns interest for
  // one period more.
  const due = type ? 1 + rate : 1
  // This and the next three functions solve one balance: what is present, grown, plus the grown
  // payments plus the future value equals 0. Money paid out is negative. At a rate of 0.1, two
  // payments of -100 grow by 2.1 to 210.
  return -(present * (1 + rate) ** periods + payment * due * growth(rate, periods))
}

function presentValue(rate: number, periods: number, payment: number, future = 0, type = 0): number {
  const due = type ? 1 + rate : 1
  return -(future + payment * due * growth(rate, periods)) / (1 + rate) ** periods
}

function payment(rate: number, periods: number, present: number, future = 0, type = 0): number {
  const due = type ? 1 + rate : 1
  // Without interest the growth is the number of periods, so 1000 over 10 periods gives -100.
  return -(future + present * (1 + rate) ** periods) / (due * growth(rate, periods))
}

function periods(rate: number, paid: number, present: number, future = 0, type = 0): number {
  // Without interest the formula below would be 0 / 0.
  if (!rate) return -(present + future) / paid
  const due = paid * (type ? 1 + rate : 1)
  // Comes from solving the balance for (1 + rate) ** periods and taking logarithms.
  return Math.log((due - future * rate) / (due + present * rate)) / Math.log1p(rate)
}

function interest(
  rate: number,
  period: number,
  count: number,
  present: number,
  future = 0,
  type = 0,
): number {
  if (period < 1 || period >= count + 1) return fail(ERR.num)
  // The first payment at the start comes before any interest has arisen.
  if (type && period === 1) return 0
  const paid = payment(rate, count, present, future, type)
  // What is owed when the period begins. For payments at the start, the balance is taken one
  // period earlier and the payment made at that moment is then added, since futureValue does not
  // yet contain it.
  const owed = futureValue(rate, type ? period - 2 : period - 1, paid, present, type)
  // The result has the sign of a payment: of 1000 at 0.1 the first period gives -100.
  return (type ? owed - paid : owed) * rate
}

const principal = (rate: number, period: number, count: number, present: number, future = 0, type = 0) =>
  payment(rate, count, present, future, type) - interest(rate, period, count, present, future, type)

/** More would hold the window, and neither a loan nor a machine has as many. */
export const MOST_PERIODS = 1_000_000
/** Of a loan's interest in one period. */
const PERIOD_STEPS = 50

/**
 * Takes interest or principal, which share their parameters, and returns a function that adds up
 * one of them over a range of periods.
 */
const cumulative =
  (part: typeof interest) =>
  (rate: number, count: number, present: number, from: number, to: number, type: number) => {
    if (rate <= 0 || count <= 0 || present <= 0 || from < 1 || to < from || to > count) return fail(ERR.num)
    if ((type !== 0 && type !== 1) || to - from > MOST_PERIODS) return fail(ERR.num)
    // The work is declared before the loop starts, because each period computes its payment and
    // balance anew.
    needSteps((to - from) * PERIOD_STEPS)
    let total = 0
    // A fractional start moves up to the next whole period: 2.5 begins with 3.
    for (let period = Math.ceil(from); period <= to; period++)
      total += part(rate, period, count, present, 0, type)
    return total
  }

function annuityRate(
  count: number,
  paid: number,
  present: number,
  future = 0,
  type = 0,
  guess = 0.1,
): number {
  if (count <= 0) return fail(ERR.num)
  // The terms are those of the balance in futureValue, handed over one by one. The rate wanted is
  // the one at which they cancel out.
  return rateWhere(
    rate => [present * (1 + rate) ** count, paid * (type ? 1 + rate : 1) * growth(rate, count), future],
    guess,
  )
}

function internalRate(values: readonly number[], guess = 0.1): number {
  // Amounts of a single sign cannot cancel at any rate, so the search is not started.
  if (!values.some(x => x > 0) || !values.some(x => x < 0)) return fail(ERR.num)
  // The first amount is not discounted here, whereas netValue discounts it by one period.
  return rateWhere(rate => values.map((value, i) => value / (1 + rate) ** i), guess)
}

/**
 * Runs from the last value to the first, discounting the total once at each step, so no powers are
 * needed. For 110 and 121 at 0.1: 121 / 1.1 = 110, then (110 + 110) / 1.1 = 200.
 */
const netValue = (rate: number, values: readonly number[]) =>
  values.reduceRight((total, value) => (value + total) / (1 + rate), 0)

/** Payments with their days, counted from the first one. */
function dated(values: Rows, dates: Rows): { amounts: number[]; years: number[] } {
  const amounts = values.flat().map(value => sound(toNumber(value)))
  const days = dates.flat().map((value: CellValue) => Math.floor(sound(toNumber(value))))
  // Amounts and days are matched by position, so the counts must agree. The first day is the zero
  // of the time scale, and none may come before it; the others may stand in any order.
  if (amounts.length !== days.length || days.some(day => day < days[0])) return fail(ERR.num)
  // A year counts as 365 days, leap years included.
  return { amounts, years: days.map(day => (day - days[0]) / 365) }
}

const datedWorth = (rate: number, { amounts, years }: ReturnType<typeof dated>) =>
  amounts.map((amount, i) => amount / (1 + rate) ** years[i])

function datedRate(values: Rows, dates: Rows, guess = 0.1): number {
  const flow = dated(values, dates)
  if (!flow.amounts.some(x => x > 0) || !flow.amounts.some(x => x < 0)) return fail(ERR.num)
  return rateWhere(rate => datedWorth(rate, flow), guess)
}

function modifiedRate(values: readonly number[], borrowed: number, invested: number): number {
  const n = values.length
  // Spending is discounted at the borrowing rate and income at the investing rate, each with zeros
  // in place of the other so that the positions in time stay the same.
  const out = netValue(
    borrowed,
    values.map(x => Math.min(x, 0)),
  )
  const back = netValue(
    invested,
    values.map(x => Math.max(x, 0)),
  )
  if (!out || !back) return fail(ERR.div0)
  // netValue discounts one period too many. The factor 1 + borrowed undoes that for the spending,
  // and the power n carries the income to the last date, n - 1 periods after the first. With both
  // rates 0, the values -100, 0 and 121 give 1.21 ** (1 / 2) - 1 = 0.1.
  return ((-back * (1 + invested) ** n) / (out * (1 + borrowed))) ** (1 / (n - 1)) - 1
}

// Depreciation

function fixedDeclining(cost: number, salvage: number, life: number, period: number, months = 12): number {
  if (cost < 0 || salvage < 0 || life <= 0 || period < 1 || months < 1 || months > 12) return fail(ERR.num)
  // A shortened first year pushes the rest into one extra period: a life of 5 with 6 months allows
  // period 6.
  if (period > life + (months < 12 ? 1 : 0) || period > MOST_PERIODS) return fail(ERR.num)
  needSteps(period)
  // The rate is rounded to three places before use. A cost of 1000, salvage of 100 and life of 5
  // give 0.369. A cost of 0 would divide by zero.
  const rate = cost ? roundTo(1 - (salvage / cost) ** (1 / life), 3) : 0
  // The first year counts only its months: 1000 * 0.369 * 6 / 12 = 184.5.
  let lost = (cost * rate * months) / 12
  if (period < 2) return lost
  let last = lost
  for (let i = 2; i <= period; i++) {
    // Each period takes its share of what is left, so all the earlier ones have to be run through.
    last = (cost - lost) * rate
    // The extra period gets the months that the first year left out.
    if (i > life) last *= (12 - months) / 12
    lost += last
  }
  return last
}

function doubleDeclining(cost: number, salvage: number, life: number, period: number, factor = 2): number {
  if (cost < 0 || salvage < 0 || life <= 0 || period < 1 || period > life || factor <= 0) return fail(ERR.num)
  // Capped at 1, since a short life with a large factor would otherwise make the remaining value
  // negative.
  const rate = Math.min(1, factor / life)
  const value = (end: number) => Math.max(salvage, cost * (1 - rate) ** end)
  // The loss is the fall in value over the period, and the value stops at the salvage. For 1000,
  // 100 and a life of 5, period 1 loses 1000 - 600 = 400, and period 5 loses 129.6 - 100 = 29.6.
  // The outer limits give 0 when the salvage exceeds the cost.
  return Math.max(0, Math.min(value(period - 1), cost) - value(period))
}

/** The declining amount of each period, or the even one where that is larger. */
function vdb(
  cost: number,
  salvage: number,
  life: number,
  from: number,
  to: number,
  factor = 2,
  staysDeclining: CellValue = false,
): number {
  if (cost < 0 || salvage < 0 || life <= 0 || factor <= 0) return fail(ERR.num)
  if (from < 0 || from > to || to > life || to > MOST_PERIODS) return fail(ERR.num)
  // Counted up to the end and not from the start, because the loop begins at period 0 whatever the
  // window is.
  needSteps(to * 5)
  const canSwitch = !(staysDeclining === true || toNumber(staysDeclining) === 1)
  let value = cost
  let total = 0
  for (let i = 0; i < Math.ceil(to); i++) {
    // The first term stops the value from falling below the salvage.
    const declining = Math.min(value - salvage, (value * factor) / life)
    // Spreads what is left evenly over the remaining life. The divisor stays above 0 because i is
    // below to, and to is at most life.
    const even = (value - salvage) / (life - i)
    const amount = canSwitch && even > declining ? even : declining
    // The part of this period that lies inside from..to. From 0.5 to 2, the first period counts
    // half and the second fully.
    const share = Math.min(i + 1, to) - Math.max(i, from)
    if (share > 0) total += amount * share
    // The value falls by the whole amount even outside the window, since later periods build on
    // it.
    value -= amount
  }
  return total
}

// Fractions of dollars, and securities sold below their value

const places = (fraction: number) => 10 ** Math.ceil(Math.log10(fraction))
/**
 * The denominator loses its fraction, so 16.9 counts as 16. Below 1 nothing would be left to
 * divide by.
 */
const fractionOf = (fraction: number) =>
  fraction < 0 ? fail(ERR.num) : fraction < 1 ? fail(ERR.div0) : Math.trunc(fraction)

/** Days to maturity of a treasury bill: a year at most. */
function billDays(settlement: number, maturity: number): number {
  const days = Math.floor(maturity) - Math.floor(settlement)
  return days <= 0 || days > 366 ? fail(ERR.num) : days
}

function billEquivalent(settlement: number, maturity: number, discount: number): number {
  const days = billDays(settlement, maturity)
  if (discount <= 0) return fail(ERR.num)
  // Up to half a year the yield is simple: the discount on 360 days is restated on the price paid
  // and 365 days.
  if (days <= 182) return (365 * discount) / (360 - discount * days)
  const price = 1 - (discount * days) / 360
  const years = days / 365
  // Beyond half a year, interest is taken to be paid once after six months, which makes a
  // quadratic equation in the yield; this is its positive root. The divisor is above 0 because at
  // 183 days 2 * years is already more than 1.
  return (-2 * years + 2 * Math.sqrt(years ** 2 - (2 * years - 1) * (1 - 1 / price))) / (2 * years - 1)
}

const timeLeft = (settlement: number, maturity: number, basis: number) =>
  settlement < maturity ? yearPart(settlement, maturity, basis) : fail(ERR.num)

const ordered = (first: Rows, ...more: Rows[]) => {
  const values = [first, ...more].flat(2)
  // Runs before the filter, which would silently drop whatever is not a number. Dropped cells
  // leave no gap, so in NPV the next number moves one period earlier.
  values.forEach(failOn)
  return values.filter((value): value is number => typeof value === 'number')
}

/**
 * Optional arguments get their defaults in the functions themselves. XNPV demands a rate above -1,
 * since its fractional powers of a negative base would be NaN. CUMIPMT and CUMPRINC are one loop
 * over two different parts, and NOMINAL undoes EFFECT.
 */
export const FINANCE: FunctionTable = {
  PMT: ['n n n n? n?', payment],
  FV: ['n n n n? n?', futureValue],
  PV: ['n n n n? n?', presentValue],
  NPER: ['n n n n? n?', periods],
  RATE: ['n n n n? n? n~', annuityRate],
  IPMT: ['n n n n n? n?', interest],
  PPMT: ['n n n n n? n?', principal],
  CUMIPMT: ['n n n n n n', cumulative(interest)],
  CUMPRINC: ['n n n n n n', cumulative(principal)],
  ISPMT: ['n n n n', (rate, period, count, present) => present * rate * (period / count - 1)],
  NPV: ['n ... r', (rate, first, ...more) => netValue(rate, ordered(first, ...more))],
  IRR: ['r n~', (values, guess) => internalRate(numbersIn(values), guess)],
  MIRR: ['r n n', (values, borrowed, invested) => modifiedRate(numbersIn(values), borrowed, invested)],
  XNPV: [
    'n r r',
    (rate, values, dates) => (rate > -1 ? sum(datedWorth(rate, dated(values, dates))) : fail(ERR.num)),
  ],
  XIRR: ['r r n~', datedRate],
  FVSCHEDULE: ['n r', (start, rates) => ordered(rates).reduce((total, rate) => total * (1 + rate), start)],
  EFFECT: [
    'n i',
    (rate, count) => (rate > 0 && count >= 1 ? (1 + rate / count) ** count - 1 : fail(ERR.num)),
  ],
  NOMINAL: [
    'n i',
    (rate, count) => (rate > 0 && count >= 1 ? ((1 + rate) ** (1 / count) - 1) * count : fail(ERR.num)),
  ],
  PDURATION: [
    'n n n',
    (rate, present, future) =>
      rate > 0 && present > 0 && future > 0 ? Math.log(future / present) / Math.log1p(rate) : fail(ERR.num),
  ],
  RRI: [
    'n n n',
    (count, present, future) =>
      count > 0 && present ? (future / present) ** (1 / count) - 1 : fail(ERR.num),
  ],

  SLN: ['n n n', (cost, salvage, life) => (life ? (cost - salvage) / life : fail(ERR.div0))],
  SYD: [
    'n n n n',
    (cost, salvage, life, period) =>
      life > 0 && period >= 1 && period <= life
        ? ((cost - salvage) * (life - period + 1) * 2) / (life * (life + 1))
        : fail(ERR.num),
  ],
  DB: ['n n n n n?', fixedDeclining],
  DDB: ['n n n n n?', doubleDeclining],
  VDB: ['n n n n n n~ e~', vdb],

  DOLLARDE: [
    'n n',
    (price, fraction) => {
      const f = fractionOf(fraction)
      // The decimals of the price are read as a numerator with as many places as the denominator
      // needs: 1.02 in sixteenths is 1 + 0.02 * 100 / 16 = 1.125.
      return Math.trunc(price) + ((price % 1) * places(f)) / f
    },
  ],
  DOLLARFR: [
    'n n',
    (price, fraction) => {
      const f = fractionOf(fraction)
      // The way back: 1.125 becomes 1 + 0.125 * 16 / 100 = 1.02.
      return Math.trunc(price) + ((price % 1) * f) / places(f)
    },
  ],
  DISC: [
    'n n n n i?',
    (settlement, maturity, price, redemption, basis = 0) =>
      price > 0 && redemption > 0
        ? (redemption - price) / redemption / timeLeft(settlement, maturity, basis)
        : fail(ERR.num),
  ],
  PRICEDISC: [
    'n n n n i?',
    (settlement, maturity, discount, redemption, basis = 0) =>
      discount > 0 && redemption > 0
        ? redemption * (1 - discount * timeLeft(settlement, maturity, basis))
        : fail(ERR.num),
  ],
  ACCRINT: [
    'n n n n n~ n i? b?',
    (issue, _first, settlement, rate, par = 1000, frequency = 1, basis = 0) =>
      rate > 0 && par > 0 && [1, 2, 4].includes(frequency)
        ? par * rate * timeLeft(issue, settlement, basis)
        : fail(ERR.num),
  ],
  TBILLEQ: ['n n n', billEquivalent],
  TBILLPRICE: [
    'n n n',
    (settlement, maturity, discount) => {
      // The discount runs over a year of 360 days: 0.08 for 90 days takes off 2 and leaves 98. A
      // large discount over a long time could reach 0 or less, which the next line refuses.
      const price = 100 * (1 - (discount * billDays(settlement, maturity)) / 360)
      return discount > 0 && price > 0 ? price : fail(ERR.num)
    },
  ],
  TBILLYIELD: [
    'n n n',
    (settlement, maturity, price) =>
      price > 0 ? (((100 - price) / price) * 360) / billDays(settlement, maturity) : fail(ERR.num),
  ],
}
