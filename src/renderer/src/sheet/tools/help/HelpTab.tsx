// The Help tab.

import { Btn, Group, Icon, type IconName } from '../../../ui'
import { type RibbonTab, useCommands, useWatch } from '../../commands'
import type { HelpPanel } from './panes'

function HelpGroup() {
  const { help } = useCommands()
  const open = useWatch(() => help.panel)
  const opens = (panel: HelpPanel, icon: IconName) => ({
    icon: <Icon name={icon} />,
    active: panel === open,
    onClick: () => help.show(panel),
  })
  return (
    <Group title="مساعدة">
      <Btn large label="مساعدة" shortcut="F1" {...opens('help', 'help')} />
      <Btn large label="الاتصال بالدعم" {...opens('support', 'support')} />
      <Btn large label="ملاحظات" icon={<Icon name="comment" />} onClick={() => help.feedback()} />
      <Btn large label="إظهار التدريب" {...opens('training', 'lesson')} />
      <Btn large label="ما الجديد" {...opens('whatsNew', 'gift')} />
    </Group>
  )
}

export const HELP_TAB: RibbonTab = { label: 'مساعدة', groups: [HelpGroup] }
