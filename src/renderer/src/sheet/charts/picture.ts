// A workbook's charts as SVG documents, in the colours of the theme in force.

import * as charts from '../../drawing/charts'
import { activeTheme } from '../model/theme'

const accents = () => activeTheme().colors.accents

export const colorsNow = (def: Parameters<typeof charts.chartColors>[0]) => charts.chartColors(def, accents())

/** A map is blank until `loadWorld` has finished. */
export const chartSvg = (def: charts.ChartSettings, data: charts.ChartData | null, W: number, H: number) =>
  charts.chartSvg(def, data, W, H, accents())
