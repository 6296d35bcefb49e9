// File rules: conditional formats as workbook files describe them, and back.

import { fromFileFormula, toFileFormula } from '../calc/fileFormula'
import { cellName, cellRef, rangeName } from '../model/address'
import type { CellRange, CellStyle, Color, CondLimit, CondRule } from '../model/records'
import { BAR_COLORS, COLOR_SCALES, ICON_SETS, iconSet } from './rules'

/** Eight hexadecimal digits, opacity first. */
export interface FileColor {
  argb?: string
}

/** A look that is laid over a cell's own. */
export interface FileLook {
  font?: {
    color?: FileColor
    bold?: boolean
    italic?: boolean
    underline?: boolean | string
    strike?: boolean
  }
  fill?: { type: 'pattern'; pattern: 'solid'; bgColor?: FileColor; fgColor?: FileColor }
  /** A number format code. */
  numFmt?: string
}

/** The attributes and elements of one rule, by their names in the file. */
export interface FileRule {
  type: string
  /** 1 is the highest. */
  priority: number
  operator?: string
  /** Without "=". */
  formulae?: string[]
  text?: string
  timePeriod?: string
  rank?: number
  percent?: boolean
  bottom?: boolean
  aboveAverage?: boolean
  equalAverage?: boolean
  stopIfTrue?: boolean
  style?: FileLook
  /**
   * A missing gte means that a value equal to the limit counts; only false leaves it out.
   */
  cfvo?: { type: string; value?: number | string; gte?: boolean }[]
  color?: FileColor | FileColor[]
  iconSet?: string
  showValue?: boolean
  reverse?: boolean
}

/** Every rule is written as a list of its own. */
export interface FileRuleList {
  ref: string
  rules: [FileRule]
}

/**
 * Drops the "#" and puts full opacity in front, so "#63c384" gives "FF63C384".
 */
export const ARGB = (color: Color): string => `FF${color.slice(1).toUpperCase()}`

/** Undefined for anything but eight hexadecimal digits. */
export const HEX = (argb: string | undefined): Color | undefined =>
  argb && /^[\da-f]{8}$/i.test(argb) ? `#${argb.slice(2).toLowerCase()}` : undefined

/**
 * Writing looks up the id and reading searches the values, so the values must stay distinct.
 */
const OPS: Readonly<Record<string, string>> = {
  gt: 'greaterThan',
  lt: 'lessThan',
  ge: 'greaterThanOrEqual',
  le: 'lessThanOrEqual',
  eq: 'equal',
  ne: 'notEqual',
  between: 'between',
  notBetween: 'notBetween',
}

/**
 * Number('') is 0, so blank text has to be ruled out before the conversion.
 */
const isNumber = (text: string) => text.trim() !== '' && Number.isFinite(Number(text))

/**
 * Turns what a rule stores into a piece of a formula: "=B2" goes through toFileFormula, "5" stays
 * bare, and "abc" becomes a quoted text. A missing or empty operand counts as 0.
 */
export function operandXml(operand: string | undefined): string {
  if (!operand) return '0'
  if (operand.startsWith('=')) return toFileFormula(operand.slice(1))
  return isNumber(operand) ? operand : textXml(operand)
}

/**
 * Quotes inside the text are doubled, as formulas require: a"b becomes "a""b".
 */
const textXml = (text: string) => `"${text.replaceAll('"', '""')}"`

/**
 * The reverse of operandXml. The pattern accepts a single quoted text only: "a"&"b" has lone
 * quotes inside, fails the match and is kept as a formula with "=" in front.
 */
export function fromOperand(formula: string): string {
  const text = /^"((?:[^"]|"")*)"$/.exec(formula)
  if (text) return text[1].replaceAll('""', '"')
  return isNumber(formula) ? formula : `=${fromFileFormula(formula)}`
}

// Writing

