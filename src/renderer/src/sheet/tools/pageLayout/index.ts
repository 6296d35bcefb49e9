// The Page Layout tab and its commands.

import type { RibbonTab } from '../../commands'
import { ArrangeGroup } from './ArrangeGroup'
import { PageSetupGroup, ScaleGroup, SheetOptionsGroup } from './pageGroups'
import { ThemesGroup } from './ThemesGroup'
import './pageLayout.css'

export { ARRANGE } from './arrange'
export { PAGE_LAYOUT } from './commands'

/**
 * Importing this module also loads pageLayout.css. The array sets the order of the groups, from
 * themes to arranging.
 */
export const PAGE_LAYOUT_TAB: RibbonTab = {
  label: 'تخطيط الصفحة',
  groups: [ThemesGroup, PageSetupGroup, ScaleGroup, SheetOptionsGroup, ArrangeGroup],
}
