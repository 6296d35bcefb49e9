// What the pictures of charts hold.

import { beforeAll, expect, test } from 'vitest'
import { CHART_KINDS, loadedWorld, loadWorld } from '../../drawing/charts'
import { squarify } from '../../drawing/charts/hierarchy'
import { widthOf } from '../../drawing/charts/marks'
import { compact, niceScale } from '../../drawing/charts/scale'
import { binsOf, trendPoints } from '../../drawing/charts/statistics'
import type { ChartDef } from '../model/records'
import { bookOf, CALC, type Typed } from '../testing/books'
import { ARAB_COUNTRIES } from '../testing/charts'
import { chartData, chartSvg } from '.'

// Draws charts from small typed tables and checks the SVG text that comes out, mostly by picking
// words, colours, path commands or coordinates out of it with patterns. The usual path is `draw`,
// which builds a book, reads its range with `chartData` and hands the result to `chartSvg`; `all`
// and `texts` then read the picture. A few tests call scales, bins, tiles, trends or the country
// lookup directly. The world must be loaded before the first test, because a map is drawn as an
// empty body until then and `loadedWorld()!` relies on it.
beforeAll(loadWorld)

/**
 * The range is taken from the first row's length, so rows of 2 cells and 3 rows give A1:B3. The
 * letters end at E: a wider table must bring its own `range` in `more`, which is spread last and
 * so wins over the derived one. The picture measures 480 by 288, the numbers that later bounds
 * checks count on.
 */
function draw(type: string, rows: Typed[][], more: Partial<ChartDef> = {}): string {
  const { book, sheet } = bookOf(rows)
  const def = { type, title: '', range: `A1:${'ABCDE'[rows[0].length - 1]}${rows.length}`, ...more }
  return chartSvg(def, chartData(book, CALC, sheet, def), 480, 288)
}

/**
 * Gives the first group of each match. The pattern needs the g flag, since `matchAll` throws
 * without it.
 */
const all = (svg: string, pattern: RegExp) => [...svg.matchAll(pattern)].map(match => match[1])
/**
 * The words come in the order in which they are written into the SVG, not by their place in the
 * picture. Expected strings and slices below depend on that order.
 */
const texts = (svg: string) => all(svg, />([^<]*)<\/text>/g)
/**
 * Puts each value in a row of its own, so the values become one series down column A, without
 * names.
 */
const column = (...values: Typed[]) => values.map(v => [v])

test('numbers are short and scales round', () => {
  // Three significant digits remain once a number is shortened: 12,345 becomes 12.3K and 1,254,000
  // becomes 1.25M, while 1234 is written out.
  expect(
    [1234, 12_345, 2.5e6, 1_254_000, 0.12345, -15_000, 3e9, 6.0221e23].map(n => compact(n)).join(' '),
  ).toBe('1234 12.3K 2.5M 1.25M 0.123 -15K 3B 6.02e23')
  // The higher end is the first argument. From 3 to 47 the scale still starts at zero, and steps
  // of 10 carry it on to 50.
  expect(niceScale(47, 3)).toEqual({ lo: 0, hi: 50, step: 10 })
  expect(niceScale(30, -12)).toEqual({ lo: -20, hi: 30, step: 10 })
  // Equal ends would leave a scale without height, so zero alone still gets one step of 0.2.
  expect(niceScale(0, 0)).toEqual({ lo: 0, hi: 0.2, step: 0.2 })
})

test('a trend line runs through the series that it is meant for', () => {
  const rows = [
    ['x', null, 5, 7],
    ['y', null, 6, 9],
    ['z', null, 8, 9],
  ]
  // Counts the lines in a line chart and in a scatter chart. A picture without any gives undefined
  // rather than 0, because `match` returns null.
  const lines = (fitted?: number[]) =>
    ['line', 'scatter'].map(
      type => draw(type, rows, { trendline: 'linear', fitted }).match(/class="trendline"/g)?.length,
    )
  // `fitted` picks series by position, and the empty column keeps its position. Without it both
  // filled series get a line, [2] picks one of them, and [0] points at the empty one and gives
  // none.
  expect([lines(), lines([2]), lines([0])]).toEqual([
    [2, 2],
    [1, 1],
    [undefined, undefined],
  ])
})

test('a wide chart has room for the long names of its bars', () => {
  const name = 'Coloured pencils of the North Star, box of 12'
  const { book, sheet } = bookOf([
    [name, 5],
    ['x', 3],
  ])
  const def = { type: 'bar', title: '', range: 'A1:B2' }
  // Calls `chartSvg` itself because `draw` fixes the width. The name counts as shown when it is
  // whole: at 480 it is shortened, at 960 it fits.
  const named = (width: number) => chartSvg(def, chartData(book, CALC, sheet, def), width, 400).includes(name)
  expect([480, 960].map(named)).toEqual([false, true])
})

test('a series has its colour also while one before it is hidden', () => {
  const { book, sheet } = bookOf([
    ['', 'a', 'b'],
    ['x', 1, 2],
  ])
  // Columns are keyed from zero as strings, so '1' is column B, which holds series a.
  sheet.cols.set('1', { hidden: true })
  const parts = { headings: 'A1:C1', labels: 'A1:A2', leftOut: '' }
  const colors = ['#aa0000', '#00cc00']
  const def = { type: 'column', title: '', range: 'A1:C2', visibleOnly: true, parts, colors }
  const svg = chartSvg(def, chartData(book, CALC, sheet, def), 480, 288)
  // The second colour must appear and the first must not. Were colours dealt out after the hidden
  // series is dropped, b would turn up in #aa0000.
  expect(colors.map(color => svg.includes(color))).toEqual([false, true])
})

