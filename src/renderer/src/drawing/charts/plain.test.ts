/*
 * Pins down how numbers are read, scaled, written and drawn in charts. Tables of inputs and
 * expected outputs run through the scale, the short and the formatted number texts and the reading
 * of table cells, each row as a test of its own. The pie is tested from outside: a whole drawing
 * is rendered, its SVG decoded and the fills of its paths collected. The tests share no changing
 * state, so their order does not matter.
 */
import { expect, test } from 'vitest'
import { renderDrawing } from '../render'
import type { ChartSpec } from '../spec'
import { compact } from './plain'
import { niceScale } from './scale'
import { cellNumber, chartFromTable } from './table'
import { valueLabel } from './valueLabels'

test.each([
  [9, 3, 0, 10, 2],
  [100, -30, -50, 100, 50],
  [1234, 0, 0, 1250, 250],
  [-5, -12, -12.5, 0, 2.5],
  [0, 0, 0, 0.2, 0.2],
  [0.1 + 0.2, 0, 0, 0.3, 0.1],
])('niceScale of %d and %d', (max, min, lo, hi, step) => {
  const scale = niceScale(max, min)
  // Steps such as 0.1 have no exact binary form, so ten decimals must agree and not the last bit.
  expect(scale.lo).toBeCloseTo(lo, 10)
  expect(scale.hi).toBeCloseTo(hi, 10)
  expect(scale.step).toBeCloseTo(step, 10)
})

test.each([
  [2_500_000, '2.5M'],
  [2_000_000, '2M'],
  [12_600, '12.6K'],
  [999_999, '1000K'],
  [-1000, '-1000'],
  [0.1 + 0.2, '0.3'],
  [-0.001, '0'],
])('compact %d', (value, text) => {
  // 999,999 stays in thousands and rounds up to 1000K; -0.001 must lose its sign along with its
  // digits.
  expect(compact(value)).toBe(text)
})

test.each([
  ['1,250', 1250],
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
  ['', 0],
  ['12 kg', 0],
  ['0x10', 0],
  ['1e999', 0],
  ['(0)', 0],
])('cellNumber %s', (text, number) => {
  // toBe tells 0 from -0, so '(0)' must not come out as a negated zero.
  expect(cellNumber(text)).toBe(number)
})

test('chartFromTable names nameless series and skips blank rows', () => {
  expect(
    chartFromTable('column', 'عنوان', [
      ['x', '', 'B'],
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
      { name: 'سلسلة 1', values: [1, 2] },
      { name: 'B', values: [0, 3] },
    ],
  })
  expect(chartFromTable('pie', '', [])).toMatchObject({ categories: [], series: [] })
})

test.each([
  [8.2, '"£"0.0"k"', '£8.2k'],
  [8200, '[$£-809]#,##0', '£8,200'],
  [8200, '#,##0.0,"k"', '8.2k'],
  [0.256, '0%', '26%'],
  [-1250.5, '#,##0.00;(#,##0.00)', '(1,250.50)'],
  [-3, '0.0', '-3.0'],
  [1.23456, 'General', '1.23'],
])('the value %d in the format %s', (value, format, text) => expect(valueLabel(value, format)).toBe(text))

const sectors = (chart: Partial<ChartSpec>) => {
  const series = [{ name: 's', values: [1, 3] }]
  const spec: ChartSpec = { kind: 'chart', type: 'pie', title: '', categories: ['a', 'b'], series, ...chart }
  const svg = decodeURIComponent(renderDrawing(spec).src)
  // The fills come in the order in which the paths are drawn, which is the order of the sectors.
  return [...svg.matchAll(/<path[^>]* fill="([^"]+)"/g)].map(([, fill]) => fill)
}

test('the sectors of a pie differ, and one of a file keeps its own order and colours', () => {
  expect(new Set(sectors({})).size).toBe(2)
  const look = { colors: ['#111111', '#222222'], w: 300, h: 300 }
  expect(sectors({ look })).toEqual(look.colors)
})
