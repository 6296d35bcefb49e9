// The Cells group: inserting and deleting, and the sizes of rows and columns.

import { Group, type MenuRow } from '../../../ui'
import { type SheetCommands, useCommands } from '../../commands'
import { MenuButton } from '../parts'

/**
 * The first item is the argument of `cmd.insert`. 'cellsRight' is worded as a shift to the side,
 * without saying left or right.
 */
const INSERTS = [
  ['cellsDown', 'إدراج خلايا مع إزاحة لأسفل'],
  ['cellsRight', 'إدراج خلايا مع إزاحة للجانب'],
  ['rows', 'إدراج صفوف'],
  ['cols', 'إدراج أعمدة'],
] as const

/**
 * Arguments of `cmd.remove`. 'rows' and 'cols' occur in both lists and differ only in the command
 * they are passed to, so the lists must not be swapped.
 */
const REMOVALS = [
  ['cellsUp', 'حذف خلايا مع إزاحة لأعلى'],
  ['cellsLeft', 'حذف خلايا مع إزاحة للجانب'],
  ['rows', 'حذف صفوف'],
  ['cols', 'حذف أعمدة'],
] as const

/**
 * Builds the rows anew on each call, because two labels depend on the state: whether the sheet is
 * protected and whether the cell is locked. Hiding and showing are one command, where true hides
 * and false shows.
 */
const formatRows = (cmd: SheetCommands): MenuRow[] => [
  { label: 'ارتفاع الصف…', run: () => cmd.askSize('rows') },
  { label: 'احتواء تلقائي لارتفاع الصف', run: () => cmd.autoFit('rows') },
  { label: 'عرض العمود…', run: () => cmd.askSize('cols') },
  { label: 'احتواء تلقائي لعرض العمود', run: () => cmd.autoFit('cols') },
  'line',
  { label: 'إخفاء الصفوف', run: () => cmd.hide('rows', true) },
  { label: 'إظهار الصفوف', run: () => cmd.hide('rows', false) },
  { label: 'إخفاء الأعمدة', run: () => cmd.hide('cols', true) },
  { label: 'إظهار الأعمدة', run: () => cmd.hide('cols', false) },
  'line',
  {
    label: cmd.review.sheetProtected ? 'إلغاء حماية الورقة…' : 'حماية الورقة…',
    // The same command is run in both states and only the label changes, so it is protectSheet
    // that has to tell protecting from unprotecting. lockCell below works in the same way.
    run: () => cmd.review.protectSheet(),
  },
  { label: cmd.review.cellLocked ? 'إلغاء تأمين الخلية' : 'تأمين الخلية', run: () => cmd.review.lockCell() },
  { label: 'تنسيق الخلايا…', run: () => cmd.styles.openFormat() },
]

/**
 * Each menu gets a function for its rows, so the labels that depend on the sheet are up to date
 * when the rows are asked for, without this group watching them.
 */
export function CellsGroup() {
  const cmd = useCommands()
  return (
    <Group title="الخلايا">
      <MenuButton
        icon="table-add"
        label="إدراج"
        large
        isOnCells
        rows={() => INSERTS.map(([kind, label]) => ({ label, run: () => cmd.insert(kind) }))}
      />
      <MenuButton
        icon="table-remove"
        label="حذف"
        large
        isOnCells
        rows={() => REMOVALS.map(([kind, label]) => ({ label, run: () => cmd.remove(kind) }))}
      />
      <MenuButton icon="autofit" label="تنسيق" en="Format" large isOnCells rows={() => formatRows(cmd)} />
    </Group>
  )
}
