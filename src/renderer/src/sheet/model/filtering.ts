// Filtering: the rows that a sheet's filters hide, and what the list of a filter column offers.

import { criteriaTest } from './criteria'
import { dateSerial } from './dates'
import { display } from './formats'
import { cellLooks } from './looks'
import { textPattern } from './pattern'
import type { CellRange, CellValue, Color, Evaluator, FilterCondition, FilterRule } from './records'
import { isError, toText } from './values'
import type { Sheet } from './workbook'

export { dateSerial }

/** A pattern that matches a whole text: "*" for any run, "?" for one character, "~" before a literal one. */
export function wildcard(text: string): (tested: string) => boolean {
  return textPattern(text, 'whole')
}

/**
 * The text as formatted, not the raw value: lists of ticked texts are compared with this, so 0.5
 * under a percent format has to be ticked as it looks.
 */
const shownAt = (sheet: Sheet, calc: Evaluator, r: number, c: number) =>
  display(calc.value(sheet, r, c), sheet.cell(r, c)?.s).text

/** Rows under a filter's titles that the advanced filter or the AutoFilter hides. */
export function filteredRows(sheet: Sheet, calc: Evaluator): Set<number> {
  // Both filters add to this one set, the advanced one first, so a row stays visible only if
  // neither hides it.
  const hidden = new Set<number>()
  filterAdvanced(sheet, calc, hidden)
  const filter = sheet.field('filter')
  if (!filter) return hidden
  const { range } = filter
  const tests = Object.entries(filter.rules ?? {}).map(([c, rule]) =>
    ruleTester(sheet, calc, range, Number(c), rule),
  )
  for (const [c, list] of Object.entries(filter.criteria ?? {})) {
    // An empty list counts as no filter on that column; as a set of ticks it would hide every row.
    if (!list?.length) continue
    const ticked = new Set(list)
    tests.push(r => ticked.has(shownAt(sheet, calc, r, Number(c))))
  }
  if (!tests.length) return hidden
  const last = lastRow(sheet, range)
  for (let r = range.top + 1; r <= last; r++) if (!tests.every(test => test(r))) hidden.add(r)
  return hidden
}

/** A filter over whole columns ends where the sheet does. */
function lastRow(sheet: Sheet, range: CellRange): number {
  // Bounds the walk to the used rows: a range from row 0 to 1,000,000 over a sheet that ends at
  // row 300 is read to 300. One that spans 5000 or less is read whole, blank rows at its end
  // included.
  return range.bottom - range.top > 5000 ? Math.min(range.bottom, sheet.usedEnd().row) : range.bottom
}

function filterAdvanced(sheet: Sheet, calc: Evaluator, hidden: Set<number>): void {
  const filter = sheet.field('advFilter')
  if (!filter) return
  const { range } = filter
  const last = lastRow(sheet, range)
  const criteria = filter.criteria ? calc.resolve(filter.criteria, sheet) : null
  // Criteria that resolve to an error hide nothing, but the search for duplicates below still
  // runs.
  if (criteria && 'range' in criteria) {
    const test = criteriaTest(calc, { sheet, range }, criteria)
    for (let r = range.top + 1; r <= last; r++) if (!test(r)) hidden.add(r)
  }
  if (!filter.unique) return
  const seen = new Set<string>()
  for (let r = range.top + 1; r <= last; r++) {
    // A row that the criteria hid must not count as the first of its kind, or its visible
    // duplicate would vanish too.
    if (hidden.has(r)) continue
    const texts: string[] = []
    for (let c = range.left; c <= range.right; c++) texts.push(toText(calc.value(sheet, r, c)).toLowerCase())
    // The separator keeps neighbouring cells apart: "ab", "c" and "a", "bc" would otherwise give
    // the same key.
    const k = texts.join('\0')
    if (seen.has(k)) hidden.add(r)
    seen.add(k)
  }
}

