// Charts: their kinds, their pictures as SVG text, and what these are drawn from. Those of workbooks are drawn by the files
// here (`svg.ts`), those of documents and slides by `plain/` (`plain/chart.ts`).

export type { ChartSettings } from './context'
export { sampled } from './crowding'
export { type ChartData, type ChartSeries, firstWithNumbers, nums, type Values } from './data'
export {
  CHART_TYPES,
  chartKind,
  hasLabels,
  isChartKind,
  isRound,
  kindLabel,
  kindOfPlots,
  plainKind,
  plainOf,
  takesLabels,
} from './kindOf'
export { CHART_KINDS, type ChartFamily, type ChartKind, type ChartMenu, type DataTraits } from './kinds'
export { legendPlace } from './legend'
export { stretches } from './lines'
export { drawnOtherwise, OTHERWISE } from './otherwise'
export { chartColors, PALETTE_LABELS, PALETTES } from './palettes'
export { drawChart, readChartLook } from './plain/chart'
export { areTimes } from './sequence'
export { chartSvg } from './svg'
export { chartFromTable } from './table'
export { loadedWorld, loadWorld, onWorldLoaded } from './worldLoading'