// biome-ignore format: a case on a line
test.each<[string, string, Typed[][], Partial<ChartDef>, string]>([
  ['fixed bounds', 'column', column(120), { axisMin: 100, axisMax: 200 }, '100 120 140 160 180 200 1'],
  ['close bounds', 'column', column(98), { axisMin: 95, axisMax: 100 }, '95 96 97 98 99 100 1'],
  ['no label beyond a bound', 'line', column(90), { axisMax: 47, labels: true }, '0 10 20 30 40 1'],
  ['whole error bars', 'column', column(20, 10), { errorBars: 'stdev' }, '0 10 20 30 1 2'],
  ['percents', 'stacked100', column(3), {}, '0% 25% 50% 75% 100% 1'],
  ['running sums', 'waterfall', column(10, -4, 6), {}, '0 2 4 6 8 10 12 1 2 3'],
  ['whole steps between whole numbers', 'column', column(9), {}, '0 2 4 6 8 10 1'],
  ['a name as far as its band reaches', 'column', [['الربع الثاني 2025', 4]], {}, '0 1 2 3 4 الربع الثاني 2025'],
  ['groups of categories', 'column', [['r', 's', 'n'], ['A', 'x', 1], [null, 'y', 1], ['B', 'x', 1]], { parts: { headings: 'A1:C1', labels: 'A1:B4', leftOut: '' } }, '0 1 x y x A B'],
  ['no groups that are too many to be named', 'column', Array.from({ length: 100 }, (_, i) => [`g${i % 2}`, i % 2 ? 'x' : 'y', 1]), { parts: { headings: '', labels: 'A1:B100', leftOut: '' } }, '0 1 y x y x y x y x'],
  ['groups beside bars', 'bar', [['r', 's', 'n'], ['A', 'x', 1], [null, 'y', 1]], { parts: { headings: 'A1:C1', labels: 'A1:B3', leftOut: '' } }, '0 1 A x A y'],
  ['the numbers of a stack', 'stacked', [[30, 40]], { labels: true, legend: 'none' }, '0 20 40 60 80 1 30 40'],
  ['values that differ in their last digits', 'line', column(7.0001, 7.0004), { labels: true }, '7.0001 7.0002 7.0003 7.0004 1 2 7.0001 7.0004'],
  ['averages with the digits that part them', 'column', column(0.98765, 0.98779), { labels: true }, '0 0.2 0.4 0.6 0.8 1 1 2 0.98765 0.98779'],
  ['a steady pressure', 'line', column(101325.12, 101325.16), { labels: true }, '101325.12 101325.13 101325.14 101325.15 101325.16 1 2 101325.12 101325.16'],
  ['the numbers of points', 'scatter', [[1, 7]], { labels: true }, '0 2 4 6 8 0 1 7'],
  ['the days of a list without a single point', 'scatter', [46023, 46026].map(v => [{ v, s: { fmt: 'd/m/yyyy' } }, '<1']), { parts: { headings: '', labels: 'A1:A2', leftOut: '' } }, '0 0.2 0.4 0.6 0.8 1 1/1/2026 2/1/2026 3/1/2026 4/1/2026'],
  ['the numbers of a pie', 'pie', column(3, 1), { labelValues: true, legend: 'none' }, '3 1'],
  ['a waterfall without a legend', 'waterfall', [['x', 'a', 'b'], ['m', 1, 2], ['n', 1, 3]], {}, '0 1 2 m n'],
  ['shares, but not of a sliver', 'pie', column(74, 25, 1, -5), { legend: 'none' }, '74% 25%'],
  ['the numbers after two columns of names', 'pie', [['Name', 'City', 'Sum'], ['a', 'x', 3], ['b', 'y', 1]], { legend: 'none' }, '75% 25%'],
  ['a scale near the points of a fever curve', 'line', column(36.5, 39.1), {}, '36 37 38 39 40 1 2'],
  ['a scale from zero under the same bars', 'column', column(36.5, 39.1), {}, '0 10 20 30 40 1 2'],
  ['prices that can be read', 'stock', [[30, 28, 29], [31, 29, 30]], {}, '28 29 30 31 1 2'],
  ['the amounts that no axis shows, and none for a gap', 'funnel', [['a', 9], ['b', null], ['c', 0]], {}, 'a 9 b c 0'],
  ['what lies below zero as it is', 'funnel', [['a', 9], ['b', -6]], {}, 'a 9 b -6'],
  ['what a bubble lost', 'bubble', [['x', 'y', 'size'], [1, 1, 5], [2, 2, -8]], {}, '0 1 2 0 1 2 5 -8'],
  ['the sum of a group with a loss', 'sunburst', [['A', 'x', 9], ['A', 'y', -6], ['B', 'x', 9]], {}, 'x 9 A 3 x 9 B 9'],
  ['groups named at their first part, and a part without a name', 'sunburst', [['A', 'x', 9], [null, 'y', 6], ['B', 'z', 5], [null, 'w', 5], ['C', null, 5]], { legend: 'none' }, 'x 9 y 6 A 15 z 5 w 5 B 10 C 5 C 5'],
  ['groups that have a colour but no name otherwise', 'treemap', [['A', 'x', 1], ['B', 'x', 1]], { legend: 'right', labels: false }, 'A B x x'],
  ['nothing of a gap among the ranks', 'pareto', [['a', 1], ['b', null], ['c', 3]], {}, '0 1 2 3 4 c a 0% 25% 50% 75% 100%'],
  ['the figure of a low tile beside its name', 'treemap', [['a', 60], ['b', 30], ['c', 4]], { legend: 'none' }, 'a 60 b 30 c 4'],
  ['days of a row that can be told apart', 'stock', [1, 2, 3, 4, 5, 6, 7].map(d => [`2025-03-0${d}`, 3, 2, 2]), {}, '2 3 2025-03-01 2025-03-03 2025-03-05 2025-03-07'],
  ['whole times above rows that are still to be filled in', 'line', Array.from({ length: 60 }, (_, i) => [i < 45 ? `2025-03-01 08:${10 + i}` : null, 1, 1]), { parts: { headings: '', labels: 'A1:A60', leftOut: '' }, legend: 'none' }, '0 1 2025-03-01 08:10 2025-03-01 08:25 2025-03-01 08:40'],
  ['the shares of a total beside bounded ranks', 'pareto', [['a', 1], ['b', 3]], { axisMax: 2, labels: true }, '0 0.5 1 1.5 2 b a 1 0% 25% 50% 75% 100%'],
  ['whole counts within bounds', 'histogram', column(1, 1, 1, 9), { axisMax: 2 }, '0 1 2 0 5 10'],
  ['the counts of many values', 'histogram', column(...Array.from({ length: 300 }, (_, i) => i % 3)), { labels: true }, '0 20 40 60 80 100 100 0 0 0 0 100 0 0 0 100 0 0.2 0.4 0.6 0.8 1 1.2 1.4 1.6 1.8 2'],
  ['no data', 'column', column(1), { range: 'x' }, 'لا توجد بيانات'],
])('writes %s', (_name, type, rows, def, expected) => {
  // The words of the axis come first, then the categories, then the data labels. In the first case
  // 100 to 200 are the steps between the fixed bounds, and the last 1 is the number given to a row
  // without a name. A label that is lost, added or moved in the order breaks the comparison.
  expect(texts(draw(type, rows, def)).join(' ')).toBe(expected)
})

