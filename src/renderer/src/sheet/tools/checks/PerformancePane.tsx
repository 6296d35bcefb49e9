// Check Performance: the sheets that carry formatting past their data.

import { tr, trAs, trWith } from '../../../i18n'
import { stop } from '../../../ui'
import { clearUnusedFormatting, type UnusedFormatting, unusedFormatting } from '../../checks'
import { type SheetController, useController } from '../../commands'
import type { Steps } from '../../model/slices'
import { reviewPane } from './reviewPanes'
import { useScan } from './useScan'

/**
 * The keys of the cells are not kept: `optimize` hands on just the sheet, and
 * clearUnusedFormatting works from the sheet as it is by then.
 */
interface Finding extends Omit<UnusedFormatting, 'keys'> {
  id: string
  name: string
}

/**
 * The `yield*` passes on the pauses within each sheet, so that one large sheet does not hold up
 * the window until it is read. Sheets without such cells are left out, which makes an empty result
 * mean that all is well.
 */
function* findings({ book, calc }: SheetController): Steps<Finding[]> {
  const found: Finding[] = []
  for (const sheet of book.sheets()) {
    const { count, end } = yield* unusedFormatting(sheet, calc)
    if (count) found.push({ id: sheet.id, name: sheet.name, count, end })
  }
  return found
}

function optimize(ctl: SheetController, chosen: readonly Finding[]): void {
  const { book, calc } = ctl
  // An edit in progress is committed first, as it could put data among the cells to be cleared. If
  // it cannot be committed, nothing is changed.
  if (!ctl.editing.commit('none')) return
  // The size is known before the work starts, from the last reading: findings of 300 and 200 cells
  // give applyLarge 500.
  const size = chosen.reduce((sum, { count }) => sum + count, 0)
  void ctl.applyLarge('cells', size, () => {
    for (const { id } of chosen) {
      // A sheet may have been deleted since the reading; it is passed over and the others are
      // still done.
      const sheet = book.sheet(id)
      if (sheet) ctl.apply('formatCells', () => clearUnusedFormatting(book, sheet, calc), sheet)
    }
  })
  // The result of applyLarge is not awaited, so this line may run before the clearing has ended.
  ctl.focusGrid()
}

function Performance() {
  const ctl = useController()
  // `optimize` does not touch this list. It is useScan that reads again when the workbook's
  // version changes, and a sheet that was cleared drops out then.
  const found = useScan(findings)
  return (
    <div className="pane-body review-findings" aria-busy={!found}>
      <p className="hint">{tr('خلايا فارغة عليها تنسيق بعد آخر البيانات: تكبّر الملف وتبطّئه دون فائدة.')}</p>
      {found?.length === 0 && <p role="status">{tr('لا توجد مشكلات أداء في هذا المصنف.')}</p>}
      {found?.map(finding => (
        <div key={finding.id} className="pane-line ruled">
          <p className="pane-row finding" translate="no">
            <b>
              <bdi>{finding.name}</bdi>
            </b>
            <small>{trWith('بعد {1}: {0} خلية فارغة عليها تنسيق', finding.count, finding.end)}</small>
          </p>
          <button type="button" className="btn" onMouseDown={stop} onClick={() => optimize(ctl, [finding])}>
            {trAs('تحسين', 'Optimize')}
          </button>
        </div>
      ))}
      {!!found?.length && (
        <div className="pane-buttons">
          <button
            type="button"
            className="btn primary"
            onMouseDown={stop}
            onClick={() => optimize(ctl, found)}
          >
            {tr('تحسين الكل')}
          </button>
        </div>
      )}
    </div>
  )
}

export const PERFORMANCE_PANE = reviewPane('performance', 'فحص الأداء', 'gauge', Performance)
