// Units: factors for CONVERT, each group with its base unit as 1.

import { fail } from '../define'
import { ERR } from '../values'
import { near } from './numbers'

/**
 * Units that measure the same thing and can be converted into one another. Each key of `metric`
 * must also stand in `factors`, because factorIn multiplies the prefix by the factor found there.
 */
interface Group {
  /** Units that take metric prefixes, with the power that a prefix has in them. */
  metric: Readonly<Record<string, number>>
  /**
   * How many base units one of the unit makes up; the base unit itself has 1.
   */
  factors: Readonly<Record<string, number>>
}

/**
 * Lengths are in metres, as the base of the length group is "m"; areas and volumes below are
 * powers of them.
 */
const INCH = 0.0254
const FOOT = 0.3048
const YARD = 0.9144
const MILE = 1609.344
const SEA_MILE = 1852
const LIGHT_YEAR = 9460730472580800
/**
 * In cubic metres: 231 cubic inches, about 0.003785. The smaller measures below are fractions of
 * it, such as a cup with a sixteenth.
 */
const GALLON = 231 * INCH ** 3
const UK_GALLON = 0.00454609
/**
 * In grams and not kilograms, because the mass group has "g" as its base.
 */
const POUND = 453.59237
/**
 * Metres in one survey foot, about 0.3048006 and so slightly more than FOOT. The survey mile and
 * the US acre are built on it.
 */
const FEET_SURVEYED = 1200 / 3937

/**
 * A unit's name needs to be unique only within its group, since convertUnits looks for a group
 * that knows both names. Several names may share one factor.
 */
const GROUPS: readonly Group[] = [
  {
    metric: { g: 1, u: 1 },
    factors: {
      g: 1,
      u: 1.660538782e-24,
      sg: 14593.902937206363,
      lbm: POUND,
      ozm: POUND / 16,
      grain: 0.06479891,
      cwt: POUND * 100,
      shweight: POUND * 100,
      uk_cwt: POUND * 112,
      lcwt: POUND * 112,
      hweight: POUND * 112,
      stone: POUND * 14,
      ton: POUND * 2000,
      uk_ton: POUND * 2240,
      LTON: POUND * 2240,
      brton: POUND * 2240,
    },
  },
  {
    metric: { m: 1, ang: 1, ly: 1, parsec: 1, pc: 1 },
    factors: {
      m: 1,
      mi: MILE,
      Nmi: SEA_MILE,
      in: INCH,
      ft: FOOT,
      yd: YARD,
      ang: 1e-10,
      ell: 1.143,
      ly: LIGHT_YEAR,
      parsec: 3.0856775812815532e16,
      pc: 3.0856775812815532e16,
      Picapt: INCH / 72,
      Pica: INCH / 72,
      pica: INCH / 6,
      survey_mi: FEET_SURVEYED * 5280,
    },
  },
  {
    metric: { sec: 1, s: 1 },
    factors: { sec: 1, s: 1, mn: 60, min: 60, hr: 3600, day: 86_400, d: 86_400, yr: 31_557_600 },
  },
  {
    metric: { Pa: 1, p: 1, atm: 1, at: 1, mmHg: 1 },
    factors: {
      Pa: 1,
      p: 1,
      atm: 101_325,
      at: 101_325,
      mmHg: 133.322,
      psi: 6894.757293168362,
      Torr: 101_325 / 760,
    },
  },
  {
    metric: { N: 1, dyn: 1, dy: 1, pond: 1 },
    factors: { N: 1, dyn: 1e-5, dy: 1e-5, lbf: 4.4482216152605, pond: 0.00980665 },
  },
  {
    metric: { J: 1, e: 1, c: 1, cal: 1, eV: 1, ev: 1, Wh: 1, wh: 1 },
    factors: {
      J: 1,
      e: 1e-7,
      c: 4.184,
      cal: 4.1868,
      eV: 1.602176487e-19,
      ev: 1.602176487e-19,
      HPh: 2684519.5376961729,
      hh: 2684519.5376961729,
      Wh: 3600,
      wh: 3600,
      flb: 1.3558179483314,
      BTU: 1055.05585262,
      btu: 1055.05585262,
    },
  },
  {
    metric: { W: 1, w: 1 },
    factors: { W: 1, w: 1, HP: 745.6998715822702, h: 745.6998715822702, PS: 735.49875 },
  },
  { metric: { T: 1, ga: 1 }, factors: { T: 1, ga: 1e-4 } },
  {
    metric: { m3: 3, 'm^3': 3, l: 1, L: 1, lt: 1, ang3: 3, 'ang^3': 3 },
    factors: {
      m3: 1,
      'm^3': 1,
      l: 0.001,
      L: 0.001,
      lt: 0.001,
      ang3: 1e-30,
      'ang^3': 1e-30,
      tsp: GALLON / 768,
      tspm: 5e-6,
      tbs: GALLON / 256,
      oz: GALLON / 128,
      cup: GALLON / 16,
      pt: GALLON / 8,
      us_pt: GALLON / 8,
      qt: GALLON / 4,
      gal: GALLON,
      uk_pt: UK_GALLON / 8,
      uk_qt: UK_GALLON / 4,
      uk_gal: UK_GALLON,
      barrel: GALLON * 42,
      bushel: 0.03523907016688,
      ft3: FOOT ** 3,
      'ft^3': FOOT ** 3,
      in3: INCH ** 3,
      'in^3': INCH ** 3,
      yd3: YARD ** 3,
      'yd^3': YARD ** 3,
      mi3: MILE ** 3,
      'mi^3': MILE ** 3,
      Nmi3: SEA_MILE ** 3,
      'Nmi^3': SEA_MILE ** 3,
      ly3: LIGHT_YEAR ** 3,
      'ly^3': LIGHT_YEAR ** 3,
      Picapt3: (INCH / 72) ** 3,
      'Picapt^3': (INCH / 72) ** 3,
      GRT: 100 * FOOT ** 3,
      regton: 100 * FOOT ** 3,
      MTON: 40 * FOOT ** 3,
    },
  },
  {
    metric: { m2: 2, 'm^2': 2, ar: 1, ang2: 2, 'ang^2': 2 },
    factors: {
      m2: 1,
      'm^2': 1,
      ar: 100,
      ha: 10_000,
      ang2: 1e-20,
      'ang^2': 1e-20,
      uk_acre: 4840 * YARD ** 2,
      us_acre: 43_560 * FEET_SURVEYED ** 2,
      ft2: FOOT ** 2,
      'ft^2': FOOT ** 2,
      in2: INCH ** 2,
      'in^2': INCH ** 2,
      yd2: YARD ** 2,
      'yd^2': YARD ** 2,
      mi2: MILE ** 2,
      'mi^2': MILE ** 2,
      Nmi2: SEA_MILE ** 2,
      'Nmi^2': SEA_MILE ** 2,
      ly2: LIGHT_YEAR ** 2,
      'ly^2': LIGHT_YEAR ** 2,
      Morgen: 2500,
      Picapt2: (INCH / 72) ** 2,
      'Picapt^2': (INCH / 72) ** 2,
    },
  },
  { metric: { bit: 1, byte: 1 }, factors: { bit: 1, byte: 8 } },
  {
    metric: { 'm/s': 1, 'm/sec': 1, 'm/h': 1, 'm/hr': 1 },
    factors: {
      'm/s': 1,
      'm/sec': 1,
      'm/h': 1 / 3600,
      'm/hr': 1 / 3600,
      kn: SEA_MILE / 3600,
      admkn: 0.514773333333333,
      mph: MILE / 3600,
    },
  },
]

