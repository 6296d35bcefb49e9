// Tables: their looks, their view on screen, their commands, and handling them from right to left.
import type { Extensions } from '@tiptap/core'
import { RichTable } from '../schema'
import { CellViews } from './cellView'
import { DroppedInCell } from './droppedInCell'
import { withEmptyEnds } from './emptyEnds'
import { TableGrowth } from './growth'
import { LastParagraph } from './lastParagraph'
import { CopiedLines, PastedTables } from './pasted'
import { RightToLeftTables } from './rightToLeft'
import { RowByRow } from './rowByRow'
import { SelectedAgain } from './selectedAgain'
import { TripleClick } from './tripleClick'
import { RichTableView } from './view'

export type { CellBorder as BorderPen, CellPadding as CellMargins } from '../schema'
export * from './commands'
export {
  type CellLook,
  cellLook,
  type LookOptions,
  TABLE_LOOKS,
  type TableLook,
} from './model/tableStyles'
export { RichTableView }

/**
 * Order matters: among extensions of equal priority, Tiptap lets a later command replace an
 * earlier one of the same name, as those of `TableGrowth` do with the framework's.
 */
export const tableExtensions: Extensions = [
  RichTable.configure({ View: RichTableView as never }).extend({
    addProseMirrorPlugins() {
      // Extending replaces the plugins of `RichTable`, so its own are fetched through `parent`
      // first. `withEmptyEnds` returns each plugin as it is unless it has the table editing key
      // and appends transactions.
      return (this.parent?.() ?? []).map(withEmptyEnds)
    },
  }),
  TableGrowth,
  CellViews,
  LastParagraph,
  PastedTables,
  CopiedLines,
  DroppedInCell,
  RightToLeftTables,
  RowByRow,
  SelectedAgain,
  TripleClick,
]
