// The selection pane, and the controls of the ribbon that show it.

import { tr } from '../../../i18n'
import { Btn, Icon } from '../../../ui'
import type { SlotPart } from '../../commands'
import { MenuItem } from '../pickers'

export { SelectionPane } from './SelectionPane'

/**
 * Offers one action, `showPanel('selection')`, in three forms: a ribbon button, a plain menu item
 * and a menu section with a title. Only the button shows whether the pane is open. The two menu
 * forms hand `close` on to `MenuItem`.
 */
export const SelectionPaneButton: SlotPart = ({ cmd }) => (
  <Btn
    showLabel
    icon={<Icon name="selection-pane" />}
    label="جزء التحديد"
    isOpen={cmd.panel === 'selection'}
    onClick={() => cmd.showPanel('selection')}
  />
)

export const SelectionPaneItem: SlotPart = ({ cmd, close }) => (
  <MenuItem label="جزء التحديد..." close={close} onClick={() => cmd.showPanel('selection')} />
)

export const SelectionPaneSection: SlotPart = ({ cmd, close }) => (
  <>
    <div className="menu-title">{tr('جزء التحديد')}</div>
    <MenuItem
      icon="selection-pane"
      label="جزء التحديد..."
      close={close}
      onClick={() => cmd.showPanel('selection')}
    />
  </>
)
