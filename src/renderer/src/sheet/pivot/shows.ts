// Ways of showing a value field: as it is, as a share of a total, or against the other rows of its column.

import { type Figure, finite } from './summaries'

/** The totals that a cell can be a share of. */
export type Whole = 'grand' | 'col' | 'row'

interface Show {
  label: string
  isPercent?: boolean
  shareOf?: Whole
  /** From the figures of a whole column, in the order shown. Totals then stay empty. */
  down?: (column: readonly Figure[]) => Figure[]
}

export const ratio = (part: Figure, whole: Figure): Figure =>
  part === null || !whole ? null : finite(part / whole)

function running(column: readonly Figure[]): Figure[] {
  let sum: Figure = null
  return column.map(figure => {
    if (figure !== null) sum = (sum ?? 0) + figure
    return finite(sum)
  })
}

function ranks(column: readonly Figure[]): Figure[] {
  const figures = column.map(figure => figure ?? Number.NEGATIVE_INFINITY)
  const places = new Map<number, number>()
  // Of equal figures the last one in rising order sets the place.
  for (const [i, figure] of Float64Array.from(figures).sort().entries())
    places.set(figure, figures.length - i)
  return figures.map(figure => places.get(figure)!)
}

const againstPrevious = (compare: (now: number, before: number) => Figure) => (column: readonly Figure[]) =>
  column.map((now, i) => {
    const before = column[i - 1] ?? null
    return now === null || before === null ? null : compare(now, before)
  })

export const SHOW_LABELS: Readonly<Record<string, Show>> = {
  none: { label: 'بلا حساب' },
  grand: { label: '% من الإجمالي الكلي', isPercent: true, shareOf: 'grand' },
  col: { label: '% من إجمالي العمود', isPercent: true, shareOf: 'col' },
  row: { label: '% من إجمالي الصف', isPercent: true, shareOf: 'row' },
  running: { label: 'إجمالي تراكمي', down: running },
  rank: { label: 'الرتبة من الأكبر', down: ranks },
  diff: { label: 'الفرق عن السابق', down: againstPrevious((now, before) => finite(now - before)) },
  pctDiff: {
    label: '% الفرق عن السابق',
    isPercent: true,
    down: againstPrevious((now, before) => ratio(now - before, before)),
  },
}
