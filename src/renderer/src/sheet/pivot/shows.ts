// Ways of showing a value field: as it is, as a share of a total, or against the other rows of its column.

import { isError } from '../model/values'
import { type Figure, finite } from './summaries'

/** The totals that a cell can be a share of. */
export type Whole = 'grand' | 'col' | 'row'

interface Show {
  label: string
  isPercent?: boolean
  shareOf?: Whole
  /** How rows stand that are in the order of what it shows: as by their amounts or the other way round. Neither for the rest. */
  order?: 'same' | 'turned'
  /** From the figures of a whole column, in the order shown. Totals then stay empty. */
  down?: (column: readonly Figure[]) => Figure[]
}

/** What two figures make, where both are known. An error in one of them is one of the result. */
function ofBoth(a: Figure, b: Figure, make: (a: number, b: number) => Figure): Figure {
  if (isError(a)) return a
  if (isError(b)) return b
  return a === null || b === null ? null : make(a, b)
}

export const ratio = (part: Figure, whole: Figure): Figure =>
  ofBoth(part, whole, (a, b) => (b ? finite(a / b) : null))

function running(column: readonly Figure[]): Figure[] {
  let sum: Figure = null
  return column.map(figure => {
    if (figure !== null) sum = ofBoth(sum ?? 0, figure, (a, b) => a + b)
    return isError(sum) ? sum : finite(sum)
  })
}

function ranks(column: readonly Figure[]): Figure[] {
  const figures = column.map(figure => (typeof figure === 'number' ? figure : Number.NEGATIVE_INFINITY))
  const places = new Map<number, number>()
  // Of equal figures the last one in rising order sets the place.
  for (const [i, figure] of Float64Array.from(figures).sort().entries())
    places.set(figure, figures.length - i)
  return column.map((figure, i) => (isError(figure) ? figure : places.get(figures[i])!))
}

const againstPrevious = (compare: (now: number, before: number) => Figure) => (column: readonly Figure[]) =>
  column.map((now, i) => (now === null || !i ? null : ofBoth(now, column[i - 1], compare)))

export const SHOW_LABELS: Readonly<Record<string, Show>> = {
  none: { label: 'بلا حساب', order: 'same' },
  grand: { label: '% من الإجمالي الكلي', isPercent: true, shareOf: 'grand', order: 'same' },
  col: { label: '% من إجمالي العمود', isPercent: true, shareOf: 'col', order: 'same' },
  row: { label: '% من إجمالي الصف', isPercent: true, shareOf: 'row' },
  running: { label: 'إجمالي تراكمي', down: running },
  rank: { label: 'الرتبة من الأكبر', down: ranks, order: 'turned' },
  diff: { label: 'الفرق عن السابق', down: againstPrevious((now, before) => finite(now - before)) },
  pctDiff: {
    label: '% الفرق عن السابق',
    isPercent: true,
    down: againstPrevious((now, before) => ratio(now - before, before)),
  },
}
