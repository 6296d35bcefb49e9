// The widths that columns need for their cells, in px; null for the default width.

import { ICON_ROOM, measure } from '../../cellLook'
import type { SheetController } from '../../commands'
import { CondView } from '../../conditional'
import { FILTER_BUTTON_ROOM, fontOf } from '../../grid'
import { inRange } from '../../model/address'
import { FORMULA_STEP, type Steps } from '../../model/slices'
import { usedEndWithSpills } from '../../model/spilled'
import { shownText } from '../../model/text/cellText'
import type { Sheet } from '../../model/workbook'

const WIDEST = 600

/**
 * Gives one width for each entry of `columns`, in their order. It yields the share done on the
 * way, so that its caller can spread the work.
 */
export function* fittedWidths(
  { calc }: SheetController,
  sheet: Sheet,
  columns: readonly number[],
): Steps<(number | null)[]> {
  const { row, col } = usedEndWithSpills(sheet, calc)
  const spills = calc.spillsOf(sheet).map(({ range }) => range)
  const filter = sheet.field('filter')?.range
  const cond = new CondView(sheet, calc)
  const widths: (number | null)[] = []
  for (const c of columns) {
    const done = widths.length
    let widest = 0
    const spilled = spills.filter(({ left, right }) => c >= left && c <= right)
    // A column beyond the used end is not walked at all and gets null.
    for (let r = 0; r <= row && c <= col; r++) {
      // Halfway down the second of four columns this is (1 + 0.5) / 4 = 0.375.
      if (r % FORMULA_STEP === 0) yield (done + r / (row + 1)) / columns.length
      const cell = sheet.cell(r, c)
      const isSeen = !!cell || spilled.some(range => inRange(range, r, c))
      // Merged cells do not count, as their text is not bound to one column. Spilled results count
      // although no cell is stored for them.
      const text = isSeen && !sheet.mergeAt(r, c) && shownText(sheet, calc, r, c)
      if (!text) continue
      const button = filter?.top === r && c >= filter.left && c <= filter.right ? FILTER_BUTTON_ROOM : 0
      // It covers as much on both sides of a centred title.
      const room = (cell?.s?.ha === 'center' ? 2 * button : button) + (cond.at(r, c)?.icon ? ICON_ROOM : 0)
      // A text that measures 83.2 px needs 84 + 10 = 94 px, plus the room for a button or icon.
      widest = Math.max(widest, Math.ceil(measure(text, fontOf(cell?.s ?? {}, 1))) + 10 + room)
    }
    widths.push(widest ? Math.min(widest, WIDEST) : null)
  }
  return widths
}
