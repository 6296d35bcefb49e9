// Clean views: custom views and sheet views from outside, with only what can be put on a sheet.

import { isRecord } from '../../../../common/cleaning'
import {
  cleanFields,
  hasRange,
  isBoolean,
  isColor,
  isNumber,
  isRange,
  isText,
  isWithin,
  listOf,
  type Plain,
  type Test,
} from './checks'
import { type CustomView, MAX_COLS, MAX_ROWS, type SheetViewDef } from './records'

const isRow: Test = value => isWithin(value, MAX_ROWS)
const isCol: Test = value => isWithin(value, MAX_COLS)
const isCondition: Test = value => isRecord(value) && isText(value.op) && isText(value.v)

const RULES: Readonly<Record<string, (rule: Plain) => boolean>> = {
  custom: ({ a, b }) => isCondition(a) && (b === undefined || isCondition(b)),
  color: ({ color }) => color === null || isColor(color),
  average: () => true,
  top: ({ n }) => isNumber(n),
}
const isRule: Test = value =>
  isRecord(value) && Object.hasOwn(RULES, String(value.kind)) && RULES[String(value.kind)](value)

function byColumn(value: unknown, test: Test): Plain {
  const entries = Object.entries(isRecord(value) ? value : {})
  return Object.fromEntries(entries.filter(([col, entry]) => isCol(Number(col)) && test(entry)))
}

function cleanFilter({ range, criteria, rules }: Plain): Plain {
  const filter = { range, criteria: byColumn(criteria, listOf(isText)) }
  return rules ? { ...filter, rules: byColumn(rules, isRule) } : filter
}

export const cleanAdvancedFilter = (filter: Plain): Plain => ({
  criteria: '',
  ...cleanFields(filter, { range: isRange, criteria: isText, unique: isBoolean }),
})

/** The fields of a page setup that move with rows and columns; its readers look into the others. */
const PLACES: Readonly<Record<string, Test>> = {
  area: isRange,
  titleRows: value => listOf(isRow)(value) && (value as number[]).length === 2,
  titleCols: value => listOf(isCol)(value) && (value as number[]).length === 2,
  rowBreaks: listOf(isRow),
  colBreaks: listOf(isCol),
}

const cleanPage = (page: Plain): Plain =>
  Object.fromEntries(
    Object.entries(page).filter(([name, value]) => !Object.hasOwn(PLACES, name) || PLACES[name](value)),
  )

/** A damaged filter is left out, not made null: null would take the sheet's own filter off. */
function cleanHidden({ hiddenRows, hiddenCols, filter, advFilter }: Plain): Plain {
  const look: Plain = {}
  if (Array.isArray(hiddenRows)) look.hiddenRows = hiddenRows.filter(isRow)
  if (Array.isArray(hiddenCols)) look.hiddenCols = hiddenCols.filter(isCol)
  if (filter === null) look.filter = null
  else if (hasRange(filter)) look.filter = cleanFilter(filter as Plain)
  if (advFilter === null) look.advFilter = null
  else if (hasRange(advFilter)) look.advFilter = cleanAdvancedFilter(advFilter as Plain)
  return look
}

/** "Name (2)", or the first such name that no view has. */
export function copyName(name: string, views: readonly { name: string }[]): string {
  const taken = new Set(views.map(view => view.name))
  let n = 2
  while (taken.has(`${name} (${n})`)) n++
  return `${name} (${n})`
}

/** Views are found by name, so a second one of a name gets another. */
function named(value: unknown): (Plain & { name: string })[] {
  const views = (Array.isArray(value) ? value : []).filter(view => isText(view?.name) && view.name.trim())
  const seen = new Set<string>()
  views.forEach((view, i) => {
    if (seen.has(view.name)) views[i] = { ...view, name: copyName(view.name, views) }
    seen.add(views[i].name)
  })
  return views
}

export function cleanSheetViews(value: unknown): SheetViewDef[] {
  return named(value).map(view => ({ name: view.name, ...cleanHidden(view) }))
}

const FRAME = {
  zoom: (value: unknown) => isNumber(value) && (value as number) > 0,
  freezeRows: isRow,
  freezeCols: isCol,
}

export function cleanCustomViews(value: unknown): CustomView[] {
  return named(value).map(view => {
    const { name, sheetId, active, page } = view
    return {
      name,
      sheetId: typeof sheetId === 'string' ? sheetId : '',
      active: { r: 0, c: 0, ...(isRecord(active) && cleanFields(active, { r: isRow, c: isCol })) },
      ...cleanFields(view, FRAME),
      ...cleanHidden(view),
      ...(isRecord(page) && { page: cleanPage(page) }),
    }
  })
}
