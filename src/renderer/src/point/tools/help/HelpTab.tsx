// The Help tab.

import { Btn, Group, Icon, type IconName } from '../../../ui'
import type { PointProps, RibbonTab } from '../../commands'
import type { HELP_PANES } from './panes'

function HelpGroup({ cmd }: PointProps) {
  const opens = (pane: keyof typeof HELP_PANES, icon: IconName) => ({
    icon: <Icon name={icon} />,
    active: cmd.panel === pane,
    onClick: () => cmd.showPanel(pane),
  })
  return (
    <Group title="مساعدة">
      <Btn large label="مساعدة" shortcut="F1" {...opens('help', 'help')} />
      <Btn large label="الاتصال بالدعم" {...opens('support', 'support')} />
      <Btn large label="ملاحظات" icon={<Icon name="comment" />} onClick={cmd.openFeedback} />
      <Btn large label="إظهار التدريب" {...opens('training', 'lesson')} />
      <div className="rb-col">
        <Btn showLabel label="ما الجديد" {...opens('whatsNew', 'gift')} />
      </div>
    </Group>
  )
}

export const HELP_TAB: RibbonTab = { label: 'مساعدة', groups: [HelpGroup] }