export function styleToExcel({ color, b, i, u, strike, fill, fmt }: CellStyle = {}): FileLook {
  const font = {
    ...(color && { color: { argb: ARGB(color) } }),
    ...(b && { bold: true }),
    ...(i && { italic: true }),
    ...(u && { underline: true }),
    ...(strike && { strike: true }),
  }
  // Spreading 0, undefined or an empty string adds nothing, so parts without a value leave no key
  // behind. The fill's colour goes into bgColor, which is also where styleFromExcel looks first.
  return {
    ...(Object.keys(font).length && { font }),
    ...(fill && { fill: { type: 'pattern', pattern: 'solid', bgColor: { argb: ARGB(fill) } } }),
    ...(fmt && { numFmt: fmt }),
  }
}

/**
 * The text argument is pasted in as it stands, so it must already be a formula piece, quoted or
 * computed. SEARCH gives an error when it finds nothing, which is why ISERROR decides both
 * "contains" and its opposite.
 */
const TEXT_FORMULAS: Readonly<Record<string, (cell: string, text: string) => string>> = {
  contains: (cell, text) => `NOT(ISERROR(SEARCH(${text},${cell})))`,
  notContains: (cell, text) => `ISERROR(SEARCH(${text},${cell}))`,
  begins: (cell, text) => `LEFT(${cell},LEN(${text}))=${text}`,
  ends: (cell, text) => `RIGHT(${cell},LEN(${text}))=${text}`,
}

/**
 * WEEKDAY counts Sunday as 1, so this is the Saturday before the current week: on a Wednesday it
 * goes back 4 days. WEEK+1 is therefore this week's Sunday, the same start that PERIODS uses.
 */
const WEEK = 'TODAY()-WEEKDAY(TODAY())'
/**
 * Cell values can carry a time of day. FLOOR cuts it off for the day rules, and the week rules
 * compare with "<" against the next Sunday, so that Saturday evening still counts. Months are
 * compared as year and month together, and EDATE carries January back to December of the year
 * before.
 */
const DATE_FORMULAS: Readonly<Record<string, (cell: string) => string>> = {
  yesterday: cell => `FLOOR(${cell},1)=TODAY()-1`,
  today: cell => `FLOOR(${cell},1)=TODAY()`,
  tomorrow: cell => `FLOOR(${cell},1)=TODAY()+1`,
  last7: cell => `AND(TODAY()-FLOOR(${cell},1)<=6,FLOOR(${cell},1)<=TODAY())`,
  lastWeek: cell => `AND(${WEEK}-6<=${cell},${cell}<${WEEK}+1)`,
  thisWeek: cell => `AND(${WEEK}+1<=${cell},${cell}<${WEEK}+8)`,
  nextWeek: cell => `AND(${WEEK}+8<=${cell},${cell}<${WEEK}+15)`,
  lastMonth: cell => `TEXT(${cell},"yyyymm")=TEXT(EDATE(TODAY(),-1),"yyyymm")`,
  thisMonth: cell => `TEXT(${cell},"yyyymm")=TEXT(TODAY(),"yyyymm")`,
  nextMonth: cell => `TEXT(${cell},"yyyymm")=TEXT(EDATE(TODAY(),1),"yyyymm")`,
}

/** Where the icons of a set begin, in percent. */
const ICON_STEPS: Readonly<Record<number, readonly number[]>> = {
  3: [0, 33, 67],
  4: [0, 25, 50, 75],
  5: [0, 20, 40, 60, 80],
}

/**
 * One limit of a type outside this list makes readLimits drop the rule's limits altogether.
 */
const LIMIT_TYPES: readonly string[] = ['min', 'max', 'num', 'percent', 'percentile', 'formula']

/** The rule's own limits, where it has as many as its kind needs. */
function limitsOf({ limits }: CondRule, usual: NonNullable<FileRule['cfvo']>): FileRule['cfvo'] {
  // A missing list fails this test too. A rule with two limits but three colours gets the usual
  // three, so that limits and colours stay equal in number.
  if (limits?.length !== usual.length) return usual
  return limits.map(({ type, value, above }) => ({
    type,
    ...(value !== undefined && { value: value.startsWith('=') ? toFileFormula(value.slice(1)) : value }),
    ...(above && { gte: false }),
  }))
}

