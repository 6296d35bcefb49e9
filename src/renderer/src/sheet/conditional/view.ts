// Conditional looks: what the rules of a sheet give its cells, worked out once for one drawing.

import { cellOrder } from '../../../../common/textOrder'
import { inRange } from '../model/address'
import { provideCondLooks } from '../model/cellLook'
import type { Evaluator } from '../model/evaluator'
import type { CellRange, CellStyle, CellValue, Color, CondRule } from '../model/records'
import { textKey } from '../model/text/sameText'
import { compareNear, toText } from '../model/values'
import type { Sheet } from '../model/workbook'
import { FilledFormula } from './filledFormula'
import { matchesDate, mixColor, percentile, todaySerial } from './numbers'
import { BAR_COLORS, COLOR_SCALES, iconSet, NEGATIVE_BAR } from './rules'
import { type CondStats, isEmpty, joinedStats, keptStats } from './stats'

export interface CondHit {
  /** Laid over the cell's own look. */
  style?: CellStyle
  /** Fractions of the cell's inner width, from its start side. */
  bar?: { from: number; to: number; color: Color }
  /** Icons count from 0 for the lowest values. */
  icon?: { set: string; index: number }
  /** The bar or the icon stands in place of the number. */
  isBare?: boolean
}

type Test = (view: CondView, rule: CondRule, value: CellValue, r: number, c: number) => boolean

const compareTexts = cellOrder()

/**
 * Numbers come before words, and other values compare as their texts. What holds no number is neither above nor below one,
 * only another: "< 0.5" and "n/a" exceed no limit. An empty cell that the rule names counts 0, as in formulas.
 */
function compareValues(value: CellValue, operand: CellValue): number {
  if (typeof value === 'number') return compareNear(value, operand)
  if (typeof operand === 'number') return Number.NaN
  return compareTexts(toText(value), toText(operand))
}

const COMPARISONS: Readonly<Record<string, (toA: number, toB: () => number) => boolean>> = {
  gt: toA => toA > 0,
  lt: toA => toA < 0,
  ge: toA => toA >= 0,
  le: toA => toA <= 0,
  eq: toA => toA === 0,
  ne: toA => toA !== 0,
  between: (toA, toB) => toA >= 0 && toB() <= 0,
  notBetween: (toA, toB) => toA < 0 || toB() > 0,
}

const TEXT_TESTS: Readonly<Record<string, (text: string, operand: string) => boolean>> = {
  contains: (text, operand) => operand !== '' && text.includes(operand),
  notContains: (text, operand) => !text.includes(operand),
  begins: (text, operand) => text.startsWith(operand),
  ends: (text, operand) => text.endsWith(operand),
}

const AVERAGES: Readonly<Record<string, (order: number) => boolean>> = {
  above: order => order > 0,
  below: order => order < 0,
  eqAbove: order => order >= 0,
  eqBelow: order => order <= 0,
}

/** The row of a table under a key from a file; the other one for keys that it lacks. */
const rowOf = <T>(table: Readonly<Record<string, T>>, k: string, otherwise: string): T =>
  Object.hasOwn(table, k) ? table[k] : table[otherwise]

const TESTS: Readonly<Record<string, Test>> = {
  cell(view, rule, value, r, c) {
    const op = rule.op ?? 'gt'
    if (isEmpty(value) || !Object.hasOwn(COMPARISONS, op)) return false
    const toOperand = (operand: string | undefined) => compareValues(value, view.operand(operand, rule, r, c))
    return COMPARISONS[op](toOperand(rule.a), () => toOperand(rule.b))
  },
  text(view, rule, value, r, c) {
    const operand = textKey(toText(view.operand(rule.a, rule, r, c)))
    return rowOf(TEXT_TESTS, rule.op ?? 'contains', 'contains')(textKey(toText(value)), operand)
  },
  date: (view, rule, value) =>
    typeof value === 'number' && matchesDate(value, rule.op ?? 'today', view.today),
  duplicate: (view, rule, value) => !isEmpty(value) && view.countOf(rule, value) > 1,
  unique: (view, rule, value) => !isEmpty(value) && view.countOf(rule, value) === 1,
  top(view, rule, value) {
    if (typeof value !== 'number') return false
    const { percent, bottom, n = 10 } = rule
    const { sorted } = view.statsOf(rule)
    const wanted = Math.max(1, Math.floor(percent ? (sorted.length * n) / 100 : n))
    const last = sorted.length - 1
    if (bottom) return compareNear(value, sorted[Math.min(wanted - 1, last)]) <= 0
    return compareNear(value, sorted[Math.max(sorted.length - wanted, 0)]) >= 0
  },
  average(view, rule, value) {
    if (typeof value !== 'number') return false
    const { sum, sorted } = view.statsOf(rule)
    return rowOf(AVERAGES, rule.op ?? 'above', 'above')(compareNear(value, sum / sorted.length))
  },
  blank: (_view, _rule, value) => !toText(value).trim(),
  noBlank: (_view, _rule, value) => toText(value).trim() !== '',
  error: (_view, _rule, value) => typeof value === 'object' && value !== null,
  noError: (_view, _rule, value) => typeof value !== 'object' || value === null,
  formula(view, rule, _value, r, c) {
    const result = view.operand(rule.a, rule, r, c)
    return result === true || (typeof result === 'number' && result !== 0)
  },
}

