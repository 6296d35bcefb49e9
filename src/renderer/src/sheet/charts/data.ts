// A chart's data: its cells, read as categories and series.

import type * as Drawn from '../../drawing/charts'
import { carried, chartKind, nums } from '../../drawing/charts'
import { tr } from '../../i18n'
import { sameRange } from '../model/address'
import type { Evaluator } from '../model/evaluator'
import type { Layout } from '../model/layout'
import { sameValue } from '../model/plain'
import type { CellRange, ChartDef } from '../model/records'
import { shownFormat, shownText } from '../model/text/cellText'
import { showsDate, showsTime } from '../model/text/formatCodes'
import type { Sheet, Workbook } from '../model/workbook'
import { type Cells, chartAreas, type SeriesCells, seriesCells } from './cells'
import { hasHidden, linesOf } from './hidden'
import { dayUnit, unitOf } from './units'

/** Areas of one sheet, by its name. */
export interface NamedCells {
  sheet: string
  ranges: readonly CellRange[]
  /** The defined name that stands for them. */
  name?: string
}

/** Where a series came from, whole, also where lines of it are hidden. */
export interface SeriesSource {
  name?: NamedCells
  /** Its name where those cells don't say all of it: the group that it belongs to is written above another series. */
  text?: string
  categories?: NamedCells
  values: NamedCells
  sizes?: NamedCells
}

export interface ChartSeries extends Drawn.ChartSeries {
  source?: SeriesSource
}

export interface ChartData extends Drawn.ChartData {
  series: readonly ChartSeries[]
}

const counted = (length: number) => Array.from({ length }, (_, i) => i)

const namedCells = (cells: Cells): NamedCells => ({
  sheet: cells[0].sheet.name,
  ranges: cells.map(({ range }) => range),
  ...(cells[0].name && { name: cells[0].name }),
})

/** Levels beside each other are one area. */
function joined(levels: readonly Cells[]): Cells {
  const inner = levels.at(-1)!
  const outer = levels[0][0].range
  if (levels.length < 2 || inner.length > 1) return inner
  const [{ sheet, range }] = inner
  const isBlock =
    outer.top === range.top
      ? range.right - outer.left === levels.length - 1
      : range.bottom - outer.top === levels.length - 1
  return isBlock ? [{ sheet, range: { ...range, top: outer.top, left: outer.left } }] : inner
}

function sourceOf({ name, categories, values, sizes }: SeriesCells): SeriesSource {
  return {
    ...(name && { name: namedCells(name) }),
    ...(categories.length > 0 && { categories: namedCells(joined(categories)) }),
    values: namedCells(values),
    ...(sizes && { sizes: namedCells(sizes) }),
  }
}

class Reader {
  private readonly layouts = new Map<Sheet, Layout>()

  constructor(
    private readonly calc: Evaluator,
    private readonly visibleOnly: boolean,
  ) {}

  private layout(sheet: Sheet): Layout {
    const known = this.layouts.get(sheet) ?? linesOf(sheet, this.calc)
    this.layouts.set(sheet, known)
    return known
  }

  private each<T>(
    cells: Cells,
    read: (sheet: Sheet, r: number, c: number) => T,
    isShown?: readonly boolean[],
  ): T[] {
    const found: T[] = []
    let i = 0
    for (const { sheet, range } of cells)
      for (let r = range.top; r <= range.bottom; r++)
        for (let c = range.left; c <= range.right; c++)
          if (isShown?.[i++] ?? true) found.push(read(sheet, r, c))
    return found
  }

  /** For each cell whether it is seen; nothing where all are. */
  shown(cells: Cells): boolean[] | undefined {
    if (!this.visibleOnly) return undefined
    if (!cells.some(({ sheet, range }) => hasHidden(this.layout(sheet), range))) return undefined
    return this.each(cells, (sheet, r, c) => this.layout(sheet).rowH(r) > 0 && this.layout(sheet).colW(c) > 0)
  }

  texts(cells: Cells, shown?: readonly boolean[]): string[] {
    return this.each(cells, (sheet, r, c) => shownText(sheet, this.calc, r, c), shown)
  }