/** Undefined for those that a new rule of the kind has as well. */
function readLimits({ cfvo = [] }: FileRule, usual: NonNullable<FileRule['cfvo']>): Partial<CondRule> {
  // An empty list passes, which makes a rule without limits a usual one. Values are compared as
  // numbers because a file may hold 33 or "33", and a missing one counts as 0. For a list longer
  // than the usual one, the type test fails before usual[i] is read.
  const isUsual = cfvo.every(
    ({ type, value, gte }, i) =>
      gte !== false && type === usual[i]?.type && Number(value ?? 0) === Number(usual[i].value ?? 0),
  )
  if (isUsual || cfvo.some(({ type }) => !LIMIT_TYPES.includes(type))) return {}
  // Lowest and highest limits take their value from the cells, so one given in the file is
  // ignored. Other values stay as text, with "=" in front of what is no number.
  const limits = cfvo.map(({ type, value = '', gte }): CondLimit => {
    const text = String(value).trim()
    return {
      type: type as CondLimit['type'],
      ...(text &&
        type !== 'min' &&
        type !== 'max' && { value: isNumber(text) ? text : `=${fromFileFormula(text)}` }),
      ...(gte === false && { above: true }),
    }
  })
  return { limits }
}

const BAR_LIMITS = [{ type: 'min' }, { type: 'max' }]
/**
 * Two colours need only the ends; a third one sits at the median.
 */
const scaleLimits = (count: number) => [
  { type: 'min' },
  ...(count > 2 ? [{ type: 'percentile', value: 50 }] : []),
  { type: 'max' },
]
/**
 * The count must be a key of ICON_STEPS, which holds for the sets in ICON_SETS. Any other would
 * fail on map.
 */
const iconLimits = (count: number) => ICON_STEPS[count].map(value => ({ type: 'percent', value }))

/**
 * ruleToExcel adds the two left out, since they don't depend on the kind.
 */
type Written = Omit<FileRule, 'priority' | 'stopIfTrue'>

const expression = (formula: string): Written => ({ type: 'expression', formulae: [formula] })

/** How often the cell's value stands in the range. */
function countFormula(first: string, { top, left, bottom, right }: CellRange, test: string): Written {
  // The first test keeps empty cells from matching. The last one is a comparison glued to the
  // count, ">1" for duplicates and "=1" for unique values.
  return expression(
    `AND(${first}<>"",COUNTIF(${cellRef(top, left)}:${cellRef(bottom, right)},${first})${test})`,
  )
}

/**
 * Kinds that change the cell's look. Several are written as plain expressions, so a text or date
 * rule that is read back from the file arrives as kind "formula" with the same condition.
 */
const HIGHLIGHTS: Readonly<Record<string, (rule: CondRule, first: string) => Written>> = {
  // An unknown operator falls back to "greater than", and the second operand is written only when
  // there is one.
  cell: ({ op = 'gt', a, b }) => ({
    type: 'cellIs',
    operator: OPS[op] ?? OPS.gt,
    formulae: [operandXml(a), ...(b ? [operandXml(b)] : [])],
  }),
  text({ op = 'contains', a }, first) {
    const formula = TEXT_FORMULAS[op] ?? TEXT_FORMULAS.contains
    // LEFT and RIGHT give texts, which equal no number.
    if (a) return expression(formula(first, a.startsWith('=') ? operandXml(a) : textXml(a)))
    // Every text begins and ends with an empty one; the other two hold nowhere.
    return expression(op === 'begins' || op === 'ends' ? 'TRUE' : 'FALSE')
  },
  date: ({ op = 'today' }, first) => expression((DATE_FORMULAS[op] ?? DATE_FORMULAS.today)(first)),
  // No formula counts in several areas.
  duplicate: ({ range, set }, first) =>
    set ? { type: 'duplicateValues' } : countFormula(first, range, '>1'),
  unique: ({ range, set }, first) => (set ? { type: 'uniqueValues' } : countFormula(first, range, '=1')),
  top: ({ n = 10, percent = false, bottom = false }) => ({ type: 'top10', rank: n, percent, bottom }),
  // Two flags hold four choices: "above" is true and false, "eqAbove" true and true, "below" false
  // and false, "eqBelow" false and true.
  average: ({ op = 'above' }) => ({
    type: 'aboveAverage',
    aboveAverage: op !== 'below' && op !== 'eqBelow',
    equalAverage: op === 'eqAbove' || op === 'eqBelow',
  }),
  // TRIM makes a cell that holds only spaces count as blank.
  blank: (_rule, first) => expression(`LEN(TRIM(${first}))=0`),
  noBlank: (_rule, first) => expression(`LEN(TRIM(${first}))>0`),
  error: (_rule, first) => expression(`ISERROR(${first})`),
  noError: (_rule, first) => expression(`NOT(ISERROR(${first}))`),
  // One leading "=" is removed because formulae are stored without it. An empty formula becomes
  // FALSE and so matches nothing.
  formula: ({ a }) => expression(a ? toFileFormula(a.replace(/^=/, '')) : 'FALSE'),
}

