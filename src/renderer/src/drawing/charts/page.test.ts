/*
 * Checks charts from the numbers of a scale and the text of a cell up to the finished picture. The
 * helpers for scales, cells and labels are called directly with tables of inputs and results. The
 * drawing tests build a spec, pass it to `renderDrawing`, decode the `src` it returns and search
 * the SVG with regular expressions. Those expressions rely on the order of attributes and on exact
 * colours, so a change in how marks are written can fail them though the picture looks the same.
 */
import { expect, test } from 'vitest'
import { renderDrawing } from '../render'
import type { ChartSpec } from '../spec'
import { lookAsKind } from './page'
import { compact, niceScale, stepFrom, tickText } from './scale'
import { cellNumber, chartFromTable } from './table'
import { valueLabel } from './valueLabels'

// Each row is max, min, then the expected lower end, upper end and step. Values of 9 and 3 still
// start from 0, all zeros still get a span of 0.2, and 0.1 + 0.2, a hair above 0.3, must not add
// another step.
test.each([
  [9, 3, 0, 10, 2],
  [100, -30, -50, 100, 50],
  [1234, 0, 0, 1250, 250],
  [-5, -12, -12.5, 0, 2.5],
  [0, 0, 0, 0.2, 0.2],
  [0.1 + 0.2, 0, 0, 0.3, 0.1],
])('niceScale of %d and %d', (max, min, lo, hi, step) => {
  const scale = niceScale(max, min)
  expect(scale.lo).toBeCloseTo(lo, 10)
  expect(scale.hi).toBeCloseTo(hi, 10)
  expect(scale.step).toBeCloseTo(step, 10)
})

// From 6 to 20 a step of 2 starts on 6 itself. From 6.3, a step of 0.1 would meet the start but
// give 137 steps, so 5 is taken.
test.each([
  [6, 20, 2],
  [9, 12, 1],
  [0, 100, 20],
  [-15, 10, 5],
  [0.95, 1.05, 0.01],
  [6.3, 20, 5],
])('the steps of an axis from %d to %d begin at its start, unless they would be too many', (lo, hi, step) => {
  // The second argument is the length of the axis, not its end.
  expect(stepFrom(lo, hi - lo)).toBeCloseTo(step, 10)
})

// The unit is chosen before rounding, so 999,999 gives 1000K and not 1M. Exactly 1000 keeps its
// digits, and small values keep theirs instead of becoming 0.
test.each([
  [2_500_000, '2.5M'],
  [2_000_000, '2M'],
  [12_600, '12.6K'],
  [999_999, '1000K'],
  [-1000, '-1000'],
  [0.1 + 0.2, '0.3'],
  [-0.001, '-0.001'],
  [0.00042, '0.00042'],
  [26.825, '26.83'],
])('compact %d', (value, text) => {
  expect(compact(value)).toBe(text)
})

// The step decides how many decimals are kept, since a rounded text would name a place where no
// line stands. The last value, 0.1 + 0.2 - 0.3, is about 5.5e-17 and has to read 0.
test('an axis never rounds what stands beside its lines', () => {
  const tickTexts = (step: number, ...values: number[]) => values.map(v => tickText(v, { step })).join(' ')
  expect(tickTexts(0.0005, 0.0005, 0.0015)).toBe('0.0005 0.0015')
  expect(tickTexts(50, 12_050, 999_950)).toBe('12.05K 999.95K')
  expect(tickTexts(0.1, 0.1 + 0.2, 0.1 + 0.2 - 0.3)).toBe('0.3 0')
})

// A lone comma groups in 1,250 but is a decimal sign in 22,5 and after a leading zero. Times
// become hours: 2:15:36 is 2 + 15/60 + 36/3600 = 2.26, while 75 minutes are refused. A percentage
// keeps its number, 45 and not 0.45, and 1e999 overflows, so it gives null.
test.each([
  ['1,250', 1250],
  ['1,00,000', 100_000],
  ['22,5', 22.5],
  ['1.234,5', 1234.5],
  ['-0,125 €', -0.125],
  ['٢٢،٥', 22.5],
  ['45%', 45],
  ['١٢٣', 123],
  ['۱۲۳', 123],
  ['١٬٢٣٤٫٥', 1234.5],
  ['٪٤٥', 45],
  ['−7', -7],
  ['\u200f-7\u200f', -7],
  ['(1,250.50)', -1250.5],
  ['($ 12)', -12],
  ['-€3', -3],
  ['ر.س.\u200f 1,250.00', 1250],
  ['١٠٠ ﷼', 100],
  ['1.5e3', 1500],
  ['5:30', 5.5],
  ['٢:١٥:٣٦', 2.26],
  ['5:75', null],
  ['', null],
  ['12 kg', null],
  ['0x10', null],
  ['1e999', null],
  ['(0)', 0],
])('cellNumber %s', (text, number) => {
  // `toBe` tells 0 from -0, so "(0)" must not come out as a negated zero.
  expect(cellNumber(text)).toBe(number)
})

