// Tools that relate variables to each other. Values are paired by their place; incomplete pairs are left out.

import { tr, trWith } from '../../i18n'
import { regress } from '../calc'
import { type ColumnData, completeCases, type Values } from './columns'
import { criticalT, distribution, figure } from './distributions'
import { correlation, covariance, squares } from './moments'
import { rounded, type ToolTable } from './table'

/** Filled on and below the diagonal. */
function matrixOf({ names, columns }: ColumnData, statistic: typeof covariance): ToolTable {
  // Each row begins with its variable's name, so the statistics start one place to the right and
  // `columns[j]` lands under `names[j]`.
  const rows = columns.map((row, i) => [
    names[i],
    ...columns.map((column, j) => {
      // Both statistics are symmetric, so the upper half would only repeat the lower. Cases are
      // completed for each pair alone: a value missing in a third column does not shorten this
      // one, and two cells may rest on different numbers of rows.
      if (j > i) return null
      const [a, b] = completeCases([row, column])
      return rounded(statistic(a, b))
    }),
  ])
  return [[null, ...names], ...rows]
}

export const correlationTable = (data: ColumnData): ToolTable => matrixOf(data, correlation)
export const covarianceTable = (data: ColumnData): ToolTable => matrixOf(data, covariance)

/** Null with too few observations, and where one X is explained by the others. */
export function regression(
  ys: Values,
  xs: readonly Values[],
  names: readonly string[],
  level: number,
): ToolTable | null {
  // One missing value drops its row from Y and from every X, so `n` counts only the rows that are
  // complete throughout.
  const [y, ...causes] = completeCases([ys, ...xs])
  const [n, k] = [y.length, causes.length]
  // The 1 is for the intercept: 10 complete rows and 2 causes leave 10 - 2 - 1 = 7.
  const df = n - k - 1
  // A cause that does not vary cannot be told from the intercept.
  if (df < 1 || causes.some(cause => !squares(cause))) return null
  const observations = y.map((_, i) => causes.map(cause => cause[i]))
  const { factors, errors, explained, unexplained, ...model } = regress(y, observations, true)
  // Fewer factors fitted than causes given means that one X depends on the others, and `k` and
  // `df` would then be wrong throughout the table.
  if (model.df !== df) return null

  const total = squares(y)
  // With a constant Y there is nothing to explain. NaN passes through `Math.max` and `Math.sqrt`,
  // so all three R rows show the error's text.
  const r2 = total ? model.r2 : Number.NaN
  const critical = criticalT(level, df)
  // `factors` and `errors` hold the causes first and the intercept last, at index `k`. The limits
  // lie `critical` standard errors to either side of the factor.
  const coefficientRow = (name: string, i: number) => {
    const [factor, error] = [factors[i], errors[i]]
    return [
      name,
      ...[factor, error, factor / error].map(rounded),
      figure(distribution('T.DIST.2T', Math.abs(factor / error), df)),
      figure(factor - critical * error),
      figure(factor + critical * error),
    ]
  }
  return [
    [tr('ملخص النموذج')],
    [],
    [tr('إحصائيات الانحدار')],
    [tr('R المتعدد'), rounded(Math.sqrt(Math.max(0, r2)))],
    [tr('R تربيع'), rounded(r2)],
    [tr('R تربيع المعدل'), rounded(1 - ((1 - r2) * (n - 1)) / df)],
    [tr('الخطأ المعياري'), rounded(model.rest)],
    [tr('المشاهدات'), n],
    [],
    ['ANOVA'],
    [null, tr('درجات الحرية'), tr('مجموع المربعات'), tr('متوسط المربعات'), 'F', tr('معنوية F')],
    [
      tr('الانحدار'),
      k,
      ...[explained, explained / k, model.f].map(rounded),
      figure(distribution('F.DIST.RT', Math.max(0, model.f), k, df)),
    ],
    [tr('البواقي'), df, rounded(unexplained), rounded(unexplained / df)],
    [tr('الإجمالي'), n - 1, rounded(total)],
    [],
    [
      null,
      tr('المعاملات'),
      tr('الخطأ المعياري'),
      't',
      'P-value',
      trWith('أدنى {0}%', level),
      trWith('أعلى {0}%', level),
    ],
    coefficientRow(tr('التقاطع'), k),
    ...causes.map((_, i) => coefficientRow(names[i] || `X ${i + 1}`, i)),
  ]
}