// Holds the table of kinds against the pictures: what a kind claims in `axes` and `drawn` must be
// what changes its drawing.
test.each(CHART_KINDS)('$id shows what can be set on its axes, and nothing else', ({ id, axes, drawn }) => {
  const rows = [
    ['', 'a', 'b', 'c', 'd'],
    ['مصر', 12, 17, 9, 14],
    ['العراق', 15, 16, 10, 11],
    ['السودان', 13, 19, 7, 8],
  ]
  /** Its marks, without lines and words: a bound moves them. */
  const marks = (svg: string) => svg.replace(/<text.*?<\/text>|<line[^>]*>/g, '')
  // The legend is off so that two pictures differ by the tested setting alone.
  const svg = (more: Partial<ChartDef> = {}) => draw(id, rows, { legend: 'none', ...more })
  // Each entry is found by experiment. Titles count when both words are written, bounds and
  // gridlines when the picture differs from the plain one. The upper bound of 16 lies below some
  // values, such as 17 and 19, so a kind that honours it has to draw other marks.
  const shown = {
    titles:
      texts(svg({ xTitle: 'across', yTitle: 'up' })).filter(word => /^(across|up)$/.test(word)).length === 2,
    bounds: marks(svg({ axisMin: 1, axisMax: 16 })) !== marks(svg()),
    gridlines: svg({ gridlines: false }) !== svg(),
  }
  // The names are compared as a list, so `axes` must keep the order titles, bounds, gridlines.
  expect(Object.keys(shown).filter(part => shown[part as keyof typeof shown])).toEqual(axes)
  // A legend of groups needs two columns of names, so the name is doubled. The cut to five cells
  // drops the last value and keeps the range within column E.
  const grouped =
    drawn.legend === 'groups' ? rows.map(([name, ...rest]) => [name, name, ...rest].slice(0, 5)) : rows
  // Works in both directions: a kind with a legend must change when it is turned on, and one
  // without must stay the same to the character.
  expect(draw(id, grouped, { legend: 'right' }) !== draw(id, grouped, { legend: 'none' })).toBe(
    !!drawn.legend,
  )
})

/**
 * One cell to a row, each with the same number format. An axis can take its unit from the format
 * only where the cells agree on it.
 */
const shownAs = (fmt: string, ...values: number[]) => values.map(v => [{ v, s: { fmt } }])

