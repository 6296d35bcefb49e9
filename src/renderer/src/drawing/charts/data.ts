// What a chart draws, wherever it was read: categories, and series of numbers with gaps.

export type Values = readonly (number | null)[]

export interface ChartSeries {
  name: string
  /** One for each category; null where there is no number. */
  values: Values
  /** Where it has an x of its own for each value. */
  xValues?: Values
  /** Of bubbles. */
  sizes?: Values
  /** Among lines, its points are not joined. */
  isPointsOnly?: boolean
  /** Some of what is missing are texts in their cells. */
  hasTexts?: boolean
  /** Its number among all, where series before it are left out: settings and colours know it by that. */
  place?: number
}

/** What values are that say more than a number: percentages, times and days. A scale counts in these, so its steps are round. */
export interface Unit {
  size: number
  /** `plain` is how many of it there are, as charts write numbers. */
  write: (value: number, plain: string) => string
  /** Beside a mark it has no more of them than in its cell. */
  decimals?: number
  /** That of the cells. */
  format: string
}

export interface ChartData {
  categories: readonly string[]
  series: readonly ChartSeries[]
  /** Of all values, where they share one. */
  unit?: Unit
  /** The numbers of the categories, when there are any. */
  xValues?: Values
  xUnit?: Unit
  /** An x is made of two cells, a day and the time of day beside it. */
  hasTimesApart?: true
  /** Of a plan over time: the first series holds the days on which the bars of the others begin. */
  starts?: {
    write: (day: number) => string
    format: string
  }
  /** The texts of every level of categories, outermost first, when there are several. */
  levels?: readonly (readonly string[])[]
}

/** The names that categories stand under, for each level: one is written once, and ends with the group around it. */
export function carried(levels: readonly (readonly string[])[]): string[][] {
  const found: string[][] = []
  for (const level of levels) {
    let name = ''
    const isWithin = (i: number) => !found.some(outer => i && outer[i] !== outer[i - 1])
    found.push(level.map((text, i) => (name = text || (isWithin(i) ? name : ''))))
  }
  return found
}

export const nums = (values: Values): number[] => values.filter(value => value !== null)

/** The series that a chart of one series draws. A second column of names is a series without numbers. */
export const firstWithNumbers = ({ series }: ChartData): number =>
  Math.max(
    0,
    series.findIndex(({ values }) => nums(values).length),
  )

/** The values as multiples of their unit. */
export function inUnits(data: ChartData): ChartData {
  const { unit, xUnit, xValues, series } = data
  if (!unit && !xUnit) return data
  const counted = (values: Values, by: Unit | undefined) =>
    by ? values.map(v => (v === null ? null : multipleOf(v, by))) : values
  return {
    ...data,
    xValues: xValues && counted(xValues, xUnit),
    series: series.map(each => ({
      ...each,
      values: counted(each.values, unit),
      ...(each.xValues && { xValues: counted(each.xValues, xUnit) }),
    })),
  }
}

/** Without the errors of fractions: 0.07 are 7 hundredths. */
export const multipleOf = (v: number, { size }: Unit): number => Number((v / size).toPrecision(14))

export const sum = (values: readonly number[]): number => values.reduce((total, value) => total + value, 0)

/** The first series as parts of a whole: what is missing or negative counts as 0. */
export const amounts = ({ series }: ChartData): number[] => series[0].values.map(v => Math.max(0, v ?? 0))
