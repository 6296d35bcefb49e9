// The one group of every app's Help tab.

import { Btn, Group, Icon, type IconName } from '../ui'

/**
 * Draws the help buttons and passes each click up, holding no state of its own. The app owns the
 * open pane and hands its name back as open, which marks the matching button as active.
 */
type HelpPaneName = 'help' | 'support' | 'training' | 'whatsNew'

interface HelpGroupProps {
  /** The app's open pane, which may be none of these. */
  open: string | null | undefined
  onShow: (pane: HelpPaneName) => void
  onFeedback: () => void
}

export function HelpGroup({ open, onShow, onFeedback }: HelpGroupProps) {
  // The props that a pane's button gets by spreading. A click calls onShow even when that pane is
  // already open, so the caller decides whether this closes it.
  const opens = (pane: HelpPaneName, icon: IconName) => ({
    icon: <Icon name={icon} />,
    active: pane === open,
    onClick: () => onShow(pane),
  })
  return (
    <Group title="مساعدة">
      <Btn large label="مساعدة" shortcut="F1" {...opens('help', 'help')} />
      <Btn large label="الاتصال بالدعم" {...opens('support', 'support')} />
      <Btn large label="ملاحظات" icon={<Icon name="comment" />} onClick={() => onFeedback()} />
      <Btn large label="إظهار التدريب" {...opens('training', 'lesson')} />
      <div className="rb-col">
        <Btn showLabel label="ما الجديد" {...opens('whatsNew', 'gift')} />
      </div>
    </Group>
  )
}