// The first row holds series names and the first column categories. The column without a name
// stays because it has numbers, C goes because it has none, and the short row of "a" gives B a
// null.
test('chartFromTable leaves nameless series so and skips blank rows and columns', () => {
  expect(
    chartFromTable('column', 'عنوان', [
      ['x', '', 'B', 'C'],
      [' ', ''],
      ['a', '1'],
      ['b', '٢', '3'],
    ]),
  ).toEqual({
    kind: 'chart',
    type: 'column',
    title: 'عنوان',
    categories: ['a', 'b'],
    series: [
      { name: '', values: [1, 2] },
      { name: 'B', values: [null, 3] },
    ],
  })
  expect(chartFromTable('pie', '', [])).toMatchObject({ categories: [], series: [] })
})

// A comma after the last digit place divides by a thousand, and a percent sign multiplies by a
// hundred. A second section serves negatives and brings its own parentheses, so no minus is added.
test.each([
  [8.2, '"£"0.0"k"', '£8.2k'],
  [8200, '[$£-809]#,##0', '£8,200'],
  [8200, '#,##0.0,"k"', '8.2k'],
  [0.256, '0%', '26%'],
  [-1250.5, '#,##0.00;(#,##0.00)', '(1,250.50)'],
  [-3, '0.0', '-3.0'],
  [1.23456, 'General', '1.23'],
  [0.00042, 'General', '0.00042'],
])('the value %d in the format %s', (value, format, text) => expect(valueLabel(value, format)).toBe(text))

/**
 * Gives the fills of the sectors in the order they are drawn, by default for slices of 1 and 3.
 */
const sectors = (chart: Partial<ChartSpec>) => {
  const series = [{ name: 's', values: [1, 3] }]
  const spec: ChartSpec = { kind: 'chart', type: 'pie', title: '', categories: ['a', 'b'], series, ...chart }
  const svg = decodeURIComponent(renderDrawing(spec).src)
  return [...svg.matchAll(/<path[^>]* fill="([^"]+)"/g)].map(([, fill]) => fill)
}

// Of 4, null and 6 only two marks may appear; a null taken as 0 would add a third. Columns are
// recognised by the curve in their path.
test.each([
  ['column', /<path d="M[^"]*Q/g, 2],
  ['line', /<circle/g, 2],
  ['area', /<circle/g, 2],
  ['stacked', /<path d="M[^"]*Q/g, 2],
])('a missing value is not drawn as %s', (type, marks, count) => {
  const series = [{ name: 's', values: [4, null, 6] }]
  const spec = { kind: 'chart', type, title: '', categories: ['a', 'b', 'c'], series } satisfies ChartSpec
  expect(decodeURIComponent(renderDrawing(spec).src).match(marks)).toHaveLength(count)
})