/**
 * Kinds that draw into the cell by its value. They get no style from ruleToExcel.
 */
const DRAWN: Readonly<Record<string, (rule: CondRule) => Written>> = {
  bars: rule => ({
    type: 'dataBar',
    cfvo: limitsOf(rule, BAR_LIMITS),
    showValue: !rule.bare,
    color: { argb: ARGB(rule.colors?.[0] ?? BAR_COLORS[0]) },
  }),
  scale(rule) {
    const { colors = [] } = rule
    // The limits below are chosen by the length of this list, so the default colours must be
    // settled first.
    const all = colors.length ? colors : COLOR_SCALES[0].colors
    return {
      type: 'colorScale',
      cfvo: limitsOf(rule, scaleLimits(all.length)),
      color: all.map(color => ({ argb: ARGB(color) })),
    }
  },
  icons(rule) {
    const { file, count } = iconSet(rule.icons)
    const cfvo = limitsOf(rule, iconLimits(count))
    return { type: 'iconSet', iconSet: file, showValue: !rule.bare, reverse: !!rule.reverse, cfvo }
  },
}

/**
 * Looks for the kind among the drawn ones first, then among the highlights, and treats an unknown
 * kind as a formula. Formulas are written for the top-left cell of the range.
 */
export function ruleToExcel(rule: CondRule, priority: number): FileRuleList {
  const { range, kind, stop } = rule
  const drawn = Object.hasOwn(DRAWN, kind)
  const written = drawn
    ? DRAWN[kind](rule)
    : (HIGHLIGHTS[kind] ?? HIGHLIGHTS.formula)(rule, cellName(range.top, range.left))
  const style = drawn ? {} : { style: styleToExcel(rule.style) }
  const description = { ...written, ...style, priority, ...(stop && { stopIfTrue: true }) }
  return { ref: rangeName(range), rules: [description] }
}

// Reading

export function styleFromExcel(look: FileLook | undefined): CellStyle | undefined {
  if (!look) return undefined
  const { font = {}, fill, numFmt } = look
  const style: CellStyle = {}
  // Solid fills of conditional formats keep their colour in bgColor; fgColor serves files that
  // fill in only that one. A colour without eight digits is skipped by HEX.
  const background = HEX(fill?.bgColor?.argb) ?? HEX(fill?.fgColor?.argb)
  const color = HEX(font.color?.argb)
  if (background) style.fill = background
  if (color) style.color = color
  if (font.bold) style.b = true
  if (font.italic) style.i = true
  if (font.underline) style.u = true
  if (font.strike) style.strike = true
  if (numFmt) style.fmt = numFmt
  return style
}

/**
 * What a reader finds out from the rule alone; ruleFromExcel adds the id, range, style and stop
 * flag.
 */
type Read = Partial<CondRule> & Pick<CondRule, 'kind'>

/**
 * Holds operators and rule types together, as textRule tries the operator first and then the type.
 * What is in neither place means "contains".
 */
const TEXT_OPERATORS: Readonly<Record<string, string>> = {
  notContains: 'notContains',
  notContainsText: 'notContains',
  beginsWith: 'begins',
  endsWith: 'ends',
}

/**
 * Without a formula the rule is kept, but as FALSE, which matches no cell.
 */
const formulaRule = ({ formulae = [] }: FileRule): Read => ({
  kind: 'formula',
  a: `=${fromFileFormula(formulae[0] ?? 'FALSE')}`,
})

