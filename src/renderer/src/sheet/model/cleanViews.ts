// Clean views: custom views and sheet views from outside, with only what can be put on a sheet.

import {
  byName,
  type Cleaner,
  type Cleaners,
  type Fields,
  flag,
  isRecord,
  keyOf,
  listOf,
  NEEDED,
  number,
  recordWith,
  text,
  that,
  wholeList,
} from '../../../../common/cleaning'
import { col, color, range, row } from './checks'
import type {
  AdvancedFilter,
  CellPosition,
  CustomView,
  FilterRule,
  SheetFilter,
  SheetPageSetup,
  SheetViewDef,
  ViewLook,
} from './records'

const condition = recordWith({ op: text, v: text }, { op: NEEDED, v: NEEDED })

/** A rule hides what it says, or nothing. */
const RULES: Readonly<Record<FilterRule['kind'], (rule: Fields) => unknown>> = {
  custom: ({ a, b }) => condition(a) && (b === undefined || condition(b)),
  color: rule => rule.color === null || color(rule.color),
  average: () => true,
  top: ({ n }) => number(n) !== undefined,
}
const rule = that<FilterRule>(value => {
  const kind = isRecord(value) && keyOf(RULES)(value.kind)
  return kind && RULES[kind](value as Fields)
})

const byColumn = <T>(clean: Cleaner<T>) =>
  byName((value, name) => (col(Number(name)) === undefined ? undefined : clean(value)))

const filter = recordWith<SheetFilter>(
  { range, criteria: byColumn(wholeList(text)), rules: byColumn(rule) },
  { range: NEEDED, criteria: {} },
)

export const cleanAdvancedFilter = recordWith<AdvancedFilter>(
  { range, criteria: text, unique: flag },
  { range: NEEDED, criteria: '' },
)

/** Null takes the sheet's own filter off, so a damaged one is left out. */
const orNull =
  <T>(clean: Cleaner<T>): Cleaner<T | null> =>
  value =>
    value === null ? null : clean(value)

const HIDDEN: Cleaners<Pick<ViewLook, 'hiddenRows' | 'hiddenCols' | 'filter' | 'advFilter'>> = {
  hiddenRows: listOf(row),
  hiddenCols: listOf(col),
  filter: orNull(filter),
  advFilter: orNull(cleanAdvancedFilter),
}

const pairOf =
  (line: Cleaner<number>): Cleaner<number[]> =>
  value => {
    const pair = wholeList(line)(value)
    return pair?.length === 2 ? pair : undefined
  }

/** The fields of a page setup that move with rows and columns; its readers look into the others. */
const PLACES = {
  area: range,
  titleRows: pairOf(row),
  titleCols: pairOf(col),
  rowBreaks: wholeList(row),
  colBreaks: wholeList(col),
}

const page: Cleaner<SheetPageSetup> = value => {
  if (!isRecord(value)) return undefined
  const isSound = ([name, held]: [string, unknown]) => {
    const place = keyOf(PLACES)(name)
    return !place || PLACES[place](held) !== undefined
  }
  return Object.fromEntries(Object.entries(value).filter(isSound))
}

const sheetView = recordWith<SheetViewDef>({ name: text, ...HIDDEN }, { name: NEEDED })

const customView = recordWith<CustomView>(
  {
    name: text,
    sheetId: text,
    active: recordWith<CellPosition>({ r: row, c: col }, { r: 0, c: 0 }),
    zoom: that(value => Number(number(value)) > 0),
    freezeRows: row,
    freezeCols: col,
    page,
    ...HIDDEN,
  },
  { name: NEEDED, sheetId: '', active: { r: 0, c: 0 } },
)

/** "Name (2)", or the first such name that no view has. */
export function copyName(name: string, views: readonly { name: string }[]): string {
  const taken = new Set(views.map(view => view.name))
  let n = 2
  while (taken.has(`${name} (${n})`)) n++
  return `${name} (${n})`
}

/** Views are found by name, so a second one of a name gets another. */
function named(value: unknown): (Fields & { name: string })[] {
  const views = (Array.isArray(value) ? value : []).filter(view => text(view?.name)?.trim())
  const seen = new Set<string>()
  views.forEach((view, i) => {
    if (seen.has(view.name)) views[i] = { ...view, name: copyName(view.name, views) }
    seen.add(views[i].name)
  })
  return views
}

export const cleanSheetViews = (value: unknown): SheetViewDef[] => listOf(sheetView)(named(value)) ?? []

export const cleanCustomViews = (value: unknown): CustomView[] => listOf(customView)(named(value)) ?? []
