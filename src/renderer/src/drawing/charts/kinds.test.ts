// The records of chart kinds, against each other.

import { expect, test } from 'vitest'
import type { FilePlot } from '../../office'
import { asKind, CHART_KINDS, kindOfPlots, onPageAs, pageKind } from '.'

const IN_FILES = CHART_KINDS.flatMap(({ id, file }) => (file ? [{ id, plots: file.plots }] : []))

test.each(IN_FILES)(
  '$id is known again by its plots, and stands for something on slides',
  ({ id, plots }) => {
    expect(kindOfPlots(plots)?.id).toBe(id)
    const { as } = onPageAs(plots)
    expect(pageKind(as).id).toBe(as)
  },
)

test('the titles of axes go with them where bars lie, and come back', () => {
  const columns = { type: 'column', title: '', yTitle: 'Moisture (%)' }
  const bars = asKind(columns, 'bar')
  expect(bars).toEqual({ type: 'bar', title: '', xTitle: 'Moisture (%)' })
  expect(asKind(asKind(bars, 'stackedBar'), 'line')).toEqual({ ...columns, type: 'line' })
})

const bar = { element: 'barChart', barDir: 'bar' } as const

test.each<[string, FilePlot[], string | undefined]>([
  ['bars without a grouping', [bar], 'bar'],
  ['bars of 100%, which have no kind of their own', [{ ...bar, grouping: 'percentStacked' }], 'stackedBar'],
  ['columns in space', [{ element: 'bar3DChart', barDir: 'col', grouping: 'standard' }], 'column'],
  ['piled areas in space', [{ element: 'area3DChart', grouping: 'stacked' }], 'stackedArea'],
  ['lines with squares', [{ element: 'lineChart', grouping: 'standard', symbol: 'square' }], 'lineMarkers'],
  ['lines before columns', [{ element: 'lineChart' }, { element: 'barChart', barDir: 'col' }], 'combo'],
  ['a surface', [{ element: 'surfaceChart' }], undefined],
])('%s', (_name, plots, kind) => {
  expect(kindOfPlots(plots)?.id).toBe(kind)
})