/** The distinct shown texts of a column, numbers in their order and the empty text last. */
export function columnValues(sheet: Sheet, calc: Evaluator, range: CellRange, col: number): string[] {
  const texts = new Set<string>()
  const last = lastRow(sheet, range)
  for (let r = range.top + 1; r <= last; r++) texts.add(shownAt(sheet, calc, r, col))
  const collator = new Intl.Collator()
  return [...texts]
    .map(text => ({ text, number: shownNumber(text) }))
    .sort((a, b) => {
      // The texts are distinct, so at most one of the two is empty, and it goes last.
      if (!a.text || !b.text) return Number(!a.text) - Number(!b.text)
      if (a.number !== null && b.number !== null) return a.number - b.number
      // Numbers before texts: comparing them as texts would leave no one order.
      if (a.number !== null || b.number !== null) return a.number !== null ? -1 : 1
      return collator.compare(a.text, b.text)
    })
    .map(({ text }) => text)
}

/**
 * Reads the number back from its shown form, for sorting only: "1,250" gives 1250 and "5%" gives
 * 5. What is empty once stripped gives null, since Number('') would be 0.
 */
function shownNumber(text: string): number | null {
  const plain = text.replace(/[,\s%]/g, '')
  return plain && Number.isFinite(Number(plain)) ? Number(plain) : null
}

/** Rows that tell what a column holds. */
const SAMPLE = 2000

/**
 * The kind met most often wins, and a tie goes to dates, then to numbers: 3 dates, 3 numbers and 2
 * texts make a date column. Blank cells have no vote, so an empty column is text.
 */
export function columnKind(
  sheet: Sheet,
  calc: Evaluator,
  range: CellRange,
  col: number,
): 'date' | 'number' | 'text' {
  let [dates, numbers, texts] = [0, 0, 0]
  for (let r = range.top + 1; r <= Math.min(range.bottom, range.top + SAMPLE); r++) {
    const value = calc.value(sheet, r, col)
    if (typeof value !== 'number') {
      if (value !== null && value !== '') texts++
    } else if (/[dmy]/i.test(dateLetters(sheet.cell(r, col)?.s?.fmt))) dates++
    else numbers++
  }
  if (dates && dates >= numbers && dates >= texts) return 'date'
  return numbers && numbers >= texts ? 'number' : 'text'
}

/** A format code without its quoted texts and brackets, where "d" or "m" may stand for anything. */
const dateLetters = (code = '') => code.replace(/"[^"]*"|\[[^\]]*\]/g, '')

export interface ColumnColors {
  /** Null stands for no fill. */
  fills: (Color | null)[]
  /**
   * Cells without a font colour of their own add nothing here, unlike those without a fill.
   */
  fonts: Color[]
}

export function columnColors(sheet: Sheet, calc: Evaluator, range: CellRange, col: number): ColumnColors {
  const fills = new Set<Color | null>()
  const fonts = new Set<Color>()
  const look = cellLooks(sheet, calc)
  const last = lastRow(sheet, range)
  for (let r = range.top + 1; r <= last; r++) {
    const { fill, color } = look(r, col)
    fills.add(fill ?? null)
    if (color) fonts.add(color)
  }
  // When no cell has a fill, the lone null is dropped, as it would leave nothing to choose
  // between.
  return { fills: fills.size === 1 && fills.has(null) ? [] : [...fills], fonts: [...fonts] }
}

