// A large ribbon button that shows or closes a side pane.

import { Btn, Icon, type IconName } from '../../../ui'
import type { EditorActions, PaneName } from '../../actions'

interface PaneButtonProps {
  actions: EditorActions
  pane: PaneName
  icon: IconName
  label: string
  shortcut?: string
}

export function PaneButton({ actions: { panel, showPanel }, pane, icon, ...names }: PaneButtonProps) {
  return (
    <Btn
      large
      icon={<Icon name={icon} />}
      {...names}
      isOpen={panel === pane}
      onClick={() => showPanel(pane)}
    />
  )
}
