// The menu of a sheet's tab.

import { english, isolate, trWith } from '../../../i18n'
import type { SheetController, SheetMenuItem } from '../../commands'
import type { Sheet } from '../../model/workbook'
import { placeOf, sheetBeside } from './commands'

const COLORS = [
  { label: 'لون أخضر', color: '#107c41' },
  { label: 'لون أزرق', color: '#2563eb' },
  { label: 'لون أحمر', color: '#dc2626' },
  { label: 'لون برتقالي', color: '#d97706' },
  { label: 'لون بنفسجي', color: '#7c3aed' },
  { label: 'لون سماوي', color: '#0891b2' },
]

/** The strip runs as the page does. */
const [LEFT, RIGHT] = english ? ([-1, 1] as const) : ([1, -1] as const)

/**
 * Reads the sheet and the book when called, so the labels and the list of hidden sheets are as
 * fresh as the call. Nothing changes until an entry's `run` is called.
 */
export function tabItems({ cmd, book }: SheetController, sheet: Sheet): SheetMenuItem[] {
  const { id } = sheet
  // `by` counts in the order of the book. In Arabic left is 1: from Sheet1, Hidden, Last, a move
  // left passes over Hidden and takes the place of Last.
  const move = (by: 1 | -1) => {
    const next = sheetBeside({ book, sheet }, by)
    // Without a neighbour on that side the entry does nothing.
    if (next) cmd.moveSheet(id, placeOf(book, next.id))
  }
  const hidden = book.sheets().filter(each => each.field('hidden'))
  return [
    { label: 'إدراج ورقة', run: () => cmd.addSheet() },
    { label: 'حذف', run: () => cmd.deleteSheet(id) },
    { label: 'إعادة تسمية', run: () => cmd.startRenaming(id) },
    { label: 'نسخ الورقة', run: () => cmd.duplicateSheet(id) },
    { label: 'نقل لليمين', run: () => move(RIGHT) },
    { label: 'نقل لليسار', run: () => move(LEFT) },
    'separator',
    ...COLORS.map(item => ({ ...item, run: () => cmd.colorSheet(id, item.color) })),
    { label: 'بلا لون', run: () => cmd.colorSheet(id, null) },
    'separator',
    { label: 'إخفاء', run: () => cmd.hideSheet(id, true) },
    ...hidden.map(each => ({
      label: trWith('إظهار «{0}»', isolate(each.name)),
      own: true,
      // The id is that of the hidden sheet, not of the sheet whose menu this is.
      run: () => cmd.hideSheet(each.id, false),
    })),
    'separator',
    {
      label: sheet.field('rtl') ? 'الورقة من اليسار لليمين' : 'الورقة من اليمين لليسار',
      run: () => cmd.mirrorSheet(id),
    },
  ]
}