// biome-ignore format: a case on a line
test.each<[string, string, Typed[][], Partial<ChartDef>, string]>([
  ['percentages', 'column', shownAs('0%', 0.07, -0.12), {}, '-15% -10% -5% 0% 5% 10% 1 2'],
  ['rounded percentages', 'column', shownAs('0.0%', 0.55911, 0.3), { labels: true }, '0% 20% 40% 60% 1 2 55.9% 30%'],
  ['percentages within bounds', 'column', shownAs('0%', 0.3), { axisMin: 0.2, axisMax: 0.4 }, '20% 25% 30% 35% 40% 1'],
  ['counts of percentages within bounds', 'histogram', shownAs('0%', 0.1, 0.1, 0.4), { axisMax: 3 }, '0 1 2 3 10% 20% 30% 40%'],
  ['hours of a day', 'bar', shownAs('h:mm', 5.5 / 24, 7 / 24), { labels: true }, '0:00 2:00 4:00 6:00 8:00 1 2 5:30 7:00'],
  ['hours of several days', 'radar', shownAs('[h]:mm', 30 / 24, 40 / 24), {}, '0:00 10:00 20:00 30:00 40:00 1 2'],
  ['minutes', 'line', shownAs('mm:ss', 0, 4.5 / 1440), {}, '0:00 1:00 2:00 3:00 4:00 5:00 1 2'],
  ['percentages beside other numbers', 'column', [[5, { v: 0.5, s: { fmt: '0%' } }]], { legend: 'none' }, '0 1 2 3 4 5 1'],
  ['hours under points', 'scatter', [[{ v: 0.25, s: { fmt: 'h:mm' } }, 4], [{ v: 0.75, s: { fmt: 'h:mm' } }, 8]], {}, '0 2 4 6 8 0:00 5:00 10:00 15:00 20:00'],
  ['a narrow tile upwards', 'treemap', [['aa', 435], ['bb', 145], ['cc', 24]], { legend: 'none' }, 'aa 435 bb 145 cc 24'],
])('writes %s as their cells do', (_name, type, rows, def, expected) => {
  // For 0.07 and -0.12 as percentages the unit is 0.01, so the scale is made for 7 and -12 and
  // runs from -15% to 10%. For times the largest value decides: 7/24 of a day is at least two
  // hours, so the steps are whole hours, while 4.5 minutes is less than two hours and gives steps
  // of minutes. Cells of mixed formats fall back to plain numbers.
  expect(texts(draw(type, rows, def)).join(' ')).toBe(expected)
})

test('the data label of a bar that fills the scale lies inside the picture', () => {
  // The axis may write 5000 as well. The lookahead refuses a match that has another 5000 after it,
  // so the last one is taken, which is the data label. Group 1 is its x, group 2 its y.
  const label = (type: string) =>
    draw(type, column(5000), { labels: true }).match(
      /<text x="([^"]*)" y="([^"]*)"[^>]*>5000<\/text>(?!.*>5000<)/,
    )!
  // A column grows upwards, so its label is at risk at the top edge and y is checked; a bar grows
  // to the right, so x is checked and must leave room before 480.
  expect(Number(label('column')[2])).toBeGreaterThan(10)
  expect(Number(label('bar')[1])).toBeLessThan(455)
})

test('bars end at a fixed bound', () => {
  // The first rectangle is the white background at 0.0. The second is the bar: 500 on a scale that
  // ends at 10 has its top at 13.0, inside the picture, instead of far above it.
  expect(all(draw('stacked', column(500), { axisMax: 10 }), /<rect x="[^"]*" y="([^"]*)"/g)).toEqual([
    '0.0',
    '13.0',
  ])
})

test.each(['column', 'line'])('one peak among thousands of points is drawn as %s', type => {
  // There are more than four points to each unit of width, so they must be thinned out. The peak
  // stands at the odd index 1001, where taking every second point from the start would miss it.
  const svg = draw(
    type,
    Array.from({ length: 2000 }, (_, i) => [i === 1001 ? 100 : 1, 2]),
  )
  // The value 100 is the top of the scale, at y 12.0. Exactly one line may reach it: none would
  // mean that the peak was lost, several that it was drawn wider than it is.
  expect(svg.match(/L[\d.]+ 12\.0/g)).toHaveLength(1)
})

test('a line with markers has one at every point, a plain one only while it is short', () => {
  const markers = (type: string, points: number) =>
    draw(type, column(...Array.from({ length: points }, (_, i) => i % 7))).match(/<circle/g)?.length
  // A plain line carries circles up to 24 points and drops them from 25 on; with undefined there
  // is no circle at all. The kind with markers keeps all 30.
  expect([markers('lineMarkers', 30), markers('line', 24), markers('line', 25)]).toEqual([30, 24, undefined])
})

test('bubbles take x, y and size alike with titles, without, and after names', () => {
  const rows = [
    [1, 5, 9],
    [2, 7, 1],
  ]
  // The bare rows come first and serve as the pattern for the other two, which add a row of titles
  // and a column of names.
  const [plain, ...others] = [rows, [['x', 'y', 'size'], ...rows], rows.map(row => ['name', ...row])].map(
    cells => draw('bubble', cells),
  )
  // Two circles prove that the picture is not empty, which makes the equality below worth
  // something. That equality is exact, so neither titles nor names may shift a position or a size.
  expect(plain.match(/<circle/g)).toHaveLength(2)
  expect(others).toEqual([plain, plain])
})

test('bubbles lie inside the picture, also at the ends of the scales', () => {
  // The two bubbles sit at opposite corners of the scales, where a circle would first stick out.
  const svg = draw('bubble', [
    [0, 0, 5],
    [200, 100, 9],
  ])
  // The smallest of the four distances from the centre to the edges must be larger than the
  // radius.
  for (const [, x, y, r] of svg.matchAll(/<circle cx="([^"]*)" cy="([^"]*)" r="([^"]*)"/g)) {
    expect(Math.min(Number(x), 480 - Number(x), Number(y), 288 - Number(y))).toBeGreaterThan(Number(r))
  }
})

