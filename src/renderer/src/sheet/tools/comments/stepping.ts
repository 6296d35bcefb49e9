// Going from one comment or note to the next.

import type { SheetController } from '../../commands'
import { unkey } from '../../model/address'
import type { CellKey } from '../../model/records'

/** `cells` stand by row and then by column; past either end it goes round. */
export function stepTo(ctl: SheetController, cells: readonly CellKey[], forward: boolean): void {
  const { active } = ctl.sel
  const way = forward ? 1 : -1
  const places = (forward ? cells : cells.toReversed()).map(unkey)
  const next = places.find(([r, c]) => (r - active.r || c - active.c) * way > 0) ?? places[0]
  if (next) ctl.selectCell(...next)
}
