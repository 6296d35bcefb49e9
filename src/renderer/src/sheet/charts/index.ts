// Charts on a sheet: their kinds, the data that they read from cells, and their pictures as SVG text.

export { chartPicture } from './cache'
export { chartAreas, crossing, onOtherSheet, type SeriesRanges, type Split, seriesIn } from './cells'
export {
  type ChartData,
  type ChartSeries,
  chartData,
  firstWithNumbers,
  type NamedCells,
} from './data'
export { cleanChart } from './definition'
export { guessChart } from './guess'
export { chartKind, hasLabels, kindLabel, SHEET_CHARTS, takesFits } from './kinds'
export { legendPlace } from './legend'
export { chartColors, PALETTE_LABELS, PALETTES } from './palettes'
export { recommendCharts } from './recommend'
export { ChartRoles, type ColumnRole } from './roles'
export { drawSpark, sparkValues } from './sparkline'
export { chartSvg } from './svg'
export { loadedWorld, loadWorld, onWorldLoaded } from './worldLoading'
