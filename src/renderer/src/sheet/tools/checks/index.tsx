// Checking a workbook from the Review tab: statistics, performance and accessibility.

import { Group } from '../../../ui'
import { commandGroup, useCommands } from '../../commands'
import { ACCESSIBILITY_PANE } from './AccessibilityPane'
import { PERFORMANCE_PANE } from './PerformancePane'
import { openPane, PaneButton, type ReviewPaneName, togglePane } from './reviewPanes'
import { STATISTICS_DIALOG } from './StatisticsDialog'

export { PaneButton, reviewPane, togglePane } from './reviewPanes'
export { useScan } from './useScan'
export { ACCESSIBILITY_PANE, PERFORMANCE_PANE, STATISTICS_DIALOG }

interface CheckCommands {
  /**
   * Null also when the place at the side is empty.
   */
  readonly pane: ReviewPaneName | null
  statistics(): void
  /** Leaves its pane open. */
  performance(): void
  /**
   * Unlike `performance`, a second call closes the pane again.
   */
  accessibility(): void
}

/**
 * Merges these commands into the contract's own interface. That is what lets
 * `review.performance()` below and `cmd.review.pane` in PaneButton pass the type check, so the
 * empty body is all it needs.
 */
declare module '../../commands/contract' {
  interface ReviewCommands extends CheckCommands {}
}

/**
 * `pane` is a value that is read from the state; the others are actions. The keys have to match
 * CheckCommands, and 'review' is the name under which useCommands gives them out.
 */
export const CHECKS = commandGroup<CheckCommands>(
  {
    pane: { read: openPane },
    statistics: { needs: 'cells', commits: true, run: ctl => ctl.show(STATISTICS_DIALOG) },
    performance: { needs: 'cells', run: ctl => ctl.show(PERFORMANCE_PANE) },
    accessibility: { needs: 'cells', run: ctl => togglePane(ctl, ACCESSIBILITY_PANE) },
  },
  'review',
)

/**
 * The buttons call the commands and do not open the panes themselves. The pane that each one is
 * given serves only for its icon and its pressed look.
 */
export function CheckGroups() {
  const { review } = useCommands()
  return (
    <>
      <Group title="الأداء">
        <PaneButton pane={PERFORMANCE_PANE} label="فحص الأداء" onClick={() => review.performance()} />
      </Group>
      <Group title="إمكانية الوصول">
        <PaneButton
          pane={ACCESSIBILITY_PANE}
          label="التحقق من إمكانية الوصول"
          onClick={() => review.accessibility()}
        />
      </Group>
    </>
  )
}
