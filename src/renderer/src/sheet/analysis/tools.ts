// The analysis tools: what each asks for, and how it comes from that to its table.

import { trAs } from '../../i18n'
import type { Calc } from '../calc'
import { cellCount, parseRange } from '../model/address'
import type { Sheet } from '../model/workbook'
import { besideValues, type ColumnData, measured, readColumns, shownValues } from './columns'
import { descriptive, histogramTable, rankPercentile } from './describing'
import { anovaSingle, fTest, type TTestKind, tTest, zTest } from './hypotheses'
import { areNumbers, optionsOf, type ToolOptions, type ToolValues } from './options'
import { randomNumbers, sampling } from './random'
import { correlationTable, covarianceTable, regression } from './relating'
import { exponentialSmoothing, movingAverage } from './smoothing'
import type { ToolTable } from './table'

/** A table, or the Arabic message that says why there is none. */
type Outcome = ToolTable | string

/** The variables of the two ranges; null for a range that cannot be read. */
type Inputs = [first: ColumnData | null, second: ColumnData | null]

/**
 * A tool is a description and one function. `toolTable` checks the fields named in `options`,
 * reads as many ranges as `reads` calls for and hands both to `make`; `percents` and `isByValue`
 * only concern how the finished table is shown or placed.
 */
export interface Tool {
  label: string
  en?: string
  /** What its ranges are. */
  reads: 'nothing' | 'one' | 'bins' | 'samples' | 'regression'
  /** The options that it asks for, beside its ranges. */
  options: readonly (keyof ToolValues)[]
  /** The column, counted from 0, whose fractions are shown as percentages. */
  percents?: number
  /** Each row of its table belongs to a value. */
  isByValue?: true
  /**
   * Either input may be null, and problems with the input come back as a message, not as an
   * exception. The helpers below take over the checks that several tools share.
   */
  make: (inputs: Inputs, options: ToolOptions) => Outcome
}

/**
 * Compared with the cells of one range after it is clipped to the sheet, so a reference to a whole
 * column is not refused for its nominal length. Two ranges are not added up.
 */
const MOST_READ = 20_000_000
/**
 * Checked before the work starts, since the table is built in memory as a whole.
 */
const MOST_WRITTEN = 2_000_000
/**
 * Also the answer when an input range has more than `MOST_READ` cells.
 */
export const TOO_LARGE = 'النتيجة أكبر من أن تُكتب في الورقة، فلم يتغيّر شيء. اطلب عددًا أقل أو اختر نطاقًا أصغر.'

/**
 * Used by `ofOne` when no line has numbers, and by the descriptive tool when a single line has
 * none.
 */
const NO_NUMBERS = 'نطاق الإدخال يجب أن يحتوي أرقامًا.'

/**
 * Wraps a maker so that it runs only with a readable first range that has numbers. The second
 * input comes last and may still be null, so makers that need no second range can leave the
 * parameter out.
 */
const ofOne =
  (make: (data: ColumnData, options: ToolOptions, second: ColumnData | null) => Outcome): Tool['make'] =>
  ([data, second], options) => {
    if (!data) return 'راجع نطاق الإدخال.'
    // One line with numbers is enough here. A tool that needs them in every line has to check that
    // itself, as the descriptive one does.
    return data.lines.some(line => line.length) ? make(data, options, second) : NO_NUMBERS
  }

/**
 * Builds on `ofOne`, so a fault in the first range is reported before one in the second. The
 * second is only checked for being readable; whether it has enough numbers is left to the test.
 * Just the first name of each range is passed on.
 */
const ofSamples = (
  make: (a: ColumnData, b: ColumnData, options: ToolOptions, names: [string, string]) => ToolTable,
) =>
  ofOne((a, options, b) => (b ? make(a, b, options, [a.names[0], b.names[0]]) : 'راجع نطاق المتغير الثاني.'))

/**
 * The table grows with the square of the number of variables: 1,414 of them make 1,999,396 cells
 * and pass, 1,415 make 2,002,225 and are refused.
 */
const ofMatrix = (make: (data: ColumnData) => ToolTable) =>
  ofOne(data => (data.names.length ** 2 > MOST_WRITTEN ? TOO_LARGE : make(data)))

/**
 * The three t tests differ only in their label and `kind`, so whatever is changed here changes all
 * of them.
 */
const tTool = (label: string, kind: TTestKind): Tool => ({
  label,
  reads: 'samples',
  options: ['alpha', 'hyp'],
  make: ofSamples((a, b, { hyp, alpha }, names) =>
    tTest(a.columns[0], b.columns[0], kind, hyp, alpha, names),
  ),
})

/**
 * Has the shape that `ofOne` expects, so Y is the first range and X the second.
 */
function makeRegression(y: ColumnData, { confidence }: ToolOptions, x: ColumnData | null): Outcome {
  if (!x) return 'راجع نطاق X.'
  // Values are paired by their place, so with 10 places in Y and 9 in X the last Y would have no
  // partner. Missing values inside the columns are no obstacle here; `regression` drops their
  // rows.
  if (x.columns[0].length !== y.columns[0].length) return 'عدد قيم X وY يجب أن يكون متساويًا.'
  // `regression` returns null when too few rows are complete or an X adds nothing of its own, and
  // the message stands for both.
  return regression(y.columns[0], x.columns, x.names, confidence) ?? 'البيانات لا تكفي للانحدار.'
}

