// PivotTables: grouped summaries of a list, written into cells.

export { pivotChart } from './chart'
export { cleanPivot } from './clean'
export { orderBy, PivotLayout, type PivotResult, valueName } from './layout'
export { lookOf, PIVOT_LOOKS } from './pivotStyles'
export { type PivotChoice, recommendPivots, usualSummary } from './recommend'
export { SHOW_LABELS } from './shows'
export { listTitles, pivotSource, SourceReader, sourceColumns } from './source'
export { pivotAt, pivotOf, pivotsOf, type StoredPivot } from './stored'
export { FN_LABELS } from './summaries'
export {
  briefText,
  computePivot,
  deletePivot,
  inSourceFormat,
  PIVOT_FAILURES,
  type PivotFailure,
  type Ruler,
  refreshPivot,
  writePivot,
} from './writing'