test('a map shades every Arab country by its Arabic name', () => {
  const svg = draw(
    'map',
    ARAB_COUNTRIES.map((name, i) => [name, i]),
  )
  expect(all(svg, /<title>([^<]*): \d+</g)).toHaveLength(22)
  // The last two words of a map are the ends of its colour scale, here the smallest and the
  // largest index of 22 countries.
  expect(texts(svg).slice(-2)).toEqual(['0', '21'])
  const official =
    'المملكة العربية السعودية،الولايات المتحدة الأمريكية،سلطنة عمان،عُمان،جمهورية مصر العربية،المملكة الأردنية الهاشمية،دولة الإمارات العربية المتحدة،الجمهورية العربية السورية،المملكة المتحدة،Syria,Kosovo,Kingdom of Bahrain,The Netherlands'
  // The list is split at Arabic and Latin commas alike. `countryCode` is passed bare to `map`, so
  // it has to work without `this` and ignore the index that comes along.
  const codes = official.split(/[,،]/).map(loadedWorld()!.countryCode)
  // Codes are strings of three digits, so 048 keeps its zero. Different names of one country meet
  // in one code: both spellings of Oman give 512, and Syria gives 760 in Arabic and in English.
  expect(codes.join(' ')).toBe('682 840 512 512 818 400 784 760 826 760 983 048 528')
  // A name in either language and the short codes of two and three letters lead to the same
  // country, whatever their case and the spaces around them.
  expect(['مصر', 'egypt', 'eg', ' EGY '].map(loadedWorld()!.countryCode)).toEqual(Array(4).fill('818'))
})

test('a map writes the figures of crowded countries beside them, with their names', () => {
  const svg = draw('map', [
    ['Jordan', 313],
    ['Iraq', -489],
    ['Yemen', 817],
    ['Bahrain', 5],
    ['Russia', 7],
  ])
  // The two ends of the colour scale are cut off, and both lists are sorted because the order of
  // drawing does not matter here. Russia is large enough for its figure, so 7 stands without a
  // name, while the other four bring theirs.
  expect(texts(svg).slice(0, -2).sort()).toEqual(
    ['Jordan', '313', 'Iraq', '-489', 'Yemen', '817', 'Bahrain', '5', '7'].sort(),
  )
})

test('a map adds up a country, and counts the names that it cannot show', () => {
  // EG and the Arabic name are one country, so 1 and 2 make 3. France is known but holds no
  // number: it is neither shaded nor counted as unknown. The name constructor is one that a
  // careless lookup in a plain object would find.
  const svg = draw('map', [
    ['EG', 1],
    ['مصر', 2],
    ['France', 'x'],
    ['constructor', 1],
    ['Gibraltar', 1],
    ['20', 1],
  ])
  expect(all(svg, /<title>([^<]*: \d+)</g)).toEqual(['Egypt: 3'])
  // Three names are unknown: constructor, Gibraltar and 20.
  expect(texts(svg).at(-1)).toBe('غير معروف: 3 أسماء')
})

test('trend lines span unsorted points, and are none where nothing fits', () => {
  // The points lie on y = 2x. Two ends are enough for a straight line, and they are the smallest
  // and the largest x, not the first and last given.
  expect(trendPoints('linear', [2, 3, 1], [4, 6, 2])).toEqual([
    { x: 1, y: 2 },
    { x: 3, y: 6 },
  ])
  // The gap is left out before averaging, so 2 and 6 are neighbours and their mean 4 stands at the
  // later x, 3.
  expect(trendPoints('movavg', [1, 2, 3], [2, null, 6])).toEqual([{ x: 3, y: 4 }])
  // An exponential curve needs values above zero, and neither -1 nor 0 is.
  expect(trendPoints('exp', [1, 2], [-1, 0])).toEqual([])
})

test('bins hold every value, and tiles the share of theirs', () => {
  // The bins start at -5, 0 and 5. A value on a border belongs to the bin that starts there, so 0
  // and 5 move up, but 10 at the very end stays in the last bin instead of opening a fourth.
  expect(binsOf([-3, 0, 4, 5, 10])).toEqual({ from: -5, width: 5, counts: [1, 2, 2] })
  // The values add up to 24, the area of 6 by 4, so each tile's area must equal its value.
  const values = [2, 6, 1, 4, 6, 3, 2]
  const tiles = squarify(values, { x: 0, y: 0, w: 6, h: 4 })
  expect(tiles.map(({ w, h }) => w * h)).toEqual(values.map(v => expect.closeTo(v)))
  // Tiles come back in the order of the values although the largest are laid first: the 6 at index
  // 1 takes the corner as 3 by 2.
  expect(tiles[1]).toEqual({ x: 0, y: 0, w: 3, h: 2 })
})

test.each(['bottom', 'right'] as const)(
  'a legend at the %s shortens long names and names every series',
  legend => {
    // Over a hundred characters, too long for a legend on either side, with the town in front so
    // that the shortened name can still be told.
    const long = (town: string) => `${town}: ${'sales of the whole year, '.repeat(4)}`
    const rows = [
      ['Month', long('North'), long('South'), 'Tea'],
      ['May', 1, 2, 3],
    ]
    // The legend is written before the chart's own words, so the first three texts are its names.
    const names = texts(draw('column', rows, { legend, byRow: false })).slice(0, 3)
    expect(names).toEqual([expect.stringMatching(/^North.*…$/), expect.stringMatching(/^South.*…$/), 'Tea'])
  },
)

