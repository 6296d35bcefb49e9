// Search and Replace on the Home tab.

import { Btn, Icon } from '../../../ui'
import type { PointProps } from '../../commands'
import { MenuDrop, MenuItem } from '../pickers'

/**
 * Searching takes one click, while the replacements share a menu: words are replaced in the find
 * bar with its second row open, fonts through a form of their own.
 */
export const FindButtons = ({ cmd }: PointProps) => (
  <>
    <Btn showLabel icon={<Icon name="find" />} label="بحث" shortcut="Ctrl+F" onClick={cmd.find} />
    <MenuDrop showLabel icon={<Icon name="replace" />} label="استبدال">
      {close => (
        <>
          <MenuItem label="استبدال..." close={close} onClick={cmd.replace} />
          <MenuItem label="استبدال الخطوط..." close={close} onClick={cmd.replaceFonts} />
        </>
      )}
    </MenuDrop>
  </>
)