  /** Of a level around others. A group may be named in a row that is left out, as that of its sum is. */
  groups(cells: Cells, names: Cells | undefined): string[] {
    const texts = this.texts(cells)
    let at = 0
    let end = names?.at(-1)?.range.bottom
    for (const { sheet, range } of cells) {
      for (let r = range.top - 1; end !== undefined && r > end && !texts[at]; r--)
        texts[at] = shownText(sheet, this.calc, r, range.left)
      at += (range.bottom - range.top + 1) * (range.right - range.left + 1)
      end = range.bottom
    }
    return texts
  }

  /** Names of series, each after those of its groups: one is written once, and goes on until the next or as far as it is merged. */
  names(series: readonly SeriesCells[]): string[] {
    const open: { text: string; merged: CellRange | null }[] = []
    return series.map(({ name = [] }) => {
      const cells = this.each(name, (sheet, r, c) => ({
        text: shownText(sheet, this.calc, r, c),
        merged: sheet.mergeAt(r, c),
      }))
      const texts = cells.map((cell, level) => {
        if (level === cells.length - 1 || cell.text) {
          open.length = level
          open[level] = cell
          return cell.text
        }
        const group = open[level]
        const goesOn = group?.merged && cell.merged ? sameRange(group.merged, cell.merged) : !group?.merged
        return goesOn ? (group?.text ?? '') : ''
      })
      return texts.filter(Boolean).join(' ')
    })
  }

  values(cells: Cells, shown?: readonly boolean[]): Pick<ChartSeries, 'values' | 'hasTexts'> {
    const found = this.each(cells, (sheet, r, c) => this.calc.value(sheet, r, c), shown)
    const hasTexts = found.some(value => typeof value === 'string')
    const values = found.map(value => (typeof value === 'number' ? value : null))
    return { values, ...(hasTexts && { hasTexts }) }
  }

  numbers(cells: Cells, shown?: readonly boolean[]): Drawn.Values {
    return this.values(cells, shown).values
  }
}

/** The names of groups that are seen, each at its first row, also where the one that holds it is hidden. */
const namedOnce = (levels: readonly string[][], shown: readonly boolean[]): string[][] =>
  carried(levels).map((names, level) => {
    let last = ''
    return names.flatMap((name, i) => {
      if (!shown[i]) return []
      const isNew = name !== last
      last = name
      return [isNew ? name : levels[level][i]]
    })
  })

/** The numbers of the names that hold some. Times of day beside days count from these, of which each is written once. */
function xOf(
  levels: readonly Cells[],
  reader: Reader,
  calc: Evaluator,
  shown: readonly boolean[] | undefined,
): { values: Drawn.Values; format: string; areApart?: boolean } {
  const read = levels.map(cells => ({ values: reader.numbers(cells), format: formatAt(cells, calc) }))
  const first = read.findIndex(({ values }) => nums(values).length)
  const [days, times] = read.slice(Math.max(0, first))
  const areApart =
    times && showsDate(days.format) && showsTime(times.format) && nums(days.values).every(Number.isInteger)
  let day: number | null = null
  const values = days.values.map((v, i) => {
    if (!areApart) return v
    day = v ?? day
    const time = times.values[i]
    return day === null || time === null ? null : day + time
  })
  return {
    values: shown ? values.filter((_, i) => shown[i]) : values,
    format: areApart ? `${days.format} ${times.format}` : days.format,
    areApart,
  }
}

const sameCells = (a: Cells, b: Cells) => JSON.stringify(namedCells(a)) === JSON.stringify(namedCells(b))

/** As it was typed, or as its cell says it now. */
export function shownTitle(
  book: Workbook,
  calc: Evaluator,
  here: Sheet,
  { title, titleCell }: ChartDef,
): string {
  const [area] = (titleCell?.text === title && chartAreas(book, here, titleCell.cells)) || []
  return area ? shownText(area.sheet, calc, area.range.top, area.range.left) : title
}