test.each(['bottom', 'top', 'right'] as const)(
  'nine stations have colours and names of their own at the %s',
  legend => {
    const names = Array.from({ length: 9 }, (_, i) => `ST-0${i + 1}`)
    const rows = [
      ['Month', ...names],
      ...[1, 2, 3].map(month => [`M${month}`, ...names.map((_, i) => month * i)]),
    ]
    // Ten columns go beyond the letters that `draw` knows, hence the range of its own.
    const svg = draw('line', rows, { range: 'A1:J4', legend, byRow: false })
    expect(texts(svg).filter(text => text.startsWith('ST-'))).toEqual(names)
    // The rounded rectangles are the swatches of the legend. A set drops repeated colours, so nine
    // means that no two stations share one.
    expect(new Set(all(svg, /<rect [^>]*fill="([^"]*)" rx="2"/g)).size).toBe(9)
  },
)

test('a legend without room for all its names says how many are missing', () => {
  const row = Array.from({ length: 200 }, (_, i) => i + 1)
  for (const legend of ['bottom', 'right'] as const) {
    // GR is column 200, and with `byRow` off each column is a series. The first row is numbers, so
    // the series get default names.
    const written = texts(draw('line', [row, row], { range: 'A1:GR2', legend, byRow: false }))
    // Three characters, the ellipsis, the space and the plus, stand before the number.
    const missing = Number(written.find(text => text.startsWith('… +'))!.slice(3))
    // Names written and names reported missing must add up to 200, however many fit at that side.
    expect(written.filter(text => /^سلسلة/.test(text))).toHaveLength(200 - missing)
  }
})

test('a sample without an x or a y is no point, and does not bend the trend line', () => {
  const whole = [
    ['x', 'y'],
    [100, 10],
    [200, 20],
    [300, 30],
  ]
  // The broken samples stand in the middle of the good ones. Taken as points, 500 and 900 would
  // stretch the y axis and tilt the line.
  const gaps = [...whole.slice(0, 3), [null, 500], [150, null], [null, 900], ...whole.slice(3)]
  const drawn = (rows: Typed[][]) => draw('scatter', rows, { trendline: 'linear' })
  expect(drawn(gaps)).toBe(drawn(whole))
})

test('an emptied column is no series, and the others keep their colours and kinds', () => {
  const rows = [
    ['Month', 'Sales', 'Costs', 'Result'],
    ['May', 5, null, 2],
    ['June', 6, null, 3],
  ]
  // `columns: 2` makes the first two series columns and the rest lines. Costs is empty but still
  // counts as the second, so Result must not slip into its place and become a column.
  const svg = draw('combo', rows, { columns: 2, byRow: false })
  expect(texts(svg).filter(text => ['Sales', 'Costs', 'Result'].includes(text))).toEqual(['Sales', 'Result'])
  // The same table with Costs filled in; `with` copies the row, and the heading stays because it
  // is not null.
  const full = draw(
    'combo',
    rows.map(row => row.with(2, row[2] ?? 4)),
    { columns: 2, byRow: false },
  )
  // Stroke width 2.2 marks the lines of series, so columns and axes are passed over.
  const strokes = (picture: string) =>
    all(picture, /<path [^>]*fill="none" stroke="([^"]*)" stroke-width="2.2"/g)
  // One line in the full picture shows that there is something to compare; the line must then have
  // the same colour with and without Costs.
  expect(strokes(full)).toHaveLength(1)
  expect(strokes(svg)).toEqual(strokes(full))
})

test('a smoothed line shows no value beyond those that it runs through, and keeps its gaps', () => {
  const values = [3, 90, 88, 5, 5, null, 70, 20, 25, 100]
  // Splits the path before each M, so every stretch between gaps is a list of its own, and keeps
  // the y of each pair of coordinates. For a curve these include the control points.
  const points = (smooth: boolean) =>
    all(
      draw('line', column(...values), { smooth }),
      /<path d="([^"]*)" fill="none" stroke="[^"]*" stroke-width="2.2"/g,
    )[0]
      .split(/(?=M)/)
      .map(run => [...run.matchAll(/(\S+?) ([\d.]+)/g)].map(([, , y]) => Number(y)))
  const [straight, curved] = [points(false), points(true)]
  expect(curved).toHaveLength(2)
  // More pairs than in the straight run show that it is really curved. A Bézier curve stays within
  // the hull of its control points, so equal lowest and highest y mean that it cannot swing past
  // the values.
  curved.forEach((run, i) => {
    expect(run.length).toBeGreaterThan(straight[i].length)
    expect([Math.min(...run), Math.max(...run)]).toEqual([Math.min(...straight[i]), Math.max(...straight[i])])
  })
})

