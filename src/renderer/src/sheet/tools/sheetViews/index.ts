// Named looks: the views of a sheet, and the custom views of the workbook.

import { commandGroup } from '../../commands'
import { sheetViewsOf } from '../../model/views'
import { CUSTOM_VIEWS_DIALOG } from './CustomViewsDialog'
import { nameInUse } from './inUse'
import { SHEET_VIEW_OPTIONS } from './SheetViewOptions'
import { keepView, leaveSheetView, newView, switchSheetView } from './sheetViews'
import './sheetViews.css'

export { followBase } from './inUse'
export { SheetViewGroup, SheetViewStatus } from './SheetViewGroup'
export { CUSTOM_VIEWS_DIALOG, SHEET_VIEW_OPTIONS }

/**
 * Merged into ViewCommands below. The two readonly members are values to watch; the others are
 * actions.
 */
interface SheetViewCommands {
  readonly sheetViews: readonly string[]
  /** Null outside a view; empty in a temporary one. */
  readonly currentSheetView: string | null
  /**
   * Null leaves the view in use; a name that the sheet has no view for changes nothing.
   */
  switchSheetView(name: string | null): void
  /**
   * Asks for a name in a temporary view, stores the present look in a named one, and does nothing
   * outside a view.
   */
  keepView(): void
  /**
   * A named view's look is stored before the sheet gets its earlier look back.
   */
  exitView(): void
  newView(): void
  viewOptions(): void
  customViews(): void
}

declare module '../../commands/contract' {
  interface ViewCommands extends SheetViewCommands {}
}

/**
 * Both values are worked out from the sheet on screen at each read. The actions commit the open
 * edit first, so a typed value is in its cell before a view is stored or put on.
 */
export const SHEET_VIEWS = commandGroup<SheetViewCommands>(
  {
    sheetViews: { read: ({ sheet }) => sheetViewsOf(sheet).map(({ name }) => name) },
    currentSheetView: { read: nameInUse },
    switchSheetView: { needs: 'cells', commits: true, run: switchSheetView },
    keepView: { needs: 'cells', commits: true, run: keepView },
    exitView: { needs: 'cells', commits: true, run: leaveSheetView },
    newView: { needs: 'cells', commits: true, run: newView },
    viewOptions: { needs: 'cells', commits: true, run: ctl => ctl.show(SHEET_VIEW_OPTIONS) },
    customViews: { needs: 'cells', commits: true, run: ctl => ctl.show(CUSTOM_VIEWS_DIALOG) },
  },
  'view',
)
