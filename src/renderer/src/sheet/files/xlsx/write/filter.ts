// An AutoFilter with the criteria of its columns.

import { ARGB } from '../../../conditional/fileRules'
import { calendarDate } from '../../../model/dates'
import type { CellRange, FilterCondition, FilterRule, SheetFilter } from '../../../model/records'
import { formattedText } from '../../../model/text/formats'
import { tag } from '../../markup'
import type { CellRows } from '../../snapshot'
import { OPERATORS } from '../filters'
import { holdsDate } from '../styles'
import { areaName, type Looks } from './context'

/** Conditions that a file writes as a text with stars. */
const PATTERNS: Readonly<Record<string, readonly [op: 'eq' | 'ne', before: string, after: string]>> = {
  begins: ['eq', '', '*'],
  notBegins: ['ne', '', '*'],
  ends: ['eq', '*', ''],
  notEnds: ['ne', '*', ''],
  contains: ['eq', '*', '*'],
  notContains: ['ne', '*', '*'],
}

/**
 * Writes an element for each column that has something to filter by; the others are left out.
 * Styles are needed because a filter by colour points to a look in the styles part, so this has to
 * run before that part is written.
 */
export function filterXml(filter: SheetFilter, range: CellRange, cells: CellRows, styles: Looks): string {
  let columns = ''
  for (let c = range.left; c <= range.right; c++) {
    const [rule, choices] = [filter.rules?.[c], filter.criteria[c]]
    // A rule wins over choices in the same column. The dates are gathered only for a column that
    // has choices and no rule.
    const content = rule ? ruleXml(rule, styles) : choices && choicesXml(choices, daysOf(cells, range, c))
    // Columns count from the left edge of the range: in a range that starts at column 2, column 4
    // has colId 2.
    if (content) columns += tag('filterColumn', { colId: c - range.left }, content)
  }
  return tag('autoFilter', { ref: areaName(range) }, columns)
}

/** The column's whole dates by their shown texts: files choose them as days. */
function daysOf({ rows }: CellRows, { top, bottom }: CellRange, c: number): Map<string, number | null> {
  const days = new Map<string, number | null>()
  // Starts below the header row and stops at the last row that exists, however far the range
  // reaches.
  for (let r = top + 1; r <= Math.min(bottom, rows.length - 1); r++) {
    const { value, s } = rows[r]?.[c] ?? {}
    if (typeof value !== 'number' || !s?.fmt || !holdsDate(s.fmt)) continue
    const text = formattedText(value, s.fmt)
    // A text stands for a day only if each value behind it is the same whole number. With a format
    // that shows month and year, 45292 and 45293 both read as January 2024, so the text gets null,
    // and it stays null for later values.
    const isOneDay = Number.isInteger(value) && (!days.has(text) || days.get(text) === value)
    days.set(text, isOneDay ? value : null)
  }
  return days
}

function choicesXml(choices: readonly string[], days: ReadonlyMap<string, number | null>): string {
  let texts = ''
  const dates = new Set<string>()
  // The empty text stands for blank cells and becomes the `blank` attribute below.
  for (const val of choices.filter(Boolean)) {
    const serial = days.get(val)
    // No date, an ambiguous one and serial 0 all fall back to matching the shown text.
    if (!serial) {
      texts += tag('filter', { val })
      continue
    }
    const { year, month, day } = calendarDate(serial)
    dates.add(tag('dateGroupItem', { year, month: month + 1, day, dateTimeGrouping: 'day' }))
  }
  // The set drops a day that two texts share. Texts go before dates, as the schema orders them.
  return tag('filters', { blank: choices.includes('') }, texts + [...dates].join(''))
}

function conditionXml({ op, v }: FilterCondition): string {
  // "begins" with "ab" becomes an equal test on "ab*". An operator without a pattern passes
  // through with nothing around its value.
  const [plain, before, after] = PATTERNS[op] ?? [op, '', '']
  // OPERATORS leads from the file's names to ours, so it is searched backwards.
  const operator = Object.keys(OPERATORS).find(name => OPERATORS[name] === plain)
  return tag('customFilter', { operator, val: before + v + after })
}

function ruleXml(rule: FilterRule, styles: Looks): string {
  switch (rule.kind) {
    case 'custom':
      // Two conditions are joined by "and" unless the rule says "or"; a single one never sets it.
      return tag(
        'customFilters',
        { and: !!rule.b && rule.join !== 'or' },
        conditionXml(rule.a) + (rule.b ? conditionXml(rule.b) : ''),
      )
    case 'top':
      // The format takes the top when nothing is said, so only the bottom needs its 0.
      return tag('top10', { top: rule.bottom && 0, percent: rule.percent, val: rule.n })
    case 'average':
      return tag('dynamicFilter', { type: rule.below ? 'belowAverage' : 'aboveAverage' })
    case 'color': {
      // The colour is given through a look, here an empty one for cells without colour. A
      // cellColor of 0 means the colour of the font instead of the fill.
      if (!rule.color) return tag('colorFilter', { dxfId: styles.look({}), cellColor: rule.font && 0 })
      const color = { argb: ARGB(rule.color) }
      // The colour stands in both places, so a reader finds it whichever of the two it takes for a
      // solid fill.
      const fill = { type: 'pattern', pattern: 'solid', fgColor: color, bgColor: color } as const
      const dxfId = styles.look({ fill, ...(rule.font && { font: { color } }) })
      return tag('colorFilter', { dxfId, cellColor: rule.font && 0 })
    }
  }
}
