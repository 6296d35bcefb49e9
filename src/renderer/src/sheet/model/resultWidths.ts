// How wide columns that follow their contents are for the results in them. Known to this window alone: what a look at a sheet
// shows is no change of the workbook.

import type { ColProps } from './records'
import type { Sheet } from './workbook'

type Widths = ReadonlyMap<number, number>

const NONE: Widths = new Map()

const known = new WeakMap<Sheet, { since: unknown; widths: Widths }>()

export const resultWidths = (sheet: Sheet): Widths => known.get(sheet)?.widths ?? NONE

export const followsContents = ({ w, auto, hidden }: ColProps = {}): boolean =>
  !hidden && (w === undefined || !!auto)

/** `since` is what has moved cells last: all that was known before was said of other columns. */
export function setResultWidths(sheet: Sheet, widths: Widths, since: unknown): void {
  const before = known.get(sheet)
  const others = before?.since === since ? before?.widths : undefined
  if (widths.size || !others) known.set(sheet, { since, widths: new Map([...(others ?? NONE), ...widths]) })
}
