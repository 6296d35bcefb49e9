// Charts: their kinds, their pictures as SVG text, and what these are drawn from.

export type { ChartSettings } from './context'
export { sampled } from './crowding'
export { type ChartData, type ChartSeries, firstWithNumbers, nums, type Values } from './data'
export { drawChart, readChartLook } from './drawing'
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
export { chartColors, PALETTE_LABELS, PALETTES } from './palettes'
export { areTimes } from './sequence'
export { chartSvg } from './svg'
export { chartFromTable } from './table'
export { loadedWorld, loadWorld, onWorldLoaded } from './worldLoading'
