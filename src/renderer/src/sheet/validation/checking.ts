// Checking: whether a value may stand in a cell under a rule.

import { isDateFormat } from 'numfmt'
import { type Calc, type Ref, toNumber, toText } from '../calc'
import { key } from '../model/address'
import { customFormula } from '../model/anchoredRules'
import type { CellPosition, CellValue, ValidationRule } from '../model/records'
import { countedFrom } from '../model/references'
import { storedIn } from '../model/regions'
import { formatOf } from '../model/text/cellText'
import { cellToEntry, readTyped, typedAt, typingIn } from '../model/text/entry'
import { formattedText } from '../model/text/formats'
import { textKey } from '../model/text/sameText'
import { storedOrderOf } from '../model/text/storedOrder'
import { orderOf } from '../model/text/typedDates'
import type { Sheet } from '../model/workbook'
import { type RuleSettings, type ValidationOp, validationAt } from './rules'

/** What the list shows, and what stands for it in a cell. */
interface ListItem {
  text: string
  value: CellValue
  fmt?: string
}

interface List {
  items: readonly ListItem[]
  /** By their texts, as `folded` gives them. */
  byText: ReadonlyMap<string, ListItem>
  values: ReadonlySet<CellValue>
}

/** As the cell at `at` offers it. */
export const listItems = (
  calc: Calc,
  sheet: Sheet,
  rule: RuleSettings & Partial<Pick<ValidationRule, 'range'>>,
  at: CellPosition,
): string[] => listsOf(calc, sheet)(rule, at).items.map(({ text }) => text)

/** For many cells: those that are offered the same list share it. */
function listsOf(calc: Calc, sheet: Sheet) {
  const lists = new Map<string, List>()
  return (rule: Parameters<typeof listItems>[2], at: CellPosition): List => {
    const source = rule.a?.trim() ?? ''
    const block = source.startsWith('=') ? sourceOf(calc, sheet, source, rule, at) : undefined
    const key = block ? `=${block.sheet.id}!${JSON.stringify(block.range)}` : source
    const known = lists.get(key)
    if (known) return known
    const all =
      block === undefined ? source.split(/[,،;]/).map(item => typedItem(item.trim())) : cellItems(calc, block)
    const items = all.filter(({ text }) => text)
    const list = {
      items,
      byText: new Map(items.toReversed().map(item => [folded(item.text), item])),
      values: new Set(items.map(({ value }) => value)),
    }
    lists.set(key, list)
    return list
  }
}

/** The cells that hold the list. */
function sourceOf(
  calc: Calc,
  sheet: Sheet,
  source: string,
  { counts, range }: Parameters<typeof listItems>[2],
  { r, c }: CellPosition,
): Ref | null {
  if (!counts) return calc.block(source.slice(1), sheet, { r, c })
  return calc.referred(range ? countedFrom(source, r - range.top, c - range.left) : source, sheet, r, c)
}

function cellItems(calc: Calc, block: Ref | null): ListItem[] {
  if (!block) return []
  const { sheet, range } = block
  const item = (value: CellValue, r: number, c: number): ListItem => {
    const fmt = formatOf(sheet, sheet.cell(range.top + r, range.left + c))
    return { text: value === null ? '' : formattedText(value, fmt), value, fmt }
  }
  return calc.read(block).flatMap((row, r) => row.map((value, c) => item(value, r, c)))
}

/** Sizes and months, such as 9/10 and May 2026, are no days: the cell would show them otherwise than the list. */
function typedItem(text: string): ListItem {
  const { value = text, fmt } = readTyped(text) ?? {}
  const isText = !!fmt && isDateFormat(fmt) && !orderOf(fmt) && formattedText(value, fmt) !== text
  return isText ? { text, value: text } : { text, value, fmt }
}

/**
 * For many entries: that with which a cell holds what its list means by the text. An article number 9/10 is no day there,
 * and 0012 keeps its zeros. Other texts stay as they are.
 */
export function listedEntries(calc: Calc, sheet: Sheet): (r: number, c: number, text: string) => string {
  const listAt = listsOf(calc, sheet)
  return (r, c, text) => {
    const rule = text ? validationAt(sheet, r, c) : null
    const item = rule?.type === 'list' ? listAt(rule, { r, c }).byText.get(folded(text)) : undefined
    return item ? entryOf(item, sheet, r, c, text) : text
  }
}

export const listedEntry = (calc: Calc, sheet: Sheet, r: number, c: number, text: string): string =>
  listedEntries(calc, sheet)(r, c, text)

function entryOf(item: ListItem, sheet: Sheet, r: number, c: number, text: string): string {
  const { value, fmt } = item
  if (typeof value === 'string') return typedAt(sheet, r, c, text).v === text ? text : `'${text}`
  if (typeof value !== 'number') return text
  if (value >= 1 && isDateFormat(fmt ?? 'General'))
    return formattedText(value, Number.isInteger(value) ? 'yyyy-mm-dd' : 'yyyy-mm-dd hh:mm:ss')
  const { decimal } = typingIn(sheet, { top: r, left: c, bottom: r, right: c })
  return readTyped(text, { decimal })?.value === value ? text : cellToEntry({ v: value, s: { fmt } })
}