type Limits = readonly number[] | null

/** Drawing rules, which concern numbers only. */
const DRAWN: Readonly<
  Record<string, (hit: CondHit, rule: CondRule, value: number, stats: CondStats, limits: Limits) => void>
> = { bars: drawBar, scale: drawScale, icons: drawIcon }

/** Kept between drawings, which ask for every cell that is seen. */
const formulas = new Map<string, FilledFormula>()
const MOST_FORMULAS = 1000

function filled(text: string, { top, left }: CellRange): FilledFormula {
  const k = `${top},${left}${text}`
  let formula = formulas.get(k)
  if (!formula) {
    formula = new FilledFormula(text, top, left)
    if (formulas.size >= MOST_FORMULAS) formulas.clear()
    formulas.set(k, formula)
  }
  return formula
}

/** More than a drawing asks for; filters and sorts go through whole columns, and ask once. */
const MOST_HITS = 10_000

/** Made anew for every drawing, so that it always shows current values. */
export class CondView {
  readonly today = todaySerial()
  private readonly sheet: Sheet
  private readonly calc: Evaluator
  private readonly rules: readonly CondRule[]
  private readonly stats = new Map<string, CondStats>()
  private readonly hits = new Map<string, CondHit | null>()
  private readonly limits = new Map<CondRule, Limits>()

  constructor(sheet: Sheet, calc: Evaluator) {
    this.sheet = sheet
    this.calc = calc
    this.rules = sheet.field('cond') ?? []
  }

  get any(): boolean {
    return this.rules.length > 0
  }

  /** Null when no rule concerns the cell. */
  at(r: number, c: number): CondHit | null {
    if (!this.any) return null
    const k = `${r},${c}`
    let hit = this.hits.get(k)
    if (hit === undefined) {
      hit = this.workOut(r, c)
      if (this.hits.size >= MOST_HITS) this.hits.clear()
      this.hits.set(k, hit)
    }
    return hit
  }

  private workOut(r: number, c: number): CondHit | null {
    let hit = null as CondHit | null
    let value: CellValue | undefined
    for (const rule of this.rules) {
      if (!inRange(rule.range, r, c)) continue
      if (value === undefined) value = this.calc.value(this.sheet, r, c)
      if (Object.hasOwn(DRAWN, rule.kind)) {
        if (typeof value !== 'number') continue
        hit ??= {}
        DRAWN[rule.kind](hit, rule, value, this.statsOf(rule), this.limitsOf(rule))
        if (rule.bare) hit.isBare = true
      } else if (this.passes(rule, value, r, c)) {
        // Newer rules come first: what they set stays.
        if (rule.style) hit = { ...hit, style: { ...rule.style, ...hit?.style } }
        if (rule.stop) break
      }
    }
    return hit
  }

  /** Whether a highlighting rule holds for the value of that cell. */
  passes(rule: CondRule, value: CellValue, r: number, c: number): boolean {
    return Object.hasOwn(TESTS, rule.kind) && TESTS[rule.kind](this, rule, value, r, c)
  }

  /** What a rule compares with: formulas are moved from the range's first cell to this one. */
  operand(text: string | undefined, { range }: CondRule, r: number, c: number): CellValue {
    if (!text) return null
    if (text.startsWith('=')) {
      return this.calc.evalAt(filled(text, range).at(r, c), this.sheet, r, c)
    }
    return text.trim() && Number.isFinite(Number(text)) ? Number(text) : text
  }