/** `here` is the sheet that the chart stands on. Null when the chart names no cells. */
export function chartData(book: Workbook, calc: Evaluator, here: Sheet, def: ChartDef): ChartData | null {
  const found = seriesCells(book, calc, here, def)
  if (!found) return null
  const reader = new Reader(calc, !!def.visibleOnly)
  const all = found.filter(({ values }) => {
    if (!values.length) return false // a range of names alone
    // A whole series whose column, or row, is hidden goes with it.
    const shown = reader.shown(values)
    return !shown || shown.includes(true)
  })
  const [first] = all
  if (!first) return { categories: [], series: [] }
  const drawn = found.filter(({ values }) => values.length)

  const shown = reader.shown(first.values)
  const main = all.find(({ categories }) => categories.length)?.categories ?? []
  const outer = main.slice(0, -1).map(level => reader.groups(level, first.name))
  const inner = main.slice(-1).map(level => reader.texts(level, shown))
  const levels = [...(shown ? namedOnce(outer, shown) : outer), ...inner]
  const seriesNames = reader.names(all)
  const series = all.map((each, i) => {
    const x = each.categories.at(-1)
    const isWhole = !each.name || seriesNames[i] === reader.texts(each.name).filter(Boolean).join(' ')
    const hasOwnX = !!def.series && !!x && !sameCells(x, main.at(-1)!)
    // Under shared names, a line that is hidden elsewhere must not shift the values.
    const seen = hasOwnX ? reader.shown(each.values) : shown
    return {
      name: seriesNames[i] || each.text || `${tr('سلسلة')} ${i + 1}`,
      ...reader.values(each.values, seen),
      ...(hasOwnX && { xValues: reader.numbers(x, seen) }),
      ...(each.sizes && { sizes: reader.numbers(each.sizes, seen) }),
      ...(drawn.length > all.length && { place: drawn.indexOf(each) }),
      source: { ...sourceOf(each), ...(!isWhole && { text: seriesNames[i] }) },
    }
  })
  const count = Math.max(...series.map(({ values }) => values.length))
  const names = levels.at(-1)
  const isPlan =
    !!chartKind(def.type).needs.starts && !def.byRow && series.length > 1 && nums(series[0].values).length > 0
  const starts = isPlan ? dayUnit(formatAt(first.values, calc)) : undefined
  const formats = all.flatMap(({ values }) => valueFormat(values, calc) ?? [])
  const unit = starts
    ? undefined
    : unitOf(
        formats,
        series.flatMap(({ values }) => nums(values)),
      )
  const {
    values: xValues,
    format: xFormat,
    areApart,
  } = main.length ? xOf(main, reader, calc, shown) : { values: [], format: 'General' }
  const xUnit = dayUnit(xFormat) ?? unitOf([xFormat], nums(xValues))
  const data: ChartData = {
    categories: names ? counted(count).map(i => names[i] ?? '') : counted(count).map(i => String(i + 1)),
    series,
    ...(main.length > 0 && {
      xValues,
      xUnit,
      ...(areApart && { hasTimesApart: true }),
    }),
    ...(unit && { unit }),
    ...(starts && { starts }),
    ...(levels.length > 0 && { levels }),
  }
  return def.series && def.byRow ? turned(data) : data
}

/** That of the first value. */
export function valuesFormat(...[book, calc, here, def]: Parameters<typeof chartData>): string | undefined {
  for (const { values } of seriesCells(book, calc, here, def) ?? []) {
    const format = valueFormat(values, calc)
    if (format) return format
  }
  return undefined
}

/** For a file, which has the series too whose rows or columns are hidden: without values, as they are seen. */
export function chartDataInFile(...[book, calc, here, def]: Parameters<typeof chartData>): ChartData | null {
  const seen = chartData(book, calc, here, def)
  const all = seen && def.visibleOnly && chartData(book, calc, here, { ...def, visibleOnly: undefined })
  if (!all || all.series.length === seen.series.length) return seen
  const series = all.series.map(each => {
    const isSame = ({ source }: ChartSeries) => sameValue(source?.values, each.source?.values)
    return seen.series.find(isSame) ?? { name: each.name, source: each.source, values: [] }
  })
  return { ...seen, series }
}

/** That of the first number; nothing without one. */
function valueFormat(cells: Cells, calc: Evaluator): string | undefined {
  for (const { sheet, range } of cells)
    for (let r = range.top; r <= range.bottom; r++)
      for (let c = range.left; c <= range.right; c++)
        if (typeof calc.value(sheet, r, c) === 'number') return shownFormat(sheet, calc, r, c) ?? 'General'
  return undefined
}

const formatAt = ([{ sheet, range }]: Cells, calc: Evaluator): string =>
  shownFormat(sheet, calc, range.top, range.left) ?? 'General'

/** Each category becomes a series. Series with cells of their own have no rows that could be read instead. */
const turned = ({ categories, series }: ChartData): ChartData => ({
  categories: series.map(({ name }) => name),
  series: categories.map((name, i) => ({ name, values: series.map(({ values }) => values[i] ?? null) })),
})