/** In the order in which they are offered. */
export const TOOLS = {
  descriptive: {
    label: 'إحصاء وصفي',
    reads: 'one',
    options: ['group', 'confidence'],
    make: ofOne((data, { confidence }) =>
      data.lines.every(line => line.length) ? descriptive(data, confidence) : NO_NUMBERS,
    ),
  },
  histogram: {
    label: 'مدرج تكراري',
    reads: 'bins',
    options: ['pareto', 'cumulative'],
    percents: 2,
    make: ofOne(({ lines }, { pareto, cumulative }, bins) =>
      histogramTable(lines.flat(), bins?.lines[0] ?? null, pareto, cumulative),
    ),
  },
  correlation: {
    label: 'ارتباط',
    en: 'Correlation',
    reads: 'one',
    options: ['group'],
    make: ofMatrix(correlationTable),
  },
  covariance: { label: 'تغاير', reads: 'one', options: ['group'], make: ofMatrix(covarianceTable) },
  moving: {
    label: 'متوسط متحرك',
    reads: 'one',
    options: ['interval'],
    isByValue: true,
    make: ofOne((data, { interval }) =>
      besideValues(movingAverage(measured(shownValues(data)[0]), interval), data),
    ),
  },
  smoothing: {
    label: 'تمهيد أسي',
    reads: 'one',
    options: ['damping'],
    isByValue: true,
    make: ofOne((data, { damping }) =>
      besideValues(exponentialSmoothing(measured(shownValues(data)[0]), damping), data),
    ),
  },
  rank: {
    label: 'الرتبة والنسبة المئوية',
    reads: 'one',
    options: [],
    percents: 3,
    make: ofOne(({ columns, names }) => rankPercentile(columns[0], names[0])),
  },
  regression: { label: 'انحدار', reads: 'regression', options: ['confidence'], make: ofOne(makeRegression) },
  anova: {
    label: 'ANOVA: عامل واحد',
    reads: 'one',
    options: ['group', 'alpha'],
    make: ofOne((data, { alpha }) => anovaSingle(data, alpha)),
  },
  ttestPaired: tTool('اختبار t: عينتان مترابطتان', 'paired'),
  ttestEqual: tTool('اختبار t: عينتان بتباين متساوٍ', 'equal'),
  ttestUnequal: tTool('اختبار t: عينتان بتباين غير متساوٍ', 'unequal'),
  ztest: {
    label: 'اختبار z: عينتان للمتوسطات',
    reads: 'samples',
    options: ['alpha', 'hyp', 'varA', 'varB'],
    make: ofSamples((a, b, { varA, varB, hyp, alpha }, names) =>
      zTest(a.columns[0], b.columns[0], varA, varB, hyp, alpha, names),
    ),
  },
  ftest: {
    label: 'اختبار F: عينتان للتباين',
    reads: 'samples',
    options: ['alpha'],
    make: ofSamples((a, b, { alpha }, names) => fTest(a.columns[0], b.columns[0], alpha, names)),
  },
  random: {
    label: 'توليد أرقام عشوائية',
    reads: 'nothing',
    options: ['cols', 'rows', 'dist', 'a', 'b'],
    // Not wrapped in `ofOne`, because with no ranges to read both inputs are null. The limit
    // itself is still allowed: 2,000 rows by 1,000 columns are drawn, one row more is not.
    make: (_, { rows, cols, dist, a, b }) =>
      rows * cols > MOST_WRITTEN ? TOO_LARGE : randomNumbers(rows, cols, dist, a, b),
  },
  sampling: {
    label: 'أخذ عينات',
    reads: 'one',
    options: ['how', 'n'],
    make: ofOne((data, { how, n }) =>
      how === 'random' && n > MOST_WRITTEN
        ? TOO_LARGE
        : sampling(shownValues(data).flatMap(measured), how, n),
    ),
  },
} satisfies Record<string, Tool>

/** Reads the tool's ranges, which lie on this sheet. Nothing is written. */
export function toolTable(tool: Tool, values: ToolValues, calc: Calc, sheet: Sheet): Outcome {
  // Only the options that this tool asks for are checked, so what is left in another tool's field
  // does not stop it.
  if (!areNumbers(values, tool.options)) return 'اكتب الخيارات أرقامًا، مثل 0.05.'
  const options = optionsOf(values)
  // Null here means either that the tool reads nothing or that the text is no range. `make` tells
  // the two apart, as only tools with ranges complain.
  const first = tool.reads === 'nothing' ? null : parseRange(values.input)
  // Not parsed when the first range failed, so the message about the first range comes up.
  const second = first && tool.reads !== 'one' ? parseRange(values.input2) : null
  if ([first, second].some(range => range && cellCount(calc.book.clip(sheet, range)) > MOST_READ))
    return TOO_LARGE
  // The limits of bins often stand beside the list that is filtered.
  const hidden = tool.reads === 'bins' ? new Set<number>() : undefined
  // The grouping option applies to the first range alone; the second is always read by columns. A
  // null range stays null, for `make` to report.
  const inputs: Inputs = [
    first && readColumns(calc, sheet, first, options.labels, options.group),
    second && readColumns(calc, sheet, second, options.labels, 'cols', hidden),
  ]
  const table = tool.make(inputs, options)
  // Both sides are undefined when neither range can be parsed, which also counts as equal. That
  // does no harm: a by-value tool then has a message for its table, and the next condition returns
  // it as it is.
  const isBesideLabel = options.labels && parseRange(values.output)?.top === first?.top
  // Results that begin beside the label leave its row to a heading, and so stand beside their values.
  if (!tool.isByValue || !isBesideLabel || typeof table === 'string') return table
  // With a label in A1, values from A2 and output at C1, the heading takes C1 and the first result
  // stands in C2, beside A2.
  return [[trAs(tool.label, tool.en)], ...table]
}
