// The PivotTable commands of the Insert tab.

import { commandGroup, type SheetController } from '../../commands'
import { pivotAt, pivotsOf } from '../../pivot'
import { dataRange } from '../objects'
import { PIVOT_DIALOG } from './PivotDialog'
import { RECOMMENDED_PIVOTS_DIALOG } from './RecommendedPivotsDialog'
import { refreshPivots, sourceSize } from './refreshing'

/**
 * Opens the PivotTable dialogs from the Insert tab, with what dataRange gives as their source, and
 * refreshes the PivotTables of the whole workbook. The commands join the `ins` group, whose type
 * the declaration below extends. chartPivot picks between a plain chart and the dialog, and
 * refreshAndTell shows the lines that refreshPivots gives back.
 */
interface PivotInsertCommands {
  pivot(): void
  recPivots(): void
  pivotChart(): void
  refreshPivots(): void
}

declare module '../../commands/contract' {
  interface InsertCommands extends PivotInsertCommands {}
}

const onPivots = (run: (ctl: SheetController) => void) => ({ needs: 'pivot', commits: true, run }) as const

/**
 * A source that two PivotTables share counts twice, as each reads it; one that cannot be found
 * counts 0.
 */
const sourcesSize = (ctl: SheetController) =>
  ctl.book
    .sheets()
    .flatMap(sheet => pivotsOf(sheet).map(({ def }) => sourceSize(ctl, sheet, def.source)))
    .reduce((sum, size) => sum + size, 0)

function refreshAndTell(ctl: SheetController): void {
  const failed = refreshPivots(ctl)
  if (failed.length) void ctl.dialogs.info('تعذّر تحديث PivotTable', failed.join('\n'))
  else ctl.toast('تم تحديث جداول PivotTable')
}

/** Of the PivotTable that the active cell stands in, or of a new one. */
function chartPivot(ctl: SheetController): void {
  if (pivotAt(ctl.sheet, ctl.sel.active)) ctl.cmd.ins.chart('column')
  else ctl.show(PIVOT_DIALOG, { source: dataRange(ctl), chart: true })
}

export const INSERT_PIVOTS = commandGroup<PivotInsertCommands>(
  {
    pivot: onPivots(ctl => ctl.show(PIVOT_DIALOG, { source: dataRange(ctl) })),
    recPivots: onPivots(ctl => ctl.show(RECOMMENDED_PIVOTS_DIALOG, { source: dataRange(ctl) })),
    pivotChart: onPivots(chartPivot),
    refreshPivots: { ...onPivots(refreshAndTell), size: sourcesSize },
  },
  'ins',
)