/** A text that stands in a cell is only in the formula. */
function textRule(rule: FileRule): Read {
  if (rule.text === undefined && rule.formulae?.length) return formulaRule(rule)
  const op = TEXT_OPERATORS[rule.operator ?? ''] ?? TEXT_OPERATORS[rule.type] ?? 'contains'
  return { kind: 'text', op, a: rule.text ?? '' }
}

const READ: Readonly<Record<string, (rule: FileRule) => Read | undefined>> = {
  cellIs({ operator = OPS.gt, formulae: [a, b] = [] }) {
    // Goes back from the file's name to the id; an unknown operator is read as "gt", as in
    // writing.
    const op = Object.keys(OPS).find(id => OPS[id] === operator) ?? 'gt'
    return { kind: 'cell', op, a: fromOperand(a ?? '0'), ...(b !== undefined && { b: fromOperand(b) }) }
  },
  expression: formulaRule,
  containsText: textRule,
  notContainsText: textRule,
  beginsWith: textRule,
  endsWith: textRule,
  top10: ({ rank = 10, percent, bottom }) => ({ kind: 'top', n: rank, percent: !!percent, bottom: !!bottom }),
  // A missing aboveAverage means true, so only an explicit false gives the two "below" choices.
  aboveAverage: ({ aboveAverage = true, equalAverage }) => ({
    kind: 'average',
    op: aboveAverage ? (equalAverage ? 'eqAbove' : 'above') : equalAverage ? 'eqBelow' : 'below',
  }),
  // Only the seven-day period has another name here; the rest pass through unchanged.
  timePeriod: ({ timePeriod = 'today' }) => ({
    kind: 'date',
    op: timePeriod === 'last7Days' ? 'last7' : timePeriod,
  }),
  duplicateValues: () => ({ kind: 'duplicate' }),
  uniqueValues: () => ({ kind: 'unique' }),
  containsBlanks: () => ({ kind: 'blank' }),
  notContainsBlanks: () => ({ kind: 'noBlank' }),
  containsErrors: () => ({ kind: 'error' }),
  notContainsErrors: () => ({ kind: 'noError' }),
  dataBar: rule => ({
    kind: 'bars',
    colors: [colorsOf(rule.color)[0] ?? BAR_COLORS[0]],
    ...readLimits(rule, BAR_LIMITS),
    ...(rule.showValue === false && { bare: true }),
  }),
  // Unreadable colours are already gone when they are counted. Fewer than two make no scale, and
  // the rule is dropped; those after the third are ignored.
  colorScale(rule) {
    const colors = colorsOf(rule.color).slice(0, 3)
    return colors.length < 2
      ? undefined
      : { kind: 'scale', colors, ...readLimits(rule, scaleLimits(colors.length)) }
  },
  iconSet(rule) {
    const { iconSet: file = '', reverse } = rule
    // A set that is not known by name gives way to the first with the same leading digit, so
    // "5Rating" becomes "arrows5" and the number of limits still fits. With no name at all the
    // first set is taken.
    const set = ICON_SETS.find(each => each.file === file) ?? ICON_SETS.find(each => each.file[0] === file[0])
    const { id, count } = set ?? ICON_SETS[0]
    return {
      kind: 'icons',
      icons: id,
      ...(reverse && { reverse }),
      ...readLimits(rule, iconLimits(count)),
      ...(rule.showValue === false && { bare: true }),
    }
  },
}

const DRAWN_TYPES = new Set(['dataBar', 'colorScale', 'iconSet'])

/**
 * Accepts one colour, a list or nothing. Colours that HEX refuses are left out, so later ones move
 * up.
 */
function colorsOf(color: FileRule['color']): Color[] {
  return [color ?? []].flat().flatMap(({ argb }) => HEX(argb) ?? [])
}

/** Undefined for a rule that has no equivalent here. */
export function ruleFromExcel(range: CellRange, rule: FileRule, id: string): CondRule | undefined {
  // The type comes from the file, and hasOwn keeps a name such as "constructor" from finding an
  // inherited function.
  const read = Object.hasOwn(READ, rule.type) ? READ[rule.type](rule) : undefined
  if (!read) return undefined
  const style = DRAWN_TYPES.has(rule.type) ? undefined : styleFromExcel(rule.style)
  return { id, range, ...read, ...(style && { style }), ...(rule.stopIfTrue && { stop: true }) }
}
