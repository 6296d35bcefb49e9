// The Home tab.

import type { RibbonTab } from '../../commands'
import { AlignmentGroup } from './AlignmentGroup'
import { ClipboardGroup, SensitivityGroup, StylesGroup } from './basicGroups'
import { CellsGroup } from './CellsGroup'
import { EditingGroup } from './EditingGroup'
import { FontGroup } from './FontGroup'
import { NumberGroup } from './NumberGroup'
import './home.css'

export { BORDERS } from './borders'

/**
 * Puts the ribbon groups of the Home tab together in one array, as components and not as elements.
 * The border commands are exported again here, and importing this module also loads the tab's
 * styles.
 */
export const HOME_TAB: RibbonTab = {
  label: 'الصفحة الرئيسية',
  groups: [
    ClipboardGroup,
    FontGroup,
    AlignmentGroup,
    NumberGroup,
    StylesGroup,
    CellsGroup,
    EditingGroup,
    SensitivityGroup,
  ],
}