/**
 * Upper and lower case differ: "M" is a million and "m" a thousandth. Both "da" and "e" stand for
 * ten.
 */
const PREFIXES: Readonly<Record<string, number>> = {
  Y: 1e24,
  Z: 1e21,
  E: 1e18,
  P: 1e15,
  T: 1e12,
  G: 1e9,
  M: 1e6,
  k: 1e3,
  h: 1e2,
  da: 1e1,
  e: 1e1,
  d: 1e-1,
  c: 1e-2,
  m: 1e-3,
  u: 1e-6,
  n: 1e-9,
  p: 1e-12,
  f: 1e-15,
  a: 1e-18,
  z: 1e-21,
  y: 1e-24,
}
/**
 * The order matters, because the place in this list gives the power of 1024: "ki" is the first
 * power, "Mi" the second.
 */
const BINARY = ['ki', 'Mi', 'Gi', 'Ti', 'Pi', 'Ei', 'Zi', 'Yi']

/** To kelvin: what is added first, then the factor. */
const DEGREES: Readonly<Record<string, readonly [number, number]>> = {
  C: [273.15, 1],
  cel: [273.15, 1],
  F: [459.67, 5 / 9],
  fah: [459.67, 5 / 9],
  K: [0, 1],
  kel: [0, 1],
  Rank: [0, 5 / 9],
  Reau: [218.52, 1.25],
}

/**
 * The size of a unit in the group's base, or undefined if the group does not know it. "kWh" is not
 * listed, but it ends with "Wh", and the rest, "k", is a prefix: 3600 * 1000 = 3,600,000 joules.
 */
function factorIn({ factors, metric }: Group, unit: string): number | undefined {
  // Whole names come before any splitting into prefix and base. `Object.hasOwn` keeps names that
  // objects inherit, such as "constructor", from passing as units.
  if (Object.hasOwn(factors, unit)) return factors[unit]
  for (const [base, power] of Object.entries(metric)) {
    if (!unit.endsWith(base)) continue
    const prefix = unit.slice(0, -base.length)
    // The prefix is raised to the unit's own power: "cm2" is 0.01 squared, 0.0001 square metres,
    // and "dm3" is 0.1 cubed, 0.001 cubic metres, the same as a litre.
    if (Object.hasOwn(PREFIXES, prefix)) return factors[base] * PREFIXES[prefix] ** power
    // Powers of 1024 are for the group with bits and bytes alone: "kibyte" is 8 * 1024 = 8192
    // bits.
    if ('byte' in metric && BINARY.includes(prefix))
      return factors[base] * 1024 ** (BINARY.indexOf(prefix) + 1)
  }
  return undefined
}

/**
 * Temperatures go by way of kelvin, as their scales have different zero points and a factor alone
 * would not do. 212 "F" to "C" is (212 + 459.67) * 5 / 9 = 373.15 kelvin, and less 273.15 that is
 * 100.
 */
export function convertUnits(value: number, from: string, to: string): number {
  if (Object.hasOwn(DEGREES, from) && Object.hasOwn(DEGREES, to)) {
    const [offset, factor] = DEGREES[from]
    const [back, unit] = DEGREES[to]
    // The same scale on both sides gives the value back as it came, without any arithmetic.
    return from === to ? value : near(((value + offset) * factor) / unit - back)
  }
  for (const group of GROUPS) {
    // Both names must be found in the same group, as one name can mean different things: "pc"
    // beside "m" is a parsec, but beside "J" it is read as "c" with the prefix "p".
    const source = factorIn(group, from)
    const target = factorIn(group, to)
    // To the base and from there to the target: 1 "mi" to "km" is 1609.344 / 1000 = 1.609344.
    if (source !== undefined && target !== undefined) return near(value * (source / target))
  }
  // An unknown unit ends here just as two units without a common group do, with #N/A.
  return fail(ERR.na)
}
