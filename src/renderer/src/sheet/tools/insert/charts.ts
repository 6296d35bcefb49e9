// The commands that insert a chart, or open the dialog of an object.

import { chartKind } from '../../../drawing/charts'
import { hasDialog } from '../../../insertDialogs'
import { commandGroup, type SheetController } from '../../commands'
import type { ChartDef } from '../../model/records'
import { objectOf } from '../../objects'
import { CHART_DIALOG, INSERT_CHART_DIALOG } from '../charts'
import { CHART_SIZE, chartFields, chartHere, place } from '../objects'
import { DRAWING_DIALOG, shownDrawing } from './dialogs'
import { inserting } from './illustrations'

interface ChartCommands {
  chart(type: string): void
  recCharts(): void
  allCharts(): void
  changeChartType(id: string): void
  editObject(id: string): void
}

/**
 * Merges these commands into the shared InsertCommands, which is what lets the ribbon call
 * `ins.chart` with its types checked.
 */
declare module '../../commands/contract' {
  interface InsertCommands extends ChartCommands {}
}

const MAP_HEIGHT = 300

/**
 * The dialogs open with a column chart unless told otherwise. What chartHere answers is spread
 * last and would win over the fields above it.
 */
const newChart = (ctl: SheetController, type = 'column'): ChartDef => ({
  type,
  title: '',
  ...chartHere(ctl),
})

/**
 * The order of the spreads counts: a map takes the width of CHART_SIZE but its own height. For
 * other kinds the last spread adds nothing.
 */
function chart(ctl: SheetController, type: string): void {
  place(ctl, {
    ...chartFields(newChart(ctl, type)),
    ...CHART_SIZE,
    ...(chartKind(type).isMap && { h: MAP_HEIGHT }),
  })
}

/**
 * The object goes along as it was when the dialog opened, together with its id. One that is gone
 * or holds no chart opens nothing.
 */
function changeChartType(ctl: SheetController, id: string): void {
  const object = objectOf(ctl.sheet, id)
  if (object?.chart) ctl.show(INSERT_CHART_DIALOG, { tab: 'all', def: object.chart, asked: [id, object] })
}

/**
 * A chart is tried before a drawing. Icons are left out even if they have a dialog, and an object
 * that fits neither case is left alone.
 */
function editObject(ctl: SheetController, id: string): void {
  const object = objectOf(ctl.sheet, id)
  if (!object) return
  const spec = object.kind === 'drawing' && shownDrawing(object)
  const asked = [id, object] as const
  if (object.chart) ctl.show(CHART_DIALOG, { def: object.chart, asked })
  else if (spec && spec.kind !== 'icon' && hasDialog(spec)) ctl.show(DRAWING_DIALOG, { spec, asked })
}

export const CHARTS = commandGroup<ChartCommands>(
  {
    chart: inserting(chart),
    recCharts: inserting(ctl => ctl.show(INSERT_CHART_DIALOG, { tab: 'rec', def: newChart(ctl) })),
    allCharts: inserting(ctl => ctl.show(INSERT_CHART_DIALOG, { tab: 'all', def: newChart(ctl) })),
    changeChartType: inserting(changeChartType),
    editObject: inserting(editObject),
  },
  'ins',
)