test('names that follow from each other may be left out, others stand upright', () => {
  const drawn = (name: (i: number) => string) =>
    draw(
      'column',
      Array.from({ length: 12 }, (_, i) => [name(i), i + 1]),
    )
  // Months in sequence can be guessed from their neighbours, so every second one is enough: 6 of
  // 12.
  expect(texts(drawn(i => `${i + 1}/2024`)).filter(text => text.includes('/'))).toHaveLength(6)
  const towns = drawn(i => `${'ABCDEFGHIJKL'[i]}burg`)
  expect(texts(towns).filter(text => text.endsWith('burg'))).toHaveLength(12)
  // Towns cannot be guessed, so all 12 are written and turned upright to fit.
  expect(towns.match(/rotate\(-90/g)).toHaveLength(12)
  // A year's end among weeks; each of them has room.
  const weeks = drawn(i => `W${(i + 45) % 52}`)
  // The names run from W45 to W51 and then start again at W0. Though the sequence breaks there,
  // all 12 are short enough to stay level.
  expect([texts(weeks).filter(text => /W/.test(text)).length, weeks.includes('rotate(-90')]).toEqual([
    12,
    false,
  ])
})

test('a name that is wider than the ring of a sunburst runs along it, others stay level', () => {
  const rows = [
    ['Laboratory', 'Press', 500],
    ['Site', 'Drill', 500],
  ]
  const svg = draw('sunburst', rows, { legend: 'none' })
  // Looks for the name inside a rotated group. The inner lookahead stops at the group's end, so a
  // level name further on is not taken for a turned one.
  const isTurned = (name: string) => new RegExp(`<g transform="rotate[^>]*>(?:(?!</g>).)*>${name}<`).test(svg)
  expect(['Laboratory', 'Site', 'Press'].map(isTurned)).toEqual([true, false, false])
})

test('dates that are too wide for all of them are written whole under some', () => {
  // Eight dates a week apart, running backwards.
  const rows = Array.from({ length: 8 }, (_, i) => [{ v: 46_300 - 7 * i, s: { fmt: 'dd/mm/yyyy' } }, i])
  const dates = texts(draw('line', [['Date', 'mm'], ...rows])).filter(text => text.includes('/'))
  // Half of them are written, each with all ten characters of dd/mm/yyyy; none is shortened to
  // fit.
  expect(dates.map(text => text.length)).toEqual([10, 10, 10, 10])
})

test('times under hundreds of points stand within the picture', () => {
  const rows = Array.from({ length: 800 }, (_, i) => [`5/1/2026 ${10 + (i % 14)}:${10 + (i % 50)}`, 5])
  const svg = draw('line', [['Time', '°C'], ...rows])
  // The first text with a slash is the first time on the axis, the one nearest to the left edge.
  const [, x, time] = /<text x="([^"]*)"[^>]*>([^<]*\/[^<]*)</.exec(svg)!
  expect(time).toBe('5/1/2026 10:10')
  // The text is centred on x, so half its width reaches to the left and may not pass 0.
  expect(Number(x) - widthOf(time) / 2).toBeGreaterThanOrEqual(0)
})

test('dates under points are written as dates', () => {
  const at = (v: number) => ({ v, s: { fmt: 'd/m/yyyy' } })
  const svg = draw('scatter', [
    ['Day', 'mg'],
    [at(45_292), 3],
    [at(45_302), 5],
  ])
  // The number 45,292 is the first day of 2024 as spreadsheets count days.
  expect(texts(svg)).toContain('1/1/2024')
})

test.each([
  ['radar', 2, [5, 6, null, 7, 8]],
  ['radarFilled', 2, [5, 6, null, 7, 8]],
])('a gap in a %s is no way to its centre', (type, width, values) => {
  const rows = values.map((v, i) => [`n${i}`, v])
  const [outline] = all(
    draw(type, rows),
    new RegExp(`<path d="([^"]*)" fill="none" stroke="[^"]*" stroke-width="${width}"`, 'g'),
  )
  // Four numbers give four commands, one M or L each. A fifth would be a point made up for the
  // gap.
  expect(outline.match(/[ML]/g)).toHaveLength(4)
  // A closing Z would draw a straight line across the gap.
  expect(outline).not.toContain('Z')
})

test('a gap in a pile is a hole that adds nothing to what stands above it', () => {
  // Gives the upper outline of both series; the second is a steady 5 that stands on the one under
  // test.
  const areas = (below: (number | null)[]) =>
    all(
      draw(
        'stackedArea',
        below.map((v, i) => [`${i + 1}/2024`, v, 5]),
      ),
      /<path d="([^"]*)" fill="none" stroke="[^"]*" stroke-width="2.2"/g,
    )
  // Each M starts a new stretch, so their number tells into how many pieces an outline is broken.
  const runs = (below: (number | null)[]) => areas(below).map(d => d.match(/M/g)?.length)
  // The gap splits the lower outline in two, while the one above runs through.
  expect(runs([1, 2, null, 4, 5])).toEqual([2, 1])
  // For what stands above, a gap weighs the same as a zero.
  expect(areas([1, 2, null, 4, 5])[1]).toBe(areas([1, 2, 0, 4, 5])[1])
  // Gaps at the start make the outline begin later but do not break it.
  expect(runs([null, null, 1, 3, 4])).toEqual([1, 1])
})

test('what lies below zero is there in every kind that has an axis for it', () => {
  const rows = ['Jan', 'Feb', 'Mar'].map((name, i) => [name, [30, 20, 50][i], [10, -20, 50][i]])
  // In February the amounts are 20 and -20. Shares are taken of the sizes together, 40, so the
  // loss is -50%.
  expect(texts(draw('stacked100', rows))).toContain('-50%')
  expect(texts(draw('radar', rows, { labels: true }))).toEqual(expect.arrayContaining(['-20', '0']))
  const below = rows.map(([name, , v]) => [name, v])
  expect(texts(draw('pareto', below, { labels: true }))).toContain('-20')
  // At the lowest end of the scale: in the middle, and not on the other side of it.
  const [ends] = all(
    draw(
      'radar',
      [4, -4, 4, 4].map((v, i) => ['abcd'[i], v]),
    ),
    /<path d="M([^"]*)Z" fill="none" stroke="[^"]*" stroke-width="2"/g,
  )
  // Of four spokes the first points up and the second to the right. The -4 is the lowest value and
  // belongs in the centre, so its x equals that of the first point; mirrored through the centre it
  // would lie to the left.
  const xs = ends.split('L').map(point => Number(point.split(' ')[0]))
  expect(xs[1]).toBeCloseTo(xs[0])
})

