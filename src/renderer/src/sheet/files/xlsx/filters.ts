// Sheet filters: the criteria of an AutoFilter, as the choices and conditions of its columns.

import type { XmlElement } from '../../../office'
import { attribute, childrenNamed } from '../../../office'
import { key } from '../../model/address'
import { calendarDate } from '../../model/dates'
import type { CellRange, CellRecord, FilterCondition, FilterRule, SheetFilter } from '../../model/records'
import { display } from '../../model/text/formats'
import { first, flag, numberOf } from './parts'
import type { Cells } from './sheetData'
import type { FileStyles } from './styles'

export interface ReadFilter {
  filter: SheetFilter
  /** All its criteria are here too, so rows that it hid need not be hidden by hand. */
  isWhole: boolean
}

export function readFilter(
  element: XmlElement,
  range: CellRange,
  cells: Cells,
  isHidden: (r: number) => boolean,
  styles: FileStyles,
): ReadFilter {
  const filter: SheetFilter = { range, criteria: {} }
  const rules: Record<string, FilterRule> = {}
  let isWhole = true
  for (const column of childrenNamed(element, 'filterColumn').slice(0, MOST_COLUMNS)) {
    const c = range.left + (numberOf(column, 'colId') ?? 0)
    const choices = first(column, 'filters')
    const rule = ruleOf(column, styles)
    if (rule) rules[c] = rule
    else if (choices) filter.criteria[c] = choicesOf(choices, columnCells(cells, range, c))
    else if (column.children.some(child => typeof child !== 'string')) {
      // Icons, or periods that move with the calendar: the choices are what the file left to be seen.
      const seen = textsSeen(columnCells(cells, range, c), isHidden)
      if (seen) filter.criteria[c] = seen
      else isWhole = false
    }
  }
  if (Object.keys(rules).length) filter.rules = rules
  return { filter, isWhole }
}

/** With criteria; a list has far fewer. */
const MOST_COLUMNS = 100

interface ColumnCell extends CellRecord {
  r: number
}

function columnCells(cells: Cells, range: CellRange, c: number): ColumnCell[] {
  const column: ColumnCell[] = []
  // Filters over whole columns end where the sheet does.
  const last = Math.min(range.bottom, range.top + 200_000)
  for (let r = range.top + 1; r <= last; r++) {
    const cell = cells[key(r, c)]
    if (cell) column.push({ ...cell, r })
  }
  return column
}

/** Null when a text stands in hidden rows too, as when another column hides them. */
function textsSeen(column: readonly ColumnCell[], isHidden: (r: number) => boolean): string[] | null {
  const seen = new Set<string>()
  const hidden = new Set<string>()
  for (const { r, v, s } of column) (isHidden(r) ? hidden : seen).add(display(v ?? null, s).text)
  const isClear = seen.size > 0 && ![...hidden].some(text => seen.has(text))
  return isClear ? [...seen] : null
}

/** The texts to keep, as this program shows them: files hold them as another one did, and dates in groups. */
function choicesOf(choices: XmlElement, column: readonly CellRecord[]): string[] {
  const texts = new Set<string>()
  const wanted = new Set(
    childrenNamed(choices, 'filter').map(element => attribute(element, 'val').toLowerCase()),
  )
  const groups = childrenNamed(choices, 'dateGroupItem').map(dateGroup)
  if (flag(choices, 'blank')) texts.add('')
  const met = new Set<string>()
  for (const { v, s } of column) {
    if (v === undefined) continue
    const shown = display(v, s).text
    const forms = [shown, String(v)].map(text => text.toLowerCase())
    const found = forms.find(form => wanted.has(form))
    if (found !== undefined) met.add(found)
    if (found !== undefined || (typeof v === 'number' && groups.some(isIn => isIn(v)))) texts.add(shown)
  }
  for (const element of childrenNamed(choices, 'filter')) {
    const text = attribute(element, 'val')
    if (!met.has(text.toLowerCase())) texts.add(text)
  }
  return [...texts]
}

/** A year, or a month, a day, an hour or a minute of it. */
function dateGroup(element: XmlElement): (serial: number) => boolean {
  const parts = ['year', 'month', 'day', 'hour', 'minute', 'second'].map(name => numberOf(element, name))
  return serial => {
    const { year, month, day } = calendarDate(serial)
    const seconds = Math.round((serial - Math.floor(serial)) * 86_400)
    const own = [
      year,
      month + 1,
      day,
      Math.floor(seconds / 3600),
      Math.floor(seconds / 60) % 60,
      seconds % 60,
    ]
    return parts.every((part, i) => part === undefined || part === own[i])
  }
}

function ruleOf(column: XmlElement, styles: FileStyles): FilterRule | undefined {
  const custom = first(column, 'customFilters')
  const top = first(column, 'top10')
  const dynamic = attribute(first(column, 'dynamicFilter'), 'type')
  const color = first(column, 'colorFilter')
  if (custom) return customRule(custom)
  if (top) {
    const n = numberOf(top, 'val') ?? 10
    const percent = flag(top, 'percent')
    const bottom = !flag(top, 'top', true)
    return { kind: 'top', n, ...(percent && { percent }), ...(bottom && { bottom }) }
  }
  if (dynamic === 'aboveAverage') return { kind: 'average' }
  if (dynamic === 'belowAverage') return { kind: 'average', below: true }
  if (!color) return undefined
  const look = styles.look(numberOf(color, 'dxfId'))
  const isFill = flag(color, 'cellColor', true)
  const ground = (look?.fill?.fgColor ?? look?.fill?.bgColor)?.argb
  // LibreOffice keeps the colour of letters in the place of the ground.
  const argb = isFill ? ground : (look?.font?.color?.argb ?? ground)
  const tone = argb ? `#${argb.slice(2).toLowerCase()}` : null
  return { kind: 'color', color: tone, ...(!isFill && { font: true }) }
}

export const OPERATORS: Readonly<Record<string, FilterCondition['op']>> = {
  equal: 'eq',
  notEqual: 'ne',
  greaterThan: 'gt',
  greaterThanOrEqual: 'ge',
  lessThan: 'lt',
  lessThanOrEqual: 'le',
}

function customRule(custom: XmlElement): FilterRule | undefined {
  const [a, b] = childrenNamed(custom, 'customFilter').map(conditionOf)
  if (!a) return undefined
  return { kind: 'custom', a, ...(b && { b, join: flag(custom, 'and') ? 'and' : 'or' }) }
}

/** A text with stars at its ends is a condition of its own. */
function conditionOf(element: XmlElement): FilterCondition {
  const op = OPERATORS[attribute(element, 'operator')] ?? 'eq'
  const v = attribute(element, 'val')
  const [, before, text, after] = /^(\*?)([^*?~]+)(\*?)$/.exec(v) ?? []
  if ((op !== 'eq' && op !== 'ne') || !(before || after)) return { op, v }
  const isNot = op === 'ne'
  if (before && after) return { op: isNot ? 'notContains' : 'contains', v: text }
  if (after) return { op: isNot ? 'notBegins' : 'begins', v: text }
  return { op: isNot ? 'notEnds' : 'ends', v: text }
}
