// Charts: their kinds (`kinds.ts`), their pictures as SVG text, and what these are drawn from. One engine draws them all:
// `svg.ts` puts title and legend around what the kind draws, in one of the two `styles.ts`. Workbooks ask it themselves,
// documents and slides through `page.ts`. A missing value is left out, and never counts as 0.

export { zeroBound, zeroEnds } from './bounds'
export type { ChartSettings } from './context'
export { sampled } from './crowding'
export {
  type ChartData,
  type ChartSeries,
  carried,
  firstWithNumbers,
  nums,
  type Unit,
  type Values,
} from './data'
export {
  asKind,
  CHART_TYPES,
  chartKind,
  hasLabels,
  isChartKind,
  isRound,
  kindLabel,
  kindOfPlots,
  onPageAs,
  pageKind,
  takesLabels,
} from './kindOf'
export {
  type AxisPart,
  CHART_KINDS,
  type ChartFamily,
  type ChartKind,
  type ChartMenu,
  type DataTraits,
} from './kinds'
export { legendPlace } from './legend'
export { stretches } from './lines'
export { readChartLook } from './look'
export { drawnOtherwise, OTHERWISE } from './otherwise'
export { drawChart, heldBounds, lookAsKind } from './page'
export { chartColors, PALETTE_LABELS, PALETTES } from './palettes'
export { areTimes } from './sequence'
export { chartSvg } from './svg'
export { cellNumber, chartFromTable } from './table'
export { loadedWorld, loadWorld, onWorldLoaded } from './worldLoading'
