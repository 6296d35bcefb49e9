// The Help tab.

import { HelpGroup } from '../../../help'
import type { PointProps, RibbonTab } from '../../commands'

/**
 * The open panel is read from `cmd` on each render; nothing is kept here.
 */
function HelpPanel({ cmd }: PointProps) {
  return <HelpGroup open={cmd.panel} onShow={cmd.showPanel} onFeedback={cmd.openFeedback} />
}

/**
 * This single group is the whole tab.
 */
export const HELP_TAB: RibbonTab = { label: 'مساعدة', groups: [HelpPanel] }
