// Where a file chart's series lie: as one block where they form one, which is easier to change, or else each by itself.

import type { FileSeries } from '../../../office'
import { crossing, type SeriesRanges, seriesIn } from '../../charts'
import { parseRange, quoted, rangeName, splitAreas, splitReference } from '../../model/address'
import type { Split } from '../../model/chartLines'
import type { CellRange, ChartDef, ChartSeriesDef } from '../../model/records'

/**
 * Holds either a block, as `range` with `parts` and perhaps `byRow`, or else `range` with
 * `series`, never both.
 */
type Place = Pick<ChartDef, 'range' | 'byRow' | 'parts' | 'series'>

/** Sheets and defined names that the workbook has. */
export interface KnownNames {
  /** Asked in lower case. */
  hasSheet(name: string): boolean
  hasName(name: string): boolean
}

/** As a record has it: several areas without their brackets, a name of this workbook without its number. */
function reference(text: string | undefined, known: KnownNames): string | undefined {
  // The brackets go first, since the number is only looked for at the very start: `([0]!Sales)`
  // becomes `Sales`.
  const plain = text?.replace(/^\((.*)\)$/s, '$1').replace(/^\[0\]!/, '')
  if (!plain) return undefined
  const areas = splitAreas(plain).map(area => {
    const { sheet, range } = splitReference(area)
    const cells = parseRange(range)
    // The name is looked up by the whole text, not by the area, so a name listed among other areas
    // isn't accepted by itself.
    if (!cells) return known.hasName(plain) ? plain : null
    if (sheet === null) return rangeName(cells)
    return known.hasSheet(sheet.toLowerCase()) ? quoted(sheet) + rangeName(cells) : null
  })
  // One area that cannot be resolved drops the whole reference, so a series never keeps just some
  // of its cells.
  return areas.includes(null) ? undefined : areas.join(',')
}

/** Null when no series has values in cells of this workbook. */
export function chartPlace(series: readonly FileSeries[], type: string, known: KnownNames): Place | null {
  const found = series.flatMap(({ name, categories, values, sizes }): ChartSeriesDef[] => {
    const cells = {
      name: reference(name?.cells, known),
      categories: reference(categories?.cells, known),
      values: reference(values.cells, known),
      sizes: reference(sizes?.cells, known),
    }
    if (!cells.values) return []
    // A name typed into the chart has no cells, so its first stored point stands in for them.
    const text = cells.name ? undefined : name?.points[0]
    const given = Object.entries({ ...cells, text }).filter(([, value]) => value)
    return [Object.fromEntries(given) as unknown as ChartSeriesDef]
  })
  // Series without usable values were dropped above, and even one of them makes the whole chart
  // null.
  if (found.length < series.length || !found.length) return null
  return blockOf(found, type) ?? { range: found.map(({ values }) => values).join(','), series: found }
}

// Blocks

const spanning = (first: number, last: number) =>
  Array.from({ length: last - first + 1 }, (_, i) => first + i)

/**
 * A range that reaches the last of these rows is refused, before `spanning` would list about a
 * million row numbers for it.
 */
const MOST_LINES = 2 ** 20
/** A range in more pieces is harder to read than its series. */
const MOST_AREAS = 8

/** Null unless the series are whole lines of one block, in its order, with their names above and categories before them. */
function blockOf(series: readonly ChartSeriesDef[], type: string): Place | null {
  // A block names its series by cells and has no place for sizes, so such series stay listed one
  // by one.
  if (series.some(({ text, sizes }) => text || sizes)) return null
  const texts = series.flatMap(({ name, categories, values }) =>
    [name, categories, values].flatMap(text => text ?? []),
  )
  const prefixes = new Set(texts.map(text => text.slice(0, text.lastIndexOf('!') + 1)))
  const ranges = texts.map(text => parseRange(splitReference(text).range))
  if (
    prefixes.size > 1 ||
    texts.some(text => splitAreas(text).length > 1) ||
    ranges.some(range => !range || range.bottom >= MOST_LINES - 1)
  )
    return null
  const cells = (text: string | undefined) => (text ? [parseRange(splitReference(text).range)!] : undefined)
  const wanted = series.map(({ name, categories, values }) => ({
    name: cells(name),
    categories: cells(categories),
    values: cells(values)!,
  }))
  const [prefix] = prefixes
  // Columns are tried first, so series that fit both ways are taken as columns. The split is only
  // a guess, mostly from the first series; it counts once `seriesIn` gets exactly the file's
  // series back from it.
  for (const byRow of [false, true]) {
    const split = splitOf(wanted, byRow)
    if (split && isSame(seriesIn(split, type, byRow), wanted)) return placeOf(split, prefix, byRow)
  }
  return null
}