  /** The rule's own limits as numbers; null where it has none, or one that is no number. */
  private limitsOf(rule: CondRule): Limits {
    const known = this.limits.get(rule)
    if (known !== undefined) return known
    const { sorted } = this.statsOf(rule)
    const [min, max] = boundsOf(this.statsOf(rule))
    const { top, left } = rule.range
    const numbers = rule.limits?.map(({ type, value }) => {
      if (type === 'min' || type === 'max') return type === 'min' ? min : max
      const given = this.operand(value, rule, top, left) ?? (value ? 0 : null)
      if (typeof given !== 'number') return Number.NaN
      if (type === 'percent') return min + ((max - min) * given) / 100
      return type === 'percentile' ? percentile(sorted, given / 100) : given
    })
    const limits = numbers?.every(Number.isFinite) ? numbers : null
    this.limits.set(rule, limits)
    return limits
  }

  countOf(rule: CondRule, value: CellValue): number {
    return this.statsOf(rule).counts.get(textKey(toText(value))) ?? 0
  }

  statsOf(rule: CondRule): CondStats {
    const name = rule.set ?? rule.id
    let stats = this.stats.get(name)
    if (!stats) {
      const rules = rule.set ? this.rules.filter(({ set }) => set === rule.set) : [rule]
      stats = joinedStats(rules.map(({ range }) => keptStats(this.sheet, this.calc, range)))
      this.stats.set(name, stats)
    }
    return stats
  }
}

const boundsOf = ({ sorted }: CondStats) => [sorted[0] ?? 0, sorted.at(-1) ?? 0]

function drawBar(hit: CondHit, { colors }: CondRule, value: number, stats: CondStats, limits: Limits): void {
  if (hit.bar) return
  const [min, max] = boundsOf(stats)
  const [low, high] = limits ?? [Math.min(0, min), Math.max(0, max)]
  const span = high - low || 1
  const placeOf = (n: number) => Math.max(0, Math.min(1, (n - low) / span))
  const ends = [placeOf(0), placeOf(value)]
  const color = value < 0 ? NEGATIVE_BAR : (colors?.[0] ?? BAR_COLORS[0])
  hit.bar = { from: Math.min(...ends), to: Math.max(...ends), color }
}

function drawScale(hit: CondHit, rule: CondRule, value: number, stats: CondStats, limits: Limits): void {
  if (hit.style?.fill) return
  const colors = rule.colors?.length ? rule.colors : COLOR_SCALES[0].colors
  hit.style = { fill: scaleColor(colors, value, stats, limits), ...hit.style }
}

function scaleColor(colors: readonly Color[], given: number, stats: CondStats, limits: Limits): Color {
  const [min, max] = limits ? [limits[0], limits.at(-1)!] : boundsOf(stats)
  const value = Math.max(min, Math.min(max, given))
  if (max === min || colors.length === 1) return colors[0]
  if (colors.length === 2) return mixColor(colors[0], colors[1], (value - min) / (max - min))
  const middle = limits?.length === 3 ? limits[1] : percentile(stats.sorted, 0.5)
  if (value <= middle)
    return mixColor(colors[0], colors[1], middle === min ? 0 : (value - min) / (middle - min))
  return mixColor(colors[1], colors[2], max === middle ? 1 : (value - middle) / (max - middle))
}

function drawIcon(
  hit: CondHit,
  { icons, reverse, limits: own }: CondRule,
  value: number,
  stats: CondStats,
  limits: Limits,
): void {
  if (hit.icon) return
  const { id, count } = iconSet(icons)
  const [min, max] = boundsOf(stats)
  const percent = max === min ? 100 : ((value - min) / (max - min)) * 100
  let index = percent >= 100 ? count - 1 : Math.min(count - 1, Math.floor((percent / 100) * count))
  if (count === 3) index = percent >= 67 ? 2 : percent >= 33 ? 1 : 0
  if (limits?.length === count) {
    const isReached = (limit: number, i: number) => (own![i].above ? value > limit : value >= limit)
    index = Math.max(0, limits.findLastIndex(isReached))
  }
  hit.icon = { set: id, index: reverse ? count - 1 - index : index }
}

// Sorting and filtering by colour ask for the same looks.
provideCondLooks((sheet, calc) => new CondView(sheet, calc))