test('the axes of a received chart have their titles, beside a plot that gives them room', () => {
  const series = [{ name: 's', values: [4, 6] }]
  const spec = { kind: 'chart', type: 'line', title: '', categories: ['a', 'b'], series } satisfies ChartSpec
  const look = { colors: ['#111111'], w: 300, h: 300, xTitle: 'Volume (ml)', yTitle: 'Height (cm)' }
  const svg = decodeURIComponent(renderDrawing({ ...spec, look }).src)
  expect(svg).toMatch(/Volume \(ml\).*rotate\(-90.*Height \(cm\)/s)
  // The first line drawn has to start far enough right for the upright title and high enough for
  // the level one.
  const [, x, y] = /<line x1="([^"]*)" y1="([^"]*)"/.exec(svg)!
  expect(Number(x)).toBeGreaterThan(40)
  expect(Number(y)).toBeLessThan(270)
})

test('a received chart keeps its frame, colours and titles as another kind; where bars lie, the titles change places', () => {
  const series = [{ name: 's', values: [4, 6] }]
  const spec = {
    kind: 'chart',
    type: 'scatter',
    title: '',
    categories: ['1', '2'],
    series,
  } satisfies ChartSpec
  const look = { colors: ['#111111'], hasLegend: false, w: 300, h: 200, xTitle: 'Volume', yTitle: 'Height' }
  const shared = { w: 300, h: 200, colors: ['#111111'] }
  // Joined points and the bound belong to the old kind, so both must be gone from the result.
  // `toEqual` passes over keys that are undefined.
  const joined = { ...look, isJoined: true, axisMax: 5 }
  expect(lookAsKind(joined, spec, 'column')).toEqual(look)
  expect(lookAsKind(look, spec, 'bar')).toMatchObject({ ...shared, xTitle: 'Height', yTitle: 'Volume' })
  expect(lookAsKind(look, spec, 'pie')).toMatchObject({ ...shared, colors: [], hasLegend: false })
})

// A pie without a look is sorted by size, but with one the slice of 1 stays ahead of the slice of
// 3, and the colours follow that order.
test('the sectors of a pie differ, and one of a file keeps its own order and colours', () => {
  expect(new Set(sectors({})).size).toBe(2)
  const look = { colors: ['#111111', '#222222'], w: 300, h: 300 }
  expect(sectors({ look })).toEqual(look.colors)
})

test('a mixture of a file has its lines among its columns, shares reach up to the whole, and points have an x of their own', () => {
  const series = [
    { name: 'a', values: [1, 2], x: [1, 9] },
    { name: 'b', values: [3, 2], x: [2, 3] },
  ]
  const svg = (type: string, look: object) =>
    decodeURIComponent(
      renderDrawing({
        kind: 'chart',
        type,
        title: '',
        categories: ['x', 'y'],
        series,
        look: { colors: ['#111111', '#222222'], w: 300, h: 300, ...look },
      }).src,
    )
  // `lines` holds places in the series list. Series 0 is drawn after the columns yet must keep the
  // first colour.
  const mixture = svg('combo', { lines: [0] })
  expect(mixture.match(/<g fill="#111111"[^>]*>(<circle[^>]*>){2}<\/g>/g)).toHaveLength(1)
  expect(mixture.match(/Z" fill="#222222"/g)).toHaveLength(2)
  // A path has to be found even for points only; what it must lack then is an L, the command that
  // draws a line.
  const strokes = (chart: string) =>
    chart.match(/<path d="[^"]+" fill="none" stroke="#111111"[^>]*>/g)!.join()
  expect(strokes(mixture)).toContain('L')
  expect(strokes(svg('combo', { lines: [0], pointsOnly: [0] }))).not.toContain('L')
  expect(svg('stacked100', {})).toContain('>100%<')
  // The x values 1, 9, 2 and 3 all differ, so four places show that the series do not share one
  // set.
  const apart = svg('scatter', { isJoined: true }).match(/cx="[^"]*"/g)!
  expect(new Set(apart).size).toBe(4)
})

test('piles show what lies below zero, and a gap adds nothing to what stands above it', () => {
  const svg = (type: string, below: (number | null)[], above: number[]) => {
    const series = [
      { name: 'a', values: below },
      { name: 'b', values: above },
    ]
    const categories = below.map((_, i) => String(2021 + i))
    return decodeURIComponent(renderDrawing({ kind: 'chart', type, title: '', categories, series }).src)
  }
  // In the second pile 2 and -2 are each half of a total of 4, so the axis must reach down to
  // -50%.
  expect(svg('stacked100', [3, 2], [1, -2])).toContain('>-50%<')
  // Takes the edge of each series; only the upper one, at index 1, is compared, with a null and
  // with a 0 beneath it.
  const edges = (below: (number | null)[]) =>
    [...svg('stackedArea', below, [5, 5, 5]).matchAll(/<path d="([^"]*)" fill="none"/g)].map(([, d]) => d)
  expect(edges([1, null, 3])[1]).toBe(edges([1, 0, 3])[1])
})

test('a chart fills a frame of any proportions with words of the same size, and no other drawing does', () => {
  const chart: ChartSpec = { kind: 'chart', type: 'column', title: '', categories: [], series: [] }
  // The picture grows until the usual 600 by 340 fits the proportions: a frame of 300 by 340 has a
  // scale of 0.5, which gives 600 by 680. A width of 0 gives no usable scale, so the usual size
  // stays.
  const sizeIn = (w: number, h: number) => renderDrawing(chart, undefined, { w, h })
  expect(sizeIn(1200, 340)).toMatchObject({ width: 1200, height: 340 })
  expect(sizeIn(300, 340)).toMatchObject({ width: 600, height: 680 })
  expect(sizeIn(0, 340)).toMatchObject({ width: 600, height: 340 })
  const steps = { kind: 'smartart', layout: 'process', items: ['one'] } as const
  expect(renderDrawing({ ...steps, items: ['one'] }, undefined, { w: 9, h: 9 })).toEqual(
    renderDrawing({ ...steps, items: ['one'] }),
  )
})