/** A test of the rows under the titles: whether the rule keeps them. */
export function ruleTester(
  sheet: Sheet,
  calc: Evaluator,
  range: CellRange,
  col: number,
  rule: FilterRule,
): (r: number) => boolean {
  const valueAt = (r: number) => calc.value(sheet, r, col)
  switch (rule.kind) {
    case 'custom': {
      const { a, b, join } = rule
      // A second condition left blank is ignored; the first one is tested even when blank.
      const second = b?.v.trim() ? b : null
      return r => {
        const value = valueAt(r)
        const shown = display(value, sheet.cell(r, col)?.s).text
        const first = condPasses(value, shown, a)
        if (!second) return first
        return join === 'or'
          ? first || condPasses(value, shown, second)
          : first && condPasses(value, shown, second)
      }
    }
    case 'color': {
      const look = cellLooks(sheet, calc)
      // A missing colour becomes null, so a rule whose colour is null keeps the cells that have
      // none.
      return r => ((rule.font ? look(r, col).color : look(r, col).fill) ?? null) === rule.color
    }
    case 'average': {
      // Worked out once, when the tester is made, over all rows under the titles, including those
      // that other rules hide. After values change, a new tester is needed.
      const numbers = columnNumbers(sheet, calc, range, col)
      const average = numbers.length ? numbers.reduce((sum, n) => sum + n, 0) / numbers.length : 0
      return r => {
        const value = valueAt(r)
        // Strict on both sides: a value equal to the average is hidden either way.
        return typeof value === 'number' && (rule.below ? value < average : value > average)
      }
    }
    case 'top': {
      const numbers = columnNumbers(sheet, calc, range, col).sort((a, b) => (rule.bottom ? a - b : b - a))
      // Ten percent of 25 numbers is 2 items, and of 5 numbers still 1.
      const items = rule.percent ? Math.max(1, Math.floor((numbers.length * rule.n) / 100)) : rule.n
      // The last value that is kept. Ties with it stay too: the top 3 of 9, 8, 7, 7 has the edge 7
      // and keeps four rows. Asking for more items than there are keeps every number.
      const edge = numbers[Math.min(items, numbers.length) - 1]
      return r => {
        const value = valueAt(r)
        return typeof value === 'number' && (rule.bottom ? value <= edge : value >= edge)
      }
    }
    default:
      return () => true // a rule of a later version hides nothing
  }
}

function columnNumbers(sheet: Sheet, calc: Evaluator, range: CellRange, col: number): number[] {
  const numbers: number[] = []
  const last = lastRow(sheet, range)
  for (let r = range.top + 1; r <= last; r++) {
    const value = calc.value(sheet, r, col)
    if (typeof value === 'number') numbers.push(value)
  }
  return numbers
}

/**
 * Each takes the sign of the cell's value compared with the wanted one: negative when the cell's
 * is smaller.
 */
const ORDERS: Readonly<Record<string, (order: number) => boolean>> = {
  eq: order => order === 0,
  ne: order => order !== 0,
  gt: order => order > 0,
  ge: order => order >= 0,
  lt: order => order < 0,
  le: order => order <= 0,
}

/**
 * Both texts arrive in lower case. Only "eq" and "ne" read wildcards; the others take "*" and "?"
 * literally.
 */
const TEXT_TESTS: Readonly<Record<string, (shown: string, wanted: string) => boolean>> = {
  eq: (shown, wanted) => wildcard(wanted)(shown),
  ne: (shown, wanted) => !wildcard(wanted)(shown),
  contains: (shown, wanted) => shown.includes(wanted),
  notContains: (shown, wanted) => !shown.includes(wanted),
  begins: (shown, wanted) => shown.startsWith(wanted),
  notBegins: (shown, wanted) => !shown.startsWith(wanted),
  ends: (shown, wanted) => shown.endsWith(wanted),
  notEnds: (shown, wanted) => !shown.endsWith(wanted),
}

/** One condition against a value and the text that its cell shows. */
export function condPasses(value: CellValue, shown: string, { op, v }: FilterCondition): boolean {
  const wanted = v.trim()
  // A date is tried before a plain number. The check for an empty text matters, because Number('')
  // is 0 and a blank condition would then compare with zero.
  const number = dateSerial(wanted) ?? (wanted && Number.isFinite(Number(wanted)) ? Number(wanted) : null)
  const order = ORDERS[op]
  // Two numbers are compared by value, not by look: 10.4 shown as "10" does not equal 10 here.
  // Operators without an order, such as "contains", go on to the shown text.
  if (order && number !== null && typeof value === 'number') return order(value - number)
  const [own, text] = [shown.toLowerCase(), wanted.toLowerCase()]
  const test = TEXT_TESTS[op]
  if (test) return test(own, text)
  // An operator found in neither table lets every row pass.
  if (!order) return true
  // Only greater and less get here. Numbers, blanks and errors fail them against a text; strings
  // compare by character code, not by the collator that sorts the list.
  return typeof value === 'string' && !isError(value) && order(own < text ? -1 : own > text ? 1 : 0)
}
