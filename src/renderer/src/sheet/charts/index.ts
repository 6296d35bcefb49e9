// Charts on a sheet: the data that they read from cells, and their pictures in the workbook's colours.

export { rangeAround } from './around'
export { chartPicture } from './cache'
export { chartAreas, crossing, onOtherSheet, type SeriesRanges, seriesCells, seriesIn } from './cells'
export {
  type ChartData,
  type ChartSeries,
  chartData,
  chartDataInFile,
  type NamedCells,
  shownTitle,
  valuesFormat,
} from './data'
export { cleanChart } from './definition'
export { chartWithChanges, guessChart, withoutCells } from './guess'
export { chartSvg } from './picture'
export { recommendCharts } from './recommend'
export { ChartRoles, type ColumnRole } from './roles'
export { drawSpark, sparkValues } from './sparkline'