interface FileRanges {
  name?: CellRange[]
  categories?: CellRange[]
  values: CellRange[]
}

/** What the block would be if there is one. */
function splitOf(series: readonly FileRanges[], byRow: boolean): Split | null {
  const [{ name, categories, values }] = series
  const rowsOf = (range?: CellRange) => (range ? spanning(range.top, range.bottom) : [])
  const colsOf = (range?: CellRange) => (range ? spanning(range.left, range.right) : [])
  // Sorted as numbers, since the default order would put 10 before 9. Series listed against the
  // order of the sheet fail later in `isSame`.
  const lines = [...new Set(series.flatMap(each => (byRow ? rowsOf : colsOf)(each.values[0])))].sort(
    (a, b) => a - b,
  )
  // Each series needs one line of its own: two series that both take B2:B5 give one line, and
  // values in B2:C5 give two for one series.
  if (lines.length !== series.length) return null
  // With name B1, categories A2:A5 and values B2:B5, the headings are row 1, the labels column A,
  // and the body rows 2 to 5 of column B.
  const split = byRow
    ? { headings: rowsOf(categories?.[0]), labels: colsOf(name?.[0]), rows: lines, cols: colsOf(values[0]) }
    : { headings: rowsOf(name?.[0]), labels: colsOf(categories?.[0]), rows: rowsOf(values[0]), cols: lines }
  const isBefore = (names: readonly number[], body: readonly number[]) =>
    !names.length || names.at(-1)! < body[0]
  return isBefore(split.headings, split.rows) && isBefore(split.labels, split.cols) ? split : null
}

const isSame = (ours: readonly SeriesRanges[], theirs: readonly FileRanges[]) =>
  ours.length === theirs.length &&
  ours.every(({ name, categories, values }, i) => {
    const their = theirs[i]
    // Categories may come back in several levels, where the file has one range: A2:A5 and B2:B5
    // are joined to A2:B5. Overwriting `top` and `left` keeps the order of the keys, on which the
    // comparison as JSON depends.
    const whole = categories.length
      ? [{ ...categories.at(-1)![0], top: categories[0][0].top, left: categories[0][0].left }]
      : undefined
    return (
      JSON.stringify([name, whole, values]) === JSON.stringify([their.name, their.categories, their.values])
    )
  })

function placeOf({ headings, labels, rows, cols }: Split, prefix: string, byRow: boolean): Place | null {
  const [all, across] = [
    [...headings, ...rows],
    [...labels, ...cols],
  ]
  const areas = crossing(all, across)
  // Null here makes `chartPlace` list the series instead.
  if (areas.length > MOST_AREAS) return null
  const text = (range: CellRange) => prefix + rangeName(range)
  // The outer bounds, with any gaps inside. For A1:C5 with one heading row and one label column,
  // the headings become A1:C1 and the labels A1:A5, so both include the corner.
  const whole = { top: all[0], left: across[0], bottom: all.at(-1)!, right: across.at(-1)! }
  return {
    range: areas.map(text).join(','),
    ...(byRow && { byRow }),
    parts: {
      headings: headings.length ? text({ ...whole, bottom: headings.at(-1)! }) : '',
      labels: labels.length ? text({ ...whole, right: labels.at(-1)! }) : '',
      leftOut: '',
    },
  }
}
