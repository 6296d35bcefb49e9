// The Help tab.

import { HelpGroup } from '../../../help'
import { type RibbonTab, useCommands, useWatch } from '../../commands'

function HelpPanel() {
  const { help } = useCommands()
  // The key of the help pane on show, or null. Pressing the button of an open pane closes it,
  // since `help.show` works as a toggle.
  const open = useWatch(() => help.panel)
  return <HelpGroup open={open} onShow={help.show} onFeedback={help.feedback} />
}

export const HELP_TAB: RibbonTab = { label: 'مساعدة', groups: [HelpPanel] }
