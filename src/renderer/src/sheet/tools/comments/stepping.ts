// Going from one comment or note to the next.

import { type SheetController, sightOf } from '../../commands'
import { unkey } from '../../model/address'
import type { CellKey } from '../../model/records'

/** `cells` stand by row and then by column; past either end it goes round. Those in hidden rows come only where all are. */
export function stepTo(ctl: SheetController, cells: readonly CellKey[], forward: boolean): void {
  const { active } = ctl.sel
  const way = forward ? 1 : -1
  const sight = sightOf(ctl)
  const all = (forward ? cells : cells.toReversed()).map(unkey)
  const seen = all.filter(([r, c]) => sight.r(r) && sight.c(c))
  const places = seen.length ? seen : all
  const next = places.find(([r, c]) => (r - active.r || c - active.c) * way > 0) ?? places[0]
  if (next) ctl.selectCell(...next)
}
