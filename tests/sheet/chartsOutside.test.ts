// Charts before outside judges: xmllint reads their pictures, LibreOffice works out their statistics.

import { expect, test } from 'vitest'
import { CHART_KINDS, loadWorld } from '../../src/renderer/src/drawing/charts'
import { quantile, trendPoints } from '../../src/renderer/src/drawing/charts/statistics'
import { chartData, chartSvg } from '../../src/renderer/src/sheet/charts'
import type { ChartDef } from '../../src/renderer/src/sheet/model/records'
import { bookOf, CALC } from '../../src/renderer/src/sheet/testing/books'
import { sampleRows, VARIANTS } from '../../src/renderer/src/sheet/testing/charts'
import { calculated, workbookFile } from '../../src/renderer/src/sheet/testing/reference/libreOffice'
import { runSync } from '../outside'

/**
 * The first title mixes XML's special characters with a control character and a lone surrogate,
 * which XML does not allow. The third set has an axis of zero length and a palette named like a
 * property that plain objects inherit, which a careless lookup would find.
 */
const SETTINGS: Partial<ChartDef>[] = [
  { title: '<"&\u0001\ud800>' },
  { labels: true, legend: 'right', trendline: 'exp', errorBars: 'stdev', xTitle: 'س', yTitle: 'y' },
  { axisMin: 100, axisMax: 100, legend: 'top', trendline: 'poly2', palette: 'constructor' },
]

test.each(CHART_KINDS)('$id is sound SVG with any data, large and small', async ({ id: type }) => {
  // The pictures are made synchronously below, so the map data has to be loaded first.
  await loadWorld()
  const pictures = (['ar', 'en'] as const).flatMap(language =>
    Object.values(VARIANTS).flatMap(vary => {
      const rows = vary(sampleRows(type, language))
      const { book, sheet } = bookOf(rows)
      return SETTINGS.map((settings, i) => {
        // The range follows the size of the sample: five rows of three cells give A1:C5. The
        // letters allow at most five columns. The settings come last so that their title replaces
        // the empty one.
        const def = { type, title: '', range: `A1:${'ABCDE'[rows[0].length - 1]}${rows.length}`, ...settings }
        // The third set of settings is drawn at 60 by 40, where margins and labels could push a
        // size below zero.
        return chartSvg(def, chartData(book, CALC, sheet, def), i < 2 ? 480 : 60, i < 2 ? 288 : 40)
      })
    }),
  )
  // An XML document has a single root, so the wrapper lets one xmllint run read all the pictures
  // of a kind.
  const all = `<all>${pictures.join('')}</all>`
  // Such values can stand in well-formed XML, so xmllint would not object to them. Up to 80
  // characters before the match are kept to show where it occurred.
  expect(all.match(/.{0,80}(NaN|Infinity|undefined|(width|height| r)="-)/)?.[0]).toBeUndefined()
  runSync('xmllint', ['--noout', '--huge', '-'], { input: all })
})

test('quartiles and trend lines are those of QUARTILE, LINEST and LOGEST, also over dates', async () => {
  const ys = [12, 7.5, 31, 18, 25, 44, 9, 38]
  const small = [3, 1, 8, 4, 6, 11, 2, 9]
  const dates = small.map(x => 45_000 + x)
  const Y = 'A1:A8'
  // LINEST returns slope and intercept, so this builds the formula slope × at + intercept.
  const line = (y: string, x: string, at: string) =>
    `INDEX(LINEST(${y},${x}),1)*${at}+INDEX(LINEST(${y},${x}),2)`
  // quantile needs sorted values and a fraction, so quartile 1 is asked for as 0.25.
  const cases = [1, 2, 3].map(q => ({
    formula: `QUARTILE(${Y},${q})`,
    ours: quantile(
      ys.toSorted((a, b) => a - b),
      q / 4,
    ),
  }))
  for (const [xs, X] of [
    [small, 'B1:B8'],
    [dates, 'C1:C8'],
  ] as const) {
    // Measuring x from its first value does not change the fitted curve, but keeps the numbers
    // small for dates. For 45011 with a first value of 45003 the formula squares 8 instead of
    // 45011.
    const around = `(${X}-${xs[0]})`
    const curves: Record<string, (x: number) => string> = {
      linear: x => line(Y, X, `${x}`),
      log: x => line(Y, `LN(${X})`, `LN(${x})`),
      power: x => `EXP(${line(`LN(${Y})`, `LN(${X})`, `LN(${x})`)})`,
      exp: x => `INDEX(LOGEST(${Y},${around}),2)*INDEX(LOGEST(${Y},${around}),1)^(${x - xs[0]})`,
      poly2: x => `SUM(LINEST(${Y},${around}^{1,2})*(${x - xs[0]})^{2,1,0})`,
    }
    for (const [kind, curve] of Object.entries(curves)) {
      const points = trendPoints(kind, xs, ys)
      // Both ends of each curve are compared, which adds twenty cases to the three quartiles.
      for (const { x, y } of [points[0], points.at(-1)!]) cases.push({ formula: curve(x), ours: y })
    }
  }
  // The data fill the first eight rows of columns A to C, and column D has one formula per case.
  // Later rows have empty data cells.
  const rows = cases.map(({ formula }, r) => [
    ys[r] ?? null,
    small[r] ?? null,
    dates[r] ?? null,
    `=${formula}`,
  ])
  const theirs = await calculated(workbookFile(rows))
  for (const [r, { formula, ours }] of cases.entries())
    expect(theirs.get(`D${r + 1}`), formula).toBeCloseTo(ours, 5)
})