// The kinds of rules

/** Made once for a rule, for many cells. `calc` sees the value in the cell. */
type Test = (value: NonNullable<CellValue>, r: number, c: number, calc: Calc) => boolean

const folded = (text: string) => textKey(text.trim())

function listTest(calc: Calc, sheet: Sheet, rule: ValidationRule): Test {
  const listAt = listsOf(calc, sheet)
  return (value, r, c) => {
    const { byText, values } = listAt(rule, { r, c })
    // The item 10 reads 10.00 in a cell with decimals.
    return values.has(value) || byText.has(folded(formattedText(value, formatOf(sheet, sheet.cell(r, c)))))
  }
}

function customTest(sheet: Sheet, rule: ValidationRule): Test {
  const formula = customFormula(rule)
  if (!formula) return () => true
  return (_value, r, c, calc) => {
    const result = calc.try(countedFrom(formula, r - rule.range.top, c - rule.range.left), sheet, r, c)
    return result === true || (typeof result === 'number' && result !== 0)
  }
}

/** Null: empty or unreadable, and then it lets everything pass. */
type Limit = number | null

const OPERATORS: Readonly<Record<ValidationOp, (x: number, a: Limit, b: Limit) => boolean>> = {
  between: (x, a, b) => (a === null || x >= a) && (b === null || x <= b),
  notBetween: (x, a, b) => a === null || b === null || x < a || x > b,
  eq: (x, a) => a === null || x === a,
  ne: (x, a) => a === null || x !== a,
  gt: (x, a) => a === null || x > a,
  lt: (x, a) => a === null || x < a,
  ge: (x, a) => a === null || x >= a,
  le: (x, a) => a === null || x <= a,
}

/** In whole milliseconds: beside a date, a time's fraction loses digits and would miss its own limit. */
const timeOfDay = (serial: number) => Math.round((serial - Math.floor(serial)) * 86_400_000)

function limitTest(calc: Calc, sheet: Sheet, rule: ValidationRule): Test {
  const { type, op = 'between', a, b, range } = rule
  const measured = (value: unknown): Limit =>
    typeof value !== 'number' ? null : type === 'time' ? timeOfDay(value) : value
  const limit = (typed = ''): ((r: number, c: number) => Limit) => {
    const text = typed.trim()
    const at = (r: number, c: number) => countedFrom(text, r - range.top, c - range.left)
    if (text.startsWith('=')) return (r, c) => measured(toNumber(calc.try(at(r, c), sheet, r, c)))
    const fixed = measured(readTyped(text, { order: storedOrderOf(sheet) })?.value)
    return () => fixed
  }
  const [first, second] = [limit(a), limit(b)]
  return (value, r, c) => {
    const measure = type === 'length' ? toText(value).length : measured(value)
    if (measure === null || (type === 'whole' && !Number.isInteger(measure))) return false
    return Object.hasOwn(OPERATORS, op) && OPERATORS[op](measure, first(r, c), second(r, c))
  }
}

function testOf(calc: Calc, sheet: Sheet, rule: ValidationRule): Test {
  if (rule.type === 'list') return listTest(calc, sheet, rule)
  return rule.type === 'custom' ? customTest(sheet, rule) : limitTest(calc, sheet, rule)
}

// Cells

/** The value need not be in the cell yet. */
export function allowed(
  calc: Calc,
  sheet: Sheet,
  rule: ValidationRule,
  r: number,
  c: number,
  value: CellValue,
): boolean {
  if (rule.type === 'any') return true
  if (value === null || value === '') return rule.blank !== false
  const assumed = calc.withValues(new Map([[`${sheet.id}!${key(r, c)}`, value]]))
  return testOf(calc, sheet, rule)(value, r, c, assumed)
}

/** Stored cells that break a rule, each once. */
export function invalidCells(calc: Calc, sheet: Sheet, most = 2000): CellPosition[] {
  const found = new Map<string, CellPosition>()
  for (const rule of sheet.field('validations') ?? []) {
    if (rule.type === 'any') continue
    const test = testOf(calc, sheet, rule)
    for (const [r, c] of storedIn(sheet, rule.range)) {
      const value = calc.value(sheet, r, c)
      if (value === null || value === '' ? rule.blank !== false : test(value, r, c, calc)) continue
      found.set(key(r, c), { r, c })
      if (found.size >= most) return [...found.values()]
    }
  }
  return [...found.values()]
}

/** The rule that has a question about what is typed into a cell. */
export function ruleAgainst(
  calc: Calc,
  sheet: Sheet,
  r: number,
  c: number,
  typed: string,
): ValidationRule | null {
  const rule = validationAt(sheet, r, c)
  if (!rule || rule.type === 'any' || rule.error?.off) return null
  // What the cell would hold: 7 typed over 12% means 7%, and 0501234567 in a cell for texts is ten characters long.
  const { f, v = null } = typedAt(sheet, r, c, listedEntry(calc, sheet, r, c, typed))
  return allowed(calc, sheet, rule, r, c, f ? calc.try(f, sheet, r, c) : v) ? null : rule
}