test('a waterfall passes by what is missing, and has a step for zero', () => {
  const marks = (v: number | null) =>
    draw('waterfall', [
      ['a', 5],
      ['b', v],
      ['c', 3],
    ]).match(/<line [^>]*(stroke-dasharray|stroke-width="2")/g)?.length
  // With b missing one dashed line leads from a to c. With b at zero there are two, from a to b
  // and from b to c, and a flat stroke for the step itself.
  expect([marks(null), marks(0)]).toEqual([1, 3])
})

test('a part that is missing takes nothing from the shares of the others', () => {
  const drawn = (missing: number | null) =>
    draw(
      'stacked100',
      [1, 2, missing, 4, 5].map((v, i) => [String(2001 + i), v, 5, 3]),
      { legend: 'none' },
    )
  // Three series in five categories make 15 parts, less the missing one. Fills that start with f
  // are skipped, which leaves out the white background.
  expect(drawn(null).match(/<rect [^>]*fill="#(?!f)/g)).toHaveLength(14)
  // The missing part counts as zero in its category, so 5 and 3 still share the full height as 5/8
  // and 3/8.
  expect(drawn(null)).toBe(drawn(0))
})

test('error bars stand on the points of a scatter chart', () => {
  const rows = [
    [1, 10],
    [2, 20],
    [null, 900],
    [3, 30],
  ]
  const [bars] = all(
    draw('scatter', rows, { errorBars: 'percent' }),
    /<path d="([^"]*)"[^>]*class="errorbar"/g,
  )
  // Each bar has two caps, drawn as strokes 8 wide. Three points make six; the sample without an x
  // gets no bar.
  expect(bars.match(/h8/g)).toHaveLength(6)
})

test('the caps of an error bar at the end of the axis are not cut off', () => {
  const svg = draw(
    'scatter',
    [
      [0, 10],
      [5, 20],
      [10, 30],
    ],
    { errorBars: 'stderr' },
  )
  // The first entry is the whole match and turns into NaN, so it is passed over; the others are
  // the left edge and the width of the area beyond which nothing is shown.
  const [, left, width] = svg.match(/<clipPath[^>]*><rect x="([^"]*)"[^>]* width="([^"]*)"/)!.map(Number)
  const caps = all(svg, /M([\d.]+) [\d.]+h8/g).map(Number)
  expect(caps).toHaveLength(6)
  expect(Math.min(...caps)).toBeGreaterThanOrEqual(left)
  // A cap is drawn from its left end, so 8 is added for the right one. The points at 0 and 10
  // stand at the ends of the axis, where half a cap reaches beyond it.
  expect(Math.max(...caps) + 8).toBeLessThanOrEqual(left + width)
})

test('a trend line covers no points, but parts a cloud of them', () => {
  // Looks for the broad white stroke under the trend line. The remainder spreads the points in a
  // way that is the same in each run.
  const hasGround = (count: number) =>
    draw(
      'scatter',
      Array.from({ length: count }, (_, i) => [i, i + ((i * 37) % 101)]),
      { trendline: 'linear' },
    ).includes('stroke="#ffffff" stroke-width="6"')
  // With 8 or 300 points the white would hide some of them; among 4000 the line could not be seen
  // without it.
  expect([8, 300, 4000].map(hasGround)).toEqual([false, false, true])
})

test('points have rings only where none covers another', () => {
  const rings = (type: string, count: number) => {
    const rows = Array.from({ length: count }, (_, i) => [i, (i * 37) % 101])
    // A white stroke set on the group of points is the ring around each of them.
    return /<g fill="[^"]*"[^>]*stroke="#ffffff"/.test(draw(type, rows))
  }
  expect(['scatter', 'bubble'].map(type => [rings(type, 8), rings(type, 3000)])).toEqual([
    [true, false],
    [true, false],
  ])
})

test.each([
  ['scatter', 'd/m/yyyy h:mm', 9],
  ['bubble', 'd/m/yyyy h:mm', 9],
  ['line', 'd/m/yyyy', 105],
  ['column', 'd/m/yyyy', 105],
  ['stock', 'd/m/yyyy', 105],
])('the first and the last date under a %s lie inside the picture', (type, fmt, count) => {
  // Half-day steps make 105 rows span 52 days. Three columns of values give the stock and bubble
  // kinds enough to draw.
  const rows = Array.from({ length: count }, (_, i) => [{ v: 46_080 + i / 2, s: { fmt } }, 3, 2, 3])
  const svg = draw(type, [['Day', 'a', 'b', 'c'], ...rows])
  // Only centred texts are taken, as the check below counts half the width to each side of x.
  const dates = [...svg.matchAll(/<text x="([^"]*)" [^>]*text-anchor="middle"[^>]*>([^<]*\/[^<]*)</g)]
  // At least two dates are needed to have a first and a last one, and the loop below would pass
  // over an empty list in silence.
  expect(dates.length).toBeGreaterThan(1)
  for (const [, x, date] of dates) {
    const half = widthOf(date) / 2
    expect([Number(x) - half >= 0, Number(x) + half <= 480]).toEqual([true, true])
  }
})
