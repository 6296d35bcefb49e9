// Clean views: filters and page setups from outside, of a sheet itself and of its views, and the views that keep them.

import {
  among,
  byName,
  type Cleaner,
  type Cleaners,
  type Fields,
  flag,
  inOrder,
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
  HeaderFooterParts,
  HeaderFooterSet,
  SheetFilter,
  SheetPageSetup,
  SheetViewDef,
  ViewLook,
} from './records'

/**
 * Both halves are needed: a comparison without its operator or its value counts as no condition at
 * all.
 */
const condition = recordWith({ op: text, v: text }, { op: NEEDED, v: NEEDED })

/** A rule hides what it says, or nothing. */
const RULES: Readonly<Record<FilterRule['kind'], (rule: Fields) => unknown>> = {
  // The second condition may be absent, but one that is there has to pass too, so a rule with a
  // good `a` and a damaged `b` is refused whole.
  custom: ({ a, b }) => condition(a) && (b === undefined || condition(b)),
  // Null is let through before the colour cleaner sees it, since that takes nothing but "#" and
  // six hex digits.
  color: rule => rule.color === null || color(rule.color),
  average: () => true,
  // Compared with undefined, because a cleaned 0 is falsy and would otherwise be taken for a
  // damaged number.
  top: ({ n }) => number(n) !== undefined,
}
/**
 * The kind is looked up among the keys of RULES first, so an unknown one ends as falsy before
 * anything is called by it.
 */
const rule = that<FilterRule>(value => {
  const kind = isRecord(value) && keyOf(RULES)(value.kind)
  return kind && RULES[kind](value as Fields)
})

/**
 * The keys are column numbers written as text. The test is against undefined, as column 0 is a
 * good one; a key such as "x" becomes NaN and its entry goes.
 */
const byColumn = <T>(clean: Cleaner<T>) =>
  byName((value, name) => (col(Number(name)) === undefined ? undefined : clean(value)))

export const cleanFilter = inOrder<SheetFilter>(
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

/**
 * Spread into both kinds of view below, so that a field added here is kept by sheet views and
 * custom views alike.
 */
const HIDDEN: Cleaners<Pick<ViewLook, 'hiddenRows' | 'hiddenCols' | 'filter' | 'advFilter'>> = {
  hiddenRows: listOf(row),
  hiddenCols: listOf(col),
  filter: orNull(cleanFilter),
  advFilter: orNull(cleanAdvancedFilter),
}

/**
 * For title rows and columns, which are a first and a last line: a list of one or three is
 * refused.
 */
const pairOf = (line: Cleaner<number>) =>
  that<[number, number]>(value => wholeList(line)(value)?.length === 2)

const parts = recordWith<HeaderFooterParts>({ l: text, c: text, r: text })

export const cleanPage = recordWith<SheetPageSetup>({
  orientation: among('portrait', 'landscape'),
  size: text,
  scale: number,
  fitW: number,
  fitH: number,
  fitWidth: flag,
  firstPage: number,
  margins: among('normal', 'narrow', 'wide', 'custom'),
  custom: recordWith<NonNullable<SheetPageSetup['custom']>>(
    { top: number, bottom: number, left: number, right: number },
    { top: NEEDED, bottom: NEEDED, left: NEEDED, right: NEEDED },
  ),
  hfMargin: recordWith<NonNullable<SheetPageSetup['hfMargin']>>(
    { header: number, footer: number },
    { header: NEEDED, footer: NEEDED },
  ),
  centerH: flag,
  centerV: flag,
  hf: recordWith<HeaderFooterSet>({
    header: parts,
    footer: parts,
    firstHeader: parts,
    firstFooter: parts,
    evenHeader: parts,
    evenFooter: parts,
    diffFirst: flag,
    diffOddEven: flag,
    scaleWithDoc: flag,
    alignMargins: flag,
  }),
  header: text,
  footer: text,
  area: range,
  titleRows: pairOf(row),
  titleCols: pairOf(col),
  gridlines: flag,
  blackWhite: flag,
  draft: flag,
  headings: flag,
  errors: among('blank', 'dash', 'na'),
  chartsBW: flag,
  rowBreaks: listOf(row),
  colBreaks: listOf(col),
})

const sheetView = recordWith<SheetViewDef>({ name: text, ...HIDDEN }, { name: NEEDED })

/**
 * Only the name and the sheet have no natural default, yet a lost sheet id becomes an empty text;
 * a lost active cell becomes the first one.
 */
const customView = recordWith<CustomView>(
  {
    name: text,
    sheetId: text,
    active: recordWith<CellPosition>({ r: row, c: col }, { r: 0, c: 0 }),
    zoom: that(value => Number(number(value)) > 0),
    freezeRows: row,
    freezeCols: col,
    page: cleanPage,
    ...HIDDEN,
  },
  { name: NEEDED, sheetId: '', active: { r: 0, c: 0 } },
)

/** "Name (2)", or the first such name that no view has. */
export function copyName(name: string, views: readonly { name: string }[]): string {
  // With "A" and "A (2)" taken, a copy of "A" is called "A (3)". A number already in the name is
  // not read: "A (2)" gives "A (2) (2)".
  const taken = new Set(views.map(view => view.name))
  let n = 2
  while (taken.has(`${name} (${n})`)) n++
  return `${name} (${n})`
}

/** Views are found by name, so a second one of a name gets another. */
function named(value: unknown): (Fields & { name: string })[] {
  // The filter makes a new array, so the renaming below never writes into the value that was
  // handed in. Entries without a name, or with only spaces, go here.
  const views = (Array.isArray(value) ? value : []).filter(view => text(view?.name)?.trim())
  const seen = new Set<string>()
  // The new name is checked against the whole list, also what comes later: of "A", "A", "A (2)"
  // the second becomes "A (3)" and the third keeps its name.
  views.forEach((view, i) => {
    if (seen.has(view.name)) views[i] = { ...view, name: copyName(view.name, views) }
    seen.add(views[i].name)
  })
  return views
}

/**
 * Names are made distinct before the records are cleaned, so a view that is then dropped may still
 * have caused another to be renamed.
 */
export const cleanSheetViews = (value: unknown): SheetViewDef[] => listOf(sheetView)(named(value)) ?? []

export const cleanCustomViews = (value: unknown): CustomView[] => listOf(customView)(named(value)) ?? []
